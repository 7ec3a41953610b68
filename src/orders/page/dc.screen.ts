// The delivery challan in the form of an earlier version: products are picked by name, lines are grouped by GST rate, and the challan stays open after a save.
import { settingsOf } from '../../core/rules/settings.ts'
import type { Party, Product } from '../../masters/operations.ts'
import { besideName, partyGstin } from '../../masters/rules/party.ts'
import { productFacts } from '../../masters/rules/product.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { above, below, focusFlow, inRow } from '../../toolkit/page/focus-flow.ts'
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { needed } from '../../toolkit/page/needed.ts'
import { once } from '../../toolkit/page/once.ts'
import { suggest } from '../../toolkit/page/suggest.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { nameSearch } from '../../toolkit/rules/names.ts'
import { withKnownRates } from '../../trade/page/late-gst.ts'
import { withNamedAssets } from '../../trade/page/named-assets.ts'
import { productsOfKind } from '../../trade/rules/assets.ts'
import type { SavedChallan } from '../operations.ts'
import {
  type ChallanLine,
  challanFigures,
  challanLine,
  challanPaper,
  challanRecord,
  challanTotals,
  linesByRate,
  type OldChallan,
  savedChallanLine,
} from '../rules/old-challan.ts'
import { isChallanInclusive, paperAsBill } from '../rules/saved-paper.ts'
import '../../trade/page/trade.css'
import './orders.css'

/**
 * Each entry gives the id of a box, its label and the field of challanTotals() that it shows. The
 * markup below makes an empty box for each entry and draw() fills them by id, so the two stay in
 * step as long as both read this table.
 */
const sums = [
  ['grandSubtotal', 'Subtotal', 'subtotal'],
  ['totalCGST', 'CGST', 'cgst'],
  ['totalSGST', 'SGST', 'sgst'],
  ['totalTax', 'Total Tax', 'tax'],
  ['grandTotal', 'Total', 'grandTotal'],
  ['roundingDifference', 'Round Off', 'difference'],
  ['roundedGrandTotal', 'Grand Total', 'rounded'],
] as const

show(html`<div class="page-head"><h1>Delivery Challan</h1><div class="head-boxes">
    <label for="invoiceNo">DC No.</label><input class="form-control" id="invoiceNo" autocomplete="off">
    <label for="invoiceDate">Date</label><input type="date" class="form-control" id="invoiceDate"></div></div>
  <div class="sheet old-challan"><div class="bill-party"><label for="customerSearch">Customer</label><input class="form-control" id="customerSearch" autocomplete="off"><div id="customerDetails" class="muted"></div></div>
  <div class="product-entry"><label for="productSearch">Product</label><input class="form-control grow" id="productSearch" autocomplete="off">
    <label for="quantityInput">Qty</label><input class="form-control amount" id="quantityInput" inputmode="decimal" autocomplete="off"><button type="button" class="btn btn-quiet" id="addItemBtn" disabled>Add</button></div>
  <div class="challan-lines"><table class="list no-comma"><thead><tr><th colspan="2">Description</th><th>HSN</th><th>UOM</th><th class="amount">Qty</th><th class="amount">Rate</th><th class="amount">Amount</th></tr></thead><tbody id="billingTableBody"></tbody></table></div>
  <div class="challan-sums no-comma">${sums.map(([id, label]) => html`<div><span class="muted">${label}</span><b id="${id}"></b></div>`)}</div>
  <p id="amountInWords"></p>
  <div class="form-actions"><button type="button" class="btn btn-quiet" id="printInvoiceBtn" disabled>Print</button><button type="button" class="btn btn-primary" id="generateInvoiceBtn" disabled>Save</button></div></div>`)

the('#page').classList.add('with-lines')

const box = (id: string) => the<HTMLInputElement>(`#${id}`)
const button = (id: string) => the<HTMLButtonElement>(`#${id}`)
/**
 * The ids stand in the order of the names on the left. The cast only promises five inputs, so a
 * changed order would go unnoticed and mix up the boxes.
 */
