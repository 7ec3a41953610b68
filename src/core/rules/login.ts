// What the login page checks and says before and after it asks the cloud.
import { type ApiReply, explained } from '../../toolkit/rules/operations.ts'
import type { Registration } from '../operations.ts'

export const isSecureCode = (code: string) => /^[A-Z0-9]{6}$/.test(code)

/** A server that is down or can't be reached has refused nothing: it is not the user's mistake. */
export const isRefusal = ({ status }: ApiReply) => status !== undefined && status < 500

/** Only a refusal has the step's own words. */
export function whyNot(reply: ApiReply, refused: string) {
  if (isRefusal(reply)) return refused
  return explained(reply.message || refused)
}

export type RegistrationForm = Registration & { again: string }

const email = /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/

/** In the order in which the user is told. */
const checks: [message: string, holds: (form: RegistrationForm) => boolean][] = [
  ['Enter your first name', ({ f_name }) => f_name !== ''],
  ['Enter your last name', ({ l_name }) => l_name !== ''],
  ['Enter a valid 10-digit mobile number', ({ mobile }) => /^[6-9]\d{9}$/.test(mobile)],
  ['Enter a valid email address', ({ email_id }) => email.test(email_id)],
  ['Password must be at least 6 characters', ({ password }) => password.length >= 6],
  ['Password must not start or end with a space', ({ password }) => password === password.trim()],
  ['Passwords do not match', ({ password, again }) => password === again],
]

export const registrationFault = (form: RegistrationForm) => checks.find(([, holds]) => !holds(form))?.[0]

const levels = ['', 'Weak', 'Fair', 'Good', 'Strong']

/** From 0, nothing typed, to 4. It only advises. */
export function passwordStrength(password: string) {
  if (password.length < 6) return { score: Math.min(password.length, 1), says: password && 'Too short — at least 6 characters' }
  const better = [password.length >= 10, /[a-z]/.test(password) && /[A-Z]/.test(password), /\d/.test(password) && /[^\p{L}\d]/u.test(password)]
  const score = 1 + better.filter(Boolean).length
  return { score, says: levels[score]! }
}
