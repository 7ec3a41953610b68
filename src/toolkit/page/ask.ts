// Asks the host, by the names of the operations in `src/operations.ts`:
//
//   const bills = await ask('getInvoiceReport', filter)        // for what is only shown: a failure gives the operation's `otherwise`
//   const bill = await must('getInvoiceById', { invoiceId })   // for what decides a save: a failure throws `Unanswered`

import type { Operations } from '../../operations.ts'
import type { Doubt } from '../rules/doubt.ts'
import type { AnswerOf, Asked, Outcome } from '../rules/operations.ts'
import { argsOut, unpacked } from '../rules/travel.ts'

type Saved = () => void
const watchers: (() => Saved)[] = []

/** Calls `begin` as each request to the host leaves. `begin` returns a function, which is called if that request has saved something. */
export const watchSaves = (begin: () => Saved) => void watchers.push(begin)

/** The text of an answer; large ones come compressed. `Response.text()` would copy it once more, and be slower. */
async function textOf(response: Response) {
  if (response.headers.get('content-type') !== 'application/gzip') return response.text()
  const pieces = response.body!.pipeThrough(new DecompressionStream('gzip')).pipeThrough(new TextDecoderStream()).getReader()
  let text = ''
  for (;;) {
    const { done, value } = await pieces.read()
    if (done) return text
    text += value
  }
}

async function post(name: string, args: unknown): Promise<Outcome> {
  const begun = watchers.map(begin => begin())
  const body = argsOut(args) // the caller may change them right after
  const keepalive = window.event?.type === 'pagehide' // the browser drops what else a page asks as it goes
  await undefined // a page that opens draws first, and then asks
  const response = await fetch(`/host/${name}`, { method: 'POST', body, keepalive })
  const outcome = unpacked(await textOf(response))
  if (outcome.saved) for (const saved of begun) saved()
  return outcome.doubt ? settled(outcome.doubt, outcome, () => post(name, args)) : outcome
}

/** Asks the user about a save that the host can't decide, and sends the request once more. Screens do nothing for it. */
async function settled(doubt: Doubt, open: Outcome, again: () => Promise<Outcome>) {
  const [{ askDoubt }, { ui }] = await Promise.all([import('./ask-doubt.ts'), import('./ui.ts')])
  const way = await askDoubt(doubt)
  if (!way) return open
  await post('answerDoubt', { save: doubt.save, about: doubt.about, way })
  return ui.busy('Saving…', again)
}

/**
 * Asks the host for the operation `name`, and returns its answer. If it fails, returns the operation's `otherwise`, mostly an empty list. So use `ask` for what
 * a page only shows.
 */
export async function ask<K extends keyof Operations & string>(name: K, ...[args]: Asked<Operations[K]>): Promise<AnswerOf<Operations[K]>> {
  return (await post(name, args)).answer as AnswerOf<Operations[K]>
}

/** Asks, and once more after a moment if no answer came. A server that says no isn't asked again. */
async function postAgain(name: string, args: unknown) {
  const outcome = await post(name, args)
  if (outcome.failed === undefined || outcome.saysNo) return outcome
  await new Promise(done => setTimeout(done, 1000))
  return post(name, args)
}

/** Asks like `ask`, and once more if no answer came: for figures where a single lost answer would pass for "0" or "none". */
export async function askPatiently<K extends keyof Operations & string>(name: K, ...[args]: Asked<Operations[K]>): Promise<AnswerOf<Operations[K]>> {
  return (await postAgain(name, args)).answer as AnswerOf<Operations[K]>
}

/** Thrown by `must` when the server doesn't answer or refuses. Its message is for the user. */
export class Unanswered extends Error {
  /** Why the server refuses this user the answer: 401 when the login has ended, 403 without the right to it. */
  status?: number
  /** The server doesn't know the operation: trying again is no use. */
  isUnknown = false
  /** The server refuses this for good. If false, it gave no answer, or can't do it now. */
  saysNo = false
  /** The server gave no reply: a write may have been done all the same. */
  isLost = false
  /** The user has read the message already. Set it on an error that is thrown on after that. */
  isTold = false
  /** The server refuses this user the answer. */
  get isRefused() {
    return this.status !== undefined
  }
  /** The message, or what to do when the server gave none: never empty. */
  get reason() {
    return this.message || 'Please try again.'
  }
}

/**
 * Asks the host for the operation `name`, and returns its answer. Throws `Unanswered` if it fails. Use `must` where a save depends on the answer: "failed" is
 * not "empty".
 */
export async function must<K extends keyof Operations & string>(name: K, ...[args]: Asked<Operations[K]>): Promise<AnswerOf<Operations[K]>> {
  return answerIn(await post(name, args)) as AnswerOf<Operations[K]>
}

/** Asks like `must`, and once more if no answer came. */
export async function mustPatiently<K extends keyof Operations & string>(name: K, ...[args]: Asked<Operations[K]>): Promise<AnswerOf<Operations[K]>> {
  return answerIn(await postAgain(name, args)) as AnswerOf<Operations[K]>
}

function answerIn(outcome: Outcome) {
  const { answer, failed, refusedWith, isUnknown = false, saysNo = false, isLost = false } = outcome
  if (failed !== undefined) throw Object.assign(new Unanswered(failed), { status: refusedWith, isUnknown, saysNo, isLost })
  return answer
}

/** Awaits what `must` returns. The answer is undefined when the server says no: it has no such record, or this user may not read it. */
export const unlessRefused = <Answer>(read: Promise<Answer>) =>
  read.catch((error: Unanswered) => {
    if (!error.saysNo) throw error
  })

/** Awaits a saved document that `must` reads. Null when the server refuses for good: some do so when the document doesn't exist. */
export const ifThere = <Saved>(reading: Promise<Saved>) =>
  reading.catch((error: Unanswered) => {
    if (error.saysNo && !error.isRefused) return null
    throw error
  })
