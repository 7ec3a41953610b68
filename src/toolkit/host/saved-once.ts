// Entries that one request saves. Screens ask for the operation as for any other; when its answer gets lost, the next try finds what has arrived.

import type { UserCloud } from '../../core/host/cloud.ts'
import type { Page } from '../../shell/windows.ts'
import { type ApiReply, type Forwarded, Refusal } from '../rules/operations.ts'
import type { ScreenName } from '../rules/screens.ts'
import type { Made } from './made.ts'
import type { SaveRecord, Unfinished } from './unfinished.ts'
import { Unsure } from './write-steps.ts'

interface Kind<Asked> extends Omit<Made<Asked>, 'mark'> {
  screen: ScreenName
  /** Of one that is corrected. */
  id?(asked: Asked): number | null
  /** For the question whether it is the same one. */
  party?(asked: Asked): string
  /** What tells later whether it has arrived, and whose it is. */
  before?(cloud: UserCloud, asked: Asked): Promise<{ found: unknown; party: string } | undefined>
  amount(asked: Asked): number
  /** Tells entries apart that one page has open side by side. */
  form?(asked: Asked): unknown
  /** What it may be made of: asked before it is entered, and closed once it stands. A second time that must change nothing. */
  origin?: {
    whyNot(cloud: UserCloud, asked: Asked, record: SaveRecord<object>): Promise<string | undefined>
    /** Answers what is still open; `id` is 0 where the server doesn't tell it. */
    close(cloud: UserCloud, asked: Asked, id: number): Promise<string[]>
    /** The id that the server's answer tells. */
    idIn(reply: ApiReply): number
  }
}
type Save<Asked, Answer> = Forwarded<Asked, Answer>

const mark = 'entry'

/**
 * `name` is the kind's in `records`. `save` is the operation that enters one; `change` says how the one that has arrived is asked to be as it should.
 * Without it what has arrived stays as it is, and what differs is another entry.
 */
export function savedOnce<Asked, Answer>(
  unfinished: Unfinished,
  name: string,
  kind: Kind<Asked>,
  save: Save<Asked, Answer>,
  change?: { row: Save<Asked, Answer>; with: (asked: Asked, id: number) => Asked },
  /** What the page is told of one that an earlier try has entered, where the answer to a change doesn't say it. */
  found?: (cloud: UserCloud, id: number) => Promise<Answer>,
) {
  const { word, screen, party, amount, contentOf, origin } = kind
  interface Own {
    asked?: Asked
  }

  function answerOf({ done, answer }: Save<Asked, Answer>, reply: ApiReply) {
    if (!done(reply)) throw new Refusal(reply.message ?? '', reply)
    return answer(reply)
  }

  /** It is set, not added: sent again, it does no harm. */
  async function correct(cloud: UserCloud, record: SaveRecord<Own>, asked: Asked) {
    const answer = answerOf(change!.row, await cloud.send(change!.row, asked))
    return end(cloud, record, asked, answer)
  }

  /** It stands. What it is made of is closed with it, or waits for the next try: then the answer says so. */
  async function end(cloud: UserCloud, record: SaveRecord<Own>, asked: Asked, answer: Answer) {
    const left = (await origin?.close(cloud, asked, record.now.id ?? 0)) ?? []
    if (left.length === 0) {
      record.end()
      return answer
    }
    record.change({ why: `What is left to do: ${left.join(', ')}.` })
    return { ...answer, left }
  }
  const isEntered = ({ now, last }: SaveRecord<Own>) => now.id !== null || last(mark)?.fate === 'stands'

  async function enter(cloud: UserCloud, record: SaveRecord<Own>, asked: Asked) {
    const { id } = record.now
    if (isEntered(record)) {
      const answer =
        change && id ? await correct(cloud, record, change.with(asked, id)) : await end(cloud, record, asked, save.answer({ status: 200, success: true }))
      return found && id ? found(cloud, id) : answer
    }
    const why = await origin?.whyNot(cloud, asked, record)
    if (why) throw new Refusal(why)
    const before = await kind.before?.(cloud, asked)
    record.change({ party: before?.party ?? party?.(asked) ?? '', amount: amount(asked), own: { asked } })
    const place = record.note({ what: `The ${word}`, mark, was: '', is: contentOf(asked), found: before?.found })
    await record.safe()
    const reply = await cloud.send(save, asked)
    const isDone = save.done(reply)
    if (!isDone && reply.status === undefined) throw new Unsure([`The ${word}`])
    record.ended(place, isDone ? 'stands' : 'refused')
    const answer = answerOf(save, reply)
    if (origin) record.change({ id: origin.idIn(reply) || null })
    return end(cloud, record, asked, answer)
  }

  const inRecord = unfinished.kind<Own, Asked>(name, {
    screen,
    made: { ...kind, mark, isFinal: !change },
    async complete(cloud, record) {
      const asked = record.now.own.asked!
      const why = isEntered(record) ? undefined : await origin?.whyNot(cloud, asked, record)
      if (why) {
        record.end()
        return { success: true, message: why }
      }
      if (isEntered(record)) await end(cloud, record, asked, save.answer({ status: 200, success: true }))
      else await enter(cloud, record, asked)
      return record.isBegun() && record.now.why ? { success: false, message: record.now.why } : { success: true }
    },
  })
  return (asked: Asked, from: Page) => {
    const id = kind.id?.(asked) ?? null
    return inRecord({ id, asked, form: String(kind.form?.(asked) ?? '') }, from, (cloud, record) => (id ? correct : enter)(cloud, record, asked))
  }
}
