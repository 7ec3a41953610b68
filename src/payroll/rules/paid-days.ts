// Works out which days each wage pays, and how much of the days is still unpaid. Payroll page, salary sheet and automatic fill all use this, so that each day
// is paid once, at the wage that held on it, however wages are entered.
import { addDays, addMonths, type Day, monthEnd, monthStart, nearest } from '../../toolkit/rules/calendar.ts'
import { compareMoney, isSameRupee, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { earnedDays, type WageInMonth } from './earned-days.ts'
import { type Frequency, monthBefore, type Period, periodOfFill, wholeMonth, ymOf } from './schedule.ts'
import type { Attended, Earned, Earner } from './suggested.ts'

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
  /** Returns the wage that HR has for a month. */
  wageIn: (ym: string) => WageInMonth
  /** Returns the attendance of a period, with the minutes that count for this type of wage. */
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
 * Returns the month that a wage entered on `day` pays, such as "2026-12". Daily and hourly wages pay the month of `day`, and so do monthly wages on the last
 * day of a month. Earlier in a month, a monthly wage pays the month before. When the month before is already paid (`isDone`), wages from the 25th on pay the
 * month of `day`. So do earlier wages, if the employee has joined or left in the month of `day`. An employee who left before that month still gets the month
 * before.
 */
export function monthOfWage(wage_type: string, day: Day, standing?: Standing) {
  const [own, before] = [ymOf(day), monthBefore(day)]
  if (wage_type !== 'monthly' || day === monthEnd(day)) return own
  if (!standing?.isDone || (standing.last !== undefined && standing.last < own)) return before
  return day.slice(8) >= FROM_DAY || standing.joined.startsWith(own) || (standing.last !== undefined && standing.last <= day) ? own : before
}

// ---- the days of a wage

/** True for a wage that pays single days of a monthly salary, because it was filled in automatically. */
export const paysDays = ({ day_type }: Pick<Paid, 'day_type'>) => day_type === 'monthly'
/** True for a wage that was filled in automatically. An older program didn't store the frequency. */
export const isFilled = (wage: Paid) => wage.filled !== '' || paysDays(wage)
/** Returns the days that a wage pays. */
function timePaid(wage: Paid): Period {
  const { filled, pay_date: to, ym } = wage
  if (!filled) return { from: paysDays(wage) ? addDays(to, -7) : to, to }
  const time = periodOfFill(filled as Frequency, to)
  return ymOf(time.to) === ym ? time : wholeMonth(ym)
}
/** Returns the part of a wage that pays days of a month. What was taken off by hand counts as paid. */
const partIn = (ym: string, { ym: own, gross, gross_before, gross_extra }: Paid) =>
  own === ym ? roundMoney(gross - gross_before - gross_extra) : gross_before > 0 && monthBefore(`${own}-01`) === ym ? gross_before : 0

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
      open = roundMoney(open - part)
      continue
    }
    entered = roundMoney(entered + part)
    if (compareMoney(2 * entered, row.pay_date < end ? salary : open) < 0 && !isSameRupee(entered, open)) continue
    open = wages.slice(0, place).some(paysDays) ? roundMoney(open - entered) : 0
    entered = 0
  }
  return open < 1 ? 0 : open
}

const byEnd = (one: { to: Day }, other: { to: Day }) => (one.to < other.to ? -1 : one.to > other.to ? 1 : 0)

/** What is unpaid of a period. */
export interface Unpaid {
  gross: number
  /** The part of `gross` for days of the month before. */
  gross_before: number
  /** The wage that held on the last day. */
  earner: Earner
  /** What was earned in the period, whether it is paid or not. */
  earned: Earned
  /** The period is a whole month of a monthly wage. */
  isWhole: boolean
}
/** The days that one employee's wages have paid, and what is still unpaid. */
export interface PaidDays<Row extends Paid> {
  /** The wages so far, oldest first. */
  wages: readonly Row[]
  /** True when HR has a wage for this month. */
  hasWage: (ym: string) => boolean
  /** Returns the wage that held on a day. */
  wageOn: (day: Day) => Earner
  /** Returns what was earned in a period, each day by the wage that held on it. */
  earned: (period: Period) => Earned
  /** True when an amount is only the settlement for leaving. An amount that is also the wage of the month `ym` counts as the wage. */
  isSettlement: (wage: Pick<Paid, 'pay_date' | 'gross'>, ym: string) => boolean
  /**
   * Returns the wages that paid days of a month, and in `paid` how much of it, without those saved on the day `but`. For a whole month (`isWhole`) wages of
   * that day count too if they pay single days.
   */
  paidFor: (ym: string, but?: Day, isWhole?: boolean) => { entries: Row[]; paid: number }
  /** True when nothing is left to pay of a month. Wages saved on the day `but` don't count. */
  isPaid: (ym: string, but?: Day) => boolean
  /**
   * Returns what is unpaid of a period. `date`: the day of the new wages, which replace those stored on it. `fills`: the wages are filled in automatically.
   * They pay everything since the automatic fill began that isn't paid yet, however late it was marked and whatever the schedule was.
   */
  unpaidIn: (period: Period, date?: Day, fills?: boolean) => Unpaid
  /** Returns how much of a month wages saved on a day can still pay. */
  leftToPay: (ym: string, day: Day, fills: boolean) => number
  /** Returns the last day paid by the wages before `day`; '' when there are none. */
  lastPaidBefore: (day: Day) => Day
  /** Returns the days that an automatic fill on `day` pays. One wage pays days of at most two months: after a longer break the oldest two come first. */
  daysToFill: (frequency: Frequency, day: Day) => Period
  /** Returns the days paid by the wages that were filled in automatically on a day; undefined when there are none. */
  daysFilledOn: (day: Day) => Period | undefined
}

