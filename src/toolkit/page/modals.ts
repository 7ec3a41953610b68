// Which Bootstrap modal lies on top, from the moment it begins to open until it begins to close.
import { publish } from './publish.ts'

const open: HTMLElement[] = []

export const topModal = () => open.at(-1)
export const isOpen = (id: string) => open.some(modal => modal.id === id)

let onTop: HTMLElement | undefined
/** The key that is being handled has closed a pop-up: it is not for what lies behind. */
export const closedByKey = () => onTop !== undefined && onTop !== topModal()

/** For add-ons that open a modal by themselves: not again while this is true. */
const isModalBusy = (modal: unknown) => open.some(shown => shown === modal || shown.id === modal)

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
