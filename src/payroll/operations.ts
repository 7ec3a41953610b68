// Wages, what is owed to the state, and the attendance of the staff app.
import type { WagesDue } from '../books/payroll.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, type ApiReply, accepted, aside, local, read, refused, type Tells, whyUnsaved, write } from '../toolkit/rules/operations.ts'
import type { Schedule } from './rules/schedule.ts'
import type { WageHint } from './rules/suggested.ts'
import type { StoredWages, WageRow } from './rules/wages.ts'

/** The wages of a day, to be saved with all that follows from them. Names are for messages. */
export interface DayOfWages {
  date: Day
  rows: (WageRow & { emp_name: string })[]
}

export interface WagesPayment {
  emp_id: number
  payroll_date: Day
  /** The day of the payment. */
  entry_date: Day
  in_cash: number
  in_bank: number
  org_bank_id: number
  bank_ref_no?: string | null
}
export interface StoredPayment {
  id: number
  payment_date: Day
  payment_time: string
  in_cash: number
  in_bank: number
  org_bank_id: number
  org_bank_name: string | null
  org_acc_no: string | null
  bank_ref_no: string
  pay_amt: number
  /** The bank has confirmed it. */
  match_stat: number
}
export interface PaymentChange {
  id: number
  in_cash: number
  in_bank: number
  org_bank_id: number
  payment_date: Day
  bank_ref_no: string | null
}

/** An employee who doesn't follow the company's schedule: off, or one of their own. */
export interface OwnSchedule extends Omit<Schedule, 'frequency'> {
  emp_id: number
  mode: 'off' | Schedule['frequency']
  start_date: Day | null
}
export interface AutoSettings extends Schedule {
  enabled: boolean
  start_date: Day
  /** Left out, the stored ones stay. */
  employees?: OwnSchedule[]
}
export interface AutoState {
  settings: AutoSettings | null
  /** Null: it couldn't be read, or nobody has one. */
  employees: OwnSchedule[] | null
  log: { payroll_date: Day; src_date: Day | null; emp_count: number; net_total: number }[]
  emp_log: { payroll_date: Day; emp_id: number; emp_name: string }[]
  next_due_date: Day | null
  last_entry_date: Day | null
  wage_count: number
}
export interface FilledDay {
  date: Day
}
export interface Filled {
  created: FilledDay[]
  emp_created?: FilledDay[]
  enabled?: null
  throttled?: true
  /** The server could not be asked, or refused. */
  error?: string
}
export interface PendingDay {
  date: Day
  pending: number
  /** Not 0: it has filled itself in. */
  auto: number
}

// ---- what is owed to the state

export interface StatutoryHead {
  id: number
  descr: string
}
export interface Nature {
  id: number
  descr: string
  /** Of GST: 1 in the first section. */
  stat: number
}
export interface DueLine {
  nature_id: number
  igst: number
  cgst: number
  sgst: number
  other_amt: number
}
/** As its boxes hold it. */
export type TypedLine = Pick<DueLine, 'nature_id'> & Record<Exclude<keyof DueLine, 'nature_id'>, number | string>
export interface DueKey {
  date: Day
  statutory_id: string
}
export interface StatutoryDue extends DueKey {
  net: string
  subData: TypedLine[]
}

// ---- the staff app

export interface AppEmployee {
  employeeId: string
  employeeName: string
  phone: string
  salary: number
  address: string
  /** 1: staff; else a worker. */
  salaryType: number
}
export interface Session {
  in: string | null
  out: string | null
}
export interface AttendanceDay {
  employeeId: string
  employeeName: string
  inTime: string
  outTime: string
  totalWorkMinutes: number
  totalOutsideMinutes: number
  lateMinutes: number
  status: string
  /** Colours behind the status, and behind the other cells of who came late. */
  rowColor: string
  latec: string
  sessions: Session[]
}
export interface MonthDay {
  date: Day
  in_time: string | null
  out_time: string | null
  finished: number
}

