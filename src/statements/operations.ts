// The financial statements of a year.
import type { NetResult } from '../frame/rules/net-result.ts'
import type { StatementRow } from '../ledgers/operations.ts'
import { read } from '../toolkit/rules/operations.ts'

/** A financial year, or a part of it. */
export interface Period {
  fy_id: number
  range?: { from: string; to: string }
}
const send = ({ fy_id, range }: Period) => ({ fy_id, customFrom: range?.from ?? null, customTo: range?.to ?? null })

export interface StockPLData {
  opening: number
  closing: number
}
/** `stat` 0 stands on the debit side, 1 on the credit side. */
export interface TradingRow extends StatementRow {
  per_amt: number
  stat: number
}
export interface OtherIncomeRow {
  income_name: string
  total_amt: number
}

export const statements = {
  /** What the stock was worth when the period began and ended. */
  getStockPLData: read<StockPLData, Period>('getStockPLData_desk', { send, otherwise: { opening: 0, closing: 0 } }),
  getTradingPL: read<TradingRow[], Period>('getTradingPL_desk', { send, otherwise: [] }),
  getOtherIncomePL: read<OtherIncomeRow[], Period>('getOtherIncomePL_desk', { send, otherwise: [] }),
  /** Gain and loss on fixed assets that were sold. */
  getBlockProfitLoss: read<{ block_name: string; total_profit: number; total_loss: number }[], Period>('getBlockProfitLoss_desk', { send, otherwise: [] }),
  /** Every line of both sides up to a day; the result of the year before goes into capital or reserves. */
  getBalanceSheet: read<StatementRow[], Period & { previous: NetResult }>('getBalanceSheet_desk', {
    send: ({ previous: { profit, loss }, ...period }) => ({ netProfitValue: profit, netLossValue: loss, ...send(period) }),
    otherwise: [],
  }),
  /** What a school has collected, by particular. */
  getSchoolFeeBreakup: read<{ p_name: string; per_amt: number }[], Period>('getSchoolFeeBreakup_desk', { send, otherwise: [] }),
  getOtherIncomePLnon: read<OtherIncomeRow[], number>('getOtherIncomePL_desknon', { send: fy_id => ({ fy_id }), otherwise: [] }),
}
