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
export const rightsOf = (role: HrRole) => held[role]
/** True when the role has the right. Everybody has `undefined`. */
export const holds = (role: HrRole, right: HrRight | undefined) => right === undefined || held[role].includes(right)

/** The roles of the standard user types until somebody changes them. */
const firstRoles: Record<number, HrRole> = { 1: 'admin', 2: 'admin', 4: 'admin', 3: 'hr' }
/** Returns the role of a user type; undefined when it has none. `stored` is the one that somebody has set. */
export const roleOfType = (type: number, stored: string | undefined): HrRole | undefined => {
  if (type === 1) return 'admin' // so that the company can't lock itself out
  return isRole(stored) ? stored : firstRoles[type]
}
/** Returns a login's role; undefined when it may not open HR. A login that is linked to an employee is at least an employee's. A manager's must be linked. */
export const roleOf = (type: number, stored: string | undefined, isLinked: boolean): HrRole | undefined => {
  const role = roleOfType(type, stored)
  return isLinked ? (role ?? 'employee') : role === 'manager' ? undefined : role
}
