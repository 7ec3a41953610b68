// The pop-up in which an order is taken in a shop: a bill of its own over the page. An order that is closed unsaved is there again as long as the visit lasts,
// for Esc is easily hit.
import type { Party } from '../../masters/operations.ts'
import { takeTyped } from '../../toolkit/page/controls.ts'
import { addElement, the } from '../../toolkit/page/dom.ts'
import { tellFault, tellNotAdded } from '../../toolkit/page/fault.ts'
import { above, below, focusFlow, inRow } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { lifetime } from '../../toolkit/page/lifetime.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { saveFirst } from '../../toolkit/page/unsaved.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import { type Bill, openBill } from '../../trade/page/bill.ts'
import { itemTable, showItemTable } from '../../trade/page/item-table.ts'
import { showTotals, totalsBlock } from '../../trade/page/totals-block.ts'
import { lineOf } from '../../trade/rules/lines.ts'
import type { BeatProduct } from '../operations.ts'
import { priceNote, productOf } from '../rules/field-order.ts'
import type { Call, DayState } from './day.ts'
import { fieldOrder, type OpenOrder } from './field-order.ts'
import { productSearch } from './product-search.ts'
import '../../trade/page/trade.css'

const search = '#productSearch'
const cells = ['mrp', 'displayPrice', 'prod_price', 'discPercentage', 'productDiscount']

const markup = html`<div class="modal field-dialog" id="fieldOrder" tabindex="-1" aria-labelledby="fieldOrderTitle"><div class="modal-dialog"><div class="modal-content">
  <div class="modal-header"><h2 class="modal-title" id="fieldOrderTitle"></h2><button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" title="Close (Esc)" aria-label="Close"></button></div>
  <div class="order-search"><input class="form-control" id="productSearch" aria-label="Product" placeholder="Type product name / brand / HSN — ↑ ↓ Enter to add" data-no-unsaved></div>
  ${itemTable}${totalsBlock(fieldOrder.words)}
  <div class="modal-footer"><span class="muted">Saved as a Sales Order — the office converts it to an invoice from the Sales Order Report.</span>
    <button type="button" class="btn btn-quiet" data-bs-dismiss="modal">Cancel</button><button type="button" class="btn btn-primary" id="saveOrder">Save Order <span class="key">ALT+S</span></button></div>
</div></div></div>`

/** Rounds typed quantities to three decimals. One of 0 isn't taken: the line gets back the quantity that it had. */
const keepQuantities = (order: OpenOrder) =>
  order.whenChanged(({ lines }, before) => {
    const place = lines.findIndex((line, at) => line !== before.lines[at] && line.id === before.lines[at]?.id)
    if (place < 0) return
    const { qty, free_qty } = lines[place]!
    if (roundQuantity(qty) === 0) order.putLine(place, before.lines[place]!)
    else if (qty !== roundQuantity(qty)) order.editCell(place, 'qty', roundQuantity(qty))
    else if (free_qty !== roundQuantity(free_qty)) order.editCell(place, 'free_qty', roundQuantity(free_qty))
  })

/** The salesman's yes to missing stock counts only for the lines that he saw: after a change he is asked again. */
const askAgain = (order: OpenOrder) =>
  order.whenChanged(({ lines, maybeShort }, before) => lines !== before.lines && maybeShort && order.change({ maybeShort: false }))

function fitTotals(note: string) {
  for (const box of document.querySelectorAll<HTMLElement>('#fieldOrder .bill-notes > :is(.off, .why)')) box.hidden = true
  const names = { '[for=specialNote]': 'Order note', '.rounds > span': 'Round Off', '.grand > span': 'Order Total' }
  for (const [label, name] of Object.entries(names)) the(`#fieldOrder ${label}`).textContent = name
  the('#billTotals').prepend(the('#billTotals .less')) // the discount, then what is left
  Object.assign(the('#specialNote'), { placeholder: 'Delivery instructions, scheme, etc.', maxLength: 2000 })
  the('#amountInWords').insertAdjacentHTML('beforebegin', html`<p class="muted">${note}</p>`.text)
}

