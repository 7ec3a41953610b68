// The older balance sheet: only the ledgers, without the result of the year.
import { periodOf, previousResult } from '../../ledgers/page/read-ledger.ts'
import { must } from '../../toolkit/page/ask.ts'
import { balanceInPairs, totals } from '../rules/in-pairs.ts'
import { showInPairs } from './in-pairs.ts'

document.title = 'Balance Sheet'
await showInPairs(
  'Balance Sheet',
  async year => balanceInPairs(await must('getBalanceSheet', { fy_id: year.id, previous: await previousResult(periodOf(year).to) })),
  totals(0, 0),
)
