// Describes this PC's part in its shop's network: the record behind chip, window and router, and the texts that users read.
import type { ShopServer } from '../../toolkit/rules/notices.ts'

/** A change that could not be sent between Shop Server and cloud. */
export interface Failure {
  at: string | number
  /** Where it failed: "cloud", or the Shop Server itself. */
  where: string
  table: string
  pk?: string | number
  error: string
}
/** A one-time password that the Shop Server gave out while the internet was down. */
export interface OfflineCode {
  to: string
  code: string
  at: string | number
}
/** What the Shop Server's program answers about itself. */
export interface ServerStatus {
  /** "starting", "live", "handover", "resume" (it waits for the cloud's changes) or "reset" (the company works on the cloud again). */
  phase: string
  /** True when it reaches the cloud. */
  online?: boolean
  /** How many changes the cloud doesn't have yet. */
  pending_up?: number | null
  last_push_at?: string | number | null
  last_pull_at?: string | number | null
  last_error?: string
  failures?: Failure[]
  offline_otps?: OfflineCode[]
  /** How far the first copy of the company's books is. */
  setup?: { step?: string; pct?: number; msg?: string; running?: boolean; error?: string }
}

/** How far the setup of this PC as the Shop Server is. */
export interface SetupProgress {
  running: boolean
  step: string
  pct: number
  msg: string
  error: string
  /** True when the cloud has another PC as the Shop Server, which this one may replace. */
  needReplace: boolean
}
/** The progress before the first setup. */
export const notSetUp: SetupProgress = { running: false, step: '', pct: 0, msg: '', error: '', needReplace: false }

/**
 * This PC's part in its shop's network. `standalone`: none, it works with the cloud. `server`: it is the Shop Server. `sub`: it works through the Shop Server.
 */
export type Standing =
  /** `remote`: what the cloud answers about the company's Shop Server. */
  | { mode: 'standalone'; remote: ShopServer | null }
  | { mode: 'server'; running: boolean; status: ServerStatus | null; setup: SetupProgress }
  | { mode: 'sub'; reachable: boolean; status: ServerStatus | null; error: string; server_name: string; usingCloud: boolean }

/** True for Super Admin, Admin and Owner, who may set up a Shop Server and let the cloud take over. */
export const isManager = (user: { user_type: number } | null) => [1, 2, 4].includes(user?.user_type ?? 0)

export interface StandingView {
  tone: 'good' | 'warn' | 'bad'
  text: string
}
const good = (text: string): StandingView => ({ tone: 'good', text })
const warn = (text: string): StandingView => ({ tone: 'warn', text })

/** How many changes the cloud doesn't have yet; some programs send a text. */
const waitingFor = (status: ServerStatus | null) => Number(status?.pending_up) || 0

function serverView({ running, status, setup }: Extract<Standing, { mode: 'server' }>): StandingView {
  const count = waitingFor(status)
  if (running && status?.phase === 'handover') return warn('Handing over to the cloud…')
  if (running && status?.phase === 'resume') return warn("Waiting for internet · getting the cloud's changes (view only)")
  if (!running || status?.phase !== 'live')
    return setup.running ? warn(`Shop Server: setting up ${setup.pct || 0}%`) : { tone: 'bad', text: 'Shop Server stopped' }
  if (!status.online) return warn(`Internet down · saving locally${count ? ` (${count} waiting)` : ''}`)
  return good(count > 0 ? `Shop Server · sending ${count}…` : 'Shop Server · online')
}

function subView({ usingCloud, reachable, status }: Extract<Standing, { mode: 'sub' }>): StandingView {
  if (!reachable) return warn('Shop Server not reachable · using cloud')
  if (usingCloud) return warn('Using cloud directly')
  return status?.online ? good('Shop Network · online') : warn('Internet down · working through Shop Server')
}

/**
 * Returns where the user can read a one-time password while the Shop Server has no internet and sends no mail. `said`: a short text. `hint`: a longer one.
 * Undefined when mail works.
 */
export function otpShown(standing: Standing | null) {
  if (!standing || standing.mode === 'standalone' || !standing.status || standing.status.online) return
  if (standing.mode === 'server')
    return { said: 'OTP shown in the Shop Network window', hint: 'Without internet no mail comes. Press Ctrl+Alt+N to read the 6 digits.' }
  if (standing.usingCloud) return
  return { said: 'OTP shown on the Shop Server', hint: 'Without internet no mail comes. On the Shop Server press Ctrl+Alt+N to read the 6 digits.' }
}

/**
 * Returns text and colour of the sign that shows this PC's part in its shop's network. Undefined when there is nothing to show, for example when the company
 * has no Shop Server.
 */
export function standingView(standing: Standing): StandingView | undefined {
  if (standing.mode === 'standalone') {
    const { remote } = standing
    if (remote?.status === 3) return good('Shop Server off · working on the cloud')
    return remote && !remote.connected ? warn('Shop Server offline · view only — saving is paused until it is back') : undefined
  }
  const view = standing.mode === 'server' ? serverView(standing) : subView(standing)
  const count = standing.status?.failures?.length ?? 0
  return count > 0 ? { tone: 'bad', text: `${view.text} · ${count} need attention` } : view
}
