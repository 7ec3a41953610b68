// Shows the number that a new bill will probably get. The server gives the real one when it saves the bill.
import { ask } from '../../toolkit/page/ask.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { startYear } from '../../toolkit/rules/calendar.ts'
import { retryLater } from '../../trade/page/number-box.ts'
import type { SaleBill } from './sale.ts'

const isOrdinary = ({ salesType, estimate }: SaleBill['now']) => salesType === 0 && !estimate

let shown = Promise.resolve()
/** Resolves once the number that was asked for last is on the screen. */
export const numberShown = () => shown

/** Shows the number that a new bill will probably get, also after a change of customer, date or kind. */
export function previewNumber(bill: SaleBill) {
  /** False once the server says that bills to parties without a GSTIN have no series of their own. */
  let hasPartySeries = true
  /** The number on the screen belongs to another kind of bill, or to another year. */
  let isOff = true

  async function next() {
    const { salesType, estimate, party, date } = bill.now
    if (estimate) return ask('getlastestimateinvoicenumber')
    if (salesType === 1) return ask('getlastinvoicenumberblock')
    const usual = isOff ? await ask('getlastinvoicenumber') : ''
    if (!hasPartySeries || (isOff && !party)) return usual
    const { invoiceNumber, b2cSeriesOn } = await ask('getlastinvoicenumberforparty', { cusId: party?.id ?? null, invDate: date })
    hasPartySeries = b2cSeriesOn === 1
    return (hasPartySeries && invoiceNumber) || usual
  }
  const again = retryLater(() => bill.now.savedId === null && show())
  const show = latest(next, number => {
    if (!number) return isOff && again()
    isOff = false
    if (bill.now.savedId === null) bill.change({ number })
  })

  bill.whenChanged((now, before) => {
    if (now.savedId !== null) return
    const otherKind = now.salesType !== before.salesType || now.estimate !== before.estimate
    const otherBuyer = now.party?.id !== before.party?.id || now.date !== before.date
    if (otherKind || startYear(now.date) !== startYear(before.date)) isOff = true
    if (otherKind || (otherBuyer && (isOff || (hasPartySeries && isOrdinary(now))))) shown = show()
  })
  shown = show()
}