const [customerBox, productBox, quantity, number, date] = ['customerSearch', 'productSearch', 'quantityInput', 'invoiceNo', 'invoiceDate'].map(box) as [
  HTMLInputElement,
  HTMLInputElement,
  HTMLInputElement,
  HTMLInputElement,
  HTMLInputElement,
]
// The date has to be there before the start of the page asks for the billing data, as that request
// carries it.
date.value = today(new Date())

/**
 * Null until the challan has been saved once or reopened. From then on it goes into the record
 * with each save, and the message says "updated" instead of "generated".
 */
let id: number | null = null
/**
 * The challan as the server gave it to reopen(). It stays undefined for one that was begun on this
 * page.
 */
let saved: SavedChallan | undefined
let party: Party | undefined
/**
 * The product picked for the next line. It is undefined again after add() and as soon as its name
 * is typed over.
 */
let product: Product | undefined
let lines: ChallanLine[] = []
/** The place of the group of lines that is open; -1 when all are closed. */
let open = 0
/** False while the challan that the address names is read: it takes the place of whatever was entered before. */
let isReady = false
const fixed = (amount: number) => amount.toFixed(2)

/**
 * Sets the three buttons from the state above. Nothing calls it by itself, so code that changes
 * the party, the product, the lines, isReady or a box must call it afterwards. The disabled state
 * is also the check that add() relies on.
 */
function judge() {
  // An empty quantity counts as 0 and a text such as "abc" as NaN. Neither is greater than 0, so
  // both keep the button off.
  button('addItemBtn').disabled = !(isReady && party && product && Number(quantity.value) > 0)
  const isWhole = Boolean(isReady && party && number.value && date.value && lines.length > 0)
  for (const name of ['generateInvoiceBtn', 'printInvoiceBtn']) button(name).disabled = !isWhole
}

const rows = keptRows(the('#billingTableBody'))
/**
 * Shows the whole state of the lines: the groups, the sums, the words and the buttons. The open
 * group gets its head, its lines and a foot, a closed one only its head. It uses nothing that the
 * server sends, because it first runs before those answers are there.
 */
function draw() {
  const group = (members: ReturnType<typeof linesByRate>[number], at: number): KeptRow[] => {
    // The first line speaks for its group, which holds because the lines of a group share their
    // rates.
    const { cgst, sgst } = members[0]!.line
    const figures = members.map(({ line }) => challanFigures(line))
    // Adds up the unrounded total of the group first and rounds once at the end.
    const sum = (of: 'amount' | 'cgstAmount' | 'sgstAmount' | 'totalAmount') => fixed(roundMoney(figures.reduce((total, line) => total + line[of], 0)))
    // With CGST 9 and SGST 9 the head reads "GST Rate: 18% (CGST:9%, SGST:9%)". The place of the
    // group goes into data-rate, from where the click listener takes it back.
    const head = html`<tr class="group"><td colspan="7"><button type="button" class="challan-rate" data-rate="${at}" aria-expanded="${String(at === open)}"><i class="bi bi-chevron-down"></i> GST Rate: ${cgst + sgst}% (CGST:${cgst}%, SGST:${sgst}%)</button></td></tr>`
    if (at !== open) return [[`rate ${at}`, head]]
    const row = ({ line, place }: (typeof members)[number], row: number): KeptRow => [
      `line ${place}`,
      html`<tr><td></td><td>${line.prod_name} <button type="button" class="challan-rate" data-remove="${place}" aria-label="Remove ${line.prod_name}"><i class="bi bi-trash"></i></button></td><td>${line.hsn_code}</td><td>${line.uom}</td>
<td class="amount"><input class="cell" data-field="qty" data-index="${place}" inputmode="decimal" aria-label="Quantity" value="${line.qty}"></td>
<td class="amount"><input class="cell" data-field="prod_price" data-index="${place}" inputmode="decimal" aria-label="Rate" value="${line.prod_price}"></td>
<td class="amount">${fixed(figures[row]!.amount)}</td></tr>`,
    ]
    const foot = html`<tr class="subtotal"><td colspan="7" class="amount">Subtotal: ₹${sum('amount')} &nbsp; CGST (${cgst}%): ₹${sum('cgstAmount')} &nbsp; SGST (${sgst}%): ₹${sum('sgstAmount')} &nbsp; Total: ₹${sum('totalAmount')}</td></tr>`
    // The key "foot" needs no number, since at most one group is open.
    return [[`rate ${at}`, head], ...members.map(row), ['foot', foot]]
  }
  const groups = linesByRate(lines)
  rows.show(groups.length > 0 ? groups.flatMap(group) : [['none', html`<tr><td colspan="7" class="muted">No items added</td></tr>`]])
  // A box with a text that is no number shows the line's value again.
  for (const cell of the('#billingTableBody').querySelectorAll('input')) cell.value = cell.defaultValue
  // Taken from all lines and not from the rows on show, so closed groups count too.
  const totals = challanTotals(lines)
  for (const [name, , field] of sums) the(`#${name}`).textContent = fixed(totals[field])
  the('#amountInWords').textContent = totals.words
  judge()
}
/**
 * Takes the new lines and shows them. The first group is opened because the places of the groups
 * can shift: when the last line of a rate is removed, its group is gone and the later ones move
 * up.
 */
