import type { Database } from '../../src/books/database.ts'

/** Whoever reads the audit trail knows no endpoints: a table that people's words are missing for is told by one. */
export async function trail(db: Database) {
  const told = await db.query<{ msg: string }>("SELECT DISTINCT msg FROM audit WHERE module = 'Books' AND lvl <> 'step'")
  return told.map(({ msg }) => `audit trail: an entry reads "${msg}"`)
}
