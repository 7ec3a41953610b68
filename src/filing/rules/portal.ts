// Reads the GST portal's answers, and puts them into words.
import { dashedDay, indiaClock, instantOf, isDay, monthEnd, monthNames, shownClock } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { explained } from '../../toolkit/rules/operations.ts'
import type { LogRow, PortalReply, PortalSession, StepStatus } from '../operations.ts'

const codes: Record<string, Omit<StepStatus, 'code'>> = {
  P: { label: 'Processed', done: true, ok: true },
  PE: { label: 'Processed with errors', done: true, ok: false },
  ER: { label: 'Error', done: true, ok: false },
  IP: { label: 'In progress', done: false, ok: false },
  REC: { label: 'Received', done: false, ok: false },
}
/** Returns the meaning of a status code of the portal: "PE" → done, with errors. Only "P" is `ok`. An unknown code counts as not done, and is its own label. */
export function statusFromCode(given: string): StepStatus {
  const code = given.toUpperCase()
  return { code, ...(codes[code] ?? { label: code, done: false, ok: false }) }
}

/**
 * Returns the status of a step from a server's reply. Some servers send nothing but the code. A code that Nivra doesn't know means what the server says of it. A
 * reply without a status counts as not done.
 */
export function statusOf(told: StepStatus | undefined): StepStatus {
  const read = statusFromCode(told?.code ?? '')
  const own = told?.label ? told : read
  return { ...told, ...(codes[read.code] ? read : own), code: read.code, label: own.label }
}

/**
 * Returns the colour for the status of a step: "good" when it was taken, "bad" when refused, "warn" while it waits, and "muted" before anybody has asked for
 * the status.
 */
export const lookOf = (status: StepStatus | undefined) => (!status ? 'muted' : status.ok && status.done ? 'good' : status.done ? 'bad' : 'warn')

const two = (number: number) => String(number).padStart(2, '0')

/**
 * Returns a time that the server tells as it is in India: "22-08-2026 03:35 PM". Without a zone it is India's time already. A day without a time becomes
 * "22-08-2026". Any other text comes back as it is.
 */
export function shownTime(stored: string) {
  if (isDay(stored)) return dashedDay(stored)
  const instant = instantOf(stored)
  if (!/^\d{4}-/.test(stored) || Number.isNaN(instant.getTime())) return stored
  const here = /^[\d: T.-]+$/.test(stored) ? stored : indiaClock(instant)
  return `${dashedDay(here)} ${shownClock(here.slice(11, 16))}`
}

/** "2026-08" → "082026" */
export const periodOf = (month: string) => month.slice(5, 7) + month.slice(0, 4)
/** "082026" → "2026-08" */
export const monthOf = (period: string) => `${period.slice(2)}-${period.slice(0, 2)}`
/** "082026" → "August 2026" */
export const periodLabel = (period: string) => (/^\d{6}$/.test(period) ? `${monthNames[Number(period.slice(0, 2)) - 1]} ${period.slice(2)}` : '-')
/**
 * Returns the first day (`from`) and the last day (`to`) of a month, such as "2026-08". `isQuarter`: returns the days of the quarter that ends with this month.
 */
export function daysOf(month: string, isQuarter = false) {
  const [year, number] = month.split('-').map(Number) as [number, number]
  return { from: `${year}-${two(isQuarter ? number - 2 : number)}-01`, to: monthEnd(`${month}-01`) }
}
/** "month" or "quarter", by the days of a return. */
export const spanOf = ({ from, to }: { from: string; to: string }) => (from.slice(0, 7) === to.slice(0, 7) ? 'month' : 'quarter')
export const endsQuarter = (month: string) => Number(month.slice(5, 7)) % 3 === 0

const hours = (minutes = 0) => [Math.floor(Math.max(0, minutes) / 60), two(Math.floor(Math.max(0, minutes) % 60))] as const
/** When so many minutes are left, the page warns that the connection ends. */
const ENDS_SOON = 20
/**
 * Returns a text about the login to the portal, such as "Connected · 5h 20m left", and its colour (`look`). The colour is a warning during the last 20 minutes.
 */
