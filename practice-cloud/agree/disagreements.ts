// Whether the books agree with themselves: what is kept as a sum must be the sum of the documents, and what is told in two ways the same.
import type { Database } from '../../src/books/database.ts'
import { remembering } from './remembering.ts'
import * as subjects from './subjects.ts'

/** What of a subject doesn't agree, a line each. */
export type Subject = (db: Database) => Promise<string[]>

/** A line for each sum that is wrong; none when the books agree. Every test scenario can end with it. */
export async function disagreements(db: Database): Promise<string[]> {
  const books = remembering(db)
  const found: string[] = []
  for (const differences of Object.values<Subject>(subjects)) found.push(...(await differences(books)))
  return found
}
