// Trading and profit-and-loss account in their older form: the ledgers alone, without stock and other income.
import { must } from '../../toolkit/page/ask.ts'
import { tradingInPairs } from '../rules/in-pairs.ts'
import { showInPairs } from './in-pairs.ts'

await showInPairs('Trading and Profit & Loss', async ({ id }) => tradingInPairs(await must('getTradingPL', { fy_id: id })))
