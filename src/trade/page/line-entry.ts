// Makes a line of a product: for the Add button, for scans, and for everything that adds lines by itself.
import type { Product } from '../../masters/operations.ts'
import { isService } from '../../masters/rules/product.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { awaitRest } from '../../toolkit/page/type-ahead.ts'
import { message, ui } from '../../toolkit/page/ui.ts'
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import { onBill } from '../rules/assets.ts'
import { editLine, newLine } from '../rules/line.ts'
import { lineOf } from '../rules/lines.ts'
import type { Bill } from './bill.ts'
import { finderOf } from './product-finder.ts'

/** A product that is to be added to a bill. */
export interface Entry {
  product: Product
  qty: number
  /** The batch that a barcode named; without one the stock chooses when the bill is saved. */
  batchId?: number | null
  /** What a new line costs, where that isn't the product's usual price. */
  rate?: number
  /** Called with the reason when the stock is too short to add the product. The user is told, too. */
  refused?: (why: string) => void
}

/**
 * Adds a product to the bill, on its present line or on a new one. Returns the line's place. When the stock is short or the product may not be added twice,
 * tells the user and returns undefined.
 */
export async function addProduct(bill: Bill, { product: picked, qty, batchId = null, rate, refused }: Entry) {
  const product = onBill(picked)
  const available = await availableFor(bill, product)
  const { joins, words } = bill.side
  const sellsParts = product.block_id && !bill.side.buys && joins !== 'refused' // each part of an asset has its own line
  const same = sellsParts ? -1 : lineOf(bill.now.lines, { ...product, batchId }, joins)
  if (qty > available) {
    const inStock = roundQuantity(available + (bill.now.lines[same]?.qty ?? 0))
    const inAll = Math.max(roundQuantity(available + onLines(bill, product)), 0)
    const why = words.short?.(product.prod_name, inStock) ?? `${product.prod_name} is out of stock. Available: ${inAll}`
    refused?.(`Out of Stock — ${why}`)
    const stop = message.whenShown(awaitRest) // lines are typed without a look at the screen
    await ui.alert('Out of Stock', why).finally(stop)
    return
  }
  if (same < 0) {
    const { barcode } = (batchId && finderOf(bill.catalogue).listed(product.id, batchId)) || product // add-ons name a batch beside a product as it is listed
    const line = newLine({ ...product, barcode }, qty, batchId, bill.pricing())
    return bill.appendLine(rate ? editLine(line, 'prod_price', rate, bill.pricing()).line : line)
  }
  if (joins === 'refused' && bill.side.fees) return void ui.toast('Already in List', 'info', 'This product is already added to the billing list.')
  if (joins === 'refused') return void ui.toast('Already there', 'warning', `${product.prod_name} is on this ${words.document.toLowerCase()}.`)
  const line = bill.now.lines[same]!
  const { percentageCounts: _, ...pricing } = bill.pricing() // what is added costs the same as what is there
  bill.putLine(same, editLine(line, 'qty', roundQuantity(line.qty + qty), pricing).line)
  return same
}

/** Returns the stock of a product as the user sees it. On an order, the goods that this order has reserved are added. */
export const shownStock = ({ side, now }: Bill, { id, available_stock }: Pick<Product, 'id' | 'available_stock'>) =>
  roundQuantity((available_stock || 0) + (side.payments ? 0 : (now.held.get(id) ?? 0)))

/** Returns how much of a product the bill has on all its lines, free goods included. */
const onLines = ({ now }: Bill, { id }: Product) => now.lines.reduce((sum, line) => (line.id === id ? sum + line.qty + line.free_qty : sum), 0)

/**
 * Returns how much more of a product the bill can take from the stock on its date. Below 0 when the lines already have too much. Infinity where the stock isn't
 * checked, or the user has ticked "Skip stock check". When the server doesn't answer, orders and fee bills take nothing more. A sales bill takes all, for it may
 * be kept on this PC and checked later.
 */
export async function availableFor(bill: Bill, product: Product) {
  const { salesType, date } = bill.now
  if (!bill.side.checksStock || salesType !== 0 || !bill.facts.stockChecked || isService(product)) return Number.POSITIVE_INFINITY
  if (document.querySelector<HTMLInputElement>('#skipStockCheck')?.checked) return Number.POSITIVE_INFINITY
  const place = bill.side.keptAt?.(bill.now)
  const { success, total_plate } = await ask('getTotalPlateByProduct', { prod_id: product.id, inv_date: date, ...place })
  if (!success && bill.side.checksStock !== 'always') return Number.POSITIVE_INFINITY
  const held = place?.exclude_so_id ? 0 : (bill.now.held.get(product.id) ?? 0) // the server has counted them already
  const stock = success ? total_plate + held : 0
  const used = bill.side.joins === 'refused' ? 0 : onLines(bill, product) // a second line of the product is refused for being one
  return Number((stock - used).toFixed(4))
}
