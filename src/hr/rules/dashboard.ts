import type { LeaveRequest } from './requests.ts'

/** Somebody's day, up to now. */
export interface MyDay {
  /** Moments as they are stored; empty when not punched. */
  clock_in: string
  clock_out: string
  late_min: number
  work_min: number
  shift_name: string
  shift_start: string
  shift_end: string
  /** "L" and "HL" on leave, "H" on a holiday; else a working day. */
  status: string
  leave: string
  holiday: string
  upcoming_holidays?: { hol_name: string; hol_date: string }[]
}

export interface Dashboard {
  kpi: Record<'total' | 'present' | 'on_leave' | 'absent' | 'not_marked' | 'late' | 'pending_approvals' | 'joiners_month' | 'on_notice', number>
  my: MyDay | null
  trend: { date: string; label: string; present: number; working: number; pct: number }[]
  departments: { name: string; n: number }[]
  approvals: { leaves: LeaveRequest[]; corrections: number; claims: number; advances: number }
  birthdays: { emp_name: string; date: string }[]
  anniversaries: { emp_name: string; date: string; years: number }[]
  holidays: { hol_name: string; hol_type: string; hol_date: string }[]
  payroll?: Record<'current' | 'previous', { ym: string; gross: number; net: number; balance: number }>
  advances_outstanding: number
  late_today: { emp_name: string; clock_in: string; late_min: number }[]
  expiring_docs: { emp_name: string; doc_name: string; expiry_date: string }[]
  probation_due: { emp_name: string; date: string }[]
  today: string
}
