// Describes the sections of GSTR-1: columns, sums and texts. The page, its copies and the combined workbook are all drawn from these descriptions; where one of
// them differs, there is a field for it.
import { isDay, months } from '../../toolkit/rules/calendar.ts'
import { money } from '../../toolkit/rules/inr.ts'

export type SectionRow = Record<string, string | number | null>

export interface SectionColumn {
  name: string
  head: string
  /** A shorter heading for the page. */
  short?: string
  /** The heading on paper, where it differs. */
  onPaper?: string
  /** `mark`: a letter or two, centred. */
  kind: 'text' | 'mark' | 'date' | 'rate' | 'count' | 'quantity' | 'amount'
  /** The width in the section's own sheet, in pixels, and in the combined workbook. */
  widths: [own: number, combined: number]
  /** What is shown for an empty text. */
  empty?: string
  /** `rows`: the sum of all rows. `documents`: each document counts once, for all of its rows repeat its whole value. */
  sum?: 'rows' | 'documents'
  /** Long texts take several lines. */
  wraps?: true
}

/** A sum above the list. `over` is the column that it is shown over. */
export interface SectionSum {
  label: string
  over: string
  /** Shows a count instead of the column's sum: of rows, or of the different values of this field. */
  counts?: 'rows' | (string & {})
}

export interface Section {
  screen: 'gstr1_b2b_sez_de' | 'gstr1_b2cs' | 'gstr1_cdnr' | 'gstr1_hsn' | 'gstr1_hsn_b2c' | 'gstr1_docs'
  operation: 'getGSTR1B2B' | 'getGSTR1B2CS' | 'getGSTR1CDNR' | 'getGSTR1HSN' | 'getGSTR1HSNB2C' | 'getGSTR1Docs'
  /** The label of the section's tab. */
  tab: string
  /** The titles: on the page, in copies (`bar`), and in the combined workbook. */
  title: string
  bar: string
  combinedBar?: string
  sheet: string
  file: string
  onPaper: string
  columns: SectionColumn[]
  /** The field with the document's id, where a document can have several rows. */
  document?: string
  /** The words for one row and for several. */
  rows: [one: string, more: string]
  /** The word for what the last line counts. On paper a shorter one, or none if empty. */
  counted?: { word: string; onPaper?: string }
  sums: SectionSum[]
  /** The section's own sheet has the sums above the list, but hidden. */
  sumsHidden?: true
  /** Where the combined workbook has these sums: from the left instead of over their columns, or nowhere. */
  combinedSums?: 'left' | 'none'
  /** Headings of figures are aligned to the right, like the figures. */
  headsAligned?: true
  /** In pixels: the width of the section's own sheet, and the size of text on paper. */
  width: number
  textSize: number
}

type Widths = SectionColumn['widths']
const text = (name: string, head: string, widths: Widths, more: Partial<SectionColumn> = {}): SectionColumn => ({ name, head, kind: 'text', widths, ...more })
const mark = (name: string, head: string, widths: Widths, empty?: string, short?: string): SectionColumn => ({ name, head, kind: 'mark', widths, empty, short })
const amount = (name: string, head: string, widths: Widths, more: Partial<SectionColumn> = {}): SectionColumn => ({
  name,
  head,
  kind: 'amount',
  widths,
  sum: 'rows',
  ...more,
})
const place = (widths: Widths) => text('pos', 'Place Of Supply', widths)
const percent = (widths: Widths) => mark('applicablePercent', 'Applicable % of Tax Rate', widths, undefined, 'Appl. %')
const rate = (widths: Widths): SectionColumn => ({ name: 'rate', head: 'Rate', kind: 'rate', widths })
const cess = (widths: Widths) => amount('cess', 'Cess Amount', widths, { short: 'Cess' })
const recipient = [
  text('gstin', 'GSTIN/UIN of Recipient', [160, 110], { short: 'GSTIN' }),
  text('receiverName', 'Receiver Name', [180, 150], { short: 'Receiver' }),
]
const once = (name: string, head: string): SectionColumn => amount(name, head, [130, 95], { sum: 'documents' })

