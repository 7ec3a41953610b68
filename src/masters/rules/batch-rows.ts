// What the model and variant boxes of a new product offer: the batches of the products that are described alike, each with its prices.
import { html } from '../../toolkit/rules/html.ts'
import { comparable, type Described, identity } from '../../toolkit/rules/used-values.ts'
import type { Batch, Product } from '../operations.ts'
import { isService } from './product.ts'

export type BatchField = 'model_name' | 'variant'

export interface BatchRow {
  value: string
  /** Without it the row is the value alone. */
  of?: { product: Product; batch: Batch }
}

const mostRows = 250

/** The products that have what is filled in above the field; none until all of that is filled in. */
function alike(products: readonly Product[], field: BatchField, filled: Described) {
  const above = identity.slice(0, identity.indexOf(field)).map(name => [name, comparable(filled[name])] as const)
  if (above.some(([, wanted]) => wanted === '')) return []
  return products.filter(product => above.every(([name, wanted]) => comparable(product[name]) === wanted) && !isService(product))
}

/** `waiting` are the products whose batches aren't known yet. */
export function batchRows(
  values: readonly string[],
  field: BatchField,
  filled: Described,
  products: readonly Product[],
  batchesOf: (product: number) => readonly Batch[] | undefined,
) {
  const byValue = new Map<string, Product[]>(values.map(value => [comparable(value), []]))
  for (const product of alike(products, field, filled)) byValue.get(comparable(product[field]))?.push(product)
  const waiting: number[] = []
  const rows = values.flatMap((value): BatchRow[] => {
    const found = byValue.get(comparable(value))!.flatMap(product => {
      const batches = batchesOf(product.id)
      if (!batches) waiting.push(product.id)
      return (batches ?? []).map(batch => ({ value, of: { product, batch } }))
    })
    return found.length > 0 ? found : [{ value }]
  })
  return { rows: rows.slice(0, mostRows), waiting }
}

const prices = { MRP: 'mrp', CP: 'cp', RP: 'ret_sel_price', WP: 'wh_sel_price', DP: 'dis_sel_price' } as const
const rupees = (price: unknown) => (price === null || price === undefined || price === '' ? '-' : Math.round(Number(price)))

export const batchHead = (field: BatchField) =>
  html`<div class="batch-row"><span>${field === 'model_name' ? 'Model' : 'Variant'}</span>${Object.keys(prices).map(head => html`<span>${head}</span>`)}</div>`

export function batchLine(value: string, field: BatchField, { product, batch }: NonNullable<BatchRow['of']>) {
  const { barcode, batch_no, expire } = batch
  const about = [barcode, batch_no && `B: ${batch_no}`, expire && `Exp: ${expire}`].filter(Boolean).join(' · ')
  const variant = field === 'model_name' && product.variant
  return html`<div class="batch-row" title="${[value, about].filter(Boolean).join(' — ')}"><span>${value}${variant && html` <span class="badge-soft">${variant}</span>`} <small class="muted">${about}</small></span>${Object.values(
    prices,
  ).map(price => html`<span>${rupees(batch[price])}</span>`)}</div>`
}
