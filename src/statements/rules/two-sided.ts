// Statements with two sides, for the page and for its files. Each line also says what a press on it opens.
import type { NetResult } from '../../frame/rules/net-result.ts'
import type { BankBalance, Period, StatementRow } from '../../ledgers/operations.ts'
import { amountOf, byCategory, type Category, isCashAtBank, type LedgerRef, type OwnRow } from '../../ledgers/rules/ledger-kinds.ts'
import { linesOf, type NamePart, partText, splitLine, splitName } from '../../ledgers/rules/names.ts'
import { briefDay, briefPeriod } from '../../ledgers/rules/sheets.ts'
import type { StatementLine, StatementSection, TwoSidedModel } from '../../print/rules/statement-model.ts'
import { exactSum, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import type { OtherIncomeRow } from '../operations.ts'
import type { Head } from './receipts.ts'

/** What a press on a line opens. */
export type Opens =
  | { ledger: StatementRow }
  | { category: Pick<Category, 'title' | 'rows'> }
  | { account: LedgerRef }
  /** A heading of receipts and payments. */
  | { head: Head }

export interface Line extends StatementLine {
  opens?: Opens
  /** A ledger's name as it was entered, for the screen: "By Pass Road Loan". In files, names don't begin with "To" or "By". */
  entered?: string
  /** A detail of 0, which files leave out. */
  onScreenOnly?: boolean
  /** A detail of the line above, with its amount apart from its text. */
  part?: NamePart
  /** One of the accounts below "Bank Balances". */
  isAccount?: true
  /** The name of the line that ends a group on the screen, with the group's sum. Without it the sum is beside the group's heading, as in files. */
  closes?: string
}
export interface Section extends StatementSection {
  /** What a press on the section's title opens. Only the screen has it. */
  category?: Pick<Category, 'title' | 'rows'>
  left: Line[]
  right: Line[]
  leftTotal: number
  rightTotal: number
}
export interface Statement extends TwoSidedModel {
  sections: Section[]
}

// ---- the balance sheet

/** Where taxes and advances to employees go when their balance is below 0: to the other side, at this place in the order. */
const turned: Record<number, { stat: 0 | 1; sort_id: number }> = Object.fromEntries([
  ...[19, 20, 21, 32, 37, 38, 39].map((id, place) => [id, { stat: 0, sort_id: 7 + (place + 1) / 10 }]),
  ...[22, 23, 24, 40].map((id, place) => [id, { stat: 1, sort_id: 10 + (place + 1) / 10 }]),
])

const isHead = ({ is_blk, is_block, is_otherincome, is_prepaid, is_ownerfund }: StatementRow) =>
  !is_blk && !is_block && !is_otherincome && !is_prepaid && !is_ownerfund

/**
 * Returns a row of the balance sheet on the side where it belongs. A tax or an advance to employees moves to the other side when its balance is below 0. Any
 * other row stays as it is.
 */
export function onProperSide(row: StatementRow): StatementRow {
  const other = isHead(row) && amountOf(row) < 0 ? turned[row.ord_id ?? 0] : undefined
  return other ? { ...row, ...other, categary_order: other.stat === 0 ? 3 : 6, per_amt: -amountOf(row) } : row
}

function ledgerLines(row: StatementRow, banks: readonly BankBalance[]): Line[] {
  const { text, parts } = splitName(row.p_name)
  const [entered, ...details] = linesOf(row.p_name)
  const accounts = isCashAtBank(row) ? banks : []
  return [
    { kind: 'item', text, entered, inner: amountOf(row), opens: { ledger: row } },
    ...parts.map((part, place): Line => {
      const onScreenOnly = part.amount !== undefined && roundMoney(part.amount) === 0
      return { kind: 'sub', text: partText(part), part: splitLine(details[place]!), onScreenOnly }
    }),
    ...accounts.map((bank): Line => {
      const part = { text: bank.org_bank_name, amount: bank.amount }
      return { kind: 'sub', text: partText(part), part, opens: { account: { id: bank.id, name: bank.org_bank_name, kind: 'orgbank' } } }
    }),
  ]
}

function categoryLines({ title, rows }: Category, banks: readonly BankBalance[]): Line[] {
  const ordered = [...rows].sort((one, other) => (one.sort_id ?? 0) - (other.sort_id ?? 0))
  return [
    { kind: 'group', text: title, outer: sumOf(rows.map(amountOf)), opens: { category: { title, rows: ordered } } },
    ...ordered.flatMap(row => ledgerLines(row, banks)),
  ]
}

/**
 * Returns the balance sheet, with the `banks` below "Cash at Bank". The year's `profit` or `loss` has a line of its own. If the two sides still differ, the
 * last line shows the difference.
 */
export function balanceSheet(given: readonly StatementRow[], banks: readonly BankBalance[], { profit, loss }: NetResult, period: Period): Statement {
  const rows = given.map(onProperSide)
  const side = (stat: number) => byCategory(rows.filter(row => row.stat === stat)).flatMap(category => categoryLines(category, banks))
  const [left, right] = [side(0), side(1)]
  const result = profit - loss
  if (roundMoney(result) !== 0) {
    const amount = roundMoney(Math.abs(result))
    ;(result > 0 ? left : right).push({ kind: 'group', text: 'Profit & Loss A/c', outer: amount }, { kind: 'item', text: 'Current Period', inner: amount })
  }
  // Some servers send parts of a paisa. Rounded group by group, equal sides could differ by a paisa: only the whole sides are compared.
  const whole = (stat: number, earned: number) => exactSum(rows.reduce((sum, row) => sum + (row.stat === stat ? amountOf(row) : 0), Math.max(earned, 0)))
  const [liabilities, assets] = [whole(0, result), whole(1, -result)]
  const difference = exactSum(assets - liabilities)
  if (Math.abs(difference) >= 0.01)
    (difference > 0 ? left : right).push({ kind: 'diff', text: 'Tally Difference – Correction Required', outer: roundMoney(Math.abs(difference)) })
  const total = roundMoney(Math.max(liabilities, assets))
  return {
    title: 'Balance Sheet',
    period: briefPeriod(period),
    colCaption: `as at ${briefDay(period.to)}`,
    leftHeader: 'Liabilities',
    rightHeader: 'Assets',
    fileBase: `Balance_Sheet_${briefDay(period.to)}`,
    sections: [{ left, right, leftTotal: total, rightTotal: total, totalLabel: 'Total' }],
  }
}

// ---- trading, profit and loss

/** What trading and profit-and-loss account are made of. */
export interface Earnings {
  stockData: { opening: number; closing: number }
  rows: readonly StatementRow[]
  otherIncome: readonly OtherIncomeRow[]
  blockPL: readonly { block_name: string; total_profit: number; total_loss: number }[]
}
const [TRADING, RESULT] = [2, 3]

const byLetters = new Intl.Collator('en', { sensitivity: 'base', numeric: true })
/** Returns the name by which a ledger is sorted: without its details, and without the marks that some servers put into names, such as "<b>". */
const sortedBy = ({ p_name }: StatementRow) => splitName(p_name?.replace(/<[^>]*>/g, '')).text

/** Returns the line of a ledger, with its details below: "Sales 847.46", then what was sold and what came back. */
function tradingLines(row: StatementRow): Line[] {
  const { text, amount, parts } = splitName(row.p_name)
  const details = parts.filter(({ amount = 0 }) => roundMoney(amount) !== 0)
  const detail = (text: string, inner: number): Line => ({ kind: 'sub', text, inner, part: { text, amount: inner } })
  return [
    { kind: 'ledger', text, outer: amountOf(row), opens: { ledger: row } },
    ...(details.length > 0 && amount !== undefined ? [detail(text, amount)] : []),
    ...details.map(({ text, amount = 0 }) => detail(`Less: ${text}`, -Math.abs(amount))),
  ]
}

const hasLines = ({ left, right }: Section) => left.length + right.length > 0
const inFile = ({ onScreenOnly }: Line) => !onScreenOnly
/** Returns the statement for its files, which leave out details of 0 and an account without lines. Undefined when there is no line at all. */
export function forFile(statement?: Statement): Statement | undefined {
  const sections = (statement?.sections ?? [])
    .filter(hasLines)
    .map(section => ({ ...section, left: section.left.filter(inFile), right: section.right.filter(inFile) }))
  return sections.length > 0 ? { ...statement, sections } : undefined
}

/**
 * Returns the trading and profit-and-loss account as one statement. Profit and loss has its section also without lines. `isEducation`: returns a school's
 * income and expenditure instead. Undefined when nothing was posted.
 */
export function profitAndLoss({ stockData, rows, otherIncome, blockPL }: Earnings, period: Period, isEducation = false): Statement | undefined {
  const { opening, closing } = stockData
  const ids = new Set([...rows.map(({ acc_mn_id }) => Number(acc_mn_id)), RESULT, ...(opening > 0 || closing > 0 ? [TRADING] : [])])
  const words = isEducation
    ? {
        title: 'Income & Expenditure A/c',
        part: 'Income & Expenses Statement',
        file: 'Income_Expenditure',
        profit: 'Excess of Income over Expenditure',
        loss: 'Excess of Expenditure over Income',
      }
    : { title: 'Trading and Profit & Loss A/c', part: 'Profit & Loss Account', file: 'Profit_and_Loss', profit: 'Nett Profit', loss: 'Nett Loss' }
  /** The gross result: above 0 a profit, below 0 a loss. */
  let carried = 0
  const sections = [...ids]
    .sort((one, other) => one - other)
    .flatMap((id): Section[] => {
      const own = rows.filter(row => row.acc_mn_id === id && amountOf(row) !== 0)
      const plain = (text: string, outer: number, kind: Line['kind'] = 'ledger'): Line[] => (outer > 0 ? [{ kind, text, outer }] : [])
      const listed = (name: string, outer: number, kind: LedgerRef['kind']) =>
        plain(name, outer).map((line): Line => ({ ...line, opens: { account: { id: 0, name, kind, isListed: true } } }))
      const debits = own.filter(({ stat }) => stat === 0)
      if (id === RESULT) debits.sort((one, other) => byLetters.compare(sortedBy(one), sortedBy(other)))
      const credits = own.filter(({ stat }) => stat === 1)
      const sold = blockPL.map(({ block_name, total_profit, total_loss }) => ({ block_name, net: roundMoney(total_profit - total_loss) }))
      const left = [
        ...(id === RESULT ? plain('Gross Loss b/f', -carried, 'special') : []),
        ...(id === TRADING ? listed('Opening Stock', opening, 'stock') : []),
        ...debits.flatMap(tradingLines),
        ...(id === RESULT ? sold.flatMap(({ block_name, net }) => plain(`Loss on ${block_name}`, -net)) : []),
      ]
      const right = [
        ...(id === RESULT ? plain('Gross Profit b/f', carried, 'special') : []),
        ...credits.flatMap(tradingLines),
        ...(id === TRADING ? listed('Closing Stock', closing, 'stock') : []),
        ...(id === RESULT
          ? [
              ...otherIncome.flatMap(({ income_name, total_amt }) => listed(income_name, total_amt, 'other')),
              ...sold.flatMap(({ block_name, net }) => plain(`Profit on ${block_name}`, net)),
            ]
          : []),
      ]
      const total = (lines: Line[]) => sumOf(lines.map(({ outer = 0 }) => outer))
      if (id === TRADING || id === RESULT) {
        const result = roundMoney(total(right) - total(left))
        if (id === TRADING) {
          carried = result
          left.push(...plain('Gross Profit c/o', result, 'special'))
          right.push(...plain('Gross Loss c/o', -result, 'special'))
        } else {
          left.push(...plain(words.profit, result, 'profit'))
          right.push(...plain(words.loss, -result, 'loss'))
        }
      }
      const title = id === RESULT ? words.part : own[0]?.main_title || 'Trading Account'
      // Stock and other income aren't among the server's rows, but have ledgers, too.
      const stock = (p_name: string, per_amt: number, stat: number): StatementRow[] =>
        id === TRADING && per_amt > 0 ? [{ p_name, per_amt, stat, is_stock: 1 }] : []
      const incomes = otherIncome
        .filter(({ total_amt }) => id === RESULT && total_amt > 0)
        .map(({ income_name, total_amt }): StatementRow => ({ p_name: income_name, per_amt: total_amt, stat: 1, is_otherincome: 1 }))
      const results = (word: string, sign: 1 | -1) =>
        sold.flatMap(({ block_name, net }): OwnRow[] =>
          id === RESULT && net * sign > 0 ? [{ p_name: `${word} on ${block_name}`, per_amt: net * sign, stat: sign > 0 ? 1 : 0, isOwn: true }] : [],
        )
      const category = {
        title,
        rows: [
          ...stock('Opening Stock', opening, 0),
          ...debits,
          ...results('Loss', -1),
          ...credits,
          ...stock('Closing Stock', closing, 1),
          ...incomes,
          ...results('Profit', 1),
        ],
      }
      const section = { category, left, right, leftTotal: total(left), rightTotal: total(right) }
      return id === RESULT || hasLines(section) ? [section] : []
    })
  if (!sections.some(hasLines)) return
  return {
    title: words.title,
    period: briefPeriod(period),
    colCaption: briefPeriod(period),
    leftHeader: 'Particulars',
    rightHeader: 'Particulars',
    fileBase: `${words.file}_${briefDay(period.to)}`,
    sections,
  }
}
