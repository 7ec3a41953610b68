// The Stock Register: products in groups, the movements of each, and files of both.
import { type RegisterColumn, registerColumns } from '../../books/stock-register.ts'
import type { ReportDocument } from '../../print/rules/report-document.ts'
import type { TableCell, TableRow } from '../../print/rules/table-row.ts'
import { type Day, dashedDay } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { grouped, money } from '../../toolkit/rules/inr.ts'
import { type Entry, Line } from '../../toolkit/rules/list-lines.ts'
import type { StockNewLine, StockNewProduct, StockReportNewData } from '../operations.ts'
import { round3 } from './quantities.ts'

export const labels: Record<RegisterColumn, string> = {
  pur: 'Pur',
  pur_ret: 'Pur Ret',
  excess: 'Excess',
  sales: 'Sales',
  sales_ret: 'Sales Ret',
  damage: 'Damage',
  trf_in: 'Trf In',
  trf_out: 'Trf Out',
}
/**
 * Returns the kinds of movement to show. `loc`: the id of a place, or "all" for the whole company, which has no columns for transfers, for they move nothing
 * there.
 */
export const columnsAt = (loc: string) => (Object.keys(labels) as RegisterColumn[]).filter(column => loc !== 'all' || !column.startsWith('trf'))

/** A quantity with at most three decimals and grouped digits. */
export const quantity = (qty: number) => grouped(round3(qty))

/** A product with its movements. */
export interface RegisterProduct extends StockNewProduct {
  closing: number
  lines: StockNewLine[]
}

/** Returns each product with its movements and its closing stock. */
export function registerProducts({ products, lines }: StockReportNewData): RegisterProduct[] {
  const byProduct = new Map<number, StockNewLine[]>()
  for (const line of lines) {
    const known = byProduct.get(line.prod_id)
    if (known) known.push(line)
    else byProduct.set(line.prod_id, [line])
  }
  return products.map(product => {
    const own = byProduct.get(product.prod_id) ?? []
    const moved = own.reduce((sum, { type, qty }) => sum + (registerColumns[type] ?? 0) * qty, product.opening || 0)
    return { ...product, lines: own, closing: round3(product.closing ?? moved), closing_amt: product.closing_amt }
  })
}

// ---- groups

export const fields = {
  brand: { of: 'brand_name', label: 'Brand', all: 'All Brands', blank: 'No Brand' },
  category: { of: 'category', label: 'Category', all: 'All Categories', blank: 'No Category' },
  model: { of: 'model_name', label: 'Model', all: 'All Models', blank: 'No Model' },
} as const
export type GroupField = keyof typeof fields
/** The choice that makes a group of every value of a field. The others are a single value, or "" to ignore the field. */
export const everyValue = '*'
export type Choices = Record<GroupField, string>

const groupValue = (product: StockNewProduct, field: GroupField) => (product[fields[field].of] ?? '').trim()
const levelsOf = (choices: Choices) => (Object.keys(fields) as GroupField[]).filter(field => choices[field] === everyValue)

/** Returns the values that a field has among the products, sorted, each with the number of its products. */
export function countsOf(products: readonly StockNewProduct[], field: GroupField) {
  const counts = new Map<string, number>()
  for (const product of products) {
    const value = groupValue(product, field)
    if (value) counts.set(value, (counts.get(value) ?? 0) + 1)
  }
  return [...counts].sort(([one], [other]) => one.localeCompare(other))
}

/** Returns the products with the chosen brand, category and model, sorted by name within their groups. Products without any stock or movement are left out. */
export function chosenProducts(products: readonly RegisterProduct[], choices: Choices) {
  const single = (Object.keys(fields) as GroupField[]).filter(field => choices[field] && choices[field] !== everyValue)
  const levels = levelsOf(choices)
  const compare = (one: string, other: string) => Number(!one) - Number(!other) || one.localeCompare(other)
  return products
    .filter(product => single.every(field => groupValue(product, field) === choices[field]))
    .filter(({ closing, opening, lines }) => closing !== 0 || round3(opening) !== 0 || lines.length > 0)
    .sort((one, other) => {
      for (const field of levels) {
        const order = compare(groupValue(one, field), groupValue(other, field))
        if (order !== 0) return order
      }
      return one.prod_name.localeCompare(other.prod_name)
    })
}

interface Group {
  label: string
  value: string
  depth: number
  products: readonly RegisterProduct[]
  qty: number
  amount: number
}

