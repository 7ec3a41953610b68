// The shop's lists as the matcher takes them: each name stands there once, and the page still knows everybody who has it.
import type { Named } from '../../operations.ts'
import { norm, piece } from '../names.ts'

export interface Names {
  entries: readonly Named[]
  /** Ids of all that have the name of this one. */
  same: ReadonlyMap<string, readonly string[]>
}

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
