// Keeps what is known of the order on the page beside its bill.
import type { SaleBill } from '../../billing/page/sale.ts'
import type { HeldOrder } from '../rules/held-order.ts'
import { changesIn, newOrder, type OpenOrder } from '../rules/open-order.ts'
import { versionOf } from '../rules/order-changes.ts'
import { termsOf } from '../rules/order-terms.ts'

interface Known extends OpenOrder {
  /** The order's signature when it was opened or saved. */
  saved?: string
  /** The user must look at the order before it is billed: it was opened without its customer or a dish, or at another total. */
  isToCheck?: boolean
}

/** The order on the page, by the draft of its bill. When settings have changed, another bill goes on with that draft: the kitchen mustn't cook it all again. */
let onPage: Known & { draft: string } = { ...newOrder, draft: '' }

/** Returns what is known of the order on this bill. */
export const known = ({ draft }: Pick<SaleBill, 'draft'>): Known => (onPage.draft === draft ? onPage : newOrder)
/** Notes `changes` in what is known of the order on this bill. */
export const know = (bill: Pick<SaleBill, 'draft'>, changes: Partial<Known>) => void (onPage = { ...known(bill), ...changes, draft: bill.draft })

/** Call this when the bill was just linked to the order of its guests. What is changed from now on was changed here. */
export function noteLinked(bill: SaleBill) {
  know(bill, { versions: [{ ...versionOf(0, bill.now, known(bill).cooking), terms: termsOf(bill.now) }] })
}

/** Returns what was changed here that another counter doesn't know: see `changesIn`. */
export const changedHere = (bill: SaleBill, there?: HeldOrder | null) =>
  changesIn(known(bill), bill.now, { pricing: bill.pricing(), products: bill.catalogue.products }, there)
