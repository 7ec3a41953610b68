// Finds the lines that were added to an order here since it was opened, so that they aren't lost when another counter bills, cancels or changes the order.
import type { SaleBill } from '../../billing/page/sale.ts'
import { addedSince } from '../rules/held-order.ts'

const opened = new WeakMap<SaleBill, SaleBill['now']>()
/** Remembers the bill as it is now: its order was just opened. */
export const noteOrder = (bill: SaleBill) => void opened.set(bill, bill.now)

/**
 * Returns the lines that were added to the bill at this counter since its held order was opened; of older lines, only the additional quantity. What guests
 * ordered by phone is left out. None for a bill without an opened order.
 */
export function addedHere(bill: SaleBill) {
  const then = opened.get(bill)
  return then ? addedSince(bill.now, then, bill.pricing()) : []
}

/**
 * Makes the bill a new order at the same table, with only these lines. Its discount is removed, and so are its links to held orders, sales orders and guests
 * who order by phone.
 */
export function beginWith(bill: SaleBill, lines: SaleBill['now']['lines']) {
  opened.delete(bill)
  const { seat } = bill.now
  const alone = { origins: {}, held: new Map(), proformaId: null, overallDiscount: 0, discountReason: '' }
  bill.change({ ...alone, lines, seat: seat && { ...seat, soSync: undefined } })
}
