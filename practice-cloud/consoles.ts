// The consoles of the support team, auditors and owners: which companies they open, and what they may do there.
import { randomUUID } from 'node:crypto'
import type { Database } from '../src/books/database.ts'
import { netResult, type ResultParts } from '../src/frame/rules/net-result.ts'
import { userTypeName } from '../src/organisation/rules/lists.ts'
import { type Answer, type At, done, type Request, refuse } from '../src/server/answers.ts'
import { frame } from '../src/server/frame.ts'
import { organisation as ownOrganisation } from '../src/server/organisation.ts'
import { statements } from '../src/server/statements.ts'
import { isAuditorLocked, permissions, savePermissions } from '../src/server/users.ts'
import { type ConsoleKind, consoleKinds } from '../src/toolkit/rules/consoles.ts'
import type { ApiReply } from '../src/toolkit/rules/operations.ts'
import { type Account, consoleAccounts, userTypeOf } from './console-accounts.ts'
import { loginAnswers, type OpenAnswer, type SignedAnswer } from './console-logins.ts'
import { openGreetings, type PublishedGreetings } from './greetings.ts'
import { type KeptLessons, openLessons } from './lessons.ts'
import { practiceOtp } from './logins.ts'
import { type Desk, registration } from './registration.ts'
import type { Shops } from './shop/shops.ts'
import { voiceUsage } from './voice-usage.ts'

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

/** Returns the name, city and phone number of a company. */
async function organisationIn(db: Database) {
  const [found] = await db.query<{ org_name: string; org_city: string; org_phone: string }>(
    'SELECT org_name, org_city, org_phone FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1',
  )
  return found ?? { org_name: '', org_city: '', org_phone: '' }
}

/** Returns the user as whom somebody at a console works in a company; undefined when he may not open it. */
async function userIn(db: Database, { kind, email_id }: Account) {
  const [found] = await db.query<{ id: number; user_type: number; desk_auth_key: string | null }>(
    `SELECT id, user_type, desk_auth_key FROM user_mas WHERE user_type = ? AND del_flag = 0 AND (? = 'support' OR LOWER(email_id) = ?) ORDER BY id LIMIT 1`,
    userTypeOf[kind],
    kind,
    email_id,
  )
  return found
}

/** Returns the users of a company with their one-time passwords, for the support team. */
async function usersIn(db: Database, secure_code: string) {
  const { org_name } = await organisationIn(db)
  const rows = await db.query<Request>(
    'SELECT id AS user_id, f_name, l_name, username, email_id, mobile, user_type, desk_otp, desk_auth_key FROM user_mas WHERE del_flag = 0 ORDER BY id',
  )
  return rows.map(({ f_name, l_name, user_type, desk_otp, desk_auth_key, ...user }) => ({
    org_name,
    secure_code,
    ...user,
    name: `${f_name} ${l_name}`.trim(),
    designation: userTypeName(user_type),
    desk_otp: desk_otp ?? '',
    app_otp: '',
    logged_in: Boolean(desk_auth_key),
  }))
}

