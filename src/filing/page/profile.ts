// The types by which the filing page and its returns know each other: a return is a `Profile` with steps and texts.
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
  /** A step whose answer got lost. `since`: the newest id in the log before it. `done`: what follows if the log has the step. */
  lost?: { step: string; since: number; done: (reply: Reply) => unknown }
  filed?: Filed
  isNilConfirmed: boolean
  /** What the return lacks; `null` when nobody could tell. */
  beside?: Beside[] | null
  /** The credit of the return comes from the books. */
  takesCredit?: boolean
  /** How the books have changed since this period was filed, and since the one before was. */
  since?: Markup
  before?: Markup
  own: Own
}

export type Reply = PortalReply & { reference_id?: string; ack?: string; unanswered?: true }

/** What a step shows: a head on what the portal has now, an explanation, and what comes next. */
export interface Shown {
  head: string
  look?: 'good' | 'bad' | 'warn'
  /** The explanation below the head. */
  says?: string | Markup | false
  more?: Markup | false
  sent?: Sent
  next?: string | Markup
  /** The highlighted button; none while something is to be entered. */
  ahead?: 'act' | 'next' | 'back' | 'none'
  /** The text of the button that goes back. */
  back?: string
}

export interface Step<Own> {
  title: string
  /** The id of the element that holds its results. */
  results: string
  /** Long content that scrolls with the results. */
  form?: Markup
  /** Its boxes, below the results. */
  boxes?: Markup
  /** Its buttons. The first does the step's own work. */
  acts?: { id: string; text: string; act: (button: HTMLButtonElement) => Promise<unknown> }[]
  /** Adds the listeners of its boxes. */
  wire?(panel: HTMLElement): void
  isDone(now: Visit<Own>): boolean
  /** True when the step was done on an earlier visit, and must be repeated for those after it. */
  isMissed?(now: Visit<Own>): boolean
  /** Returns a text for the step in the list of steps, in place of its status. */
  note?(now: Visit<Own>): string | false | undefined
  /**
   * Set when the portal works for a while on what this step sends. `check`: the id of the button that asks for the status. `unasked`: the text until somebody has
   * asked. `works`: a sentence on what the portal does meanwhile.
   */
  sending?: { step: Sending; check: string; unasked: string; works: string }
  shown(now: Visit<Own>): Shown
  /** Called when the step is opened. */
  opened?(now: Visit<Own>): void
  /** Called when another period is opened, and again when its log was read. */
  renewed?(now: Visit<Own>): void
}

export interface Profile<Own> {
  name: Exclude<ReturnName, 'GSTR2B'>
  /** "GSTR-1" */
  title: string
  /** True when requests name the return. */
  isNamed: boolean
  way: Way
  /** The keys of the steps, in their order. */
  flows: { regular: readonly string[]; nil: readonly string[] }
  isQuarterly?: true
  /** The return's own names for steps of the log. */
  words: StepWords
  /** What a company under the composition scheme reads instead. */
  composition: string
  /** Returns how the books differ from the return that was sent. `sent` is undefined for a Nil return. */
  differences(sent: unknown, days: { from: string; to: string }): Promise<string[]>
  /** How a filed return is put right. */
  amends: string
  guide(): Markup
  /** Returns what this return adds to a period that is being opened. */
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
  /** Tells what the return lacks. */
  beside: ReturnType<typeof besideReturns<Own>>
}

/** The ways in which the button of a step works. Each shows `says` on the button meanwhile. */
export interface PortalWork<Own> {
  /** Does something without the portal. An error is shown under `title`. */
  work(button: HTMLButtonElement, says: string, title: string, work: () => Promise<unknown>): Promise<unknown>
  /** Reads something from the portal, and passes the reply to `use`. A refusal is shown under `title`. */
  read<R extends PortalReply>(
    button: HTMLButtonElement,
    says: string,
    title: string,
    ask: (visit: Visit<Own>) => Promise<R>,
    use: (reply: R, visit: Visit<Own>) => unknown,
  ): Promise<unknown>
  /** Sends a step that changes something at the portal. If no answer comes, nothing more is sent until the log tells whether it was done. */
  commit(button: HTMLButtonElement, says: string, work: Commit<Own>): Promise<unknown>
  /** The same for a step on which the portal works for a while. */
  send(
    button: HTMLButtonElement,
    says: string,
    step: Sending,
    work: Omit<Commit<Own>, 'step' | 'done'> & { taken: (visit: Visit<Own>) => void },
  ): Promise<unknown>
}
export interface Commit<Own> {
  /** The step's name in the log. */
  step: string
  title: string
  /** Asks the user first. The step is sent only if this answers something true. */
  first(visit: Visit<Own>): Promise<unknown>
  ask(visit: Visit<Own>): Promise<Reply>
  done(reply: Reply, visit: Visit<Own>): unknown
}
