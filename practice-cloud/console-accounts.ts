// The accounts of the support team, auditors and owners at their consoles, with their sessions, what they did there, and the one-time passwords that were sent.
// They belong to no company, so they are stored apart from all books.
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { jsonFile } from '../src/core/host/json-file.ts'
import { hashed } from '../src/core/host/password.ts'
import { superAdmin } from '../src/organisation/rules/lists.ts'
import type { Request } from '../src/server/answers.ts'
import type { ConsoleKind } from '../src/toolkit/rules/consoles.ts'
import { practiceOtp, practicePassword, users } from './logins.ts'

export interface Account {
  kind: ConsoleKind
  name: string
  email_id: string
  mobile: string
  /** Hashed. */
  password: string
  status: number
  /** Wrong passwords and one-time passwords since the last login. */
  wrong: number
  lockedUntil: number
  last_login_at?: string
  login_otp?: string
  login_otp_at?: string
}
interface Event {
  kind: ConsoleKind
  email_id: string
  created_at: string
  action: string
  secure_code: string
  detail: string
  ip: string
}
/** A one-time password for a registration, and what has become of it. */
interface Sent {
  token: string
  kind: string
  f_name: string
  l_name: string
  email_id: string
  mobile: string
  otp: string
  updated_at: string
  send_count: number
  source: string
  created_by: string
  status: number
  secure_code: string
}
interface Kept {
  accounts: Account[]
  sessions: { token: string; kind: ConsoleKind; email_id: string; until: number }[]
  events: Event[]
  sent: Sent[]
}

/** How many seconds a login is valid: 8 hours. */
export const sessionSeconds = 28_800
const MINUTES_15 = 15 * 60_000
const MOST_WRONG = 5

/** The user type with which each console opens a company. Support works as its Super Admin, the others as the user with their own address. */
export const userTypeOf: Record<ConsoleKind, number> = { support: superAdmin, auditor: 10, owner: 4 }

const newAccount = (kind: ConsoleKind, { name, email_id, mobile }: Pick<Account, 'name' | 'email_id' | 'mobile'>, password: string): Account => ({
  kind,
  name,
  email_id,
  mobile,
  password,
  status: 1,
  wrong: 0,
  lockedUntil: 0,
})
const practiceHash = hashed(practicePassword)
const supportLogin = { name: 'Gita Menon', email_id: 'support@nivra.test', mobile: '9845100009' }
const practiser = (kind: 'auditor' | 'owner') => users.find(({ user_type }) => user_type === userTypeOf[kind])!
/** The addresses for logging in at each console. All practice companies have the same users, so this auditor and this owner see all of them. */
export const consoleLogins: Record<ConsoleKind, string> = {
  support: supportLogin.email_id,
  auditor: practiser('auditor').email_id,
  owner: practiser('owner').email_id,
}
const first = (): Kept => ({
  accounts: [
    newAccount('support', supportLogin, practiceHash),
    ...(['auditor', 'owner'] as const).map(kind => {
      const { f_name, l_name, email_id, mobile } = practiser(kind)
      return newAccount(kind, { name: `${f_name} ${l_name}`, email_id, mobile }, practiceHash)
    }),
  ],
  sessions: [],
  events: [],
  sent: [],
})

const now = () => new Date().toISOString()

export type ConsoleAccounts = ReturnType<typeof consoleAccounts>

/** Opens the accounts in the file `consoles.json` of a folder. Without a `folder` they are in memory. Call `write` after changes. */
export function consoleAccounts(folder?: string) {
  const file = folder ? jsonFile<Kept>(join(folder, 'consoles.json')) : undefined
  const kept = file?.read() ?? first()
  const write = () => file?.write(kept)

  /** Notes what somebody did at a console. `secure_code`: the company concerned. */
  const note = ({ kind, email_id }: Pick<Account, 'kind' | 'email_id'>, action: string, secure_code = '') =>
    void kept.events.unshift({ kind, email_id, created_at: now(), action, secure_code, detail: '', ip: '127.0.0.1' })
  const find = (kind: ConsoleKind, email_id: unknown) =>
    kept.accounts.find(account => account.kind === kind && account.email_id === String(email_id).toLowerCase())

  return {
    write,
    note,
    find,
    /** All accounts, and the one-time passwords for registrations, the oldest first. */
    all: kept.accounts as readonly Account[],
    sent: kept.sent as readonly Sent[],
    activityOf: ({ kind, email_id }: Account) => kept.events.filter(event => event.kind === kind && event.email_id === email_id),

    /** Adds an account. Its password is hashed already. */
    add: (kind: ConsoleKind, { password, ...who }: Pick<Account, 'name' | 'email_id' | 'mobile' | 'password'>) =>
      void kept.accounts.push(newAccount(kind, who, password)),

    isLocked: ({ lockedUntil }: Account) => lockedUntil > Date.now(),
    /** Notes a wrong password or one-time password. The fifth one locks the account for a while. */
    noteWrong(account: Account, action: string) {
      note(account, action)
      if (++account.wrong < MOST_WRONG) return
      Object.assign(account, { wrong: 0, lockedUntil: Date.now() + MINUTES_15 })
      note(account, 'account_locked')
    },

    /** Begins a session, and returns its token. */
    logIn(account: Account) {
      const { kind, email_id } = account
      Object.assign(account, { wrong: 0, last_login_at: now() })
      const token = randomUUID()
      kept.sessions = [...kept.sessions.filter(({ until }) => until > Date.now()), { token, kind, email_id, until: Date.now() + sessionSeconds * 1000 }]
      note(account, 'login_success')
      return token
    },
    /** The account that is logged in with this token. The token of another console isn't valid. */
    loggedIn(kind: ConsoleKind, token: unknown) {
      const session = kept.sessions.find(known => known.kind === kind && known.token === token && known.until > Date.now())
      return session && find(kind, session.email_id)
    },
    logOut(account: Account, token: string) {
      kept.sessions = kept.sessions.filter(session => session.token !== token)
      note(account, 'logout')
    },
    /** Changes a password, and ends all sessions of the account. */
    setPassword(account: Account, password: string) {
      account.password = hashed(password)
      kept.sessions = kept.sessions.filter(({ kind, email_id }) => kind !== account.kind || email_id !== account.email_id)
      note(account, 'password_reset')
    },

    /** Notes that a one-time password was sent for a registration. With a `secure_code` the registration is complete. */
    told(token: string, { secure_code, ...business }: Request) {
      let row = kept.sent.find(row => row.token === token)
      if (!row) {
        const { f_name = '', l_name = '', email_id, mobile, kind = 'organisation', source = '', created_by = '' } = business
        row = { token, kind, f_name, l_name, email_id, mobile, otp: '', updated_at: '', send_count: 0, source, created_by, status: 0, secure_code: '' }
        kept.sent.push(row)
      }
      if (secure_code !== undefined) Object.assign(row, { secure_code, status: 1 })
      else Object.assign(row, { otp: practiceOtp, updated_at: now(), send_count: row.send_count + 1 })
      write()
    },
    /** Replaces the token of a registration, when another one-time password is sent. */
    renew(former: string, token: string) {
      const row = kept.sent.find(row => row.token === former)
      if (row) row.token = token
    },
  }
}
