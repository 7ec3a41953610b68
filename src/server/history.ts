// Who made and changed what: one entry for each request that changed something, and a version of each record that it saved, as people read it, with
// the names of that moment. Lists, papers, the audit trail and edit logs read them. Nothing changes or deletes them.
import { among, type Database, type Value } from '../books/database.ts'
import { settingChange } from '../core/rules/settings.ts'
import { managers } from '../organisation/rules/lists.ts'
import { hasEditLog } from '../reports/rules/audit.ts'
import { changesBetween, type Particulars } from '../reports/rules/versions.ts'
import { addDays, type Day, indiaClock, nearest, storedTime } from '../toolkit/rules/calendar.ts'
import { money } from '../toolkit/rules/inr.ts'
import { recordKinds } from '../toolkit/rules/records.ts'
import { type ScreenName, screens } from '../toolkit/rules/screens.ts'
import { done, type Request, refuse, type Subsystem, type User } from './answers.ts'
import { goodsPages, opensOne, seesStaff, staffPages } from './menus.ts'
import { fieldsOf, type Held, type HeldMoney, kinds, moneyTables, readMoney, readParticulars, readRecords } from './particulars.ts'
import { columns } from './tables.ts'

/** Tables that the audit trail leaves out: those that only make the server faster, and those that nobody may read again. */
const untold = [
  'given_answer',
  'stock_worth',
  'portal_login',
  'portal_paper',
  'gst_login',
  'gst_otp',
  'gst_log',
  'gst_statement',
  'voice_usage',
  'audit',
  'version',
  'harlo_notif',
]

/** The kind of record to which a table's rows belong, and the column with the record's id. */
const links = new Map<string, { kind: string; column: string; which?: (row: Request) => boolean }>([
  ['stock_mas', { kind: 'product', column: 'prod_id', which: ({ kind }) => kind === 'opening' }],
])
// Lets a write to any table of a record lead back to that record: its own table by `id`, its lines
// by the column with the head's id, and the tables beside it by the column that `kinds` gives. A
// table that is missing here gets no versions, however often it is written.
for (const [kind, { table, lines, beside = {} }] of Object.entries(kinds)) {
  links.set(table, { kind, column: 'id' })
  if (lines) links.set(lines.table, { kind, column: lines.head })
  for (const [other, column] of Object.entries(beside)) links.set(other, { kind, column })
}

/** What the trail says of requests that save no record. Those that aren't here write stock and ledgers for a record: see `postings`. */
const called: [endpoint: RegExp, module: string, act: string, says: string][] = [
  [/^logout_desk$/, 'Login', 'Logged Out', 'Logged out'],
  [/^deletePartyOpening/, 'Openings', 'Deleted', 'Opening balance deleted'],
  [/^completeSelfReg/, 'Organisation', 'Created', 'Company set up'],
  [/^sendEditDeletePasswordOtp/, 'Organisation', 'Saved', 'Code sent to change the password for edits and deletions'],
  [/^setEditDeletePassword/, 'Organisation', 'Updated', 'Password for edits and deletions changed'],
  [/^deleteDemoData$/, 'Company', 'Deleted', 'All data deleted'],
  [/^save.*(Payment|Settlement)/, 'Payments', 'Payment Saved', 'Payment saved'],
  [/^apply.*SetOff/, 'Payments', 'Applied', 'Set off'],
  [/^import/, 'Import', 'Imported', 'Imported'],
  [/^saveSettings$/, 'Settings', 'Updated', 'Settings changed'],
  [/^harloSettingsSave/, 'HR', 'Updated', 'Settings of HR changed'],
  [/^harloProfileSave/, 'Employee', 'Updated', 'HR profile changed'],
  [/^harlo(CreateLogin|LinkLogin|Role)/, 'Users', 'Updated', 'Login or role in HR changed'],
  [/^harloClock/, 'Attendance', 'Saved', 'Clocked in or out'],
  [/^harloAttendance/, 'Attendance', 'Saved', 'Attendance marked'],
  [/^harloRosterSave/, 'Attendance', 'Saved', 'Roster changed'],
  [/^harloCorrectionRequest/, 'Attendance', 'Created', 'Correction asked for'],
  [/^harloCorrectionDecide/, 'Attendance', 'Updated', 'Correction decided'],
  [/^harloLeaveApply/, 'Leave', 'Created', 'Leave asked for'],
  [/^harloLeave(Decide|Cancel)/, 'Leave', 'Updated', 'Leave decided or cancelled'],
  [/^harloLeaveBalance/, 'Leave', 'Updated', 'Leave balance changed'],
]
/**
 * Tried in `end` for requests that neither saved a record nor stand in `called`. The first match
 * counts, and an endpoint that matches none is told as 'Saved'.
 */
const acts: [endpoint: RegExp, act: string][] = [
  [/^(delete|remove)/i, 'Deleted'],
  [/^(add|insert)/, 'Created'],
  [/^update/, 'Updated'],
]
/**
 * How the trail shows tables without versions: in which module, what a row is called, and the column with its name. Of all tables that a request has written,
 * the first one here is shown.
 */
