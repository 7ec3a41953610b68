import { expect, test } from 'vitest'
import { passwordStrength, registrationFault, whyNot } from '../rules/login.ts'

test('registration details are checked in order, each with its own words', () => {
  const good = { f_name: 'Meena', l_name: 'Pillai', mobile: '9845012345', email_id: 'meena@textiles.in', password: 'monsoon', again: 'monsoon' }
  expect(registrationFault(good)).toBeUndefined()
  for (const [change, message] of [
    [{ f_name: '', mobile: '' }, 'Enter your first name'],
    [{ l_name: '' }, 'Enter your last name'],
    [{ mobile: '5845012345' }, 'Enter a valid 10-digit mobile number'],
    [{ email_id: 'meena@textiles.i' }, 'Enter a valid email address'],
    [{ email_id: 'meena@home@textiles.in' }, 'Enter a valid email address'],
    [{ password: 'rains' }, 'Password must be at least 6 characters'],
    [{ password: ' monsoon' }, 'Password must not start or end with a space'],
    [{ again: 'Monsoon' }, 'Passwords do not match'],
  ] as const) {
    expect(registrationFault({ ...good, ...change })?.message).toBe(message)
  }
})

test.each([
  ['', 0, ''],
  ['A1!b', 1, 'Too short — at least 6 characters'],
  ['monsoo', 1, 'Weak'],
  ['monsoonrai', 2, 'Fair'],
  ['Monsoonrai', 3, 'Good'],
  ['Monsoon2026!', 4, 'Strong'],
])('password "%s" scores %i', (password, score, says) => {
  expect(passwordStrength(password)).toEqual({ score, says })
})

test('only a refusal has the step’s own words', () => {
  expect(whyNot({ status: 401, success: false, message: 'No such OTP' }, 'Invalid OTP')).toBe('Invalid OTP')
  expect(whyNot({ status: 500, success: false, message: 'Something went wrong' }, 'Invalid OTP')).toBe('Something went wrong')
  expect(whyNot({ success: false, message: 'Network error' }, 'Invalid OTP')).toMatch(/^Network error: /)
})
