// A sales order that is converted may be that of a table's guests: the Sales page gets to know of their visit.
import { toBeBilled } from '../../orders/page/load-order.ts'
import { must } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { VisitOfOrder } from '../operations.ts'

const KEY = 'tableQrOpen'

/** On the pages that convert orders. One that is on a held bill isn't loaded once more. */
export const leaveVisits = () =>
  toBeBilled.leaves.on(async ({ id }) => {
    const { data } = await must('findQrVisitOfOrder', { so_mas_id: id }).catch(async (error: Error) => {
      await ui.alert('Could not load sales order', error.message, 'error')
      throw error // billed without its visit, its guests' PIN would stay open
    })
    if (!data?.visit_id) return
    sessionStorage.setItem(KEY, JSON.stringify(data))
    if (data.hold_key) return { id, isSeenTo: true }
  })

/** It is taken once. */
export function leftVisit(): VisitOfOrder | undefined {
  const left = sessionStorage.getItem(KEY)
  sessionStorage.removeItem(KEY)
  try {
    return left ? JSON.parse(left) : undefined
  } catch {
    return undefined
  }
}