const modules: Record<string, [module: string, row: string, title?: string]> = {
  user_mas: ['Users', 'User', 'f_name'],
  user_type_mas: ['Users', 'User type', 'user_type_name'],
  menu_access: ['Users', 'Menu'],
  widget_access: ['Users', 'Home'],
  org_mas: ['Organisation', 'Organisation', 'org_name'],
  org_bank: ['Organisation', 'Bank account', 'org_bank_name'],
  fy_mas: ['Financial Years', 'Financial year', 'fy'],
  tax_mas: ['Taxes', 'Tax', 'tax_name'],
  godown_mas: ['Godowns', 'Godown', 'godown_name'],
  low_stock_mas: ['Stock', 'Low stock limit'],
  production_entry: ['Production', 'Production'],
  bag_mas: ['Production', 'Bag', 'b_name'],
  beat_photo: ['Beats', 'Photo', 'caption'],
  beat_visit: ['Beats', 'Visit'],
  beat_run: ['Beats', 'Day on the beat'],
  beat_schedule: ['Beats', 'Days of a beat'],
  cus_place: ['Beats', 'Place'],
  route_mas: ['Beats', 'Route', 'route_name'],
  beat_collection: ['Collections', 'Collection'],
  beat_return: ['Return Requests', 'Return request'],
  payroll: ['Payroll', 'Wages'],
  payroll_auto: ['Payroll', 'Automatic payroll'],
  payroll_auto_emp: ['Payroll', 'Automatic payroll'],
  payroll_fill: ['Payroll', 'Payroll filled by itself'],
  employee_mas: ['Employee', 'Employee', 'employeeName'],
  attendance_mas: ['Attendance', 'Attendance'],
  payable_mas: ['Statutory', 'Statutory payment', 'name'],
  statutory_mas: ['Statutory', 'Statutory head', 'descr'],
  nature_mas: ['Statutory', 'Statutory head', 'descr'],
  opening_mas: ['Openings', 'Opening balance'],
  department_mas: ['HR', 'Department', 'dept_name'],
  designation_mas: ['HR', 'Designation', 'desig_name'],
  emp_type_mas: ['HR', 'Employment type', 'type_name'],
  branch_mas: ['HR', 'Branch', 'branch_name'],
  shift_mas: ['HR', 'Shift', 'shift_name'],
  harlo_holiday: ['HR', 'Holiday', 'hol_name'],
  harlo_document: ['HR', 'Document', 'doc_name'],
  harlo_setting: ['HR', 'Settings of HR'],
  harlo_role: ['HR', 'Role in HR', 'role'],
  harlo_attendance: ['Attendance', 'Attendance'],
  harlo_correction: ['Attendance', 'Correction'],
  harlo_roster: ['Attendance', 'Roster'],
  harlo_leave: ['Leave', 'Leave'],
  harlo_leave_type: ['Leave', 'Leave type', 'lt_name'],
  harlo_leave_balance: ['Leave', 'Leave balance'],
  harlo_job: ['Recruitment', 'Job', 'job_title'],
  harlo_candidate: ['Recruitment', 'Candidate', 'cand_name'],
  harlo_resume: ['Recruitment', 'Resume'],
  harlo_interview: ['Recruitment', 'Interview', 'round_name'],
  harlo_onboard_task: ['Onboarding', 'Task', 'task_name'],
  harlo_goal: ['Performance', 'Goal', 'goal_title'],
  harlo_review: ['Performance', 'Review', 'cycle'],
  harlo_increment: ['Performance', 'Increment'],
  harlo_training: ['Training', 'Training', 'title'],
  harlo_training_emp: ['Training', 'Training'],
  harlo_asset: ['Company assets', 'Asset', 'asset_name'],
  harlo_asset_alloc: ['Company assets', 'Asset in use'],
  harlo_claim: ['HR', 'Claim', 'descr'],
  harlo_adv_req: ['HR', 'Advance asked for'],
  harlo_salary_struct: ['HR', 'Salary structure'],
  harlo_letter_tpl: ['HR', 'Letter template', 'tpl_name'],
  harlo_letter: ['HR', 'Letter', 'letter_no'],
  harlo_exit: ['HR', 'Exit'],
  deposit_type_mas: ['Deposits', 'Deposit type', 'deposit_type_name'],
  invest_type_mas: ['Investors', 'Investment type', 'invest_type_name'],
  investor_mas: ['Investors', 'Investor', 'investor_name'],
  investor_share: ['Investors', 'Shares'],
  owner_fund_mas: ['Investors', 'Fund', 'fund_name'],
  reserve_fund_mas: ['Reserve Funds', 'Reserve fund', 'fund_name'],
  reserve_fund: ['Reserve Funds', 'Entry'],
  per_mas: ['Ledgers', 'Ledger', 'p_name'],
  per_sub: ['Ledgers', 'Particular', 'per_sub_name'],
  income_mas: ['Ledgers', 'Income type', 'income_name'],
  block_sub: ['Fixed Assets', 'Asset', 'item_name'],
  block_sub_mas: ['Fixed Assets', 'Sub-block', 'block_sub_name'],
  waranty_return_mas: ['Warranty Returns', 'Warranty return'],
  hotel_facility: ['Room Booking', 'Facility', 'fac_name'],
  class_fee: ['Fees', 'Fees of a class'],
  prd_freq: ['Fees', 'Fee', 'descr'],
  fee_plan: ['Fees', 'Fee plan'],
  class_mas: ['Students', 'Class', 'class_name'],
  batch_mas: ['Students', 'Batch', 'batch_name'],
  academic_year_mas: ['Students', 'Academic year', 'academic_year'],
  uom_mas: ['Product', 'Unit', 'uom_name'],
  menu_category_mas: ['Tables', 'Menu category', 'category'],
  menu_detail_mas: ['Tables', 'Dish'],
  dining_table_mas: ['Tables', 'Table', 'table_name'],
  dining_area_mas: ['Tables', 'Area', 'area_name'],
  table_visit_mas: ['Tables', 'Guests'],
  setup_mas: ['Organisation', 'First steps'],
  emp_profile: ['Employee', 'HR profile'],
  app_settings: ['Settings', 'Settings'],
}
/**
 * How the trail names a row without a name of its own: by the column of its owner, the owner's table and his name there. An opening balance names its kind of
 * `ledger`, too.
 */
