import type { Catalogue } from '../operations.ts'
import { productFinder } from '../rules/find-product.ts'
import { isLongCode } from '../rules/scan.ts'

let known: Pick<Catalogue, 'products' | 'batches'> = { products: [], batches: [] }
let finder = productFinder(known)
/** How long the known lists were: add-ons append to them in place. */
let length = 0

/** Returns the `productFinder` of a catalogue. Only the first call for a catalogue takes time. */
export function finderOf({ products, batches }: Catalogue) {
  const now = products.length + batches.length
  if (products !== known.products || batches !== known.batches || now !== length) finder = productFinder({ products, batches })
  known = { products, batches }
  length = now
  return finder
}

/** True when a text that was typed into a box for names is a barcode: goods have it, or it is too long for a phone number. */
export const isCode = (text: string, catalogue: Catalogue) => text.length >= 8 && (isLongCode(text) || finderOf(catalogue).scanned(text) !== undefined)
