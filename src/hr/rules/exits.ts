// An employee's exit: its stages, the notice, the clearance and the final settlement.
import { addDays, type Day, isDay } from '../../toolkit/rules/calendar.ts'
import { isSameRupee, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { yearsSince } from './days.ts'
import { boxTexts } from './employee.ts'
import { listIn } from './settings.ts'
import type { Tone } from './tones.ts'

/** The stages of an exit. `emp_stat` is the employee's state in each. */
export const exitStages: Record<string, readonly [label: string, tone: Tone, emp_stat: string]> = {
  0: ['Initiated', 'off', '1'],
  1: ['Notice period', 'warn', '2'],
  2: ['Clearance', 'info', '2'],
  3: ['Settled (exited)', 'good', '3'],
  4: ['Withdrawn', 'bad', '1'],
}
export const [SETTLED, WITHDRAWN] = ['3', '4']
/** Returns the stage of an exit; '0' for one that Nivra doesn't know. */
export const stageIn = ({ status }: { status: string }) => (Object.hasOwn(exitStages, status) ? status : '0')
/** True until the employee has left or has withdrawn the resignation. */
export const isUnderWay = (status: string) => ['0', '1', '2'].includes(status)
export const exitTypes = {
  resignation: 'Resignation',
  termination: 'Termination',
  retirement: 'Retirement',
  contract_end: 'Contract end',
  absconding: 'Absconding',
}

/** A task before the employee leaves, such as returning the laptop. */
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
/** An exit as the form saves it. `id`: 0 for a new exit. */
export interface ExitToSave extends ExitForm {
  clearance: ClearanceItem[]
  id: number
}
/** Returns an exit as servers take it. */
export function exitSent({ clearance, id, ...form }: ExitToSave): ExitToSave {
  return { ...form, ...boxTexts(form, name => name in settlementFields), clearance, id }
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
/** The amounts of a settlement that books and HR can work out. */
export interface SettlementFound extends Pick<Settlement, 'pending_salary' | 'leave_encash_days' | 'leave_encash_amt' | 'gratuity' | 'adv_recovery'> {
  service_years: number
  monthly_gross: number
  /** What was earned but isn't in payroll yet, and so isn't part of `pending_salary`. */
  to_enter?: number
}

const given = ['pending_salary', 'leave_encash_amt', 'gratuity', 'bonus', 'other_earn'] as const
const taken = ['adv_recovery', 'notice_recovery', 'other_ded'] as const
/** Returns what an employee gets for leaving, less what is kept back. Below 0 the employee owes the company. A text that is no number counts as 0. */
export const netSettlement = (amounts: Partial<Record<keyof Settlement, unknown>>) => {
  const sum = (names: readonly (keyof Settlement)[]) => names.reduce((all, name) => all + (Number(amounts[name]) || 0), 0)
  return roundMoney(sum(given) - sum(taken))
}

/** The amounts that an exit pays in addition to wages. */
export const besideWages = ['leave_encash_amt', 'gratuity', 'bonus', 'other_earn'] as const
/** True when `gross` is an amount that the exit pays in addition to wages, such as the gratuity. Also true for the sum of these amounts. Paise don't matter. */
export function isSettlementAmount(gross: number, exit: Pick<Settlement, (typeof besideWages)[number]>) {
  const amounts = besideWages.map(name => exit[name])
  return [...amounts, sumOf(amounts)].some(amount => amount > 0 && isSameRupee(amount, gross))
}

const NOTICE_DAYS = 30
/** Returns the company's notice period in days, 30 without a setting. */
export const noticeDays = (settings: Partial<Record<string, string>>) =>
  settings.notice_days_default?.trim() ? Number(settings.notice_days_default) || 0 : NOTICE_DAYS
/** Returns the last working day: `notice` days after the resignation, '' when the day of the resignation is missing. */
export const lastDay = (resigned: Day, notice: number | string) => (isDay(resigned) ? addDays(resigned, Math.round(Number(notice) || 0)) : '')
/** Returns the whole years of service; 0 when the day of joining is missing. */
export const yearsBetween = (doj: Day, lwd: Day) => (doj ? Math.max(yearsSince(doj, lwd), 0) : 0)

/** Returns the tasks of an exit, each with whether it is done. An exit without tasks gets those of the company's settings. */
export const clearanceOf = (own: readonly ClearanceItem[] | undefined, settings: Partial<Record<string, string>>): readonly ClearanceItem[] =>
  own && own.length > 0 ? own : listIn<string>(settings.exit_checklist).map(task => ({ task: String(task), done: 0 }))
