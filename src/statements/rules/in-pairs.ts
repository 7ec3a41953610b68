// The older form of the statements: a table whose lines have an entry of the left side and one of the right. The order is the server's.
import type { StatementRow } from '../../ledgers/operations.ts'
import { amountOf } from '../../ledgers/rules/ledger-kinds.ts'
import type { ReportDocument } from '../../print/rules/report-document.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { roundMoney, sumOf } from '../../toolkit/rules/inr.ts'

export interface PairLine {
  kind: 'title' | 'head' | 'carried' | 'plain' | 'total'
  /** Name and amount of the left side, then of the right one. A title has a single cell. */
  cells: string[]
}

const written = (amount: number) => roundMoney(amount).toFixed(2)
const cellsOf = (row?: StatementRow) => (row ? [row.p_name ?? '', amountOf(row) === 0 ? '' : written(amountOf(row))] : ['', ''])
const onSide = (rows: readonly StatementRow[], stat: 0 | 1) => rows.filter(row => row.stat === stat)
const total = (rows: readonly StatementRow[]) => sumOf(rows.map(amountOf))

const heads = (rows: readonly StatementRow[], otherwise: string): PairLine => {
  const head = (stat: 0 | 1) => onSide(rows, stat)[0]?.main_head || otherwise
  return { kind: 'head', cells: [head(0), 'Amount', head(1), 'Amount'] }
}
/** Returns the line with the totals of both sides. */
export const totals = (left: number, right: number): PairLine => ({ kind: 'total', cells: ['Total', written(left), 'Total', written(right)] })

function paired(left: readonly StatementRow[] = [], right: readonly StatementRow[] = []): PairLine[] {
  return Array.from({ length: Math.max(left.length, right.length) }, (_, place) => ({
    kind: 'plain',
    cells: [...cellsOf(left[place]), ...cellsOf(right[place])],
  }))
}

/**
 * Returns the lines of the older balance sheet. Each line has an entry of the left side and an entry of the right side. The first groups of both sides begin on
 * the same line, then the second groups, and so on.
 */
export function balanceInPairs(rows: readonly StatementRow[]): PairLine[] {
  if (rows.length === 0) return []
  const [left, right] = [onSide(rows, 0), onSide(rows, 1)]
  const groups = (side: StatementRow[]) => [...groupsOf(side, ({ sub_head }) => sub_head).values()]
  const [debits, credits] = [groups(left), groups(right)]
  const lines = Array.from({ length: Math.max(debits.length, credits.length) }, (_, place) => paired(debits[place], credits[place]))
  return [heads(rows, ''), ...lines.flat(), totals(total(left), total(right))]
}

const [BEFORE, TRADING, RESULT] = [1, 2, 3]

/** Returns the lines of the older trading and profit-and-loss account. Each line has an entry of the left side and an entry of the right side. */
export function tradingInPairs(rows: readonly StatementRow[]): PairLine[] {
  const before = rows.filter(({ acc_mn_id }) => acc_mn_id === BEFORE)
  /** The gross result: above 0 a profit, below 0 a loss. */
  let carried = 0
  return [...groupsOf(rows, ({ main_title }) => main_title ?? '')].flatMap(([title, own]) => {
    const account = own[0].acc_mn_id
    const [debits, credits] = [onSide(own, 0), onSide(own, 1)]
    let [left, right] = [total(debits), total(credits)]
    const onLeft = (text: string, amount: number): PairLine => {
      left = roundMoney(left + amount)
      return { kind: 'carried', cells: [text, written(amount), '', ''] }
    }
    const onRight = (text: string, amount: number): PairLine => {
      right = roundMoney(right + amount)
      return { kind: 'carried', cells: ['', '', text, written(amount)] }
    }
    const lines: PairLine[] = [{ kind: 'title', cells: [title] }, heads(own, 'Particulars')]
    if (account === TRADING) {
      const [profit, loss] = [total(onSide(before, 0)), total(onSide(before, 1))]
      if (profit > 0) lines.push(onRight('By Gross Profit B/D', profit))
      else if (loss > 0) lines.push(onLeft('To Gross Loss B/D', loss))
    }
    lines.push(...paired(debits, credits))
    if (account === RESULT && carried < 0) lines.push(onLeft('To Gross Loss B/D', -carried))
    if (account === RESULT && carried > 0) lines.push(onRight('By Gross Profit B/D', carried))
    if (account === TRADING || account === RESULT) {
      const result = roundMoney(right - left)
      const word = account === TRADING ? 'Gross' : 'Net'
      if (account === TRADING) carried = result
      if (result > 0) lines.push(onLeft(`To ${word} Profit C/D`, result))
      else if (result < 0) lines.push(onRight(`By ${word} Loss C/D`, -result))
      else lines.push({ kind: 'carried', cells: ['', '', '', ''] })
    }
    return [...lines, totals(left, right)]
  })
}

const rowKinds = { title: 'group', head: 'group', carried: 'balance', plain: 'normal', total: 'total' } as const

/** Returns an older statement as a document for files. `year`: the name of its financial year, as "2026-27". */
export function pairsDocument(title: string, year: string | undefined, lines: readonly PairLine[]): ReportDocument {
  const amount = { head: 'Amount', align: 'right' } as const
  return {
    title,
    below: year ? [year] : [],
    columns: [{ head: 'Particulars' }, amount, { head: 'Particulars' }, amount],
    rows: lines.map(({ kind, cells }) => ({
      kind: rowKinds[kind],
      cells:
        kind === 'title'
          ? [{ text: cells[0]!, span: 4, align: 'center' }]
          : cells.map((text, place) => (place % 2 === 1 && text && kind !== 'head' ? { text: Number(text), format: 'amount' } : text)),
    })),
  }
}
