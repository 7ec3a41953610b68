// Everything that HR asks of the server: who works here, for whom, and what they ask for.
import { type Accepted, accepted, aside, both, cached, type Local, local, read, refused, write } from '../toolkit/rules/operations.ts'
import type { Boot, HrEmployee } from './rules/boot.ts'
import type { Dashboard } from './rules/dashboard.ts'
import type { EntityName, RowOf } from './rules/entities.ts'
import type { HrRole } from './rules/roles.ts'

/** What is kept of an employee beside the employee master. */
export type Profile = Record<string, string | number | null>
/** A kind of leave, as far as it is used up this year. */
export interface LeaveBalance {
  lt_id: number
  lt_code: string
  lt_name: string
  color: string
  is_paid: number
  year: number
  opening: number
  adjusted: number
  total: number
  used: number
  pending: number
  /** Null: unpaid leave has no balance. */
  available: number | null
}
export interface EmployeeDocument {
  id: number
  emp_id: number
  doc_type: string
  doc_name: string
  doc_no: string
  issue_date: string
  expiry_date: string
  remarks: string
  /** Empty: there is no file. */
  file_name: string
}
export interface EmployeeAdvance {
  id: number
  adv_date: string
  adv_no: string
  adv_amt: number
  rem_adv_amt: number
  description: string
}
export interface WholeEmployee {
  emp: { id: number; emp_name: string; phone: string; address: string }
  profile: Profile | null
  login: { id: number; username: string } | null
  leave: LeaveBalance[]
  documents: EmployeeDocument[]
  advances: EmployeeAdvance[]
}
export interface UserType {
  id: number
  user_type_name: string
  harlo_role: HrRole | ''
}
export interface Login {
  id: number
  username: string
  name: string
  user_type: number
  user_type_name: string
  /** 0: nobody's. */
  emp_id: number
}
export interface NewLogin {
  emp_id: number
  username: string
  password: string
  mobile: string
  email_id: string
  user_type: number | string
}
export interface Notification {
  id: number
  title: string
  body: string
  created_at: string
  is_read: number
  ntype: string
  ref_type: string
}
export interface StoredFile {
  file_name: string
  b64: string
}

const answer = { done: both, answer: accepted, otherwise: refused }
const list = { done: both, otherwise: [] }

export const hr = {
  /** Kept until something is written, or `hrAnew`. */
  harloBoot: cached<Boot | null>('harloBoot_desk', { done: both, untilSaved: true, otherwise: null }),
  /** What is kept is asked for anew. */
  hrAnew: { ...local<boolean>('aside', false), ends: ['harloBoot'] } as Local<void, boolean>,

  harloNotifList: read<Notification[]>('harloNotifList_desk', list),
  harloNotifRead: aside<Accepted, { all: 1 } | { id: number }>('harloNotifRead_desk', answer),
  harloAnnounce: write<Accepted, { title: string; body: string }>('harloAnnounce_desk', answer),
  harloDashboard: cached<Dashboard | null>('harloDashboard_desk', { done: both, otherwise: null }),

  harloEmployees: read<HrEmployee[]>('harloEmployees_desk', list),
  harloEmployeeGet: read<WholeEmployee | null, { emp_id: number }>('harloEmployeeGet_desk', { done: both, otherwise: null }),
  harloProfileSave: write<Accepted, { emp_id: number; profile: Profile }>('harloProfileSave_desk', answer),
  harloDocList: read<EmployeeDocument[], { mine?: 1; emp_id?: number }>('harloDocList_desk', list),
  harloDocUpload: write<Accepted, Omit<EmployeeDocument, 'id' | 'file_name'> & { file_b64: string | null; file_ext: string | null }>('harloDocUpload_desk', {
    ...answer,
    patience: 120_000,
  }),
  harloDocDelete: write<Accepted, { id: number }>('harloDocDelete_desk', answer),
  /** A paper that is stored with a record: `doc` is an employee's document. */
  harloFile: read<StoredFile | null, { kind: 'doc'; id: number }>('harloFile_desk', { done: both, patience: 120_000, otherwise: null }),

  /** Saved where the user says, and opened. */
  harloOpenFile: local<Accepted & { canceled?: boolean }, { kind: 'doc'; id: number }>('read', refused),

  harloRoles: read<UserType[]>('harloRoles_desk', list),
  harloRoleSave: write<Accepted, { type_id: number; role: HrRole | '' }>('harloRoleSave_desk', answer),
  /** A user type for employees, where no type has that role yet. */
  harloRoleSetup: write<Accepted>('harloRoleSetup_desk', answer),
  harloLogins: read<Login[]>('harloLogins_desk', list),
  /** Under `user_type` travels the type of who asks. */
  harloCreateLogin: write<Accepted, NewLogin>('harloCreateLogin_desk', {
    ...answer,
    send: ({ user_type, ...login }) => ({ ...login, new_user_type: user_type }),
  }),
  harloLinkLogin: write<Accepted, { emp_id: number; link_user_id: number }>('harloLinkLogin_desk', answer),
  harloSettingsSave: write<Accepted, { settings: Record<string, string> }>('harloSettingsSave_desk', answer),

  harloList: read<RowOf<EntityName>[], { entity: EntityName; filter?: Record<string, string | number> }>('harloList_desk', list),
  harloSave: write<Accepted, { entity: EntityName; row: object }>('harloSave_desk', answer),
  harloDelete: write<Accepted, { entity: EntityName; id: number }>('harloDelete_desk', answer),
}
