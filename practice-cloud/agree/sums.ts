// Sums that are kept, against those over documents: most subjects are a table of these.
import type { Database } from '../../src/books/database.ts'
import { money } from '../../src/toolkit/rules/inr.ts'

interface Sum {
  what: string
  kept: number
  documents: number
}

/** Each query answers such rows; what it is called stands before `what`. */
export const sums = (queries: Record<string, string>) => async (db: Database) => {
  const found: string[] = []
  for (const [kind, sql] of Object.entries(queries))
    for (const { what, kept, documents } of await db.query<Sum>(`SELECT * FROM (${sql}) compared WHERE ABS(kept - documents) >= 0.005`))
      found.push(`${kind} ${what}: ${money(kept)} is kept, the documents come to ${money(documents)}`)
  return found
}
