// What was added to an order on the screen since it was opened: it isn't lost when that is billed, given up or changed at another counter.
import type { SaleBill } from '../../billing/page/sale.ts'
import { addedSince } from '../rules/held-order.ts'

const opened = new WeakMap<SaleBill, SaleBill['now']>()
/** The order stands on the bill as the server has it. */
export const noteOrder = (bill: SaleBill) => void opened.set(bill, bill.now)

export function addedHere(bill: SaleBill) {
  const then = opened.get(bill)
  return then ? addedSince(bill.now, then, bill.pricing()) : []
}

/** They stay alone, and become an order of their own at the same table. */
export function beginWith(bill: SaleBill, lines: SaleBill['now']['lines']) {
  opened.delete(bill)
  const { seat } = bill.now
  const alone = { origins: {}, held: new Map(), proformaId: null, overallDiscount: 0, discountReason: '' }
  bill.change({ ...alone, lines, seat: seat && { ...seat, soSync: undefined } })
}
