// Opening quantities, as users type them and as workbooks have them.
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { comparableCell, type Sheet, type SheetCell, type SheetLine, type SheetRecord } from '../../toolkit/rules/sheet-import.ts'
import type { OpeningStockRow } from '../operations.ts'
import { round3 } from './quantities.ts'

/** Returns the quantity in a cell of a workbook: "1,200" → 1200. Undefined for an empty cell, NaN for a text that is no number. */
export function readQuantity(cell: SheetCell): number | undefined {
  if (typeof cell === 'number') return cell
  const text = cell.replace(/[,\s]/g, '')
  if (text === '') return
  return /^-?(\d+|\d*\.\d+)$/.test(text) ? Number(text) : Number.NaN
}

/** The columns of the workbook, and the headings by which each is recognised. */
export const openingSheet: Sheet<'name' | 'barcode' | 'code' | 'unit' | 'current' | 'qty'> = {
  name: 'Opening Stock',
  notes: [
    'Opening Stock Import',
    'Fill only the Opening Qty column. Empty = no change. Rows are matched by Barcode, then Product Code, then Product Name. Loose products: qty in the sale unit.',
  ],
  fields: {
    name: { head: 'Product Name', width: 40, known: heading => /product name|item name/.test(heading) || heading === 'name' || heading === 'product' },
    barcode: { head: 'Barcode', width: 18, known: heading => heading.startsWith('barcode') },
    code: { head: 'Product Code', width: 16, known: heading => heading.includes('product code') || heading === 'code' },
    unit: { head: 'Unit', width: 10, told: true },
    current: { head: 'Current Opening Qty', width: 20, told: true },
    qty: { head: 'Opening Qty', width: 14, known: heading => ['opening qty', 'opening quantity', 'qty', 'quantity', 'opening stock'].includes(heading) },
  },
  isHead: found => found.has('qty') && (found.has('name') || found.has('barcode') || found.has('code')),
}

/** Returns a row for each product, for the workbook that users download and fill in. A product's present opening quantity is in `current`. */
export const openingTemplate = (products: readonly OpeningStockRow[]) =>
  products.map(({ prod_name: name, barcode, prod_code: code, uom: unit, has_opening, op_qty }) => ({
    name,
    barcode,
    code,
    unit,
    ...(has_opening && { current: op_qty }),
  }))

/** Returns what a new quantity does to the stock that is there: it replaces an opening, and is added to what was carried over. */
function changeOf({ has_opening, op_qty, carried }: OpeningStockRow) {
  if (has_opening) return `Replaces current opening ${round3(op_qty)}`
  if (carried) return `Is added to ${round3(carried)} carried over from last year`
}

export interface OpeningLine extends SheetLine {
  name: string
  qty: number
  /** The product that the row names, when only one fits. */
  product?: OpeningStockRow
}

/**
 * Reads the rows of a filled workbook. `lines`: each row with a quantity, with its product and its `faults`. `withoutQuantity`: the number of rows without a
 * quantity, which change nothing.
 */
export function openingLines(records: readonly SheetRecord<keyof typeof openingSheet.fields>[], products: readonly OpeningStockRow[]) {
  const indexOf = (field: 'barcode' | 'prod_code' | 'prod_name') => {
    const index = new Map<string, OpeningStockRow[]>()
    for (const product of products) {
      const key = comparableCell(product[field])
      if (key) index.set(key, [...(index.get(key) ?? []), product])
    }
    return (cell: SheetCell) => (comparableCell(cell) ? index.get(comparableCell(cell)) : undefined)
  }
  const [byBarcode, byCode, byName] = [indexOf('barcode'), indexOf('prod_code'), indexOf('prod_name')]
  const claimed = new Map<number, number>()
  const lines: OpeningLine[] = []
  let withoutQuantity = 0
  for (const { row, cells } of records) {
    const qty = readQuantity(cells.qty)
    const label = [cells.name, cells.barcode, cells.code].map(cell => String(cell).trim()).find(Boolean)
    if (qty === undefined) {
      if (label) withoutQuantity++
      continue
    }
    const faults: string[] = []
    if (!label) faults.push('Enter product name, barcode or code')
    if (Number.isNaN(qty)) faults.push('Invalid quantity')
    else if (qty < 0) faults.push('Quantity cannot be negative')
    const found = byBarcode(cells.barcode) ?? byCode(cells.code) ?? byName(cells.name) ?? []
    const product = found.length === 1 ? found[0] : undefined
    if (label && found.length === 0) faults.push('Product not found in Product Master')
    if (found.length > 1) faults.push('More than one product matches — add Barcode / Product Code or enter it in the list')
    if (product) {
      const earlier = claimed.get(product.prod_id)
      if (earlier) faults.push(`Repeated — same product on row ${earlier}`)
      else claimed.set(product.prod_id, row)
    }
    if (product?.locked) faults.push(product.locked)
    const warning = product && faults.length === 0 ? changeOf(product) : undefined
    lines.push({ row, name: product?.prod_name ?? label ?? '', qty: round3(qty), product, faults, warning })
  }
  return { lines, withoutQuantity }
}

/** Returns the value of these quantities together, as text. Without a product, a quantity has none. */
export const worth = (rows: readonly { qty: number; product?: OpeningStockRow }[]) =>
  money(rows.reduce((sum, { qty, product }) => sum + qty * (product?.rate ?? 0), 0))

/** Returns the text above an import: how many rows can be imported, have mistakes or have no quantity, and what the goods are worth. */
export function openingSummary(lines: readonly OpeningLine[], withoutQuantity: number): Markup {
  const good = lines.filter(({ faults }) => faults.length === 0)
  const replacing = good.filter(({ product }) => product?.has_opening).length
  const faulty = lines.length - good.length
  const parts = [
    `${good.length} ready to import`,
    faulty > 0 && `${faulty} with errors`,
    replacing > 0 && `${replacing} will replace existing opening`,
    withoutQuantity > 0 && `${withoutQuantity} without qty (no change)`,
    good.length > 0 && `Value ₹ ${worth(good)}`,
  ]
  return html`${parts.filter(Boolean).join(' · ')}`
}