/** Goes through sorted products and their groups, and collects what `make` returns for each: outer groups first. */
function walk<T>(
  products: readonly RegisterProduct[],
  choices: Choices,
  make: { head: (group: Group) => T; product: (product: RegisterProduct) => T; total: (group: Group) => T },
  depth = 0,
): T[] {
  const field = levelsOf(choices)[depth]
  if (!field) return products.map(make.product)
  const made: T[] = []
  for (let from = 0, to = 0; from < products.length; from = to) {
    const value = groupValue(products[from]!, field)
    while (to < products.length && groupValue(products[to]!, field) === value) to++
    const own = products.slice(from, to)
    const group = { label: fields[field].label, value: value || fields[field].blank, depth, products: own, ...sumsOf(own) }
    made.push(make.head(group), ...walk(own, choices, make, depth + 1), make.total(group))
  }
  return made
}
/** Returns the closing stock of all products together: the quantity (`qty`) and the value (`amount`). */
export const sumsOf = (products: readonly RegisterProduct[]) => ({
  qty: products.reduce((sum, { closing }) => sum + closing, 0),
  amount: products.reduce((sum, { closing_amt }) => sum + closing_amt, 0),
})

/**
 * Returns the rows of the list: the products, with a heading above each group and a row of sums below. `products` must be sorted. `choices`: the fields by
 * which products are grouped.
 */
export const registerEntries = (products: readonly RegisterProduct[], choices: Choices) =>
  walk<Entry<RegisterProduct>>(products, choices, {
    head: ({ label, value, depth }) =>
      new Line(
        'head',
        ({ length }) =>
          html`<span class="muted">${label}:</span> ${value} <span class="muted">${grouped(length)} ${length === 1 ? 'product' : 'products'}</span>`,
        undefined,
        depth,
      ),
    product: product => product,
    total: ({ value, depth }) =>
      new Line(
        'total',
        `Total — ${value}`,
        found => {
          const { qty, amount } = sumsOf(found)
          return { closing: quantity(qty), closing_amt: amount }
        },
        depth,
      ),
  })

// ---- the movements of one product

export type View = 'invoice' | 'date'
/** A movement or those of one day (`mv`), between the stock before (`op`) and after (`cl`). */
export interface RegisterRow {
  date: Day
  doc: string
  op: number
  mv: Partial<Record<RegisterColumn, number>>
  cl: number
}

/**
 * Returns a product's movements as `rows`, one for each movement ("invoice") or each day ("date"). `total`: their sums, with the opening and closing stock.
 * `columns`: the kinds of movement that count.
 */
export function movementsOf({ opening, lines }: RegisterProduct, columns: readonly RegisterColumn[], view: View) {
  const start = round3(opening || 0)
  const sums = Object.fromEntries(columns.map(column => [column, 0])) as Partial<Record<RegisterColumn, number>>
  const days = new Map<string, RegisterRow>()
  const rows: RegisterRow[] = []
  for (const { date: written, doc_no, type, qty } of lines) {
    const date = written.slice(0, 10)
    const isShown = columns.includes(type)
    let row = view === 'date' ? days.get(date) : undefined
    if (!row) {
      if (!isShown && view === 'invoice') continue
      row = { date, doc: view === 'date' ? '' : doc_no, op: 0, mv: {}, cl: 0 }
      days.set(date, row)
      rows.push(row)
    }
    if (!isShown) continue
    row.mv[type] = (row.mv[type] ?? 0) + qty
    sums[type]! += qty
  }
  let balance = start
  for (const row of rows) {
    row.op = balance
    for (const column of columns) balance += registerColumns[column] * (row.mv[column] ?? 0)
    row.cl = balance
  }
  return { rows, total: { op: start, mv: sums, cl: round3(balance) } }
}

// ---- files

/** "01-04-26" */
export const shortDay = (day: string) => `${day.slice(8, 10)}-${day.slice(5, 7)}-${day.slice(2, 4)}`

export interface Period {
  from: Day
  to: Day
}
export const periodText = ({ from, to }: Period) => `${dashedDay(from)} to ${dashedDay(to)}`

/** The kind of file. In files for spreadsheet programs figures are numbers, on paper they are texts with grouped digits. */
export type Way = 'xls' | 'pdf'
const figures = (way: Way) => ({
  count: (qty: number, orBlank = false): TableCell => {
    const rounded = round3(qty)
    const text = orBlank && rounded === 0 ? '' : way === 'xls' ? rounded : grouped(rounded)
    return { text, align: 'right', ...(way === 'xls' && { format: 'count' }) }
  },
  amount: (amount: number): TableCell => ({ text: way === 'xls' ? amount : money(amount), align: 'right', ...(way === 'xls' && { format: 'amount' }) }),
})

