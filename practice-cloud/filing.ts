// The server's way to the GST portal: a login for each GSTIN, and a log of every step, from which a return goes on wherever it is opened.
import { randomInt } from 'node:crypto'
import type { Database } from '../src/books/database.ts'
import type { LogRow, PortalSession, ReturnName } from '../src/filing/operations.ts'
import { storedTime } from '../src/toolkit/rules/calendar.ts'
import type { ApiReply } from '../src/toolkit/rules/operations.ts'
import { type Answer, type At, done, noted, type Request, refuse, type Subsystem } from './answers.ts'
import { columns } from './tables.ts'

const LOGIN_MS = 6 * 3_600_000

interface Login {
  id: number
  gstin: string
  gst_username: string
  /** When it ends; a stored time. */
  valid_till: string
  /** The period that was last opened, by return: a login is noted there. */
  opened: string
}
export const gstinOf = ({ gstin }: Request) => String(gstin ?? '')
export const returnOf = ({ return_type }: Request) => String(return_type || 'GSTR1') as ReturnName
export const periodOf = ({ ret_period }: Request) => String(ret_period ?? '')

/** What the portal refuses, with its code and what the user can do. */
export const portalRefuses = (message: string, code?: string, hint?: string) => refuse(message, 400, { code, hint })

const loginOf = async (db: Database, gstin: string) => (await db.find<Login>('gst_login', { gstin }))[0]
const otpOf = async (db: Database, gstin: string, purpose: string) => (await db.find<{ otp: string }>('gst_otp', { gstin, purpose }))[0]?.otp

async function sessionOf(db: Database, gstin: string): Promise<PortalSession> {
  const login = await loginOf(db, gstin)
  const left = login?.valid_till ? Date.parse(`${login.valid_till.replace(' ', 'T')}Z`) - Date.now() : 0
  const minutes_left = Math.max(0, Math.floor(left / 60_000))
  const active = minutes_left > 0
  return { active, minutes_left, gst_username: login?.gst_username ?? '', otp_pending: !active && Boolean(await otpOf(db, gstin, 'login')) }
}

async function change(db: Database, gstin: string, changes: Partial<Login>) {
  if (!(await loginOf(db, gstin))) await db.insert('gst_login', { gstin, opened: '{}' })
  await db.update('gst_login', { gstin }, changes)
}

/** What the portal sends to the taxpayer. A new one ends the last. */
export async function sendOtp({ db, send }: At, gstin: string, purpose: string, subject: string) {
  const otp = String(randomInt(100_000, 1_000_000))
  await db.remove('gst_otp', { gstin, purpose })
  await db.insert('gst_otp', { gstin, purpose, otp })
  send({ to: gstin, subject, text: otp })
}
/** Whether it is the one that was sent; it holds once. */
export async function takesOtp(db: Database, gstin: string, purpose: string, otp: unknown) {
  const sent = await otpOf(db, gstin, purpose)
  if (!sent || sent !== otp) return false
  await db.remove('gst_otp', { gstin, purpose })
  return true
}
export const wrongOtp = () => portalRefuses('The OTP is not valid', 'AUTH4033', 'Type the last OTP that you received, or ask for a new one.')

/** Nobody reads these in the log. */
const secrets = ['otp', 'evc_otp', 'pan']
const told = ({ gstin, return_type, ret_period, ...fields }: Request, { status, success, message, ...answered }: ApiReply) => {
  const own = Object.entries({ ...fields, ...answered, ...(typeof status === 'object' && { status }) })
  const kept = own.filter(([name, value]) => !secrets.includes(name) && value !== undefined)
  return kept.length > 0 ? JSON.stringify(Object.fromEntries(kept)) : ''
}

/**
 * A step, as the log calls it. It stands there whatever becomes of it, with what was sent and answered. Unless it is `open`, it needs the portal's login.
 * Of the answer `reference_id` or `ack` is the row's reference, and the `status` record its status.
 */
export const portalStep =
  (step: string | ((asked: Request) => string), work: Answer, { open = false } = {}): Answer =>
  async (asked, at) => {
    const [gstin, return_type] = [gstinOf(asked), returnOf(asked)]
    const isIn = open || (await sessionOf(at.db, gstin)).active
    const reply = isIn ? await work(asked, at) : portalRefuses('Not connected to the GST portal.', 'AUTH4037', 'Connect with an OTP first.')
    const opened = JSON.parse((await loginOf(at.db, gstin))?.opened ?? '{}')
    const status = reply.status as unknown as { code?: string } | number
    const row = {
      ...{ gstin, return_type, ret_period: periodOf(asked) || (opened[return_type] ?? ''), user_id: at.user.id, created_at: storedTime(new Date()) },
      ...{ step: typeof step === 'string' ? step : step(asked), ok: reply.success ? 1 : 0, message: reply.message ?? '', detail: told(asked, reply) },
      ref_id: String(reply.reference_id ?? reply.ack ?? asked.ref_id ?? ''),
      status: typeof status === 'object' ? status.code : reply.ack === undefined ? '' : 'FILED',
    }
    const note = (db: Database) => db.insert('gst_log', row)
    if (!reply.success) return noted(reply, note)
    await note(at.db)
    return reply
  }

