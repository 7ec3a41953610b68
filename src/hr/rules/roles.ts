// The roles in HR, and the rights of each. The server checks them; pages offer only what it allows.
import type { HrRight } from '../../toolkit/rules/screens.ts'

export const roles = { admin: 'Admin', hr: 'HR', manager: 'Manager', employee: 'Employee', viewer: 'Viewer' } as const
export type HrRole = keyof typeof roles
export const isRole = (role: unknown): role is HrRole => typeof role === 'string' && Object.hasOwn(roles, role)

const held: Record<HrRole, readonly HrRight[]> = {
  admin: ['admin', 'hr', 'mgr', 'view'],
  hr: ['hr', 'mgr', 'view'],
  manager: ['mgr', 'view'],
  employee: [],
  viewer: ['view'],
}
/** Returns all rights of a role. */
export const rightsOf = (role: HrRole) => held[role]
/** True when the role has the right. When `right` is undefined, true for every role. */
export const holds = (role: HrRole, right: HrRight | undefined) => right === undefined || held[role].includes(right)

/** The roles of the standard user types until somebody changes them. */
const firstRoles: Record<number, HrRole> = { 1: 'admin', 2: 'admin', 4: 'admin', 3: 'hr' }
/**
 * Returns the role in HR of a user type, such as "manager"; undefined when the type has none. `stored`: the role that somebody has set for the type. Type 1 is
 * always an admin.
 */
export const roleOfType = (type: number, stored: string | undefined): HrRole | undefined => {
  if (type === 1) return 'admin' // so that the company can't lock itself out
  return isRole(stored) ? stored : firstRoles[type]
}
/**
 * Returns the role in HR of a login; undefined when the login may not open HR. `type` is its user type, `stored` the role set for that type, and `isLinked`
 * says whether the login belongs to an employee. A linked login always has a role; a manager without the link has none.
 */
export const roleOf = (type: number, stored: string | undefined, isLinked: boolean): HrRole | undefined => {
  const role = roleOfType(type, stored)
  return isLinked ? (role ?? 'employee') : role === 'manager' ? undefined : role
}
