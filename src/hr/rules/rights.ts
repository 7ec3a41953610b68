// Decides who may send the server which request, and about which employees. The server calls `mayAsk` for each request to HR, and cuts from its replies what
// the user may not see.
import type { HrRight } from '../../toolkit/rules/screens.ts'
import type { Department, HrEmployee } from './boot.ts'
import { entityNamed } from './entities.ts'
import { type HrRole, holds } from './roles.ts'

/** The user who asks: the role, and the employee whose login it is (0 for none). */
export interface Who {
  role: HrRole
  me: number
  /** The user has left the company, and may see only payslips and letters. */
  has_left?: true
}
/** The refusal for employees who have left. */
export const gone = 'You don’t work here any more'

/** Who may send a request: users with a right; `all` who work here; `self`, all who are employees; `former`, also those who have left. */
type Asker = HrRight | 'all' | 'self' | 'former'

/** Who may send each request. A request that isn't listed is refused. Which employees it may be about is checked when it is answered. */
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

/** True when the user `who` may send this request to the server. For "harloList" and "harloSave", `about.entity` must name the list, such as "shift". */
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

// ---- about which employees

type Staff = Pick<HrEmployee, 'emp_id' | 'reports_to' | 'dept_id'>[]
type Departments = Pick<Department, 'id' | 'parent_id' | 'head_emp_id'>[]

/**
 * Returns the ids of all employees below the manager `me`, without `me`. They report to the manager, directly or through others, or work in a department that
 * the manager heads. Departments below that one count, too.
 */
export function idsBelow(me: number, staff: Staff, departments: Departments): Set<number> {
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

/**
 * Returns a function that says whether the user may see the attendance and leave of the employee with this id. HR and viewers may see everybody, managers their
 * people, and all users themselves.
 */
export function seesDaysOf({ role, me }: Who, staff: Staff, departments: Departments): (emp_id: number) => boolean {
  if (role !== 'manager' && holds(role, 'view')) return () => true
  const his = role === 'manager' ? idsBelow(me, staff, departments) : new Set<number>()
  return emp_id => emp_id === me || his.has(emp_id)
}

/**
 * Returns a function that says whether the user decides the requests of the employee with this id. Users decide their own requests only when nobody in `others`
 * can. `others` are all logins that may open HR.
 */
export function decidesFor(who: Who, staff: Staff, departments: Departments, others: readonly Who[]): (emp_id: number) => boolean {
  if (!holds(who.role, 'mgr')) return () => false
  const sees = seesDaysOf(who, staff, departments)
  const isLeftAlone = () => !others.some(other => other.me !== who.me && holds(other.role, 'mgr') && seesDaysOf(other, staff, departments)(who.me))
  return emp_id => (emp_id === who.me ? isLeftAlone() : sees(emp_id))
}

// ---- fields of an employee

/** Fields that only HR and the employee see: pay, bank account, and official numbers. */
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
/** The fields of the organisation chart, which is all that an ordinary employee sees of colleagues. */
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

/**
 * Returns an employee's record without what the user may not see: such fields become 0 or ''. HR and the employee see all fields. Managers and viewers see all
 * but the `confidential` ones. Others see only the fields of the organisation chart.
 */
export function seenBy<R extends object>({ role, me }: Who, emp_id: number, record: R): R {
  if (holds(role, 'hr') || emp_id === me) return record
  const isHidden = (name: string) => (holds(role, 'view') ? (confidential as readonly string[]).includes(name) : !inTree.includes(name))
  const emptied = (value: unknown) => (typeof value === 'number' ? 0 : value === null ? null : '')
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, isHidden(name) ? emptied(value) : value])) as R
}
