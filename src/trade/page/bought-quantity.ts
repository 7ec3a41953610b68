// Lets the user type how much of a new product was bought, when the product is entered on its first purchase.
import type { Product } from '../../masters/operations.ts'
import { findByName } from '../../masters/rules/product.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import { editLine } from '../rules/line.ts'
import { lineOf } from '../rules/lines.ts'
import type { Bill } from './bill.ts'
import { withNumbers } from './published.ts'

const box = () => the<HTMLInputElement>('#q_purchase_qty')

export const quantityBox = html`<div class="bought-quantity" id="q_purchaseQtyContainer"><label for="q_purchase_qty">Purchase Qty</label>
  <input class="form-control amount" id="q_purchase_qty" inputmode="decimal" autocomplete="off" placeholder="Puts it on this purchase"></div>`

/** Returns the quantity that the user has typed for a new product, and empties the box. 0 when nothing was typed. */
export function takeQuantity() {
  const qty = Number(box().value) || 0
  enterValue(box(), '')
  return qty
}

/** Keeps the number of labels equal to the quantity bought, until the user types another number of labels. */
export function labelsFollow() {
  const copies = the<HTMLInputElement>('#q_printCopies')
  let follows = false
  box().addEventListener('input', () => {
    const qty = Math.trunc(Number(box().value)) || 0
    if (qty > 0 || follows) copies.value = String(Math.max(1, qty))
    follows = qty > 0
  })
  copies.addEventListener('input', () => void (follows = false))
}

/** Returns a new product as the server lists it, for not every server tells the id of the new one. Undefined when it isn't listed. */
export async function listedAnew({ side, now }: Bill, { prod_name }: Pick<Product, 'prod_name'>) {
  const listed = await side.catalogue.fresh(now.date).catch(error => void console.error(error))
  return findByName(prod_name, listed?.products ?? [])
}

/** Adds `qty` of a new product to the purchase, unless a line has the product already. */
export async function addToPurchase(bill: Bill, saved: Product, qty: number) {
  const product = saved.id ? saved : await listedAnew(bill, saved)
  if (!product) {
    const text = `${saved.prod_name} is saved, but its quantity isn’t on this purchase. Please add the product by hand.`
    return void (await ui.alert('Quantity Not Added', text))
  }
  const batchId = product.batch_id ?? null
  if (lineOf(bill.now.lines, { id: product.id, batchId }, 'batch') < 0) await bill.addLine({ product, qty, batchId })
}

/** Returns the place of the line that takes more of a product: the line of its batch, else its latest one. -1 when the product has no line. */
export function boughtLine({ now: { lines } }: Bill, { id, batch_id }: Product) {
  const ofBatch = lineOf(lines, { id, batchId: batch_id ?? null }, 'batch')
  return ofBatch < 0 ? lines.findLastIndex(line => line.id === id) : ofBatch
}

/** Adds a quantity to the product's line, which moves to the end, or on a new line. Returns the line's place, undefined when nothing was added. */
export async function addBought(bill: Bill, product: Product, qty: number): Promise<number | undefined> {
  const { lines } = bill.now
  const at = boughtLine(bill, product)
  const present = lines[at]
  if (!present) return bill.addLine({ product, qty, batchId: product.batch_id ?? null })
  const { line } = editLine(present, 'qty', roundQuantity(present.qty + qty), bill.pricing())
  bill.markUnsaved()
  bill.change({ lines: [...lines.toSpliced(at, 1), line] })
  return lines.length - 1
}

/**
 * Asks how much was bought of a product that the company already has, and adds that to the purchase. `typed`: the quantity that is proposed. Returns the line's
 * place, undefined when nothing was added.
 */
export async function addMoreBought(bill: Bill, product: Product, typed = Number(box().value)): Promise<number | undefined> {
  const listed = bill.now.lines[boughtLine(bill, product)]
  const added = await ui.form({
    title: 'Product already exists',
    icon: 'info',
    content: html`<b>${product.prod_name}</b> is already in your product list.<br>${
      listed
        ? html`It is already in this purchase with qty <b>${listed.qty}</b> — the qty you enter will be added to it.`
        : 'Do you want to add a purchase qty for this product?'
    }<br><label>Purchase Qty <input class="form-control amount more-qty" inputmode="decimal" autocomplete="off" placeholder="Enter qty" value="${typed > 0 && typed}"></label>
      <div class="bad" hidden>Enter a qty greater than 0</div>`,
    read(popup) {
      const qty = roundQuantity(Number(the<HTMLInputElement>('.more-qty', popup).value))
      the('.bad', popup).hidden = qty > 0
      return qty > 0 && qty
    },
    yes: 'Add to Purchase',
    no: 'Cancel',
  })
  if (!added) return
  box().value = ''
  const before = bill.now.lines[boughtLine(bill, product)]?.qty // prices and lines may have come meanwhile
  const place = await addBought(bill, product, added)
  if (place === undefined) return
  const { prod_name } = product
  if (before === undefined) ui.toast('Added to Purchase', 'success', `"${prod_name}" added with qty ${added}`, 1800)
  else ui.toast('Qty Updated', 'success', `"${prod_name}" qty ${before} + ${added} = ${roundQuantity(before + added)}`, 1800)
  return place
}

/**
 * Lets other makers' add-ons queue products that were bought. Returns the function that puts them on the purchase, each unless a line has it already.
 */
export function queueBought(bill: Bill) {
  const queue: { product?: Product; qty?: number }[] = []
  async function flush() {
    for (const { product, qty } of queue.splice(0)) if (product && Number(qty) > 0) await addToPurchase(bill, withNumbers(product), Number(qty))
  }
  bill.saved.on(async () => void (queue.length = 0))
  publish({ __purchaseQtyPending: queue, flushPendingPurchaseQtyProducts: flush })
  return flush
}
