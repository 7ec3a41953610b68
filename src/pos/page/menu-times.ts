// The boxes for the times at which a dish is served: up to ten spans of a day.
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import { hasBothTimes, isBlank, mostSlots, type Slot, slotFault } from '../rules/menu.ts'

const blank: Slot = { start_time: '', end_time: '' }

/** Draws boxes for the times at which a dish is served. `put` fills them. `read` returns the typed times, without empty ones. */
export function menuTimes(root: HTMLElement) {
  root.innerHTML = html`<div class="time-rows"></div><p class="said-below bad" role="status" hidden></p>`.text
  const rows = the('.time-rows', root)
  const said = the('.said-below', root)
  const boxes = () => [...rows.querySelectorAll<HTMLInputElement>('input')]
  const all = () =>
    [...rows.children].map((row): Slot => {
      const [start, end] = row.querySelectorAll('input')
      return { start_time: start!.value, end_time: end!.value }
    })
  /** A time without its minutes is empty for the browser. Its row is kept, so that it isn't lost without a word. */
  const read = () => all().filter((slot, row) => !isBlank(slot) || rows.children[row]!.querySelector(':invalid'))

  const say = (fault = '') => {
    said.textContent = fault
    said.hidden = !fault
  }
  function put(slots: readonly Slot[]) {
    const shown = slots.length > 0 ? slots : [blank]
    const cursor = boxes().indexOf(document.activeElement as HTMLInputElement)
    rows.innerHTML = html`${shown.map(
      ({ start_time, end_time }, place) =>
        html`<div><label>Start <input class="form-control" type="time" value="${start_time}"></label><label>End <input class="form-control" type="time" value="${end_time}"></label>${
          shown.length > 1 &&
          html`<button type="button" class="icon-row remove given" data-remove="${place}" title="Remove this time"><i class="bi bi-x-lg"></i></button>`
        }${place === shown.length - 1 && shown.length < mostSlots && html`<button type="button" class="icon-row given" data-add title="Add one more time"><i class="bi bi-plus-lg"></i></button>`}</div>`,
    )}`.text
    boxes()[cursor]?.focus()
    say(slotFault(slots.filter(hasBothTimes)))
  }

  rows.addEventListener('input', () => say(slotFault(all().filter(hasBothTimes))))
  rows.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('button')
    if (!button) return
    const slots = all()
    if (button.dataset.remove) {
      put(slots.toSpliced(Number(button.dataset.remove), 1))
      return boxes().at(-1)!.focus()
    }
    const fault = slotFault(read()) ?? (hasBothTimes(slots.at(-1)!) ? undefined : 'Enter this start time and end time first.')
    if (fault) return say(fault)
    put([...slots, blank])
    boxes().at(-2)!.focus()
  })
  return { put, read }
}