function change(now: ChallanLine[]) {
  lines = now
  open = 0
  draw()
}

/**
 * A failed request is turned into a text here, and a missing answer into the text of the caller.
 * The next function therefore gets either the details or a string to show as it is.
 */
const showDetails = latest(
  ({ id }: Party, none: string) =>
    must('getCustomerDetails', { customerId: id }).then(
      found => found ?? none,
      () => 'Error loading details',
    ),
  found => {
    if (typeof found === 'string') return void (the('#customerDetails').textContent = found)
    const { cus_name, cus_address, gst_number, state } = found
    // The details call the number gst_number, but partyGstin() reads gst_num, hence the small
    // object. A text that is missing or blank shows as "-".
    const rows = Object.entries({ Name: cus_name, Address: cus_address, GST: partyGstin({ gst_num: gst_number }), State: state }).map(
      ([of, text]) => `${of}: ${text?.trim() || '-'}`,
    )
    the('#customerDetails').textContent = `Customer Details: ${rows.join(' · ')}`
  },
  () => (the('#customerDetails').textContent = ''),
)
/** The customer's name as the box shows it. */
let shownName = ''
/** `none`: what the page says when the server has no details. */
function setParty(customer: Party, none = 'No details found') {
  party = customer
  customerBox.value = customer.cus_name
  shownName = customerBox.value // without the line breaks that names in old databases may have
  // Not waited for: the customer counts as chosen at once, while the details are still being read.
  void showDetails(customer, none)
  judge()
}

/**
 * Enter in the quantity box comes here without passing the button, so its disabled state is
 * checked first. An enabled button also means that a product is chosen, which the "product!" below
 * depends on.
 */
function add() {
  if (button('addItemBtn').disabled) return
  change([...lines, challanLine(product!, Number(quantity.value), pricing())])
  product = undefined
  productBox.value = quantity.value = ''
  // The judge() inside change() still saw the old product, and emptying a box from code fires no
  // input event. Without this call the Add button would stay on with nothing to add.
  judge()
  focusQuietly(productBox)
}

/**
 * Put together afresh for each save and each print, so both work with what is on the page at that
 * moment. The party is certain, as both buttons are off without one.
 */
const now = (): OldChallan => ({ id, party: party!, number: number.value, date: date.value, lines, user, saved })

const save = once(async () => {
  // The rates are settled before the record is made, and the lines with them replace the old ones,
  // so now() picks them up. Without a result the save ends here and nothing is sent.
  const rated = await withKnownRates(lines, pricing())
  if (!rated) return
  lines = rated
  const answer = await ui.busy('Saving…', () => ask('generate-DC-save', challanRecord(now())))
  // On a refusal the id and the boxes stay as they were, so the user can correct something and
  // save again.
  if (!answer.success) return ui.alert('Failed to generate/update invoice', answer.error, null)
  // Must be read before the id is set in the next line, or a first save would be reported as an
  // update.
  const done = id === null ? 'Invoice generated' : 'Invoice updated'
  id = answer.invoiceId
  date.dataset.saved = ''
  number.value = answer.invNum || answer.respNum || number.value // some servers number the challan themselves
  button('generateInvoiceBtn').textContent = '📝 Update Invoice'
  await ui.alert(`${done} successfully: ${number.value}`, '', null)
})

