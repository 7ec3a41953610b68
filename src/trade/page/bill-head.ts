// The head of the bill: its number and its date, which decides what is in stock.
import { must } from '../../toolkit/page/ask.ts'
import { cachedFirst } from '../../toolkit/page/cached-first.ts'
import { the } from '../../toolkit/page/dom.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { Catalogue } from '../operations.ts'
import type { Bill } from './bill.ts'
import { follow } from './follow.ts'

export function showHead(bill: Bill) {
  follow(bill, '#invoiceNo', { read: now => now.number })
  follow(bill, '#invoiceDate', { read: now => now.date })
  const box = the<HTMLInputElement>('#invoiceDate')
  const settled = () => {
    const day = today(new Date())
    if (box.value > day) {
      box.value = day
      void ui.alert('Future Date Not Allowed', 'You cannot select a future date.')
    }
    if (box.value !== bill.now.date) bill.change({ date: box.value })
  }
  // A date that is typed passes through others; it counts when the box is left. A pick counts at once.
  box.addEventListener('change', ({ isTrusted }) => isTrusted || settled())
  box.addEventListener('blur', settled)
}

/**
 * Fetches the catalogue, from this PC's copy at once and from the server when it answers; that takes longest, so it begins before there is a bill.
 * Another date then brings the stock of that day.
 */
export function openShelves(inv_date: string) {
  let deliver: (fresh: Catalogue) => void
  const delivered = new Promise<Catalogue>(done => (deliver = done))
  // One copy for all days: a new day opens with yesterday's.
  const first = cachedFirst('getBillingData', { inv_date }, fresh => deliver(fresh), 'getBillingData')
  first.catch(() => {}) // heard when the bill is stocked
  return async (bill: Bill) => {
    const reload = latest((day: string) => must('getBillingData', { inv_date: day }), bill.setCatalogue)
    bill.whenChanged((now, before) => {
      if (now.date && now.date !== before.date && now.salesType === 0) reload(now.date).catch(error => console.error(error)) // the earlier stock figures stay
    })
    bill.setCatalogue(await first)
    void delivered.then(fresh => bill.now.date === inv_date && bill.setCatalogue(fresh))
  }
}