export function connectionPill({ active, minutes_left = 0, otp_pending }: PortalSession) {
  const [h, mm] = hours(minutes_left)
  if (active) return { text: `Connected · ${h}h ${mm}m left`, look: minutes_left <= ENDS_SOON ? 'warn' : 'good' }
  return { text: otp_pending ? 'Waiting for OTP' : 'Not connected', look: 'muted' }
}
/** Returns how long the login to the portal still lasts: "5 h 20 min". */
export function timeLeft({ minutes_left }: PortalSession) {
  const [h, mm] = hours(minutes_left)
  return `${h} h ${mm} min`
}
/** Returns the login to the portal as it is a minute later. The login isn't active any more when no minutes are left. */
export function aged(session: PortalSession): PortalSession {
  const minutes_left = Math.max(0, (session.minutes_left ?? 0) - 1)
  return { ...session, minutes_left, active: minutes_left > 0 }
}

export const isOtp = (text: string) => /^[A-Za-z0-9]{4,10}$/.test(text)

/** Returns a text on why a step at the portal failed: the message, the portal's code, and what the user can do. Add-ons may have no reply at all. */
export function refusalMarkup(reply: Partial<PortalReply> | null | undefined): Markup {
  const { message, code, hint } = reply ?? {}
  return html`<div class="portal-refusal"><p>${explained(message || 'Something went wrong')}</p>${Boolean(code) && html`<small>GST portal code: ${code}</small>`}${
    Boolean(hint) && html`<p class="what-to-do"><b>What to do:</b> ${hint}</p>`
  }</div>`
}

/** What users read for each step of the server's log. */
const stepLabels: Record<string, string> = {
  PDF: 'Filed return PDF saved',
  OTP_REQUEST: 'Login OTP requested',
  AUTH: 'Logged in (OTP verified)',
  REFRESH: 'Session extended',
  LOGOUT: 'Disconnected',
  SAVE: 'Data uploaded (Save)',
  STATUS: 'Status checked',
  STATUS_SAVE: 'Upload status',
  PROCEED: 'Proceed to File',
  STATUS_PROCEED: 'Proceed status',
  SUMMARY: 'Summary loaded',
  EVC_OTP: 'EVC OTP requested',
}
/** A return's own words for some steps of the log. */
export type StepWords = Record<string, string>
/** Returns the name that users read for a step of the log. `own` has a return's own names, which come first. */
export const stepLabel = (step: string, own: StepWords = {}) => own[step] ?? stepLabels[step] ?? step

/** Returns the name of the user who did a step, or his login if he has no name. */
export const whoDid = ({ user_name, username }: Pick<LogRow, 'user_name' | 'username'>) => user_name.trim() || username
/** Returns the result of a logged step, and its colour: the portal's status, or "Success" or "Failed" when there is no status. */
export function resultOf({ status, ok }: LogRow) {
  const read = statusFromCode(status)
  if (read.label && read.code !== 'FILED') return { text: read.label, look: lookOf(read) }
  return ok ? { text: 'Success', look: 'good' } : { text: 'Failed', look: 'bad' }
}

const logHeads = ['Date & time', 'GSTIN', 'Return', 'Period', 'Step', 'Result', 'Status', 'Reference / ARN', 'Details', 'By']
/**
 * Returns the log as rows for a CSV file: the headings, then the steps from the oldest to the newest. `rows`: the log, which begins with the newest step.
 * `own`: this return's own names for steps.
 */
export const logLines = (rows: LogRow[], own?: StepWords) => [
  logHeads,
  ...rows.toReversed().map(row => {
    const { created_at, gstin, return_type, ret_period, step, ok, status, ref_id, message } = row
    const texts = [shownTime(created_at), gstin, return_type, ret_period, stepLabel(step, own), ok ? 'Success' : 'Failed', status, ref_id, message]
    return [...texts, whoDid(row)]
  }),
]
const DETAIL_LENGTH = 300_000
/** Returns the details of a logged step for the user to read: JSON gets line breaks, and a very long text is cut off. */
export function shownDetail(detail: string) {
  let text = detail
  try {
    text = JSON.stringify(JSON.parse(text), null, 2)
  } catch {} // a text
  return text.length > DETAIL_LENGTH ? `${text.slice(0, DETAIL_LENGTH)}\n… (shortened for display)` : text
}
