// Says what is stored with new wages about the days that they pay, whether they are filled in automatically or entered by a user.
import { addDays, type Day, monthEnd, monthStart } from '../../toolkit/rules/calendar.ts'
import { compareMoney, isSameRupee, roundMoney } from '../../toolkit/rules/inr.ts'
import { isFilled, type Paid, type PaidDays, type Pays, paysDays } from './paid-days.ts'
import { type Frequency, monthBefore, type Period, periodOfFill, wholeMonth, ymOf } from './schedule.ts'

/** The days that the employee's wages have paid so far. */
type PaidSoFar = PaidDays<Paid>

/** Returns the wage by which a day is paid. It is stored with the wages, because it may rise later. */
const byDays = ({ wageOn }: PaidSoFar, day: Day) => ({ day_type: wageOn(day).wage_type, day_rate: wageOn(day).wage_rate })

/**
 * For wages that are filled in automatically, returns the fields about the days that the wages pay. `gross_before`: the part of the gross that pays the month
 * before.
 */
export const storedWhenFilled = (paidSoFar: PaidSoFar, frequency: Frequency, { to }: Period, gross_before: number): Pays => ({
  pays_for: ymOf(to),
  gross_before,
  gross_extra: 0,
  ...byDays(paidSoFar, to),
  filled: frequency,
})

/**
 * Returns what is stored with a wage entered by hand that is just what the automatic fill would have paid for a day or a week of a monthly salary. Undefined
 * for any other amount: that is a bonus, or the month.
 */
function asFilled(his: PaidSoFar, day: Day, gross: number) {
  const frequency = his.wages.findLast(wage => isFilled(wage) && wage.pay_date < day)?.filled as Frequency | '' | undefined
  if (!frequency || frequency === 'monthly' || his.wageOn(day).wage_type !== 'monthly') return
  const time = periodOfFill(frequency, day)
  const own = his.unpaidIn(time, day, true)
  if (gross > 0 && isSameRupee(gross, own.gross)) return storedWhenFilled(his, frequency, time, own.gross_before)
}

/**
 * Returns what is stored when a user changes wages that were filled in automatically. An addition, such as overtime, pays no days, and a cut stays. But an
 * addition of exactly the month's rest, as the salary sheet makes it, pays the month.
 */
function changed({ unpaidIn, daysFilledOn }: PaidSoFar, stored: Paid, gross: number): Partial<Pays> {
  const { pay_date, ym } = stored
  const rest = pay_date === monthEnd(`${ym}-01`) ? unpaidIn(wholeMonth(ym)).gross : 0
  if (rest > 0 && isSameRupee(gross - stored.gross, rest)) return { filled: '' }
  const now = unpaidIn(daysFilledOn(pay_date)!, pay_date, true)
  if (isSameRupee(gross, now.gross)) return { gross_before: now.gross_before, gross_extra: 0 }
  return { gross_extra: roundMoney(stored.gross_extra + gross - stored.gross) }
}

/**
 * Returns what is stored with daily or hourly wages entered by hand. They first pay what is open of the month before, for weeks are often paid some days
 * later. They stay in their own month if they pay that day alone, on a month's last day, or if the month before has no wages, unless they are more than was
 * earned in it so far.
 */
function entered({ wages, earned, paidFor, leftToPay }: PaidSoFar, day: Day, gross: number, register: Day) {
  const [own, before] = [ymOf(day), monthBefore(day)]
  const earnedFrom = (from: Day) => earned({ from, to: day }).gross
  const isUnpaid = paidFor(before, day).paid === 0
  const mayBeOwn = day === monthEnd(day) || compareMoney(gross, earnedFrom(day)) === 0 || isUnpaid
  const isOwn = mayBeOwn && compareMoney(gross, earnedFrom(monthStart(day))) <= 0
  const open = isOwn ? 0 : leftToPay(before, day, wages.some(isFilled))
  // A company's first wages in Nivra can also pay for days before `first`, which don't count here. That part is `extra`, and pays no later days.
  // Wages are the first ones in the week in which attendance begins. They also are if the month before has no wages, and these are less than two thirds of it:
  // then they pay a week or two of that month, and the rest of it was paid elsewhere.
  const first = register > addDays(day, -7) && register <= day ? register : isUnpaid && 3 * gross < 2 * open ? monthStart(day) : undefined
  const extra = first ? roundMoney(gross - earnedFrom(first)) : 0
  if (extra > 0) return { pays_for: own, gross_before: 0, gross_extra: extra }
  return compareMoney(gross, open) > 0 ? { pays_for: own, gross_before: open, gross_extra: 0 } : { pays_for: before, gross_before: 0, gross_extra: 0 }
}

/**
 * Returns the part of a wage that pays the month before, when an employee leaves before that month is paid and gets it together with the last days. 0 for any
 * other amount.
 */
function beforeLeaving({ unpaidIn }: PaidSoFar, day: Day, gross: number) {
  const [before, own] = [monthBefore(day), ymOf(day)].map(ym => unpaidIn(wholeMonth(ym), day).gross) as [number, number]
  return before > 0 && own > 0 && isSameRupee(gross, before + own) ? before : 0
}

/**
 * For wages that a user enters on `day`, returns the fields about the days that the wages pay. Fields that stay as stored are missing. `monthFor` returns the
 * month that a monthly wage pays; `isSettled`: the wage is a settlement for leaving. `attendanceSince`: the company's first day with attendance.
 */
export function storedWhenEntered(
  paidSoFar: PaidSoFar,
  day: Day,
  gross: number,
  { monthFor, attendanceSince }: { monthFor: (isSettled: boolean) => string; attendanceSince: Day },
): Partial<Pays> {
  const { wages, hasWage, wageOn, isSettlement, paidFor, unpaidIn } = paidSoFar
  const stored = wages.find(({ pay_date }) => pay_date === day)
  const isSame = stored !== undefined && compareMoney(stored.gross, gross) === 0
  if (stored?.filled && hasWage(stored.ym)) return isSame ? {} : changed(paidSoFar, stored, gross)
  const isSettled = [monthBefore(day), ymOf(day)].every(ym => isSettlement({ pay_date: day, gross }, ym))
  const pays_for = stored?.ym ?? monthFor(isSettled)
  const isByDays = hasWage(pays_for) && wageOn(day).wage_type !== 'monthly'
  if (isByDays && !isSame && !isSettled && gross !== 0) return { ...entered(paidSoFar, day, gross, attendanceSince), ...byDays(paidSoFar, day) }
  const gross_before = isSame || gross <= 0 || wageOn(day).wage_type !== 'monthly' ? 0 : beforeLeaving(paidSoFar, day, gross)
  if (gross_before > 0) return { pays_for: ymOf(day), gross_before, gross_extra: 0, day_type: '', day_rate: 0 }
  // Without a wage in HR, wages repeat themselves until a user sets one to 0. `gross_extra` then has its former amount, below 0.
  if (stored) return { pays_for, ...(!isSame && wageOn(day).wage_rate === 0 && { gross_extra: gross === 0 ? -stored.gross : 0 }) }
  const isRest = gross > 0 && paidFor(pays_for, day).entries.some(paysDays) && isSameRupee(gross, unpaidIn(wholeMonth(pays_for), day).gross)
  const rate = isRest ? byDays(paidSoFar, monthEnd(`${pays_for}-01`)) : { day_type: '', day_rate: 0 }
  return asFilled(paidSoFar, day, gross) ?? { pays_for, gross_before: 0, gross_extra: 0, ...rate }
}