const taxes = [
  { label: 'Total Taxable Value', over: 'taxableValue' },
  { label: 'Total Cess', over: 'cess' },
]

const hsn = {
  bar: 'HSN wise summary of goods/services supplied',
  onPaper: 'GSTR1 - HSN Summary',
  columns: [
    text('hsn', 'HSN', [110, 80]),
    text('description', 'Description', [260, 180], { wraps: true }),
    text('uqc', 'UQC', [90, 60]),
    { name: 'totalQty', head: 'Total Quantity', kind: 'quantity', widths: [120, 90] },
    amount('totalValue', 'Total Value', [140, 100]),
    rate([80, 55]),
    amount('taxableValue', 'Taxable Value', [150, 100]),
    amount('igst', 'Integrated Tax Amount', [150, 105], { short: 'Integrated Tax', onPaper: 'Integrated Tax' }),
    amount('cgst', 'Central Tax Amount', [140, 100], { short: 'Central Tax', onPaper: 'Central Tax' }),
    amount('sgst', 'State/UT Tax Amount', [140, 105], { short: 'State/UT Tax', onPaper: 'State/UT Tax' }),
    amount('cess', 'Cess Amount', [110, 90], { short: 'Cess', onPaper: 'Cess' }),
  ],
  rows: ['HSN line', 'HSN lines'],
  counted: { word: 'HSN', onPaper: '' },
  sums: [
    { label: 'No. of HSN', over: 'hsn', counts: 'rows' },
    { label: 'Total Value', over: 'totalValue' },
    { label: 'Total Taxable Value', over: 'taxableValue' },
    { label: 'Total Integrated Tax', over: 'igst' },
    { label: 'Total Central Tax', over: 'cgst' },
    { label: 'Total State/UT Tax', over: 'sgst' },
    { label: 'Total Cess', over: 'cess' },
  ],
  headsAligned: true,
  width: 1750,
  textSize: 9,
} satisfies Partial<Section>