/** Opens a saved challan. One that can't be read, or has a discount, isn't opened: this page would overwrite it without. */
async function reopen(asked: number) {
  const [found, settings] = await Promise.all([must('getDCById', { invoiceId: asked }), must('getSettings')])
  if (!found) return ui.alert('Challan not found', 'It no longer exists.', 'error')
  if (found.discount_amt > 0) return ui.alert('This challan has a discount', 'Open it from the list of delivery challans.')
  if (found.eway_bill_no) return ui.alert('E-Way Bill Generated', `Cancel the E-Way Bill ${found.eway_bill_no} first to edit this DC.`)
  // Set only after the refusals above. A challan that is turned away leaves the id null, and the
  // page goes on as an empty new one.
  id = asked
  saved = found
  number.value = found.inv_num
  const written = new Date(found.inv_date)
  // "2026-12-21" begins with four digits and a dash and is used as it is, while a date in words is
  // converted. A text that is neither reaches the date box unchanged; the box drops what it can't
  // read and stays empty, which keeps Save off.
  const isInWords = !/^\d{4}-/.test(found.inv_date) && !Number.isNaN(written.getTime()) // "Mon, 21 Dec 2026", from some servers
  date.value = isInWords ? today(written) : found.inv_date
  // A customer who isn't in the list any more leaves the party unset, so one must be picked before
  // the challan can be saved.
  const customer = customers.find(one => one.id === found.customer_id)
  if (customer) setParty(customer, '')
  // Decided once and used for both steps below, so that the items and the lines made from them
  // agree on whether prices contain GST.
  const inclusive = isChallanInclusive(found, settingsOf(settings).gstPriceMode)
  const { salesType, items } = await withNamedAssets(paperAsBill(found, asked, inclusive))
  // Looks up the current product of each item by its id. An item whose product isn't found is
  // turned into a line without it.
  const known = productsOfKind({ salesType }, products)
  change(items.map(item => savedChallanLine(item, inclusive, known.get(item.prod_id))))
}

// One listener on the table body serves all rows, as draw() changes them again and again. A click
// on an icon finds the button around it, and a click elsewhere finds nothing and does nothing.
the('#billingTableBody').addEventListener('click', ({ target }) => {
  const { rate, remove } = (target as Element).closest<HTMLElement>('[data-rate], [data-remove]')?.dataset ?? {}
  // The values of a dataset are strings, so "0" counts as true and the first line and the first
  // group work like the others.
  if (remove) {
    change(lines.filter((_, place) => place !== Number(remove)))
    focusQuietly(productBox)
  }
  if (rate) {
    // A click on the open group closes it and leaves none open. A click on another opens that one
    // in its place.
    open = open === Number(rate) ? -1 : Number(rate)
    draw()
  }
})
the('#billingTableBody').addEventListener('change', ({ target }) => {
  const { value, dataset } = target as HTMLInputElement
  // Number('') would be 0, so an empty box is made NaN and refused by the next line, as are "abc"
  // and -1. A typed 0 is accepted.
  const typed = value.trim() === '' ? Number.NaN : Number(value)
  if (!(typed >= 0)) return
  // The data-field of the box is qty or prod_price, the very name of the line's field, so one
  // listener serves both.
  change(lines.map((line, place) => (place === Number(dataset.index) ? { ...line, [dataset.field!]: typed } : line)))
  // When another group than the first was open, it is closed now, with the box where the cursor went.
  setTimeout(() => document.activeElement === document.body && focusQuietly(productBox))
})
// A product whose name is typed over isn't the chosen one any more.
productBox.addEventListener('input', () => {
  product = undefined
})
// Added after the listener that drops the product, and listeners run in the order in which they
// were added. The other way round, judge() would still see the old product.
for (const typed of [productBox, quantity, number, date]) typed.addEventListener('input', judge)
quantity.addEventListener('keydown', event => event.key === 'Enter' && add())
focusFlow('#page', [
  { at: '#invoiceNo, #invoiceDate', Enter: '#customerSearch' },
  { at: '[data-field]', Enter: inRow(['qty', 'prod_price'], '#productSearch'), ArrowUp: above('#productSearch'), ArrowDown: below },
])
button('addItemBtn').addEventListener('click', add)
button('generateInvoiceBtn').addEventListener('click', () => save())
button('printInvoiceBtn').addEventListener('click', async () => {
  // Prints what is on the page, whether it has been saved or not.
  const reply = await ask('print-dc', challanPaper(now())) // no answer: the PDF is open
  if (reply?.success === false) await ui.alert('Print Failed', reply.error, 'error')
})
addKeys([{ key: 'Alt+S', label: 'Save', act: '#generateInvoiceBtn' }])
// Shows the empty table and turns the buttons off before the answers below arrive.
draw()

