// The ratios of a financial year, each with the range in which it is healthy.
import { normalizeStockMoves, type StockIn, type StockOut } from '../../books/normalize-stock.ts'
import { type NetResult, netResult, type ResultParts } from '../../frame/rules/net-result.ts'
import { type Day, indiaDay } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'

/** What the server sends for the current ratio. Stock comes oldest first; `assets` doesn't include it. */
export interface CurrentParts {
  fy: { from_dt: Day; to_dt: Day }
  assets?: { amt?: number }
  liabilities?: { amt?: number }
  stocks: (StockIn & { prod_id: number; qty: number; stock_amt: number; stock_date: string })[]
  uses: (StockOut & { prod_id: number; qty: number; use_date: string })[]
}
export interface Liquidity {
  currentAssets: number
  currentLiab: number
  /** In per cent: 200 when the assets are twice the liabilities. */
  ratio: number
}

/** Returns the day of a date or a moment. */
const dayOf = (moment: string) => indiaDay(moment) ?? ''

/** Returns the value of the stock at the end of the year. The oldest goods leave first; what was used beyond the stock is left out. */
function closingStock({ fy, ...given }: CurrentParts) {
  const { from_dt: first, to_dt: last } = fy
  const { stocks, uses } = normalizeStockMoves(given.stocks, given.uses, { to: `${last}T23:59:59`, boundaries: [first] })
  const used = new Map<unknown, number>()
  for (const { prod_id, qty, use_date } of uses) if (dayOf(use_date) <= last) used.set(prod_id, (used.get(prod_id) ?? 0) + qty)
  let value = 0
  for (const { prod_id, qty, stock_amt, stock_date } of stocks) {
    const taken = Math.min(qty, used.get(prod_id) ?? 0)
    if (taken > 0) used.set(prod_id, used.get(prod_id)! - taken)
    if (dayOf(stock_date) <= last) value += (qty - taken) * stock_amt
  }
  return value
}

/** Returns current assets, current liabilities and their `ratio` in per cent. The `stock` at the end of the year is worked out and counts among the assets. */
export function currentRatio(parts: CurrentParts): Liquidity & { stock: number } {
  const stock = closingStock(parts)
  const currentAssets = (parts.assets?.amt ?? 0) + stock
  const currentLiab = parts.liabilities?.amt ?? 0
  return { currentAssets, currentLiab, stock, ratio: share(currentAssets, currentLiab) * 100 }
}

/** Divides; 0 where there is nothing to divide by. */
const share = (amount: number, of: number) => (of > 0 ? amount / of : 0)

/** A ratio as a dial shows it. */
export interface Gauge {
  title: string
  /** The two figures that are divided, in words. */
  about: string
  value: number
  unit?: string
  /** `scale` is the end of the scale. Between `from` and `to` the value is healthy. */
  scale: number
  from: number
  to: number
  /** The value is a loss: no value of it is healthy. */
  isLoss?: boolean
}
/** Returns whether a ratio is below ("low"), above ("high") or within its healthy range. */
export const verdict = ({ value, from, to }: Gauge) => (value < from ? 'low' : value > to ? 'high' : 'healthy')
/** Returns a ratio with two decimals and its unit, as "1.50 : 1". */
export const gaugeText = ({ value, unit = '' }: Gauge) => `${value.toFixed(2)}${unit}`

const liquidity = (title: string, about: string, { ratio }: Liquidity): Gauge => {
  return { title, about, value: (ratio || 0) / 100, unit: ' : 1', scale: 2, from: 1, to: 1 }
}
/** Returns the dial that compares current assets with current liabilities. */
export const currentGauge = (answer: Liquidity) => liquidity('Current Ratio', 'Current assets to current liabilities', answer)
/** Returns the dial that compares current assets without stock with current liabilities. */
export const quickGauge = (answer: Liquidity) => liquidity('Quick Ratio', 'The same without stock', answer)

export type Earned = Omit<ResultParts, 'rows'> & { rows: (ResultParts['rows'][number] & { acc_mn_id?: number })[] }
const TRADING = 2

/** The result as one figure: above 0 a profit, below 0 a loss. */
const earned = ({ profit, loss }: NetResult) => roundMoney(profit - loss)

/** Returns the balance of the trading account, with the stock: above 0 a gross profit, below 0 a gross loss. */
export function grossProfit({ rows, stockData }: Pick<Earned, 'rows' | 'stockData'>) {
  return earned(netResult({ stockData, rows: rows.filter(({ acc_mn_id }) => acc_mn_id === TRADING), otherIncome: [], blockPL: [] }))
}

/** Returns the dial that compares the gross profit with net sales, in per cent. */
export function grossGauge(parts: Pick<Earned, 'rows' | 'stockData'>, netSales: number): Gauge {
  const value = netSales === 0 ? 0 : (grossProfit(parts) / netSales) * 100
  return { title: 'Gross Profit Ratio', about: 'Gross profit to net sales', value, unit: ' %', scale: 100, from: 20, to: 40 }
}

/** Returns the dial that compares the net profit, or the net loss, with net sales, in per cent. */
export function netGauge(parts: Earned, netSales: number): Gauge {
  const result = earned(netResult(parts))
  const isLoss = result <= 0
  const [title, about] = isLoss ? ['Net Loss Ratio', 'Net loss to net sales'] : ['Net Profit Ratio', 'Net profit to net sales']
  return { title, about, value: share(Math.abs(result), netSales) * 100, unit: ' %', scale: 100, from: 5, to: 15, isLoss }
}

/** Returns the dial that shows how often the average stock was sold in the year. `spentOnGoods`: the sum of purchases and direct expenses. */
export function stockGauge(spentOnGoods: number, { opening, closing }: Earned['stockData']): Gauge {
  const value = share(spentOnGoods + opening - closing, (opening + closing) / 2)
  return { title: 'Stock Turnover', about: 'How often the stock was sold', value, scale: 15, from: 5, to: 10 }
}

export interface WorkingCapital {
  sales: number
  salesReturn: number
  /** Without stock. */
  assets: number
  liabilities: number
}
/** Returns the dial that compares net sales with working capital: current assets and stock, less liabilities. */
export function workingCapitalGauge({ sales, salesReturn, assets, liabilities }: WorkingCapital, { closing }: Earned['stockData']): Gauge {
  const value = share(sales - salesReturn, assets + closing - liabilities)
  return { title: 'Working Capital Turnover', about: 'Net sales to working capital', value, scale: 10, from: 4, to: 6 }
}

/** Returns the dial that compares loans with the owners' capital and the result of the year. */
export function debtGauge({ debt, capital }: { debt: number; capital: number }, parts: Earned): Gauge {
  const value = share(debt, capital + earned(netResult(parts)))
  return { title: 'Debt to Equity', about: 'Loans to what the owners have in it', value, scale: 3, from: 1, to: 2 }
}

// ---- the older form: most ratios in per cent, on dials that run from 0 to 100

export interface OldGauge {
  title: string
  value: number
  unit: '' | ' %'
}
/**
 * Returns where the needle of an older dial points: 0 is the left end, 1 the right one, for a value of 100. Larger values turn it on beyond the end, up to
 * 1,000.
 */
export const needleAt = ({ value }: OldGauge) => Math.min(value, 1000) / 100

/** Returns the older dial that compares loans with the owners' capital and the result of the year before. */
export const oldDebtGauge = ({ debt, capital }: { debt: number; capital: number }, before: NetResult): OldGauge => {
  return { title: 'Debt-Equity Ratio', value: share(debt, capital + earned(before)), unit: '' }
}
