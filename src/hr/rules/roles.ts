// Who somebody is in HR, and what that allows. The server goes by it, and pages offer nothing that it would refuse.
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
/** Without a right everybody may. */
export const holds = (role: HrRole, right: HrRight | undefined) => right === undefined || held[role].includes(right)

/** What the company's own user types are here until somebody says otherwise. */
const firstRoles: Record<number, HrRole> = { 1: 'admin', 2: 'admin', 4: 'admin', 3: 'hr' }
export const roleOfType = (type: number, stored: string | undefined): HrRole | undefined => {
  if (type === 1) return 'admin' // nobody locks the company out
  return isRole(stored) ? stored : firstRoles[type]
}
/** A login that is linked to an employee is let in as one, whatever its type; it takes one to lead others. */
export const roleOf = (type: number, stored: string | undefined, isLinked: boolean): HrRole | undefined => {
  const role = roleOfType(type, stored)
  return isLinked ? (role ?? 'employee') : role === 'manager' ? undefined : role
}
