import type { Database } from '../../src/books/database.ts'
import { CAPITAL } from '../../src/books/documents.ts'
import type { Ledger } from '../../src/books/statements.ts'
import { lockOn } from '../../src/books/years.ts'
import { compareMoney, money } from '../../src/toolkit/rules/inr.ts'
import { everyYear } from './years.ts'

/** The value of the stock, and with it the owners' part, still follows what is changed in products. */
const isKept = ({ kind, id }: Ledger) => kind !== 'stock' && kind !== 'surplus' && !(kind === 'investment' && id === CAPITAL)

/** A year that was locked keeps what its ledgers held, whatever happens later. */
export async function lockedYears(db: Database, first?: Database) {
  if (!first) return []
  const found: string[] = []
  const now = new Map((await everyYear(db)).map(year => [year.id, year.trial]))
  for (const { id, fy, to_dt, trial } of await everyYear(first)) {
    if (!(await lockOn(first, to_dt)) || !(await lockOn(db, to_dt))) continue
    const [was, is] = [trial, now.get(id)!].map(ledgers => new Map(ledgers.filter(isKept).map(ledger => [`${ledger.kind} ${ledger.id}`, ledger])))
    for (const ledger of new Set([...was!.keys(), ...is!.keys()])) {
      const [before, after] = [was!.get(ledger), is!.get(ledger)]
      const [one, other] = [before?.debit ?? 0, after?.debit ?? 0]
      if (compareMoney(one, other) !== 0) found.push(`${fy} is locked, but ${(after ?? before)!.name} went from ${money(one)} to ${money(other)}`)
    }
  }
  return found
}
