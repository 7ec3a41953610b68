// Passwords are kept as "salt:hash" and never in the clear.
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'

const hash = (password: string, salt: string) => scryptSync(password, salt, 32)

/** Returns a password as it is stored: "salt:hash". */
export function hashed(password: string) {
  const salt = randomBytes(16).toString('hex')
  return `${salt}:${hash(password, salt).toString('hex')}`
}

/** Returns whether a password is right. `kept`: the right password, as `hashed` has returned it. */
export function isPassword(password: string, kept: string) {
  const [salt = '', expected = ''] = kept.split(':')
  const [one, other] = [hash(password, salt), Buffer.from(expected, 'hex')]
  return one.length === other.length && timingSafeEqual(one, other) // another program may have hashed it in a way of its own
}
