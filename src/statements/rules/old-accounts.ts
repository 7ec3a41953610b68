// Both statements in their oldest form: "To" and "By" before the names, the left side beside the right one, amounts without grouping.
import type { NetResult } from '../../frame/rules/net-result.ts'
import type { StatementRow } from '../../ledgers/operations.ts'
import { amountOf } from '../../ledgers/rules/ledger-kinds.ts'
import { quotedText } from '../../print/rules/report-document.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { roundMoney, roundToRupee, sumOf } from '../../toolkit/rules/inr.ts'
import type { Earnings } from './two-sided.ts'

export interface OldRow {
  /** Four cells, or a single one across the whole table. */
  cells: [string] | [left: string, debit: string, right: string, credit: string]
  look?: 'strong' | 'profit' | 'loss'
}
type Side = [name: string, amount: number]

const noData: OldRow[] = [{ cells: ['No data'] }]
const [TRADING, RESULT] = [2, 3]
const figure = (amount: number) => roundMoney(amount).toFixed(2)
const unlessNone = (amount: number) => (roundMoney(amount) === 0 ? '' : figure(amount))
const nameOf = ({ p_name = '' }: StatementRow) => p_name.replace(/\s+/g, ' ').trim()
const onSide = (rows: readonly StatementRow[], side: number) => rows.filter(({ stat }) => stat === side)
const pairs = <Item>(left: readonly Item[], right: readonly Item[]) =>
  Array.from({ length: Math.max(left.length, right.length) }, (_, place) => [left[place], right[place]] as const)

const groupedBy = (rows: readonly StatementRow[], key: 'main_title' | 'sub_head'): StatementRow[][] => [...groupsOf(rows, row => row[key] ?? '').values()]
const heads = (rows: readonly StatementRow[], otherwise: string): OldRow => {
  const head = (side: number) => onSide(rows, side)[0]?.main_head || otherwise
  return { cells: [head(0), 'Amount', head(1), 'Amount'], look: 'strong' }
}

/**
 * Returns the rows of the trading and profit-and-loss account in its oldest form (`lines`), and the net result that closes it. The rows include stock, other
 * income, and the gain or loss on fixed assets that were sold.
 */
