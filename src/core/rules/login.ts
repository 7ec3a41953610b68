// What the login page checks and says before and after it asks the cloud.
import { type ApiReply, explained } from '../../toolkit/rules/operations.ts'
import type { Registration } from '../operations.ts'

export const isSecureCode = (code: string) => /^[A-Z0-9]{6}$/.test(code)

/** True when the server has refused what the user typed; false when it is down or can't be reached. */
export const isRefusal = ({ status }: ApiReply) => status !== undefined && status < 500

/**
 * Returns what the user reads after a request has failed. When the server has refused, that is the text `refused`. Otherwise it is the reason why the server
 * couldn't answer.
 */
export function whyNot(reply: ApiReply, refused: string) {
  if (isRefusal(reply)) return refused
  return explained(reply.message || refused)
}

export interface NewPassword {
  password: string
  again: string
}
/** What is typed about somebody who gets a login. */
export interface Person extends NewPassword {
  mobile: string
  email_id: string
}
export type RegistrationForm = Registration & NewPassword

/** The checks of a form, in the order in which the user is told. `message` shows where `holds` returns false. `box`: a part of the box's id. */
export type Checks<Form> = [box: string, message: string, holds: (form: Form) => boolean][]
/** What is wrong in a form. `box` is that of `Checks`; without it, the first empty box is meant. */
export interface Fault {
  message: string
  box?: string
}

const hasBoth = (password: string) => /[a-z]/i.test(password) && /\d/.test(password)
/** A company's users need 6 characters, auditors and owners 8 with letters and digits; the support team is told that in one sentence. */
export const passwordRules = {
  company: [['Password', 'Password must be at least 6 characters', ({ password }) => password.length >= 6]],
  console: [
    ['Password', 'Password must be at least 8 characters', ({ password }) => password.length >= 8],
    ['Password', 'Password must contain letters and numbers', ({ password }) => hasBoth(password)],
  ],
  created: [['Password', 'Password must be at least 8 characters with letters and numbers', ({ password }) => password.length >= 8 && hasBoth(password)]],
} satisfies Record<string, Checks<NewPassword>>
type PasswordRule = keyof typeof passwordRules

export const emailChecks: Checks<{ email_id: string }> = [
  ['Email', 'Enter a valid email address', ({ email_id }) => /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(email_id)],
]
/** Returns the checks of a new password, for `faultIn`: those of the `rule`, no space at its beginning or end, and the same text in both boxes. */
export const passwordChecks = (rule: PasswordRule): Checks<NewPassword> => [
  ...passwordRules[rule],
  ['Password', 'Password must not start or end with a space', ({ password }) => password === password.trim()],
  ['Confirm', 'Passwords do not match', ({ password, again }) => password === again],
]
/** Returns the checks of somebody who gets a login, for `faultIn`: mobile number, email and new password. `rule`: what the password must have. */
export const personChecks = (rule: PasswordRule): Checks<Person> => [
  ['Mobile', 'Enter a valid 10-digit mobile number', ({ mobile }) => /^[6-9]\d{9}$/.test(mobile)],
  ...emailChecks,
  ...passwordChecks(rule),
]

/** Returns the message of the first check that the form fails, and its box; undefined when it passes them all. */
export function faultIn<Form>(form: Form, checks: Checks<Form>): Fault | undefined {
  const failed = checks.find(([, , holds]) => !holds(form))
  return failed && { box: failed[0], message: failed[1] }
}

/** Returns the message about the first mistake in the registration form, and its box; undefined when there is none. */
export const registrationFault = (form: RegistrationForm) =>
  faultIn(form, [
    ['First', 'Enter your first name', ({ f_name }) => f_name !== ''],
    ['Last', 'Enter your last name', ({ l_name }) => l_name !== ''],
    ...personChecks('company'),
  ])

export const isOtp = (text: string) => /^\d{6}$/.test(text)
export const noOtp: Fault = { message: 'Enter the 6-digit OTP' }

const levels = ['', 'Weak', 'Fair', 'Good', 'Strong']

/** Returns how strong a password is: `score` from 0 (nothing typed) to 4, and `says` in words. It only advises, and refuses no password. */
export function passwordStrength(password: string) {
  if (password.length < 6) return { score: Math.min(password.length, 1), says: password && 'Too short — at least 6 characters' }
  const better = [password.length >= 10, /[a-z]/.test(password) && /[A-Z]/.test(password), /\d/.test(password) && /[^\p{L}\d]/u.test(password)]
  const score = 1 + better.filter(Boolean).length
  return { score, says: levels[score]! }
}
