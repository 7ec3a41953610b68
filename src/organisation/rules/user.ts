// Checks users before they are saved.
import type { UserToSave } from '../operations.ts'

const isPassword = (password: string) => /^\S{4,}$/.test(password)
const noPassword = 'Password must be at least 4 characters, no spaces'
/** Returns why a text can't be a new password; undefined when it can. */
export const passwordFault = (password: string) => (isPassword(password) ? undefined : noPassword)

const checks: [field: keyof UserToSave, isGood: (user: UserToSave) => boolean, message: string][] = [
  ['f_name', ({ f_name }) => f_name !== '', 'Enter the first name'],
  ['mobile', ({ mobile }) => /^\d{10}$/.test(mobile), 'Enter a valid 10-digit phone number'],
  ['email_id', ({ email_id }) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email_id), 'Enter a valid email ID'],
  ['username', ({ username }) => /^[A-Za-z0-9_.@-]{3,50}$/.test(username), 'User ID must be 3–50 characters (letters, numbers, _ . @ -), no spaces'],
  ['password', ({ password }) => isPassword(password), noPassword],
  ['new_user_type', ({ new_user_type }) => new_user_type > 0, 'Select a user type'],
]

/**
 * Returns the first missing or wrong `field` of a user, with the message in `title`. Undefined when the user can be saved. `hasPassword`: true for a user who
 * has a password, which an empty box keeps.
 */
export function userFault(user: UserToSave, hasPassword: boolean) {
  const fault = checks.find(([field, isGood]) => !isGood(user) && !(field === 'password' && hasPassword && user.password === ''))
  return fault && { field: fault[0], title: fault[2], text: '' }
}