type Company = ReportDocument['company']

/** Returns the list of products with its groups and sums as a document for a workbook (`way` "xls") or a PDF ("pdf"). */
export function listDocument(
  products: readonly RegisterProduct[],
  choices: Choices,
  { company, way, ...period }: Period & { company: Company; way: Way },
): ReportDocument {
  const { count, amount } = figures(way)
  let number = 0
  const { qty, amount: worth } = sumsOf(products)
  const widths = way === 'xls' ? [45, 320, 95, 115] : [8, 55, 17, 20]
  return {
    title: `STOCK REPORT FROM ${periodText(period)}`,
    company,
    sheet: 'Stock Report',
    columns: [
      { head: '#', width: widths[0], align: 'center' },
      { head: 'Product', width: widths[1] },
      { head: 'Closing Qty', width: widths[2], align: 'right' },
      { head: 'Closing Amount', width: widths[3], align: 'right' },
    ],
    rows: [
      ...walk<TableRow>(products, choices, {
        head: ({ label, value, depth }) => ({ kind: 'group', depth, cells: [{ text: `${label}: ${value}`, span: 4, align: 'left' }] }),
        product: product => ({ cells: [String(++number), product.prod_name, count(product.closing), amount(product.closing_amt)] }),
        total: group => ({ kind: 'total', cells: ['', { text: `Total — ${group.value}`, align: 'right' }, count(group.qty), amount(group.amount)] }),
      }),
      { kind: 'grand', cells: ['', `Total Products: ${way === 'xls' ? products.length : grouped(products.length)}`, count(qty), amount(worth)] },
    ],
  }
}

/**
 * Returns the movements of one product as a document for a workbook (`way` "xls") or a PDF ("pdf"). `view`: a row for each movement or for each day. `loc`: "all",
 * or the id of a place.
 */
export function movementsDocument(
  product: RegisterProduct,
  { company, way, view, loc, ...period }: Period & { company: Company; way: Way; view: View; loc: string },
): ReportDocument {
  const { count } = figures(way)
  const columns = columnsAt(loc)
  const { rows, total } = movementsOf(product, columns, view)
  const isByBill = view === 'invoice'
  const moved = (mv: RegisterRow['mv']) => columns.map(column => count(mv[column] ?? 0, true))
  const paper = way === 'pdf'
  const centred = (text: string): TableCell => ({ text, align: 'center' })
  const sum: TableCell = { text: 'Total:', align: 'right' }
  return {
    title: `${product.prod_name}\u00a0 ${isByBill ? 'DETAIL' : 'DATE-WISE'} STOCK FROM ${periodText(period)}`,
    company,
    sheet: 'Stock Report',
    columns: [
      { head: 'Date', width: 72, align: 'center' },
      ...(isByBill ? [{ head: 'Bill No', width: 125, align: 'center' as const }] : []),
      { head: 'Op Stock', width: 70, align: 'right' },
      ...columns.map(column => ({ head: labels[column], width: 62, align: 'right' as const })),
      { head: 'Closing', width: 70, align: 'right' },
    ],
    rows: [
      {
        cells: [centred(shortDay(period.from)), ...(isByBill ? [centred('Opening')] : []), count(total.op, true), ...moved({}), count(total.op)],
      },
      ...rows.map(({ date, doc, op, mv, cl }) => ({
        cells: [centred(shortDay(date)), ...(isByBill ? [centred(doc)] : []), count(op, paper), ...moved(mv), count(cl)],
      })),
      { kind: 'grand', cells: [...(isByBill ? ['', sum] : [sum]), count(total.op, true), ...moved(total.mv), count(total.cl)] },
    ],
  }
}

const unsafe = /[\\/:*?"<>|]+/g
export const listFile = ({ from, to }: Period) => `Stock_Report_${from}_to_${to}`
export const movementsFile = ({ prod_name }: StockNewProduct, view: View, { from, to }: Period) =>
  `Stock_${prod_name.replace(unsafe, ' ').replace(/\s+/g, '_').slice(0, 60)}_${view === 'invoice' ? 'Invoicewise' : 'Datewise'}_${from}_to_${to}`
