// Works out which days each wage pays, and how much of the days is still unpaid. Payroll page, salary sheet and automatic fill all use this, so that each day
// is paid once, at the wage that held on it, however wages are entered.
import { addDays, addMonths, type Day, monthEnd, monthStart, nearest } from '../../toolkit/rules/calendar.ts'
import { compareMoney, isSameRupee, sumOf, toPaise } from '../../toolkit/rules/inr.ts'
import { earnedDays, type WageInMonth } from './earned-days.ts'
import { type Frequency, monthBefore, type Time, timeOf, wholeMonth, ymOf } from './schedule.ts'
import type { Attended } from './suggested.ts'

/** What is stored with a wage about the days that it pays. */
export interface Pays {
  /** The month on whose payslip the wage is printed: "2026-08". */
  pays_for: string
  /** The part of the gross that pays days of the month before. */
  gross_before: number
  /**
   * The part of the gross that was added by hand to a wage filled in automatically, such as overtime: it pays no days. Below 0: taken off by hand, and never
   * made up for.
   */
  gross_extra: number
  /**
   * The wage by which single days are paid: "daily" and 600. Empty for a month's wage entered by hand: it pays the whole month, whatever was left out of it.
   */
  day_type: string
  day_rate: number
  /** The frequency by which the wage was filled in automatically; empty for one entered by hand. */
  filled: string
}
export interface Paid extends Omit<Pays, 'pays_for'> {
  pay_date: Day
  gross: number
  /** The month on whose payslip the wage is printed, worked out where an older program didn't store it. */
  ym: string
}

/** What HR and the books know of an employee's pay. */
export interface Known<Row extends Paid> {
  /** The wages so far, oldest first. */
  wages: readonly Row[]
  wageIn: (ym: string) => WageInMonth
  attended: (wage_type: string, from: Day, to: Day) => readonly Attended[]
  /** True when an amount is the settlement that the employee gets for leaving. */
  isOfExit: (wage: Pick<Paid, 'pay_date' | 'gross'>) => boolean
  /** The first day that an automatic fill may pay for this employee, if there is a schedule. */
  since?: Day | undefined
}

// ---- the month of a wage

/** What else decides for which month a monthly wage is. */
export interface Standing {
  /** True when the month before needs no more wages: they are saved, or the employee has no day in it. */
  isDone: boolean
  joined: Day
  /** The last working day of an employee who leaves. */
  last?: Day | undefined
}
const FROM_DAY = '25'

/**
 * Returns the month, such as "2026-12", that wages entered on `day` pay. Daily and hourly wages pay the month of `day`, a monthly wage the month before. On the
 * last day of a month a monthly wage pays that same month. So it does from the 25th on when the month before is paid already, and even earlier when the
 * employee has joined or left in the month. `his` has what is known of the employee; without it the month before counts as unpaid.
 */
export function monthOfWage(wage_type: string, day: Day, his?: Standing) {
  const [own, before] = [ymOf(day), monthBefore(day)]
  if (wage_type !== 'monthly' || day === monthEnd(day)) return own
  if (!his?.isDone || (his.last !== undefined && his.last < own)) return before
  return day.slice(8) >= FROM_DAY || his.joined.startsWith(own) || (his.last !== undefined && his.last <= day) ? own : before
}

// ---- the days of a wage

/** True for a wage that pays single days of a monthly salary, because it was filled in automatically. */
export const paysDays = ({ day_type }: Pick<Paid, 'day_type'>) => day_type === 'monthly'
/** True for a wage that was filled in automatically. An older program didn't store the frequency. */
export const isFilled = (wage: Paid) => wage.filled !== '' || paysDays(wage)
/** Returns the days that a wage pays. */
function timePaid(wage: Paid): Time {
  const { filled, pay_date: to, ym } = wage
  if (!filled) return { from: paysDays(wage) ? addDays(to, -7) : to, to }
  const time = timeOf(filled as Frequency, to)
  return ymOf(time.to) === ym ? time : wholeMonth(ym)
}
/** Returns the part of a wage that pays days of a month. What was taken off by hand counts as paid. */
const partIn = (ym: string, { ym: own, gross, gross_before, gross_extra }: Paid) =>
  own === ym ? toPaise(gross - gross_before - gross_extra) : gross_before > 0 && monthBefore(`${own}-01`) === ym ? gross_before : 0

