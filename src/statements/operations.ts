// The financial statements of a year.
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
export interface TradingRow {
  per_amt: number
  stat: number
}

export const statements = {
  /** What the stock was worth when the period began and ended. */
  getStockPLData: read<StockPLData, Period>('getStockPLData_desk', { send, otherwise: { opening: 0, closing: 0 } }),
  getTradingPL: read<TradingRow[], Period>('getTradingPL_desk', { send, otherwise: [] }),
  getOtherIncomePL: read<{ total_amt: number }[], Period>('getOtherIncomePL_desk', { send, otherwise: [] }),
  /** Gain and loss on fixed assets that were sold. */
  getBlockProfitLoss: read<{ block_name: string; total_profit: number; total_loss: number }[], Period>('getBlockProfitLoss_desk', { send, otherwise: [] }),
}