/** Returns functions about one employee's wages: which days they have paid, and what is still unpaid. */
export function paidDays<Row extends Paid>({ wages, wageIn, attended, isOfExit, since }: Known<Row>): PaidDays<Row> {
  const times = new Map(wages.map(wage => [wage, timePaid(wage)]))
  const daysOf = (wage: Row) => times.get(wage)!
  const held = wages.flatMap(wage => (wage.day_rate > 0 ? { to: daysOf(wage).to, wage_type: wage.day_type, wage_rate: wage.day_rate } : [])).sort(byEnd)
  const { wageOn, earned } = earnedDays({ paidWages: held, wageIn, attended })

  const fills = wages.filter(isFilled)
  const begun = [...(since ? [since] : []), ...fills.map(wage => daysOf(wage).from)].sort().at(0)
  /** True for wages that pay the days since the automatic fill began. Wages entered before may also have paid earlier days. */
  const isSince = (wage: Row) => isFilled(wage) || (wage.day_rate > 0 && fills.length > 0 && wage.pay_date > fills[0]!.pay_date)

  const isSettlement = (wage: Pick<Paid, 'pay_date' | 'gross'>, ym: string) => isOfExit(wage) && !isSameRupee(wage.gross, earned(wholeMonth(ym)).gross)

  function paidFor(ym: string, but = '', isWhole = true) {
    const entries = wages.filter(wage => (wage.pay_date !== but || (isWhole && paysDays(wage))) && partIn(ym, wage) > 0 && !isSettlement(wage, ym))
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
      const counts = roundMoney(part - Math.min(off, beyond))
      if (isSince(wage)) paid += counts
      return { wage, to, part: counts }
    })
  }
  /** Returns what is unpaid of some days in one month. What later wages have paid stays paid, so the least that is left at the end of any of them counts. */
  function leftOf({ from, to }: Period, entries: readonly Row[]) {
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
  const isPaid = (ym: string, but?: Day) => paidFor(ym, but).paid > 0 && openOf(ym, but) === 0

  function unpaidIn(time: Period, date?: Day, fills = false) {
    const [all, earner] = [earned(time), wageOn(time.to)]
    const isWhole = earner.wage_type === 'monthly' && time.from === monthStart(time.to) && time.to === monthEnd(time.to)
    /** Returns what is unpaid of days in one month. */
    function left(days: Period) {
      if (all.gross === 0 && !fills) return 0
      const ym = ymOf(days.to)
      const { entries } = paidFor(ym, date, isWhole && !fills)
      const gross = fills ? leftOf(days, entries.filter(isSince)) : earned(days).gross
      const isMonthly = wageOn(days.to).wage_type === 'monthly'
      const open = Math.min(gross, isMonthly ? openOf(ym, date, isWhole && !fills) : leftOf({ from: monthStart(days.to), to: days.to }, entries))
      return open < 1 ? 0 : roundMoney(open) // rounding leaves paise
    }
    const first = fills && begun && begun < time.from ? begun : time.from
    const from = nearest(first, `${monthBefore(time.to)}-01`, '')
    const gross_before = ymOf(from) === ymOf(time.to) ? 0 : left({ from, to: monthEnd(from) })
    const gross = roundMoney(gross_before + left({ from: nearest(from, monthStart(time.to), ''), to: time.to }))
    return { gross, gross_before, earner, earned: all, isWhole }
  }

  function leftToPay(ym: string, day: Day, fills: boolean) {
    const { from, to } = wholeMonth(ym)
    if (fills && begun && begun > to) return 0
    const { gross, gross_before } = unpaidIn({ from: nearest((fills && begun) || from, from, to), to }, day, fills)
    return roundMoney(gross - gross_before)
  }

  const lastPaidBefore = (day: Day) => wages.reduce((last, wage) => (wage.pay_date < day && daysOf(wage).to > last ? daysOf(wage).to : last), '')
  function daysToFill(frequency: Frequency, day: Day): Period {
    const time = periodOfFill(frequency, day)
    const second = (from: Day) => addMonths(monthStart(from), 1)
    let first = lastPaidBefore(day) || (begun && begun < time.from ? begun : time.from)
    while (second(first) < monthStart(time.to) && leftToPay(ymOf(first), day, true) === 0) first = second(first)
    return second(first) < monthStart(time.to) ? wholeMonth(ymOf(second(first))) : time
  }

  function daysFilledOn(day: Day) {
    const stored = wages.find(({ pay_date }) => pay_date === day)
    return stored?.filled ? daysOf(stored) : undefined
  }

  const hasWage = (ym: string) => wageIn(ym).hasWage
  return { wages, hasWage, wageOn, earned, isSettlement, paidFor, isPaid, unpaidIn, leftToPay, lastPaidBefore, daysToFill, daysFilledOn }
}
