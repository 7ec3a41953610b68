// The consoles of the support team, auditors and owners. Their accounts, sessions and activity belong to no company, so they are stored apart from all books.
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type { Database } from '../src/books/database.ts'
import { jsonFile } from '../src/core/host/json-file.ts'
import { hashed, isPassword } from '../src/core/host/password.ts'
import { netResult, type ResultParts } from '../src/frame/rules/net-result.ts'
import { superAdmin, userTypeName } from '../src/organisation/rules/lists.ts'
import { type Answer, type At, done, isText, type Letter, type Request, refuse } from '../src/server/answers.ts'
import { frame } from '../src/server/frame.ts'
import { organisation as ownOrganisation } from '../src/server/organisation.ts'
import { statements } from '../src/server/statements.ts'
import { isAuditorLocked, permissions, savePermissions } from '../src/server/users.ts'
import { type ConsoleKind, consoleKinds } from '../src/toolkit/rules/consoles.ts'
import type { ApiReply } from '../src/toolkit/rules/operations.ts'
import { openGreetings, type PublishedGreetings } from './greetings.ts'
import { type KeptLessons, openLessons } from './lessons.ts'
import { practiceOtp, practicePassword, users } from './logins.ts'
import { type Desk, registration } from './registration.ts'
import type { Shops } from './shop/shops.ts'
import { voiceUsage } from './voice-usage.ts'

