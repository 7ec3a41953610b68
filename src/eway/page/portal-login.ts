// The login that a portal wants. One that is stored goes out by itself; the pop-up opens when there is none, or when it wasn't taken.
import { nameOf, storedLogin } from '../../organisation/rules/portal-login.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { along, focusFlow } from '../../toolkit/page/focus-flow.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { secretBox } from '../../toolkit/page/secret-box.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import './eway.css'

export interface Login {
  username: string
  password: string
}

interface LoginIds {
  modal: string
  user: string
  password: string
  button: string
}

interface LoginPopup {
  ids: LoginIds
  kind: 'ewb' | 'einv'
  title: string
  button: string
  /** Said when one of its boxes is empty. */
  missing: string
  /** What else it asks for, before the login. */
  more?: Markup
}

/** The user name of the stored one. */
export const storedName = async (kind: LoginPopup['kind']) => nameOf((await ask('getGstPortalCreds')).data, kind)

/** The tax office gives logins only to a GSTIN. Of a company that can't be read the portal decides. */
export async function hasGstin() {
  const org = await must('getOrganisation').catch(() => undefined)
  return !org || hasGst(org.org_gst) || hasGst(org.org_gst_display)
}

/** Said before anything is typed in vain. */
export async function mayRegister(isInvoice = false) {
  const { is_composition } = isInvoice ? await ask('getOrganisation') : {}
  if (is_composition === 1) {
    await ui.alert(
      'No E-Invoice',
      'Under the composition scheme you give bills of supply, and these are not registered. Goods on their way can have an e-way bill.',
      'info',
    )
    return false
  }
  const may = await hasGstin()
  if (!may) await ui.alert('No GSTIN', 'E-way bills and e-invoices need the company’s GSTIN. Enter it under Organisation, or turn them off under Settings.')
  return may
}

/** A stored login that got no answer for so long is shown, for another one may be quicker. */
const PATIENCE_MS = 90_000
const late = () => new Promise<'late'>(done => setTimeout(() => done('late'), PATIENCE_MS))

export type PortalLogin = ReturnType<typeof portalLogin>

/** Made once for a page. Its boxes are empty whenever it isn't open. */
export function portalLogin({ ids, kind, title, button, missing, more }: LoginPopup) {
  const modal = addElement(html`<div class="modal" id="${ids.modal}" tabindex="-1" aria-labelledby="${ids.modal}Title" data-no-unsaved>
  <div class="modal-dialog"><div class="modal-content"><div class="modal-header"><h2 class="modal-title" id="${ids.modal}Title">${title}</h2>
    <button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
  <div class="modal-body portal-login"><p class="stored-login" hidden><i class="bi bi-key"></i> Using the login saved in <b>Organisation Master</b>. Type a different username / password here to use another one.</p>
    ${more}<label for="${ids.user}">Username</label><input class="form-control" id="${ids.user}" autocomplete="off">
    <label for="${ids.password}">Password</label>${secretBox(html`id="${ids.password}" autocomplete="new-password"`)}</div>
  <div class="modal-footer"><button type="button" class="btn btn-primary" id="${ids.button}">${button}</button></div></div></div></div>`)
  const user = the<HTMLInputElement>(`#${ids.user}`)
  const password = the<HTMLInputElement>(`#${ids.password}`)
  const press = the<HTMLButtonElement>(`#${ids.button}`)

  user.addEventListener('input', () => {
    if (password.value === storedLogin) password.value = '' // it belongs to the other name
  })
  password.addEventListener('focus', () => password.value === storedLogin && password.select())
  focusFlow(`#${ids.modal}`, [{ at: 'input, select', Enter: along(`input, #${ids.button}`) }])

  function fill(username = '') {
    user.value = username
    password.value = username && storedLogin
    the('.stored-login', modal).hidden = !username
  }

  /** What the pop-up is open for; answers whether it may close. */
  let send: ((login: Login) => Promise<boolean>) | undefined
  const submit = once(async () => {
    const login = { username: user.value.trim(), password: password.value.trim() }
    if (!login.username || !login.password) return ui.alert(missing)
    if (await send?.(login)) closeModal(modal)
  })
  press.addEventListener('click', () => void submit())

  async function show(username: string | undefined, act: typeof send) {
    fill(username)
    send = act
    await openModal(modal)
    send = undefined
    fill()
  }

  return {
    /** Opens with the stored login, when there is one: the rest of it is the user's. */
    async open(act: NonNullable<typeof send>) {
      await show(await storedName(kind), act)
    },

    /** Sends with the stored login at once. Answers what was done; nothing when the user gave it up. `refused` tells the user why not. */
    async send<Done extends Accepted>(busy: string, request: (login: Login) => Promise<Done>, refused: (message?: string) => Promise<unknown>) {
      let done: Done | undefined
      async function attempt(login: Login) {
        const answer = await request(login)
        if (answer.success) done = answer
        return answer
      }
      const stored = await storedName(kind)
      if (stored) {
        const answer = attempt({ username: stored, password: storedLogin })
        const soon = await ui.busy(busy, () => Promise.race([answer, late()]))
        if (done) return done
        if (soon !== 'late') await refused(soon.message)
        else {
          press.disabled = true
          void answer.then(({ success, message }) => {
            press.disabled = false
            return success ? closeModal(modal) : refused(message)
          })
        }
      }
      await show(stored, async login => {
        const { success, message } = await ui.busy(busy, () => attempt(login))
        if (!success) await refused(message)
        return success
      })
      press.disabled = false
      return done
    },
  }
}
