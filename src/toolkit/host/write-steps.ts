// A save that takes several server writes: one after the other, stopped by the first that is refused, and never called done when it wasn't.
import { type ApiReply, Refusal } from '../rules/operations.ts'

/** A write was sent and not answered. It may stand: nothing is taken back or sent again without the user. */
export class Unsure extends Refusal {}

/**
 * One write of the chain. `what` names it to the user: "The stock of Tata Salt 1 kg". `undo` takes it back when a later one is refused; a write
 * that can't be taken back is followed by the caller's note of where the figures now stand, so that the next try books only what is missing.
 */
export type Write = (what: string, send: () => Promise<ApiReply>, undo?: () => Promise<ApiReply>) => Promise<ApiReply>

export const isDone = ({ status, success }: ApiReply) => success === true || (status === 200 && success === undefined)

/** Without a status the server gave no answer: the connection broke, or a proxy's page came back. */
const isSilent = (reply: ApiReply) => reply.status === undefined && !isDone(reply)

export async function writeSteps<T>(work: (write: Write) => Promise<T>): Promise<T> {
  const written: { what: string; undo: () => Promise<ApiReply> }[] = []
  try {
    return await work(async (what, send, undo) => {
      const reply = await send()
      if (isSilent(reply)) throw new Unsure(`The server did not answer. ${what} may have been saved.`)
      if (!isDone(reply)) throw new Refusal(`${what} was not saved: ${reply.message || 'the server refused it'}`)
      if (undo) written.push({ what, undo })
      return reply
    })
  } catch (error) {
    if (error instanceof Unsure) throw error
    const left: string[] = []
    for (const { what, undo } of written.reverse()) if (!isDone(await undo().catch(() => ({})))) left.push(what)
    if (left.length === 0) throw error
    throw new Refusal(`${error instanceof Refusal ? error.message : 'Something went wrong'}. This could not be taken back: ${left.join(', ')}`)
  }
}
