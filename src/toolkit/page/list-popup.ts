// A pop-up with a list, which the usual keys walk through, and buttons below it.
import { html, type Markup } from '../rules/html.ts'
import type { Entry } from '../rules/list-lines.ts'
import { the } from './dom.ts'
import { type ListCursorOptions, listCursor } from './list-cursor.ts'
import { type ListTable, type ListTableOptions, listTable } from './list-table.ts'
import { once } from './once.ts'
import { closeModal, openModal } from './open-modal.ts'

export interface PopupButton {
  id: string
  label: string
  /** The button that goes on: the cursor begins there. */
  main?: true
  locked?: boolean
  /** The pop-up closes when this returns true. */
  act: () => unknown
}

interface ListPopup<Row> {
  id: string
  title: string
  /** For lists of many columns. */
  wide?: boolean
  /** Shown above the list; `note` is shown below it. */
  about?: Markup
  note?: Markup
  list: Omit<ListTableOptions<Row>, 'into'>
  /** What Enter does with a row. */
  open?: ListCursorOptions<Row>['open']
  /** The key of the record on which the cursor begins; by default the first one. */
  begins?: string
  /** The rows, or the promise of them while they are read. */
  entries: readonly Entry<Row>[] | Promise<readonly Entry<Row>[]>
  buttons?: PopupButton[]
  opened?: (list: ListTable<Row>, cursor: ReturnType<typeof listCursor<Row>>) => void
}

/** Opens a pop-up with a list and buttons, and resolves when the pop-up has closed. `entries`: the rows of the list, or a promise of them. */
export async function listPopup<Row>({ id, title, wide, about, note, list: listed, open, begins, entries, buttons = [], opened }: ListPopup<Row>) {
  const modal = Object.assign(document.createElement('div'), { className: 'modal', id, tabIndex: -1 })
  modal.innerHTML = html`<div class="modal-dialog ${wide ? 'modal-xl' : 'modal-lg'} modal-dialog-scrollable"><div class="modal-content">
    <div class="modal-header"><h2 class="modal-title">${title}</h2><button type="button" class="btn-close" data-bs-dismiss="modal" aria-label="Close" tabindex="-1"></button></div>
    <div class="modal-body">${about}<section class="popup-list"></section>${note}</div>
    ${buttons.length > 0 && html`<div class="modal-footer">${buttons.map(({ id, label, main, locked }) => html`<button type="button" class="btn ${main ? 'btn-primary' : 'btn-quiet'}" id="${id}" ${locked && html`disabled`}>${label}</button>`)}</div>`}
  </div></div>`.text
  modal.ariaLabel = the('.modal-title', modal).textContent
  document.body.append(modal)
  const list = listTable<Row>({ grows: true, ...listed, into: the('.popup-list', modal) })
  const { search } = listed
  const cursor = listCursor(list, { search, leave: search && (() => search.focus()), open })
  if (entries instanceof Promise) void list.read(entries)
  else list.show(entries)
  for (const { id, act } of buttons) {
    const press = once(async () => (await act()) === true && closeModal(modal)) // pressed twice, an import would find its own rows there already
    the(`#${id}`, modal).addEventListener('click', press)
  }
  const closed = openModal(modal)
  const main = buttons.find(({ main }) => main)
  if (main) the(`#${main.id}`, modal).focus()
  opened?.(list, cursor)
  void list.ready().then(() => document.activeElement === modal && cursor.markRow(begins))
  await closed
  cursor.removeKeys()
  modal.remove()
}
