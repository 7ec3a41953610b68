// Describes the kinds of openings that the plain import takes, and reads their amounts from boxes and workbooks.
import { comparableCell, recordsIn, type Sheet, type SheetCell, type SheetLine } from '../../toolkit/rules/sheet-import.ts'
import type { ImportedRecord, OpeningImportRow } from '../operations.ts'

interface Kind {
  says: string
  /** The heading above the names. */
  head: string
  name: keyof ImportedRecord
  /** Whether a row takes one amount, or a debit and a credit. */
  boxes: 'amount' | 'sides'
  /** The errors for rows of a workbook. Without them, the kind has no workbook. */
  sheet?: { nameless: string; unknown: string }
}
const parties = { name: 'cus_name', boxes: 'sides', sheet: { nameless: 'Enter customer/supplier name', unknown: 'Customer/Supplier not available' } } as const
const items = { name: 'item_name', boxes: 'amount' } as const

export const importKinds = {
  debtors: { says: 'Debtors', head: 'Customer Name', ...parties },
  creditors: { says: 'Creditors', head: 'Supplier Name', ...parties },
  expense: {
    says: 'Expenses',
    head: 'Expense Name',
    name: 'p_name',
    boxes: 'sides',
    sheet: { nameless: 'Enter expense name', unknown: 'Expense not available' },
  },
  liabilities: {
    says: 'Liabilities',
    head: 'Liability Name',
    name: 'display_name',
    boxes: 'sides',
    sheet: { nameless: 'Enter liability name', unknown: 'Liability not available' },
  },
  fixed_assets: { says: 'Fixed Assets', head: 'Asset Block', ...items },
  current_assets: { says: 'Current Assets', head: 'Current Asset', ...items },
  employee_salary: { says: 'Employee Salaries', head: 'Employee Name', name: 'emp_name', boxes: 'sides' },
  loans_imp: { says: 'Loans', head: 'Loan', ...items },
} satisfies Record<string, Kind>
export type ImportKind = keyof typeof importKinds
export const kindsOfImport: Record<ImportKind, Kind> = importKinds
/** Returns the kind of openings that an address asks for; undefined when there is no such kind. */
export const importKindIn = (asked: string | null) => (asked && Object.hasOwn(importKinds, asked) ? (asked as ImportKind) : undefined)

/** Returns the number in a cell; NaN when the cell has words or commas. */
const numberIn = (cell: SheetCell | undefined) => (typeof cell === 'number' ? cell : Number((cell ?? '').trim() || 0))

/** Returns the opening that was typed for a party or ledger, to be sent. Undefined when no amount is above 0. */
export function rowToImport(record: ImportedRecord, texts: Partial<Record<'debit' | 'credit' | 'amount', string>>): OpeningImportRow | undefined {
  const [debit, credit, amount] = [texts.debit, texts.credit, texts.amount].map(text => numberIn(text) || 0) as [number, number, number]
  if (![debit, credit, amount].some(figure => figure > 0)) return
  return { cus_id: record.id, debit, credit, amount, ledger_type: record.ledger_type ?? 0, is_bank: record.is_bank ?? 0 }
}

/** True for liabilities that are owed for expenses: they are saved by a request of their own. */
const owed = ({ ledger_type }: OpeningImportRow) => [6, 28].includes(ledger_type)
/** Divides the openings of liabilities: `owed` has those for expenses, which are saved by a request of their own, and `others` the rest. */
export const liabilityParts = (rows: readonly OpeningImportRow[]) => ({ owed: rows.filter(owed), others: rows.filter(row => !owed(row)) })

/* ---- workbooks ---- */

const sheet: Sheet<'name' | 'debit' | 'credit'> = {
  name: 'Opening Balances',
  notes: [],
  fields: { name: { head: 'Name', width: 40 }, debit: { head: 'Debit', width: 16 }, credit: { head: 'Credit', width: 16 } },
  isHead: found => found.has('name') && found.has('debit') && found.has('credit'),
}

export interface ImportLine extends SheetLine {
  /** Its place among the filled rows below the headings, from 1, and not its row in the sheet. */
  row: number
  name: string
  debit: SheetCell
  credit: SheetCell
  item?: OpeningImportRow
}

/**
 * Reads the opening balances in a workbook. Undefined when the headings are missing. `faults`: what is wrong with a row, in words for the user. `item`: the
 * opening to send, if nothing is wrong. `records`: the saved parties or ledgers. A row must name one of them.
 */
export function importLines(kind: ImportKind, cells: readonly SheetCell[][], records: readonly ImportedRecord[]): ImportLine[] | undefined {
  const { name: field, sheet: says } = kindsOfImport[kind]
  const nameOf = (record: ImportedRecord) => String(record[field] ?? '').toLowerCase()
  const byName = new Map(records.map(record => [nameOf(record), record]))
  const shared = new Set(records.filter(record => byName.get(nameOf(record)) !== record).map(nameOf))
  return recordsIn(sheet, cells)
    ?.filter(({ cells }) => [cells.name, cells.debit, cells.credit].some(cell => comparableCell(cell) !== ''))
    .map(({ cells }, place) => {
      const name = String(cells.name).trim()
      const [debit, credit] = [numberIn(cells.debit), numberIn(cells.credit)]
      const record = byName.get(name.toLowerCase())
      const faults = [
        !name && says!.nameless,
        debit <= 0 && credit <= 0 && 'Enter debit or credit',
        !(debit >= 0) && 'Invalid debit',
        !(credit >= 0) && 'Invalid credit',
        !record && says!.unknown,
        shared.has(name.toLowerCase()) && 'More than one has this name — enter it in the list instead',
      ].filter(fault => typeof fault === 'string')
      const item = faults.length === 0 &&
        record && {
          cus_id: record.id,
          exp_name: kind === 'expense' ? name : '',
          debit,
          credit,
          ledger_type: kind === 'liabilities' ? (record.ledger_type ?? 0) : 0,
        }
      return { row: place + 1, name, debit: cells.debit, credit: cells.credit, faults, ...(item && { item }) }
    })
}
