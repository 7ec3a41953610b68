// Finds the lines that were added to an order here since it was opened, so that they aren't lost when another counter bills, cancels or changes the order.
import type { SaleBill } from '../../billing/page/sale.ts'
import { addedSince } from '../rules/held-order.ts'

/** The bill on the page when its order was opened, with its draft: that stays when the page is put right, and another bill goes on. */
let opened: Pick<SaleBill, 'draft' | 'now'> | undefined
/** Remembers the bill as it is now: its order was just opened. */
export const noteOrder = ({ draft, now }: SaleBill) => void (opened = { draft, now })

/**
 * Returns the lines that were added to a held order here since it was opened. Where only the quantity has grown, the line has the additional quantity. Dishes
 * that guests ordered by phone are left out. Empty when the bill has no held order.
 */
export function addedHere(bill: SaleBill) {
  return opened?.draft === bill.draft ? addedSince(bill.now, opened.now, bill.pricing()) : []
}

/**
 * Makes the bill a new order at the same table, with only these lines. Removes the links to held orders, sales orders and guests who order by phone, and the
 * discount unless all lines stay.
 */
export function startNewOrder(bill: SaleBill, lines: SaleBill['now']['lines']) {
  opened = undefined
  const { seat } = bill.now
  const alone = { origins: {}, held: new Map(), proformaId: null, ...(lines !== bill.now.lines && { overallDiscount: 0, discountReason: '' }) }
  bill.change({ ...alone, lines, seat: seat && { ...seat, soSync: undefined } })
}
