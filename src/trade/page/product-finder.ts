import type { Catalogue } from '../operations.ts'
import { productFinder } from '../rules/find-product.ts'
import { isLongCode } from '../rules/scan.ts'

let known: Pick<Catalogue, 'products' | 'batches'> = { products: [], batches: [] }
let finder = productFinder(known)

/** Finds products in a catalogue. It takes a while to prepare for 100,000 of them: once, for however many bills. */
export function finderOf({ products, batches }: Catalogue) {
  if (products !== known.products || batches !== known.batches) finder = productFinder({ products, batches })
  known = { products, batches }
  return finder
}

/** Where a name is typed, a phone number or a code, all as fast as from a scanner: goods have it, or it is a long one. */
export const isCode = (text: string, catalogue: Catalogue) => text.length >= 8 && (isLongCode(text) || finderOf(catalogue).scanned(text) !== undefined)
