// Whether the books agree with themselves: what is kept as a sum must be the sum of the documents, and what is told in two ways the same.
import type { Database } from '../../src/books/database.ts'
import { openBooks } from '../../src/server/sqlite.ts'
import { begunWith } from '../companies.ts'
import { remembering } from './remembering.ts'
import * as subjects from './subjects.ts'

/** What of a subject doesn't agree, a line each. `first` are the same books as they were when the practice cloud opened them; others have none. */
export type Subject = (db: Database, first?: Database) => Promise<string[]>

/** They never change, so each worker asks them every question once. */
const firstOnes = new WeakMap<Buffer, Database>()
function firstOf(db: Database) {
  const begun = begunWith.get(db)
  if (begun && !firstOnes.has(begun)) firstOnes.set(begun, remembering(openBooks(begun).db))
  return begun && firstOnes.get(begun)
}

/** For a scenario that changes locked years on purpose: from then on its books are compared with themselves alone. */
export const forgetFirst = (db: Database) => void begunWith.delete(db)

/** A line for each sum that is wrong; none when the books agree. Every test scenario can end with it. */
export async function disagreements(db: Database): Promise<string[]> {
  const books = remembering(db)
  const first = firstOf(db)
  const found: string[] = []
  for (const differences of Object.values<Subject>(subjects)) found.push(...(await differences(books, first)))
  return found
}
