// The barcode labels of what a purchase brought in: as many as were bought, as the batch says that the goods went into.
import type { Product } from '../../masters/operations.ts'
import type { SavedPurchase } from '../operations.ts'

/** By line. What is no longer listed, and less than half a piece, gets none. */
export function purchaseLabels({ items }: Pick<SavedPurchase, 'items'>, products: readonly Product[]) {
  const listed = new Map(products.map(product => [String(product.id), product]))
  return items.flatMap(({ prod_id, qty, label_batch }) => {
    const product = listed.get(String(prod_id))
    const copies = Math.round(Number(qty) || 0)
    if (!product || copies <= 0) return []
    return { batch: label_batch?.barcode ? { ...product, ...label_batch } : product, copies }
  })
}
