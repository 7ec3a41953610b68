// The list of products, quickly also in a large shop: at once the first rows, soon all products of this PC's last copy, and then the server's list.
import { ask } from '../../toolkit/page/ask.ts'
import { cachedFirst, freshCopy } from '../../toolkit/page/cached-first.ts'
import type { Product } from '../operations.ts'

const copy = 'products'
const beginning = 'products:first'
/** How many products a list shows before the user scrolls. */
const rows = 100

/** Returns the first rows of this PC's copy; none when there is no copy yet. */
export const firstProducts = async () => ((await ask('get-cached-data', beginning)) ?? []) as Product[]

function keepFirst(products: Product[]) {
  const data = products.slice(0, rows).map(product => ({ ...product, prod_img: null })) // pictures are large, and no list shows them
  void ask('save-cached-data', { key: beginning, data })
  return products
}

/** Returns the server's list, and keeps a copy of it. Throws when the server doesn't answer. */
export const freshProducts = async () => keepFirst(await freshCopy('getProducts', undefined, copy))

/** Returns this PC's last copy of all products; where there is none, waits for the server. `onFresh` gets the server's list when it arrives. */
export const allProducts = (onFresh: (products: Product[]) => void) => cachedFirst('getProducts', undefined, products => onFresh(keepFirst(products)), copy)
