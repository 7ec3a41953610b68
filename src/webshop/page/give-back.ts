// Gives the web shop back what a bill has taken from its stock.
import { ask } from '../../toolkit/page/ask.ts'
import type { StockDeduction } from '../operations.ts'

/**
 * Returns what to send so that the web shop gets these products of a bill back: a quantity of 0 for each of their variants. `isWhole`: false when some variants
 * couldn't be read.
 */
export async function givenBack(invoiceId: number, products: readonly Pick<StockDeduction, 'nivra_product_id' | 'nivra_batch_id'>[]) {
  const deductions: StockDeduction[] = []
  let isWhole = true
  for (const product of products) {
    const { success, data = [] } = await ask('ecomFetchVariants', product)
    isWhole &&= success
    for (const { variant_id } of data) deductions.push({ invoice_id: String(invoiceId), ...product, variant_id, quantity: 0 })
  }
  return { deductions, isWhole }
}
