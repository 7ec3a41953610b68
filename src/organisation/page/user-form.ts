// The form in which a user is added or changed.
import { ask } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { along, focusFlow, formStops } from '../../toolkit/page/focus-flow.ts'
import { once } from '../../toolkit/page/once.ts'
import { type Field, recordForm } from '../../toolkit/page/record-form.ts'
import { hidePassword } from '../../toolkit/page/secret-box.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { mayReplace } from '../../toolkit/page/unsaved.ts'
import { html } from '../../toolkit/rules/html.ts'
import { refused } from '../../toolkit/rules/operations.ts'
import { withOthersChanges } from '../../toolkit/rules/others-changes.ts'
import { trimmed } from '../../toolkit/rules/record-fields.ts'
import type { OrgUser, People, UserToSave } from '../operations.ts'
import { userFault } from '../rules/user.ts'

const fields: Field<UserToSave>[] = [
  { name: 'f_name', id: 'usrFName', label: 'First Name *' },
  { name: 'l_name', id: 'usrLName', label: 'Last Name' },
  { name: 'mobile', id: 'usrMobile', label: 'Mobile *' },
  { name: 'email_id', id: 'usrEmail', label: 'E-mail *' },
  { name: 'username', id: 'usrUsername', label: 'User ID *' },
  { name: 'password', id: 'usrPassword', label: 'Password *', kind: 'secret' },
  { name: 'new_user_type', id: 'usrType', label: 'User Type *', kind: 'choice', start: 0 },
]
const modes = {
  create: { save: 'Create User', password: 'Password *', done: 'User created', failed: 'Could not create user' },
  edit: { save: 'Update User', password: 'New Password (leave blank to keep)', done: 'User updated', failed: 'Could not update user' },
}

export const fullName = ({ f_name, l_name }: OrgUser) => `${f_name ?? ''} ${l_name ?? ''}`.trim()
/** The message for users who try to change their own type. */
export const ownType = "You can't change your own user type"

/**
 * Returns the choices for a user's type. `known`: the company's types. `strange`: the type that this user has, if the company doesn't list it, else empty.
 * `held`: the id of the user's type, 0 for a new user.
 */
export function typeChoices({ types }: People, held: number) {
  const known = types.map(({ id, user_type_name }) => ({ value: id, text: user_type_name }))
  const isKnown = held === 0 || known.some(({ value }) => value === held)
  return { known, strange: isKnown ? [] : [{ value: held, text: `Type ${held} (not in list)` }] }
}

const form = recordForm(fields)

export const userFormMarkup = html`<form id="usrForm" novalidate data-own-save><h2 id="usrFormTitle"></h2>
${form.line('f_name', 'l_name', 'mobile', 'email_id')}${form.line('username', 'password', 'new_user_type')}
<div class="form-buttons"><button type="button" class="btn" id="usrTypeQuickAdd" data-own-save>New type…</button>
<button type="button" class="btn btn-quiet" id="usrCancelEditBtn">Cancel</button><button class="btn btn-primary" id="usrCreateBtn" data-hint="ALT+S"><span id="usrSaveLabel"></span></button></div></form>`

/**
 * Makes the form in `userFormMarkup` work. Call `setPeople` whenever the page has read the users. `edit` opens a user; it asks first when something else is
 * typed already. `reload` is called after a save, and must read the users again.
 */
export function userForm(reload: () => Promise<unknown>) {
  let people: People = { users: [], types: [], me: { id: 0 } }
  let editing: OrgUser | undefined
  /** The same user as the form was filled with. */
  let opened: OrgUser | undefined
  const box = <E extends HTMLElement = HTMLInputElement>(id: string) => the<E>(`#${id}`)

  /** Fills the list of user types, and chooses the one with the id `held`. */
  function offerTypes(held = form.collect().new_user_type) {
    const { known, strange } = typeChoices(people, held)
    form.setOptions('new_user_type', [{ value: '', text: '-- Select User Type --' }, ...known, ...strange])
    box('usrType').value = String(held || '')
  }

  function show(user?: OrgUser) {
    editing = opened = user
    const words = modes[user ? 'edit' : 'create']
    form.reset()
    if (user) form.put(user)
    box('usrPassword').value = ''
    hidePassword(box('usrPassword'))
    offerTypes(user?.user_type ?? 0)
    the('#usrFormTitle').textContent = user ? `Edit User — ${fullName(user) || user.username}` : 'Create New User'
    the('#usrSaveLabel').textContent = words.save
    the('[for=usrPassword]').textContent = words.password
    the('#usrCancelEditBtn').hidden = !user
    const isMe = user !== undefined && user.id === people.me.id
    box('usrType').disabled = box('usrTypeQuickAdd').disabled = isMe
    box('usrType').title = isMe ? ownType : ''
  }

  const typed = (): UserToSave => {
    const user = form.collect()
    return { ...trimmed(user), password: user.password }
  }
  const faultOf = (user: UserToSave) => userFault(user, editing !== undefined)
  const onward = along(formStops)
  // Enter leads from box to box. Once the form is complete, Enter in a text box saves.
  focusFlow('#usrForm', [
    { at: '#usrType, [data-for=usrType]', Enter: onward },
    { at: 'input', Enter: (from, within) => (faultOf(typed()) ? onward(from, within) : void box<HTMLFormElement>('usrForm').requestSubmit()) },
  ])

  const save = once(async () => {
    const user = typed()
    const fault = faultOf(user)
    if (fault) return tellFault({ title: fault.title, at: form.box(fault.field) })
    const { done, failed } = modes[editing ? 'edit' : 'create']
    const before = opened
    const { success, message } = await ui.busy('Saving…', async () => {
      if (!before) return ask('orgUsersCreate', user)
      await reload() // another PC may have changed the user since
      if (!editing) return refused('This user no longer exists.')
      return ask('orgUsersUpdate', { ...withOthersChanges(typed(), before, editing), target_user_id: before.id })
    })
    if (!success) {
      void reload() // without an answer it may be saved all the same
      return ui.alert(failed, message, 'error')
    }
    ui.toast(done, 'success', '', 1100)
    show()
    form.focus()
    void reload() // the next user can be typed and saved meanwhile
  })

  the('#usrForm').addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  the('#usrCancelEditBtn').addEventListener('click', () => {
    show()
    form.focus()
  })
  show()

  return {
    /** Must get the users and their types whenever the page has read them. If the user in the form is gone, the form is emptied. */
    setPeople(now: People) {
      people = now
      const before = editing
      editing = before && now.users.find(({ id }) => id === before.id)
      if (before && !editing) return show()
      const type = form.collect().new_user_type
      // When the user's type was changed in the list, the form takes it over. Otherwise the next save of the form would change it back.
      offerTypes(editing && type === before!.user_type ? editing.user_type : type)
    },
    chooseType: offerTypes,
    async edit(user: OrgUser) {
      if (!(await mayReplace(the('#usrForm')))) return form.focus()
      show(user)
      the('#usrForm').scrollIntoView({ behavior: 'smooth', block: 'center' })
      focusQuietly(box('usrFName'))
    },
  }
}
