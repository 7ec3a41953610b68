// The barcode labels of what a purchase brought in: as many as were bought, as the batch says that the goods went into.
import type { Product } from '../../masters/operations.ts'
import type { OpenedPurchase } from '../operations.ts'

/** By line. What is no longer listed, and less than half a piece, gets none. */
export function purchaseLabels({ items }: Pick<OpenedPurchase, 'items'>, products: readonly Product[]) {
  const listed = new Map(products.map(product => [product.id, product]))
  return items.flatMap(({ prod_id, qty, label_batch }) => {
    const product = listed.get(prod_id)
    const copies = Math.round(qty)
    if (!product || copies <= 0) return []
    return { batch: label_batch?.barcode ? { ...product, ...label_batch } : product, copies }
  })
}
