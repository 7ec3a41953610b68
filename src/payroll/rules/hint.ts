// Explains below an employee's name how the suggested wage was worked out.
import { type Day, months, slashedDay } from '../../toolkit/rules/calendar.ts'
import { compareMoney, money } from '../../toolkit/rules/inr.ts'
import type { WageHint } from './suggested.ts'

const rate = new Intl.NumberFormat('en-IN', { maximumFractionDigits: 3 })
const monthOf = (day: Day) => `${months[Number(day.slice(5, 7)) - 1]} ${day.slice(0, 4)}`

function found({ wage_type, rate: wage, present, week_off, hours, absent, from, paid_in }: WageHint) {
  const state = present ? 'Present' : week_off ? 'Week off' : 'Not present'
  if (wage_type === 'monthly') {
    if (paid_in) return `${monthOf(from)} salary already in payroll on ${slashedDay(paid_in)}`
    if (!present) return `No attendance in ${monthOf(from)} — nothing to pay`
    return `${monthOf(from)} salary · ₹${rate.format(wage)}/month${absent > 0 ? ` − ${absent} absent day${absent > 1 ? 's' : ''}` : ''}`
  }
  if (wage_type === 'hourly') return present ? `${hours} hr × ₹${rate.format(wage)}/hr` : `${state} · ₹${rate.format(wage)}/hr`
  return `${state} · ₹${rate.format(wage)}/day`
}

/**
 * Returns a `text` that explains the suggested wage, such as "Present · ₹600/day". With `use`, the user may put the suggestion in place of the stored wages.
 * Undefined without a suggestion, or when the stored wages are the same.
 */
export function hintOf(hint: WageHint | undefined, stored: { gross: number } | undefined) {
  if (!hint) return
  if (!stored) return { text: found(hint), use: false }
  if (hint.paid_in || compareMoney(stored.gross, hint.gross) === 0) return
  return { text: `${found(hint)}${hint.entered ? ` + ₹${money(hint.entered)} entered` : ''} = ₹${money(hint.gross)}`, use: true }
}