/**
 * Returns what these wages, oldest first, leave unpaid of a month's salary. Wages filled in automatically are subtracted. An amount entered by hand pays the
 * whole salary, whatever was left out of it. If it is less than half, it is a bonus and pays nothing, unless it is exactly the rest or the month is over.
 * `partOf`: how much of the month a wage pays. `end`: the month's last day.
 */
function openAfter<Row extends Paid>(wages: readonly Row[], partOf: (wage: Row) => number, salary: number, end: Day) {
  let [open, entered] = [salary, 0]
  for (const [place, row] of wages.entries()) {
    const part = partOf(row)
    if (paysDays(row)) {
      open = toPaise(open - part)
      continue
    }
    entered = toPaise(entered + part)
    if (compareMoney(2 * entered, row.pay_date < end ? salary : open) < 0 && !isSameRupee(entered, open)) continue
    open = wages.slice(0, place).some(paysDays) ? toPaise(open - entered) : 0
    entered = 0
  }
  return open < 1 ? 0 : open
}

const byEnd = (one: { to: Day }, other: { to: Day }) => (one.to < other.to ? -1 : one.to > other.to ? 1 : 0)

/**
 * Returns functions that say which days the wages of one employee have paid. `due` returns what is unpaid of a period, `leftIn` how much of a month new wages
 * can still pay, `paidFor` what was paid for a month, `isPaid` whether the month is fully paid, and `paidTo` the last paid day. `daysToFill` returns the days
 * that an automatic fill would pay, `filledOn` the days that the fill on a given day has paid. `earned` returns what was earned in a period, `wageOn` the wage
 * that held on a day, `hasWage` whether HR has a wage for a month. `settles` is true when an amount is the settlement for leaving, not a wage.
 */
