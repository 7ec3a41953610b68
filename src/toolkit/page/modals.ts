// Which Bootstrap modal lies on top, from the moment it begins to open until it begins to close.

const open: HTMLElement[] = []

export const topModal = () => open.at(-1)
export const isOpen = (id: string) => open.some(modal => modal.id === id)

export function installModals() {
  document.addEventListener('show.bs.modal', event => {
    if (!event.defaultPrevented) open.push(event.target as HTMLElement)
  })
  document.addEventListener('hide.bs.modal', event => {
    if (!event.defaultPrevented) open.splice(open.indexOf(event.target as HTMLElement), 1)
  })
}
