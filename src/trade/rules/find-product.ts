// Finds products in the catalogue: by name, initials and exact barcode while the user types, and by the code that a scanner read.
import type { Product } from '../../masters/operations.ts'
import { nameSearch } from '../../toolkit/rules/names.ts'
import type { BatchRow } from '../operations.ts'

/** What must be known of a product to find it. */
type Findable = Pick<Product, 'id' | 'prod_name' | 'barcode' | 'batch_id'>
type FoundIn<P> = P & {
  /** The batch that a barcode named: the line sells from it, at its prices. Without it the stock takes the oldest batch. */
  fromBatch?: number | null
}
export type Found = FoundIn<Product>

const lower = (text: unknown) => String(text ?? '').toLowerCase()
const plain = (code: unknown) => lower(code).trim()

/** Returns a function that gives the rows with a barcode, in their order. */
function barcodes<Row extends { barcode: string }>(rows: readonly Row[]) {
  const codes = rows.map(({ barcode }) => plain(barcode))
  return (code: string) => {
    const found: Row[] = []
    for (let at = codes.indexOf(code); at >= 0; at = codes.indexOf(code, at + 1)) found.push(rows[at]!)
    return found
  }
}

/**
 * Returns functions that find products in a catalogue: `search` for typed text, `scanned` for a scanned code. Keep the functions as long as the catalogue:
 * preparing 100,000 names takes a while.
 */
export function productFinder<P extends Findable, B extends Pick<BatchRow, 'batch_id' | 'prod_id' | 'barcode'>>({
  products,
  batches,
}: {
  products: readonly P[]
  batches: readonly B[]
}) {
  let byName: ((typed: string) => readonly FoundIn<P>[]) | undefined
  const byId = new Map(products.map(product => [product.id, product]))
  const withCode = barcodes(products)
  const batchesWithCode = barcodes(batches)
  /** Returns the product as the batch with this id has it: with its prices and its own barcode. */
  function ofBatch(product: P, id: number | null | undefined): FoundIn<P> {
    // A batch with a product code is in the list twice: with its barcode, then with the code in its place.
    const batch = id ? batches.find(({ batch_id }) => batch_id === id) : undefined
    if (!batch) return product
    const { batch_id, prod_id: _id, ...prices }: B = batch
    return { ...product, ...prices, fromBatch: batch_id }
  }
  const fromBatches = (code: string, pins = true) =>
    batchesWithCode(code).flatMap(({ batch_id, prod_id }) => {
      const product = byId.get(prod_id)
      return product ? [pins ? ofBatch(product, batch_id) : product] : []
    })

  /** Returns the products by part of a name or by initials; those that contain the text come first. */
  function named(typed: string) {
    byName ??= nameSearch<FoundIn<P>>(products, ({ prod_name }) => prod_name)
    return byName(typed)
  }

  return {
    named,
    /** Returns a product by its id, with the prices of a batch if `batchId` names one. Undefined when it isn't listed. */
    listed(id: number, batchId?: number | null) {
      const product = byId.get(id)
      return product && ofBatch(product, batchId)
    },
    /**
     * Returns the products for what was typed: part of a name or its initials, or a whole barcode that is in no name. With `pins`, the barcode of a batch
     * brings that batch and its prices; without, the product as usual.
     */
    search(typed: string, pins = true): readonly FoundIn<P>[] {
      const found = named(typed)
      const code = plain(typed)
      if (!code || (found[0] && lower(found[0].prod_name).includes(code))) return found
      const coded = [...withCode(code), ...fromBatches(code, pins)] // a product's own barcode pins no batch
      return coded.length > 0 ? coded.filter(({ id }, at) => coded.findIndex(first => first.id === id) === at) : found
    },
    /** Returns the product for a scanned code: the barcode of a batch or a product, or the product's id. Undefined when there is none. */
    scanned(typed: string): FoundIn<P> | undefined {
      const code = plain(typed)
      if (!code) return
      const [batch] = fromBatches(code)
      if (batch) return batch
      const [product] = withCode(code)
      if (product) return { ...product, fromBatch: product.batch_id }
      const numbered = byId.get(Number(code))
      return numbered && String(numbered.id) === code ? numbered : undefined
    },
  }
}
