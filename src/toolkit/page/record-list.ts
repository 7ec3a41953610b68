// A short list that users keep themselves, below the form that adds to it. It is on a page, or in a pop-up of the page that offers its records.
//
//   const batches = recordPopup({ id: 'batch', word: 'Batch', form, columns, read: () => must('getBatches'), … })
//   await batches()   // resolves when the pop-up has closed
import { type Column, rowInWords } from '../rules/columns.ts'
import { html, type Markup } from '../rules/html.ts'
import { withOthersChanges } from '../rules/others-changes.ts'
import { addElement, the } from './dom.ts'
import { type Fault, tellFault } from './fault.ts'
import { along, focusFlow, formStops } from './focus-flow.ts'
import { keptNumbers } from './kept-numbers.ts'
import { addKeys } from './keys.ts'
import { listCursor } from './list-cursor.ts'
import { listTable } from './list-table.ts'
import { isOpen, topModal } from './modals.ts'
import { isOld } from './old.ts'
import { once } from './once.ts'
import { closeModal, openModal } from './open-modal.ts'
import type { Editor } from './record-page.ts'
import { keysWaitFor } from './type-ahead.ts'
import { ui } from './ui.ts'
import { mayReplace } from './unsaved.ts'

export interface RecordList<R extends { id: number }, Entry> {
  /** The first part of the ids of its form, buttons and rows. */
  id: string
  /** What one record is called: "Batch". */
  word: string
  form: Editor<R, Entry>
  columns: Column<R>[]
  /** Names a record in the question before it is deleted; without it the first column does. */
  name?: (record: R) => string
  /** The button that opens the form in a pop-up. Without it the form is above the list. */
  add?: HTMLElement
  /** The heading of the form, where it isn't "Add Batch". */
  adds?: string
  /** The heading of the list in a pop-up: "Existing Batches". */
  existing?: string | Markup
  empty: string
  /** How many milliseconds the notes of a save and a deletion stay, where it isn't 1200. */
  lasts?: number
  /** What the list says while it is read, where it isn't "Loading…". */
  loading?: string
  /** What the window says while a record is deleted, where it isn't "Deleting batch...". */
  deleting?: string
  read: () => Promise<readonly R[]>
  /** Saves a record; `before` is the saved one that is changed. Returns true, or why it was refused. */
  save: (entry: Entry, before?: R) => Promise<true | string>
  /** Why a record can't be deleted; undefined when it can. */
  keeps?: (record: R) => Promise<string | undefined>
  remove: (record: R) => Promise<true | string>
  /** Called after each change of the records. */
  changed?: () => unknown
  /** The name of the list, on a page. */
  title?: string
  /** Returns a line for below the name, in files. */
  about?: () => string
  /** The box that searches the list, on a page. */
  search?: HTMLInputElement
  /** True: each record keeps its number while a search hides others, and is found by it, too. False: the list has no numbers. */
  numbered?: boolean
  /** Returns what to tell the user while nothing can be saved, because something else must be chosen first. */
  lacks?: () => Fault | false
}

