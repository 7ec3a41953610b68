// A save that takes several server writes: one after the other, stopped by the first that is refused, and never called done when it wasn't.
import type { UserCloud } from '../../core/host/cloud.ts'
import { type ApiReply, type Forwarded, Refusal } from '../rules/operations.ts'
import type { Noted, SaveRecord } from './unfinished.ts'

/** Writes were sent and not answered. They may stand: nothing is taken back. */
export class Unsure extends Refusal {
  constructor(readonly what: string[]) {
    super(`The server did not answer. ${what.join(', ')} may have been saved.`)
  }
}

interface Step<Args> extends Partial<Pick<Noted, 'mark' | 'by' | 'says'>> {
  /** Takes it back when a later one is refused. */
  undo?: Args
  /** What the next writes need of the reply: without it nobody knows what became of this one. */
  needs?: string
}

/** One write of the chain. `what` names it to the user: "The stock of Tata Salt 1 kg". */
export type Write = <Args>(what: string, row: Forwarded<Args, unknown>, args: Args, step?: Step<Args>) => Promise<ApiReply>

export const isDone = ({ status, success }: ApiReply) => success === true || (status === 200 && success === undefined)

/** Without a status the server gave no answer: the connection broke, or a proxy's page came back. */
const isSilent = (reply: ApiReply, needs?: string) => (isDone(reply) ? needs !== undefined && !reply[needs] : reply.status === undefined)

/**
 * Each write is noted in the save's record before it leaves. Those that don't need each other may go side by side, for a shop's line to the cloud is
 * slow: `await Promise.all(heads.map(head => write(…)))`.
 */
export async function saveSteps<T>(
  cloud: Pick<UserCloud, 'send'>,
  record: Pick<SaveRecord<never>, 'note' | 'safe' | 'ended'>,
  work: (write: Write) => Promise<T>,
) {
  const sent: Promise<unknown>[] = []
  const undos: (() => Promise<string | undefined>)[] = []

  async function send<Args>(what: string, row: Forwarded<Args, unknown>, args: Args, { undo, needs, ...noted }: Step<Args>) {
    const again = noted.by === undefined ? undefined : { endpoint: row.endpoint, fields: row.send(args) }
    const place = noted.by === 0 ? undefined : record.note({ mark: what, ...noted, what, again })
    await record.safe()
    const reply = await cloud.send(row, args)
    if (place === undefined) return reply // nothing has moved, whatever became of it
    if (isSilent(reply, needs)) throw new Unsure([what])
    record.ended(place, isDone(reply) ? 'stands' : 'refused')
    if (!isDone(reply)) throw new Refusal(`${what} was not saved: ${reply.message || 'the server refused it'}`)
    if (undo)
      undos.push(() =>
        send(what, row, undo, { ...noted, by: noted.by && -noted.by }).then(
          () => undefined,
          () => what,
        ),
      )
    return reply
  }

  try {
    return await work((what, row, args, step = {}) => {
      const answer = send(what, row, args, step)
      sent.push(answer)
      return answer
    })
  } catch (error) {
    const unsure = (await Promise.allSettled(sent)).flatMap(end => (end.status === 'rejected' && end.reason instanceof Unsure ? end.reason.what : []))
    if (unsure.length > 0) throw new Unsure(unsure)
    const left = (await Promise.all(undos.reverse().map(undo => undo()))).filter(what => what !== undefined)
    if (left.length === 0) throw error
    throw new Refusal(`${error instanceof Refusal ? error.message : 'Something went wrong'}. This could not be taken back: ${left.join(', ')}`)
  }
}
