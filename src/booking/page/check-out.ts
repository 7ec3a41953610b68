// The check-out from the wizard: with an invoice that has the stay already, or with the final invoice, which the Sales page makes.
import { ask } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { few } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { trimmedRupees } from '../../toolkit/rules/inr.ts'
import { type Draft, nightsText } from '../rules/draft.ts'
import { BILLED } from '../rules/stay.ts'
import { type Desk, readOrAlert, saveOrAlert } from './desk.ts'
import { askForInvoice, askWhatIsBilled, type BilledBefore, earlierInvoices, invoicesThatCount, openOf } from './earlier-invoices.ts'
import { toBill } from './hand-offs.ts'

/** What the user should know before he bills the stay: nights that don't fit, and other invoices. */
function warningsOf(draft: Draft, { extras, meanwhile, ofOthers }: BilledBefore) {
  const apart = extras.length > 0 && `Left out, for it is on ${few(extras.map(({ inv_num }) => inv_num))}: what the stay has there.`
  const known = meanwhile.length > 0 && `Billed during the stay: ${meanwhile.map(({ inv_num }) => inv_num).join(', ')}. Take off what is on it already.`
  const others = ofOthers.length > 0 && `Not counted for this stay: ${few(ofOthers.map(({ inv_num }) => inv_num))}, with rooms that other guests had.`
  return [nightsText(draft, today(new Date())), apart, known, others].filter(Boolean).join(' ')
}

/**
 * Checks out the guest of a saved booking, after the questions about earlier invoices. Returns "out" when the guest is checked out, undefined when he isn't.
 * Returns "bill" when the stay must be billed first: then the caller must open the Sales page. `needsCleaning`: true to send the room for cleaning.
 */
export async function checkOut(draft: Draft, desk: Desk, needsCleaning: boolean): Promise<'out' | 'bill' | undefined> {
  const { bookingId: id, bookStat } = draft
  const found = await readOrAlert(() => ui.busy('Please wait...', () => earlierInvoices(id, desk.hotel.rooms)))
  if (!found) return
  const { stay, extras, seen, isUnreadable, mayBeOtherStay } = found
  const { addsGst } = desk
  const extraLines = extras.flatMap(({ items }) => items)
  const warnings = warningsOf(draft, found)
  const clean = needsCleaning ? 1 : 0
  async function leaveWith(bill_id: number, bills: number[]) {
    if (!(await saveOrAlert('Checking out...', () => ask('hotelBookingCheckout', { id, bill_id, bills, clean })))) return
    ui.toast(`${stay.cus_name || 'Guest'} checked out of Room ${stay.room_no}`)
    return 'out'
  }
  const named = isUnreadable ? await readOrAlert(() => askForInvoice(stay, { warnings, addsGst })) : 0
  if (named === undefined) return
  if (named) return leaveWith(named, [named])
  const counting = await invoicesThatCount(found)
  if (!counting) return
  const { invoices, next } = counting
  const [earlier] = invoices
  const way = earlier ? await askWhatIsBilled(stay, invoices, { warnings, addsGst, next, extraLines, mayBeOtherStay }) : 'all'
  if (!way) return
  /** Invoices with a part of the stay. They are noted with it, so that the part can be billed again when its invoice is cancelled. */
  const bills = [...(way === 'all' ? [] : invoices), ...extras].map(({ bill_id }) => bill_id)
  if (earlier && way === 'none') return leaveWith(earlier.bill_id, bills)
  const text = html`${warnings && html`<b>${warnings}</b><br>`}The final invoice opens on the billing page with everything filled (${trimmedRupees(openOf(stay, extraLines))}${addsGst && ' + GST as applicable'}).${
    bookStat !== BILLED &&
    html`<br>The room is freed once the invoice is saved.<br><small class="muted">Is it on somebody else’s invoice already? Cancel, press Edit and choose that customer. The guest’s name can go under Remarks.</small>`
  }`
  if (!earlier && !isUnreadable && !(await ui.ask({ title: `Check out Room ${stay.room_no}?`, text, yes: 'Generate Final Invoice', no: 'Cancel' }))) return
  const beside =
    earlier && way === 'rest'
      ? { bill_id: earlier.bill_id, items: [...extraLines, ...invoices.flatMap(({ items }) => items)] }
      : extras.length > 0 && { items: extraLines }
  toBill.leave({ id, clean, seen, bills, ...(beside && { beside }) })
  return 'bill'
}
