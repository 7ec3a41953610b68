// The server's connection to the GST portal: a login for each GSTIN, and a log of every step, so that a return can be continued wherever it is opened.
import { randomInt } from 'node:crypto'
import type { Database } from '../src/books/database.ts'
import type { LogRow, PortalSession, ReturnName } from '../src/filing/operations.ts'
import { periodLabel, shownTime, statusFromCode } from '../src/filing/rules/portal.ts'
import { done, noted, type Request, refuse } from '../src/server/answers.ts'
import { columns } from '../src/server/tables.ts'
import { storedTime } from '../src/toolkit/rules/calendar.ts'
import { pan } from '../src/toolkit/rules/fields.ts'
import type { ApiReply } from '../src/toolkit/rules/operations.ts'
import { errorReport } from './gst-portal.ts'
import { gstr3bReport } from './gstr3b-portal.ts'
import { textPdf } from './papers.ts'
import type { CloudAnswer, CloudAt, CloudSubsystem } from './shared.ts'

const LOGIN_MS = 6 * 3_600_000

interface Login {
  id: number
  gstin: string
  gst_username: string
  /** The stored time at which the login ends. */
  valid_till: string
  /** The period that was opened last, by return. The steps of a login are logged there. */
  opened: string
}
export const gstinOf = ({ gstin }: Request) => String(gstin ?? '')
const returnOf = ({ return_type }: Request) => String(return_type || 'GSTR1') as ReturnName
export const periodOf = ({ ret_period }: Request) => String(ret_period ?? '')

/** A refusal by the portal, with its code and what the user can do. */
export const portalRefuses = (message: string, code?: string, hint?: string) => refuse(message, 400, { code, hint })

const loginOf = async (db: Database, gstin: string) => (await db.find('gst_login', { gstin }))[0]
const otpOf = async (db: Database, gstin: string, purpose: string) => (await db.find('gst_otp', { gstin, purpose }))[0]?.otp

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

/** Sends the taxpayer a one-time password of the portal. It replaces the last one. */
export async function sendOtp({ db, send }: CloudAt, gstin: string, purpose: string, subject: string) {
  const otp = String(randomInt(100_000, 1_000_000))
  await db.remove('gst_otp', { gstin, purpose })
  await db.insert('gst_otp', { gstin, purpose, otp })
  send({ to: gstin, subject, text: otp })
}
/** True when this is the one-time password that was sent. It can be used once. */
async function takesOtp(db: Database, gstin: string, purpose: string, otp: unknown) {
  const sent = await otpOf(db, gstin, purpose)
  if (!sent || sent !== otp) return false
  await db.remove('gst_otp', { gstin, purpose })
  return true
}
export const wrongOtp = () => portalRefuses('The OTP is not valid', 'AUTH4033', 'Type the last OTP that you received, or ask for a new one.')

/** Fields that the log leaves out. */
const secrets = ['otp', 'evc_otp', 'pan', 'pdf_base64']
const told = ({ gstin, return_type, ret_period, ...fields }: Request, { status, success, message, ...answered }: ApiReply) => {
  const own = Object.entries({ ...fields, ...answered, ...(typeof status === 'object' && { status }) })
  const kept = own.filter(([name, value]) => !secrets.includes(name) && value !== undefined)
  return kept.length > 0 ? JSON.stringify(Object.fromEntries(kept)) : ''
}

/**
 * Returns the answer to a step at the portal: `work`, refused without the portal's login unless the step is `open`. Logs as `step` what was sent and replied,
 * even if it fails. The log's reference is the reply's `reference_id` or `ack`, its status that of the reply's `status` record.
 */
