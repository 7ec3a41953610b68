import { must } from '../../toolkit/page/ask.ts'
import type { ResultParts } from '../rules/net-result.ts'

/**
 * Returns the figures from which `netResult` works out a profit or loss. `period`: a financial year, or the days in `range`. Throws when a figure can't be
 * read.
 */
export async function readResultParts(period: { fy_id: number; range?: { from: string; to: string } }) {
  const [stockData, rows, otherIncome, blockPL] = await Promise.all([
    must('getStockPLData', period),
    must('getTradingPL', period),
    must('getOtherIncomePL', period),
    must('getBlockProfitLoss', period),
  ])
  return { stockData, rows, otherIncome, blockPL } satisfies ResultParts
}