export function paidDays<Row extends Paid>({ wages, wageIn, attended, isOfExit, since }: Known<Row>) {
  const times = new Map(wages.map(wage => [wage, timePaid(wage)]))
  const daysOf = (wage: Row) => times.get(wage)!
  const held = wages.flatMap(wage => (wage.day_rate > 0 ? { to: daysOf(wage).to, wage_type: wage.day_type, wage_rate: wage.day_rate } : [])).sort(byEnd)
  const { wageOn, earned } = earnedDays({ held, wageIn, attended })

  const fills = wages.filter(isFilled)
  const begun = [...(since ? [since] : []), ...fills.map(wage => daysOf(wage).from)].sort().at(0)
  /** True for wages that pay the days since the automatic fill began. Wages entered before may also have paid earlier days. */
  const isSince = (wage: Row) => isFilled(wage) || (wage.day_rate > 0 && fills.length > 0 && wage.pay_date > fills[0]!.pay_date)

  /** True when an amount is only the settlement for leaving. An amount that is also the month's wage counts as the wage. */
  const settles = (wage: Pick<Paid, 'pay_date' | 'gross'>, ym: string) => isOfExit(wage) && !isSameRupee(wage.gross, earned(wholeMonth(ym)).gross)

  /**
   * Returns the wages that paid days of a month, and their sum, without those saved on the day `but`. For a whole month (`isWhole`) wages of that day count too
   * if they pay single days.
   */
  function paidFor(ym: string, but = '', isWhole = true) {
    const entries = wages.filter(wage => (wage.pay_date !== but || (isWhole && paysDays(wage))) && partIn(ym, wage) > 0 && !settles(wage, ym))
    return { entries, paid: sumOf(entries.map(wage => partIn(ym, wage))) }
  }

  /** Returns what each wage has paid of a month, and up to which day. What was taken off by hand counts as paid, as far as the attendance still has it. */
  function partsOf(ym: string, entries: readonly Row[]) {
    const month = wholeMonth(ym)
    const from = nearest(begun ?? '', month.from, month.to)
    let paid = 0
    const ends = entries.map(wage => ({ wage, to: nearest(daysOf(wage).to, '', month.to) })).sort(byEnd)
    return ends.map(({ wage, to }) => {
      const [part, off] = [partIn(ym, wage), wage.ym === ym ? Math.max(-wage.gross_extra, 0) : 0]
      const beyond = off > 0 ? Math.max(paid + part - earned({ from, to }).gross, 0) : 0
      const counts = toPaise(part - Math.min(off, beyond))
      if (isSince(wage)) paid += counts
      return { wage, to, part: counts }
    })
  }
  /** Returns what is unpaid of some days in one month. What later wages have paid stays paid, so the least that is left at the end of any of them counts. */
  function leftOf({ from, to }: Time, entries: readonly Row[]) {
    const parts = partsOf(ymOf(to), entries)
    const leftOn = (day: Day) => earned({ from, to: day }).gross - sumOf(parts.flatMap(one => (one.to <= day ? one.part : [])))
    return Math.min(...[to, ...parts.map(one => one.to)].flatMap(day => (day >= to ? leftOn(day) : [])))
  }

  /** Returns what is unpaid of a month's salary. `but` and `isWhole` leave out wages as in `paidFor`. */
  function openOf(ym: string, but?: Day, isWhole?: boolean) {
    const { entries } = paidFor(ym, but, isWhole)
    const { from, to } = wholeMonth(ym)
    const parts = new Map(partsOf(ym, entries).map(({ wage, part }) => [wage, part]))
    const openIn = (salary: number) => openAfter(entries, wage => parts.get(wage)!, salary, to)
    const isEntered = entries.length > 0 && openIn(wageOn(to).wage_rate) === 0 // for most employees this is enough, and their attendance isn't read
    return isEntered ? 0 : openIn(earned({ from, to }).gross)
  }
  /** True when nothing is left to pay of a month. */
  const isPaid = (ym: string, but?: Day) => paidFor(ym, but).paid > 0 && openOf(ym, but) === 0

  /**
   * Returns what is unpaid of some days. `date`: the day of the new wages, which replace those stored on it. `fills`: the wages are filled in automatically.
   * They pay everything since the automatic fill began that isn't paid yet, however late it was marked and whatever the schedule was.
   */
  function due(time: Time, date?: Day, fills = false) {
    const [all, earner] = [earned(time), wageOn(time.to)]
    const isWhole = earner.wage_type === 'monthly' && time.from === monthStart(time.to) && time.to === monthEnd(time.to)
    /** Returns what is unpaid of days in one month. */
    function left(days: Time) {
      if (all.gross === 0 && !fills) return 0
      const ym = ymOf(days.to)
      const { entries } = paidFor(ym, date, isWhole && !fills)
      const gross = fills ? leftOf(days, entries.filter(isSince)) : earned(days).gross
      const isMonthly = wageOn(days.to).wage_type === 'monthly'
      const open = Math.min(gross, isMonthly ? openOf(ym, date, isWhole && !fills) : leftOf({ from: monthStart(days.to), to: days.to }, entries))
      return open < 1 ? 0 : toPaise(open) // rounding leaves paise
    }
    const first = fills && begun && begun < time.from ? begun : time.from
    const from = nearest(first, `${monthBefore(time.to)}-01`, '')
    const gross_before = ymOf(from) === ymOf(time.to) ? 0 : left({ from, to: monthEnd(from) })
    const gross = toPaise(gross_before + left({ from: nearest(from, monthStart(time.to), ''), to: time.to }))
    return { gross, gross_before, earner, earned: all, isWhole }
  }

  /** Returns how much of a month wages saved on a day can still pay. */
  function leftIn(ym: string, day: Day, fills: boolean) {
    const { from, to } = wholeMonth(ym)
    if (fills && begun && begun > to) return 0
    const { gross, gross_before } = due({ from: nearest((fills && begun) || from, from, to), to }, day, fills)
    return toPaise(gross - gross_before)
  }

  /** Returns the last day paid by the wages before `day`; '' when there are none. */
  const paidTo = (day: Day) => wages.reduce((last, wage) => (wage.pay_date < day && daysOf(wage).to > last ? daysOf(wage).to : last), '')
  /** Returns the days that an automatic fill on `day` pays. One wage pays days of at most two months: after a longer break the oldest two come first. */
  function daysToFill(frequency: Frequency, day: Day): Time {
    const time = timeOf(frequency, day)
    const second = (from: Day) => addMonths(monthStart(from), 1)
    let first = paidTo(day) || (begun && begun < time.from ? begun : time.from)
    while (second(first) < monthStart(time.to) && leftIn(ymOf(first), day, true) === 0) first = second(first)
    return second(first) < monthStart(time.to) ? wholeMonth(ymOf(second(first))) : time
  }

  /** Returns the days paid by the wages that were filled in automatically on a day; undefined when there are none. */
  function filledOn(day: Day) {
    const stored = wages.find(({ pay_date }) => pay_date === day)
    return stored?.filled ? daysOf(stored) : undefined
  }

  const hasWage = (ym: string) => wageIn(ym).hasWage
  return { wages, hasWage, wageOn, earned, settles, paidFor, isPaid, due, leftIn, paidTo, daysToFill, filledOn }
}
export type PaidDays<Row extends Paid> = ReturnType<typeof paidDays<Row>>
