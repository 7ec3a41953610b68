// What all of HR's requests share: who may decide one, and who sees it.
import type { Database } from '../books/database.ts'
import { decidedAlready, isOpen } from '../hr/rules/requests.ts'
import type { Who } from '../hr/rules/rights.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import type { User } from './answers.ts'
import { whoseDays, whoseRequests } from './hr-who.ts'

export const [APPROVED, REJECTED] = [1, 2]

export const employeeName = async (db: Database, emp_id: number) =>
  (await db.query<{ emp_name: string }>('SELECT emp_name FROM emp_mas WHERE id = ?', emp_id))[0]!.emp_name

/** Returns the user's full name. */
export const deciderName = async (db: Database, user: User) => {
  const [self] = await db.query<{ f_name: string; l_name: string }>('SELECT f_name, l_name FROM user_mas WHERE id = ?', user.id)
  return [self?.f_name, self?.l_name].filter(Boolean).join(' ')
}

/**
 * Returns true when the user may now give a request this `status`, false when the request has it already. Throws a `Refusal` when the request is missing or
 * decided, or somebody else must decide it.
 */
export async function mayDecide(db: Database, who: Who, request: { emp_id: number; status: number } | undefined, status: number) {
  if (!request) throw new Refusal('This request no longer exists')
  if (!(await whoseRequests(db, who))(request.emp_id)) throw new Refusal('You are not allowed to decide this')
  if (request.status === status) return false
  if (!isOpen(request)) throw new Refusal(decidedAlready)
  return true
}

/** Returns a function that leaves out the requests that the user may not see. The others get `can_decide`: 1 when the user can decide them now, else 0. */
export async function requestFilter(db: Database, who: Who) {
  const [sees, decides] = await Promise.all([whoseDays(db, who), whoseRequests(db, who)])
  return <R extends { emp_id: number; status: number }>(rows: readonly R[]) =>
    rows.flatMap(row => (sees(row.emp_id) ? { ...row, can_decide: Number(isOpen(row) && decides(row.emp_id)) } : []))
}
/** Returns those of these requests that the user may see. Each gets `can_decide`: 1 when it waits for his decision, else 0. */
export const shownTo = async <R extends { emp_id: number; status: number }>(db: Database, who: Who, rows: readonly R[]) => (await requestFilter(db, who))(rows)