export const portalStep =
  (step: string | ((asked: Request) => string), work: CloudAnswer, { open = false } = {}): CloudAnswer =>
  async (asked, at) => {
    const [gstin, return_type] = [gstinOf(asked), returnOf(asked)]
    const isIn = open || (await sessionOf(at.db, gstin)).active
    const reply = isIn ? await work(asked, at) : portalRefuses('Not connected to the GST portal.', 'AUTH4037', 'Connect with an OTP first.')
    const opened = JSON.parse((await loginOf(at.db, gstin))?.opened ?? '{}')
    const status = reply.status as unknown as { code?: string } | number
    const row = {
      gstin,
      return_type,
      ret_period: periodOf(asked) || (opened[return_type] ?? ''),
      user_id: at.user.id,
      created_at: storedTime(new Date()),
      step: typeof step === 'string' ? step : step(asked),
      ok: reply.success ? 1 : 0,
      message: reply.message ?? '',
      detail: told(asked, reply),
      ref_id: String(reply.reference_id ?? reply.ack ?? asked.ref_id ?? ''),
      status: typeof status === 'object' ? status.code : reply.ack === undefined ? '' : 'FILED',
    }
    const note = (db: Database) => db.insert('gst_log', row)
    if (!reply.success) return noted(reply, note)
    await note(at.db)
    return reply
  }

type Kept = LogRow & { detail: string }
export type Log = Kept[]
const rowsOf = (db: Database, where: string, ...values: (string | number)[]) =>
  db.query<Kept>(
    `SELECT l.id, l.gstin, l.return_type, l.ret_period, l.step, l.ok, l.ref_id, l.status, l.message, l.created_at || 'Z' AS created_at, l.detail, u.username,
      TRIM(u.f_name || ' ' || u.l_name) AS user_name
     FROM gst_log l LEFT JOIN user_mas u ON u.id = l.user_id WHERE ${where} ORDER BY l.id DESC`,
    ...values,
  )
/** The logged steps of a return, the newest first. */
export const logOf = (db: Database, asked: Request) =>
  rowsOf(db, 'l.gstin = ? AND l.return_type = ? AND l.ret_period = ?', gstinOf(asked), returnOf(asked), periodOf(asked))
const short = (rows: Kept[]) => rows.map(({ detail, ...row }) => row)
/** The reference and time with which a return was filed. Null: it isn't filed yet. */
export const filedOf = (log: LogRow[]) => {
  const row = log.find(({ step, ok }) => step === 'FILE' && ok === 1)
  return row ? { ref_id: row.ref_id, created_at: row.created_at } : null
}

export const latest = (log: Kept[], step: string) => log.find(row => row.step === step && row.ok === 1)
export const isProcessed = (log: Kept[], { step, ref_id }: Kept) =>
  log.some(row => row.step === `STATUS_${step}` && row.ref_id === ref_id && row.status === 'P')
export const payloadOf = <Payload>({ detail }: Kept) => JSON.parse(detail).payload as Payload

/** A new reference number of the portal: "AB2908260012345". */
export const reference = (kind: string, asked: Request) =>
  `${kind}${gstinOf(asked).slice(0, 2)}${periodOf(asked).slice(0, 2)}${periodOf(asked).slice(4)}${String(randomInt(1e7)).padStart(7, '0')}`

export const alreadyFiled = () => portalRefuses('The return of this period is filed already', 'RET191204')

/** What the portal finds wrong with an upload, by return. Undefined: nothing. */
const reports: Partial<Record<ReturnName, (payload: Request) => object | undefined>> = { GSTR1: errorReport, GSTR3B: gstr3bReport }

const mayFile = [1, 2, 4, 10]
/** Makes the answer that files a return. `lacks` says what must be done first. */
export const fileStep = (lacks: (asked: Request, log: Kept[]) => ApiReply | undefined) =>
  portalStep('FILE', async (asked, { db, user }) => {
    if (!mayFile.includes(user.user_type)) return refuse('Only Super Admin, Admin, Owner or Auditor users can file a return')
    const log = await logOf(db, asked)
    if (filedOf(log)) return alreadyFiled()
    const lack = lacks(asked, log)
    if (lack) return lack
    if (asked.sign_method !== 'DSC' && !(await takesOtp(db, gstinOf(asked), evcOf(asked), asked.evc_otp))) return wrongOtp()
    return done(undefined, { ack: reference('AA', asked) })
  })
export const oldSummary = () => portalRefuses('The return has changed since its summary was loaded', 'RET191175', 'Load the summary again and review it.')
/** The purpose of a signatory's one-time password: it is valid for one return and period. */
const evcOf = (asked: Request) => `${returnOf(asked)} ${periodOf(asked)}`

