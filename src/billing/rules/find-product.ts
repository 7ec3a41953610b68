// Finds products in the catalogue: by name and by barcode while the user types, and by the code that a scanner read.
import type { Product } from '../../masters/operations.ts'
import { nameSearch } from '../../toolkit/rules/names.ts'
import type { BatchRow, Catalogue } from '../operations.ts'

/** A product found by an older batch's barcode sells at that batch's prices, and from that batch. */
export interface Found {
  product: Product
  batchId: number | null
}

const lower = (text: unknown) => String(text ?? '').toLowerCase()
const plain = (code: unknown) => lower(code).trim()

const ofBatch = (product: Product, { batch_id: _id, prod_id: _product, ...batch }: BatchRow): Product => ({ ...product, ...batch })

export type ProductFinder = ReturnType<typeof productFinder>

/** Built once for a catalogue; a keystroke then only looks through what is ready. */
export function productFinder({ products, batches }: Pick<Catalogue, 'products' | 'batches'>) {
  const names = products.map(({ prod_name }) => lower(prod_name))
  const byId = new Map(products.map(product => [product.id, product]))
  const byBatchCode = new Map<string, BatchRow>()
  for (const batch of batches) {
    const code = plain(batch.barcode)
    if (code && byId.has(batch.prod_id) && !byBatchCode.has(code)) byBatchCode.set(code, batch)
  }
  const byCode = new Map<string, Product>()
  for (const product of products) {
    const code = plain(product.barcode)
    if (code && !byCode.has(code)) byCode.set(code, product)
  }

  const byName = nameSearch(products, ({ prod_name }) => prod_name)

  return {
    products,
    names,
    /** What the user typed: part of a name, initials, or a code when no name contains it. */
    search(typed: string): readonly Product[] {
      const query = lower(typed)
      const coded = names.some(name => name.includes(query)) ? undefined : this.byCode(typed)
      return coded ? [coded.product] : byName(typed)
    },
    /** The scanned code of a batch, of a product, or a product's number. */
    byCode(scanned: string): Found | undefined {
      const code = plain(scanned)
      const batch = byBatchCode.get(code)
      if (batch) return { product: ofBatch(byId.get(batch.prod_id)!, batch), batchId: batch.batch_id }
      const product = byCode.get(code)
      if (product) return { product, batchId: product.batch_id ?? null }
      const byNumber = String(Number(code)) === code ? byId.get(Number(code)) : undefined
      return byNumber && { product: byNumber, batchId: null }
    },
  }
}
