// Lays a statement or a list out as one sheet of cells, from which its workbook and its page are drawn.
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { BookEntry, BookModel, StatementLine, StatementModel, StatementSection, TableModel, TrialModel, TwoSidedModel } from './statement-model.ts'
import { type Align, cellOf } from './table-row.ts'

/** How a cell's text looks. `detail`: small, in italics. `carried`: a balance carried over. `difference`: red. */
export type Look = 'bold' | 'detail' | 'carried' | 'difference'

export interface Cell {
  text?: string
  /** The number of a cell with an amount; null leaves the cell blank. */
  amount?: number | null
  look?: Look
  align?: Align
  /** How many steps the text is indented. */
  indent?: number
  span?: number
  /** How many rows a heading covers. */
  down?: number
  /** Draws a line below or above this cell. */
  rule?: 'under' | 'over'
}

export interface SheetRow {
  /** `sum` and `section` are sums, ruled above and below; `last` closes the statement. */
  kind?: 'head' | 'group' | 'subtotal' | 'sum' | 'section' | 'last' | 'gap'
  cells: Cell[]
}

export interface Sheet {
  layout: 'sides' | 'trial' | 'table' | 'book'
  model: StatementModel
  title: string
  /** The line below the title; undefined leaves out its row. */
  period?: string
  /** The columns' widths: `width` in the workbook, in characters, `share` on the page, in percent. */
  columns: { width: number; share: number }[]
  /** The two sides are divided after this column. */
  divider?: number
  heads: SheetRow[]
  /** Makes the rows one after another, for a list may be long. */
  rows(): Iterable<SheetRow>
}

/** True for a day such as "07 May 2026", which stays on one line. */
export const isShownDay = (text: string) => /^\d\d? [A-Z][a-z]{2} \d{4}$/.test(text)

/** Returns the value as a number; 0 when it is none. */
export const numberOf = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : 0)
/** Returns the amount; null, for a blank cell, when it rounds to zero. Totals show a zero. */
const amountOf = (value: unknown) => (roundMoney(numberOf(value)) !== 0 ? numberOf(value) : null)
const total = (value: unknown): Cell => ({ amount: numberOf(value) })

// ---- two sides

const looks: Record<NonNullable<StatementLine['kind']>, { look?: Look; indent?: number }> = {
  group: { look: 'bold' },
  item: { indent: 1 },
  ledger: {},
  sub: { look: 'detail', indent: 2 },
  special: { look: 'carried' },
  profit: { look: 'bold' },
  loss: { look: 'bold' },
  diff: { look: 'difference' },
}
const isDetail = ({ kind }: StatementLine) => kind === 'item' || kind === 'sub'

/** True when this line has the last inner amount below a heading. */
function endsRun(side: StatementLine[], place: number) {
  if (amountOf(side[place]!.inner) === null) return false
  for (const line of side.slice(place + 1)) {
    if (!isDetail(line)) return true
    if (amountOf(line.inner) !== null) return false
  }
  return true
}

function sideCells(side: StatementLine[], place: number): Cell[] {
  const line = side[place]
  if (!line) return [{ text: '' }, { amount: null }, { amount: null }]
  const { look, indent } = looks[line.kind ?? 'ledger'] ?? looks.ledger
  return [
    { text: line.text ?? '', look, indent },
    { amount: amountOf(line.inner), look, ...(endsRun(side, place) && { rule: 'under' as const }) },
    { amount: amountOf(line.outer), look },
  ]
}

function* sections(all: StatementSection[]): Iterable<SheetRow> {
  for (const [place, { left = [], right = [], leftTotal, rightTotal, totalLabel }] of all.entries()) {
    for (let row = 0; row < Math.max(left.length, right.length); row++) yield { cells: [...sideCells(left, row), ...sideCells(right, row)] }
    const isLast = place === all.length - 1
    const label = { text: totalLabel ?? (isLast ? 'Total' : ''), indent: 1 }
    yield { kind: isLast ? 'last' : 'section', cells: [label, { amount: null }, total(leftTotal), label, { amount: null }, total(rightTotal)] }
    if (!isLast) yield { kind: 'gap', cells: [] }
  }
}

function twoSided(model: TwoSidedModel): Sheet {
  const { title = '', period = '', company, colCaption = '', leftHeader = 'Particulars', rightHeader = 'Particulars' } = model
  const side = [
    { width: 44, share: 24 },
    { width: 16, share: 12 },
    { width: 18, share: 14 },
  ]
  const caption = { text: colCaption, span: 2 }
  const owner = { text: company?.name ?? '', span: 2 }
  const rupees = { text: 'Rs.' }
  return {
    layout: 'sides',
    model,
    title,
    period,
    columns: [...side, ...side],
    divider: 3,
    heads: [
      { kind: 'head', cells: [{ text: leftHeader, down: 3 }, owner, { text: rightHeader, down: 3 }, owner] },
      { kind: 'head', cells: [caption, caption] },
      { kind: 'head', cells: [rupees, rupees, rupees, rupees] },
    ],
    rows: () => sections(model.sections ?? []),
  }
}

// ---- trial balance

