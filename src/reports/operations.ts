// Reports of sales and advances, the registers of an accountant, and the audit trail.
import type { ToldApartBy } from '../masters/operations.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, both, local, read, refused, type Tells } from '../toolkit/rules/operations.ts'
import type { AdvanceMovements, PartyMovements } from './rules/advances.ts'
import type { Particulars } from './rules/versions.ts'

/** One party's advances in a period. */
export interface AdvanceReportRow {
  party_id: number
  name: string
  /** 0 customers, 1 suppliers, 2 expenses, 3 employees. */
  category: number
  opening_amt: number
  given_amt: number
  used_amt: number
  /** The advances that are still open. */
  closing_amt: number
}
export interface AdvanceDayRow {
  date: Day
  opening: number
  inward: number
  outward: number
  closing: number
}
export interface AdvanceReportFor {
  from: Day
  to: Day
  /** Empty, null or missing: all categories. */
  category?: string | number | null
  /** Null or missing: all parties. */
  party_id?: number | null
}
export interface AdvanceParty extends ToldApartBy {
  id: number
  name: string
  category: number
}

/** The sales of one product at one GST rate. */
export interface RateSalesRow {
  gst_group: string
  prod_name: string
  /** Shown as the server writes it: "2.500". */
  total_qty: number | string
  total_amount: number | null
}

/** The sales of one product that one user billed on one day. */
export interface DailySalesRow {
  created_usr?: number | null
  staff_name: string | null
  prod_id: number
  prod_name: string | null
  inv_date: Day
  qty: number | null
  free_qty: number | null
  /** Without GST. */
  sale_value: number | null
}
export interface DailySalesFor {
  fromDate: Day
  toDate: Day
  /** "all", or the id of a place; "0" is the main outlet. */
  locId: string
  prodId: string
}

/** The company, as the heading of a register names it. */
export type RegisterOrg = Partial<Record<'org_name' | 'org_addr' | 'org_gst' | 'org_phone' | 'org_email', string>>
export interface Register<Row> {
  /** Null when the server has no record of the company. */
  org: RegisterOrg | null
  fromDate?: Day
  toDate?: Day
  rows: Row[]
}
/** A row of the sales report: first the bill's customer (`rowType` "dr"), then the ledgers of the bill. */
export interface TallyExportRow {
  rowType?: string
  slNo?: string
  /** Date and number may be sent only with the first row of a bill. */
  date?: Day
  refNo?: string
  ledgerDr?: string
  creditLedger?: string
  dr?: number
  cr?: number
}
export type TallyExportAnswer = Register<TallyExportRow>
export interface AuditorReportRow {
  /** The day as it is shown: "05/04/2026". */
  date: string
  particulars: string
  voucherType: string
  invoiceNo: string
  debit: number
  credit: number
  /** The number 0 marks a ledger against the line above. The text "0" and null don't: the value must stay as the server sends it. */
  tot_stat: number | string | null
}

export type AuditorReportAnswer = Register<AuditorReportRow>

/** One entry of the audit trail: a save, a deletion, a login. */
export interface AuditEntry {
  /** Not every server sends it. */
  id?: number
  date: Day
  /** "15:05:30" */
  time: string
  user: string
  src: string
  mod: string
  act: string
  msg: string
  /** "Amount: 500" */
  info: string[]
  /** "Discount: 5 → 10", or a change in words. */
  chg: string[]
  /** The key of the saved record, "sales:17", and the number of the version that was saved. */
  rk: string | null
  v: number | null
  /** "step": postings to accounts and stock behind a save. */
  lvl: string | null
}
export interface AuditFor {
  fromDate: Day
  toDate: Day
  module: string
  action: string
  userId: string
  search: string
  includeSteps: boolean
  page: number
  pageSize: number
  /** The id of the newest entry on the first page: later pages leave out what was done since. */
  upTo?: number
}
export interface AuditTrail {
  rows: AuditEntry[]
  total: number
  modules: string[]
  users: { id: number; name: string }[]
  fromDate: Day
  toDate: Day
  truncated: boolean
}
export interface EditLogVersion {
  v: number
  /** Empty for the version "Original": what the record held before its first change that was kept. */
  d: string
  t: string
  act: string
  user: string
  src: string
  f: Particulars
}
export interface EditLog {
  title: string
  versions: EditLogVersion[]
}

export interface Days {
  fromDate: Day
  toDate: Day
}
const noTrail: AuditTrail = { rows: [], total: 0, modules: [], users: [], fromDate: '', toDate: '', truncated: false }
const noLog: EditLog = { title: '', versions: [] }

export const reports = {
  getAuditTrail: read<Accepted & AuditTrail, AuditFor, { data: AuditTrail }>('getAuditTrail_desk', {
    answer: ({ data }) => ({ ...noTrail, ...data, success: true }),
    otherwise: message => ({ ...noTrail, ...refused(message || 'Unable to load audit trail') }),
  }),
  getAuditEditLog: read<Accepted & EditLog, { rk: string }, { data: EditLog }>('getAuditEditLog_desk', {
    answer: ({ data }) => ({ ...noLog, ...data, success: true }),
    otherwise: message => ({ ...noLog, ...refused(message || 'Unable to load edit log') }),
  }),
  getTallyExport: read<TallyExportAnswer, Days, Tells<TallyExportAnswer>>('getTallyExport_desk', { otherwise: { rows: [], org: {} } }),
  getAuditorReport: read<AuditorReportAnswer, Days & { reportType: string }, Tells<AuditorReportAnswer>>('getAuditorReport_desk', {
    otherwise: { rows: [], org: {} },
  }),
  getDailySalesStaffWise: read<DailySalesRow[], DailySalesFor, Tells<DailySalesRow[]>>('getDailySalesStaffWise_desk', { otherwise: [] }),
  getSalesReport: read<RateSalesRow[], Days>('getSalesReport_desk', { otherwise: [] }),
  /** Reads the raw movements of all advances, of which the host makes `getAdvanceReport`. */
  'get-advance-movements': read<AdvanceMovements | null, void, Tells<AdvanceMovements>>('getAdvanceReport', { done: both, otherwise: null }),
  /** Reads the raw movements of one party's advances, for `getAdvancePartyDetail`. */
  'get-party-movements': read<PartyMovements | null, { party_id: number; category: number }, Tells<PartyMovements>>('getAdvancePartyDetail', {
    done: both,
    otherwise: null,
  }),
  getAdvanceReport: local<AdvanceReportRow[], AdvanceReportFor>('read', []),
  getAdvancePartyDetail: local<AdvanceDayRow[], { party_id: number; category: number; from: Day; to: Day }>('read', []),
  searchAdvanceParty: read<AdvanceParty[], string>('searchAdvanceParty', { send: query => ({ query }), done: both, otherwise: [] }),
}
