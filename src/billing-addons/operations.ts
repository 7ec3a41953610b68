// What the counter knows beyond the bill on the screen: the bills beside it, and what its customer had before.
import { local } from '../toolkit/rules/operations.ts'
import type { Kind, Step } from './rules/adjacent.ts'

export const billingAddons = {
  getAdjacentInvoice: local<{ id: number } | null, Step & { kind: Kind }>('read', null),
}
