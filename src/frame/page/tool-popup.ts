// Makes the pop-ups of small tools. Each has a title and a list; some have a detail too, with a way back to the list. A tool's module makes its pop-up when it
// is imported, which is when the tool is first opened (tools.ts).
import { the } from '../../toolkit/page/dom.ts'
import { keyName } from '../../toolkit/page/key-name.ts'
import { addKeys, toFocus } from '../../toolkit/page/keys.ts'
import { isOpen, topModal } from '../../toolkit/page/modals.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { worksInPopups } from './standard-keys.ts'
import './tool-popup.css'

export interface Tool {
  /** The id of the pop-up. The ids of its title and its buttons begin with `name`: `NAMEModalTitle`, `NAMEBackBtn`, `NAMEClose`. */
  id: string
  name: string
  title: Markup | string
  /** What the pop-up shows first. */
  list: Markup
  detail?: Markup
  /** A control beside the title, visible with the list. */
  action?: Markup
  /** Neither Esc nor a click outside closes the pop-up: the user must answer. */
  stays?: true
  /** What keys do: "Alt+S", "Escape". A function that returns false leaves the key to the focused element, which gets all other keys too. */
  keys?: Record<string, () => unknown>
}

const keysOf = new WeakMap<HTMLElement, NonNullable<Tool['keys']>>()
const topKeys = () => keysOf.get(topModal() ?? document.body)
/**
 * While a tool is open, the screen behind gets no key; Ctrl+Left leaves the page as everywhere, and keys of add-ons work. Messages above the pop-up get theirs
 * first.
 */
addKeys([{ key: '*', layer: 'frame', when: () => topKeys() !== undefined, act: (event: KeyboardEvent) => toolKey(event), keeps: /./ }])
function toolKey(event: KeyboardEvent) {
  const name = keyName(event)
  const act = topKeys()![name]
  if (/^Ctrl\+(Shift\+)?ArrowLeft$/.test(name) || (!act && worksInPopups(name))) return false
  return act && act() !== false ? undefined : toFocus
}

/**
 * Adds a pop-up to the page. Returns functions to open and close the pop-up, and to show its list or its detail. `open` resolves when the pop-up has closed.
 */
export function toolPopup({ id, name, title, list, detail, action, stays, keys = {} }: Tool) {
  const popup = document.createElement('div')
  Object.assign(popup, { id, className: 'modal tool-popup', tabIndex: -1 })
  popup.setAttribute('aria-labelledby', `${name}ModalTitle`)
  popup.innerHTML = html`<div class="modal-dialog modal-dialog-scrollable"><div class="modal-content"><div class="modal-header">
<button type="button" class="btn btn-row" id="${name}BackBtn" title="Back" hidden><i class="bi bi-arrow-left"></i></button>
<h2 class="modal-title" id="${name}ModalTitle"></h2><div class="tool-action">${action}</div>
${!stays && html`<button type="button" class="btn-close" id="${name}Close" data-bs-dismiss="modal" title="Close (Esc)"></button>`}</div>
<div class="tool-list">${list}</div>${detail && html`<div class="tool-detail" hidden>${detail}</div>`}</div></div>`.text
  document.body.append(popup)
  keysOf.set(popup, keys)

  /** The control that has opened the detail: the way back leads there. */
  let opener: HTMLElement | null = null
  function show(isList: boolean, heading: Markup | string) {
    const list = the('.tool-list', popup)
    if (!isList && !list.hidden) opener = popup.querySelector(':focus')
    the('.modal-title', popup).innerHTML = html`${heading}`.text
    popup.focus() // the element with the focus may be hidden now, and Esc must still be heard
    the('.tool-action', popup).hidden = list.hidden = !isList
    if (!detail) return
    the('.tool-detail', popup).hidden = the(`#${name}BackBtn`).hidden = isList
    if (!isList) return
    opener?.focus()
    opener = null
  }
  const showList = () => show(true, title)
  showList()
  return {
    popup,
    showList,
    /** Shows the detail in place of the list, under this heading. */
    showDetail: (heading: Markup | string) => show(false, heading),
    /** Resolves when the pop-up has closed, with the cursor back where it was. */
    open() {
      if (topModal() && !isOpen(id)) document.body.append(popup) // the last pop-up of the page covers the others
      return openModal(popup, { stays })
    },
    close: () => closeModal(popup),
  }
}
