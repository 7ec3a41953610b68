// Works out an employee's days: the planned shift, the result of each day's attendance, and the sums of a month. None of this is stored: it follows from
// clocked times, marks, leave and roster.
import { addDays, type Day, daysFrom, eachDay, nearest, weekday } from '../../toolkit/rules/calendar.ts'
import type { Shift } from './boot.ts'

/** True for a month such as "2026-12". */
export const isMonth = (sent: unknown): sent is string => typeof sent === 'string' && /^\d{4}-(0[1-9]|1[0-2])$/.test(sent)
/** Returns `sent` if it is a month such as "2026-12", else the month of `today`. */
export const monthAsked = (sent: unknown, today: Day) => (isMonth(sent) ? sent : today.slice(0, 7))
/** Returns how many whole years have passed since `doj`, of 365.25 days each. */
export const yearsSince = (doj: Day, now: Day) => Math.floor(daysFrom(doj, now) / 365.25)

// ---- the plan of a day

/** A day for which the roster replaces the weekly plan. */
export interface RosterDay {
  emp_id: number
  roster_date: Day
  shift_id: number
  is_off: number
}
/** What an employee should do on a day. */
export interface Planned {
  /** Why the day is free: by roster (`OFF`) or as a weekly off (`WO`). Undefined on a working day. */
  off?: 'OFF' | 'WO'
  /** Set on free days, too, for employees who work all the same. */
  shift?: Shift
  byRoster: boolean
}

/**
 * Returns the plan of an employee's day: the shift, and in `off` why the day is free. `byRoster`: the `roster` has set the plan. `free`: the employee's free
 * weekdays, 0 for Sunday. An employee without a shift has the first of `shifts`.
 */
export function planned(
  day: Day,
  { shift_id, free }: { shift_id: number; free: readonly number[] },
  shifts: readonly Shift[],
  roster?: Pick<RosterDay, 'shift_id' | 'is_off'>,
): Planned {
  const named = (id: number) => shifts.find(shift => shift.id === id)
  const own = named(shift_id) ?? shifts[0]
  if (!roster) return { shift: own, byRoster: false, ...(free.includes(weekday(day)) && { off: 'WO' }) }
  return { shift: named(roster.shift_id) ?? own, byRoster: true, ...(roster.is_off === 1 && { off: 'OFF' }) }
}

/** The entry for free days among the shifts of a rotation. */
export const OFF = 'OFF'

/**
 * Returns the days of a period, each with its `item`, such as a shift. The items take turns, each for `every` calendar days. `weekdays`: only these days are
 * returned, 0 for Sunday. An empty list means all days.
 */
export function rotated<Item>(items: readonly Item[], { from, to, every, weekdays }: { from: Day; to: Day; every: number; weekdays: readonly number[] }) {
  const days = eachDay(from, to).filter(day => weekdays.length === 0 || weekdays.includes(weekday(day)))
  const length = every >= 1 ? Math.floor(every) : 7
  return days.map(day => ({ day, item: items[Math.floor(daysFrom(from, day) / length) % items.length] }))
}

// ---- clocked times

const DAY = 1440
const minutesIn = (clock: string) => Number(clock.slice(0, 2)) * 60 + Number(clock.slice(3, 5))
/** Returns how many minutes after the midnight that begins `day` a moment is. Moments are stored as India's clocks show them: "2026-12-22 09:04:00". */
const since = (day: Day, moment: string) => (moment.startsWith(day) ? 0 : daysFrom(day, moment.slice(0, 10)) * DAY) + minutesIn(moment.slice(11))

/** Returns a shift's start and end in minutes after midnight. A night shift ends after 1440. */
function hours({ start_time, end_time, is_night }: Shift) {
  const [from, to] = [minutesIn(start_time), minutesIn(end_time)]
  return { from, to: is_night === 1 || to <= from ? to + DAY : to }
}

/** Returns the minutes of work that a shift asks for, without its break. */
export function shiftLength(shift: Shift) {
  const { from, to } = hours(shift)
  return Math.max(to - from - shift.break_min, 0)
}
/** Returns the minutes of a whole day of work: those of the shift, or 480 without one. */
export const wholeDay = (shift: Shift | undefined) => (shift ? shiftLength(shift) : 480)

/** Returns until how many minutes after midnight a clocked time belongs to the day before: halfway from the end of that day's shift to the next one. */
const turn = (before: Shift | undefined, next: Shift | undefined) => (before && next ? (hours(before).to - DAY + hours(next).from) / 2 : 0)

/** Returns the moment, such as "2026-12-22 09:04:00", that a time of day means for the shift of `day`. For a night shift it may be on the next day. */
export const momentOf = (day: Day, clock: string, shift: Shift | undefined) =>
  `${minutesIn(clock) < turn(shift, shift) ? addDays(day, 1) : day} ${clock.slice(0, 5)}:00`

/**
 * Returns the day for which clocking in or out at `now` counts. That is today, or yesterday while yesterday's shift may still go on. `before`: the plan of
 * yesterday; `clock_in`: when the employee came then, empty if he didn't. `next`: the plan of today.
 */
