// Finds out to whom each login belongs, and who has left. Menu, server and HR go by it.
import type { Database, Value } from '../books/database.ts'
import { isWorking } from '../hr/rules/boot.ts'
import { roleOf } from '../hr/rules/roles.ts'
import { managers } from '../organisation/rules/lists.ts'
import type { User } from './answers.ts'

/** The user type of everybody who has left, in place of his own. Only HR is open to it, and there what is his own. */
export const LEFT = -1

/** Returns an employee's status as a number: 1, he works here, when HR has stored none. */
export const statOf = (emp_stat: unknown) => Number(emp_stat || '1')

/** A user, and the employee to whom the login belongs (0: none, or one who was deleted). */
export interface Login extends User {
  emp_id: number
}

/**
 * Returns users, each with his `role` in HR. Users who have left the company get the user type `LEFT`, except managers. `which` and `values`: a condition in
 * SQL on the user `u`, such as "u.id = ?" and 5.
 */
export async function loginsOf(db: Database, which = '1 = 1', ...values: Value[]): Promise<Login[]> {
  const found = await db.query<Login & { emp_stat: string; hr_role?: string }>(
    `SELECT u.id, u.user_type, TRIM(CONCAT(u.f_name, ' ', u.l_name)) AS name, COALESCE(e.id, 0) AS emp_id, p.emp_stat,
       (SELECT MAX(r.role) FROM harlo_role r WHERE r.user_type = u.user_type AND r.del_flag = 0) AS hr_role FROM user_mas u
     LEFT JOIN emp_profile p ON p.user_id = u.id AND p.del_flag = 0 LEFT JOIN emp_mas e ON e.id = p.emp_id AND e.del_flag = 0
     WHERE u.del_flag = 0 AND ${which} ORDER BY u.id`,
    ...values,
  )
  return found.map(({ emp_stat, hr_role, ...user }) => {
    const isEmployee = user.emp_id !== 0
    // Also when his record was deleted since: that opens nothing again. Managers keep their rights, or HR could lock the owner out.
    const hasLeft = !isWorking({ emp_stat: statOf(emp_stat) }) && !managers.includes(user.user_type)
    if (hasLeft) return { ...user, user_type: LEFT, role: isEmployee ? 'employee' : undefined }
    return { ...user, role: roleOf(user.user_type, hr_role, isEmployee) }
  })
}

/** Returns these users, with `has_left` for those who no longer work here. They come last. */
export async function leaversLast<Row extends { id: number }>(db: Database, users: readonly Row[]): Promise<(Row & { has_left?: true })[]> {
  const gone = new Set((await loginsOf(db)).flatMap(({ id, user_type }) => (user_type === LEFT ? id : [])))
  return [...users.filter(({ id }) => !gone.has(id)), ...users.filter(({ id }) => gone.has(id)).map(user => ({ ...user, has_left: true as const }))]
}

/** SQL: the full name of the user `u`, or the user name when there is none. Other programs store NULL for a missing last name. */
export const fullName = "COALESCE(NULLIF(TRIM(COALESCE(u.f_name, '') || ' ' || COALESCE(u.l_name, '')), ''), u.username)"

/** Returns the full name of the user with this id; empty when there is no such user. */
export async function fullNameOf(db: Database, id: unknown) {
  const [user] = await db.query<{ name: string }>(`SELECT ${fullName} AS name FROM user_mas u WHERE u.id = ?`, Number(id) || 0)
  return user?.name ?? ''
}
