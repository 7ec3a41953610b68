// Describes a list or a statement that is saved as a workbook or a PDF: one type for each layout. Amounts are plain numbers in rupees.
import type { Day } from '../../toolkit/rules/calendar.ts'
import type { Align, TableRow } from './table-row.ts'

interface Common {
  /** The report's name: its title, its worksheet, and its file unless `fileBase` says otherwise. */
  title?: string
  /** The company's name and address; `exportModel` fills them in. */
  company?: { name?: string; lines?: string[] }
  /** The line below the title. */
  period?: string
  /** The name of the file, without extension. */
  fileBase?: string
  /** The same, where spaces and signs stay: only what Windows forbids in names is replaced. */
  fileName?: string
}

/** Balance sheet, trading and profit-and-loss account, receipts and payments. */
export interface TwoSidedModel extends Common {
  type?: undefined
  /** The heading of each side's two columns of amounts: "as at", or the period. */
  colCaption?: string
  leftHeader?: string
  rightHeader?: string
  sections?: StatementSection[]
}
export interface StatementSection {
  left?: StatementLine[]
  right?: StatementLine[]
  leftTotal?: number
  rightTotal?: number
  /** The label of the sums; "Total" for the last section unless given. */
  totalLabel?: string | null
}
export interface StatementLine {
  /**
   * In this order: a heading, an account below it, an account that stands alone, a detail, what is carried over, the result as profit or loss, and by how much
   * the sides differ.
   */
  kind?: 'group' | 'item' | 'ledger' | 'sub' | 'special' | 'profit' | 'loss' | 'diff'
  text?: string
  /** The amount in the inner column, for details, or in the outer one, for what they come to. */
  inner?: number
  outer?: number
}

export interface TrialModel extends Common {
  type: 'trial'
  colCaption?: string
  groups?: TrialGroup[]
  totalDebit?: number
  totalCredit?: number
}
interface TrialLine {
  name?: string
  debit?: number
  credit?: number
}
export interface TrialGroup extends TrialLine {
  items?: (TrialLine & { subs?: string[] })[]
}

export interface TableModel extends Common {
  type: 'table'
  columns: TableColumn[]
  rows: TableRow[]
  orientation?: 'landscape' | 'portrait'
  /** Draws a line under every row, and shades the headings of groups. */
  grid?: boolean
  /** Only in the workbook: draws a line under every row. */
  rowLines?: boolean
  /** Only in the workbook: stores whole numbers as numbers. */
  digitsAsNumbers?: boolean
  /** Only in the workbook: it has the headings and the rows alone, without the company's head and the page's foot. */
  bare?: boolean
  /** Only in the workbook: a PNG as a data URL, shown once over the rows. */
  watermarkPng?: string
}
export interface TableColumn {
  label?: string
  align?: Align
  /** In characters. */
  width?: number
}
/** One ledger account, debit beside credit. */
export interface BookModel extends Common {
  type: 'book'
  left?: BookEntry[]
  right?: BookEntry[]
  leftTotal?: number
  rightTotal?: number
  leftHeader?: string
  rightHeader?: string
}
export interface BookEntry {
  date?: Day
  text?: string
  sub?: string
  amount?: number
  /** An opening or closing balance. */
  balance?: boolean
}

export type StatementModel = TwoSidedModel | TrialModel | TableModel | BookModel

type AmountName = 'inner' | 'outer' | 'leftTotal' | 'rightTotal' | 'debit' | 'credit' | 'totalDebit' | 'totalCredit' | 'amount'
/** A model as it arrives: add-ons may send anything for an amount. What is no number counts as 0. */
export type Sent<Model> = Model extends string
  ? Model
  : Model extends object
    ? { [Name in keyof Model]: Name extends AmountName ? unknown : Sent<Model[Name]> }
    : Model
