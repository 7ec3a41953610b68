// Publishes `BankRecon`, with which other makers' add-ons read the bank's statement, its matches and the books' entries. Nivra's own code imports the modules.
import { ask } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { escaped } from '../../toolkit/rules/html.ts'
import { money, sumOf } from '../../toolkit/rules/inr.ts'
import { listIn } from '../../toolkit/rules/operations.ts'
import type { SheetCell } from '../../toolkit/rules/sheet-import.ts'
import { type BankRow, type Bucket, entriesFrom, entriesOf, type Kind, kinds, type Lists } from '../rules/entries.ts'
import { matchId } from '../rules/matching.ts'
import { dmy } from '../rules/report-tables.ts'
import { dateIn, statementIn } from '../rules/statement.ts'
import { type Allocation, EPS, emptyStore, referenceToSave, type StatementLine, type Store, stateOf, withStatement } from '../rules/store.ts'

type Cell = SheetCell | Date | null | undefined
const cellOf = (cell: Cell): SheetCell => (cell instanceof Date ? today(cell) : (cell ?? ''))
const matched = ({ allocations }: Store, isOwn: (allocation: Allocation) => boolean) =>
  sumOf(allocations.filter(isOwn).map(({ amount }) => Number(amount) || 0))

/** Returns the lines in a workbook's rows, which are records by heading. */
function parseStatementRows(given: Record<string, Cell>[] | null, stmtId: string): StatementLine[] {
  const rows = listIn<Record<string, Cell>>(given)
  const heads = [...new Set(rows.flatMap(Object.keys))]
  // The headings of a sheet are found by one like "Date", which these rows may lack. Each row is read by itself: none continues the one above, as in a sheet.
  const lines = rows.flatMap(row => statementIn([[...heads, 'Date'], heads.map(head => cellOf(row[head]))], stmtId).lines)
  return withStatement(emptyStore(), lines, '', new Date()).store.lines
}

/** Adds the lines whose ids the store lacks. */
function mergeLines(store: Store, lines: StatementLine[], fileName?: string | null) {
  const known = new Set(store.lines.map(({ id }) => id))
  const before = known.size
  for (const line of lines) {
    if (!known.has(line.id)) store.lines.push(line)
    known.add(line.id)
  }
  const added = known.size - before
  if (added > 0) store.statements.push({ id: lines[0]!.stmtId, fileName: fileName ?? '', uploadedAt: new Date().toISOString(), lineCount: added })
  return { added, skipped: lines.length - added }
}

/** Divides the rows of sales and advances, of which add-ons may give only one list: `grouped` has a row for each payment that covers several. */
function groupReconRows(givenSales: BankRow[], givenAdvances: BankRow[]) {
  const [sales, advances] = [listIn<BankRow>(givenSales), listIn<BankRow>(givenAdvances)]
  const isAlone = ({ group_id = 0 }: BankRow) => !(Number(group_id) > 0)
  const none = Object.fromEntries(Object.keys(kinds).map(kind => [kind, []])) as unknown as Lists
  const payments = entriesOf({ ...none, sales: sales.filter(row => !isAlone(row)), advance: advances.filter(row => !isAlone(row)) })
  return {
    grouped: payments.map(({ id, amount, ref, bucket, date, label, parts }) => ({
      id,
      in_bank: amount,
      bank_ref_no: ref,
      match_stat: Number(bucket === 'matched'),
      txn_date: date,
      label,
      parts,
    })),
    ungroupedSales: sales.filter(isAlone),
    ungroupedAdv: advances.filter(isAlone),
  }
}

/**
 * Returns the books' entries of a period, by what the server says of them. Without a date, that side is open. A list that can't be read counts as empty: the
 * other kinds are there all the same.
 */
async function fetchSystemEntries(fromDate: string | null = null, toDate: string | null = null) {
  const entries = await entriesFrom(endpoint => ask(endpoint, { fromDate, toDate }))
  const of = (bucket: Bucket) => entries.filter(entry => entry.bucket === bucket)
  return { matched: of('matched'), unmatched: of('unmatched'), partial: of('partial') }
}

publish({
  BankRecon: {
    EPS,
    /** Rounds as add-ons expect it: 0.015 is 0.02. */
    r2: (value: unknown) => Math.round((Number(value) || 0) * 100) / 100,
    emptyStore,
    async loadStore(): Promise<Store> {
      const { isLost: _isLost, ...store } = (await ask('readReconStore')) ?? { ...emptyStore(), isLost: false }
      return store
    },
    async saveStore(store: Store) {
      store.updatedAt = new Date().toISOString()
      return (await ask('writeReconStore', store)).success
    },
    parseStatementRows,
    parseDate: (cell: Cell) => dateIn(cellOf(cell)),
    mergeLines,
    lineAllocated: (store: Store, id: string) => matched(store, ({ lineId }) => lineId === id),
    keyAllocated: (store: Store, key: string) => matched(store, allocation => allocation.key === key),
    stateOf,
    refsForKey: (store: Store, key: string, own?: string) => referenceToSave(store, key, own ?? ''),
    uid: () => matchId(new Date()),
    money,
    dmy: (date?: string | null) => dmy(date ?? ''),
    esc: escaped,
    dirOf(kind: string, row?: (BankRow & { parts?: unknown[] }) | null) {
      if ((row?.parts?.length ?? 0) > 1) return 'CR'
      return kind in kinds ? kinds[kind as Kind].dir(row ?? { id: 0 }) : 'DR' // only an advance needs its row
    },
    keyOf: (kind: string, id: number | string) => `${kind}|${id}`,
    groupReconRows,
    fetchSystemEntries,
  },
})
