// Sends all requests of Home at once, before the page is drawn.
import { ask, askPatiently, must } from '../../toolkit/page/ask.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { yearOf } from '../rules/home.ts'
import { netResult } from '../rules/net-result.ts'
import { readResultParts } from './result-parts.ts'

async function activeYear() {
  const [active] = await ask('getActiveFY')
  return active?.id || Number(yearOf(today(new Date()), await ask('getFinancialYears'))?.id)
}

/** Returns the year's profit or loss; null while the company has no financial year. */
async function result() {
  const fy_id = await activeYear()
  return fy_id ? netResult(await readResultParts({ fy_id })) : null
}

const requests = {
  user: () => ask('getLocalUser'),
  stats: () => askPatiently('getDashboardStats'),
  dailyCB: () => askPatiently('getDailyCashBank'),
  result,
  stock: () => askPatiently('getClosingStock'),
  reserve: () => askPatiently('getReserveFundTotal'),
  org: () => ask('getOrganisation'),
  settings: () => ask('getSettings'),
  widgets: () => must('getDashboardWidgets'),
  notes: () => ask('getReleaseNotes'),
}
type Requests = typeof requests

const held = new Map<string, Promise<unknown>>()
for (const [key, request] of Object.entries(requests)) {
  const answer = request()
  answer.catch(() => {}) // whoever takes the answer handles its failure
  held.set(key, answer)
}

/**
 * Returns the answer to one of Home's requests. The first call gets the answer that was requested before the page was drawn. Each later call sends a new
 * request.
 */
export function homeAnswer<Key extends keyof Requests>(key: Key) {
  const answer = held.get(key) ?? requests[key]()
  held.delete(key)
  return answer as ReturnType<Requests[Key]>
}
