// A page that does nothing but find what was read from a bill, for measuring.
import type { Product } from '../../masters/operations.ts'
import { inPieces } from '../../toolkit/page/in-pieces.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { findProducts, shelfOf } from '../rules/review.ts'

const makers = ['Tata', 'Mysore Sandal', 'Aashirvaad', 'Nandini', 'Everest']
const goods = ['Rice', 'Sunflower Oil', 'Soap', 'Turmeric Powder', 'Filter Coffee', 'Biscuits', 'Toor Dal']
const name = (id: number) => `${makers[id % makers.length]} ${goods[id % goods.length]} ${id} ${(id % 9) + 1} kg`
const products = Array.from({ length: 100_000 }, (_, id) => ({ id, prod_name: name(id), hsn_code: String(1000 + (id % 97)), barcode: `89${id}` }) as Product)
const items = Array.from({ length: 30 }, (_, at) => ({
  name: `${name(at * 991)} pack, best quality`,
  hsn: '1001',
  unit: 'Pkt',
  qty: 1,
  rate: 10,
  gst_percent: 5,
  amount: 10,
}))

/**
 * Measures how long the lines take, after the names were prepared while the service reads. Returns that, and the longest pause in which the page was blocked.
 */
async function matchBill() {
  let pause = 0
  let last = performance.now()
  const watch = setInterval(() => {
    const now = performance.now()
    pause = Math.max(pause, now - last)
    last = now
  })
  const shelf = await inPieces(shelfOf(products))
  const from = performance.now()
  await inPieces(findProducts(shelf, items))
  const time = performance.now() - from
  clearInterval(watch)
  return { time, pause }
}
publish({ matchBill })
