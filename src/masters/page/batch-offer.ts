// A new product is often similar to a saved one. So its model and variant boxes offer the batches of similar products, to start from.
import { ask } from '../../toolkit/page/ask.ts'
import { offerFor } from '../../toolkit/page/remembered-values.ts'
import { type Identity, identity } from '../../toolkit/rules/used-values.ts'
import type { Batch, ListedBatch, Product } from '../operations.ts'
import { batchHead, batchLine, batchRows, plainLine, pricedBatch } from '../rules/batch-rows.ts'

const known = new Map<number, ListedBatch[]>()
const underWay = new Map<number, Promise<void>>()

/** Forgets the batches that this page has read. Call this when batches have changed. `product`: forgets only the batches of the product with this id. */
export function clearBatchCache(product?: number) {
  for (const kept of [known, underWay]) product === undefined ? kept.clear() : kept.delete(product)
}

function read(product: number) {
  const reading: Promise<void> =
    underWay.get(product) ??
    ask('getProductBatches', product).then(batches => {
      if (underWay.get(product) !== reading) return // the batches have changed meanwhile
      underWay.delete(product)
      known.set(product, batches)
    })
  underWay.set(product, reading)
  return reading
}

/** Reads the batches of the first 40 products, 6 at a time. The list then asks for more. */
async function readSome(products: number[]) {
  const [most, atOnce] = [40, 6]
  for (let from = 0; from < Math.min(most, products.length); from += atOnce) {
    await Promise.all(products.slice(from, Math.min(most, from + atOnce)).map(read))
  }
}

interface BatchOffer {
  /** Returns a box of the form; null when the form lacks it. */
  box: (name: Identity) => (HTMLElement & { value: string }) | null
  products: () => readonly Product[]
  /** True while a new product is entered: only then batches are offered. */
  isNew: () => boolean
  /** Fills the form from the chosen batch. */
  take: (batch: Batch, product: Product) => unknown
}

/**
 * Offers saved batches of similar products in the model and variant boxes, while the user enters a new product. `take` gets the chosen batch and its product.
 */
export function offerBatches({ box, products, isNew, take }: BatchOffer) {
  for (const field of ['model_name', 'variant'] as const) {
    const at = box(field)
    if (!at || at.dataset.pbaWired) continue
    at.dataset.pbaWired = '1' // add-ons then leave the box alone
    offerFor(at.id, values => {
      const filled = Object.fromEntries(identity.map(name => [name, box(name)?.value]))
      const { rows, waiting } = batchRows(values, field, filled, isNew() ? products() : [], product => known.get(product))
      return {
        rows: rows.map(({ value, of }, at) =>
          // The first batch takes the place of the plain value, and its mark: the user may have marked that before the batches came.
          of
            ? {
                value,
                key: rows[at - 1]?.value === value ? of.batch.id : undefined,
                line: () => batchLine(value, field, of),
                take: () => take(pricedBatch(of.batch), of.product),
              }
            : { value, line: () => plainLine(value) },
        ),
        head: rows.some(({ of }) => of) ? batchHead(field) : undefined,
        more: waiting.length > 0 ? readSome(waiting) : undefined,
      }
    })
  }
}
