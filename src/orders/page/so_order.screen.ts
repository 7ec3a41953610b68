// The page for sales orders. They are entered like bills, and reserve their goods until they are billed or cancelled.
import { myPages } from '../../frame/page/my-pages.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { copyButtons, offerOrderCopies } from '../../print/page/order-copies.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { forgetUnsaved } from '../../toolkit/page/unsaved.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import type { Bill } from '../../trade/page/bill.ts'
import type { Company } from '../../trade/page/company.ts'
import { availableFor } from '../../trade/page/line-entry.ts'
import { openTradePage } from '../../trade/page/open-page.ts'
import { needPartysName } from '../../trade/page/party-by-name.ts'
import { statusWords } from '../rules/order.ts'
import { toBeBilled } from './load-order.ts'
import { printOrder, shareOrder } from './order-paper.ts'
import { routeBox, showRoute } from './order-route.ts'
import { type SalesOrder, salesOrder } from './sales-order.ts'
import './orders.css'

/** How orders treat the stock: the text, its sign and its colour. */
const stockModes = {
  check: {
    sign: 'bi-lock',
    look: 'muted',
    says: "Stock Check is ON — out of stock products can't be ordered. Saved orders reserve their stock until converted or cancelled.",
  },
  skip: {
    sign: 'bi-exclamation-triangle',
    look: 'warn',
    says: "Saved orders reserve their stock until converted or cancelled. Don't Allow Negative Stock is ON — the invoice made from an order takes no stock, same as billing.",
  },
  free: {
    sign: 'bi-box-seam',
    look: 'muted',
    says: 'Saved orders reserve their stock until converted to an invoice or cancelled. Stock may go negative (Stock Check is OFF).',
  },
}

/** Puts a line's old quantity back when the new one is 0, or more than there is in stock. */
const checkQuantity =
  (order: SalesOrder): Parameters<SalesOrder['whenChanged']>[0] =>
  async ({ lines, savedId }, before) => {
    const place = lines.findIndex((line, at) => line.id === before.lines[at]?.id && line.qty !== before.lines[at].qty)
    if (place < 0 || savedId !== before.savedId) return
    const [line, old] = [lines[place]!, before.lines[place]!]
    if (line.qty === 0) return order.putLine(place, old)
    if (line.qty < old.qty) return
    const left = await availableFor(order as unknown as Bill, line)
    const present = order.now.lines[place]
    if (left >= 0 || present?.id !== line.id || present.qty !== line.qty) return // the quantity was changed again meanwhile
    if (present === line) order.putLine(place, old)
    else order.editCell(place, 'qty', old.qty)
    await ui.alert('Out of Stock', salesOrder.words.short!(line.prod_name, roundQuantity(left + line.qty)))
  }

/** The saved order as it was opened. It stays when the page is drawn anew because the company's settings have changed. */
let opened = ''

/** The buttons that convert a saved order into a bill, or cancel it. */
function offerEnds(order: SalesOrder) {
  /** The order as it would be saved. If it differs from the opened order, there are unsaved changes. */
  const content = () => JSON.stringify(salesOrder.record(order))
  void order.opening?.then(() => order.now.savedId !== null && (opened = content()))

  async function convert() {
    const { now } = order
    const isTyped = the<HTMLInputElement>('#productSearch').value.trim() !== '' // goods that aren't added yet
    if (isTyped || content() !== opened) return ui.alert('Save first', 'Save your changes to this order, then convert it.', 'info')
    const text = html`Sales order ${now.number} will be loaded into Billing.<br><br>Once the invoice is generated there, this order is marked converted and its reserved stock is released.`
    if (!(await ui.ask({ title: 'Convert to Invoice?', text, yes: 'Continue to Billing', no: 'Cancel' }))) return
    await toBeBilled.leave(now.savedId!)
    forgetUnsaved() // all is as it was saved, even where boxes were changed and changed back
    go('billing')
  }

  const cancel = () =>
    guardEditDelete(async () => {
      const { now } = order
      const text = `Sales order ${now.number} will be cancelled and its reserved stock released.`
      if (!(await ui.ask({ title: 'Cancel Sales Order?', text, yes: 'Yes, Cancel Order', no: 'No', loses: true }))) return
      const { success, message } = await ui.busy('Cancelling…', () => ask('soCancel', { soMasId: now.savedId! }))
      if (!success) return ui.alert('Not Cancelled', message, 'error')
      ui.toast('Sales Order Cancelled', 'success', message, 1600)
      void order.renew()
    })

  the('#soPrintOnlyBtn').addEventListener('click', () => void printOrder(order.now.savedId!))
  the('#soConvertBtn').addEventListener('click', () => void convert())
  the('#soCancelBtn').addEventListener('click', () => void cancel())
}

