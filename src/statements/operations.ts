// The financial statements of a year.

import type { NetResult } from '../frame/rules/net-result.ts'
import type { StatementRow } from '../ledgers/operations.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { type ApiReply, local, read, type Tells } from '../toolkit/rules/operations.ts'
import type { AnalysisRow, Averages, ChartPeriod, ChartSubject, Choices, Outlines, StateRow, TrendRow } from './rules/analytics.ts'
import { type CurrentParts, currentRatio, type Liquidity, type WorkingCapital } from './rules/ratios.ts'

/** A financial year, or the days `range` instead. */
export interface Period {
  fy_id: number
  range?: { from: Day; to: Day }
}
const sent = ({ fy_id = 0, range }: Period) => ({ fy_id, customFrom: range?.from ?? null, customTo: range?.to ?? null })
/** For rows that are asked for a period. */
const ofPeriod = { send: sent, order: ['fy_id', 'range'] }

export interface StockPLData {
  opening: number
  closing: number
}
/** `stat` is the side of the account: 0 debit, 1 credit. */
export interface TradingRow extends StatementRow {
  per_amt: number
  stat: number
}
/** Fields that only the rows of trial balance and ledger list have. */
type NotInStatements = 'id' | 'status' | 'is_block' | 'is_student' | 'balance'
export interface OtherIncomeRow {
  income_name: string
  total_amt: number
}

/** These replies are judged by `success` alone. */
const counted = { done: ({ success }: ApiReply) => success === true }
const nothing = { currentAssets: 0, currentLiab: 0, ratio: 0 }

export const statements = {
  /** Reads the value of the stock when the period began and ended. */
  getStockPLData: read<StockPLData, Period>('getStockPLData_desk', { ...ofPeriod, otherwise: { opening: 0, closing: 0 } }),
  getTradingPL: read<TradingRow[], Period, Tells<Omit<TradingRow, NotInStatements>[]>>('getTradingPL_desk', { ...ofPeriod, otherwise: [] }),
  getOtherIncomePL: read<OtherIncomeRow[], Period>('getOtherIncomePL_desk', { ...ofPeriod, otherwise: [] }),
  /** Reads gain and loss on fixed assets that were sold. */
  getBlockProfitLoss: read<{ block_name: string; total_profit: number; total_loss: number }[], Period>('getBlockProfitLoss_desk', {
    ...ofPeriod,
    otherwise: [],
  }),
  /** Reads the ledgers of both sides up to a day. `previous`, the result of the year before, goes into capital or reserves. */
  getBalanceSheet: read<
    StatementRow[],
    (Period & { previous?: NetResult }) | number | [fy_id: number, profit?: number, loss?: number, range?: Period['range']],
    Tells<Omit<StatementRow, NotInStatements>[]>
  >('getBalanceSheet_desk', {
    send(asked) {
      // Add-ons also send the year alone, as a text, or nothing.
      if (typeof asked !== 'object') return { netProfitValue: 0, netLossValue: 0, ...sent({ fy_id: Number(asked) || 0 }) }
      const { previous, ...period } = Array.isArray(asked)
        ? { fy_id: asked[0], previous: { profit: asked[1], loss: asked[2] }, range: asked[3] }
        : (asked ?? { fy_id: 0 })
      return { netProfitValue: previous?.profit ?? 0, netLossValue: previous?.loss ?? 0, ...sent(period) }
    },
    otherwise: [],
  }),
  /** Reads what a school has collected, by fee. */
  getSchoolFeeBreakup: read<{ p_name: string; per_amt: number }[], Period>('getSchoolFeeBreakup_desk', { ...ofPeriod, otherwise: [] }),
  getOtherIncomePLnon: read<OtherIncomeRow[], number>('getOtherIncomePL_desknon', { send: fy_id => ({ fy_id }), otherwise: [] }),

  // ---- ratios of the active year

  /** Reads the parts of the current ratio. The value of the stock is worked out here. */
  getCurrentRatio: read<Liquidity & { stock: number }, void, Tells<CurrentParts | null>>('getCurrentRatioRaw', {
    ...counted,
    answer: ({ data }) => (data ? currentRatio(data) : { ...nothing, stock: 0 }),
    otherwise: { ...nothing, stock: 0 },
  }),
  getQuickRatio: read<Liquidity>('getQuickRatio', { ...counted, otherwise: nothing }),
  getNetSales: read<{ fy_id: number; netSales: number }>('getNetSales', { ...counted, otherwise: { fy_id: 0, netSales: 0 } }),
  getCOGS: read<{ fy_id: number | ''; cogs: number }>('getCOGS', { ...counted, otherwise: { fy_id: '', cogs: 0 } }),
  getWorkingCapitalData: read<WorkingCapital & { fy_id: number | '' }>('getWorkingCapitalData', {
    ...counted,
    otherwise: { fy_id: '', sales: 0, salesReturn: 0, assets: 0, liabilities: 0 },
  }),
  getDebtEquityData: read<{ debt: number; capital: number; fy_id: number | '' }>('getDebtEquityData', {
    ...counted,
    otherwise: { debt: 0, capital: 0, fy_id: '' },
  }),

  // ---- charts

  getFilterList: read<{ id: number; name: string }[], Pick<Choices, 'acc' | 'type'>>('getFilterList', { ...counted, otherwise: [] }),
  /** Reads the totals for the main chart, the largest first. */
  getAnalyticsData: read<AnalysisRow[], Choices>('getAnalyticsData', { ...counted, otherwise: [] }),
  getTrendData: read<TrendRow[], Choices>('getTrendData', { ...counted, otherwise: [] }),
  getKPIData: read<Partial<Record<ChartSubject, Averages>>, Choices, Tells<Record<ChartSubject, Averages>>>('getKPIData', { ...counted, otherwise: {} }),
  getTopCustomers: read<{ name: string; total: number }[], { period: ChartPeriod }>('getTopCustomers', { ...counted, otherwise: [] }),
  getTopProducts: read<{ name: string; total_qty: number }[], { period: ChartPeriod }>('getTopProducts', { ...counted, otherwise: [] }),
  getStateHeatmapData: read<StateRow[], { type: 'sales' | 'purchase'; period: ChartPeriod }>('getStateHeatmapData', { ...counted, otherwise: [] }),
  /** Reads the outlines of India's states, from the address that the settings name. */
  getStateOutlines: local<Outlines>('read', { features: [] }),
}
