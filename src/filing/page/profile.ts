// A return as its page knows it: its steps, its words, and what the portal is asked for in them.
import type { Beside } from '../../gst/rules/beside-return.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import type { Filed, PortalReply, PortalSession, ReturnName } from '../operations.ts'
import type { StepWords } from '../rules/portal.ts'
import type { Progress, Sending, Sent, Way } from '../rules/progress.ts'
import type { besideReturns } from './beside.ts'
import type { Portal } from './portal.ts'

/** A period that is open, with what is known of it. An answer belongs to the visit that it was asked for, whatever is open by then. */
export interface Visit<Own> extends Progress {
  /** MMYYYY */
  period: string
  /** "August 2026" */
  label: string
  from: string
  to: string
  isNil: boolean
  /** The month doesn't end a quarter, and the return is that of a quarter. */
  isOff: boolean
  /** The server has told what was done. Until then nothing is sent. */
  isRead: boolean
  /** A step whose answer got lost, what the log knew before it, and what follows once it is known to be done. */
  lost?: { step: string; since: number; done: (reply: Reply) => unknown }
  filed?: Filed
  isNilConfirmed: boolean
  /** What the books hold and the return doesn't; `null` where nobody could tell. */
  beside?: Beside[] | null
  /** The credit of the return comes from the books. */
  takesCredit?: boolean
  /** What has changed in the books since it was filed, and since the period before it was. */
  since?: Markup
  before?: Markup
  own: Own
}

export type Reply = PortalReply & { reference_id?: string; ack?: string; unanswered?: true }

/** What a step shows: what the portal has now, what there is to say of it, and what comes next. */
export interface Shown {
  head: string
  look?: 'good' | 'bad' | 'warn'
  /** Above the rest of its results. */
  says?: string | Markup | false
  more?: Markup | false
  sent?: Sent
  next?: string | Markup
  /** The button that leads on; none while something is to be entered. */
  ahead?: 'act' | 'next' | 'back' | 'none'
  /** What going back is for. */
  back?: string
}

export interface Step<Own> {
  title: string
  /** The id of the element that holds its results. */
  results: string
  /** What is long scrolls with the results. */
  form?: Markup
  /** Its boxes, below the results. */
  boxes?: Markup
  /** Its buttons; the first one does its work. */
  acts?: { id: string; text: string; act: (button: HTMLButtonElement) => Promise<unknown> }[]
  /** Brings its boxes to life. */
  wire?(panel: HTMLElement): void
  isDone(now: Visit<Own>): boolean
  /** Done on an earlier visit, and what goes on from it needs it again. */
  isMissed?(now: Visit<Own>): boolean
  note?(now: Visit<Own>): string | false | undefined
  /** What the portal works through here. */
  sending?: { step: Sending; check: string; unasked: string; works: string }
  shown(now: Visit<Own>): Shown
  /** It was opened. */
  opened?(now: Visit<Own>): void
  /** Another period is open; then its log is read. */
  renewed?(now: Visit<Own>): void
}

export interface Profile<Own> {
  name: Exclude<ReturnName, 'GSTR2B'>
  /** "GSTR-1" */
  title: string
  /** The portal's server is told which return a step is for. */
  isNamed: boolean
  way: Way
  flows: { regular: readonly string[]; nil: readonly string[] }
  isQuarterly?: true
  words: StepWords
  composition: string
  /** What the books have otherwise than the return that the portal was sent; nothing was sent for a Nil return. */
  changed(sent: unknown, days: { from: string; to: string }): Promise<string[]>
  /** How a filed return is put right. */
  amends: string
  guide(): Markup
  begin(): Own
  steps(page: FilingPage<Own>): Record<string, Step<Own>>
}

export interface FilingPage<Own> extends PortalWork<Own> {
  readonly now: Visit<Own>
  readonly gstin: string
  readonly orgName: string
  readonly session: PortalSession
  call: Portal
  /** Draws what follows from the state: the steps, and the one that is open. */
  redraw(): void
  go(step: string): void
  readLog(): Promise<void>
  /** What the return doesn't have. */
  beside: ReturnType<typeof besideReturns<Own>>
}

/** How a step works: of a button, which says so meanwhile. */
export interface PortalWork<Own> {
  /** Does something here. Why it failed is told under the title. */
  work(button: HTMLButtonElement, says: string, title: string, work: () => Promise<unknown>): Promise<unknown>
  /** Asks the portal for something, of a button. A refusal is told. */
  read<R extends PortalReply>(
    button: HTMLButtonElement,
    says: string,
    title: string,
    ask: (visit: Visit<Own>) => Promise<R>,
    use: (reply: R, visit: Visit<Own>) => unknown,
  ): Promise<unknown>
  /** Does something that counts. Where no answer comes the log tells whether it was done; until it does, nothing more is sent. */
  commit(button: HTMLButtonElement, says: string, work: Commit<Own>): Promise<unknown>
  /** The same for what the portal then works through. */
  send(
    button: HTMLButtonElement,
    says: string,
    step: Sending,
    work: Omit<Commit<Own>, 'step' | 'done'> & { taken: (visit: Visit<Own>) => void },
  ): Promise<unknown>
}
export interface Commit<Own> {
  /** As the log calls it. */
  step: string
  title: string
  /** What the user is asked, or told, before. */
  first(visit: Visit<Own>): Promise<unknown>
  ask(visit: Visit<Own>): Promise<Reply>
  done(reply: Reply, visit: Visit<Own>): unknown
}
