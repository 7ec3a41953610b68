import { must } from '../../toolkit/page/ask.ts'
import type { ResultParts } from '../rules/net-result.ts'

/**
 * Reads the figures from which `netResult` works out the profit or loss of a financial year, or of the days `range` instead. Throws when any of them is
 * missing: the profit would be wrong.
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
