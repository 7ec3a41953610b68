// What the lines of a document show: their columns, and the small buttons beside a product.
import { taxName } from '../../masters/page/tax-names.ts'
import { isService } from '../../masters/rules/product.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money, roundMoney, roundQuantity } from '../../toolkit/rules/inr.ts'
import { betweenStates } from '../rules/bill-state.ts'
import { type BillingItem, type LineCell, shownDiscount, soldBy, unitDiscount } from '../rules/line.ts'
import { serialNumLines } from '../rules/serial-text.ts'
import { inclusiveFigure, lineRate } from '../rules/trade-math.ts'
import type { Bill } from './bill.ts'
import { showProductCard } from './product-card.ts'
import { calculatorButton } from './quantity-calculator.ts'
import { editSerial } from './serial-numbers.ts'

interface Place {
  head: string
  width?: number
  left?: boolean
  isTax?: true
  /** The column may have to show lakhs: it keeps its width where others give way to the names. */
  isMoney?: true
  /** Returns the sum below all lines. */
  sum?: (lines: readonly BillingItem[]) => Markup | string
}

/** A column shows something of the line, or has a box that changes it. */
export type Column = Place &
  (
    | { show: (line: BillingItem, index: number) => Markup }
    | {
        field: LineCell
        value: (line: BillingItem) => string
        says: string
        /** Shown under the mouse in place of `says`. */
        about?: string
        beside?: Markup
        /** Returns what is shown below the box. */
        below?: (line: BillingItem) => Markup | undefined
      }
  )

/** Writes a price with two decimals, so that the points are in line; a finer one with all that it has. */
const price = (amount: number) => (amount === roundMoney(amount) ? amount.toFixed(2) : String(amount))
const orBlank = (amount: number, written = price) => (amount ? written(amount) : '')

/** Returns the line's serial numbers as one text; empty without any. */
export const serials = ({ serial_num }: BillingItem) => serialNumLines(serial_num, '• ').join(' | ')
/** Says what the sold part of an asset is worth; false when the whole asset is sold. */
export const partWorth = ({ part, part_wdv }: BillingItem) => part === 1 && `Part WDV: ₹${money(part_wdv)}`
const details = (line: BillingItem, saysPart: boolean) => {
  const { hsn_code, batch_no, barcode } = line
  return [hsn_code, barcode, batch_no && `batch ${batch_no}`, saysPart && partWorth(line), serials(line)].filter(Boolean).join(' · ')
}

/** A small button beside a line's product. */
export interface LineTool {
  name: string
  icon: string
  says: (line: BillingItem) => string
  /** True for the lines that have the button; without it all have. */
  fits?: (line: BillingItem) => boolean
  /** True when the button stands out, as there is something behind it. */
  isSet?: (line: BillingItem) => boolean
  act: (bill: Bill, index: number) => unknown
}

/** Returns a bought line with the product's selling price, for its card: the line itself has only what is paid for it. */
function asSold({ side, catalogue }: Bill, line: BillingItem): BillingItem {
  const product = side.buys && !line.block_id && catalogue.products.find(({ id }) => id === line.id)
  return product ? { ...line, prod_price: product.prod_price } : line
}

/** Shows what is known of a line's product on a card below the line. */
export function showLineCard(bill: Bill, index: number) {
  const line = bill.now.lines[index]
  if (line) showProductCard(asSold(bill, line), the(`[data-index="${index}"]`).closest('tr'), bill.side.buys ? '#dc3545' : undefined)
}

export const usualTools: readonly LineTool[] = [
  {
    name: 'prod-info-icon',
    icon: 'bi-info-circle',
    says: () => 'What is known of this product',
    act: showLineCard,
  },
  {
    name: 'serial-num-expand',
    icon: 'bi-upc',
    says: line => (line.serial_num ? `Serial numbers: ${serials(line)}` : 'Serial numbers and details'),
    isSet: ({ serial_num }) => serial_num !== '',
    act: editSerial,
  },
  {
    name: 'remove',
    icon: 'bi-trash',
    says: () => 'Remove',
    act(bill, index) {
      bill.removeLine(index)
      focusQuietly(the(bill.view.product))
    },
  },
]

const toolOf = (line: BillingItem) => (tool: LineTool) =>
  (!tool.fits || tool.fits(line)) &&
  html`<button type="button" class="icon-row ${tool.name}${tool.isSet?.(line) && ' given'}" data-does="${tool.name}" tabindex="-1" title="${tool.says(line)}"
  ><i class="bi ${tool.icon}"></i></button>`

const product = (tools: readonly LineTool[], saysPart: boolean) => (line: BillingItem) =>
  html`<div class="line-product"><div><span class="prod-name-text" title="${line.prod_name}">${line.prod_name}</span>
  <span class="second">${details(line, saysPart)}</span></div>${tools.map(toolOf(line))}</div>`

