// Finds the lines that were added to an order here since it was opened, so that they aren't lost when another counter bills, cancels or changes the order.
import type { SaleBill } from '../../billing/page/sale.ts'
import { addedSince } from '../rules/held-order.ts'

const opened = new WeakMap<SaleBill, SaleBill['now']>()
/** Remembers the bill as it is now: its order was just opened. */
export const noteOrder = (bill: SaleBill) => void opened.set(bill, bill.now)

/**
 * Returns the lines that were added to a held order here since it was opened. Where only the quantity has grown, the line has the additional quantity. Dishes
 * that guests ordered by phone are left out. Empty when the bill has no held order.
 */
export function addedHere(bill: SaleBill) {
  const then = opened.get(bill)
  return then ? addedSince(bill.now, then, bill.pricing()) : []
}

/**
 * Makes the bill a new order at the same table, with only these lines. Removes the discount, and the links to held orders, sales orders and guests who order by
 * phone.
 */
export function startNewOrder(bill: SaleBill, lines: SaleBill['now']['lines']) {
  opened.delete(bill)
  const { seat } = bill.now
  const alone = { origins: {}, held: new Map(), proformaId: null, overallDiscount: 0, discountReason: '' }
  bill.change({ ...alone, lines, seat: seat && { ...seat, soSync: undefined } })
}
