// The fields of an employee. Name, mobile and address belong to the employee master, all others to HR's profile.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { empStats } from './boot.ts'
import type { HrField } from './entities.ts'
import { money } from './number-boxes.ts'

type Job = 'emp_code' | 'emp_type' | 'wage_type' | 'bank_name' | 'bank_acc' | 'bank_ifsc' | 'pan_no' | 'aadhaar_no' | 'uan_no' | 'pf_no' | 'esi_no'
type Personal =
  'email' | 'gender' | 'blood_group' | 'marital' | 'father_name' | 'alt_phone' | 'emergency_name' | 'emergency_phone' | 'curr_address' | 'perm_address'
/** What HR stores of an employee. */
export interface Profile
  extends Record<Job | Personal, string>,
    Record<'doj' | 'probation_end' | 'confirm_date' | 'dob', Day>,
    Record<'dept_id' | 'desig_id' | 'branch_id' | 'reports_to' | 'shift_id' | 'emp_stat' | 'wage_rate', number> {
  /** Null when none is stored. */
  ctc_annual: number | null
  /** Null for the company's own weekly off. */
  week_off: string | null
  /** Earlier wages with their last days, on servers that store from when a new wage holds. */
  raises?: string
}

export interface EmployeeForm extends Profile {
  emp_name: string
  phone: string
  address: string
  /** From when on a new wage holds, where that is asked. */
  wage_from?: Day
}
type EmployeeField = HrField<EmployeeForm> & { master?: true }

const section = (label: string): EmployeeField => ({ name: 'emp_name', label, kind: 'section' })
const amount = { ...money, wide: 4 } as const
const choice = (texts: Record<string, string>) => ({
  kind: 'choice' as const,
  options: Object.entries(texts).map(([value, text]) => ({ value, text })),
  keeps: true as const,
})

export const wageLabels: Record<string, string> = {
  monthly: 'Monthly salary (₹)',
  daily: 'Daily salary (₹ per day)',
  hourly: 'Hourly salary (₹ per hour)',
}

export const employeeFields: readonly EmployeeField[] = [
  section('Basic details (NIVRA Employee Master)'),
  { name: 'emp_name', label: 'Full name', required: true, longest: 100, wide: 4, master: true },
  { name: 'phone', label: 'Mobile number', required: true, hint: '10-digit mobile', wide: 4, master: true },
  { name: 'email', label: 'Email', longest: 100, wide: 4 },
  { name: 'address', label: 'Address', longest: 200, wide: 12, master: true },
  section('Job'),
  { name: 'emp_code', label: 'Employee code', hint: 'Auto if blank', longest: 20 },
  { name: 'doj', label: 'Date of joining', kind: 'date' },
  { name: 'emp_type', label: 'Employee Type', kind: 'choice', from: 'emp_types', start: 'permanent', keeps: true },
  { name: 'dept_id', label: 'Department', kind: 'choice', from: 'departments', none: '— Select —', start: 0 },
  { name: 'desig_id', label: 'Designation', kind: 'choice', from: 'designations', none: '— Select —', start: 0 },
  { name: 'branch_id', label: 'Branch / location', kind: 'choice', from: 'branches', none: 'Main', start: 0 },
  { name: 'reports_to', label: 'Reports to (manager / team lead)', kind: 'choice', from: 'employees', none: '— No manager —', start: 0 },
  { name: 'shift_id', label: 'Shift', kind: 'choice', from: 'shifts', none: 'Default shift', start: 0 },
  { name: 'week_off', label: 'Weekly off', kind: 'weekdays', wide: 6 },
  { name: 'probation_end', label: 'Probation ends', kind: 'date' },
  { name: 'confirm_date', label: 'Confirmation date', kind: 'date' },
  {
    ...choice({}),
    name: 'emp_stat',
    label: 'Status',
    options: [1, 2, 3, 0].map(value => ({ value, text: empStats[value]![0] })),
    start: 1,
    stored: 'text', // an empty state isn't state 0
  },
  section('Pay'),
  { name: 'wage_type', label: 'Wage type', ...choice({ monthly: 'Monthly', daily: 'Daily', hourly: 'Hourly' }), start: 'monthly', wide: 4 },
  { name: 'wage_rate', label: wageLabels.monthly!, hint: 'Payroll Gross = this × attendance', ...amount },
  { name: 'ctc_annual', label: 'Annual CTC (₹)', ...amount },
  { name: 'bank_name', label: 'Bank name', wide: 4, longest: 60 },
  { name: 'bank_acc', label: 'Bank account no.', wide: 4, longest: 30 },
  { name: 'bank_ifsc', label: 'IFSC', wide: 4, longest: 11 },
  section('Statutory'),
  { name: 'pan_no', label: 'PAN', longest: 10 },
  { name: 'aadhaar_no', label: 'Aadhaar', longest: 14 },
  { name: 'uan_no', label: 'UAN (PF)', longest: 20 },
  { name: 'pf_no', label: 'PF member no.', longest: 30 },
  { name: 'esi_no', label: 'ESI IP no.', longest: 20 },
  section('Personal'),
  { name: 'gender', label: 'Gender', ...choice({ '': '—', male: 'Male', female: 'Female', other: 'Other' }) },
  { name: 'dob', label: 'Date of birth', kind: 'date' },
  { name: 'blood_group', label: 'Blood group', longest: 5 },
  { name: 'marital', label: 'Marital status', ...choice({ '': '—', single: 'Single', married: 'Married', other: 'Other' }) },
  { name: 'father_name', label: 'Father / spouse name', longest: 100 },
  { name: 'alt_phone', label: 'Alternate phone', longest: 20 },
  { name: 'emergency_name', label: 'Emergency contact', longest: 100 },
  { name: 'emergency_phone', label: 'Emergency phone', longest: 20 },
  { name: 'curr_address', label: 'Current address', wide: 12, longest: 200 },
  { name: 'perm_address', label: 'Permanent address', wide: 12, longest: 200 },
]

/** The additional field when an employee's wage is changed. */
export const wageFrom: EmployeeField = { name: 'wage_from', label: 'New wage holds from', kind: 'date', required: true, wide: 4 }

/** The fields of the profile. */
export const profileFields = employeeFields.filter(({ kind, master }) => kind !== 'section' && !master)

/** Returns the values of a form as servers take them: each is the text of its box. `isEmptyAt0`: must return true for a box that shows nothing in place of 0. */
export const boxTexts = (form: object, isEmptyAt0: (name: string) => boolean) =>
  Object.fromEntries(Object.entries(form).map(([name, value]) => [name, value === 0 && isEmptyAt0(name) ? '' : String(value ?? '')]))

/** Returns a profile as servers take it. The fields keep their agreed order, in which the email is the last one. Fields that are left out stay as stored. */
export function profileSent({ email, wage_from, ...others }: { email?: unknown; wage_from?: unknown }) {
  return { ...boxTexts({ ...others, ...(email !== undefined && { email }) }, name => name !== 'emp_stat'), ...(wage_from !== undefined && { wage_from }) }
}

/** True for ten digits. */
export const isMobile = (phone: string) => /^\d{10}$/.test(phone)

export const documentTypes = [
  'Aadhaar',
  'PAN',
  'Passport',
  'Driving Licence',
  'Education',
  'Experience',
  'Offer Letter',
  'Appointment Letter',
  'Bank',
  'Photo',
  'Contract',
  'Visa / Permit',
  'Other',
]
