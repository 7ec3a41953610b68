// Who may ask the server for what, and of whom. The server goes through `mayAsk` with every request of HR's; what an answer holds of others is cut to
// what the asker may see.
import type { HrRight } from '../../toolkit/rules/screens.ts'
import type { Department, HrEmployee } from './boot.ts'
import { entityNamed } from './entities.ts'
import { type HrRole, holds } from './roles.ts'

/** Who asks: a role, and the employee whose login it is (0: none). */
export interface Who {
  role: HrRole
  me: number
  /** He works here no more: an employee who finds his payslips and letters, and nothing else. */
  has_left?: true
}
export const gone = 'You don’t work here any more'

/** `all`: everybody who works here. `self`: whoever is an employee, for himself. `former`: also who has left. */
type Asker = HrRight | 'all' | 'self' | 'former'

/** Each request by who may send it at all; one that isn't named here is nobody's. What it may be about is judged with its answer. */
export const askers = {
  harloBoot: 'former',
  harloNotifList: 'former',
  harloNotifRead: 'former',
  harloAnnounce: 'hr',
  harloDashboard: 'view',

  harloEmployees: 'view',
  harloEmployeeGet: 'all',
  harloProfileSave: 'hr',
  harloRoles: 'hr',
  harloRoleSave: 'admin',
  harloRoleSetup: 'admin',
  harloLogins: 'hr',
  harloCreateLogin: 'hr',
  harloLinkLogin: 'hr',
  harloSettingsSave: 'hr',

  harloList: 'all',
  harloSave: 'all',
  harloDelete: 'hr',
  harloHolidays: 'all',

  harloDocList: 'all',
  harloDocUpload: 'all',
  harloDocDelete: 'hr',
  harloFile: 'all',

  harloAttendanceDay: 'view',
  harloAttendanceMonth: 'view',
  harloAttendanceMark: 'mgr',
  harloAttendanceBulk: 'mgr',
  harloRosterGet: 'view',
  harloRosterSave: 'mgr',
  harloClock: 'self',
  harloMyToday: 'self',
  harloMyAttendance: 'all',
  harloCorrectionRequest: 'self',
  harloCorrectionList: 'all',
  harloCorrectionDecide: 'mgr',

  harloLeaveApply: 'all',
  harloLeaveList: 'all',
  harloLeaveBalance: 'all',
  harloLeaveBalanceAdjust: 'hr',
  harloLeaveDecide: 'mgr',
  harloLeaveCancel: 'all',
  harloApprovals: 'mgr',

  harloRecruitBoard: 'mgr',
  harloCandidateResume: 'mgr',
  harloCandidateHired: 'hr',
  harloOnboardBoard: 'hr',
  harloOnboardInit: 'hr',
  harloGoalSelfUpdate: 'self',
  harloTrainingEnroll: 'hr',
  harloAssetAllocList: 'all',
  harloAssetIssue: 'hr',
  harloAssetReturn: 'hr',
  harloReport: 'view',
  harloPayslip: 'former',
  harloMyPayslips: 'former',
  harloSalarySheet: 'hr',
  harloCompliance: 'hr',
  harloClaimList: 'all',
  harloClaimSave: 'all',
  harloClaimDecide: 'mgr',
  harloClaimMarkPaid: 'hr',
  harloAdvReqList: 'all',
  harloAdvReqSave: 'all',
  harloAdvReqDecide: 'mgr',
  harloAdvReqLink: 'hr',
  harloEmpAdvances: 'all',
  harloLetterList: 'former',
  harloLetterGet: 'former',
  harloLetterPreview: 'hr',
  harloLetterIssue: 'hr',
  harloExitList: 'hr',
  harloExitSettlementCalc: 'hr',
  harloExitSave: 'hr',
  harloResign: 'self',
} as const satisfies Record<string, Asker>
export type HrRequest = keyof typeof askers

