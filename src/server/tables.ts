// The tables of a server. With its columns each says which records its rows keep from being deleted, and whether people enter the rows.
import type { Database } from '../books/database.ts'
import { trades } from '../books/documents.ts'
import { heads } from '../books/heads.ts'
import { paperTables } from '../books/papers.ts'

/** The master's table, by the columns that name one of its records. */
const masters = {
  cus_id: 'cus_mas',
  prod_id: 'prod_mas',
  tax_id: 'tax_mas',
  org_bank_id: 'org_bank',
  from_bank: 'org_bank',
  to_bank: 'org_bank',
  bank: 'org_bank',
  party: 'cus_mas',
  godown_id: 'godown_mas',
  created_godown_id: 'godown_mas',
  from_stk: 'godown_mas',
  to_stk: 'godown_mas',
  user_type: 'user_type_mas',
} as const
type Naming = keyof typeof masters

export type Kind = 'whole' | 'money' | 'text'

export interface Table {
  /** What each column holds; without a value it is 0 or empty. Beside them each table has `id` and `del_flag`. */
  columns: Record<string, Kind>
  /** What to call the rows ("It is used in sales"), by the columns whose records can't be deleted while a row names them. */
  keeps: Partial<Record<Naming, string>>
  /** People enter the rows, which go when all data is deleted. */
  entered: boolean
}

/**
 * Returns a table with these columns. `whole`, `money` and `text`: the names of columns with whole numbers, amounts and texts, with blanks between them.
 * `keeps`: columns that hold the id of a master's record, which can't be deleted meanwhile. The value completes the message "It is used in …": `{ cus_id:
 * 'sales' }`. Don't repeat these columns in `whole`. `entered`: people enter the rows, so deleting all data deletes them, too.
 */
export function columns({
  whole = '',
  money = '',
  text = '',
  keeps = {},
  entered = false,
}: Partial<Omit<Table, 'columns'>> & { whole?: string; money?: string; text?: string }): Table {
  const kinds = { whole: `${Object.keys(keeps).join(' ')} ${whole}`, money, text }
  const all = Object.entries(kinds).flatMap(([kind, names]) => names.split(/\s+/).flatMap(name => (name ? [[name, kind]] : [])))
  return { columns: Object.fromEntries(all), keeps, entered }
}

const known: Record<string, Table> = {}
/** Adds tables to those that the server knows. A known table gets the further columns. */
export function addTables(tables: Record<string, Table>) {
  for (const [name, { columns, keeps, entered }] of Object.entries(tables)) {
    const other = known[name]
    known[name] = { columns: { ...other?.columns, ...columns }, keeps: { ...other?.keeps, ...keeps }, entered: entered || other?.entered === true }
  }
}
export const columnsOf = (table: string) => Object.keys(known[table]?.columns ?? {})
/** Returns the names of all tables whose rows people enter, which go when all data is deleted. */
export const enteredTables = () => Object.keys(known).filter(name => known[name]!.entered)

/**
 * Returns all columns that hold ids of a master's records, each with its `table`. `rows`: what messages call that table's rows, such as "sales". `master`: the
 * master's table, such as 'cus_mas'.
 */
export const columnsReferringTo = (master: string) =>
  Object.entries(known).flatMap(([table, { keeps }]) =>
    Object.entries(keeps).flatMap(([column, rows]) => (masters[column as Naming] === master ? { table, column, rows } : [])),
  )

/** What openings call the masters whose ledgers they open. */
const opened: Record<string, string> = { per_mas: 'head', org_bank: 'bank', block_mas: 'block', owner_fund_mas: 'fund' }

/** True when the company has at least one record with a party, such as a bill, an order or a voucher. */
export async function hasDocuments(db: Database) {
  for (const { table } of columnsReferringTo('cus_mas')) if ((await db.query(`SELECT id FROM ${table} WHERE del_flag = 0 LIMIT 1`)).length > 0) return true
  return false
}

/**
 * The SQL condition that leaves out rows whose ids are those of another master: lines of fixed assets, which name no product, and advances to employees and for
 * expenses, which name no party. It also leaves out the lines of deleted journals.
 */
function ofMaster(table: string) {
  if (table === 'jv_det') return 'AND jv_id IN (SELECT id FROM jv_mas WHERE del_flag = 0)'
  if (table === 'adv_pay') return `AND adv_stat = 0 AND per_sub_id <> ${heads.employeeAdvance}`
  const of = [...Object.values(trades), ...Object.values(paperTables)].find(({ lines, type }) => type && lines === table)
  return of ? `AND bill_mas_id NOT IN (SELECT id FROM ${of.bill} WHERE ${of.type} = 1)` : ''
}

/** Returns what uses a record, in words for a message, such as "its opening balance". Null when nothing uses the record. `master`: the record's table. */
export async function useOf(db: Database, master: string, id: number) {
  const ledger = opened[master]
  if (ledger && (await db.find('opening_mas', { ledger, ledger_id: id, del_flag: 0 })).length > 0) return 'its opening balance'
  for (const { table, column, rows } of columnsReferringTo(master))
    if ((await db.query(`SELECT id FROM ${table} WHERE ${column} = ? AND del_flag = 0 ${ofMaster(table)} LIMIT 1`, id)).length > 0) return rows
  return null
}
