// Asks the server for what a screen shows first, before the user's role is known and the screen's own code runs.
import type { Operations } from '../../operations.ts'
import { must } from '../../toolkit/page/ask.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { AnswerOf, Asked } from '../../toolkit/rules/operations.ts'
import { askedIn, isReport } from '../rules/reports.ts'

type Read = { [K in keyof Operations & string]: [name: K, ...args: Asked<Operations[K]>] }[keyof Operations & string]
type View = Record<string, string | undefined>

/** For some screens: the request that the screen sends first, worked out from its address. */
const first: Record<string, (view: View) => Read | undefined> = {
  hr_dashboard: () => ['harloDashboard'],
  hr_attendance({ tab = 'day', date = today(new Date()), ym = date.slice(0, 7), dept = '' }) {
    if (tab === 'day') return ['harloAttendanceDay', { date, dept_id: dept }]
    if (tab === 'month') return ['harloAttendanceMonth', { ym, dept_id: dept }]
  },
  hr_reports: view => (isReport(view.r) ? ['harloReport', { type: view.r, ...askedIn(view, today(new Date())) }] : undefined),
}

let early: { read: string; answer: Promise<unknown> } | undefined

/** Sends the first request of some screens early, before the screen's own code runs. `readFirst` returns the answer. Resolves when the request is sent. */
export async function readAhead() {
  const read = first[document.body.dataset.screen!]?.(Object.fromEntries(new URLSearchParams(location.search)))
  if (!read) return
  const answer = (must as (...read: Read) => Promise<unknown>)(...read)
  answer.catch(() => {}) // whoever takes the answer handles its failure
  early = { read: JSON.stringify(read), answer }
}

/**
 * Returns a request's answer, as `must` does. When `readAhead` has already sent the same request, the first call returns that answer. Later calls ask the
 * server again.
 */
export function readFirst<K extends keyof Operations & string>(...read: [name: K, ...args: Asked<Operations[K]>]): Promise<AnswerOf<Operations[K]>> {
  const ahead = early
  early = undefined
  return ahead?.read === JSON.stringify(read) ? (ahead.answer as Promise<AnswerOf<Operations[K]>>) : must(...read)
}
