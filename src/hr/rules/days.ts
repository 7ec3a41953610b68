// What somebody's days are: which shift he should work, what his punches make of it, and what a month comes to. None of it is stored: whoever needs it
// works it out from punches, marks, leave and roster.
import { addDays, type Day, daysFrom, eachDay, nearest, weekday } from '../../toolkit/rules/calendar.ts'
import type { Shift } from './boot.ts'

/** "2026-12" */
export const isMonth = (sent: unknown): sent is string => typeof sent === 'string' && /^\d{4}-(0[1-9]|1[0-2])$/.test(sent)
/** The month that was asked for, else the one of today. */
export const monthAsked = (sent: unknown, today: Day) => (isMonth(sent) ? sent : today.slice(0, 7))
/** Whole years of 365.25 days. */
export const yearsSince = (doj: Day, now: Day) => Math.floor(daysFrom(doj, now) / 365.25)

// ---- what a day should be

/** A day for which the roster says something else than the week. */
export interface RosterDay {
  emp_id: number
  roster_date: Day
  shift_id: number
  is_off: number
}
export interface Planned {
  /** Nothing when he should work. */
  off?: 'OFF' | 'WO'
  /** On a free day, too: he may come all the same. */
  shift?: Shift
  byRoster: boolean
}

/** `free` are the weekdays on which he is off. The first shift is for whoever has none. */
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

/** "OFF" among the shifts of a rotation. */
export const OFF = 'OFF'

/** Which days a rotation fills, and with what. It goes on to its next shift every so many days, whether these are among its weekdays or not. */
export function rotated<Item>(items: readonly Item[], { from, to, every, weekdays }: { from: Day; to: Day; every: number; weekdays: readonly number[] }) {
  const days = eachDay(from, to).filter(day => weekdays.length === 0 || weekdays.includes(weekday(day)))
  const length = every >= 1 ? Math.floor(every) : 7
  return days.map(day => ({ day, item: items[Math.floor(daysFrom(from, day) / length) % items.length] }))
}

// ---- punches

const DAY = 1440
const minutesIn = (clock: string) => Number(clock.slice(0, 2)) * 60 + Number(clock.slice(3, 5))
/** A moment is stored as India's clocks show it, "2026-12-22 09:04:00"; here it is minutes from the midnight with which a day begins. */
const since = (day: Day, moment: string) => (moment.startsWith(day) ? 0 : daysFrom(day, moment.slice(0, 10)) * DAY) + minutesIn(moment.slice(11))

function hours({ start_time, end_time, is_night }: Shift) {
  const [from, to] = [minutesIn(start_time), minutesIn(end_time)]
  return { from, to: is_night === 1 || to <= from ? to + DAY : to }
}

/** What a shift asks for, without its break. */
export function shiftLength(shift: Shift) {
  const { from, to } = hours(shift)
  return Math.max(to - from - shift.break_min, 0)
}
/** The minutes of a whole day of work. */
export const wholeDay = (shift: Shift | undefined) => (shift ? shiftLength(shift) : 480)

/** How long after midnight a punch still belongs to the day before: until halfway from the end of that day's shift to the next one. */
const turn = (before: Shift | undefined, next: Shift | undefined) => (before && next ? (hours(before).to - DAY + hours(next).from) / 2 : 0)

/** The moment that is meant by a time of day: a night shift's may lie on the day after. */
export const momentOf = (day: Day, clock: string, shift: Shift | undefined) =>
  `${minutesIn(clock) < turn(shift, shift) ? addDays(day, 1) : day} ${clock.slice(0, 5)}:00`

/** The day whose shift somebody is punching for. Who didn't come the day before may still do so while that shift lasts. */
export function dayOfPunch(now: string, before: Planned & { came: boolean }, next: Planned): Day {
  const today = now.slice(0, 10)
  const until = before.came ? turn(before.shift, next.shift) : before.off || !before.shift ? 0 : hours(before.shift).to - DAY
  return minutesIn(now.slice(11)) < until ? addDays(today, -1) : today
}