/** The sections, in the order of the combined workbook. */
export const sections: Section[] = [
  {
    screen: 'gstr1_b2b_sez_de',
    operation: 'getGSTR1B2B',
    tab: 'B2B',
    title: 'GSTR1 - B2B, SEZ, DE Invoices (4A, 4B, 6B, 6C)',
    bar: 'B2B, SEZ, DE Invoices (4A, 4B, 6B, 6C)',
    sheet: 'b2b,sez,de',
    file: 'GSTR1_B2B_SEZ_DE',
    onPaper: 'GSTR1 - B2B, SEZ, DE',
    columns: [
      ...recipient,
      text('invNum', 'Invoice Number', [150, 110], { short: 'Invoice No' }),
      { name: 'invDate', head: 'Invoice date', short: 'Date', kind: 'date', widths: [120, 90] },
      once('invValue', 'Invoice Value'),
      place([150, 110]),
      mark('reverseCharge', 'Reverse Charge', [110, 85], 'N', 'RC'),
      percent([150, 100]),
      text('invoiceType', 'Invoice Type', [200, 110], { short: 'Type' }),
      text('ecommerceGstin', 'E-Commerce GSTIN', [160, 120], { short: 'E-Com. GSTIN' }),
      rate([90, 60]),
      amount('taxableValue', 'Taxable Value', [140, 100]),
      cess([120, 90]),
    ],
    document: 'invId',
    rows: ['record', 'records'],
    counted: { word: 'invoices', onPaper: 'inv.' },
    sums: [],
    width: 1900,
    textSize: 8.5,
  },
  {
    screen: 'gstr1_b2cs',
    operation: 'getGSTR1B2CS',
    tab: 'B2C small',
    title: 'GSTR1 - B2CS (7) - Supplies made to consumers & unregistered persons',
    bar: 'B2CS (7) - Supplies made to consumers & unregistered persons',
    sheet: 'b2cs',
    file: 'GSTR1_B2CS',
    onPaper: 'GSTR1 - B2CS',
    columns: [
      text('type', 'Type', [90, 70], { empty: 'OE' }),
      place([220, 160]),
      percent([150, 130]),
      rate([90, 60]),
      amount('taxableValue', 'Taxable Value', [160, 110]),
      cess([140, 100]),
      text('ecommerceGstin', 'E-Commerce GSTIN', [220, 160]),
    ],
    rows: ['row', 'rows'],
    sums: taxes,
    sumsHidden: true,
    combinedSums: 'none',
    headsAligned: true,
    width: 1200,
    textSize: 11,
  },
  {
    ...hsn,
    screen: 'gstr1_hsn',
    operation: 'getGSTR1HSN',
    tab: 'HSN, B2B',
    title: 'GSTR1 - HSN wise summary of goods/services supplied',
    combinedBar: `${hsn.bar} (B2B)`,
    sheet: 'hsn(b2b)',
    file: 'GSTR1_HSN_Summary',
  },
  {
    ...hsn,
    screen: 'gstr1_hsn_b2c',
    operation: 'getGSTR1HSNB2C',
    tab: 'HSN, B2C',
    title: 'GSTR1 - HSN wise summary of goods/services supplied to B2C consumers',
    combinedBar: `${hsn.bar} (B2C)`,
    sheet: 'hsn(b2c)',
    file: 'GSTR1_HSN_Summary_B2C',
  },
  {
    screen: 'gstr1_docs',
    operation: 'getGSTR1Docs',
    tab: 'Documents',
    title: 'GSTR1 - Summary of documents issued during the tax period',
    bar: 'Summary of documents issued during the tax period (13)',
    combinedBar: 'Documents Issued (13)',
    sheet: 'docs',
    file: 'GSTR1_Documents_Issued',
    onPaper: 'GSTR1 - Documents Issued',
    columns: [
      text('natureOfDocument', 'Nature of Document', [260, 220]),
      text('srNoFrom', 'Sr. No From', [180, 150]),
      text('srNoTo', 'Sr. No To', [180, 150]),
      { name: 'totalNumber', head: 'Total Number', kind: 'count', widths: [180, 120], sum: 'rows' },
      { name: 'cancelled', head: 'Cancelled', kind: 'count', widths: [180, 110], sum: 'rows' },
    ],
    rows: ['series', 'series'],
    sums: [
      { label: 'Total Number', over: 'totalNumber' },
      { label: 'Total Cancelled', over: 'cancelled' },
    ],
    combinedSums: 'left',
    headsAligned: true,
    width: 1100,
    textSize: 11,
  },
  {
    screen: 'gstr1_cdnr',
    operation: 'getGSTR1CDNR',
    tab: 'Notes',
    title: 'GSTR1 - Credit/Debit Notes issued to registered taxpayers (9B)',
    bar: 'Summary For CDNR (9B) - Credit/Debit Notes (Registered)',
    sheet: 'cdnr',
    file: 'GSTR1_CDNR',
    onPaper: 'GSTR1 - CDNR',
    columns: [
      ...recipient,
      text('noteNumber', 'Note Number', [150, 100], { short: 'Note No' }),
      { name: 'noteDate', head: 'Note Date', short: 'Date', onPaper: 'Note date', kind: 'date', widths: [120, 85] },
      mark('noteType', 'Note Type', [90, 65], 'C', 'Type'),
      place([150, 110]),
      mark('reverseCharge', 'Reverse Charge', [110, 80], 'N', 'RC'),
      text('noteSupplyType', 'Note Supply Type', [140, 105], { short: 'Supply' }),
      once('noteValue', 'Note Value'),
      percent([150, 110]),
      rate([90, 55]),
      amount('taxableValue', 'Taxable Value', [140, 100]),
      cess([120, 90]),
    ],
    document: 'noteId',
    rows: ['record', 'records'],
    counted: { word: 'notes' },
    sums: [
      { label: 'No. of Recipients', over: 'gstin', counts: 'gstin' },
      { label: 'No. of Notes', over: 'noteType', counts: 'noteId' },
      { label: 'Total Note Value', over: 'noteValue' },
      ...taxes,
    ],
    width: 2000,
    textSize: 8.5,
  },
]

/** Returns the section of GSTR-1 that a screen shows. */
export const sectionOf = (screen: string) => sections.find(section => section.screen === screen)!

