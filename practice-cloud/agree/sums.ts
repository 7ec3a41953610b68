// Compares stored sums with those of the documents. Most subjects are a table of such queries.
import type { Database } from '../../src/books/database.ts'
import { money } from '../../src/toolkit/rules/inr.ts'

interface Sum {
  what: string
  kept: number
  documents: number
}

/** Returns a check that finds rows of these queries where `kept` differs from `documents`. Its lines begin with the name of the query and the row's `what`. */
export const sums = (queries: Record<string, string>) => async (db: Database) => {
  const found: string[] = []
  for (const [kind, sql] of Object.entries(queries))
    for (const { what, kept, documents } of await db.query<Sum>(`SELECT * FROM (${sql}) compared WHERE ABS(kept - documents) >= 0.005`))
      found.push(`${kind} ${what}: ${money(kept)} is kept, the documents come to ${money(documents)}`)
  return found
}