export function dayOfPunch(now: string, before: Planned & { clock_in: string }, next: Planned): Day {
  const today = now.slice(0, 10)
  const { clock_in, shift } = before
  const cameForShift = clock_in !== '' && since(addDays(today, -1), clock_in) >= turn(shift, shift) // not by day instead of his night shift
  const until = cameForShift ? turn(shift, next.shift) : before.off || !shift ? 0 : hours(shift).to - DAY
  return minutesIn(now.slice(11)) < until ? addDays(today, -1) : today
}

const AHEAD_MIN = 180
/** True while the shift of `day`, which begins at `start`, is more than three hours away: its employee is neither missing nor present. */
export const isAhead = (day: Day, start: string | undefined, now: string) => Boolean(start) && since(day, now) < minutesIn(start!) - AHEAD_MIN

// ---- the result of a day

/** The code of a day: present, half day, absent, on duty elsewhere, weekly off, holiday, leave, not marked yet. Empty for a working day to come. */
export type Code = 'P' | 'HD' | 'A' | 'OD' | 'WO' | 'H' | 'L' | 'NM' | ''

/** The source of times that nobody has clocked: they were filled in from the shift for whoever was marked as present. */
export const FROM_SHIFT = 'Shift'

/** What is stored for a day. */
export interface Entry {
  /** A code that somebody has set for good; empty when the times decide. */
  status: string
  /** 1 when somebody has set the status, so that it replaces the plan. */
  by_hand: number
  clock_in: string
  clock_out: string
  /** Where `clock_in` comes from, such as `FROM_SHIFT`. */
  in_src?: string
}
export interface DayLeave {
  /** 1 for the first half of the day, 2 for the second, 0 for the whole day. */
  half_day: number
  /** The part of the leave that is paid, from 0 to 1. */
  is_paid: number
}
interface Facts {
  plan: Planned
  isHoliday?: boolean
  entry?: Entry
  leave?: DayLeave
}
/** The result of a day. */
export interface Judged {
  code: Code
  work_min: number
  late_min: number
  early_min: number
  ot_min: number
  /** Parts of the day, from 0 to 1: worked, on leave, on paid leave, and paid for whatever reason. */
  worked: number
  leave: number
  paidLeave: number
  pays: number
}

const beyond = (minutes: number, grace: number) => (minutes > grace ? minutes : 0)

type Times = Pick<Entry, 'clock_in' | 'clock_out'>
/** True when the employee has clocked in, and may still clock out. */
const isAtWork = (day: Day, shift: Shift | undefined, { clock_in, clock_out }: Times, now: string) =>
  clock_in !== '' && !clock_out && since(day, now) < DAY + turn(shift, shift)

/** True when nothing can change a day's times any more: the day has passed (for a night shift also the next morning), and the employee has left. */
export const isOver = (day: Day, shift: Shift | undefined, times: Times | undefined, now: string) =>
  since(day, now) >= Math.max(DAY, shift ? hours(shift).to : 0) && !(times && isAtWork(day, shift, times, now))

/** Works out a day from its clocked times. `half` is the half of the day on leave. On a free day nobody is late. */
function timesOf(day: Day, shift: Shift | undefined, times: Times, half: number, isFree: boolean, now: string) {
  const { clock_in, clock_out } = times
  const came = since(day, clock_in)
  const isThere = isAtWork(day, shift, times, now)
  const left = clock_out ? since(day, clock_out) : isThere ? since(day, now) : came // an employee who forgot to clock out asks for a correction
  const office = Math.max(left - came, 0)
  if (!shift) return { code: 'P' as Code, work_min: office, late_min: 0, early_min: 0, ot_min: 0 }
  const { from, to } = hours(shift)
  const late = isFree || half === 1 ? 0 : Math.max(came - from, 0)
  const early = isFree || half === 2 || !clock_out || left <= from ? 0 : Math.max(to - left, 0) // who left before the shift began has worked at another time
  const [late_min, early_min] = [beyond(late, shift.grace_min), beyond(early, shift.early_grace_min)]
  // Half a day has no break. While the employee is at work, the break is taken from the time beyond half the shift.
  const work_min = office - (half ? 0 : Math.min(shift.break_min, isThere ? Math.max(office - (to - from) / 2, 0) : office))
  const counts = work_min + (late - late_min) + (early - early_min) // what is forgiven costs nobody half a day either
  const code: Code = isThere || counts >= shift.full_day_min ? 'P' : counts >= shift.half_day_min ? 'HD' : 'A'
  return { code, work_min, late_min, early_min, ot_min: Math.max(office - shift.ot_after_min, 0) }
}

const parts: Partial<Record<Code, number>> = { P: 1, OD: 1, HD: 0.5 }

/**
 * Returns the result of a day, as far as it is known at `now`. It has a code such as P or A, the minutes of work, lateness, early leaving and overtime, and the
 * parts of the day that were worked, on leave and paid. `now`: India's time, "2026-12-22 09:04:00".
 */
