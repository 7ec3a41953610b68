// The last step of a booking: all its charges, to check before it is saved or billed.
import { phoneOf } from '../../masters/rules/party.ts'
import { the } from '../../toolkit/page/dom.ts'
import { dashedDay, today } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { trimmedRupees } from '../../toolkit/rules/inr.ts'
import { chargesOf, type Draft } from '../rules/draft.ts'
import { BILLED, unsent } from '../rules/stay.ts'
import { guestsOf, roomText, time } from '../rules/words.ts'
import { countMoney } from './count-money.ts'
import type { Desk } from './desk.ts'
import { badge, facilityIcon } from './drawer.ts'
import type { Stepped } from './guest-step.ts'

export const reviewMarkup = html`<div class="review"><div><div class="sheet inner" id="reviewStay"></div></div><div class="review-charges"><div class="sheet" id="reviewRoom"></div><div class="sheet" id="reviewItems"></div></div></div>
  <div class="stay-total review-total"><span id="reviewWord"></span><b id="reviewSum"></b></div>`

export type Act = 'save' | 'checkin' | 'checkout' | 'kot' | 'edit'
/** Returns the buttons below the review of a booking, each with what it does, its text and its key. The last button is the main one. */
export function actsOf(draft: Draft): [act: Act, says: string, key?: string][] {
  const checkOut: [Act, string, string] = ['checkout', 'Check Out & Bill', 'ALT+S']
  if (draft.bookStat === BILLED) return [checkOut] // checked out before, and the invoice was cancelled
  const edit: [Act, string] = ['edit', 'Edit']
  const ticket: [Act, string][] = draft.bookingId && unsent(draft.items).length > 0 ? [['kot', 'Print KOT']] : []
  if (draft.checkout) return [edit, ...ticket, checkOut]
  if (draft.bookingId) return [edit, ...ticket, ['save', 'Save Changes', 'ALT+S']]
  const comesToday = draft.inDate <= today(new Date())
  return [edit, ['save', 'Save Booking', 'ALT+S'], ...(comesToday ? [['checkin', 'Save & Check In', 'ENTER'] as [Act, string, string]] : [])]
}

/** Returns `draw`, which fills `reviewMarkup` with the wizard's booking and all its charges. */
export function reviewStep(wizard: Stepped, desk: Desk) {
  return {
    draw() {
      const { now } = wizard
      const { hotel, addsGst, room: roomBy } = desk
      const room = roomBy(now.roomId)
      const { nights, chosen, room: rent, facilities, items, total } = chargesOf(now, hotel.facilities)
      const about: [string, string][] = [
        ['Customer', now.cus?.cus_name ?? ''],
        ['Mobile', phoneOf(now.cus ?? {}) || '-'],
        ['Check In', `${dashedDay(now.inDate)} ${time(now.inTime)}`],
        ['Check Out', `${dashedDay(now.outDate)} ${time(now.outTime)}`],
        ['No. of Nights', String(nights)],
        ['Room', room ? roomText(room) : ''],
        ['Guests', guestsOf(now)],
      ]
      the('#reviewStay').innerHTML =
        html`<p>${now.bookingId ? html`${badge(now.bookStat)} <span class="muted">${now.bookNo}</span>` : html`<span class="badge-soft">New Booking</span>`}</p>
        <dl>${about.map(([name, value]) => html`<dt>${name}</dt><dd>: ${value}</dd>`)}</dl>
        <h3>Facilities</h3><p class="facilities">${
          chosen.length === 0
            ? 'No facilities selected.'
            : chosen.map(({ icon, name, rate_day }) => html`<span class="facility">${facilityIcon(icon)}${name} ${trimmedRupees(rate_day)}/day</span>`)
        }</p>`.text
      const charge = (name: string, rate: number) =>
        html`<tr><td>${name}</td><td class="amount">${trimmedRupees(rate)}</td><td class="amount">${nights}</td><td class="amount">${trimmedRupees(rate * nights)}</td></tr>`
      the('#reviewRoom').innerHTML =
        html`<h3>Room Charges (${counted(nights, 'Night')})</h3><table class="list"><thead><tr><th>Description</th><th class="amount">Rate</th><th class="amount">Nights</th><th class="amount">Amount</th></tr></thead>
        <tbody>${charge('Room Rent', now.rate)}${chosen.map(({ name, rate_day }) => charge(name, rate_day))}</tbody><tfoot><tr><td colspan="3">Subtotal</td><td class="amount">${trimmedRupees(rent + facilities)}</td></tr></tfoot></table>`.text
      the('#reviewItems').innerHTML =
        now.items.length === 0
          ? html`<p class="muted none">No room-service items.</p>`.text
          : html`<h3>Room Service</h3><table class="list"><thead><tr><th>Item</th><th class="amount">Qty</th><th class="amount">Rate</th><th class="amount">Amount</th></tr></thead>
        <tbody>${now.items.map(({ name, qty, rate }) => html`<tr><td>${name}</td><td class="amount">${qty}</td><td class="amount">${trimmedRupees(rate)}</td><td class="amount">${trimmedRupees(qty * rate)}</td></tr>`)}</tbody>
        <tfoot><tr><td colspan="3">Items Total</td><td class="amount">${trimmedRupees(items)}</td></tr></tfoot></table>`.text
      the('#reviewWord').textContent = `Total${addsGst ? ' (before GST)' : ''}`
      countMoney(the('#reviewSum'), total)
    },
  }
}
