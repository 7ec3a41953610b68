// Checks in one place who may send which of HR's requests, and tells each answer who asks.
import type { Database } from '../books/database.ts'
import type { Department } from '../hr/rules/boot.ts'
import { askers, decidesFor, gone, type HrRequest, idsBelow, mayAsk, seesDaysOf, type Who } from '../hr/rules/rights.ts'
import { holds } from '../hr/rules/roles.ts'
import { indiaTime } from '../toolkit/rules/calendar.ts'
import type { ApiReply } from '../toolkit/rules/operations.ts'
import { type Answer, type At, type Request, refuse, type User } from './answers.ts'
import type { Endpoints } from './endpoints.ts'
import { LEFT, loginsOf } from './logins.ts'

/** A user whom HR lets in, with his role and his employee (`me`, 0: none). */
export interface HrUser extends Who {
  user_id: number
}
export interface HrAt extends At {
  who: Who
}
export type HrAnswer<Asked = Request> = (request: Asked, at: HrAt) => ApiReply | Promise<ApiReply>

const inHr = ({ id: user_id, user_type, role, emp_id: me = 0 }: User): HrUser | undefined =>
  role && { user_id, role, me, ...(user_type === LEFT && { has_left: true }) }
/** Returns all users who have a role in HR, each with this role and in `me` his id as an employee (0: none). */
export const hrUsers = async (db: Database) => (await loginsOf(db)).flatMap(user => inHr(user) ?? [])

const notIn =
  'Your user type has no place in HR yet. The owner or an admin gives it one in HR, under HRMS Settings → Roles, or links your login to an employee there.'

/**
 * Returns HR's request handlers for the server, each with "_desk" added to its name. A handler runs only for users who may send the request. It also gets
 * `who`: the user's role in HR, and his id as an employee.
 */
export const hrAnswers = (answers: { [Name in HrRequest]?: HrAnswer<Endpoints[`${Name}_desk`]> }) =>
  Object.fromEntries(
    Object.entries(answers as Record<string, HrAnswer>).map(([name, answer]): [string, Answer] => [
      `${name}_desk`,
      (request, at) => {
        const who = inHr(at.user)
        if (!who) return refuse(notIn, 403)
        if (!mayAsk(who, name as HrRequest, request))
          return refuse(
            askers[name as HrRequest] !== 'self' ? 'You are not allowed to do this' : who.has_left ? gone : 'Your login is not linked to an employee yet',
            403,
          )
        return answer(request, { ...at, who })
      },
    ]),
  )

async function company(db: Database) {
  const [staff, departments] = await Promise.all([
    db.query<{ emp_id: number; reports_to: number; dept_id: number }>(
      'SELECT e.id AS emp_id, COALESCE(p.reports_to, 0) AS reports_to, COALESCE(p.dept_id, 0) AS dept_id FROM emp_mas e LEFT JOIN emp_profile p ON p.emp_id = e.id AND p.del_flag = 0 WHERE e.del_flag = 0',
    ),
    db.query<Department>('SELECT id, parent_id, head_emp_id FROM department_mas WHERE del_flag = 0'),
  ])
  return { staff, departments }
}

/** Returns a function that takes an employee's id, and says whether `who` may see his days and leave. */
export async function whoseDays(db: Database, who: Who) {
  const { staff, departments } = await company(db)
  return seesDaysOf(who, staff, departments)
}

/** Returns a function that takes an employee's id, and says whether `who` decides his requests. */
export async function whoseRequests(db: Database, who: Who) {
  const { staff, departments } = await company(db)
  return decidesFor(who, staff, departments, await hrUsers(db))
}

/** Returns the ids of the users who decide an employee's requests. These are the managers above him, or HR when he has none. */
export async function decidersOf(db: Database, emp_id: number) {
  const [{ staff, departments }, users] = await Promise.all([company(db), hrUsers(db)])
  const all = users.filter(user => decidesFor(user, staff, departments, users)(emp_id))
  const above = all.filter(({ role, me }) => role === 'manager' && idsBelow(me, staff, departments).has(emp_id))
  return (above.length > 0 ? above : all.filter(({ role }) => holds(role, 'hr'))).map(({ user_id }) => user_id)
}

/** Adds the notification `told` for each of these users. `ref_type`: what the notification is about, such as 'claim'. */
export async function notify(db: Database, users: readonly number[], told: { title: string; body?: string; ntype?: string; ref_type?: string }) {
  const created_at = indiaTime(new Date())
  for (const user_id of users) await db.insert('harlo_notif', { body: '', ntype: 'info', ref_type: '', ...told, user_id, created_at })
}

/** Returns the id of an employee's login in a list, for `notify`. The list is empty when he has no login. */
export const loginsToNotify = async (db: Database, emp_id: number) =>
  (await db.query<{ user_id: number }>('SELECT user_id FROM emp_profile WHERE emp_id = ? AND user_id > 0 AND del_flag = 0', emp_id)).map(
    ({ user_id }) => user_id,
  )