/** Returns the pop-up for the order of a visit. Call `open` to show it. An order that wasn't saved is there again when the pop-up opens for the same visit. */
export function orderDialog(day: DayState) {
  const { org_cfg, me, today } = day.meta
  const facts = {
    taxed: org_cfg.gst_ok,
    mrpEnabled: org_cfg.mrp_pricing,
    noSellingPrice: org_cfg.mrp_pricing && org_cfg.price_incl,
    stockChecked: false,
    freeQuantity: true,
    showMrp: false,
    editsAsk: false,
    userId: me.id,
    manufacturer: false,
    education: false,
  }
  /** Orders that were typed and not saved, by visit. */
  const kept = new Map<number, Pick<OpenOrder, 'now' | 'draft'>>()
  saveFirst(() => (kept.size > 0 ? 'ask' : false))

  function begin({ shop }: Call) {
    const visitId = shop.visit!.id
    const order = openBill(fieldOrder, { date: today, inclusive: org_cfg.price_incl }, facts, () => {})
    const before = kept.get(visitId)
    if (before) order.draft = before.draft
    order.change(before?.now ?? { visitId, number: 'New', party: { ...shop, id: shop.cus_id } as unknown as Party })
    return order
  }

  /** Fills the pop-up with an order, and makes its boxes and keys work. */
  function work(order: OpenOrder, modal: HTMLElement) {
    const bill = order as unknown as Bill
    fitTotals(priceNote(org_cfg))
    const table = showItemTable(bill)
    showTotals(bill)
    const nameTaxable = () => void (the('#subtotalLabel').textContent = 'Taxable') // also where no GST is charged
    order.whenChanged(nameTaxable)
    nameTaxable()
    keepQuantities(order)
    askAgain(order)
    const box = the<HTMLInputElement>(search)
    productSearch(box, {
      table: true,
      async pick(found: BeatProduct) {
        const product = productOf(found)
        const there = lineOf(order.now.lines, { id: product.id, batchId: null }, 'product')
        const place = there >= 0 ? there : await order.addLine({ product, qty: 1 })
        if (place !== undefined) table.goTo(place, 'qty')
      },
    })
    const save = once(async () => {
      takeTyped()
      const left = box.value.trim()
      if (left) {
        tellNotAdded(left, 'order')
        return box.focus()
      }
      if (order.now.lines.length === 0) return tellFault({ title: 'Add at least one product', at: box })
      if (!(await order.generate())) return
      kept.delete(order.now.visitId)
      closeModal(modal)
    })
    the('#saveOrder', modal).addEventListener('click', () => void save())
    focusFlow('#fieldOrder', [
      { at: `${search}:placeholder-shown`, Enter: '#saveOrder', ArrowUp: '#billingTableBody tr:last-child [data-field=qty]' },
      { at: ':is([data-field=qty], [data-field=free_qty])', Enter: search, ArrowUp: above(search), ArrowDown: below },
      { at: '[data-field]', Enter: inRow(cells, search), ArrowUp: above(search), ArrowDown: below },
      { at: '#specialNote', Enter: '#saveOrder' },
    ])
    const removeHere = () => {
      takeTyped() // otherwise the line that moves up would get it
      order.removeLine(table.here!)
      box.focus()
    }
    addKeys([
      { key: 'Alt+R', label: 'Remove line', group: 'This order', when: () => table.here !== undefined, act: removeHere },
      { key: 'Alt+I', label: 'Product', group: 'This order', when: () => modal.classList.contains('show'), act: search },
    ])
  }

  return {
    /** Returns the number of products on the unsaved order of a visit. */
    waiting: (visit_id: number) => kept.get(visit_id)?.now.lines.length ?? 0,
    /** Drops the unsaved order of a visit that has ended. */
    forget: (visit_id: number) => kept.delete(visit_id),
    /** Opens the pop-up. Returns the total of the order when it was saved, otherwise undefined. */
    async open(call: Call) {
      const order = begin(call)
      let modal!: HTMLElement
      const end = lifetime(() => {
        modal = addElement(markup)
        work(order, modal)
      })
      the('.modal-title', modal).textContent = `Create Order — ${call.shop.cus_name}`
      await openModal(modal)
      end()
      const { now, draft } = order
      if (now.savedId === null && now.lines.length > 0) kept.set(now.visitId, { now, draft })
      else kept.delete(now.visitId)
      return now.savedId === null ? undefined : order.totals().rounded
    },
  }
}
