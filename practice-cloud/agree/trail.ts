import type { Database } from '../../src/books/database.ts'

/** Finds entries of the audit trail that name an endpoint, because their table has no name there. Its readers know no endpoints. */
export async function trail(db: Database) {
  const told = await db.query<{ msg: string }>("SELECT DISTINCT msg FROM audit WHERE module = 'Books' AND lvl <> 'step'")
  return told.map(({ msg }) => `audit trail: an entry reads "${msg}"`)
}
