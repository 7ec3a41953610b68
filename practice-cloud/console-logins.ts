// How people log in at the consoles of the support team, auditors and owners: with a password, and then with a one-time password. Auditors and owners register
// themselves, or the support team does it for them.
import { randomUUID } from 'node:crypto'
import { hashed, isPassword } from '../src/core/host/password.ts'
import { done, type Request, refuse } from '../src/server/answers.ts'
import type { ConsoleKind } from '../src/toolkit/rules/consoles.ts'
import type { ApiReply } from '../src/toolkit/rules/operations.ts'
import { type Account, type ConsoleAccounts, sessionSeconds } from './console-accounts.ts'
import { practiceOtp } from './logins.ts'
import type { Desk } from './registration.ts'

/** What a one-time password is for. It is valid for one purpose at one console. */
interface Challenge {
  kind: ConsoleKind
  purpose: 'login' | 'register' | 'reset' | 'created'
  email_id: string
  /** The account to be made. */
  details?: Request
}

/** Answers a request that needs no login. */
export type OpenAnswer = (request: Request) => ApiReply | Promise<ApiReply>
/** Answers a request of somebody who is logged in at a console. */
export type SignedAnswer = (request: Request, who: Account) => ApiReply | Promise<ApiReply>

const again = () => refuse('Please start again')
const lockedOut = () => refuse('Too many wrong tries. Please try again in 15 minutes.', 423)

/** True when the typed one-time password is right. */
const isRight = ({ otp }: Request) => otp === practiceOtp

/** Returns functions that send one-time passwords, and say what each is for. */
function oneTimePasswords(mail: Desk['send']) {
  const waiting = new Map<string, Challenge>()
  return {
    /** Sends a one-time password, and returns its token. The user's answer must have both. */
    send(challenge: Challenge) {
      const token = randomUUID()
      waiting.set(token, challenge)
      mail({ to: challenge.email_id, subject: 'Your one-time password', text: practiceOtp })
      return token
    },
    /** Returns what a request's token was made for; undefined for a token of another purpose or console. */
    find({ challenge: token }: Request, kind: ConsoleKind, purpose: Challenge['purpose']) {
      const challenge = waiting.get(String(token))
      return challenge?.purpose === purpose && challenge.kind === kind ? challenge : undefined
    },
    /** Makes a token invalid. */
    drop: (token: string) => void waiting.delete(token),
  }
}

