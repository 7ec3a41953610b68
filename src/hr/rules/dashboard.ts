import type { Day } from '../../toolkit/rules/calendar.ts'
import type { WaitingLeave } from './requests.ts'
import { dayText, timeOfDay } from './words.ts'

/** The user's own day, up to now. */
export interface MyDay {
  /** Times as they are stored; empty before the user clocks. */
  clock_in: string
  clock_out: string
  late_min: number
  work_min: number
  shift_name: string
  shift_start: string
  shift_end: string
  /** "L" and "HL" on leave, "H" on a holiday, anything else on a working day. */
  status: string
  leave: string
  holiday: string
  /** Why the user can't clock: they haven't begun yet, or have left. */
  no_clock?: string
}
export interface MyToday extends MyDay {
  upcoming_holidays: { hol_name: string; hol_date: Day }[]
}

export interface Dashboard {
  kpi: Record<'total' | 'present' | 'on_leave' | 'absent' | 'not_marked' | 'late' | 'pending_approvals' | 'joiners_month' | 'on_notice', number>
  my: MyDay | null
  trend: { date: Day; label: string; present: number; working: number; pct: number }[]
  departments: { name: string; n: number }[]
  approvals: { leaves: WaitingLeave[]; corrections: number; claims: number; advances: number }
  birthdays: { emp_name: string; date: Day }[]
  anniversaries: { emp_name: string; date: Day; years: number }[]
  holidays: { hol_name: string; hol_type: string; hol_date: Day }[]
  /** Null for users without HR's right, as is `recruit`. */
  payroll: Record<'current' | 'previous', { ym: string; gross: number; net: number; balance: number }> | null
  advances_outstanding: number
  recruit: Record<'open_jobs' | 'openings' | 'pipeline', number> | null
  late_today: { emp_name: string; clock_in: string; late_min: number }[]
  expiring_docs: { emp_name: string; doc_name: string; expiry_date: Day }[]
  probation_due: { emp_name: string; date: Day }[]
  today: Day
}

/** A row of a card: a name, perhaps a text below it, and a time or date at its end. */
export interface CardRow {
  name: string
  second?: string
  figure: string
  look?: 'bad'
  /** The name has the person's initials before it. */
  initials?: boolean
}

/** Returns the rows for the next seven birthdays and work anniversaries, the nearest first. On the same day, birthdays come first. */
export const celebrations = ({ birthdays, anniversaries }: Pick<Dashboard, 'birthdays' | 'anniversaries'>): CardRow[] =>
  [
    ...birthdays.map(({ emp_name, date }) => ({ emp_name, date, second: '🎂 Birthday' })),
    ...anniversaries.map(({ emp_name, date, years }) => ({ emp_name, date, second: `🏆 ${years} yr work anniversary` })),
  ]
    .toSorted((a, b) => (a.date < b.date ? -1 : a.date > b.date ? 1 : 0))
    .slice(0, 7)
    .map(({ emp_name, date, second }) => ({ name: emp_name, second, figure: dayText(date).slice(0, 5), initials: true }))

/** Returns the rows of the card "Needs attention": employees who came late today, expiring or expired documents, and probations that end. */
export const needsAttention = ({
  late_today,
  expiring_docs,
  probation_due,
  today,
}: Pick<Dashboard, 'late_today' | 'expiring_docs' | 'probation_due' | 'today'>): CardRow[] => [
  ...late_today.map(({ emp_name, clock_in, late_min }) => ({ name: `${emp_name} came in late`, figure: `${timeOfDay(clock_in)} · ${late_min}m` })),
  ...expiring_docs.map(({ emp_name, doc_name, expiry_date }) => ({
    name: `${emp_name} — ${doc_name}`,
    ...(expiry_date < today ? { figure: `expired ${dayText(expiry_date)}`, look: 'bad' as const } : { figure: `expires ${dayText(expiry_date)}` }),
  })),
  ...probation_due.map(({ emp_name, date }) => ({ name: `${emp_name} — probation ends`, figure: dayText(date) })),
]
