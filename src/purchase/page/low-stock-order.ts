// Fills a new order with products that run low, at their last prices, and picks the supplier who delivered last.
import { askPatiently } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { lowStockOrder, restocking } from '../rules/restocking.ts'
import type { PurchaseOrder } from './purchase-order.ts'

/** The products that the user has chosen in the low-stock alert. They are removed from there, so that only one order gets them. */
function takePicks() {
  const left = sessionStorage.getItem(lowStockOrder)
  sessionStorage.removeItem(lowStockOrder)
  try {
    const picks = JSON.parse(left ?? '[]')
    return Array.isArray(picks) ? picks.map(pick => ({ ...pick, prod_id: Number(pick.prod_id), need: Number(pick.need) })) : []
  } catch {
    return []
  }
}

/**
 * Fills the order with the products that the user has chosen in the low-stock alert. Also picks the supplier who delivered last. Does nothing when no product
 * was chosen.
 */
export async function orderLowStock(bill: PurchaseOrder) {
  const picks = takePicks()
  if (picks.length === 0) return
  focusQuietly(the(bill.view.product)) // what is typed now must not replace the supplier
  const last = await askPatiently('poLastSuppliers', { prodIds: picks.map(({ prod_id }) => Number(prod_id)).filter(id => id > 0) })
  const order = () => restocking(picks, last, bill.catalogue.products, bill.catalogue.customers)
  if (!order().isWhole) await ui.busy('Loading products…', bill.renewCatalogue) // another PC may have entered them since
  const { supplier, entries, says } = order()
  if (supplier) await bill.setParty(supplier)
  for (const entry of entries) await bill.addLine(entry)
  bill.change({ source: 1 })
  the('#poLowStockText').textContent = says
  the('#poLowStockBanner').hidden = false
  the(supplier ? bill.view.product : bill.view.party).focus()
}
