// Rules for services: products without stock, which have a single price and are an income or an expense.
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import type { BatchPrices, Product, ProductToSave } from '../operations.ts'
import { asSent } from './product.ts'

export interface ServiceBoxes {
  id: number
  prod_name: string
  prod_code?: string
  hsn_code: string
  amount: number | null
  tax_id: number
  kind: '' | 'expenditure' | 'income'
  prod_cat: number
}

export const serviceKinds = { expenditure: 'Special Product Expenditure', income: 'Special Product Income' }
/** Returns whether a service is an income or an expense. */
export const serviceKind = ({ spec_stat }: Pick<Product, 'spec_stat'>) => (spec_stat === 1 ? 'income' : 'expenditure')

const prices: (keyof BatchPrices)[] = ['prod_price', 'cp', 'mrp', 'ret_sel_price', 'dis_sel_price', 'wh_sel_price']
/** True when a service was saved with another price than `amount`. Then its batch, which has the price, must be saved too. */
export const hasOtherPrice = (service: Product, amount: number) => prices.some(price => service[price] !== amount)

/** The fields that a new service has no boxes for. */
const unknown: Partial<Product> = {
  brand_name: null,
  category: null,
  model_name: null,
  variant: null,
  prod_img: null,
  hsn_code: '',
  uom_id: 0,
  uom: '',
  barcode: '',
  loose_stat: 0,
  sales_uom_id: 0,
  sales_uom_name: '',
  loose_count: 0,
}

/**
 * Returns the service to be saved. Fields without a box keep their value from `saved`. `rate`: the GST rate in %. `prod_cat` only counts for a `manufacturer`.
 */
export function serviceRecord(
  boxes: ServiceBoxes,
  { gst, manufacturer, rate }: { gst: boolean; manufacturer: boolean; rate: number },
  saved?: Product,
): ProductToSave {
  const { id, prod_name, prod_code, hsn_code, tax_id, kind, prod_cat } = boxes
  const amount = boxes.amount ?? 0
  const half = gst ? rate / 2 : 0
  return {
    ...asSent({ ...unknown, ...saved } as Product),
    ...(id && { id }),
    ...Object.fromEntries(prices.map(price => [price, amount])),
    prod_name: prod_name.trim(),
    prod_code,
    ...(gst && { hsn_code }),
    disc_ret: 0,
    disc_dis: 0,
    disc_wh: 0,
    cgst: half,
    sgst: half,
    tax_id: gst ? tax_id : 0,
    prod_cat: manufacturer ? prod_cat : 0,
    is_special: true,
    is_expenditure: kind === 'expenditure',
    is_income: kind === 'income',
  }
}

const shortKind = (service: Product) => (serviceKind(service) === 'income' ? 'Income' : 'Expenditure')

/** Returns the columns of the list of services. `gst`: with HSN and tax. */
export const serviceColumns = (gst: boolean): Column<Product>[] => [
  { name: 'prod_name', head: 'Service', wide: true },
  {
    name: 'kind',
    head: 'Type',
    value: shortKind,
    show: service => html`<span class="badge-soft ${serviceKind(service) === 'expenditure' && 'warn'}">${shortKind(service)}</span>`,
  },
  ...(gst ? [{ name: 'hsn_code', head: 'HSN' }] : []),
  { name: 'prod_price', head: 'Amount', kind: 'amount', show: ({ prod_price }) => money(prod_price) },
  ...(gst ? [{ name: 'tax_name', head: 'Tax' }] : []),
]