type Kept = LogRow & { detail: string }
const rowsOf = (db: Database, where: string, ...values: (string | number)[]) =>
  db.query<Kept>(
    `SELECT l.id, l.gstin, l.return_type, l.ret_period, l.step, l.ok, l.ref_id, l.status, l.message, l.created_at, l.detail, u.username,
      TRIM(u.f_name || ' ' || u.l_name) AS user_name
     FROM gst_log l LEFT JOIN user_mas u ON u.id = l.user_id WHERE ${where} ORDER BY l.id DESC`,
    ...values,
  )
/** What was done for a return, newest first. */
export const logOf = (db: Database, asked: Request) =>
  rowsOf(db, 'l.gstin = ? AND l.return_type = ? AND l.ret_period = ?', gstinOf(asked), returnOf(asked), periodOf(asked))
const short = (rows: Kept[]) => rows.map(({ detail, ...row }) => row)
export const filedOf = (log: LogRow[]) => {
  const row = log.find(({ step, ok }) => step === 'FILE' && ok === 1)
  return row ? { ref_id: row.ref_id, created_at: row.created_at } : null
}

export const filing: Subsystem = {
  tables: {
    gst_login: columns({ text: 'gstin gst_username valid_till opened' }),
    gst_otp: columns({ text: 'gstin purpose otp' }),
    gst_log: columns({ whole: 'ok user_id', text: 'gstin return_type ret_period step ref_id status message created_at detail' }),
  },
  indexes: { gst_log: ['gstin'] },
  async seed() {},

  answers: {
    async gstSession_desk(asked, { db }) {
      const gstin = gstinOf(asked)
      const opened = JSON.parse((await loginOf(db, gstin))?.opened ?? '{}')
      if (periodOf(asked)) await change(db, gstin, { opened: JSON.stringify({ ...opened, [returnOf(asked)]: periodOf(asked) }) })
      const log = periodOf(asked) ? await logOf(db, asked) : []
      return done(undefined, { session: await sessionOf(db, gstin), history: short(log), filed: filedOf(log) })
    },
    async gstHistory_desk(asked, { db }) {
      if (!asked.id) return done(undefined, { history: short(await logOf(db, asked)) })
      const [row] = await rowsOf(db, 'l.id = ? AND l.gstin = ?', Number(asked.id), gstinOf(asked))
      return row ? done(undefined, { row }) : refuse('This entry no longer exists')
    },

    gstOtp_desk: portalStep(
      'OTP_REQUEST',
      async (asked, at) => {
        const gst_username = String(asked.gst_username ?? '').trim()
        if (!gst_username) return portalRefuses('The username is missing', 'AUTH4034')
        await change(at.db, gstinOf(asked), { gst_username })
        await sendOtp(at, gstinOf(asked), 'login', 'OTP of the GST portal')
        return { ...done(), message: 'The OTP was sent to the registered mobile and e-mail.' }
      },
      { open: true },
    ),
    gstVerify_desk: portalStep(
      'AUTH',
      async (asked, { db }) => {
        const gstin = gstinOf(asked)
        if (!(await takesOtp(db, gstin, 'login', asked.otp))) return wrongOtp()
        await change(db, gstin, { valid_till: storedTime(new Date(Date.now() + LOGIN_MS)) })
        return { ...done(undefined, { session: await sessionOf(db, gstin) }), message: 'Connected for 6 hours' }
      },
      { open: true },
    ),
    gstRefresh_desk: portalStep('REFRESH', async (asked, { db }) => {
      await change(db, gstinOf(asked), { valid_till: storedTime(new Date(Date.now() + LOGIN_MS)) })
      return done(undefined, { session: await sessionOf(db, gstinOf(asked)) })
    }),
    gstLogout_desk: portalStep(
      'LOGOUT',
      async (asked, { db }) => {
        await change(db, gstinOf(asked), { valid_till: '' })
        return done(undefined, { session: await sessionOf(db, gstinOf(asked)) })
      },
      { open: true },
    ),
  },
}