// ---- cells

/** True for a column of numbers, which are aligned to the right. */
export const isFigure = ({ kind }: SectionColumn) => ['rate', 'count', 'quantity', 'amount'].includes(kind)
/** The number in a cell; 0 for a blank one, and for what is no number: one such cell would spoil the sum, and the workbook. */
export function figureOf(row: SectionRow, name: string) {
  const figure = Number(row[name])
  return Number.isFinite(figure) ? figure : 0
}

/** "24-May-2017"; what is no date stays as it is. */
const toolDate = (day: string) => (isDay(day) ? `${day.slice(8)}-${months[Number(day.slice(5, 7)) - 1]}-${day.slice(0, 4)}` : day)

/** Returns the text of a cell for a printed or saved copy. `isCopy` is false for the page, where a missing amount is "0.00" instead of blank. */
export function cellText({ name, kind, empty = '', sum }: SectionColumn, row: SectionRow, isCopy = true) {
  const text = String(row[name] ?? '')
  if (kind === 'date') return toolDate(text)
  if (kind === 'count') return String(figureOf(row, name))
  if (kind === 'amount' || kind === 'quantity') return text === '' && (isCopy || sum === 'documents') ? '' : money(figureOf(row, name))
  return text || empty
}

// ---- sums

export interface Totals {
  /** The sums by column. */
  sums: Record<string, number>
  /** How many documents there are, or rows in a section without documents. */
  count: number
  /**
   * The figures above the list, each over the column `over`. `isCount`: a whole number, no amount. `isTally`: it counts rows or different values, and is no sum
   * of the column.
   */
  above: { label: string; over: string; value: number; isCount: boolean; isTally: boolean }[]
}

const distinct = (rows: readonly SectionRow[], field: string) => new Set(rows.map(row => row[field])).size

/** Returns a section's totals: the `sums` of its columns, the `count` of its documents, and the figures that are shown `above` the list. */
export function sectionTotals({ columns, document, sums }: Section, rows: readonly SectionRow[]): Totals {
  const first = new Map(rows.toReversed().map(row => [row[document ?? ''], row]))
  const firsts = rows.filter(row => first.get(row[document ?? '']) === row)
  const summed = columns.flatMap(({ name, sum }) =>
    sum ? [[name, (sum === 'documents' ? firsts : rows).reduce((all, row) => all + figureOf(row, name), 0)] as const] : [],
  )
  const all = Object.fromEntries(summed)
  return {
    sums: all,
    count: document ? firsts.length : rows.length,
    above: sums.map(({ label, over, counts }) => ({
      label,
      over,
      isTally: counts !== undefined,
      isCount: counts !== undefined || columns.some(({ name, kind }) => name === over && kind === 'count'),
      value: counts === 'rows' ? rows.length : counts ? distinct(rows, counts) : all[over]!,
    })),
  }
}
/** Returns a count as it is, and an amount with commas and two decimals. */
export const sumText = (value: number, isCount: boolean) => (isCount ? String(value) : money(value))

/** Returns a label with a count: "GRAND TOTAL (3 invoices)". Without a `word` for what is counted, the label alone. */
export const countedText = (says: string, count: number, word?: string) => (word ? `${says} (${count} ${word})` : says)

/** Returns the number of rows with the section's word for them: "3 records". Empty for 0. */
export const rowCount = ({ rows: [one, more] }: Section, count: number) => (count === 0 ? '' : `${count} ${count === 1 ? one : more}`)

export interface SpannedCell {
  /** The column, if the cell has a content. */
  name?: string
  span: number
}
/**
 * Returns the cells of a table row in which only some columns have content. `has` returns true for the name of such a column. Empty columns beside each other
 * become one cell; `span` is their number.
 */
export function spannedCells(columns: readonly SectionColumn[], has: (name: string) => boolean): SpannedCell[] {
  const line: SpannedCell[] = []
  for (const { name } of columns) {
    const last = line.at(-1)
    if (has(name)) line.push({ name, span: 1 })
    else if (last && !last.name) last.span++
    else line.push({ span: 1 })
  }
  return line
}