interface Account {
  kind: ConsoleKind
  name: string
  email_id: string
  mobile: string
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
export interface Sent {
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
/** A customer whose books aren't in this cloud. */
export interface Elsewhere {
  secure_code: string
  org_name: string
  org_city: string
  org_phone: string
  available: boolean
  error?: string
  locked?: boolean
}

const HOURS_8 = 28_800
const MINUTES_15 = 15 * 60_000
const MOST_WRONG = 5

/** The user type with which each console opens a company. Support works as its Super Admin, the others as the user with their own address. */
const userTypeOf: Record<ConsoleKind, number> = { support: superAdmin, auditor: 10, owner: 4 }

const account = (kind: ConsoleKind, { name, email_id, mobile }: Pick<Account, 'name' | 'email_id' | 'mobile'>, password: string): Account => ({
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
    account('support', supportLogin, practiceHash),
    ...(['auditor', 'owner'] as const).map(kind => {
      const { f_name, l_name, email_id, mobile } = practiser(kind)
      return account(kind, { name: `${f_name} ${l_name}`, email_id, mobile }, practiceHash)
    }),
  ],
  sessions: [],
  events: [],
  sent: [],
})

export interface Around {
  folder?: string
  companies(): [code: string, db: Database][]
  /** Registers companies and sends letters. */
  desk: Omit<Desk, 'told'>
  /** The cloud's address. */
  base(): string
  shops: Pick<Shops, 'list' | 'allow' | 'log' | 'takeOver' | 'reset'>
  greetings?: PublishedGreetings
  lessons?: KeptLessons
}

type Waiting = { kind: ConsoleKind; purpose: string; email_id: string; details?: Request }
type Handler = (request: Request) => ApiReply | Promise<ApiReply>

/** Opens the consoles of the support team, auditors and owners. Without a `folder` their accounts are in memory. */
export function openConsoles({ folder, companies, desk: outside, base, shops, greetings = openGreetings(), lessons = openLessons() }: Around) {
  const file = folder ? jsonFile<Kept>(join(folder, 'consoles.json')) : undefined
  const kept = file?.read() ?? first()
  const waiting = new Map<string, Waiting>()
  const elsewhere: Elsewhere[] = [
    { secure_code: 'OLDMIL', org_name: 'Old Mill Stores', org_city: 'Hassan', org_phone: '9845077001', available: false, error: 'Database offline' },
  ]
  const now = () => new Date().toISOString()

  const desk: Desk = {
    ...outside,
    told(token, { secure_code, ...business }) {
      let row = kept.sent.find(row => row.token === token)
      if (!row) {
        const { f_name = '', l_name = '', email_id, mobile, kind = 'organisation', source = '', created_by = '' } = business
        row = { token, kind, f_name, l_name, email_id, mobile, otp: '', updated_at: '', send_count: 0, source, created_by, status: 0, secure_code: '' }
        kept.sent.push(row)
      }
      if (secure_code !== undefined) Object.assign(row, { secure_code, status: 1 })
      else Object.assign(row, { otp: practiceOtp, updated_at: now(), send_count: row.send_count + 1 })
      file?.write(kept)
    },
  }
  const mail = (email_id: string) => {
    const letter: Letter = { to: email_id, subject: 'Your one-time password', text: practiceOtp }
    desk.send(letter)
  }

  const note = (kind: ConsoleKind, email_id: string, action: string, secure_code = '', detail = '') =>
    void kept.events.unshift({ kind, email_id, created_at: now(), action, secure_code, detail, ip: '127.0.0.1' })
  const find = (kind: ConsoleKind, email_id: unknown) =>
    kept.accounts.find(account => account.kind === kind && account.email_id === String(email_id).toLowerCase())

  /** Sends a one-time password, and returns the token that must come with it. Both are valid for one purpose at one console. */
  function challenge(of: Waiting) {
    const token = randomUUID()
    waiting.set(token, of)
    mail(of.email_id)
    return token
  }
  function judged(kind: ConsoleKind, purpose: string, { challenge, otp }: Request) {
    const of = waiting.get(String(challenge))
    return of?.kind === kind && of.purpose === purpose ? { ...of, isRight: otp === practiceOtp } : undefined
  }
  const again = () => refuse('Please start again')

  /** Notes a wrong try. The fifth one locks the account for a while. */
  function wrong(account: Account, action: string) {
    note(account.kind, account.email_id, action)
    if (++account.wrong < MOST_WRONG) return
    Object.assign(account, { wrong: 0, lockedUntil: Date.now() + MINUTES_15 })
    note(account.kind, account.email_id, 'account_locked')
  }
  const isLocked = (account: Account) => account.lockedUntil > Date.now()
  const lockedOut = () => refuse('Too many wrong tries. Please try again in 15 minutes.', 423)

  function signIn(kind: ConsoleKind): Record<string, Handler> {
    return {
      login({ email_id, password }) {
        const account = find(kind, email_id)
        if (account?.status !== 1) return refuse('Invalid email or password', 403)
        if (isLocked(account)) {
          note(kind, account.email_id, 'login_locked')
          return lockedOut()
        }
        if (!isPassword(String(password), account.password)) {
          wrong(account, 'login_failed')
          return refuse('Invalid email or password', 403)
        }
        note(kind, account.email_id, 'login_otp_sent')
        Object.assign(account, { login_otp: practiceOtp, login_otp_at: now() })
        return done(undefined, { challenge: challenge({ kind, purpose: 'login', email_id: account.email_id }) })
      },
      verifyLoginOtp(request) {
        const asked = judged(kind, 'login', request)
        const account = asked && find(kind, asked.email_id)
        if (!account) return again()
        if (isLocked(account)) return lockedOut()
        if (!asked.isRight) {
          wrong(account, 'login_otp_wrong')
          return refuse('Invalid OTP', 403)
        }
        waiting.delete(request.challenge)
        Object.assign(account, { wrong: 0, last_login_at: now() })
        const token = randomUUID()
        kept.sessions = [
          ...kept.sessions.filter(({ until }) => until > Date.now()),
          { token, kind, email_id: account.email_id, until: Date.now() + HOURS_8 * 1000 },
        ]
        note(kind, account.email_id, 'login_success')
        return done(undefined, { [`${kind}_token`]: token, name: account.name, email_id: account.email_id, expires_in_sec: HOURS_8 })
      },
    }
  }

  function ownAccount(kind: ConsoleKind): Record<string, Handler> {
    return {
      registerSendOtp({ name, mobile, email_id, password }) {
        if (find(kind, email_id)) return refuse('This email is already registered. Please login.')
        const token = challenge({ kind, purpose: 'register', email_id, details: { name, mobile, email_id, password: hashed(String(password)) } })
        desk.told(token, { kind, f_name: name, email_id, mobile })
        note(kind, email_id, 'register_otp_sent')
        return done(undefined, { challenge: token })
      },
      registerVerify: request => register(kind, 'register', request),
      forgotSendOtp({ email_id }) {
        const account = find(kind, email_id)
        if (account) note(kind, account.email_id, 'reset_otp_sent')
        // The reply is the same without an account: whether somebody has one is nobody else's business.
        const token = account ? challenge({ kind, purpose: 'reset', email_id: account.email_id }) : randomUUID()
        return done(undefined, { challenge: token, message: 'If this email is registered, an OTP is on its way' })
      },
      resetPassword(request) {
        const asked = judged(kind, 'reset', request)
        const account = asked && find(kind, asked.email_id)
        if (!account) return refuse('Invalid OTP')
        if (isLocked(account)) return lockedOut()
        if (!asked.isRight) {
          wrong(account, 'login_otp_wrong')
          return refuse('Invalid OTP')
        }
        waiting.delete(request.challenge)
        account.password = hashed(String(request.new_password))
        kept.sessions = kept.sessions.filter(session => session.kind !== kind || session.email_id !== account.email_id)
        note(kind, account.email_id, 'password_reset')
        return done()
      },
    }
  }
  function register(kind: ConsoleKind, purpose: string, request: Request) {
    const asked = judged(kind, purpose, request)
    if (!asked) return again()
    if (!asked.isRight) return refuse('Invalid OTP')
    waiting.delete(request.challenge)
    const { password, ...who } = asked.details as Account
    kept.accounts.push(account(kind, who, password))
    desk.told(request.challenge, { secure_code: '' })
    note(kind, asked.email_id, 'registered')
    return done()
  }

  const organisation = async (db: Database) =>
    (
      await db.query<{ org_name: string; org_city: string; org_phone: string }>(
        'SELECT org_name, org_city, org_phone FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1',
      )
    )[0] ?? {
      org_name: '',
      org_city: '',
      org_phone: '',
    }
  const userIn = async (db: Database, kind: ConsoleKind, email_id: string) =>
    (
      await db.query<{ id: number; user_type: number; desk_auth_key: string | null }>(
        `SELECT id, user_type, desk_auth_key FROM user_mas WHERE user_type = ? AND del_flag = 0 AND (? = 'support' OR LOWER(email_id) = ?) ORDER BY id LIMIT 1`,
        userTypeOf[kind],
        kind,
        email_id,
      )
    )[0]
  const at = (db: Database, user_type: number): At => ({ db, user: { id: 0, user_type }, code: '', base: base(), send: desk.send, newOtp: () => practiceOtp })

  async function list(kind: ConsoleKind, email_id: string) {
    const found: object[] = []
    for (const [secure_code, db] of companies()) {
      if (!(await userIn(db, kind, email_id))) continue
      const ownSetup =
        (await db.query('SELECT id FROM setup_mas')).length > 0 && !kept.sent.some(row => row.secure_code === secure_code && row.source === 'team')
      const more = { support: { available: true, self_registered: ownSetup, error: '' }, auditor: { locked: await isAuditorLocked(db) }, owner: {} }[kind]
      found.push({ secure_code, ...(await organisation(db)), ...more })
    }
    return [...found, ...elsewhere.filter(({ available }) => kind === 'support' || available)]
  }

  async function open(kind: ConsoleKind, email_id: string, { secure_code }: Request) {
    const code = String(secure_code)
    const db = companies().find(([known]) => known === code)?.[1]
    const user = db && (await userIn(db, kind, email_id))
    if (!user) {
      note(kind, email_id, 'client_denied', code)
      return refuse('You have no access to this company', 403)
    }
    if (kind === 'auditor' && (await isAuditorLocked(db))) {
      note(kind, email_id, 'client_locked', code)
      return refuse('Login has been locked by your customer', 403, { locked: true })
    }
    // The same key as that of a login in the company, so that it goes on.
    const desk_auth_key = user.desk_auth_key || randomUUID()
    if (!user.desk_auth_key) await db.update('user_mas', { id: user.id }, { desk_auth_key })
    note(kind, email_id, 'client_access', code)
    return done({ secure_code: code, org_name: (await organisation(db)).org_name, user_id: user.id, user_type: user.user_type, desk_auth_key })
  }

  /** The figures of a company's Home, for its owner. */
  async function summary(db: Database) {
    const own = at(db, userTypeOf.owner)
    const figures = (await frame.answers.getDashboardStats_desk!({}, own)).data as Record<string, number>
    const [year] = await db.query<{ id: number; from_dt: string; to_dt: string }>('SELECT id, from_dt, to_dt FROM fy_mas WHERE active = 1 AND del_flag = 0')
    const part = async (answer: Answer | undefined) => (await answer!({ fy_id: year!.id }, own)).data
    const result =
      year &&
      netResult({
        stockData: await part(statements.answers.getStockPLData_desk),
        rows: await part(statements.answers.getTradingPL_desk),
        otherIncome: await part(statements.answers.getOtherIncomePL_desk),
        blockPL: await part(statements.answers.getBlockProfitLoss_desk),
      } as ResultParts)
    return done({
      cash: figures.cashRows,
      bank: figures.bankRows,
      amount_pending: figures.debtamt,
      pay_pending: figures.outstandingamt! + figures.credamt!,
      outstanding: figures.outstandingamt,
      creditors: figures.credamt,
      profit: result && result.profit - result.loss,
      fy_from: year?.from_dt,
      fy_to: year?.to_dt,
      has_fy: Boolean(year),
    })
  }

  type Signed = (request: Request, who: Account) => ApiReply | Promise<ApiReply>
  /** Makes an answer that works in a company, and refuses one that the account may not open. */
  const within =
    (kind: ConsoleKind, work: (db: Database, request: Request) => Promise<ApiReply>): Signed =>
    async ({ secure_code, ...request }, { email_id }) => {
      const db = companies().find(([code]) => code === secure_code)?.[1]
      return db && (await userIn(db, kind, email_id)) ? work(db, request) : refuse('You have no access to this company', 403)
    }
  const rights = (kind: 'support' | 'owner'): Record<string, Signed> => ({
    accessPermGet: within(kind, async (db, { target_type }) => done(await permissions(db, target_type, userTypeOf[kind]))),
    accessPermSave: within(kind, (db, request) => savePermissions(db, request, userTypeOf[kind])),
  })

  const signed: Record<ConsoleKind, Record<string, Signed>> = {
    support: {
      listTenants: async (_request, { email_id }) => done(await list('support', email_id)),
      openTenant: (request, { email_id }) => open('support', email_id, request),
      ...rights('support'),
      async createOrgSendOtp(business, { name }) {
        const { support_token: _, ...own } = business
        const reply = await registration.selfRegSendOtp_desk!({ ...own, source: 'team', created_by: name }, desk)
        return reply.success ? { ...reply, otp: practiceOtp } : reply
      },
      async createOrgResendOtp(request) {
        const reply = await registration.selfRegResendOtp_desk!(request, desk)
        return reply.success ? { ...reply, otp: practiceOtp } : reply
      },
      createOrgVerify: request => registration.selfRegVerify_desk!(request, desk),
      createLoginSendOtp({ kind, name, mobile, email_id, password }, who) {
        if (kind !== 'auditor' && kind !== 'owner') return refuse('Select the kind of login')
        if (find(kind, email_id)) return refuse('This email is already registered')
        const token = challenge({ kind, purpose: 'created', email_id, details: { name, mobile, email_id, password: hashed(String(password)) } })
        desk.told(token, { kind, f_name: name, email_id, mobile, source: 'team', created_by: who.name })
        return done(undefined, { challenge: token, email_id, otp: practiceOtp })
      },
      createLoginResendOtp({ kind, challenge: former }) {
        const asked = waiting.get(String(former))
        if (asked?.kind !== kind || asked?.purpose !== 'created') return again()
        waiting.delete(former)
        const token = challenge(asked)
        const row = kept.sent.find(row => row.token === former)
        if (row) row.token = token
        desk.told(token, asked.details!)
        return done(undefined, { challenge: token, otp: practiceOtp })
      },
      createLoginVerify: request => (request.kind === 'support' ? again() : register(request.kind, 'created', request)),
      async otpManagement() {
        const people: object[] = []
        for (const [secure_code, db] of companies()) {
          const { org_name } = await organisation(db)
          const rows = await db.query<Request>(
            'SELECT id AS user_id, f_name, l_name, username, email_id, mobile, user_type, desk_otp, desk_auth_key FROM user_mas WHERE del_flag = 0 ORDER BY id',
          )
          for (const { f_name, l_name, user_type, desk_otp, desk_auth_key, ...user } of rows)
            people.push({
              org_name,
              secure_code,
              ...user,
              name: `${f_name} ${l_name}`.trim(),
              designation: userTypeName(user_type),
              desk_otp: desk_otp ?? '',
              app_otp: '',
              logged_in: Boolean(desk_auth_key),
            })
        }
        return done({
          users: people,
          accounts: kept.accounts.filter(({ kind }) => kind !== 'support').map(({ password: _, wrong: __, lockedUntil: ___, ...shown }) => shown),
          registrations: kept.sent.map(({ token: _, ...shown }) => shown).reverse(),
          failed: elsewhere.filter(({ available }) => !available).map(({ secure_code }) => secure_code),
        })
      },
      shopList: () => done(shops.list()),
      shopAllow: ({ target_code, allowed }, { name }) => shops.allow(String(target_code), Number(allowed) === 1, name),
      shopLog: ({ target_code }) => shops.log(String(target_code)),
      shopTakeover: ({ target_code }, { name }) => shops.takeOver(String(target_code), name),
      shopReset: ({ target_code }, { name }) => shops.reset(String(target_code), name),
      async voiceUsage(request) {
        const named = await Promise.all(companies().map(async ([secure_code, db]) => ({ secure_code, org_name: (await organisation(db)).org_name, db })))
        return done(await voiceUsage(named, request))
      },
    },
    auditor: {
      listClients: async (_request, { email_id }) => done(await list('auditor', email_id)),
      openClient: (request, { email_id }) => open('auditor', email_id, request),
    },
    owner: {
      listClients: async (_request, { email_id }) => done(await list('owner', email_id)),
      openClient: (request, { email_id }) => open('owner', email_id, request),
      summary: within('owner', summary),
      ...rights('owner'),
    },
  }

  const everywhere: Record<string, Signed> = {
    me: (_request, { name, email_id }) => done({ name, email_id }),
    myActivity: (_request, { kind, email_id }) => done(kept.events.filter(event => event.kind === kind && event.email_id === email_id).slice(0, 30)),
    logout(request, { kind, email_id }) {
      kept.sessions = kept.sessions.filter(({ token }) => token !== request[`${kind}_token`])
      note(kind, email_id, 'logout')
      return done()
    },
  }

  /** Makes an answer that needs a login at this console. The token of another console isn't valid. */
  const needsSession =
    (kind: ConsoleKind, work: Signed): Handler =>
    request => {
      const token = request[`${kind}_token`]
      const session = isText(token) ? kept.sessions.find(known => known.kind === kind && known.token === token && known.until > Date.now()) : undefined
      const who = session && find(kind, session.email_id)
      return who ? work(request, who) : refuse('Session expired', 401)
    }

  /** The answers by which the team publishes greetings and lessons for every company. */
  const publishing: Record<string, Signed> = {
    ...greetings.team,
    ...lessons.team,
    async event_orgPreview({ secure_code }) {
      const db = companies().find(([code]) => code === secure_code)?.[1]
      return db ? ownOrganisation.answers.getOrganisation_desk!({}, at(db, userTypeOf.support)) : refuse('There is no such company', 404)
    },
  }

  const handlers: Record<string, Handler> = Object.fromEntries([
    ...Object.entries(publishing).map(([endpoint, work]) => [endpoint, needsSession('support', work)] as const),
    ...consoleKinds.flatMap(kind => [
      ...Object.entries({ ...signIn(kind), ...(kind !== 'support' && ownAccount(kind)) }).map(([name, work]) => [`${kind}_${name}`, work]),
      ...Object.entries({ ...everywhere, ...signed[kind] }).map(([name, work]) => [`${kind}_${name}`, needsSession(kind, work)]),
    ]),
  ])

  return {
    desk,
    /** Customers whose books aren't in this cloud. Tests and measurements add some. */
    elsewhere,
    endpoints: Object.keys(handlers),
    answers: (endpoint: string) => Object.hasOwn(handlers, endpoint),
    async answer(endpoint: string, request: Request) {
      const reply = await handlers[endpoint]!(request)
      file?.write(kept)
      return reply
    },
  }
}
