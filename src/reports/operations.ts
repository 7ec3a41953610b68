// Reports whose figures are worked out here, from what the server knows of movements.
import type { Day } from '../toolkit/rules/calendar.ts'
import { both, local, read, type Tells } from '../toolkit/rules/operations.ts'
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
  /** What is still open. */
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
  category: string | number | null
  party_id: number | null
}
export interface AdvanceParty {
  id: number
  name: string
  category: number
}

/** A product at one GST rate. */
export interface RateSalesRow {
  gst_group: string
  prod_name: string
  total_qty: number
  /** Without GST. */
  total_amount: number | null
}

/** What one user billed of one product on one day. */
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
  /** "all", or a place: "0" is the main outlet. */
  locId: string
  prodId: string
}

/** The company, as the heads of its registers name it. */
export type RegisterOrg = Partial<Record<'org_name' | 'org_addr' | 'org_gst' | 'org_phone' | 'org_email', string>>
export interface Register<Row> {
  org: RegisterOrg
  fromDate?: Day
  toDate?: Day
  rows: Row[]
}
/** A bill begins with its customer ("dr"); its ledgers follow. */
export interface TallyExportRow {
  rowType?: string
  slNo?: string
  /** These two may stand on a bill's first row alone. */
  date?: Day
  refNo?: string
  ledgerDr?: string
  creditLedger?: string
  dr?: number
  cr?: number
}
export type TallyExportAnswer = Register<TallyExportRow>
export interface AuditorReportRow {
  /** As it is shown: "05/04/2026". */
  date: string
  particulars: string
  voucherType: string
  invoiceNo: string
  debit: number
  credit: number
  /** The number 0: one of the ledgers against the line above. It stays as it comes: "0" and nothing are no such line. */
  tot_stat: number | string | null
}

export type AuditorReportAnswer = Register<AuditorReportRow>

/** What somebody did: a save, a deletion, a login. */
export interface AuditEntry {
  /** Not every server tells it. */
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
  /** "Discount: 5 → 10", or in words. */
  chg: string[]
  /** The record that came of it, and its version then. */
  rk: string | null
  v: number | null
  /** "step": booked behind a save. */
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
  /** The newest entry of the first page: what came since is no part of the list. */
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
  /** Empty: what the record held before its first change that was kept. */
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

export const reports = {
  getAuditTrail: read<AuditTrail, AuditFor>('getAuditTrail_desk', { otherwise: noTrail }),
  getAuditEditLog: read<EditLog, { rk: string }>('getAuditEditLog_desk', { otherwise: { title: '', versions: [] } }),
  getTallyExport: read<TallyExportAnswer, Days, Tells<TallyExportAnswer>>('getTallyExport_desk', { otherwise: { rows: [], org: {} } }),
  getAuditorReport: read<AuditorReportAnswer, Days & { reportType: string }, Tells<AuditorReportAnswer>>('getAuditorReport_desk', {
    otherwise: { rows: [], org: {} },
  }),
  getDailySalesStaffWise: read<DailySalesRow[], DailySalesFor, Tells<DailySalesRow[]>>('getDailySalesStaffWise_desk', { otherwise: [] }),
  getSalesReport: read<RateSalesRow[], Days>('getSalesReport_desk', { otherwise: [] }),
  /** The raw movements of all advances, and of one party's. */
  'get-advance-movements': read<AdvanceMovements | null, void, Tells<AdvanceMovements>>('getAdvanceReport', { done: both, otherwise: null }),
  'get-party-movements': read<PartyMovements | null, { party_id: number; category: number }, Tells<PartyMovements>>('getAdvancePartyDetail', {
    done: both,
    otherwise: null,
  }),
  getAdvanceReport: local<AdvanceReportRow[], AdvanceReportFor>('read', []),
  getAdvancePartyDetail: local<AdvanceDayRow[], { party_id: number; category: number; from: Day; to: Day }>('read', []),
  searchAdvanceParty: read<AdvanceParty[], string>('searchAdvanceParty', { send: query => ({ query }), done: both, otherwise: [] }),
}
