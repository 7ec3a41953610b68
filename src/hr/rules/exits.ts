// Somebody leaves: where that stands, and what is still owed, by whom.
import { addDays, type Day, isDay } from '../../toolkit/rules/calendar.ts'
import { isSameRupee, sumOf, toPaise } from '../../toolkit/rules/inr.ts'
import { yearsSince } from './days.ts'
import { listIn } from './settings.ts'
import type { Tone } from './tones.ts'

/** By stage: its name, its tone, and what the employee then is. */
export const exitStages: Record<string, readonly [label: string, tone: Tone, emp_stat: string]> = {
  0: ['Initiated', 'off', '1'],
  1: ['Notice period', 'warn', '2'],
  2: ['Clearance', 'info', '2'],
  3: ['Settled (exited)', 'good', '3'],
  4: ['Withdrawn', 'bad', '1'],
}
export const [SETTLED, WITHDRAWN] = ['3', '4']
/** He hasn't left, and hasn't thought better of it. */
export const isUnderWay = (status: string) => ['0', '1', '2'].includes(status)
export const exitTypes = {
  resignation: 'Resignation',
  termination: 'Termination',
  retirement: 'Retirement',
  contract_end: 'Contract end',
  absconding: 'Absconding',
}

export interface ClearanceItem {
  task: string
  done: number
}
export const settlementFields = {
  pending_salary: 'Unpaid salary (NIVRA payroll)',
  leave_encash_days: 'Leave encashment days',
  leave_encash_amt: 'Leave encashment ₹',
  gratuity: 'Gratuity ₹',
  bonus: 'Bonus ₹',
  other_earn: 'Other earnings ₹',
  adv_recovery: 'Advance recovery ₹ (NIVRA)',
  notice_recovery: 'Notice-pay recovery ₹',
  other_ded: 'Other deductions ₹',
} as const
export type Settlement = Record<keyof typeof settlementFields, number>

export interface ExitForm extends Settlement {
  emp_id: number
  exit_type: string
  status: string
  resign_date: Day
  notice_days: number
  lwd: Day
  reason: string
  settled_on: Day
  exit_interview: string
  remarks: string
}
export interface Exit extends ExitForm {
  id: number
  emp_id: number
  emp_name: string
  emp_code: string
  desig_name: string
  doj: Day
  net_settlement: number
  clearance: ClearanceItem[]
}
/** What the books and HR know of it. */
export interface SettlementFound extends Pick<Settlement, 'pending_salary' | 'leave_encash_days' | 'leave_encash_amt' | 'gratuity' | 'adv_recovery'> {
  service_years: number
  monthly_gross: number
  /** Earned so far, and not in payroll yet: unpaid salary lacks it. */
  to_enter?: number
}

const given = ['pending_salary', 'leave_encash_amt', 'gratuity', 'bonus', 'other_earn'] as const
const taken = ['adv_recovery', 'notice_recovery', 'other_ded'] as const
/** What isn't a number counts as nothing; below 0 he owes the company. */
export const netOf = (amounts: Partial<Record<keyof Settlement, unknown>>) => {
  const sum = (names: readonly (keyof Settlement)[]) => names.reduce((all, name) => all + (Number(amounts[name]) || 0), 0)
  return toPaise(sum(given) - sum(taken))
}

export const besideWages = ['leave_encash_amt', 'gratuity', 'bonus', 'other_earn'] as const
/** Whether an amount is, to the rupee, something that an exit pays beside wages, or all of it together. */
export function isSettlement(gross: number, exit: Pick<Settlement, (typeof besideWages)[number]>) {
  const amounts = besideWages.map(name => exit[name])
  return [...amounts, sumOf(amounts)].some(amount => amount > 0 && isSameRupee(amount, gross))
}

const NOTICE_DAYS = 30
/** Without a setting a month holds. */
export const noticeDays = (settings: Partial<Record<string, string>>) =>
  settings.notice_days_default?.trim() ? Number(settings.notice_days_default) || 0 : NOTICE_DAYS
export const lastDay = (resigned: Day, notice: number | string) => (isDay(resigned) ? addDays(resigned, Math.round(Number(notice) || 0)) : '')
export const yearsBetween = (doj: Day, lwd: Day) => (doj ? Math.max(yearsSince(doj, lwd), 0) : 0)

/** What is to be handed over; of an exit without any the company's own list, as it is now. */
export const clearanceOf = (own: readonly ClearanceItem[] | undefined, settings: Partial<Record<string, string>>): readonly ClearanceItem[] =>
  own && own.length > 0 ? own : listIn<string>(settings.exit_checklist).map(task => ({ task: String(task), done: 0 }))
