// Goes on with a save where an earlier try has stopped: at the server where that began, once it has told the answers that got lost.
import type { CloudAsNow, UserCloud } from '../../core/host/cloud.ts'
import type { Completed } from '../operations.ts'
import { Doubtful } from '../rules/doubt.ts'
import { Refusal } from '../rules/operations.ts'
import type { DocumentToSave } from './made.ts'
import type { AnyKind, AnyRecord, UnfinishedSave } from './unfinished.ts'

/** Thrown when the user leaves a save to the Shop Server where it began. */
class LeftThere extends Refusal {}

/** Asks the server for answers that got lost, and notes them. What it doesn't tell, the kinds find out as they can. */
async function hear(cloud: UserCloud, record: AnyRecord, { made, arrived }: AnyKind) {
  const lost = record.unanswered().filter(({ fate, key }) => fate === 'sent' && key)
  if (lost.length === 0) return
  const answers = await cloud.lostAnswers(lost.map(({ key }) => key!))
  for (const { place, ...note } of lost) {
    const reply = answers[note.key!]
    if (reply === undefined) continue
    if (reply && note.mark === made.mark && note.was === '' && !record.now.id) {
      const id = Number(made.idIn?.(reply)) // kept as it was told
      if (!id) continue // lists tell which it is
      record.change({ id })
    }
    record.ended(place, reply ? 'stands' : 'refused', true)
    if (reply) arrived?.(record, note)
  }
}

/**
 * Returns the connection to the server where a save began, or begins now. First asks that server for answers that got lost. If the server is gone and the cloud
 * lacks the document, throws `Doubtful`, and the page asks the user.
 */
export async function backToServer(user: CloudAsNow, record: AnyRecord, kind: AnyKind): Promise<UserCloud> {
  const { notes, server = '' } = record.now
  if (notes.length === 0) {
    const begin = ({ way, clock }: CloudAsNow) => record.change({ server: way.server, since: clock() })
    const first = user.at(undefined, () => begin(user.at('', () => {})))
    begin(first)
    return first
  }
  const moved = () => record.change({ server: '' })
  const own = user.at(server, moved)
  if (own.way.isOther) {
    const { finder } = kind
    if (!(await finder.isThere(own, record))) {
      const isLeft = finder.askGone(record, server) === 'there'
      record.refuseAll()
      if (isLeft) {
        record.end()
        throw new LeftThere('It is left to the Shop Server. When that PC is back, it sends to the cloud what it has.')
      }
    }
    moved()
  }
  await hear(own, record, kind)
  return own
}

/**
 * Returns the unfinished save of the same document; undefined when there is none. `begun`: the saves to search. When only the user knows whether two documents
 * are the same, throws `Doubtful`, and the page asks him. If the form's last save was for another document and is unfinished, completes that save first.
 */
export async function earlierTry(
  user: CloudAsNow,
  kind: AnyKind,
  begun: UnfinishedSave[],
  asking: DocumentToSave<unknown>,
): Promise<UnfinishedSave | undefined> {
  const { id, draft, asked } = asking
  const { finder } = kind
  for (const { record } of begun) {
    if (!id || record.now.id || !finder.mayBe(record, { id })) continue
    const own = user.at(record.now.server ?? '', () => {})
    if (!own.way.isOther) await hear(own, record, kind) // it may be this one
  }
  const known = begun.find(({ record: { now } }) => (id ? now.id === id : now.draft === draft))
  if (known && (id || !asked || (await finder.goesOn(await backToServer(user, known.record, kind), known.record, asked)))) return known
  if (known) {
    known.record.change({ draft: known.record.name })
    known.at = undefined
    if (!finder.doubts(known.record)) await completeSave(user, known.record, kind).catch(console.error) // else it stands in the list
    return
  }
  for (const entry of begun) {
    const own = user.at(entry.record.now.server ?? '', () => {})
    if (own.way.isOther || !(await finder.isSame(own, entry.record, asking))) continue
    if (!id) {
      entry.record.change({ draft })
      await hear(own, entry.record, kind)
      await finder.seek(own, entry.record)
    }
    return entry
  }
}

/**
 * Completes an unfinished save. Returns `success: false` and a `message` when something is left to do. Throws when the server refuses. Throws `Doubtful` when
 * the page must ask the user.
 */
export async function completeSave(asNow: CloudAsNow, record: AnyRecord, kind: AnyKind): Promise<Completed> {
  const user = await backToServer(asNow, record, kind).catch(error => {
    if (error instanceof LeftThere) return error
    throw error
  })
  if (user instanceof LeftThere) return { success: true, message: user.message }
  if (!(await kind.finder.learn(user, record))) {
    await kind.leave?.(user, record)
    record.end()
    return { success: true, message: 'It stands as it was entered on the other PC.' }
  }
  const done = await kind.complete(user, record).catch(error => {
    if (error instanceof Refusal && !(error instanceof Doubtful) && !record.isOver()) record.change({ why: error.message })
    throw error
  })
  if (!done.success) record.change({ why: done.message })
  else if (!record.isOver() && !record.isBegun()) record.end()
  return done
}
