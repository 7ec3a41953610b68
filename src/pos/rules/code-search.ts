// What is typed into the tiles' search: codes of dishes, a quantity behind one, barcodes and names.
import type { Product } from '../../masters/operations.ts'
import type { Catalogue } from '../../trade/operations.ts'
import type { Found } from '../../trade/rules/find-product.ts'

const plain = (text: unknown) =>
  String(text ?? '')
    .trim()
    .toLowerCase()

/** "4a*1.5" is 1.5 of code 4A, "1-2" takes two off the bill. Without a quantity it is 0, which counts as one. `isBarcode`: a whole text may be one. */
export function splitQty(typed: string, isBarcode: (text: string) => boolean) {
  const text = typed.trim()
  const [, code = '', sign, number] = /^(.*?)\s*([*+-])\s*(\d+\.?\d*|\.\d+)$/.exec(text) ?? []
  const qty = Number(number)
  if (sign && qty > 0 && (sign === '*' || !isBarcode(text))) return { code: code.trim(), qty: sign === '-' ? -qty : qty }
  return { code: text.replace(/[*+-]$/, '').trim(), qty: 0 }
}

type Test = (product: Product) => boolean

/** Built once for a catalogue, so that a key only looks through what is ready. `named` finds names, as everywhere. */
export function tileSearch({ products, batches }: Pick<Catalogue, 'products' | 'batches'>, named: (typed: string) => readonly Product[]) {
  const byId = new Map(products.map(product => [product.id, product]))
  const codes: { id: number; code: string }[] = []
  const barcodes = new Map<string, Catalogue['batches']>()
  for (const batch of batches) {
    const [code, barcode] = [plain(batch.prod_code), plain(batch.barcode)]
    if (code) codes.push({ id: batch.prod_id, code })
    // The catalogue has each product code as a barcode, too; here it is none.
    if (barcode && barcode !== code && byId.has(batch.prod_id)) barcodes.set(barcode, [...(barcodes.get(barcode) ?? []), batch])
  }
  for (const { id, prod_code } of products) if (prod_code) codes.push({ id, code: plain(prod_code) })
  const own = new Map<string, Product>()
  for (const product of products.toReversed()) {
    const barcode = plain(product.barcode)
    if (barcode && barcode !== plain(product.prod_code)) own.set(barcode, product)
  }
  const codeOf = new Map(codes.toReversed().map(({ id, code }) => [id, code]))
  const places = new Map(products.map(({ id }, place) => [id, place]))

  const coded = (query: string) => {
    const found = new Set((barcodes.get(query) ?? []).map(({ prod_id }) => prod_id))
    const product = own.get(query)
    if (product) found.add(product.id)
    return found
  }

  /** "6" finds 6, 6A and 6B, never 61; "6a" only 6A. Without such a code it finds the word in names. */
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
        .flatMap(id => byId.get(id) ?? [])
        .filter(fits)
        .sort((a, b) => places.get(a.id)! - places.get(b.id)!)
    const hits = inOrder(matched.keys())
    if (hits.length > 0) {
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
    /** What a dish is known by at the counter, as it was entered. */
    codeOf: ({ id }: Pick<Product, 'id'>) => codeOf.get(id)?.toUpperCase(),
    find(typed: string, fits: Test): readonly Product[] {
      const query = plain(typed)
      if (!query) return products.filter(fits)
      if (/^\d\S*$/.test(query)) return byCode(query, fits)
      const found = named(query)
      const withBarcode = coded(query)
      const others = new Set(withBarcode.size > 0 ? found.map(({ id }) => id) : [])
      return [...found.filter(fits), ...[...withBarcode].flatMap(id => (others.has(id) ? [] : (byId.get(id) ?? []))).filter(fits)]
    },
    /** A whole barcode: of a batch, at that one's prices, or of a product. */
    scanned(typed: string): Found | undefined {
      const code = plain(typed)
      const [batch] = barcodes.get(code) ?? []
      if (batch) {
        const { batch_id, prod_id, ...prices } = batch
        return { ...byId.get(prod_id)!, ...prices, fromBatch: batch_id }
      }
      const product = own.get(code)
      return product && { ...product, fromBatch: product.batch_id }
    },
  }
}
export type TileSearch = ReturnType<typeof tileSearch>

/** With nothing typed, what sells most comes first. */
export function mostSold(products: readonly Product[], counts: ReadonlyMap<string, number>) {
  if (counts.size === 0) return products
  const count = ({ id }: Product) => counts.get(String(id)) ?? 0
  return products.toSorted((a, b) => count(b) - count(a))
}
