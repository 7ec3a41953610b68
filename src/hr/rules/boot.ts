// The record that every page of HR reads first: the user's role, the employees, and the lists to choose from.

import type { Day } from '../../toolkit/rules/calendar.ts'
import { type HrRole, isRole } from './roles.ts'
import type { Tone } from './tones.ts'

/** The states of an employee. Employees in state 1 and 2 work here. */
export const empStats: Record<number, readonly [label: string, tone: Tone]> = {
  1: ['Active', 'good'],
  2: ['Notice period', 'warn'],
  3: ['Exited', 'off'],
  0: ['Inactive', 'bad'],
}
/** Returns label and colour of an employee's state, such as "Notice period"; an unknown state counts as active. */
export const statOf = (stat: unknown) => empStats[Number(stat) || 0] ?? empStats[1]!
/** True for employees who work here, also during their notice period. */
export const isWorking = ({ emp_stat }: { emp_stat: number }) => emp_stat === 1 || emp_stat === 2

/** An employee. An ordinary employee gets only what the organisation chart shows of colleagues: the other fields are empty. */
export interface HrEmployee {
  emp_id: number
  emp_name: string
  emp_code: string
  phone: string
  email: string
  emp_stat: number
  emp_type: string
  dept_id: number
  dept_name: string
  desig_id: number
  desig_name: string
  branch_id: number
  branch_name: string
  /** 0 for the company's first shift. */
  shift_id: number
  shift_name: string
  /** The free weekdays, joined by commas ("0,6"); null for the company's own. */
  week_off: string | null
  /** The manager's `emp_id`, 0 for none. */
  reports_to: number
  reports_to_name: string
  doj: Day
  uan_no: string
  esi_no: string
  /** The login of this employee, 0 for none. */
  user_id: number
  login_user: string
}
export interface Department {
  id: number
  dept_name: string
  dept_code: string
  parent_id: number
  head_emp_id: number
  descr: string
}
export interface Designation {
  id: number
  desig_name: string
  dept_id: number
  grade: string
  level_no: number
}
export interface EmpType {
  id: number
  type_code: string
  type_name: string
}
export interface Branch {
  id: number
  branch_name: string
  branch_code: string
  address: string
  lat: string
  lng: string
  geo_radius_m: number
}
export interface Shift {
  id: number
  shift_name: string
  /** "09:00:00" */
  start_time: string
  end_time: string
  grace_min: number
  early_grace_min: number
  break_min: number
  full_day_min: number
  half_day_min: number
  ot_after_min: number
  color: string
  is_night: number
}
export interface LeaveType {
  id: number
  lt_name: string
}

export interface Boot {
  user: { name: string }
  role: HrRole
  role_label: string
  /** The employee whose login this is; null when the login isn't linked. */
  me: { emp_id: number; emp_name: string } | null
  /** The user has left the company, and sees only payslips and letters. */
  has_left?: true
  org: { org_name: string }
  employees: HrEmployee[]
  departments: Department[]
  designations: Designation[]
  emp_types: EmpType[]
  branches: Branch[]
  /** The first one is the shift of employees without one. */
  shifts: Shift[]
  leave_types: LeaveType[]
  settings: Partial<Record<string, string>>
}

/** The record as a server sends it. */
export type BootTold = Omit<Boot, 'user' | 'org'> & { user: Boot['user'] | null; org: Boot['org'] | null }
/** Returns `boot` as pages read it, whatever the server has left out: a login may have no name, and an unknown role sees what a viewer does. */
export const wholeBoot = (boot: BootTold): Boot => ({
  ...boot,
  user: boot.user ?? { name: '' },
  org: boot.org ?? { org_name: '' },
  role: isRole(boot.role) ? boot.role : 'viewer',
})

/** Returns the weekdays on which an employee is free; 0 is Sunday. The company's setting holds for employees without days of their own. */
export const weekOff = ({ week_off }: Pick<HrEmployee, 'week_off'>, settings: Boot['settings']) =>
  (week_off ?? settings.default_week_off ?? '0').split(',').flatMap(day => (day.trim() === '' ? [] : Number(day)))