const AHEAD_MIN = 180
/** His shift is still hours away: he isn't missing, and hasn't come either. */
export const isAhead = (day: Day, { shift }: Planned, now: string) => shift !== undefined && since(day, now) < hours(shift).from - AHEAD_MIN

// ---- what a day was

/** Present, half day, absent, on duty elsewhere, weekly off, holiday, leave, and not marked yet. A working day to come has none. */
export type Code = 'P' | 'HD' | 'A' | 'OD' | 'WO' | 'H' | 'L' | 'NM' | ''

/** What is kept of a day. */
export interface Entry {
  /** The status that somebody has set for good; empty: the times tell. */
  status: string
  /** Somebody has set it, so it holds whatever was planned. */
  by_hand: number
  clock_in: string
  clock_out: string
}
export interface DayLeave {
  /** 1 the first half of the day, 2 the second. */
  half_day: number
  /** How much of it is paid: all, nothing, or one of two halves. */
  is_paid: number
}
interface Facts {
  plan: Planned
  isHoliday?: boolean
  entry?: Entry
  leave?: DayLeave
}
export interface Judged {
  code: Code
  work_min: number
  late_min: number
  early_min: number
  ot_min: number
  /** Parts of the day: worked, on leave, and paid, whether for work, leave or rest. */
  worked: number
  leave: number
  paidLeave: number
  pays: number
}

const beyond = (minutes: number, grace: number) => (minutes > grace ? minutes : 0)

type Times = Pick<Entry, 'clock_in' | 'clock_out'>
/** He has come, and may still punch out. */
const isAtWork = (day: Day, shift: Shift | undefined, { clock_in, clock_out }: Times, now: string) =>
  clock_in !== '' && !clock_out && since(day, now) < DAY + turn(shift, shift)

/** Nothing more comes to a day once it has passed, a night shift with its morning, and he has gone home. */
export const isOver = (day: Day, shift: Shift | undefined, times: Times | undefined, now: string) =>
  since(day, now) >= Math.max(DAY, shift ? hours(shift).to : 0) && !(times && isAtWork(day, shift, times, now))

/** `half`: which half of the day he is on leave. On a free day nobody is late. */
function timesOf(day: Day, shift: Shift | undefined, times: Times, half: number, isFree: boolean, now: string) {
  const { clock_in, clock_out } = times
  const came = since(day, clock_in)
  const isThere = isAtWork(day, shift, times, now)
  const left = clock_out ? since(day, clock_out) : isThere ? since(day, now) : came // whoever forgot to punch out asks for a correction
  const office = Math.max(left - came, 0)
  if (!shift) return { code: 'P' as Code, work_min: office, late_min: 0, early_min: 0, ot_min: 0 }
  const { from, to } = hours(shift)
  const late = isFree || half === 1 ? 0 : Math.max(came - from, 0)
  const early = isFree || half === 2 || !clock_out ? 0 : Math.max(to - left, 0)
  const [late_min, early_min] = [beyond(late, shift.grace_min), beyond(early, shift.early_grace_min)]
  // Half a day has no break. While somebody is there, it comes off what goes beyond half his shift.
  const work_min = office - (half ? 0 : Math.min(shift.break_min, isThere ? Math.max(office - (to - from) / 2, 0) : office))
  const counts = work_min + (late - late_min) + (early - early_min) // what is forgiven costs nobody half a day either
  const code: Code = isThere || counts >= shift.full_day_min ? 'P' : counts >= shift.half_day_min ? 'HD' : 'A'
  return { code, work_min, late_min, early_min, ot_min: Math.max(office - shift.ot_after_min, 0) }
}

const parts: Partial<Record<Code, number>> = { P: 1, OD: 1, HD: 0.5 }