const isDone = ({ success }: ApiReply) => success === true
const told = (message: string, reply: ApiReply) => refused(whyUnsaved(message, reply))
const written = { done: isDone, answer: accepted, otherwise: told }
const listed = { done: isDone, otherwise: [] }

export const payroll = {
  getPayrollByDate: read<StoredWages[], Day>('getPayrollByDate', { ...listed, send: date => ({ date }) }),
  /** All days. */
  getPayroll: read<StoredWages[]>('getPayroll', listed),
  payrollWageGross: read<WageHint[], { date: Day }, Tells<WageHint[], 'open' | 'entered' | 'kept'>>('payrollWageGross', listed),
  applyRfdToAdvance: write<Accepted, { emp_id: number; rfd_amt: number; date_d: Day }>('applyRfdToAdvance', written),
  savePayroll: write<boolean, { date: Day; rows: WageRow[] }>('savePayroll', { done: isDone, answer: () => true, otherwise: false }),
  /** The wages of a day with their advances and ledger heads. */
  savePayrollDay: local<Accepted, DayOfWages>('write', refused),
  downloadPayTemplate: local<Accepted & { canceled?: boolean }>('read', refused),

  getPayrollPaymentList: read<WagesDue[], { date: Day }>('getPayrollPaymentList', listed),
  savePayrollPayment: write<Accepted, WagesPayment>('savePayrollPayment', written),
  getActiveBank: read<number | null>('getActiveBank', { otherwise: null }),
  getPayrollPayments: read<StoredPayment[], { emp_id: number; payroll_date: Day }>('getPayrollPayments', listed),
  updatePayrollPayment: write<Accepted, PaymentChange>('updatePayrollPayment', written),
  deletePayrollPayment: write<Accepted, { id: number }>('deletePayrollPayment', written),

  /** Fills the days that are due. Without `force` the server is asked now and then only. */
  payrollAutoRun: local<Filled, { force?: boolean; today: Day }>('aside', message => ({ created: [], error: message })),
  runPayrollAutoFill: aside<Filled, { today: Day }, { data: { created: FilledDay[]; emp_created: FilledDay[] } }>('runPayrollAutoFill_desk', {
    done: isDone,
    otherwise: message => ({ created: [], error: message || 'Server not reachable' }),
  }),
  payrollAutoInfo: read<AutoState | null>('payrollAutoInfo', { done: isDone, otherwise: null }),
  payrollAutoSettingsSave: write<Accepted, AutoSettings>('payrollAutoSettingsSave', written),
  payrollPendingDates: read<PendingDay[]>('payrollPendingDates', listed),

  getStatutory: read<StatutoryHead[]>('getStatutory', listed),
  getNatureSupplies: read<Nature[], string>('getNatureSupplies', { ...listed, send: statutory_id => ({ statutory_id }) }),
  getStatutoryData: read<DueLine[], DueKey>('getStatutoryData', listed),
  checkStatutoryPaymentDone: read<{ paid: boolean; msg: string }, DueKey>('checkStatutoryPaymentDone', {
    done: ({ status, success, data }) => status === 200 && success === true && Boolean(data),
    otherwise: { paid: false, msg: '' },
  }),
  saveStatutory: write<Accepted, StatutoryDue>('saveStatutory', written),
  /** Which day and head a due is kept under. */
  getStatutoryKey: read<DueKey | null, { id: number }>('getStatutoryKey', { done: isDone, otherwise: null }),

  getEmployees: read<AppEmployee[]>('getEmployees_desk', { otherwise: [] }),
  getAttendanceByDate: read<AttendanceDay[], Day>('getAttendanceByDate_desk', { send: selectedDate => ({ selectedDate }), otherwise: [] }),
  getMonthlyAttendance: read<MonthDay[], { employeeId: string; month: number; year: number }>('getMonthlyAttendance_desk', { otherwise: [] }),
  importEmployeesFromFirebase: local<Accepted>('write', refused),
  importAttendanceFromFirebase: local<Accepted>('write', refused),
}