/**
 * The rest of the page waits here. The listeners above already exist and mention user, customers
 * and pricing(), which have no value until this is done; the buttons stay off until isReady is
 * set, so none of them is used too early.
 */
const [catalogue, who, facts] = await needed(
  Promise.all([
    must('getBillingData', { inv_date: date.value }),
    must('getLocalUser'),
    Promise.all([must('getOrganisation'), must('getSettings').then(settingsOf)]).then(answers => productFacts(...answers)),
  ]),
)
const { customers } = catalogue
/** False without a customer, and when another name was typed over the chosen one. */
const isPartyShown = () => party !== undefined && customerBox.value === shownName
/** The products, without GST rates where the company has no GSTIN. */
const products = facts.gst ? catalogue.products : catalogue.products.map(product => ({ ...product, cgst: 0, sgst: 0 }))
const user = who?.user_id ?? 0
/**
 * A function and not a fixed value, because the customer type follows whichever party is chosen at
 * the time. A customer without a type counts as 0.
 */
const pricing = () => ({
  inclusive: facts.priceWithGst,
  mrpPricing: facts.noSellingPrice,
  customerType: party?.cus_pr_type || 0,
  taxFree: !facts.gst,
})
suggest<Party>(customerBox, {
  id: 'customerDropdown',
  rows: nameSearch(customers, ({ cus_name }) => cus_name) as (typed: string) => readonly Party[],
  text: ({ cus_name }) => cus_name,
  beside: besideName,
  key: ({ id }) => id,
  pick(row) {
    setParty(row)
    productBox.focus()
  },
  // Moves on only while the box still shows the chosen customer, not after another name was typed
  // over it.
  enter: () => isPartyShown() && productBox.focus(),
  nothing: 'No match',
  best: true,
  eager: true,
  wrap: true,
})
suggest<Product>(productBox, {
  id: 'productDropdown',
  rows: nameSearch(products, ({ prod_name }) => prod_name) as (typed: string) => readonly Product[],
  text: ({ prod_name }) => prod_name,
  key: ({ id }) => id,
  pick(row) {
    product = row
    judge()
    quantity.focus()
  },
  /** With nothing more to add, leads to Save, or to what it still needs. */
  enter: () => productBox.value || (!isPartyShown() ? customerBox : !number.value ? number : button('generateInvoiceBtn')).focus(),
  nothing: 'No match',
  best: true,
  eager: true,
  wrap: true,
})
/**
 * Without the parameter this is 0 and with a text that is no number NaN. Both count as false and
 * begin a new challan.
 */
const asked = Number(new URLSearchParams(location.search).get('edit'))
if (asked)
  await guardEditDelete(() =>
    reopen(asked).catch(error => {
      // Only a request without an answer is explained to the user. Any other error goes on and
      // stops the start of the page here, with the buttons still off.
      if (!(error instanceof Unanswered)) throw error
      return ui.alert('The challan could not be read', error.message, 'error')
    }),
  )
// Reached only when the reopening has ended, with its messages closed. The flag changes nothing on
// the page by itself, so judge() has to follow.
isReady = true
judge()
