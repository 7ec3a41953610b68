// The list of products, quickly also in a large shop: at once the first rows, soon all products of this PC's last copy, and then the server's list.
import { ask } from '../../toolkit/page/ask.ts'
import { cachedFirst, freshCopy } from '../../toolkit/page/cached-first.ts'
import type { Product } from '../operations.ts'
import { productsCopy } from '../rules/product.ts'

const beginning = 'products:first'
/** How many products a list shows before the user scrolls. */
const rows = 100

/** Returns the first 100 products of this PC's last copy, without pictures; none when there is no copy yet, or when it is damaged. */
export const firstProducts = async () => ((await ask('get-cached-data', beginning).catch(() => null)) ?? []) as Product[]

function keepFirst(products: Product[]) {
  const data = products.slice(0, rows).map(product => ({ ...product, prod_img: null })) // pictures are large, and no list shows them
  void ask('save-cached-data', { key: beginning, data })
  return products
}

/** Returns the server's list of products, and keeps a copy of it on this PC. Throws when the server doesn't answer. */
export const freshProducts = async () => keepFirst(await freshCopy('getProducts', undefined, productsCopy))

/**
 * Returns this PC's last copy of all products, and gives `onFresh` the server's list when it arrives. Without a copy, returns the server's list, or throws when
 * the server doesn't answer.
 */
export const allProducts = (onFresh: (products: Product[]) => void) =>
  cachedFirst('getProducts', undefined, products => onFresh(keepFirst(products)), productsCopy)
