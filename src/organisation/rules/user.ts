// What a user must have before they are saved.
import type { UserToSave } from '../operations.ts'

const isPassword = (password: string) => /^\S{4,}$/.test(password)
const noPassword = 'Password must be at least 4 characters, no spaces'
/** Why it can't be a new one. */
export const passwordFault = (password: string) => (isPassword(password) ? undefined : noPassword)

type Check = [field: keyof UserToSave, good: (text: string) => boolean, message: string]

const checks: Check[] = [
  ['f_name', name => name !== '', 'Enter the first name'],
  ['mobile', number => /^\d{10}$/.test(number), 'Enter a valid 10-digit phone number'],
  ['email_id', address => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address), 'Enter a valid email ID'],
  ['username', id => /^[A-Za-z0-9_.@-]{3,50}$/.test(id), 'User ID must be 3–50 characters (letters, numbers, _ . @ -), no spaces'],
  ['password', isPassword, noPassword],
  ['new_user_type', type => type !== '', 'Select a user type'],
]

/** The first thing that is wrong. Who has a password keeps it when none is entered. */
export function userFault(user: UserToSave, hasPassword: boolean) {
  const fault = checks.find(([field, good]) => !good(user[field]) && !(field === 'password' && hasPassword && user.password === ''))
  return fault && { field: fault[0], title: fault[2], text: '' }
}