/**
 * Shows the stock of the main outlet on the order's day, in the product list and in the lines, because orders reserve their goods there. For a user who belongs
 * to a godown, the catalogue would show the stock of that godown.
 */
function followStock(bill: SalesOrder) {
  const mine = ask('getMyStockLocation')
  let shelves = bill.catalogue
  let ofOutlet: typeof shelves | undefined
  const toOutlet = latest(
    async () => ((await mine)?.loc_id ? ask('getStockTransferProducts', { godown_id: 0, trans_date: bill.now.date }) : []),
    goods => {
      if (goods.length === 0) return
      const stock = new Map(goods.map(({ id, available_stock }) => [id, available_stock]))
      ofOutlet = { ...bill.catalogue, products: bill.catalogue.products.map(product => ({ ...product, available_stock: stock.get(product.id) ?? 0 })) }
      bill.setCatalogue(ofOutlet)
    },
  )
  bill.whenChanged(({ lines }) => {
    if (bill.catalogue === shelves) return
    shelves = bill.catalogue
    if (shelves !== ofOutlet) void toOutlet()
    if (lines.length === 0) return
    const stock = new Map(shelves.products.map(({ id, available_stock }) => [id, available_stock]))
    bill.change({ lines: lines.map(line => ({ ...line, available_stock: stock.get(line.id) })) })
  })
}

/** Shows how orders treat the stock, and the boxes that the company's settings allow. */
function followSettings({ facts }: SalesOrder, settings: Company['settings']) {
  const mode = facts.stockChecked ? stockModes.check : settings.block_negative_stock_enabled ? stockModes.skip : stockModes.free
  document.body.classList.toggle('stock-matters', mode !== stockModes.skip)
  const banner = the('#soStockBanner')
  banner.innerHTML = html`<i class="bi ${mode.sign}"></i> <span id="soStockText">${mode.says}</span>`.text
  banner.classList.add(mode.look)
  banner.title = mode.says
  for (const box of document.querySelectorAll<HTMLElement>('.bill-notes > :is(.off, .why)')) box.hidden = !settings.secondary_discount_enabled
}

const button = (id: string, label: string, look = 'btn-quiet') => html`<button type="button" class="btn ${look}" id="${id}">${label}</button> `

await openTradePage(salesOrder, {
  besideParty: routeBox,
  actions: html`<span class="order-hint" id="soStockBanner"></span>
    <span class="of-saved" hidden>${button('soCancelBtn', 'Cancel order', 'btn-danger-quiet')}${button('soPrintOnlyBtn', 'Print')}${button('soConvertBtn', 'Convert to invoice')}</span>
    ${copyButtons}`,
  start(bill, settings) {
    followSettings(bill, settings)
    needPartysName(bill)
    void showRoute(bill)
    bill.whenChanged(checkQuantity(bill))
    followStock(bill)
    the('#totalTax').parentElement!.hidden = !bill.facts.taxed
    the('.page-head h1').insertAdjacentHTML('afterend', html`<span class="badge-soft" id="soStatusBadge" hidden></span>`.text)
    the('.head-boxes').insertAdjacentHTML(
      'beforebegin',
      html`<span><a class="btn btn-row" id="soNewBtn" href="/so_order">New</a> <a class="btn btn-row" id="soListBtn" href="/salesOrderReport" hidden>List</a></span>`
        .text,
    )
    void myPages().then(open => (the('#soListBtn').hidden = !open.has('salesOrderReport')))
    const badge = the('#soStatusBadge')
    bill.whenChanged(({ savedId, status }, before) => {
      if (savedId === before.savedId && status === before.status) return
      badge.hidden = savedId === null
      badge.textContent = statusWords[status] ?? statusWords[0]!
      badge.classList.toggle('off', status !== 0)
      the('.of-saved').hidden = savedId === null
      if (savedId !== null) the('#printInvoiceBtn').firstElementChild!.textContent = '🖨️ Update & Print'
      for (const part of document.querySelectorAll<HTMLElement>('.bill-party, .bill-lines, .head-boxes')) part.inert = status !== 0
    })

    offerOrderCopies(bill, { print: printOrder, share: shareOrder })
    offerEnds(bill)
  },
})