export function oldProfitAndLoss({ stockData, rows, otherIncome, blockPL }: Earnings): { lines: OldRow[]; net: NetResult } {
  const [opening, closing] = [stockData.opening, stockData.closing]
  const lines: OldRow[] = [{ cells: ['Debit', '', '', 'Credit'], look: 'strong' }]
  let net: NetResult = { profit: 0, loss: 0 }
  if (rows.length === 0 && opening === 0 && closing === 0) return { lines: noData, net }

  const groups = groupedBy(rows, 'main_title')
  const kindOf = (group: StatementRow[]) => Number(group[0]!.acc_mn_id)
  const has = (kind: number) => rows.some(({ acc_mn_id }) => acc_mn_id === kind)
  const empty = (acc_mn_id: number, main_title: string): StatementRow[] => [{ acc_mn_id, main_title, stat: 0 }]
  if (!has(TRADING) && (opening > 0 || closing > 0)) {
    const result = groups.findIndex(group => kindOf(group) === RESULT)
    groups.splice(result < 0 ? groups.length : result, 0, empty(TRADING, 'TRADING ACCOUNT'))
  }
  if (!has(RESULT)) groups.push(empty(RESULT, 'PROFIT & LOSS ACCOUNT'))

  /** The gross result: above 0 a profit, below 0 a loss. */
  let carried = 0
  for (const group of groups) {
    const kind = kindOf(group)
    const totals: [number, number] = [0, 0]
    const add = (left: Side | undefined, right: Side | undefined, look?: OldRow['look']) => {
      const cells = [left, right].flatMap((side, place) => {
        totals[place]! += side?.[1] ?? 0
        return side && roundMoney(side[1]) !== 0 ? [`${place === 0 ? 'To' : 'By'} ${side[0]}`, figure(side[1])] : ['', '']
      })
      lines.push({ cells: cells as [string, string, string, string], ...(look && { look }) })
    }
    const debit = (name: string, amount: number, look?: OldRow['look']) => amount > 0 && add([name, amount], undefined, look)
    const credit = (name: string, amount: number, look?: OldRow['look']) => amount > 0 && add(undefined, [name, amount], look)

    lines.push({ cells: [''] }, { cells: [group[0]!.main_title ?? ''], look: 'strong' }, heads(group, 'Particulars'))
    if (kind === RESULT) {
      debit('Gross Loss B/D', -carried, 'strong')
      credit('Gross Profit B/D', carried, 'strong')
    }
    if (kind === TRADING) debit('Opening Stock', opening)
    const sides = (row: StatementRow | undefined): Side | undefined => row && [nameOf(row), amountOf(row)]
    for (const [left, right] of pairs(onSide(group, 0), onSide(group, 1))) add(sides(left), sides(right))
    if (kind === TRADING) credit('Closing Stock', closing, 'profit')
    if (kind === RESULT) {
      for (const { income_name, total_amt } of otherIncome) credit(income_name, total_amt)
      for (const { block_name, total_profit, total_loss } of blockPL) {
        credit(`Profit on ${block_name}`, total_profit, 'profit')
        debit(`Loss on ${block_name}`, total_loss, 'loss')
      }
    }
    if (kind === TRADING || kind === RESULT) {
      const result = roundMoney(totals[1] - totals[0])
      const word = kind === TRADING ? 'Gross' : 'Net'
      add(result > 0 ? [`${word} Profit C/D`, result] : undefined, result < 0 ? [`${word} Loss C/D`, -result] : undefined, 'strong')
      if (kind === TRADING) carried = result
      else net = { profit: Math.max(result, 0), loss: Math.max(-result, 0) }
    }
    lines.push({ cells: ['Total', figure(totals[0]), 'Total', figure(totals[1])], look: 'strong' })
  }
  return { lines, net }
}

/**
 * Returns the rows of the balance sheet in its oldest form. `profit` and `loss`: the result of the year before. This year's result is left out, so the totals
 * of both sides may differ.
 */
export function oldBalanceSheet(rows: readonly StatementRow[], { profit, loss }: NetResult): OldRow[] {
  if (rows.length === 0) return noData
  const lines = pairs(groupedBy(onSide(rows, 0), 'sub_head'), groupedBy(onSide(rows, 1), 'sub_head')).flatMap(([left = [], right = []]) =>
    pairs(left, right).map((pair): OldRow => {
      const cells = pair.flatMap(row => (row ? [nameOf(row), unlessNone(amountOf(row))] : ['', '']))
      return { cells: cells as [string, string, string, string] }
    }),
  )
  const result = 'Profit & Loss Account'
  if (roundMoney(profit) > 0) lines.push({ cells: [result, figure(profit), '', ''], look: 'strong' })
  if (roundMoney(loss) > 0) lines.push({ cells: ['', '', result, figure(loss)], look: 'strong' })
  const total = (side: number, more: number) => roundToRupee(sumOf([...onSide(rows, side).map(amountOf), more])).toFixed(2)
  return [heads(rows, ''), ...lines, { cells: ['Total', total(0, profit), 'Total', total(1, loss)], look: 'strong' }]
}

/** Returns the balance sheet (`sheet`) and the trading and profit-and-loss account (`earned`) as one CSV file. */
export function oldAccountsCsv(sheet: readonly OldRow[], earned: readonly OldRow[]) {
  const line = (section: string, { cells: [left, debit = '', right, credit = ''] }: OldRow) =>
    [section, quotedText(left), debit, right === undefined ? '' : quotedText(right), credit].join(',')
  return [
    'Section,Particulars,Debit,Credit',
    'BALANCE SHEET,,,',
    ...sheet.filter(({ cells }) => cells.length === 4).map(row => line('BS', row)),
    '',
    'TRADING & PROFIT & LOSS,,,',
    ...earned.map(row => line('PL', row)),
    '',
  ].join('\n')
}
