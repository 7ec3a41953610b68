// A stay that two bills pay: the firm its nights, for example, and the guest his meals.
import type { SaleBill } from '../../billing/page/sale.ts'
import { pickOne } from '../../toolkit/page/pick-one.ts'
import { few } from '../../toolkit/rules/counted.ts'
import { sumOf, trimmedRupees } from '../../toolkit/rules/inr.ts'
import { unitDiscount } from '../../trade/rules/line.ts'
import type { Booking } from '../operations.ts'
import { chargesBeside } from '../rules/bill.ts'
import { billedParts, type StayToBill, toBill } from './hand-offs.ts'

/** Returns what is billed of a stay: the lines of this bill, and those of the invoices before it. */
export const billedWith = ({ now }: SaleBill, { beside }: StayToBill) => [
  ...(beside?.items ?? []),
  ...now.lines.map(line => ({ prod_id: line.id, qty: line.qty, rate: line.prod_price - unitDiscount(line) })),
]

/**
 * Before the bill of a stay is saved: asks what becomes of the charges that the user has taken off it, for after the check-out nobody would bill them. The next
 * bill can begin with them; then that one checks the guest out. Call it when the stay's lines are on the bill. `taken`: what the front desk has handed over.
 */
export function askForRest(bill: SaleBill, stay: Booking, taken: StayToBill) {
  bill.wanted.on(async isWanted => {
    const { origins, savedId } = bill.now
    if (!isWanted || origins.stay?.id !== stay.id || savedId !== null) return isWanted
    const sold = new Set(bill.catalogue.products.map(({ id }) => id))
    const rest = chargesBeside(stay, billedWith(bill, taken)).filter(({ prod_id }) => sold.has(prod_id))
    const way =
      rest.length === 0
        ? 'none'
        : await pickOne({
            title: 'A part of the stay is not on this bill',
            text: `${few(rest.map(({ name, qty }) => `${name} × ${qty}`))}: ${trimmedRupees(sumOf(rest.map(({ qty, rate }) => qty * rate)))}`,
            ways: [
              { value: 'next', title: 'Bill it next', hint: `The next bill begins with it, for ${stay.cus_name}, and checks the guest out` },
              { value: 'none', title: 'Check out without it', hint: 'Nobody pays for it' },
            ],
          })
    if (!way) return false
    bill.change({ origins: { ...origins, stay: { ...origins.stay, isPart: way === 'next' } } })
    return true
  })

  // Before the payment, for after that the next bill looks for what it begins with.
  bill.saved.first(({ invoiceId }) => {
    const { stay: billedNow } = bill.now.origins
    if (billedNow?.id !== stay.id || !billedNow.isPart) return
    const { seen, bills = [], beside } = taken
    const hasRoom = bill.now.lines.some(({ id }) => id === stay.room_prod_id)
    billedParts.note(stay.id, [...bills, invoiceId])
    toBill.leave({
      ...taken,
      seen: seen && [...seen, invoiceId],
      bills: [...bills, invoiceId],
      beside: { bill_id: beside?.bill_id ?? (hasRoom ? invoiceId : undefined), items: billedWith(bill, taken) },
    })
  })
}
