// Draws the user's own day: shift, times, and the button to clock in or out.
import { whenDayEnds } from '../../toolkit/page/another-day.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { viewChanged } from '../../toolkit/page/double-tap.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { longDay, timeText, today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { MyDay } from '../rules/dashboard.ts'
import { pill } from '../rules/tones.ts'
import { hoursAndMinutes, timeOfDay } from '../rules/words.ts'
import { boot } from './harlo.ts'
import './my-day.css'

const EVERY_MS = 15_000

const said = (what: string, text: string) => html`<span class="said"><small>${what}:</small> ${text}</span>`

/** Returns the button, or why there is none: on leave and on holidays nobody clocks. After half a day of leave the button is there. */
function does({ status, leave, holiday, clock_in, clock_out, no_clock }: MyDay) {
  if (no_clock) return pill(no_clock, 'info')
  if (status === 'L' || status === 'HL') return pill(`On leave today — ${leave}`, 'info')
  if (status === 'H') return pill(`Holiday — ${holiday}`, 'violet')
  if (clock_in && clock_out) return pill('Day complete', 'good')
  return clock_in
    ? html`<button type="button" class="btn btn-quiet" data-clock="out">Clock Out</button>`
    : html`<button type="button" class="btn btn-primary" data-clock="in">Clock In</button>`
}

/** Returns the card with the user's shift and times of today, and the button to clock in or out. Call `bindClock` when the card is on the page. */
export function myDayCard(my: MyDay) {
  const { clock_in, clock_out, late_min, work_min, shift_name, shift_start, shift_end } = my
  const now = new Date()
  const shift = shift_name && `${shift_name} · ${timeOfDay(shift_start)} – ${timeOfDay(shift_end)}`
  return html`<section class="sheet my-day"><div><strong>Hello, ${boot.me?.emp_name.split(' ')[0]} 👋</strong><span class="muted">${[longDay(today(now)), shift].filter(Boolean).join(' · ')}</span></div>
    ${clock_in && said('In', timeOfDay(clock_in))}${late_min > 0 && pill(`${late_min}m late`, 'warn')}${clock_out && said('Out', timeOfDay(clock_out))}${
      work_min > 0 && said('Worked', hoursAndMinutes(work_min))
    }
    <span class="clock">${timeText(now)}</span>${does(my)}</section>`
}

/**
 * Makes the clock and the button of the card `myDayCard` work. `within` contains the card. `changed` must draw the card again: it is called after the user has
 * clocked in or out, and when another day begins.
 */
export function bindClock(within: HTMLElement, changed: () => unknown) {
  const clock = within.querySelector('.my-day .clock')
  if (!clock) return
  const timer = setInterval(() => {
    if (clock.isConnected) clock.textContent = timeText(new Date())
    else clearInterval(timer)
  }, EVERY_MS)
  // Yesterday's card would say that the day is complete.
  whenDayEnds(clock, changed)
  const punch = once(async (action: 'in' | 'out') => {
    const { success, message } = await ui.busy('Please wait…', () => ask('harloClock', { action }))
    if (!success) return ui.alert('Not done', message || 'Something went wrong', 'error')
    ui.toast(action === 'in' ? 'Clocked in. Have a great day!' : 'Clocked out. See you tomorrow!')
    await changed()
    viewChanged() // Clock Out now stands where Clock In was
  })
  const button = within.querySelector<HTMLElement>('[data-clock]')
  button?.addEventListener('click', () => void punch(button.dataset.clock as 'in' | 'out'))
}
