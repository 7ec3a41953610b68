// The rows that the model and variant boxes of a new product offer: batches of similar products, each with its prices.
import { looksLikeDay, shownDay } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { comparable, type Described, identity } from '../../toolkit/rules/used-values.ts'
import type { Batch, ListedBatch, Product } from '../operations.ts'
import { isService } from './product.ts'

export type BatchField = 'model_name' | 'variant'

/** A row of the offer: a model or variant, with a batch that the new product can start from. */
export interface BatchRow {
  value: string
  /** Missing when no batch of this model or variant is known: then the row only offers the value. */
  of?: { product: Product; batch: ListedBatch }
}

const mostRows = 250

/** Returns the products that agree with all boxes above this one (brand, category, model); none while one of these is empty. */
function alike(products: readonly Product[], field: BatchField, filled: Described) {
  const above = identity.slice(0, identity.indexOf(field)).map(name => [name, comparable(filled[name])] as const)
  if (above.some(([, wanted]) => wanted === '')) return []
  return products.filter(product => above.every(([name, wanted]) => comparable(product[name]) === wanted) && !isService(product))
}

/**
 * Returns in `rows` what a model or variant box offers: a row for each batch of similar products, or a plain one for a value without batches. `waiting` has the
 * ids of products whose batches must still be read: `batchesOf` returned undefined. `filled`: the typed brand, category, model and variant.
 */
export function batchRows(
  values: readonly string[],
  field: BatchField,
  filled: Described,
  products: readonly Product[],
  batchesOf: (product: number) => readonly ListedBatch[] | undefined,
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

/** Returns a batch as forms take it: a price that was never entered is 0. */
export const pricedBatch = (batch: ListedBatch): Batch => ({ ...batch, cp: batch.cp ?? 0, mrp: batch.mrp ?? 0 })

const prices = { MRP: 'mrp', CP: 'cp', RP: 'ret_sel_price', WP: 'wh_sel_price', DP: 'dis_sel_price' } as const
/** Returns whole rupees; "-" for a price that was never entered. */
const rupees = (price: number | null) => (price === null ? '-' : Math.round(price))

/** Returns the headings above the offered rows: model or variant, and the prices. */
export const batchHead = (field: BatchField) =>
  html`<div class="batch-row"><span>${field === 'model_name' ? 'Model' : 'Variant'}</span>${Object.keys(prices).map(head => html`<span>${head}</span>`)}</div>`

/** Returns an offered row without a batch. It is as wide as the others, so that the list doesn't jump when batches come. */
export const plainLine = (value: string) => html`<div class="batch-row"><span class="whole">${value}</span></div>`

/** Returns an offered row: the value, what tells the batch apart, and its prices in whole rupees. */
export function batchLine(value: string, field: BatchField, { product, batch }: NonNullable<BatchRow['of']>) {
  const { barcode, batch_no, expire } = batch
  const about = [barcode, batch_no && `B: ${batch_no}`, expire && `Exp: ${looksLikeDay(expire) ? shownDay(expire) : expire}`].filter(Boolean).join(' · ')
  const variant = field === 'model_name' && product.variant
  return html`<div class="batch-row" title="${[value, about].filter(Boolean).join(' — ')}"><span>${value}${variant && html` <span class="badge-soft">${variant}</span>`} <small class="muted">${about}</small></span>${Object.values(
    prices,
  ).map(price => html`<span>${rupees(batch[price])}</span>`)}</div>`
}
