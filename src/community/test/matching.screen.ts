// A page that does nothing but find products by the names of others, for measuring.
import type { Product } from '../../masters/operations.ts'
import { inPieces } from '../../toolkit/page/in-pieces.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { matchProducts } from '../rules/received.ts'

const makers = ['Tata', 'Mysore Sandal', 'Aashirvaad', 'Nandini', 'Everest']
const goods = ['Rice', 'Sunflower Oil', 'Soap', 'Turmeric Powder', 'Filter Coffee', 'Biscuits', 'Toor Dal']
const name = (id: number) => `${makers[id % makers.length]} ${goods[id % goods.length]} ${id} ${(id % 9) + 1} kg`
const products = Array.from({ length: 100_000 }, (_, id) => ({ id, prod_name: name(id), hsn_code: String(1000 + (id % 97)) }) as Product)
/** Whole names, beginnings, parts, and what nobody has. */
const asked = [name, (id: number) => name(id).slice(0, -4), (id: number) => `${goods[id % goods.length]} ${id}`, (id: number) => `Himalaya Face Wash ${id} ml`]
const lines = Array.from({ length: 100 }, (_, at) => ({ name: asked[at % asked.length]!(at * 991), hsn: '1001', qty: 1, rate: 1, amount: 1, tax_percent: 5 }))

/** Returns the longest pause in which the page heard nothing. */
async function longestPause() {
  let longest = 0
  let last = performance.now()
  const watch = setInterval(() => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
  })
  await inPieces(matchProducts(products, lines))
  clearInterval(watch)
  return longest
}
publish({ longestPause })