const owners: [column: string, table: string, name: string, ledger?: string][] = [
  ['ledger_id', 'per_mas', 'p_name', 'head'],
  ['ledger_id', 'org_bank', 'org_bank_name', 'bank'],
  ['ledger_id', 'block_mas', 'block_name', 'block'],
  ['ledger_id', 'owner_fund_mas', 'fund_name', 'fund'],
  ['emp_id', 'emp_mas', 'emp_name'],
  ['cus_id', 'cus_mas', 'cus_name'],
  ['prod_id', 'prod_mas', 'prod_name'],
  ['investor_id', 'investor_mas', 'investor_name'],
  ['deposit_id', 'deposit_mas', 'depositor_name'],
  ['fund_id', 'reserve_fund_mas', 'fund_name'],
  ['beat_id', 'beat_mas', 'beat_name'],
  ['table_id', 'dining_table_mas', 'table_name'],
  ['class_id', 'class_mas', 'class_name'],
  ['user_type', 'user_type_mas', 'user_type_name'],
]
async function rowName(db: Database, row: string, title: string | undefined, now: Request) {
  // The row's own name wins. Otherwise the order of `owners` decides: a row with both `emp_id` and
  // `cus_id` is named after the employee.
  if (title && now[title]) return `${row} ${now[title]}`
  for (const [column, table, name, ledger] of owners) {
    // A column that is missing or 0 costs no query. `ledger` must be equal on both sides: an
    // opening balance with 'bank' looks in `org_bank` alone, and a row without that column matches
    // just the owners that name no ledger.
    const [owner] = Number(now[column]) && now.ledger === ledger ? await db.find<Request>(table, { id: Number(now[column]) }) : []
    if (owner?.[name]) return `${row} of ${owner[name]}`
  }
  return row
}
/** The columns with money in tables without versions, and their labels. */
const figures = { amt: 'Amount', fund_amt: 'Amount', amount: 'Amount', in_cash: 'Cash', in_bank: 'Bank', interest: 'Interest', invest_perc: 'Share' }
/**
 * A zero becomes empty text, so the trail doesn't list it, yet the label stays, so a change from
 * nothing to an amount can still be compared.
 */
const figuresOf = (row: Request) =>
  Object.entries(figures).flatMap(([column, label]): Particulars => (column in row ? [[label, Number(row[column]) ? money(row[column]) : '']] : []))
/** What the trail says of writes that only follow from a save. */
const postings: [tables: RegExp, says: string][] = [
  [/^((pur_|edu_)?acc_(mas|det)|(sales|purchase)_return_acc|money_group)$/, 'Payment noted'],
  [/^(stock_(mas|use_mas|worth)|stk_transfer_det|ecom_.*)$/, 'Stock moved'],
  [/^per_mas_trans$/, 'Ledger balance moved'],
  [/^block_mas$/, 'Worth of fixed assets moved'],
  [/^pos_/, 'Order kept at the counter'],
  [/^hotel_booking_bill$/, 'Part of a stay billed'],
  [/^sticky_/, 'Note kept'],
  [/^harlo_before$/, 'What held before kept'],
]
/** What the trail says of a request that wrote only such tables. */
function stepName(written: string[]) {
  // The order of `postings` decides, not the order of writing: a request that wrote both
  // `stock_mas` and `acc_mas` is told as 'Payment noted', because that pattern comes first.
  const [, says] = postings.find(([tables]) => written.some(table => tables.test(table))) ?? []
  const link = written.map(table => links.get(table)).find(Boolean)
  return says ?? (link ? `${kinds[link.kind]!.name} updated` : 'Payment noted')
}

interface Entry {
  module: string
  act: string
  msg: string
  info?: string[]
  chg?: string[]
  /** The products on the document's lines, for the trail's search. */
  goods?: string
  /** The record that was saved, and its new version. */
  saved?: { kind: string; row_id: number; life: number; v: number }
  /**
   * Stored as `lvl` 'step'. The trail leaves such entries out unless `includeSteps` is asked for.
   */
  isStep?: boolean
}

async function nameOf(db: Database, by: number) {
  const [user] = await db.query<{ name: string }>("SELECT CONCAT(f_name, ' ', l_name) AS name FROM user_mas WHERE id = ?", by)
  return user?.name.trim() ?? ''
}

