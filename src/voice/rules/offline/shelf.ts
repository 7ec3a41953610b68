// Lists each name of the shop's customers or products once, with the ids of all that have it.
import type { Named } from '../../operations.ts'
import { norm, piece } from '../names.ts'

export interface Names {
  entries: readonly Named[]
  /** The ids of all that share a name, by the id that is listed. */
  same: ReadonlyMap<string, readonly string[]>
}

/** Returns each name once as `entries`, with the id of the first customer or product that has it, and in `same` the ids of all that share it. */
export function* namesOf(items: Iterable<Named>): Generator<void, Names> {
  const entries: Named[] = []
  const byName = new Map<string, string[]>()
  const same = new Map<string, string[]>()
  let count = 0
  for (const { id, name: written } of items) {
    if (++count % piece === 0) yield
    const name = written.trim()
    if (!name) continue
    const key = norm(name) || name
    const ids = byName.get(key)
    if (ids) {
      ids.push(id)
      continue
    }
    entries.push({ id, name })
    const own = [id]
    byName.set(key, own)
    same.set(id, own)
  }
  return { entries, same }
}