/** Puts a form into `root`, and below it the list of saved records. Call `reload` to fill the list. */
export function recordList<R extends { id: number }, Entry>(root: HTMLElement, options: RecordList<R, Entry>) {
  const { id, word, form, columns, add, adds = `Add ${word}`, existing, empty, loading, title, about, search } = options
  const name = word.toLowerCase()
  const boxes = html`<form class="${add ? 'modal-content' : 'sheet mb-2'}" id="${id}Form" autocomplete="off" novalidate><div class="${add ? 'modal-body' : 'inner'}"><h2 class="form-title"></h2>${form.markup}</div>
    <div class="form-foot"><button class="btn btn-primary" id="${id}Save" data-hint="ALT+S"></button><button type="button" class="btn btn-quiet gives-up" id="${id}Cancel" hidden>Cancel</button></div></form>`
  const modal = add && addElement(html`<div class="modal" id="${id}Modal" tabindex="-1" aria-label="${word}"><div class="modal-dialog">${boxes}</div></div>`)
  root.innerHTML = html`${!modal && boxes}${existing && html`<h2 class="form-title">${existing}</h2>`}<section id="${id}List"></section>`.text
  form.placed?.()
  const element = the<HTMLFormElement>(`#${id}Form`, modal ?? root)
  let editing: R | undefined
  let openedAt = 0
  let begun: Entry

  /** The button names the record only in a pop-up: the page around it may add others. */
  const named = root.closest('.modal') ? ` ${word}` : ''
  /** Puts a record into the form, or empties it for a new one. */
  function open(record?: R) {
    editing = record
    openedAt = Date.now()
    if (record) form.fill(record)
    else form.reset()
    begun = form.collect()
    the('.form-title', element).textContent = record ? `Edit ${word}` : adds
    the(`#${id}Save`, element).textContent = `${record ? 'Update' : 'Add'}${named}`
    the(`#${id}Cancel`, element).hidden = !record && !modal
  }

  /** Goes to the form. What is typed there and not saved is forgotten when its pop-up closes. */
  function toForm() {
    if (modal) void openModal(modal).then(() => open())
    form.focus()
  }
  add?.addEventListener('click', toForm)

  const numbers = keptNumbers(() => columns)
  const list = listTable<R>({
    into: the(`#${id}List`, root),
    ...(options.numbered === false && { number: false }),
    ...(options.numbered && numbers.options),
    ...(title && { title, about, tools: the('.head-tools') }),
    search,
    bodyId: `${id}Rows`,
    columns,
    record: row => `${id}:${row.id}`,
    actions: [
      {
        name: 'edit',
        label: 'Edit',
        act: row => keysWaitFor(edit(row)),
      },
      { name: 'delete', label: 'Delete', look: 'danger', act: remove },
    ],
    empty,
    loading,
  })
  listCursor(list, { search, leave: () => (search ?? form).focus() })
  /** Reads the records into the list. The user is told when they can't be read. */
  const reload = () => list.read(options.read().then(numbers.count))
  /** Tells why the server refused. The list is read again: it shows what stands in the way, or that only the answer got lost. */
  function refused(title: string, why: string) {
    void Promise.all([reload(), options.changed?.()])
    return ui.alert(title, why)
  }

  /** Opens a saved record in the form. The list is read again first: saving what it said before would undo what another PC has changed since. */
  async function edit({ id }: R) {
    if (await mayReplace(element)) {
      if (!(await ui.busy('Opening…', reload))) return
      const record = list.rows().find(other => other.id === id)
      if (!record) return ui.toast('This record no longer exists', 'warning')
      open(record)
    }
    toForm()
    if (!modal) element.scrollIntoView({ behavior: 'smooth' }) // far down in the list, its title stood behind the menu
  }

  /** In a pop-up the list right below shows what was done. */
  const tellDone = (what: 'Added' | 'Updated' | 'Deleted') =>
    ui.toast(what, 'success', named ? '' : `${word} ${what.toLowerCase()} successfully`, options.lasts ?? 1200)

  async function remove(row: R) {
    const why = await ui.busy(`Checking ${name}...`, async () => options.keeps?.(row))
    if (why) return ui.alert('Not Allowed', why)
    const question = {
      title: 'Are you sure?',
      about: options.name?.(row) ?? rowInWords(columns, row),
      text: `This ${name} will be deleted`,
      yes: 'Yes, delete',
      no: 'Cancel',
      loses: true,
    }
    if (!(await ui.ask(question))) return
    const answer = await ui.busy(options.deleting ?? `Deleting ${name}...`, () => options.remove(row))
    if (answer !== true) return refused('Not Deleted', answer)
    if (editing?.id === row.id) open()
    ;(add ?? form).focus() // the button that had the cursor is gone
    if (search) search.value = ''
    tellDone('Deleted')
    await Promise.all([reload(), options.changed?.()])
  }

  /** Returns what is to be saved of a record that was open for a while. Undefined when it can't be read again: the user was told. */
  async function keepingOthersChanges(entry: Entry) {
    if (!editing || !isOld(openedAt)) return entry
    if (!(await reload())) return
    const now = list.rows().find(({ id }) => id === editing!.id)
    return now ? withOthersChanges(entry, begun as object, now) : entry
  }
  async function saveNow() {
    const lack = options.lacks?.()
    if (lack) return tellFault(lack)
    const entry = form.collect()
    if (!(await form.approved(entry))) return
    const isNew = editing === undefined
    const answer = await ui.busy('Please wait...', async () => {
      const now = await keepingOthersChanges(entry)
      return now === undefined ? undefined : options.save(now, editing)
    })
    if (answer === undefined) return
    if (answer !== true) {
      // A form in a pop-up is emptied: when only the answer got lost, the list has the record already. The longer form on a page keeps what was typed.
      if (modal) closeModal(modal)
      else if (named) open()
      return refused('Not Saved', answer)
    }
    open()
    if (search) search.value = '' // it would hide a new record, and one with a new name
    tellDone(isNew ? 'Added' : 'Updated')
    void Promise.all([reload(), options.changed?.()])
    if (modal) closeModal(modal)
    else form.focus()
  }
  /** Saves what is in the form. What is typed meanwhile is meant for the next record. */
  const save = once(() => keysWaitFor(saveNow(), { ignoresRepeat: true }))
  element.addEventListener('submit', event => {
    event.preventDefault()
    void save()
  })
  the(`#${id}Cancel`, element).addEventListener('click', () => {
    if (modal) return closeModal(modal)
    open()
    form.focus() // the button that had the cursor is gone
  })
  focusFlow(`#${id}Form`, [{ at: 'input, select', Enter: along(formStops) }])
  const isHere = () => (topModal() ? topModal()!.contains(element) : !element.closest('.modal'))
  addKeys([{ key: 'Alt+S', label: 'Save', group: `This ${name}`, when: isHere, act: () => element.requestSubmit() }])
  open()
  return { list, reload, open, form: element }
}

/** Returns a function that opens a pop-up with a form and, below it, the list of saved records. That function resolves when the pop-up has closed. */
export function recordPopup<R extends { id: number }, Entry>(title: string, options: RecordList<R, Entry>) {
  let built: (ReturnType<typeof recordList<R, Entry>> & { modal: HTMLElement }) | undefined
  function build() {
    const modal =
      addElement(html`<div class="modal" id="${options.id}Modal" tabindex="-1" aria-labelledby="${options.id}Title"><div class="modal-dialog modal-lg modal-dialog-scrollable"><div class="modal-content">
      <div class="modal-header"><h2 class="modal-title" id="${options.id}Title">${title}</h2><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)"></button></div>
      <div class="modal-body"></div></div></div></div>`)
    return { modal, ...recordList(the('.modal-body', modal), options) }
  }
  return async () => {
    built ??= build()
    if (isOpen(built.modal.id)) return
    built.open()
    void built.reload()
    await openModal(built.modal)
  }
}
