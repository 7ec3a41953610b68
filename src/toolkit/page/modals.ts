// Knows which pop-ups are open, in their order: from the moment at which one begins to open until it begins to close.
import { publish } from './publish.ts'

const open: HTMLElement[] = []

/** The pop-up on top; undefined when none is open. */
export const topModal = () => open.at(-1)
export const isOpen = (id: string) => open.some(modal => modal.id === id)

/** Waits until `work` has opened a pop-up, or has ended without one. Add-ons go on in the pop-up then. */
export const untilShown = (work: Promise<unknown>) =>
  Promise.race([work, new Promise(done => document.addEventListener('shown.bs.modal', done, { once: true }))]).then(() => {})
/** Calls `open`, and waits until the pop-up with this id is open, or `open` has ended without it. Add-ons go on in the pop-up then. */
export async function openForAddOn(id: string, open: () => Promise<unknown>) {
  const done = open()
  if (!isOpen(id)) await untilShown(done)
}

let onTop: HTMLElement | undefined
/** True when the key that is being handled has just closed the pop-up on top: what lies behind must not use the same key. */
export const closedByKey = () => onTop !== undefined && onTop !== topModal()

/** The pop-ups that are open or fade: from the moment at which one begins to open until it has closed completely. */
const visible = new Set<HTMLElement>()
const busy = () => [...document.querySelectorAll<HTMLElement>('.modal')].filter(modal => visible.has(modal) || modal.classList.contains('show'))
/** True while this pop-up, or one with this id, is open or fades. Add-ons that open one themselves ask this before. */
const isModalBusy = (modal: unknown) => modal !== '' && busy().some(shown => shown === modal || shown.id === modal)

/** Takes away what dims and locks the page for pop-ups that are gone: no click would reach the page. */
function undim() {
  open.splice(0, open.length, ...open.filter(({ isConnected }) => isConnected))
  const [layers, needed] = [[...document.querySelectorAll('.modal-backdrop')], busy().length]
  for (const layer of layers.slice(0, Math.max(0, layers.length - needed))) layer.remove()
  if (needed > 0 || !document.body.classList.contains('modal-open')) return
  document.body.classList.remove('modal-open')
  for (const style of ['overflow', 'padding-right']) document.body.style.removeProperty(style)
}
/** After Esc: closes pop-ups that count as open and can't be seen, and frees the page. Those that a screen hides for a while (`hidden`) stay. */
async function recover() {
  if (!document.querySelector('.modal-backdrop')) return
  const unseen = open.filter(modal => modal.isConnected && !modal.hidden && getComputedStyle(modal).display === 'none')
  if (unseen.length > 0) unseen.forEach((await import('./open-modal.ts')).closeModal)
  setTimeout(undim, 400)
}

/** Lets Esc free a page that is still dimmed after a pop-up has vanished. Call this before `installKeys`: a key that is used there goes no further. */
export const installRecovery = () => addEventListener('keydown', ({ key }) => void (key === 'Escape' && setTimeout(recover, 400)), true)

/** Makes `topModal` and `isOpen` work: from now on they know which pop-ups are open. */
export function installModals() {
  publish({ isModalBusy })
  addEventListener(
    'keydown',
    () => {
      onTop = topModal()
    },
    true,
  )
  document.addEventListener('show.bs.modal', event => {
    if (event.defaultPrevented) return
    open.push(event.target as HTMLElement)
    visible.add(event.target as HTMLElement)
  })
  document.addEventListener('hidden.bs.modal', ({ target }) => {
    visible.delete(target as HTMLElement)
    setTimeout(undim, 50)
  })
  document.addEventListener('hide.bs.modal', event => {
    if (!event.defaultPrevented) open.splice(open.indexOf(event.target as HTMLElement), 1)
  })
}
