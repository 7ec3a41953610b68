// Searches products by what is typed at the counter: codes of dishes, with or without a quantity, barcodes and names.
import type { Product } from '../../masters/operations.ts'
import type { Catalogue } from '../../trade/operations.ts'
import type { Found } from '../../trade/rules/find-product.ts'

const plain = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toLowerCase()

/**
 * Returns the `code` and the `qty` in a typed text: "4a*1.5" or "4a+1.5" is code 4a, quantity 1.5. "1-2" is quantity -2: two are taken off the bill. Without a
 * quantity, `qty` is 0. `isBarcode`: whether a text is a barcode, which may have a minus in it.
 */
export function splitQty(typed: string, isBarcode: (text: string) => boolean) {
  const text = typed.trim()
  const [, code = '', sign, number] = /^(.*?)\s*([*+-])\s*(\d+\.?\d*|\.\d+)$/.exec(text) ?? []
  const qty = Number(number)
  if (sign && qty > 0 && (sign === '*' || !isBarcode(text))) return { code: code.trim(), qty: sign === '-' ? -qty : qty }
  return { code: text.replace(/[*+-]$/, '').trim(), qty: 0 }
}

type Test = (product: Product) => boolean

/**
 * Returns a search in a catalogue's products. `find` finds products by code, barcode or name, `scanned` by the exact barcode only. `named`: must return the
 * products whose names fit a text.
 */
export function tileSearch({ products, batches }: Pick<Catalogue, 'products' | 'batches'>, named: (typed: string) => readonly Product[]) {
  const byId = new Map(products.map(product => [product.id, product]))
  const codes: { id: number; code: string }[] = []
  const barcodes = new Map<string, Catalogue['batches']>()
  const withCode = new Set<number>()
  for (const batch of batches) {
    if (!byId.has(batch.prod_id)) continue
    const [code, barcode] = [plain(batch.prod_code), plain(batch.barcode)]
    if (code) codes.push({ id: batch.prod_id, code })
    // The catalogue lists a batch with a product code once more, with the code as its barcode. Here that doesn't count as one.
    const isCode = barcode === code && !withCode.has(batch.batch_id)
    if (isCode) withCode.add(batch.batch_id)
    else if (barcode) barcodes.set(barcode, [...(barcodes.get(barcode) ?? []), batch])
  }
  for (const { id, prod_code } of products) if (prod_code) codes.push({ id, code: plain(prod_code) })
  const own = new Map<string, Product[]>()
  for (const product of products) {
    const barcode = plain(product.barcode)
    if (!barcode || barcode === plain(product.prod_code)) continue
    const same = own.get(barcode)
    if (same) same.push(product)
    else own.set(barcode, [product])
  }
  const codeOf = new Map(codes.toReversed().map(({ id, code }) => [id, code]))
  const places = new Map(products.map(({ id }, place) => [id, place]))

  const coded = (query: string) => {
    const ofBatches = (barcodes.get(query) ?? []).map(({ prod_id }) => prod_id)
    return new Set([...ofBatches, ...(own.get(query) ?? []).map(({ id }) => id)])
  }

  /** "6" finds the codes 6, 6A and 6B, but not 61. "6a" finds only 6A. If there is no such code, names with this word are found. */
  function byCode(query: string, fits: Test) {
    const isNumber = /^\d+$/.test(query)
    const matched = new Map<number, string>()
    for (const { id, code } of codes) {
      if (!code.startsWith(query) || (code !== query && !(isNumber && /^[a-z]+$/.test(code.slice(query.length))))) continue
      const known = matched.get(id)
      if (known === undefined || code === query || (known !== query && code < known)) matched.set(id, code)
    }
    const withBarcode = coded(query)
    const inOrder = (ids: Iterable<number>) =>
      [...ids]
        .map(id => byId.get(id)!)
        .filter(fits)
        .sort((a, b) => places.get(a.id)! - places.get(b.id)!)
    if (matched.size > 0) {
      const hits = inOrder(matched.keys())
      const rank = (product: Product) => matched.get(product.id)!
      hits.sort((a, b) => rank(a).length - rank(b).length || (rank(a) < rank(b) ? -1 : rank(a) > rank(b) ? 1 : 0))
      return [...hits, ...inOrder(withBarcode).filter(({ id }) => !matched.has(id))]
    }
    const hasWord = (name: string) => name.split(/[^\p{L}\p{N}]+/u).some(word => (isNumber ? word === query : word.startsWith(query)))
    return products.filter(product => {
      if (withBarcode.has(product.id)) return fits(product)
      const name = product.prod_name.toLowerCase()
      return name.includes(query) && hasWord(name) && fits(product)
    })
  }

  return {
    /** The code of a product in capitals; undefined without one. */
    codeOf: ({ id }: Pick<Product, 'id'>) => codeOf.get(id)?.toUpperCase(),
    /** The products that fit the typed text and `fits`. All that fit when nothing is typed. */
    find(typed: string, fits: Test): readonly Product[] {
      const query = plain(typed)
      if (!query) return products.filter(fits)
      if (/^\d\S*$/.test(query)) return byCode(query, fits)
      const found = named(query)
      const withBarcode = coded(query)
      if (withBarcode.size === 0) return found.filter(fits)
      const first = products.filter(({ id, prod_name }) => withBarcode.has(id) || prod_name.toLowerCase().includes(query))
      const ids = new Set(first.map(({ id }) => id))
      return [...first, ...found.filter(({ id }) => !ids.has(id))].filter(fits) // those found only by initials come last
    },
    /** The product with exactly this barcode. If the barcode is a batch's, it has the batch's prices. */
    scanned(typed: string): Found | undefined {
      const code = plain(typed)
      const [batch] = barcodes.get(code) ?? []
      if (batch) {
        const { batch_id, prod_id, ...prices } = batch
        return { ...byId.get(prod_id)!, ...prices, fromBatch: batch_id }
      }
      const [product] = own.get(code) ?? []
      return product && { ...product, fromBatch: product.batch_id }
    },
  }
}
export type TileSearch = ReturnType<typeof tileSearch>

/** Returns the products, the most sold first. `counts`: how often each product was sold, by its id. */
export function mostSold(products: readonly Product[], counts: ReadonlyMap<string, number>) {
  if (counts.size === 0) return products
  const count = ({ id }: Product) => counts.get(String(id)) ?? 0
  return products.toSorted((a, b) => count(b) - count(a))
}