/** Returns the figures of a company's Home, for its owner. */
async function summary(own: At) {
  const figures = (await frame.answers.getDashboardStats_desk!({}, own)).data as Record<string, number>
  const [year] = await own.db.query<{ id: number; from_dt: string; to_dt: string }>('SELECT id, from_dt, to_dt FROM fy_mas WHERE active = 1 AND del_flag = 0')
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

/** Opens the consoles of the support team, auditors and owners. Without a `folder` their accounts are in memory. */
export function openConsoles({ folder, companies, desk: outside, base, shops, greetings = openGreetings(), lessons = openLessons() }: Around) {
  const accounts = consoleAccounts(folder)
  const desk: Desk = { ...outside, told: accounts.told }
  const logins = loginAnswers(accounts, desk)
  const elsewhere: Elsewhere[] = [
    { secure_code: 'OLDMIL', org_name: 'Old Mill Stores', org_city: 'Hassan', org_phone: '9845077001', available: false, error: 'Database offline' },
  ]
  const booksOf = (secure_code: unknown) => companies().find(([code]) => code === secure_code)?.[1]
  const at = (db: Database, user_type: number): At => ({ db, user: { id: 0, user_type }, code: '', base: base(), send: desk.send, newOtp: () => practiceOtp })

  /** Lists the companies that the account may open. */
  const list: SignedAnswer = async (_request, who) => {
    const { kind } = who
    const found: object[] = []
    for (const [secure_code, db] of companies()) {
      if (!(await userIn(db, who))) continue
      const ownSetup =
        (await db.query('SELECT id FROM setup_mas')).length > 0 && !accounts.sent.some(row => row.secure_code === secure_code && row.source === 'team')
      const more = { support: { available: true, self_registered: ownSetup, error: '' }, auditor: { locked: await isAuditorLocked(db) }, owner: {} }[kind]
      found.push({ secure_code, ...(await organisationIn(db)), ...more })
    }
    return done([...found, ...elsewhere.filter(({ available }) => kind === 'support' || available)])
  }

  /** Logs the account in to a company. */
  const open: SignedAnswer = async ({ secure_code }, who) => {
    const code = String(secure_code)
    const db = booksOf(code)
    const user = db && (await userIn(db, who))
    if (!user) {
      accounts.note(who, 'client_denied', code)
      return refuse('You have no access to this company', 403)
    }
    if (who.kind === 'auditor' && (await isAuditorLocked(db))) {
      accounts.note(who, 'client_locked', code)
      return refuse('Login has been locked by your customer', 403, { locked: true })
    }
    // The same key as that of a login in the company, so that it goes on.
    const desk_auth_key = user.desk_auth_key || randomUUID()
    if (!user.desk_auth_key) await db.update('user_mas', { id: user.id }, { desk_auth_key })
    accounts.note(who, 'client_access', code)
    return done({ secure_code: code, org_name: (await organisationIn(db)).org_name, user_id: user.id, user_type: user.user_type, desk_auth_key })
  }

  /** Makes an answer that works in the company that a request names, and refuses those that the account may not open. */
  const within =
    (work: (db: Database, request: Request, userType: number) => Promise<ApiReply>): SignedAnswer =>
    async ({ secure_code, ...request }, who) => {
      const db = booksOf(secure_code)
      return db && (await userIn(db, who)) ? work(db, request, userTypeOf[who.kind]) : refuse('You have no access to this company', 403)
    }
  const rights: Record<string, SignedAnswer> = {
    accessPermGet: within(async (db, { target_type }, userType) => done(await permissions(db, target_type, userType))),
    accessPermSave: within(savePermissions),
  }

  /** The answers by which the support team registers a company for somebody. */
  const registering: Record<string, SignedAnswer> = {
    async createOrgSendOtp({ support_token: _, ...business }, { name }) {
      const reply = await registration.selfRegSendOtp_desk!({ ...business, source: 'team', created_by: name }, desk)
      return reply.success ? { ...reply, otp: practiceOtp } : reply
    },
    async createOrgResendOtp(request) {
      const reply = await registration.selfRegResendOtp_desk!(request, desk)
      return reply.success ? { ...reply, otp: practiceOtp } : reply
    },
    createOrgVerify: request => registration.selfRegVerify_desk!(request, desk),
  }

  /** The answers about all companies, for the support team. */
  const overview: Record<string, SignedAnswer> = {
    async otpManagement() {
      const users: object[] = []
      for (const [secure_code, db] of companies()) users.push(...(await usersIn(db, secure_code)))
      return done({
        users,
        accounts: accounts.all.filter(({ kind }) => kind !== 'support').map(({ password: _, wrong: __, lockedUntil: ___, ...shown }) => shown),
        registrations: accounts.sent.map(({ token: _, ...shown }) => shown).reverse(),
        failed: elsewhere.filter(({ available }) => !available).map(({ secure_code }) => secure_code),
      })
    },
    async voiceUsage(request) {
      const named = await Promise.all(companies().map(async ([secure_code, db]) => ({ secure_code, org_name: (await organisationIn(db)).org_name, db })))
      return done(await voiceUsage(named, request))
    },
  }

  const shopServers: Record<string, SignedAnswer> = {
    shopList: () => done(shops.list()),
    shopAllow: ({ target_code, allowed }, { name }) => shops.allow(String(target_code), Number(allowed) === 1, name),
    shopLog: ({ target_code }) => shops.log(String(target_code)),
    shopTakeover: ({ target_code }, { name }) => shops.takeOver(String(target_code), name),
    shopReset: ({ target_code }, { name }) => shops.reset(String(target_code), name),
  }

  /** The answers by which the team publishes greetings and lessons for every company. */
  const publishing: Record<string, SignedAnswer> = {
    ...greetings.team,
    ...lessons.team,
    async event_orgPreview({ secure_code }) {
      const db = booksOf(secure_code)
      return db ? ownOrganisation.answers.getOrganisation_desk!({}, at(db, userTypeOf.support)) : refuse('There is no such company', 404)
    },
  }

  /** What each console answers to those who are logged in there. */
  const signed: Record<ConsoleKind, Record<string, SignedAnswer>> = {
    support: { listTenants: list, openTenant: open, ...rights, ...registering, ...logins.forOthers, ...overview, ...shopServers },
    auditor: { listClients: list, openClient: open },
    owner: { listClients: list, openClient: open, summary: within(db => summary(at(db, userTypeOf.owner))), ...rights },
  }
  /** Makes an answer that needs a login at this console. */
  const needsLogin =
    (kind: ConsoleKind, work: SignedAnswer): OpenAnswer =>
    request => {
      const who = accounts.loggedIn(kind, request[`${kind}_token`])
      return who ? work(request, who) : refuse('Session expired', 401)
    }
  const handlers: Record<string, OpenAnswer> = Object.fromEntries([
    ...Object.entries(publishing).map(([endpoint, work]) => [endpoint, needsLogin('support', work)] as const),
    ...consoleKinds.flatMap(kind => [
      ...Object.entries(logins.open(kind)).map(([name, work]) => [`${kind}_${name}`, work]),
      ...Object.entries({ ...logins.own, ...signed[kind] }).map(([name, work]) => [`${kind}_${name}`, needsLogin(kind, work)]),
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
      accounts.write()
      return reply
    },
  }
}