async function note(db: Database, { id: by, name }: Pick<User, 'id' | 'name'>, { saved, info = [], chg = [], isStep, ...entry }: Entry) {
  // One reading of the clock serves both columns, so day and time can't fall on two sides of
  // midnight. The first ten characters are the day, and those from 11 to 18 the time.
  const now = indiaClock(new Date())
  await db.insert('audit', {
    ...entry,
    ...saved,
    day: now.slice(0, 10),
    time: now.slice(11, 19),
    usr_id: by,
    usr: name ?? (await nameOf(db, by)),
    src: 'Desktop',
    info: JSON.stringify(info),
    chg: JSON.stringify(chg),
    lvl: isStep ? 'step' : '',
  })
}
/** Adds a login to the audit trail. `by`: the user's id. */
export const noteLogin = (db: Database, by: number) => note(db, { id: by }, { module: 'Login', act: 'Logged In', msg: 'Logged in' })

interface Touched {
  kind: string
  id: number
  /** What the record held before this request. Undefined: the request has made it. */
  before?: Held
}

/**
 * Notes what a user's request changes. The request must write through the returned `db`. After it has succeeded, call `end(endpoint)`: this writes the new
 * versions of records, and the entry in the audit trail. `hasWritten()`: has the request changed anything?
 */
export function watchChanges(db: Database, user: User) {
  const { id: by } = user
  // Keyed by kind and id, such as 'product:12', because ids of different kinds overlap. The order
  // in which records are first touched matters later: the first changed one gives the trail's
  // entry its title.
  const records = new Map<string, Touched>()
  // Holds each table that was written, also those in `untold`; `hasWritten` and `end` filter them
  // out.
  const tables = new Set<string>()
  /** Money rows, with what they held before. */
  const paid = new Map<string, { table: string; id: number; before?: HeldMoney }>()
  /** The row that the trail shows of each table without versions: one that was made or deleted, or else the first that was changed. */
  const others = new Map<string, { before?: Request; now: Request }>()

  /** Settings, with what was chosen before. */
  const chosen = new Map<string, { was?: string; is: string }>()
  // Without `was`, the value remembered earlier in this request stays. So a setting that is saved
  // by removing its row and inserting a new one still shows what was chosen before.
  const choose = ({ name, value }: Request, was = chosen.get(name)?.was) => void chosen.set(name, { was, is: String(value) })

  /** Reads what records hold, before they are changed. */
  async function touch(db: Database, kind: string, ids: number[]) {
    // A record is read once, at its first touch. A second reading would already hold part of this
    // request's changes and would hide them from the comparison. It also leaves a record that this
    // request has made without `before` when its lines are written.
    const fresh = [...new Set(ids)].filter(id => id > 0 && !records.has(`${kind}:${id}`))
    const held = await readRecords(db, kinds[kind]!, fresh)
    for (const id of fresh) if (held.has(id)) records.set(`${kind}:${id}`, { kind, id, before: held.get(id) })
  }
  async function look(db: Database, table: string, where: object, changes: object = {}) {
    const link = links.get(table)
    tables.add(table)
    // An empty condition means the whole table. Nothing is read then, as that could be every row
    // of the books; the table's name is noted and that is all.
    if (Object.keys(where).length === 0) return
    if (table === 'app_settings') for (const held of await db.find<Request>(table, where)) choose({ ...held, ...changes }, held.value)
    // The first changed row stays, unless a later write sets `del_flag`: a deletion tells more
    // than a change beside it. `remove` passes `del_flag`, too, so that it counts as one.
    if (modules[table] && (!others.has(table) || 'del_flag' in changes)) {
      const [before] = await db.find<Request>(table, where)
      // `now` is worked out from the old row and the changes, as this runs before the write.
      if (before) others.set(table, { before, now: { ...before, ...changes } })
    }
    if (moneyTables.has(table)) {
      // Rows that are already in `paid` are skipped, so `before` stays what they held at the start
      // of the request.
      const ids = (await db.find<Request>(table, where)).map(({ id }) => Number(id)).filter(id => !paid.has(`${table}:${id}`))
      for (const [id, before] of ids.length > 0 ? await readMoney(db, table, ids) : []) paid.set(`${table}:${id}`, { table, id, before })
    }
    if (link)
      await touch(
        db,
        link.kind,
        (await db.find<Request>(table, where)).filter(link.which ?? (() => true)).map(row => Number(row[link.column])),
      )
  }
  // Copies `db` and replaces what writes; reading goes straight through. The order inside each
  // method matters: what was there must be read before the write, or `before` and after would be
  // the same.
  const watching = (db: Database): Database => ({
    ...db,
    async insert(table, row) {
      const link = links.get(table)
      tables.add(table)
      // A new line changes the record that it belongs to, so that record is read first. A table
      // whose rows are records themselves has nothing to read yet.
      if (link && link.column !== 'id' && (link.which?.(row as Request) ?? true)) await touch(db, link.kind, [Number((row as Request)[link.column])])
      const id = await db.insert(table, row)
      if (modules[table] && (others.get(table)?.before ?? true)) others.set(table, { now: row as Request })
      if (table === 'app_settings') choose(row as Request)
      // Without `before`, the row counts as a new payment in `payments`.
      if (moneyTables.has(table)) paid.set(`${table}:${id}`, { table, id })
      // The id is known just now, after the insert. With no `before`, `keep` will call the record
      // 'Created'.
      if (link?.column === 'id') records.set(`${link.kind}:${id}`, { kind: link.kind, id })
      return id
    },
    async insertAll(table, rows) {
      const column = links.get(table)?.column
      // These tables need the id or the content of each row, and `insertAll` returns no ids, so
      // the rows go one by one through the `insert` above. The rest is written at once, after its
      // records have been read.
      if (column === 'id' || modules[table] || moneyTables.has(table)) {
        for (const row of rows) await this.insert(table, row)
        return
      }
      const link = links.get(table)
      tables.add(table)
      if (link)
        await touch(
          db,
          link.kind,
          rows.filter(row => link.which?.(row as Request) ?? true).map(row => Number((row as Request)[link.column])),
        )
      await db.insertAll(table, rows)
    },
    async update(table, where, changes) {
      await look(db, table, where, changes)
      return db.update(table, where, changes)
    },
    /** Only notes the table: such sums follow from documents and aren't particulars of a record. */
    add(table, where, amounts) {
      tables.add(table)
      return db.add(table, where, amounts)
    },
    async remove(table, where) {
      await look(db, table, where, { del_flag: 1 })
      return db.remove(table, where)
    },
    // Wraps the inner `db` as well. It shares the same maps, so writes within a transaction are
    // noted like all others.
    transaction: work => db.transaction(db => work(watching(db))),
  })

  let maker: Promise<string> | undefined // the user's name, for all versions of this request
  async function keep({ kind, id, before }: Touched, after: Held | undefined) {
    // A record is gone when its row isn't found or is marked as deleted.
    const isGone = !after || after.isGone
    const wasThere = before !== undefined && !before.isGone
    // Something made and deleted in the same request, or deleted before it and still so, leaves no
    // version.
    if (isGone && !wasThere) return
    const chg = wasThere && !isGone ? changesBetween(before.holds, after.holds) : []
    // Saving a form without changing a particular ends here, so it adds no version.
    if (wasThere && !isGone && chg.length === 0) return
    // A record that comes back from deletion counts as 'Created', too. It has a `before`, so it
    // keeps its life and its numbers go on.
    const act = isGone ? 'Deleted' : wasThere ? 'Updated' : 'Created'
    const [last] = await db.query<{ life: number; v: number }>('SELECT life, v FROM version WHERE kind = ? AND row_id = ? ORDER BY id DESC LIMIT 1', kind, id)
    // A life is one use of an id. If the last version of id 12 has life 1 and v 3, a change stores
    // life 1, v 4. If this request has made id 12 anew, there is no `before`, and the new record
    // starts at life 2, v 1.
    const life = (last?.life ?? 1) + (last && !before ? 1 : 0) // ids come back after the demo data is deleted
    const version = { kind, row_id: id, life }
    let v = last && before ? last.v : 0
    // A record that is older than its versions first gets what it held as v 1, without time or
    // user, since neither is known here. The change then becomes v 2 and has something to be
    // compared with.
    if (before && !last) await db.insert('version', { ...version, v: ++v, act: 'Original', holds: JSON.stringify(before.holds) })
    // Of a deleted record the version keeps what it held last. `before` is there in that case, as
    // the first return has left out the rest.
    const { title, holds } = (isGone ? before : after)!
    // `maker` keeps the promise, so the name is queried at most once, however many versions
    // follow.
    const usr = user.name ?? (await (maker ??= nameOf(db, by)))
    await db.insert('version', { ...version, v: ++v, at: storedTime(new Date()), usr_id: by, usr, act, holds: JSON.stringify(holds) })
    return { act, title, holds, chg, saved: { ...version, v } }
  }

  /** The trail's entry for payments that were saved, changed or deleted without their document. How a new document was paid is a step of its save. */
  async function payments(): Promise<Entry | undefined> {
    const moved = []
    for (const { table, id, before } of paid.values()) {
      // When the header of the document was written as well, the payment is part of that save and
      // gets no entry of its own.
      if (tables.has(moneyTables.get(table)!.header)) continue
      const after = (await readMoney(db, table, [id])).get(id)
      // Missing and deleted rows both become undefined: `was` alone means deleted, `is` alone
      // means new, and both mean that the row stayed.
      const [was, is] = [before, after].map(held => (held && !held.isGone ? held : undefined))
      const chg = was && is ? changesBetween(was.holds, is.holds) : []
      // A row that stayed counts if its particulars differ. A new or deleted one counts if it was
      // paid later than its document and has an amount above 0.
      const counts = was && is ? chg.length > 0 : (is ?? was)?.isLater && (is ?? was)!.amount > 0 // a journal settles without money
      if (counts) moved.push({ table, was, is, chg, ...(is ?? was)! })
    }
    const [first] = moved
    if (!first) return
    // If all rows are new, the payment was saved. If not, one row that still exists makes it an
    // update, and with none left it was deleted.
    const act = moved.every(({ was }) => !was) ? 'Payment Saved' : moved.some(({ is }) => is) ? 'Payment Updated' : 'Deleted'
    // Adds up the rows of the first one's table. A set-off of 500 stands as 500 in two tables and
    // is told as 500, not 1000.
    const amount = moved.reduce((sum, { table, amount }) => sum + (table === first.table ? amount : 0), 0) // a set-off stands on both sides
    return {
      module: 'Payments',
      act,
      msg: `Payment ${first.title}${moved.length > 1 ? ` and ${moved.length - 1} more` : ''}`,
      info: [...(first.party ? [`Party: ${first.party}`] : []), `Amount: ${amount.toFixed(2)}`],
      chg: moved.flatMap(({ chg, title }) => (moved.length > 1 ? chg.map(change => `${title}, ${change}`) : chg)),
    }
  }

  /** How the trail names a record of which something changed that its versions don't have, such as the facilities of a booking. */
  function besideRecord(): [module: string, row: string] | undefined {
    // Takes the first record that existed before the request. With none it returns undefined, and
    // `end` names the endpoint instead.
    const record = [...records.values()].find(({ before }) => before)
    const { name } = kinds[record?.kind ?? ''] ?? {}
    return name && record?.before ? [name, `${name} ${record.before.title}`] : undefined
  }

  return {
    db: watching(db),
    // A request that wrote nothing but tables of `untold` counts as having changed nothing.
    hasWritten: () => [...tables].some(table => !untold.includes(table)),
    /** Writes versions and the trail's entry, once the request has done its work. */
    async end(endpoint: string) {
      const changed = []
      // Reads all records of a kind together, so the number of queries here grows with the kinds
      // and not with the records. This goes through the plain `db`, so writing versions and the
      // entry isn't itself noted as a change.
      for (const kind of new Set([...records.values()].map(({ kind }) => kind))) {
        const own = [...records.values()].filter(record => record.kind === kind)
        const held = await readRecords(
          db,
          kinds[kind]!,
          own.map(({ id }) => id),
        )
        for (const record of own) {
          const kept = await keep(record, held.get(record.id))
          if (kept) changed.push(kept)
        }
      }
      const written = [...tables].filter(table => !untold.includes(table))
      // The first pattern that matches counts. Its words are used when no record was changed and
      // no payment moved; beside those, just 'Applied' and 'Imported' have an effect.
      const [, module, act, says] = called.find(([pattern]) => pattern.test(endpoint)) ?? []
      // Where `settingChange` gives nothing, `?? []` makes `flatMap` leave the setting out.
      const settled = [...chosen].flatMap(([name, { was, is }]) => settingChange(name, was, is) ?? [])
      const payment = await payments()
      // Comes before the entry for a record, and doesn't replace it: a request that did both gets
      // two entries. If there is a payment but no changed record, `end` stops below, as general
      // words such as 'Payment saved' would tell the same again.
      if (payment) await note(db, user, act === 'Applied' ? { ...payment, act, msg: payment.msg.replace('Payment', 'Set-off') } : payment)
      const [first] = changed
      if (first) {
        const { name } = kinds[first.saved.kind]!
        // One entry stands for all changed records: with three, it names the first and adds ' and
        // 2 more'. The other two still have their versions.
        const more = changed.length > 1 ? ` and ${changed.length - 1} more` : ''
        // The pattern needs the whole label, so 'Total' passes and 'Total tax' doesn't. Empty
        // values are dropped.
        const facts = first.holds.filter(([label, value]) => value && /^(Date|Customer|Supplier|Party|Total|Amount)$/.test(label))
        // Both 'Total' and 'Amount' are told as 'Amount', without commas: '1,250.00' becomes
        // 'Amount: 1250.00'.
        const info = facts.map(([label, value]) => (/Total|Amount/.test(label) ? `Amount: ${value.replaceAll(',', '')}` : `${label}: ${value}`))
        // An import makes records, but the trail says 'Imported' rather than 'Created'.
        const own = act === 'Imported' ? act : first.act
        // Takes the names from labels such as 'Item: Rice', which gives 'Rice', one on each line,
        // for the search in `goods`.
        const goods = first.holds.flatMap(([label]) => (label.startsWith('Item: ') ? label.slice(6) : [])).join('\n')
        await note(db, user, { module: name, act: own, msg: `${name} ${first.title}${more}`, info, chg: first.chg, goods, saved: first.saved })
      } else if (payment) return
      else if (module) await note(db, user, { module, act: act!, msg: says!, chg: settled })
      else if (written.length > 0) {
        // One table outside these groups is enough to make this an entry of its own, which the
        // trail shows without being asked for steps.
        const isStep = written.every(table => postings.some(([tables]) => tables.test(table)) || links.has(table) || moneyTables.has(table))
        // Goes by the order of `modules`, not of writing: a request that wrote `menu_access` and
        // `user_mas` is told as a change of the user.
        const table = Object.keys(modules).find(table => tables.has(table))
        const { before, now = {} } = others.get(table ?? '') ?? {}
        // Tries the names from the most to the least exact: the table's own, then the step, then
        // the record beside which something changed, and at last the bare endpoint.
        const [own, row, title] = modules[table ?? ''] ?? (isStep ? ['Books', stepName(written)] : (besideRecord() ?? ['Books', endpoint]))
        const msg = await rowName(db, row, title, now)
        const held = figuresOf(now)
        const info = held.filter(([, value]) => value).map(([label, value]) => `${label}: ${label === 'Amount' ? value.replaceAll(',', '') : value}`)
        // The row itself is asked before the endpoint's name, so a deletion through an endpoint
        // named 'save' or 'update' is still told as one.
        const act = Number(now.del_flag) ? 'Deleted' : (acts.find(([pattern]) => pattern.test(endpoint))?.[1] ?? 'Saved')
        // Without `before` the row is new or unknown, so there is nothing to compare and just the
        // settings remain.
        await note(db, user, { module: own, act, msg, info, chg: [...settled, ...(before ? changesBetween(figuresOf(before), held) : [])], isStep })
      }
    },
  }
}