/** Returns the answers for logging in and out at the consoles, for registering, and for choosing a new password. */
export function loginAnswers(accounts: ConsoleAccounts, desk: Desk) {
  const passwords = oneTimePasswords(desk.send)

  const signIn = (kind: ConsoleKind): Record<string, OpenAnswer> => ({
    login({ email_id, password }) {
      const account = accounts.find(kind, email_id)
      if (account?.status !== 1) return refuse('Invalid email or password', 403)
      if (accounts.isLocked(account)) {
        accounts.note(account, 'login_locked')
        return lockedOut()
      }
      if (!isPassword(String(password), account.password)) {
        accounts.noteWrong(account, 'login_failed')
        return refuse('Invalid email or password', 403)
      }
      accounts.note(account, 'login_otp_sent')
      Object.assign(account, { login_otp: practiceOtp, login_otp_at: new Date().toISOString() })
      return done(undefined, { challenge: passwords.send({ kind, purpose: 'login', email_id: account.email_id }) })
    },
    verifyLoginOtp(request) {
      const asked = passwords.find(request, kind, 'login')
      const account = asked && accounts.find(kind, asked.email_id)
      if (!account) return again()
      if (accounts.isLocked(account)) return lockedOut()
      if (!isRight(request)) {
        accounts.noteWrong(account, 'login_otp_wrong')
        return refuse('Invalid OTP', 403)
      }
      passwords.drop(request.challenge)
      const token = accounts.logIn(account)
      return done(undefined, { [`${kind}_token`]: token, name: account.name, email_id: account.email_id, expires_in_sec: sessionSeconds })
    },
  })

  /** Makes the account that a one-time password was sent for. */
  function register(request: Request, kind: ConsoleKind, purpose: 'register' | 'created') {
    const asked = passwords.find(request, kind, purpose)
    if (!asked) return again()
    if (!isRight(request)) return refuse('Invalid OTP')
    passwords.drop(request.challenge)
    accounts.add(kind, asked.details as Account)
    desk.told(request.challenge, { secure_code: '' })
    accounts.note(asked, 'registered')
    return done()
  }

  const ownAccount = (kind: ConsoleKind): Record<string, OpenAnswer> => ({
    registerSendOtp({ name, mobile, email_id, password }) {
      if (accounts.find(kind, email_id)) return refuse('This email is already registered. Please login.')
      const token = passwords.send({ kind, purpose: 'register', email_id, details: { name, mobile, email_id, password: hashed(String(password)) } })
      desk.told(token, { kind, f_name: name, email_id, mobile })
      accounts.note({ kind, email_id }, 'register_otp_sent')
      return done(undefined, { challenge: token })
    },
    registerVerify: request => register(request, kind, 'register'),
    forgotSendOtp({ email_id }) {
      const account = accounts.find(kind, email_id)
      if (account) accounts.note(account, 'reset_otp_sent')
      // The reply is the same without an account: whether somebody has one is nobody else's business.
      const token = account ? passwords.send({ kind, purpose: 'reset', email_id: account.email_id }) : randomUUID()
      return done(undefined, { challenge: token, message: 'If this email is registered, an OTP is on its way' })
    },
    resetPassword(request) {
      const asked = passwords.find(request, kind, 'reset')
      const account = asked && accounts.find(kind, asked.email_id)
      if (!account) return refuse('Invalid OTP')
      if (accounts.isLocked(account)) return lockedOut()
      if (!isRight(request)) {
        accounts.noteWrong(account, 'login_otp_wrong')
        return refuse('Invalid OTP')
      }
      passwords.drop(request.challenge)
      accounts.setPassword(account, String(request.new_password))
      return done()
    },
  })

  /** What everybody may ask about his own login. */
  const own: Record<string, SignedAnswer> = {
    me: (_request, { name, email_id }) => done({ name, email_id }),
    myActivity: (_request, who) => done(accounts.activityOf(who).slice(0, 30)),
    logout(request, who) {
      accounts.logOut(who, request[`${who.kind}_token`])
      return done()
    },
  }

  /** The answers by which the support team makes a login for an auditor or owner. */
  const forOthers: Record<string, SignedAnswer> = {
    createLoginSendOtp({ kind, name, mobile, email_id, password }, who) {
      if (kind !== 'auditor' && kind !== 'owner') return refuse('Select the kind of login')
      if (accounts.find(kind, email_id)) return refuse('This email is already registered')
      const token = passwords.send({ kind, purpose: 'created', email_id, details: { name, mobile, email_id, password: hashed(String(password)) } })
      desk.told(token, { kind, f_name: name, email_id, mobile, source: 'team', created_by: who.name })
      return done(undefined, { challenge: token, email_id, otp: practiceOtp })
    },
    createLoginResendOtp(request) {
      const asked = passwords.find(request, request.kind, 'created')
      if (!asked) return again()
      passwords.drop(request.challenge)
      const token = passwords.send(asked)
      accounts.renew(request.challenge, token)
      desk.told(token, asked.details!)
      return done(undefined, { challenge: token, otp: practiceOtp })
    },
    createLoginVerify: request => (request.kind === 'support' ? again() : register(request, request.kind, 'created')),
  }

  return {
    /** The answers at one console that need no login. Only auditors and owners can register. */
    open: (kind: ConsoleKind) => ({ ...signIn(kind), ...(kind !== 'support' && ownAccount(kind)) }),
    own,
    forOthers,
  }
}
