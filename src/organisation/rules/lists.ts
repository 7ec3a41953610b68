// The choices in the lists of the organisation's forms, and which user types may do what.
import { managers, superAdmin } from '../../core/rules/managers.ts'

export const ownershipTypes = [
  { value: '1', text: 'Proprietorship' },
  { value: '2', text: 'Partnership Firm' },
  { value: '3', text: 'Private Limited Company' },
]

export const businessTypes = [
  { value: 2, text: 'Shop, trade or services' },
  { value: 1, text: 'Manufacturing' },
  { value: 4, text: 'Resort or restaurant' },
  { value: 3, text: 'Hotel' },
  { value: 5, text: 'School or college' },
  { value: 0, text: 'School without fee bills' },
]

export const accountTypes = [
  { value: 2, text: 'Savings Bank A/c' },
  { value: 3, text: 'Current Account' },
  { value: 1, text: 'Over Draft' },
]

/** The user types that every company has. */
export const userTypes: Record<number, string> = { 1: 'Super Admin', 2: 'Admin', 3: 'Accounts', 4: 'Owner', 5: 'Sales Person', 10: 'Auditor' }
export { managers, superAdmin }
export const salesPerson = 5
/** The user types that may create and reset the Edit & Delete password, and keep the logins to the tax portals. */
export const guardians = [superAdmin, 4]
/** The user types that decide here what each type sees. Owners do it on their own console. */
export const permitters = [superAdmin, 2]
export const userTypeName = (type: number) => userTypes[type] ?? `User Type ${type}`
