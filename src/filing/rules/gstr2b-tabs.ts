// The tabs of a GSTR-2B and their columns, on the page and in files.
import { type Column, cellAmount, cellValue, isFigure } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, roundMoney } from '../../toolkit/rules/inr.ts'
import type { Gstr2bDocRow, Section } from './gstr2b.ts'
import { type Gstr2bMatchRow, type MatchState, matchStates } from './match-books.ts'

/**
 * Compares with exactly 0, so callers round first if they compute. A credit note without tax gives
 * -0, which equals 0 in JavaScript and is muted as well.
 */
const figure = (amount: number) => (amount === 0 ? html`<span class="muted">0.00</span>` : money(amount))

/**
 * Limited to the numeric fields of a document row, because `sum` multiplies them by the row's
 * sign.
 */
type Amount = 'val' | 'txval' | 'igst' | 'cgst' | 'sgst' | 'cess'
/** A column of amounts. Those of credit notes are negative. */
const sum = (name: Amount, head: string, more: Partial<Column<Gstr2bDocRow>> = {}): Column<Gstr2bDocRow> => {
  // Rows hold amounts as the portal reports them, with the direction apart in `sign`: a credit
  // note with IGST 180 and sign -1 gives -180. `show` goes through the same function, so the cell
  // has this sign and rounding too.
  const value = (row: Gstr2bDocRow) => roundMoney(row.sign * row[name])
  return { name, head, kind: 'amount', value, show: row => figure(value(row)), ...more }
}
/**
 * Sets neither `value` nor `show`, so `name` alone ties the column to its field and has to be a
 * key of the row.
 */
const text = (name: keyof Gstr2bDocRow, head: string, more: Partial<Column<Gstr2bDocRow>> = {}): Column<Gstr2bDocRow> => ({ name, head, ...more })
/**
 * `otherwise` does two jobs: it stands in for an empty field, and it is the ordinary answer that
 * gets no highlight. With `otherwise` Y, an empty field shows a plain Yes and N a bold No; with N,
 * an empty field shows a plain No and Y a bold Yes.
 */
const flag = (name: 'rev' | 'itc' | 'amended', head: string, otherwise: 'Y' | 'N', about: string): Column<Gstr2bDocRow> => {
  // Uses `||` because rows hold an empty string, not undefined, for what the portal left out. A
  // small y counts as Yes, and other text as No.
  const words = (row: Gstr2bDocRow) => ((row[name] || otherwise).toUpperCase() === 'Y' ? 'Yes' : 'No')
  return {
    name,
    head,
    about,
    value: words,
    // Turns `otherwise` into the word that `words` would give, so that the two can be compared.
    show: row => (words(row) === otherwise.replace('Y', 'Yes').replace('N', 'No') ? words(row) : html`<b class="warn">${words(row)}</b>`),
  }
}

/**
 * The column objects from here to `original` are shared between tabs, so a change to one shows in
 * each tab that spreads it.
 */
const supplier = [text('name', 'Supplier', { rest: true }), text('gstin', 'GSTIN', { spare: true })]
const taxes = [sum('txval', 'Taxable'), sum('igst', 'IGST'), sum('cgst', 'CGST'), sum('sgst', 'SGST'), sum('cess', 'Cess', { spare: true })]
/**
 * Imports go without this column, since their rows are built with a fixed Y.
 */
const credit = flag('itc', 'ITC', 'Y', 'Whether input tax credit is available')
/**
 * Import and ISD rows leave `rev` empty, so those tabs omit it.
 */
const reverse = flag('rev', 'RCM', 'N', 'Reverse charge: you pay the tax yourself, in GSTR-3B')
const reason = text('rsn', 'Reason', { fileOnly: true })
const filed = [text('supprd', 'Supplier’s period', { fileOnly: true }), text('supfildt', 'Supplier filed on', { fileOnly: true })]
const place = text('pos', 'POS', { about: 'Place of supply', spare: true })
const original = [text('origNo', 'Original no.'), text('origDate', 'Original date')]

/**
 * The order of the columns here is also their order in the CSV file.
 */
