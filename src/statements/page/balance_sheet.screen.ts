// The older balance sheet: only the ledgers, without the result of the year.
import { periodOf, previousResult } from '../../ledgers/page/read-ledger.ts'
import { must } from '../../toolkit/page/ask.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { balanceInPairs, totals } from '../rules/in-pairs.ts'
import { showInPairs } from './in-pairs.ts'

document.title = 'Balance Sheet'
const tellYear = async () => {
  const year = await must('getActiveFy')
  ui.toast(`Financial year ${year?.fy ?? 'not chosen'}`, 'info', 'This page always shows the active year.')
}
addKeys([{ key: 'Alt+1', label: 'Filter / Year', act: tellYear }])
await showInPairs(
  'Balance Sheet',
  async year => balanceInPairs(await must('getBalanceSheet', { fy_id: year.id, previous: await previousResult(periodOf(year).to) })),
  totals(0, 0),
)
