import type { Database } from '../../src/books/database.ts'
import { balanceSheet, resultParts, trialBalance } from '../../src/books/statements.ts'
import type { Year } from '../../src/books/years.ts'
import { netResult } from '../../src/frame/rules/net-result.ts'

/** The statements of books that remember their answers, for several subjects go through their years. */
const known = new WeakMap<Database, ReturnType<typeof workedOut>>()

/** Returns the result, trial balance and balance sheet of each year, worked out as their screens do. */
export function everyYear(db: Database) {
  const years = known.get(db) ?? workedOut(db)
  known.set(db, years)
  return years
}

async function workedOut(db: Database) {
  const found = []
  let before = { profit: 0, loss: 0 }
  for (const year of await db.query<Year>('SELECT * FROM fy_mas WHERE del_flag = 0 ORDER BY from_dt')) {
    const span = { from: year.from_dt, to: year.to_dt }
    const result = netResult(await resultParts(db, span))
    found.push({ ...year, span, before, result, trial: await trialBalance(db, span, before), assets: await balanceSheet(db, span, before) })
    before = result
  }
  return found
}