/** Returns a Map from a record's id to when it was created (`at`) and by which user (`usr_id`). Old records, of which no versions were stored, are missing. */
export async function createdInfo(db: Database, table: string, ids: readonly unknown[]) {
  // A table that belongs to no kind gives empty text, which matches no version, so the Map is
  // empty.
  const kind = links.get(table)?.kind ?? ''
  const rows = await db.query<{ row_id: number; at: string; usr_id: number }>(
    `SELECT row_id, at, usr_id FROM version WHERE kind = ? AND act = 'Created' AND row_id IN ${among(ids)} ORDER BY id`,
    kind,
  )
  // The rows come in the order of their ids and a later one replaces an earlier one in the Map. So
  // an id that was used twice gives the creation of its latest record.
  return new Map(rows.map(row => [row.row_id, row]))
}

/** True for managers and for user types whose menu has the audit trail, such as auditors. */
const mayRead = async (db: Database, { user_type }: User) =>
  managers.includes(user_type) || (await db.find('menu_access', { user_type, menu_id: screens.audit_trail.menu, stat: 1 })).length > 0
const notAllowed = refuse('You are not allowed to see this. A Super Admin or Admin can let you, under Organisation, Users & Roles.', 403)

/** The columns that the trail's search looks in. */
const told = ['msg', 'info', 'chg', 'goods']
/** How many days of the trail are sent at once. */
const DAYS = 92

