// Which products can be added to a stock transfer.
import { addInitialHits } from '../../toolkit/rules/names.ts'
import type { TransferProduct } from '../operations.ts'

/**
 * Returns the products whose name contains the typed text, or one of whose batches has exactly this code, in the order of the list. Products that are found
 * only by their initials follow.
 */
export function productsToTransfer(products: readonly TransferProduct[], typed: string) {
  const text = typed.trim().toLowerCase()
  if (!text) return products
  const found = products.filter(
    ({ prod_name, prod_codes }) => prod_name.toLowerCase().includes(text) || (prod_codes ?? '').toLowerCase().split(' ').includes(text),
  )
  return addInitialHits([...products], found, ({ prod_name }) => prod_name, typed)
}
