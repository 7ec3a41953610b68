// A save that takes several server writes: one after the other, stopped by the first that is refused, and never called done when it wasn't.
import { type ApiReply, Refusal } from '../rules/operations.ts'

/** A write was sent and not answered. It may stand: nothing is taken back or sent again without the user. */
export class Unsure extends Refusal {}

/** Refused when writes before it already stand: the user must complete them. */
export class CutShort extends Refusal {}

interface Traces {
  /** Takes it back when a later one is refused. */
  undo?(): Promise<ApiReply>
  /** Keeps where the figures now stand, so that the next try books only what is missing. A write without an answer counts: better too few than twice. */
  stands?(does: boolean): void
}

/** One write of the chain. `what` names it to the user: "The stock of Tata Salt 1 kg". */
export type Write = (what: string, send: () => Promise<ApiReply>, traces?: Traces) => Promise<ApiReply>

export const isDone = ({ status, success }: ApiReply) => success === true || (status === 200 && success === undefined)

/** Without a status the server gave no answer: the connection broke, or a proxy's page came back. */
const isSilent = (reply: ApiReply) => reply.status === undefined && !isDone(reply)

/** Writes that don't need each other may go side by side, for a shop's line to the cloud is slow: `await Promise.all(heads.map(head => write(…)))`. */
export async function writeSteps<T>(work: (write: Write) => Promise<T>): Promise<T> {
  const sent: Promise<ApiReply>[] = []
  const written: ({ what: string } & Traces)[] = []
  async function step(what: string, send: () => Promise<ApiReply>, traces: Traces = {}) {
    const reply = await send()
    if (!isSilent(reply) && !isDone(reply)) throw new Refusal(`${what} was not saved: ${reply.message || 'the server refused it'}`)
    traces.stands?.(true)
    if (isSilent(reply)) throw new Unsure(`The server did not answer. ${what} may have been saved.`)
    written.push({ what, ...traces })
    return reply
  }
  try {
    return await work((...of) => {
      const answer = step(...of)
      sent.push(answer)
      return answer
    })
  } catch (error) {
    for (const end of await Promise.allSettled(sent)) if (end.status === 'rejected' && end.reason instanceof Unsure) throw end.reason
    const words = error instanceof Refusal ? error.message : 'Something went wrong'
    const left: string[] = []
    for (const { what, undo, stands } of written.reverse()) {
      if (!undo) continue
      if (isDone(await undo().catch(() => ({})))) stands?.(false)
      else left.push(what)
    }
    if (left.length > 0) throw new CutShort(`${words}. This could not be taken back: ${left.join(', ')}`)
    throw written.every(({ undo }) => undo) ? error : new CutShort(words)
  }
}
