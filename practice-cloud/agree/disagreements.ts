// Checks whether the books agree with themselves: a stored sum must be that of its documents, and two ways to the same figure must agree.
import type { Database } from '../../src/books/database.ts'
import { openBooks } from '../../src/server/sqlite.ts'
import { begunWith } from '../companies.ts'
import { remembering } from './remembering.ts'
import * as subjects from './subjects.ts'

/** Returns a line for each fault in one subject. `first`: the same books as they were when the practice cloud opened them, where they are known. */
export type Subject = (db: Database, first?: Database) => Promise<string[]>

/** The first books never change, so each worker asks them every question only once. */
const firstOnes = new WeakMap<Buffer, Database>()
function firstOf(db: Database) {
  const begun = begunWith.get(db)
  if (begun && !firstOnes.has(begun)) firstOnes.set(begun, remembering(openBooks(begun).db))
  return begun && firstOnes.get(begun)
}

/** Lets a scenario change locked years on purpose: from then on its books are compared only with themselves. */
export const forgetFirst = (db: Database) => void begunWith.delete(db)

/** Returns a line for each sum that is wrong; none when the books agree. Every test scenario can end with it. */
export async function disagreements(db: Database): Promise<string[]> {
  const books = remembering(db)
  const first = firstOf(db)
  const found: string[] = []
  for (const differences of Object.values<Subject>(subjects)) found.push(...(await differences(books, first)))
  return found
}
