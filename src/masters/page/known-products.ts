// The products as this PC knows them. Of a large shop the first rows are there at once, all of the last copy soon after, and then what the server says.
import { ask } from '../../toolkit/page/ask.ts'
import { cachedFirst, freshCopy } from '../../toolkit/page/cached-first.ts'
import type { Product } from '../operations.ts'

const copy = 'products'
const beginning = 'products:first'
/** What a list shows before it is scrolled. */
const rows = 100

export const firstProducts = async () => ((await ask('get-cached-data', beginning)) ?? []) as Product[]

function keepFirst(products: Product[]) {
  const data = products.slice(0, rows).map(product => ({ ...product, prod_img: null })) // pictures are large, and no list shows them
  void ask('save-cached-data', { key: beginning, data })
  return products
}

/** Throws when the server doesn't answer. */
export const freshProducts = async () => keepFirst(await freshCopy('getProducts', undefined, copy))

/** The last copy, and later, by `onFresh`, the server's list. */
export const allProducts = (onFresh: (products: Product[]) => void) => cachedFirst('getProducts', undefined, products => onFresh(keepFirst(products)), copy)
