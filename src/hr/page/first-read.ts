// What a screen shows first is asked for at once, while it is still being found out who asks and the screen's own code is yet to run.
import type { Operations } from '../../operations.ts'
import { must } from '../../toolkit/page/ask.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { AnswerOf, Asked } from '../../toolkit/rules/operations.ts'
import { askedIn, isReport } from '../rules/reports.ts'

type Read = { [K in keyof Operations & string]: [name: K, ...args: Asked<Operations[K]>] }[keyof Operations & string]
type View = Record<string, string | undefined>

/** By screen, what its address asks for. */
const first: Record<string, (view: View) => Read | undefined> = {
  hr_dashboard: () => ['harloDashboard'],
  hr_attendance({ tab = 'day', date = today(new Date()), ym = date.slice(0, 7), dept = '' }) {
    if (tab === 'day') return ['harloAttendanceDay', { date, dept_id: dept }]
    if (tab === 'month') return ['harloAttendanceMonth', { ym, dept_id: dept }]
  },
  hr_reports: view => (isReport(view.r) ? ['harloReport', { type: view.r, ...askedIn(view, today(new Date())) }] : undefined),
}

let early: { read: string; answer: Promise<unknown> } | undefined

/** Runs before the page knows who asks, and before another tab takes the place of the last. Ends as the request leaves. */
export async function readAhead() {
  const read = first[document.body.dataset.screen!]?.(Object.fromEntries(new URLSearchParams(location.search)))
  if (!read) return
  const answer = (must as (...read: Read) => Promise<unknown>)(...read)
  answer.catch(() => {}) // whoever takes it is told
  early = { read: JSON.stringify(read), answer }
}

/** As `must`; what was asked for ahead is taken once. */
export function readFirst<K extends keyof Operations & string>(...read: [name: K, ...args: Asked<Operations[K]>]): Promise<AnswerOf<Operations[K]>> {
  const ahead = early
  early = undefined
  return ahead?.read === JSON.stringify(read) ? (ahead.answer as Promise<AnswerOf<Operations[K]>>) : must(...read)
}