/** What became of a day, as far as that can be said at a moment. */
export function judged(day: Day, { plan: { off, shift }, isHoliday, entry, leave }: Facts, now: string): Judged {
  const free = isHoliday ? 'H' : off ? 'WO' : undefined
  const half = free ? 0 : (leave?.half_day ?? 0)
  const times = entry?.clock_in ? timesOf(day, shift, entry, half, free !== undefined, now) : undefined

  function codeOf(): Code {
    if (entry?.status) return entry.status as Code
    if (free) return times?.code === 'P' ? 'P' : free
    if (leave && !half && !Number(entry?.by_hand)) return 'L'
    if (times) return times.code
    const passed = since(day, now)
    return passed < 0 ? '' : passed < Math.max(DAY, shift ? hours(shift).to : 0) ? 'NM' : 'A'
  }

  const code = codeOf()
  const [worked, rest] = [parts[code] ?? 0, code === 'WO' || code === 'H' ? 1 : 0]
  const away = code === 'L' ? 1 : half && !rest ? 0.5 : 0
  const paidLeave = away * (leave?.is_paid ?? 0)
  const { work_min = 0, late_min = 0, early_min = 0, ot_min = 0 } = times ?? {}
  return { code, work_min, late_min, early_min, ot_min, worked, leave: away, paidLeave, pays: Math.min(worked + paidLeave + rest, 1) }
}

// ---- what a month comes to

/** On a day that pays nothing nobody is late as well. */
const isLateMark = ({ late_min, worked }: Judged) => late_min > 0 && worked > 0

/** What each day pays. So many late marks (`late_count_halfday`) cost half a day: the last of them takes it from its own. */
export function paidFor(days: readonly Judged[], lateMarks: number) {
  let late = 0
  return days.map(day => (isLateMark(day) && ++late % lateMarks === 0 ? day.pays - 0.5 : day.pays))
}

/** Days before somebody joined are missing. Only the first `past` days count: those to come have a code, and nothing more. */
export function monthOf(days: readonly (Judged | undefined)[], { past, lateMarks }: { past: number; lateMarks: number }) {
  const counted = days.slice(0, past).flatMap(day => (day && ((day.code !== '' && day.code !== 'NM') || day.pays > 0) ? day : []))
  const sum = (part: (day: Judged) => number) => counted.reduce((all, day) => all + part(day), 0)
  const daysOf = (code: Code) => counted.filter(day => day.code === code).length
  const payable_days = paidFor(counted, lateMarks).reduce((all, day) => all + day, 0)
  const [L, LP] = [sum(({ leave }) => leave), sum(({ paidLeave }) => paidLeave)]
  return {
    codes: days.map(day => (day && day.code !== 'NM' ? day.code : '')),
    P: daysOf('P'),
    HD: daysOf('HD'),
    A: daysOf('A'),
    OD: daysOf('OD'),
    WO: daysOf('WO'),
    H: daysOf('H'),
    L,
    LP,
    LU: L - LP,
    late: counted.filter(isLateMark).length,
    late_penalty: sum(({ pays }) => pays) - payable_days,
    ot_min: sum(({ ot_min }) => ot_min),
    payable_days,
    lop_days: counted.length - payable_days,
  }
}
export type MonthSums = ReturnType<typeof monthOf>

/** How many days a leave takes: the free ones in it take none. */
export const leaveDays = (from: Day, to: Day, half_day: number, isFree: (day: Day) => boolean) => {
  const days = eachDay(from, to).filter(day => !isFree(day)).length
  return half_day ? Math.min(days, 1) / 2 : days
}

/** How much of a year's leave somebody has earned by a day of that year: the part of it that he has been there, in halves. */
export function leaveEarned(granted: number, joined: Day, until: Day) {
  const [first, last] = [`${until.slice(0, 4)}-01-01`, `${until.slice(0, 4)}-12-31`]
  const served = Math.max(daysFrom(nearest(joined, first, ''), until) + 1, 0)
  return Math.floor((2 * granted * served) / (daysFrom(first, last) + 1)) / 2
}