export const filing: CloudSubsystem = {
  tables: {
    gst_login: columns({ text: 'gstin gst_username valid_till opened' }),
    gst_otp: columns({ text: 'gstin purpose otp' }),
    gst_log: columns({ whole: 'ok user_id', text: 'gstin return_type ret_period step ref_id status message created_at detail' }),
  },
  indexes: { gst_log: ['gstin'] },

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
      const [row] = await rowsOf(db, 'l.id = ? AND l.gstin = ?', asked.id, gstinOf(asked))
      return row ? done(undefined, { row }) : refuse('This entry no longer exists')
    },

    gstOtp_desk: portalStep(
      'OTP_REQUEST',
      async (asked, at) => {
        const gst_username = String(asked.gst_username ?? '').trim()
        if (!gst_username) return portalRefuses('The username is missing', 'AUTH4034')
        await change(at.db, gstinOf(asked), { gst_username })
        await sendOtp(at, gstinOf(asked), 'login', 'OTP of the GST portal')
        return done(undefined, { message: 'The OTP was sent to the registered mobile and e-mail.' })
      },
      { open: true },
    ),
    gstVerify_desk: portalStep(
      'AUTH',
      async (asked, { db }) => {
        const gstin = gstinOf(asked)
        if (!(await takesOtp(db, gstin, 'login', asked.otp))) return wrongOtp()
        await change(db, gstin, { valid_till: storedTime(new Date(Date.now() + LOGIN_MS)) })
        return done(undefined, { session: await sessionOf(db, gstin), message: 'Connected for 6 hours' })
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

    /** Says how far an upload is: in progress when this is first asked, then accepted, or refused with a report. */
    gstStatus_desk: portalStep(
      ({ for_step }) => `STATUS_${for_step}`,
      async (asked, { db, portalSays }) => {
        const log = await logOf(db, asked)
        const sent = log.find(({ step, ok, ref_id }) => step === asked.for_step && ok === 1 && ref_id === asked.ref_id)
        if (!sent) return portalRefuses('There is no such reference', 'RET191120')
        const wasAsked = log.some(({ step, ok, ref_id }) => step === `STATUS_${asked.for_step}` && ok === 1 && ref_id === asked.ref_id)
        const error_report = asked.for_step === 'SAVE' ? reports[returnOf(asked)]?.(payloadOf<Request>(sent)) : undefined
        const code = portalSays?.shift() ?? (wasAsked ? (error_report ? 'PE' : 'P') : 'IP')
        const status = statusFromCode(code)
        return done(undefined, { status, ...(status.done && !status.ok && { error_report }) })
      },
    ),
    gstEvcOtp_desk: portalStep('EVC_OTP', async (asked, at) => {
      if (!pan.complete(asked.pan)) return portalRefuses('The PAN is not that of an authorised signatory', 'RET191160')
      await sendOtp(at, gstinOf(asked), evcOf(asked), 'OTP to sign a GST return')
      return done(undefined, { message: 'The OTP was sent to the authorised signatory.' })
    }),

    gstFiledPdf_desk: portalStep(
      'PDF',
      async (asked, { db }) => {
        const log = await logOf(db, asked)
        const filed = latest(log, 'FILE')
        if (!filed) return portalRefuses('This return was not filed from Nivra', undefined, 'Download it on the GST portal.')
        const { signatory_name, signatory_desig, is_nil } = JSON.parse(filed.detail)
        const [name, saved] = [returnOf(asked).replace('GSTR', 'GSTR-'), latest(log, 'SAVE')]
        const lines = [
          `${name} of ${periodLabel(periodOf(asked))}${is_nil ? ', Nil return' : ''}`,
          `GSTIN ${gstinOf(asked)}`,
          `ARN ${filed.ref_id}, filed on ${shownTime(filed.created_at)}`,
          ...(saved && !is_nil ? [`As uploaded under ${saved.ref_id}`] : []),
          ...[signatory_name, signatory_desig].filter(Boolean),
        ]
        const pdf_base64 = Buffer.from(textPdf(lines), 'latin1').toString('base64')
        return done(undefined, { pdf_base64, file_name: `${returnOf(asked)}_${gstinOf(asked)}_${periodOf(asked)}.pdf` })
      },
      { open: true },
    ),
  },
}