/** More pages that list records of a kind, beside the one on which they open. */
const listedOn: Record<string, readonly ScreenName[]> = {
  product: goodsPages,
  party: ['studentcreate', 'community', 'opening_import'],
  expense: ['unmapped_particulars'],
  proforma: ['proforma_edu'],
  booking: ['booking'],
}
const mayList = (db: Database, user: User, module: string) => {
  // An unknown module has no screen and no further pages, so an empty list is asked for.
  const { screen } = Object.values(recordKinds).find(({ rk }) => rk === module) ?? {}
  return opensOne(db, user, [...(screen ? [screen] : []), ...(listedOn[module] ?? [])])
}

export const history: Subsystem = {
  tables: {
    audit: columns({ whole: 'usr_id row_id life v', text: 'day time usr src module act msg info chg goods kind lvl' }),
    version: columns({ whole: 'row_id life v usr_id', text: 'kind at usr act holds' }),
  },
  indexes: { audit: ['day'], version: ['row_id'] },

  answers: {
    async getCreatedInfo_desk({ module, ids }, { db, user }) {
      const kind = kinds[module]
      // Someone with a role in HR may read these two kinds without having the page that lists them
      // in his menu.
      const isOfHr = user.role !== undefined && ['employee', 'advance'].includes(module)
      if (!kind || !(isOfHr || (await mayList(db, user, module)))) return done({ rows: {} })
      const made = await createdInfo(db, kind.table, ids)
      // `kind.table` and `kind.made` stand in the SQL text. They come from `kinds`, where the
      // request's `module` is just a key.
      const found = await db.query<{ id: number; at: string | null; created_usr: number }>(
        `SELECT r.id, r.${kind.made} AS at, r.created_usr FROM ${kind.table} r WHERE r.id IN ${among(ids)}`,
      )
      const users = new Map((await db.query<{ id: number; f_name: string }>('SELECT id, f_name FROM user_mas')).map(user => [user.id, user.f_name]))
      const told = found.map(({ id, at, created_usr }) => {
        // The version is preferred for both time and user. Records from before versions were kept
        // fall back on the columns of their own table.
        const first = made.get(id)
        return [id, { at: first?.at ?? at, by: users.get(first?.usr_id ?? created_usr) ?? '' }] as const
      })
      // A record of which no time is known is left out, so the page gets no empty date.
      return done({ rows: Object.fromEntries(told.filter(([, { at }]) => at)) })
    },
    async getDeepFilterData_desk({ module, ids }, { db, user }) {
      const kind = kinds[module]
      // Employees follow the rights on staff, other kinds the pages that list them. A user without
      // the right gets empty fields and rows, not a refusal.
      const sees = await (module === 'employee' ? seesStaff(db, user, 'view', staffPages) : mayList(db, user, module))
      return done(kind && sees ? { fields: fieldsOf(kind), rows: await readParticulars(db, kind, ids) } : { fields: [], rows: {} })
    },

    async getAuditTrail_desk({ fromDate, toDate, module, action, userId, search, includeSteps, page = 1, pageSize = 100, upTo }, { db, user }) {
      if (!(await mayRead(db, user))) return notAllowed
      const to: Day = toDate || indiaClock(new Date()).slice(0, 10)
      // Both ends count: if `to` is day 100, 1 - 92 gives day 9, and days 9 to 100 are 92.
      // `truncated` tells the page when the period that it asked for starts earlier.
      const earliest = addDays(to, 1 - DAYS)
      const from = nearest(fromDate ?? '', earliest, '')
      const span = `day >= ? AND day <= ?${includeSteps ? '' : " AND lvl = ''"}`
      const text = (search ?? '').toLowerCase()
      // Each condition carries its own values, so the question marks and the values stay in step
      // whichever filters are set. The search text is repeated once for each column in `told`.
      // `upTo` holds back entries with higher ids, so those added while someone turns pages don't
      // shift the rows.
      const wanted: [condition: string, ...values: Value[]][] = [
        ...(module ? [['module = ?', module] as [string, Value]] : []),
        ...(action ? [['act = ?', action] as [string, Value]] : []),
        ...(userId ? [['usr_id = ?', Number(userId)] as [string, Value]] : []),
        ...(upTo ? [['id <= ?', upTo] as [string, Value]] : []),
        ...(text ? [[`(${told.map(column => `INSTR(LOWER(${column}), ?) > 0`).join(' OR ')})`, ...told.map(() => text)] as [string, ...Value[]]] : []),
      ]
      const where = [span, ...wanted.map(([condition]) => condition)].join(' AND ')
      // Must follow the order of the conditions in `where`: first the two days of `span`, then the
      // filters.
      const values = [from, to, ...wanted.flatMap(([, ...own]) => own)]
      const [{ total }] = (await db.query<{ total: number }>(`SELECT COUNT(*) AS total FROM audit WHERE ${where}`, ...values)) as [{ total: number }]
      // A missing size or 0 gives 100, -5 gives 1 and 9999 gives 500. Page 3 of 100 then skips 200
      // rows, and a page below 1 is read as the first.
      const size = Math.min(Math.max(pageSize || 100, 1), 500)
      const rows = await db.query<Request>(
        `SELECT * FROM audit WHERE ${where} ORDER BY id DESC LIMIT ${size} OFFSET ${Math.max(Math.floor(page) - 1, 0) * size}`,
        ...values,
      )
      const lives = await db.query<{ kind: string; row_id: number; life: number }>(
        `SELECT kind, row_id, MAX(life) AS life FROM version WHERE row_id IN ${among(rows.map(({ row_id }) => row_id))} GROUP BY kind, row_id`,
      )
      // The edit log shows the latest life of an id. An entry about an earlier record with the
      // same id therefore gets no `rk`, which would lead to another record's versions.
      const isLast = ({ kind, row_id, life }: Request) => lives.some(last => last.kind === kind && last.row_id === row_id && last.life === life)
      // Takes the period but not the chosen filters, so the lists of modules and users stay
      // complete while one of them is chosen. If a user's name has changed within the period, the
      // Map still leaves one entry for his id.
      const named = await db.query<{ module: string; usr_id: number; usr: string }>(`SELECT DISTINCT module, usr_id, usr FROM audit WHERE ${span}`, from, to)
      return done({
        rows: rows.map(row => ({
          id: row.id,
          date: row.day,
          time: row.time,
          user: row.usr,
          src: row.src,
          mod: row.module,
          act: row.act,
          msg: row.msg,
          info: JSON.parse(row.info),
          chg: JSON.parse(row.chg),
          ...(row.kind && hasEditLog(row.kind) && isLast(row) && { rk: `${row.kind}:${row.row_id}`, v: row.v }),
          ...(row.lvl && { lvl: row.lvl }),
        })),
        total,
        fromDate: from,
        toDate: to,
        truncated: Boolean(fromDate) && fromDate < earliest,
        modules: [...new Set(named.map(row => row.module))].sort(),
        users: [...new Map(named.map(row => [row.usr_id, { id: row.usr_id, name: row.usr }])).values()],
      })
    },
    async getAuditEditLog_desk({ rk }, { db, user }) {
      if (!(await mayRead(db, user))) return notAllowed
      // `rk` is made by the trail as kind and id: 'product:12' gives 'product' and '12'. Without a
      // colon the id is undefined and the test below refuses it.
      const [name = '', id] = rk.split(':')
      const kind = hasEditLog(name) ? kinds[name] : undefined
      if (!kind || !(Number(id) > 0)) return refuse('This record has no edit log')
      const all = await db.query<Request>('SELECT * FROM version WHERE kind = ? AND row_id = ? ORDER BY id', name, Number(id))
      // An id can have served several records, so just the versions of its latest life are shown.
      // Without versions the callback doesn't run, so `at(-1)!` is never read from an empty list.
      const versions = all.filter(({ life }) => life === all.at(-1)!.life)
      const held = (await readRecords(db, kind, [Number(id)])).get(Number(id))
      // Needed for the title when the record can't be read any more: its first particular stands
      // in, and failing that the id.
      const holds = versions.at(-1) && (JSON.parse(versions.at(-1)!.holds) as Particulars)
      return done({
        title: `${kind.name} ${held?.title || holds?.[0]?.[1] || id}`,
        versions: versions.map(({ v, at, act, usr, holds }) => {
          // The stored time names no zone. 'T' and 'Z' make it read as UTC, which `indiaClock`
          // then turns into local time. An 'Original' version has no time, so its date, time and
          // source stay empty.
          const clock = at ? indiaClock(new Date(`${at.replace(' ', 'T')}Z`)) : ''
          return { v, d: clock.slice(0, 10), t: clock.slice(11, 16), act, user: usr ?? '', src: at ? 'Desktop' : '', f: JSON.parse(holds) }
        }),
      })
    },
  },
}
