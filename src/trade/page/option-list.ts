// The list of a select's options that add-ons of other makers open by code. It begins at the chosen option, and also offers one such as "Select Bank".

import { putBeside } from '../../toolkit/page/beside.ts'
import { focusQuietly, shownFor } from '../../toolkit/page/controls.ts'
import { addKeys, pressKey } from '../../toolkit/page/keys.ts'
import { html } from '../../toolkit/rules/html.ts'

let close: (() => void) | undefined

/** Closes the open list, also one that the user has opened below a select. */
export function closeOptions() {
  close?.()
  if (document.querySelector('.ss-suggestions')) pressKey('Escape') // it closes the list of a select before all else
}

/** Opens the options of a select over the page. `chosen` is called once the user has taken one, also the one that was chosen already. */
export function openOptions(select: HTMLSelectElement, chosen?: () => unknown) {
  closeOptions()
  const box = shownFor(select)
  const cover = Object.assign(document.createElement('div'), { className: 'options-cover', popover: 'manual' }) // above every dialog
  cover.innerHTML =
    html`<div class="suggest" role="listbox">${[...select.options].map(({ text }) => html`<div class="suggest-row" role="option">${text}</div>`)}</div>`.text
  const list = cover.firstElementChild as HTMLElement
  const rows = [...list.children]
  list.style.width = `${box.offsetWidth}px`
  document.body.append(cover)
  cover.showPopover()
  putBeside(list, box, { gap: 2 })

  let marked = 0
  function mark(place: number) {
    marked = Math.max(0, Math.min(place, rows.length - 1))
    for (const [at, row] of rows.entries()) row.classList.toggle('marked', at === marked)
    rows[marked]?.scrollIntoView({ block: 'nearest' })
  }
  function take() {
    if (!rows[marked]) return
    select.selectedIndex = marked
    select.dispatchEvent(Object.assign(new Event('change', { bubbles: true }), { __userPick: true }))
    close?.()
    chosen?.()
  }
  const keys = {
    ArrowDown: () => mark(marked + 1),
    ArrowUp: () => mark(marked - 1),
    Enter: take,
    Escape() {
      close?.()
      focusQuietly(box)
    },
  }
  const removeKeys = addKeys(Object.entries(keys).map(([key, act]) => ({ key, layer: 'popup', act })))
  close = () => {
    close = undefined
    removeKeys()
    cover.remove()
  }
  const rowAt = ({ target }: Event) => rows.indexOf((target as Element).closest('.suggest-row')!)
  list.addEventListener('mousemove', event => rowAt(event) >= 0 && rowAt(event) !== marked && mark(rowAt(event)))
  cover.addEventListener('mousedown', event => {
    event.preventDefault() // the cursor stays where it is
    if (event.target === cover) return close?.()
    if (rowAt(event) < 0) return
    mark(rowAt(event))
    take()
  })
  mark(select.selectedIndex)
}
