import type { Day } from '../../toolkit/rules/calendar.ts'
import type { WaitingLeave } from './requests.ts'
import { dayText, timeOfDay } from './words.ts'

/** Somebody's day, up to now. */
export interface MyDay {
  /** Moments as they are stored; empty when not punched. */
  clock_in: string
  clock_out: string
  late_min: number
  work_min: number
  shift_name: string
  shift_start: string
  shift_end: string
  /** "L" and "HL" on leave, "H" on a holiday; else a working day. */
  status: string
  leave: string
  holiday: string
  /** Why somebody doesn't clock at all: he hasn't begun yet, or has left. */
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
  /** For HR alone, as who is being hired. */
  payroll: Record<'current' | 'previous', { ym: string; gross: number; net: number; balance: number }> | null
  advances_outstanding: number
  recruit: Record<'open_jobs' | 'openings' | 'pipeline', number> | null
  late_today: { emp_name: string; clock_in: string; late_min: number }[]
  expiring_docs: { emp_name: string; doc_name: string; expiry_date: Day }[]
  probation_due: { emp_name: string; date: Day }[]
  today: Day
}

/** A row of a card: a name, what is said of it, and when. */
export interface Told {
  name: string
  second: string
  figure: string
  look?: 'bad'
}

/** Birthdays and anniversaries by day; of one day the birthday first. */
export const celebrations = ({ birthdays, anniversaries }: Pick<Dashboard, 'birthdays' | 'anniversaries'>): Told[] =>
  [
    ...birthdays.map(({ emp_name, date }) => ({ emp_name, date, second: '🎂 Birthday' })),
    ...anniversaries.map(({ emp_name, date, years }) => ({ emp_name, date, second: `🏆 ${years} yr work anniversary` })),
  ]
    .toSorted((a, b) => (a.date < b.date ? -1 : a.date > b.date ? 1 : 0))
    .slice(0, 7)
    .map(({ emp_name, date, second }) => ({ name: emp_name, second, figure: dayText(date).slice(0, 5) }))

export const needsAttention = ({
  late_today,
  expiring_docs,
  probation_due,
  today,
}: Pick<Dashboard, 'late_today' | 'expiring_docs' | 'probation_due' | 'today'>): Told[] => [
  ...late_today.map(({ emp_name, clock_in, late_min }) => ({ name: emp_name, second: 'came in late', figure: `${timeOfDay(clock_in)} · ${late_min}m` })),
  ...expiring_docs.map(({ emp_name, doc_name, expiry_date }) => ({
    name: emp_name,
    second: doc_name,
    ...(expiry_date < today ? { figure: `expired ${dayText(expiry_date)}`, look: 'bad' as const } : { figure: `expires ${dayText(expiry_date)}` }),
  })),
  ...probation_due.map(({ emp_name, date }) => ({ name: emp_name, second: 'probation ends', figure: dayText(date) })),
]