const documents: Record<Section, { label: string; columns: Column<Gstr2bDocRow>[] }> = {
  b2b: {
    label: 'B2B',
    columns: [
      ...supplier,
      text('docNo', 'Invoice no.'),
      text('docDate', 'Date'),
      text('docType', 'Type', { fileOnly: true }),
      place,
      sum('val', 'Value'),
      ...taxes,
      credit,
      reverse,
      reason,
      ...filed,
      text('irn', 'IRN', { fileOnly: true }),
    ],
  },
  notes: {
    label: 'Credit / debit notes',
    columns: [...supplier, text('docNo', 'Note no.'), text('docDate', 'Date'), text('docType', 'Type'), place, ...taxes, credit, reverse, reason, ...filed],
  },
  amended: {
    label: 'Amendments',
    columns: [
      ...supplier,
      text('docNo', 'Document no.'),
      text('docDate', 'Date'),
      text('docType', 'Type'),
      ...original,
      ...taxes,
      credit,
      reverse,
      reason,
      ...filed,
    ],
  },
  imports: {
    label: 'Imports',
    columns: [
      ...supplier,
      text('docNo', 'Bill of entry'),
      text('docDate', 'Date'),
      text('docType', 'Type'),
      text('port', 'Port'),
      text('refdt', 'Reference date'),
      flag('amended', 'Amended', 'N', 'Whether the bill of entry was amended'),
      ...taxes,
    ],
  },
  isd: {
    label: 'ISD',
    columns: [...supplier, text('docNo', 'Document no.'), text('docDate', 'Date'), text('docType', 'Type'), ...original, ...taxes, credit, ...filed],
  },
}

/** How a match looks: settled, to be looked at, or wrong. */
const looks: Record<MatchState, string> = { mismatch: 'bad', only2b: 'warn', onlyBooks: 'warn', amount: 'warn', fuzzy: 'good', matched: 'good' }
/**
 * Unlike `sum`, applies no sign and no rounding: the match row's figure is drawn as it stands.
 */
const compared = (name: 'tx2b' | 'txBooks' | 'tax2b' | 'taxBooks' | 'diff', head: string, about: string, spare?: true): Column<Gstr2bMatchRow> => ({
  name,
  head,
  about,
  kind: 'amount',
  spare,
  show: row => figure(row[name]),
})
const match: Column<Gstr2bMatchRow>[] = [
  {
    name: 'status',
    head: 'Status',
    wide: true,
    // Gives the label instead of the state's key, the same words as in the badge.
    value: ({ status }) => matchStates[status],
    show: ({ status }) => html`<span class="badge-soft ${looks[status]}">${matchStates[status]}</span>`,
  },
  { name: 'name', head: 'Supplier', rest: true },
  { name: 'gstin', head: 'GSTIN', spare: true },
  { name: 'no2b', head: 'No. in GSTR-2B' },
  { name: 'noBooks', head: 'No. in Nivra' },
  { name: 'date', head: 'Date' },
  compared('tx2b', 'Taxable 2B', 'Taxable value in GSTR-2B'),
  compared('txBooks', 'Taxable Nivra', 'Taxable value in Nivra'),
  compared('tax2b', 'Tax 2B', 'Tax in GSTR-2B, without cess', true),
  compared('taxBooks', 'Tax Nivra', 'Tax in Nivra', true),
  compared('diff', 'Tax diff.', 'Tax in GSTR-2B less tax in Nivra'),
]

export type ShownRow = Gstr2bDocRow | Gstr2bMatchRow
export type Tab = Section | 'match'
/**
 * The cast drops the link between a tab and its sort of row, so the compiler won't notice a
 * mix-up. Callers must pair `match` with match rows and the other tabs with document rows.
 */
export const tabs = { ...documents, match: { label: 'Match with purchases', columns: match } } as Record<Tab, { label: string; columns: Column<ShownRow>[] }>

/** Returns the text in which a search looks for its words: GSTIN, name and numbers of a row, in small letters. */
export const wordsOf = (row: ShownRow) =>
  ('no2b' in row ? [row.gstin, row.name, row.no2b, row.noBooks] : [row.gstin, row.name, row.docNo, row.origNo]).join('\n').toLowerCase()

/** Returns the rows of a tab for a CSV file, each as an array of cells. The first row has the headings. */
export const fileLines = (tab: Tab, rows: readonly ShownRow[]) => {
  // Takes all columns of the tab, also those marked `fileOnly` or `spare`.
  const { columns } = tabs[tab]
  // Figures stay rounded numbers without the page's formatting; everything else becomes text, and
  // a missing value an empty cell, so each row is as long as the headings.
  const cell = (column: Column<ShownRow>, row: ShownRow) => (isFigure(column) ? roundMoney(cellAmount(column, row)) : String(cellValue(column, row) ?? ''))
  return [columns.map(({ head }) => head), ...rows.map(row => columns.map(column => cell(column, row)))]
}
/**
 * A run of other characters becomes one underscore: "Credit / debit notes" gives
 * `Credit_debit_notes`. Only the label is treated this way; `gstin` and `period` go in unchanged.
 */
export const fileName = (tab: Tab, gstin: string, period: string) => `GSTR2B_${gstin}_${period}_${tabs[tab].label.replace(/[^A-Za-z0-9]+/g, '_')}.csv`
