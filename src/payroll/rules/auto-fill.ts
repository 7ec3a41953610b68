// The texts about wages that are filled in automatically.
import { addDays, addMonths, type Day, monthNames, monthStart, slashedDay } from '../../toolkit/rules/calendar.ts'
import type { AutoState, Filled, OwnSchedule } from '../operations.ts'
import { fillDays, nextDue, type Schedule, scheduleInWords } from './schedule.ts'

/** Returns the days that were filled in, each once, oldest first. */
export const filledDays = ({ created, emp_created }: Filled) => [...new Set([...created, ...(emp_created ?? [])].flatMap(({ date }) => date || []))].sort()

/** "Payroll auto-saved for 3 dates (latest 19/12/2026)". `days` has the oldest first. */
export const savedMessage = (days: readonly Day[]) =>
  `Payroll auto-saved for ${days.length === 1 ? slashedDay(days[0]!) : `${days.length} dates (latest ${slashedDay(days.at(-1)!)})`}`

/** Returns the employees who have a schedule of their own, without those who are never filled in. */
export const withOwnSchedule = <Row extends Pick<OwnSchedule, 'mode'>>(employees: readonly Row[]) => employees.filter(({ mode }) => mode !== 'off')

/**
 * Returns a short `text` about the automatic fill of wages: "Auto fill: every Saturday · next 26/12/2026". `isLit` is true when wages are filled in for at
 * least one employee. `state` is null when the server can't be reached.
 */
export function pillOf(state: AutoState | null) {
  if (!state) return { text: 'Auto fill: server not reachable · Retry', isLit: false }
  const { settings, next_due_date, employees } = state
  const own = withOwnSchedule(employees ?? []).length
  const ending = own > 0 ? ` · ${own} employee-wise` : ''
  if (!settings?.enabled) return { text: `Auto fill: Off${ending}`, isLit: own > 0 }
  return {
    text: `Auto fill: ${scheduleInWords({ ...settings, ...fillDays(settings) })}${next_due_date ? ` · next ${slashedDay(next_due_date)}` : ''}${ending}`,
    isLit: true,
  }
}

const adjust = 'Change any amount and press Save Payroll to adjust it.'
/**
 * Returns the sentences for a day whose wages were filled in automatically. One is about the fill for all employees, one about employees with a schedule of
 * their own. Empty when a user has entered all wages.
 */
export function bannerLines({ log, emp_log }: Pick<AutoState, 'log' | 'emp_log'>, day: Day) {
  const main = log.find(({ payroll_date }) => payroll_date === day)
  const names = emp_log.filter(({ payroll_date }) => payroll_date === day).map(({ emp_name, emp_id }) => emp_name || `#${emp_id}`)
  return [
    ...(main ? [`This payroll was auto-filled from ${main.src_date ? slashedDay(main.src_date) : 'Harlo attendance'}. ${adjust}`] : []),
    ...(names.length > 0 ? [`Auto-filled by employee-wise schedule: ${names.join(', ')}.${main ? '' : ` ${adjust}`}`] : []),
  ]
}

interface Previewed extends Schedule {
  enabled: boolean
  start_date: Day
}
/**
 * Explains what the automatic fill will do with the typed settings. `lines`: sentences that say when the fill runs next, and which days it pays. `isWrong`:
 * there is nothing to fill in, neither saved wages to copy nor a salary in HR.
 */
export function previewOf({ enabled, start_date, ...schedule }: Previewed, state: Pick<AutoState, 'last_entry_date' | 'wage_count'> | null, now: Day) {
  if (!enabled) return { lines: ['Auto fill is off. Payroll is saved only when you press Save Payroll.'] }
  if (!start_date) return { lines: ['Choose the date auto fill should start from.'] }
  const next = nextDue(schedule, start_date > now ? start_date : now)
  const { last_entry_date, wage_count = 0 } = state ?? {}
  const says = `${scheduleInWords(schedule).replace(/^./, first => first.toUpperCase())} — next auto entry on ${slashedDay(next)}`
  const isWrong = !last_entry_date && !wage_count
  const source = last_entry_date
    ? `, copying the latest saved payroll (currently ${slashedDay(last_entry_date)}).`
    : wage_count
      ? '.'
      : '. Save one payroll entry first — auto fill copies the latest saved payroll.'
  const month = addMonths(monthStart(next), -1)
  const periods = {
    daily: 'that day',
    weekly: `the 7 days before the entry date (e.g. ${slashedDay(next)} pays ${slashedDay(addDays(next, -7))} – ${slashedDay(addDays(next, -1))})`,
    monthly: `the last completed month (once per month) (e.g. ${slashedDay(next)} pays ${monthNames[Number(month.slice(5, 7)) - 1]} ${month.slice(0, 4)})`,
  }
  return {
    isWrong,
    lines: [
      `${says}${source}`,
      ...(wage_count
        ? [`${wage_count} employee(s) with an Harlo salary: Gross from attendance for ${periods[schedule.frequency]}. Week offs are not deducted.`]
        : []),
      ...(start_date <= now ? [`Empty due dates from ${slashedDay(start_date)} up to today are filled as soon as you save.`] : []),
    ],
  }
}
