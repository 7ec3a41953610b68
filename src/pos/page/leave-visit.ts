// Tells the Sales page about the visit of a table's guests, if a sales order that is converted to a bill is theirs.
import { toBeBilled } from '../../orders/page/load-order.ts'
import { must } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { VisitOfOrder } from '../operations.ts'

const KEY = 'tableQrOpen'

/**
 * From now on, when the user bills a sales order from this page, stores the visit of the guests who ordered it, for the Sales page to read. If a counter holds
 * their order, the Sales page opens that held order, and doesn't load the sales order.
 */
export const leaveVisits = () =>
  toBeBilled.leaves.on(async ({ id }) => {
    const { data } = await must('findQrVisitOfOrder', { so_mas_id: id }).catch(async (error: Error) => {
      await ui.alert('Could not load sales order', error.message, 'error')
      throw error // without its visit, the guests' PIN would go on working after the bill
    })
    if (!data?.visit_id) return
    sessionStorage.setItem(KEY, JSON.stringify(data))
    if (data.hold_key) return { id, isSeenTo: true }
  })

/** Returns the guests' visit that the page before has stored for the sales order to bill, and removes it there. Undefined when there is none. */
export function leftVisit(): VisitOfOrder | undefined {
  const left = sessionStorage.getItem(KEY)
  sessionStorage.removeItem(KEY)
  try {
    return left ? JSON.parse(left) : undefined
  } catch {
    return undefined
  }
}
