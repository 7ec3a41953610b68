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
  amount(asked: Asked): number
  /** Tells entries apart that one page has open side by side. */
  form?(asked: Asked): unknown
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
  const { word, screen, party, amount, contentOf } = kind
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
    record.end()
    return answer
  }

  async function enter(cloud: UserCloud, record: SaveRecord<Own>, asked: Asked) {
    const { id } = record.now
    if (id) {
      const answer = change ? await correct(cloud, record, change.with(asked, id)) : save.answer({ status: 200, success: true })
      record.end()
      return found ? found(cloud, id) : answer
    }
    record.change({ party: party?.(asked) ?? '', amount: amount(asked), own: { asked } })
    const place = record.note({ what: `The ${word}`, mark, was: '', is: contentOf(asked) })
    await record.safe()
    const reply = await cloud.send(save, asked)
    const isDone = save.done(reply)
    if (!isDone && reply.status === undefined) throw new Unsure([`The ${word}`])
    record.ended(place, isDone ? 'stands' : 'refused')
    if (isDone) record.end()
    return answerOf(save, reply)
  }

  const inRecord = unfinished.kind<Own, Asked>(name, {
    screen,
    made: { ...kind, mark, isFinal: !change },
    async complete(cloud, record) {
      if (record.now.id) record.end()
      else await enter(cloud, record, record.now.own.asked!)
      return { success: true }
    },
  })
  return (asked: Asked, from: Page) => {
    const id = kind.id?.(asked) ?? null
    return inRecord({ id, asked, form: String(kind.form?.(asked) ?? '') }, from, (cloud, record) => (id ? correct : enter)(cloud, record, asked))
  }
}
