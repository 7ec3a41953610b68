// The barcode labels for purchased goods: one for each piece, with the prices of the batch that the goods are in.
import type { Product } from '../../masters/operations.ts'
import type { OpenedPurchase } from '../operations.ts'

/**
 * Returns a row for each line of a purchase: the product or batch that its barcode labels show (`batch`), and how many labels to print (`copies`). Lines with
 * less than half a piece, or whose product isn't listed any more, are left out.
 */
export function purchaseLabels({ items }: Pick<OpenedPurchase, 'items'>, products: readonly Product[]) {
  const listed = new Map(products.map(product => [product.id, product]))
  return items.flatMap(({ prod_id, qty, label_batch }) => {
    const product = listed.get(prod_id)
    const copies = Math.round(qty)
    if (!product || copies <= 0) return []
    return { batch: label_batch?.barcode ? { ...product, ...label_batch } : product, copies }
  })
}
