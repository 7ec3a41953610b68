// What a counter knows of the order on the page beside its bill: from which versions it was made, and what the kitchen has. When another counter has changed or
// ended the order, `changedHere` says what must not be lost.
import type { SaleBill } from '../../billing/page/sale.ts'
import type { HeldOrder } from '../rules/held-order.ts'
import { type Cooking, nothingCooked } from '../rules/kitchen.ts'
import { changesSince, type Version, versionOf } from '../rules/order-changes.ts'

interface Known {
  /** What the kitchen has of the order. */
  cooking: Cooking
  /** The versions from which the order was made, the oldest first. The last one is the order as it was opened here, or linked to its guests. */
  versions: readonly Version[]
  /** The held order as it was opened. */
  opened?: HeldOrder
  /** The order's signature when it was opened or saved. */
  saved?: string
  isToCheck?: boolean
}
/** A new order: the kitchen has nothing of it. */
export const newOrder: Pick<Known, 'cooking' | 'versions' | 'opened'> = { cooking: nothingCooked, versions: [], opened: undefined }

/** The order on the page, by the draft of its bill. When settings have changed, another bill goes on with that draft: the kitchen mustn't cook it all again. */
let onPage: Known & { draft: string } = { ...newOrder, draft: '' }

/** Returns what is known of the order on this bill. */
export const known = ({ draft }: Pick<SaleBill, 'draft'>): Known => (onPage.draft === draft ? onPage : newOrder)
export const know = (bill: Pick<SaleBill, 'draft'>, changes: Partial<Known>) => void (onPage = { ...known(bill), ...changes, draft: bill.draft })

/** Remembers the bill as it is now: its order was just opened, or linked to its guests. `opened`: the held order. */
export const noteVersion = (bill: SaleBill, opened?: HeldOrder) =>
  know(bill, { versions: [...(opened?.past ?? []), versionOf(opened?.id ?? 0, bill.now, known(bill).cooking)] })

/**
 * Returns what was changed here that another counter doesn't know. `there`: the other counter's version of the order; without it the changes since the order
 * was opened here. Nothing was changed when the bill has no held order.
 */
export function changedHere(bill: SaleBill, there?: HeldOrder | null) {
  const { versions, cooking } = known(bill)
  return changesSince(versions, there ?? undefined, bill.now, cooking, bill.pricing())
}