/** Returns all columns that the lines of a document can have, each under its name. Each kind of document picks its own from these. */
export function columnsOf(bill: Bill) {
  const pricing = bill.pricing()
  const igst = betweenStates(bill.now)
  const percentOf = (line: BillingItem) => Number(lineRate(line).toFixed(2))
  const taxSays = (line: BillingItem) => (igst ? `IGST ${percentOf(line)}%` : `CGST ${line.cgst}% + SGST ${line.sgst}%`)
  const rate = (line: BillingItem) => {
    if (pricing.untaxed) return html`<span class="muted">—</span>`
    const percent = percentOf(line)
    return html`<span class="${percent === 0 && 'muted'}" title="${taxSays(line)}">${percent}%</span><span class="second">${igst ? 'IGST' : 'GST'}</span>`
  }
  const inclusive = (line: BillingItem) => inclusiveFigure(line, pricing.inclusive, !pricing.untaxed, pricing.round)
  const withTax = (amount: number) => !bill.side.fees && html`<span class="second">Incl: ₹${(amount || 0).toFixed(2)}</span>`
  const sumOf = (lines: readonly BillingItem[], figure: (line: BillingItem) => number) => lines.reduce((sum, line) => sum + (figure(line) || 0), 0)
  const counted = (field: 'qty' | 'free_qty') => (lines: readonly BillingItem[]) => String(roundQuantity(sumOf(lines, line => line[field])))
  return {
    place: { head: '#', width: 38, show: (_line, index) => html`<span class="muted">${index + 1}</span>` },
    product: {
      head: 'Product',
      left: true,
      show: product(bill.lineTools, !bill.side.fees),
      sum: ({ length }) => `Total (${length} ${length === 1 ? 'item' : 'items'})`,
    },
    qty: {
      head: 'Qty',
      width: 78,
      field: 'qty',
      value: ({ qty }) => String(qty),
      says: 'Quantity',
      ...(bill.hasLineAids && { beside: calculatorButton }),
      sum: counted('qty'),
    },
    unit: {
      head: '',
      width: 48,
      left: true,
      // Goods that are sold by the piece are bought by the box.
      show: line => html`<span class="muted unit">${!isService(line) && (bill.side.buys ? line.uom : soldBy(line).uom)}</span>`,
    },
    free: { head: 'Free', width: 66, field: 'free_qty', value: line => orBlank(line.free_qty, String), says: 'Free quantity', sum: counted('free_qty') },
    mrp: { head: 'MRP', width: 104, isMoney: true, field: 'mrp', value: line => orBlank(line.mrp), says: 'MRP' },
    priceAfter: {
      head: 'Price',
      width: 104,
      isMoney: true,
      field: 'displayPrice',
      value: line => price(Math.max(roundMoney(line.prod_price - unitDiscount(line)), 0)),
      says: 'Price after discount',
      about: 'Editable — edits Discount % (MRP stays fixed) so the amount matches this price',
    },
    price: { head: 'Price', width: 116, isMoney: true, field: 'prod_price', value: line => price(line.prod_price), says: 'Price' },
    percent: { head: 'Disc %', width: 72, field: 'discPercentage', value: line => orBlank(line.discPercentage, String), says: 'Discount %' },
    discount: {
      head: 'Disc ₹',
      ...(pricing.discountOn === 'line' ? { width: 100, isMoney: true } : { width: 84 }), // of a whole line it can be thousands
      field: 'productDiscount',
      value: line => orBlank(shownDiscount(line, pricing)),
      says: pricing.discountOn === 'line' ? 'Discount Amount' : 'Discount per unit',
    },
    /** A dash where none is charged. */
    tax: { head: 'GST', width: 74, isTax: true, show: rate },
    hsn: { head: 'HSN', width: 86, left: true, show: ({ hsn_code }) => html`<span class="second">${hsn_code}</span>` },
    /** Shows the rate by its name, where it has one. */
    namedTax: {
      head: 'GST',
      width: 74,
      isTax: true,
      show: line => (pricing.untaxed ? rate(line) : html`<span title="${taxSays(line)}">${taxName.html(line.id, lineRate(line), rate(line))}</span>`),
    },
    amount: {
      head: 'Amount',
      width: 122,
      isMoney: true,
      show: line => html`<b>${(line.amount || 0).toFixed(2)}</b>${withTax(inclusive(line))}`, // an add-on's new line has no figures yet
      sum: lines => html`${sumOf(lines, ({ amount }) => amount).toFixed(2)}${withTax(sumOf(lines, inclusive))}`,
    },
  } satisfies Record<string, Column>
}

/** Returns the columns with which the lines of an order begin: the product, and beside it its tax, HSN code and unit. */
export function orderedColumns(bill: Bill): Column[] {
  const { place, product, namedTax, hsn } = columnsOf(bill)
  return [
    place,
    { ...product, show: line => product.show({ ...line, hsn_code: '' }) },
    namedTax,
    hsn,
    {
      head: 'Unit',
      width: 50,
      left: true,
      show: line => html`<span class="muted">${isService(line) ? '-' : bill.side.buys ? line.uom : soldBy(line).uom}</span>`,
    },
  ]
}
