// Works out an order for products that run low.
import type { Party, Product } from '../../masters/operations.ts'
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import type { LastPurchase } from '../operations.ts'

/** The key of sessionStorage under which the low-stock alert leaves the chosen products. */
export const lowStockOrder = 'po.lowStockPrefill'

export interface LowProduct {
  prod_id: number
  prod_name: string
  /** How much is missing to reach the product's minimum stock. */
  need: number
}

/** The quantity to order. For goods that are sold loose, `need` counts pieces, but boxes are ordered. */
const toBuy = ({ loose_stat, loose_count }: Product, need: number) =>
  loose_stat === 1 && loose_count > 0 ? Math.ceil(roundQuantity(need / loose_count)) : roundQuantity(need)

const later = (one: LastPurchase, other: LastPurchase) =>
  one.inv_date > other.inv_date || (one.inv_date === other.inv_date && one.pur_id > other.pur_id) ? one : other

/**
 * Returns an order for products that run low. `entries`: its lines. `supplier`: who delivered last. `says`: a sentence about the order for the user. `picks`:
 * the products. `last`: the latest purchase of each product, under the product's id. `isWhole`: all products and the latest supplier are listed.
 */
export function restocking(picks: readonly LowProduct[], last: Record<string, LastPurchase>, products: readonly Product[], suppliers: readonly Party[]) {
  const known = new Map(products.map(product => [product.id, product]))
  const bought = picks.flatMap(({ prod_id }) => last[prod_id] ?? [])
  const latest = bought.length > 0 ? bought.reduce((best, one) => later(one, best)) : undefined
  const supplier = latest && suppliers.find(({ id }) => id === latest.cus_id)

  const entries = picks.flatMap(({ prod_id, need }) => {
    const product = known.get(prod_id)
    return product ? { product, qty: need > 0 ? toBuy(product, need) : 1, rate: last[prod_id]?.price || undefined } : []
  })
  const gone = picks.filter(({ prod_id }) => !known.has(prod_id)).map(({ prod_id, prod_name }) => prod_name || `#${prod_id}`)
  const elsewhere = supplier ? bought.filter(({ cus_id }) => cus_id !== supplier.id).length : 0
  const says = [
    `${entries.length} low stock product${entries.length === 1 ? '' : 's'} added`,
    supplier ? `Supplier: ${supplier.cus_name} (supplied most recently)` : 'No previous supplier found — please select one',
    elsewhere > 0 && `${elsewhere} item(s) were last bought from another supplier`,
    gone.length > 0 && `Not found: ${gone.join(', ')}`,
  ]
  return { supplier, entries, says: says.filter(Boolean).join(' · '), isWhole: gone.length === 0 && Boolean(supplier) === Boolean(latest) }
}