function* trialRows({ groups = [], totalDebit, totalCredit }: TrialModel): Iterable<SheetRow> {
  const line = (name: string | undefined, debit: unknown, credit: unknown, how: Pick<Cell, 'look' | 'indent'>): SheetRow => ({
    cells: [
      { text: name ?? '', ...how },
      { amount: amountOf(debit), look: how.look },
      { amount: amountOf(credit), look: how.look },
    ],
  })
  for (const group of groups) {
    yield line(group.name, group.debit, group.credit, { look: 'bold' })
    for (const { name, debit, credit, subs = [] } of group.items ?? []) {
      yield line(name, debit, credit, { indent: 1 })
      for (const text of subs) yield line(text, 0, 0, { look: 'detail', indent: 2 })
    }
  }
  yield { kind: 'last', cells: [{ text: 'Total', indent: 1 }, total(totalDebit), total(totalCredit)] }
}

const trial = (model: TrialModel): Sheet => ({
  layout: 'trial',
  model,
  title: model.title || 'Trial Balance',
  period: model.period ?? '',
  columns: [
    { width: 58, share: 58 },
    { width: 20, share: 21 },
    { width: 20, share: 21 },
  ],
  heads: [
    {
      kind: 'head',
      cells: [
        { text: 'Particulars', down: 3 },
        { text: model.colCaption ?? 'Closing Balance', span: 2 },
      ],
    },
    { kind: 'head', cells: [{ text: 'Debit' }, { text: 'Credit' }] },
    { kind: 'head', cells: [{ text: 'Rs.' }, { text: 'Rs.' }] },
  ],
  rows: () => trialRows(model),
})

// ---- a list

const tableKinds = { normal: undefined, balance: undefined, total: 'sum', grand: 'last', group: 'group', subtotal: 'subtotal' } as const
const tableLooks = { normal: undefined, balance: 'carried', total: 'bold', grand: 'bold', group: 'bold', subtotal: 'bold' } as const

function* tableRows({ columns, rows }: TableModel): Iterable<SheetRow> {
  for (const { kind = 'normal', depth, cells = [] } of rows) {
    const look = tableLooks[kind]
    let at = 0
    const laid = cells.map((given, place): Cell => {
      const { text = '', span = 1, align = columns[at]?.align ?? 'left', format, bad } = cellOf(given)
      const value = typeof text === 'number' && format && format !== 'count' ? { amount: text } : { text: String(text ?? '') }
      const cell = { ...value, span: Math.max(1, span), align, look: bad ? 'difference' : look, ...(place === 0 && depth && { indent: depth }) } as const
      at += cell.span
      return cell
    })
    for (; at < columns.length; at++) laid.push({ text: '' }) // the lines and the ground of a row reach its last column
    if (kind === 'subtotal' && laid.length > 0) laid[laid.length - 1]!.rule = 'over'
    yield { kind: tableKinds[kind], cells: laid }
  }
}

function table(model: TableModel): Sheet {
  const widths = model.columns.map(({ width = 16 }) => width)
  const sum = widths.reduce((all, width) => all + width, 0)
  return {
    layout: 'table',
    model,
    title: model.title ?? '',
    ...(model.period && { period: model.period }),
    columns: widths.map(width => ({ width, share: Number(((100 * width) / sum).toFixed(2)) })),
    heads: [{ kind: 'head', cells: model.columns.map(({ label = '' }) => ({ text: label })) }],
    rows: () => tableRows(model),
  }
}

// ---- a ledger as a book

const none: Cell[] = [{ text: '' }, { text: '' }, { amount: null }]

/** Returns the rows of an entry: one, and another for its detail. */
const entryRows = ({ date = '', text = '', sub, amount, balance }: BookEntry): Cell[][] => {
  const look = balance ? 'carried' : undefined
  return [
    [
      { text: date, look },
      { text, look },
      { amount: amountOf(amount), look },
    ],
    ...(sub ? [[{ text: '' }, { text: sub, look: 'detail' as const, indent: 1 }, { amount: null }]] : []),
  ]
}

function* bookRows({ left = [], right = [], leftTotal, rightTotal }: BookModel): Iterable<SheetRow> {
  const [debit, credit] = [left.flatMap(entryRows), right.flatMap(entryRows)]
  for (let row = 0; row < Math.max(debit.length, credit.length); row++) yield { cells: [...(debit[row] ?? none), ...(credit[row] ?? none)] }
  const sum = (value: unknown): Cell[] => [{ text: '' }, { text: 'Total' }, total(value)]
  yield { kind: 'last', cells: [...sum(leftTotal), ...sum(rightTotal)] }
}

function book(model: BookModel): Sheet {
  const side = [
    { width: 12, share: 11 },
    { width: 34, share: 26 },
    { width: 15, share: 13 },
  ]
  const heads = [{ text: 'Date' }, { text: 'Particulars' }, { text: 'Rs.' }]
  return {
    layout: 'book',
    model,
    title: model.title ?? '',
    ...(model.period && { period: model.period }),
    columns: [...side, ...side],
    divider: 3,
    heads: [
      {
        kind: 'head',
        cells: [
          { text: model.leftHeader ?? 'Debit', span: 3 },
          { text: model.rightHeader ?? 'Credit', span: 3 },
        ],
      },
      { kind: 'head', cells: [...heads, ...heads] },
    ],
    rows: () => bookRows(model),
  }
}

/** Returns a statement or list as a sheet of cells, from which both its workbook and its page are drawn. */
export function sheetOf(model: StatementModel): Sheet {
  if (model.type === 'trial') return trial(model)
  if (model.type === 'table') return table(model)
  return model.type === 'book' ? book(model) : twoSided(model)
}

/** Returns "Generated on …" with date and time, for the foot of a file without a stamp. */
export const generatedOn = (now: Date) => `Generated on ${now.toLocaleString('en-IN')}`