export function judged(day: Day, { plan: { off, shift }, isHoliday, entry, leave }: Facts, now: string): Judged {
  const free = isHoliday ? 'H' : off ? 'WO' : undefined
  const half = free ? 0 : (leave?.half_day ?? 0)
  const isMarked = half > 0 && entry?.status === 'P'
  const times = entry?.clock_in && !(isMarked && entry.in_src === FROM_SHIFT) ? timesOf(day, shift, entry, half, free !== undefined, now) : undefined

  function codeOf(): Code {
    if (entry?.status === 'A' && leave && !free && !half) return 'L' // his leave may have been approved after he was marked
    if (isMarked && times?.code !== 'P') return 'HD' // he was marked for the other half, unless somebody has clocked or typed the times of a whole day
    if (entry?.status) return entry.status as Code
    if (free) return times?.code === 'P' ? 'P' : free
    if (times && (!leave || half || times.code !== 'A')) return times.code // whoever came in spite of leave has worked
    if (leave && !half) return 'L'
    const passed = since(day, now)
    return passed < 0 ? '' : passed < Math.max(DAY, shift ? hours(shift).to : 0) ? 'NM' : 'A'
  }

  const code = codeOf()
  const worked = parts[code] ?? 0
  /** The free part of the day. Whoever works for half of a free day is free for the other half. */
  const rest = code === 'WO' || code === 'H' ? 1 : free && worked > 0 ? 1 - worked : 0
  const onLeave = !leave || rest ? 0 : half ? 0.5 : code === 'A' ? 0 : 1
  const away = Math.min(onLeave, 1 - worked)
  const paidLeave = away * (leave?.is_paid ?? 0)
  const { work_min = 0, late_min = 0, early_min = 0, ot_min = 0 } = times ?? {}
  return { code, work_min, late_min, early_min, ot_min, worked, leave: away, paidLeave, pays: Math.min(worked + paidLeave + rest, 1) }
}

// ---- the sums of a month

/** True when the lateness counts. It doesn't on a day without pay. */
const isLateMark = ({ late_min, worked }: Judged) => late_min > 0 && worked > 0

/**
 * Returns for each day the part that is paid, from 0 to 1. With `lateMarks` 3, every third late day is paid half a day less. With 0, lateness costs nothing.
 */
export function paidParts(days: readonly Judged[], lateMarks: number) {
  let late = 0
  return days.map(day => (isLateMark(day) && ++late % lateMarks === 0 ? day.pays - 0.5 : day.pays))
}

/**
 * Returns the sums of a month's first `daysPassed` days, and the `codes` of all its days. `days` has undefined for days before the employee joined. With
 * `lateMarks` 3, every third late day costs half a day's pay.
 */
export function monthSums(days: readonly (Judged | undefined)[], { daysPassed, lateMarks }: { daysPassed: number; lateMarks: number }) {
  const counted = days.slice(0, daysPassed).flatMap(day => (day && ((day.code !== '' && day.code !== 'NM') || day.pays > 0) ? day : []))
  const sum = (part: (day: Judged) => number) => counted.reduce((all, day) => all + part(day), 0)
  const daysOf = (code: Code) => counted.filter(day => day.code === code).length
  const payable_days = paidParts(counted, lateMarks).reduce((all, day) => all + day, 0)
  const [L, LP] = [sum(({ leave }) => leave), sum(({ paidLeave }) => paidLeave)]
  return {
    codes: days.map(day => (day && day.code !== 'NM' ? day.code : '')),
    P: daysOf('P'),
    HD: daysOf('HD'),
    A: daysOf('A'),
    OD: daysOf('OD'),
    WO: daysOf('WO'),
    H: daysOf('H'),
    /** The days of leave, and how many of them are paid (`LP`) and unpaid (`LU`). */
    L,
    LP,
    LU: L - LP,
    /** The number of late days, and the days of pay that they cost. */
    late: counted.filter(isLateMark).length,
    late_penalty: sum(({ pays }) => pays) - payable_days,
    ot_min: sum(({ ot_min }) => ot_min),
    payable_days,
    /** The days without pay. */
    lop_days: counted.length - payable_days,
  }
}
export type MonthSums = ReturnType<typeof monthSums>

/** Returns how many days a leave takes, 0.5 for half a day. Days that are free anyway aren't counted. */
export const leaveDays = (from: Day, to: Day, half_day: number, isFree: (day: Day) => boolean) => {
  const days = eachDay(from, to).filter(day => !isFree(day)).length
  return half_day ? Math.min(days, 1) / 2 : days
}

/**
 * Returns the days of leave that an employee has earned from 1 January, or from joining, until the day `until`. `granted`: the days for a whole year. The
 * result is rounded down to half a day.
 */
export function leaveEarned(granted: number, joined: Day, until: Day) {
  const [first, last] = [`${until.slice(0, 4)}-01-01`, `${until.slice(0, 4)}-12-31`]
  const served = Math.max(daysFrom(nearest(joined, first, ''), until) + 1, 0)
  return Math.floor((2 * granted * served) / (daysFrom(first, last) + 1)) / 2
}
