// The pop-ups of small tools: a title and, where a tool has them, a list, a detail and the way back. A tool's module draws its pop-up as it is
// imported, which is when the tool is first opened (tools.ts).
import { the } from '../../toolkit/page/dom.ts'
import { keyName } from '../../toolkit/page/key-name.ts'
import { addKeys, toFocus } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import './tool-popup.css'

export interface Tool {
  /** Of the pop-up; its title and the way back are `NAMEModalTitle` and `NAMEBackBtn`. */
  id: string
  name: string
  title: Markup | string
  /** What it opens with. */
  list: Markup
  detail?: Markup
  /** Stands beside the title of the list. */
  action?: Markup
  /** Neither Esc nor a press beside it closes it: the user answers. */
  stays?: true
  /** "Alt+S", "Escape"; an answer of false leaves the key to the element that has the focus, as all others are. */
  keys?: Record<string, () => unknown>
}

const keysOf = new WeakMap<HTMLElement, NonNullable<Tool['keys']>>()
const topKeys = () => keysOf.get(topModal() ?? document.body)
/** No key reaches the screen behind. Messages above the pop-up are asked before. */
addKeys([{ key: '*', layer: 'frame', when: () => topKeys() !== undefined, act: (event: KeyboardEvent) => toolKey(event), keeps: /./ }])
function toolKey(event: KeyboardEvent) {
  const act = topKeys()![keyName(event)]
  return act && act() !== false ? undefined : toFocus
}

export function toolPopup({ id, name, title, list, detail, action, stays, keys = {} }: Tool) {
  const popup = document.createElement('div')
  Object.assign(popup, { id, className: 'modal tool-popup', tabIndex: -1 })
  popup.setAttribute('aria-labelledby', `${name}ModalTitle`)
  popup.innerHTML = html`<div class="modal-dialog modal-dialog-scrollable"><div class="modal-content"><div class="modal-header">
<button type="button" class="btn btn-row" id="${name}BackBtn" title="Back" hidden><i class="bi bi-arrow-left"></i></button>
<h2 class="modal-title" id="${name}ModalTitle"></h2><div class="tool-action">${action}</div>
${!stays && html`<button type="button" class="btn-close" data-bs-dismiss="modal" title="Close (Esc)"></button>`}</div>
<div class="tool-list">${list}</div>${detail && html`<div class="tool-detail" hidden>${detail}</div>`}</div></div>`.text
  document.body.append(popup)
  keysOf.set(popup, keys)

  function show(isList: boolean, heading: Markup | string) {
    the('.modal-title', popup).innerHTML = html`${heading}`.text
    popup.focus() // what had the cursor may be hidden now, and Esc must still be heard
    the('.tool-action', popup).hidden = the('.tool-list', popup).hidden = !isList
    if (!detail) return
    the('.tool-detail', popup).hidden = the(`#${name}BackBtn`).hidden = isList
  }
  const showList = () => show(true, title)
  showList()
  return {
    popup,
    showList,
    showDetail: (heading: Markup | string) => show(false, heading),
    /** Ends when the pop-up has closed, with the cursor back where it was. */
    open: () => openModal(popup, { stays }),
    close: () => closeModal(popup),
  }
}
