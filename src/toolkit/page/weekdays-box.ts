// A box with the days of a week to tick. Its value is their numbers, joined by commas, with Sunday as 0: "0,6".
import { weekdays } from '../rules/calendar.ts'
import { html, type Markup } from '../rules/html.ts'

/**
 * The markup of a box with the days of the week to tick. `marks`: attributes of the hidden input, which holds the value, such as "0,6". Enter stops only at the
 * first day.
 */
export const weekdaysBox = (marks: Markup) =>
  html`<div class="weekdays"><input type="hidden" ${marks}>${weekdays.map((name, day) => html`<label><input type="checkbox" class="form-check-input" value="${day}"${day > 0 && html` data-beside`}> ${name}</label>`)}</div>`

const ticks = (box: Element) => [...box.closest('.weekdays')!.querySelectorAll<HTMLInputElement>('[type=checkbox]')]

/** Ticks these days of the week in the box: "0,6" is Sunday and Saturday. */
export function showWeekdays(box: HTMLElement & { value: string }, days: string) {
  const ticked = days.split(',').map(day => day.trim())
  box.value = days
  for (const tick of ticks(box)) tick.checked = ticked.includes(tick.value)
}

document.addEventListener('change', ({ target }) => {
  const box = (target as Element).closest('.weekdays')?.querySelector<HTMLInputElement>('[type=hidden]')
  if (box && target !== box)
    box.value = ticks(box)
      .filter(({ checked }) => checked)
      .map(({ value }) => value)
      .join(',')
})
