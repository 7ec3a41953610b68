// Knows which pop-ups are open, in their order: from the moment at which one begins to open until it begins to close.
import { publish } from './publish.ts'

const open: HTMLElement[] = []

/** The pop-up on top; undefined when none is open. */
export const topModal = () => open.at(-1)
export const isOpen = (id: string) => open.some(modal => modal.id === id)

let onTop: HTMLElement | undefined
/** True when the key that is being handled has just closed the pop-up on top: what lies behind must not use the same key. */
export const closedByKey = () => onTop !== undefined && onTop !== topModal()

/** True while this pop-up, or one with this id, is open. Add-ons that open one themselves ask this before. */
const isModalBusy = (modal: unknown) => open.some(shown => shown === modal || shown.id === modal)

/** Makes `topModal` and `isOpen` work: from now on they know which pop-ups are open. */
export function installModals() {
  publish({ isModalBusy })
  addEventListener('keydown', () => void (onTop = topModal()), true)
  document.addEventListener('show.bs.modal', event => {
    if (!event.defaultPrevented) open.push(event.target as HTMLElement)
  })
  document.addEventListener('hide.bs.modal', event => {
    if (!event.defaultPrevented) open.splice(open.indexOf(event.target as HTMLElement), 1)
  })
}
