// The columns in which the page of a return lists what the bills have.
import { taxName } from '../../masters/page/tax-names.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, plainNumber } from '../../toolkit/rules/inr.ts'
import { lineRate } from '../../trade/rules/trade-math.ts'
import type { ReturnLine } from '../rules/return-lines.ts'

type Columns = Column<ReturnLine>[]

/** Names a line in the list: "12_7" for product 12 on bill 7. */
export const keyOf = ({ of }: ReturnLine) => `${of.prod_id}_${of.bill_id}`

const ownName = (name: 'brand_name' | 'model_name' | 'variant', head: string): Column<ReturnLine> => ({ name, head, show: ({ of }) => of[name] || '-' })

const tax: Column<ReturnLine> = {
  name: 'tax',
  head: 'Tax',
  kind: 'count',
  show: ({ of }) => taxName.html(of.prod_id, lineRate(of), `${plainNumber(lineRate(of))}%`),
}
const product: Column<ReturnLine> = {
  name: 'prod_name',
  head: 'Product',
  rest: true,
  show: ({ of }) => `${of.prod_name}${of.barcode ? ` (${of.barcode})` : ''}`,
  second: ({ of }) => (of.inv_num ? `(${of.inv_num})` : ''),
}
const price: Column<ReturnLine> = {
  name: 'price',
  head: 'Price',
  kind: 'amount',
  show: ({ of }) => money(of.price),
  second: ({ of }) => (lineRate(of) > 0 ? (of.gst_price_mode === 1 ? 'Incl. GST' : 'Excl. GST') : ''),
}
const amount: Column<ReturnLine> = {
  name: 'amount',
  head: 'Amount',
  kind: 'amount',
  show: line => html`<span id="amt_${keyOf(line)}">${money(line.amount)}</span>`,
}
const billed = (head: string): Column<ReturnLine> => ({ name: 'sold', head, kind: 'count', show: ({ of }) => plainNumber(of.qty) })

/** Returns the columns for goods that are refunded. `had`: the heading for the quantities on the bill. `quantity`: the column in which the user types. */
export const refundedColumns = (had: string, quantity: Column<ReturnLine>): Columns => [
  tax,
  product,
  { name: 'hsn', head: 'HSN', show: ({ of }) => of.hsn_code ?? '' },
  { name: 'uom', head: 'Unit', show: ({ of }) => of.uom ?? '' },
  { ...billed(had), second: ({ of }) => (of.returned_qty ? `${plainNumber(of.returned_qty)} returned` : '') },
  price,
  { name: 'disc', head: 'Disc %', kind: 'count', show: ({ of }) => `${plainNumber(of.disc_percentage ?? 0)}%` },
  { name: 'discAmt', head: 'Discount', kind: 'amount', show: line => html`<span id="discamt_${keyOf(line)}">${money(line.discAmt)}</span>` },
  quantity,
  amount,
]

/** Returns the columns for goods that are exchanged under warranty. The arguments are those of `refundedColumns`. */
export const exchangedColumns = (had: string, quantity: Column<ReturnLine>): Columns => [
  tax,
  ownName('brand_name', 'Brand'),
  ownName('model_name', 'Model'),
  product,
  ownName('variant', 'Variant'),
  { ...billed(had), second: ({ most }) => `Avail: ${plainNumber(most)}` },
  price,
  quantity,
  amount,
]
