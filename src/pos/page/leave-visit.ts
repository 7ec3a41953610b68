// Tells the Sales page about the visit of a table's guests, if a sales order that is converted to a bill is theirs.
import { toBeBilled } from '../../orders/page/load-order.ts'
import { askPatiently } from '../../toolkit/page/ask.ts'
import type { VisitOfOrder } from '../operations.ts'

const KEY = 'tableQrOpen'

/** From now on, stores the visit of guests when this page sends their phone order to the Sales page. There `takeStoredVisit` returns the visit. */
export const storeVisits = () =>
  toBeBilled.leaves.on(async ({ id }) => {
    const { data } = await askPatiently('findQrVisitOfOrder', { so_mas_id: id }) // without an answer, the order is billed like any other
    if (!data?.visit_id) return
    sessionStorage.setItem(KEY, JSON.stringify(data))
    if (data.hold_key) return { id, isSeenTo: true }
  })

/** Returns the visit that `storeVisits` has stored on the last page, and deletes it from the store. Undefined when there is none. */
export function takeStoredVisit(): VisitOfOrder | undefined {
  const left = sessionStorage.getItem(KEY)
  sessionStorage.removeItem(KEY)
  try {
    return left ? JSON.parse(left, (name, value) => (/_(id|no)$/.test(name) ? Number(value) : value)) : undefined // add-ons may leave ids as texts
  } catch {
    return undefined
  }
}