export function mayAsk(who: Who, request: HrRequest, about: { entity?: unknown } = {}) {
  const asker: Asker = askers[request]
  if (asker === 'former') return true
  if (who.has_left) return false
  if (asker === 'self') return who.me !== 0
  if (asker !== 'all' && !holds(who.role, asker)) return false
  const entity = entityNamed(about.entity)
  if (request === 'harloSave') return entity !== undefined && holds(who.role, entity.edits ?? 'hr')
  if (request === 'harloList') return entity !== undefined && (entity.sees === 'own' || entity.sees === 'team' || holds(who.role, entity.sees))
  return true
}

// ---- of whom

type Staff = Pick<HrEmployee, 'emp_id' | 'reports_to' | 'dept_id'>[]
type Departments = Pick<Department, 'id' | 'parent_id' | 'head_emp_id'>[]

/** Everybody below somebody: who reports to him, and to those; who works in a department that he heads, or in one below it. Never himself. */
export function below(me: number, staff: Staff, departments: Departments) {
  const found = new Set<number>()
  const headed = new Set<number>()
  const add = (id: number) => {
    if (id === me || found.has(id)) return
    found.add(id)
    for (const { emp_id, reports_to } of staff) if (reports_to === id) add(emp_id)
  }
  const head = (id: number) => {
    if (headed.has(id)) return
    headed.add(id)
    for (const { emp_id, dept_id } of staff) if (dept_id === id) add(emp_id)
    for (const { id: lower, parent_id } of departments) if (parent_id === id) head(lower)
  }
  if (me === 0) return found
  for (const { emp_id, reports_to } of staff) if (reports_to === me) add(emp_id)
  for (const { id, head_emp_id } of departments) if (head_emp_id === me) head(id)
  return found
}

/** Whose days and leave somebody sees: HR and viewers everybody's, a manager his people's, everybody his own. */
export function seesDaysOf({ role, me }: Who, staff: Staff, departments: Departments): (emp_id: number) => boolean {
  if (role !== 'manager' && holds(role, 'view')) return () => true
  const his = role === 'manager' ? below(me, staff, departments) : new Set<number>()
  return emp_id => emp_id === me || his.has(emp_id)
}

/** Whose requests somebody decides; his own only when there is nobody else (`others`) who could. */
export function decidesFor(who: Who, staff: Staff, departments: Departments, others: readonly Who[]): (emp_id: number) => boolean {
  if (!holds(who.role, 'mgr')) return () => false
  const sees = seesDaysOf(who, staff, departments)
  const isLeftAlone = () => !others.some(other => other.me !== who.me && holds(other.role, 'mgr') && seesDaysOf(other, staff, departments)(who.me))
  return emp_id => (emp_id === who.me ? isLeftAlone() : sees(emp_id))
}

// ---- what is seen of an employee

/** Only HR and the employee himself see what somebody earns, and by which numbers banks and offices know him. */
export const confidential = [
  'wage_type',
  'wage_rate',
  'raises',
  'ctc_annual',
  'bank_name',
  'bank_acc',
  'bank_ifsc',
  'pan_no',
  'aadhaar_no',
  'uan_no',
  'pf_no',
  'esi_no',
] as const
/** What the tree shows; of others an employee gets nothing else. */
const inTree = [
  'emp_id',
  'emp_name',
  'emp_stat',
  'emp_type',
  'dept_id',
  'dept_name',
  'desig_id',
  'desig_name',
  'branch_id',
  'branch_name',
  'reports_to',
  'reports_to_name',
]

/** A record of an employee as somebody may see it; what he may not stays there, and is empty. */
export function seenBy<R extends object>({ role, me }: Who, emp_id: number, record: R): R {
  if (holds(role, 'hr') || emp_id === me) return record
  const isHidden = (name: string) => (holds(role, 'view') ? (confidential as readonly string[]).includes(name) : !inTree.includes(name))
  const emptied = (value: unknown) => (typeof value === 'number' ? 0 : value === null ? null : '')
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, isHidden(name) ? emptied(value) : value])) as R
}
