// The actions of a list's rows: buttons in the row, or a menu behind its "⋮".

import { html } from '../rules/html.ts'
import { putBeside } from './beside.ts'
import { addKeys } from './keys.ts'
import { topModal } from './modals.ts'

export interface RowAction<Row> {
  name: string
  label: string
  /** The text under the mouse: what the action is for, or why it does nothing. */
  says?: string | ((row: Row) => string | undefined)
  /** Its icon, before the label. */
  icon?: string
  /** The button in the row shows only its icon; the label is the text under the mouse. */
  bare?: true
  look?: 'quiet' | 'good' | 'danger' | 'main'
  when?: (row: Row) => boolean
  /** Why the button in the row can't be pressed, which is its text under the mouse; false when it can. */
  locked?: (row: Row) => string | false
  act: (row: Row) => unknown
  /** The key that does the same, as the menu shows it. The list answers keys with ALT, such as "ALT+P", for the marked row. */
  key?: string
  /** A small button at the end of its line in the menu. */
  aside?: { icon: string; title: string; act: () => unknown }
}

/** The text under the mouse for an action of this row. */
export const saysOf = <Row>({ says }: RowAction<Row>, row: Row) => (typeof says === 'function' ? says(row) : says)

let close: (() => void) | undefined
let openedBy: HTMLElement | undefined

/** Closes the open menu, if there is one. */
export const closeRowMenu = () => close?.()

/** Opens a menu with a row's actions below this button, or closes it if it is open there. */
export function rowMenu<Row>(button: HTMLButtonElement, actions: RowAction<Row>[], row: Row) {
  const again = openedBy === button
  close?.()
  if (again) return
  const offered = actions.filter(({ when }) => when?.(row) ?? true)
  const menu = document.createElement('div')
  menu.className = 'row-menu floating-actions-menu'
  menu.role = 'menu'
  menu.innerHTML = html`${offered.map(
    ({ label, icon, look, key, aside }, index) => html`<div class="${look}">
      <button type="button" role="menuitem" data-index="${index}" title="${saysOf(offered[index]!, row)}"><i class="bi ${icon}"></i>${label}${key && html`<span class="key">${key}</span>`}</button>
      ${aside && html`<button type="button" tabindex="-1" class="aside" data-aside="${index}" title="${aside.title}"><i class="bi ${aside.icon}"></i></button>`}</div>`,
  )}`.text
  ;(topModal() ?? document.body).append(menu)
  const entries = [...menu.querySelectorAll<HTMLElement>('[role=menuitem]')]

  putBeside(menu, button, { gap: 4, side: 'right' })
  button.setAttribute('aria-expanded', 'true')
  openedBy = button

  const opened = new AbortController()
  const removeKeys = addKeys(
    Object.entries({
      ArrowDown: () => step(1),
      ArrowUp: () => step(-1),
      Enter: () => (document.activeElement as HTMLElement).click(),
      Escape() {
        close?.()
        button.focus({ preventScroll: true })
      },
    }).map(([key, act]) => ({ key, layer: 'popup', when: () => menu.contains(document.activeElement), act })),
  )
  const step = (by: 1 | -1) => entries.at((entries.indexOf(document.activeElement as HTMLElement) + by) % entries.length)!.focus()
  close = () => {
    opened.abort()
    removeKeys()
    menu.remove()
    button.removeAttribute('aria-expanded')
    close = openedBy = undefined
  }

  menu.addEventListener('click', ({ target }) => {
    const { index, aside } = (target as Element).closest('button')?.dataset ?? {}
    if (index === undefined && aside === undefined) return
    close?.()
    topModal()?.focus({ preventScroll: true }) // the cursor was in the menu, and Esc closes a pop-up only from inside it
    if (aside !== undefined) void offered[Number(aside)]!.aside!.act()
    else void offered[Number(index)]!.act(row)
  })
  const { signal } = opened
  const isOwn = (element: EventTarget | null) => [menu, button].some(own => own.contains(element as Node | null))
  document.addEventListener('click', ({ target }) => isOwn(target) || close?.(), { signal, capture: true })
  // A key such as End or Alt+F takes the cursor elsewhere. When another window comes to the front, the menu stays.
  menu.addEventListener('focusout', ({ relatedTarget }) => document.hasFocus() && !isOwn(relatedTarget) && close?.(), { signal })
  // A frame later: the scroll that has brought the row into view closes nothing.
  requestAnimationFrame(() => {
    for (const type of ['scroll', 'resize']) window.addEventListener(type, () => close?.(), { signal, capture: true })
  })
  entries[0]?.focus({ preventScroll: true })
}
