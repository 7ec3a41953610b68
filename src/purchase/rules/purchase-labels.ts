// The barcode labels for purchased goods: one for each piece, with the prices of the batch that the goods are in.
import type { Product } from '../../masters/operations.ts'
import type { OpenedPurchase } from '../operations.ts'

/**
 * Returns the barcode labels to print for each line of a purchase. `batch`: the product or batch on the label. `copies`: how many labels. Lines with less than
 * half a piece, or whose product isn't listed any more, are left out.
 */
export function purchaseLabels({ items }: Pick<OpenedPurchase, 'items'>, products: readonly Product[]) {
  const listed = new Map(products.map(product => [product.id, product]))
  return items.flatMap(({ prod_id, qty, label_batch }) => {
    const product = listed.get(prod_id)
    const copies = Math.round(qty)
    if (!product || !(copies > 0)) return [] // also when the quantity is no number
    return { batch: label_batch?.barcode ? { ...product, ...label_batch } : product, copies }
  })
}
