import type { Database } from '../../src/books/database.ts'
import { CAPITAL } from '../../src/books/documents.ts'
import type { Ledger } from '../../src/books/statements.ts'
import { lockOn } from '../../src/books/years.ts'
import { compareMoney, money } from '../../src/toolkit/rules/inr.ts'
import { everyYear } from './years.ts'

type Statements = Awaited<ReturnType<typeof everyYear>>[number]

/** The lines with each owner and his amount, which are in the name of the capital's ledger. */
const owners = ({ kind, id, name }: Ledger) => (kind === 'investment' && id === CAPITAL ? name.split('\n').slice(1) : [])

/** The figures of a year's statements, by ledger and owner. Names may change, so each has its id as key. */
export function figuresOf({ result, trial, assets }: Statements) {
  const found = new Map([['result', { name: 'the result', amount: result.profit - result.loss }]])
  for (const ledger of [...trial.filter(({ kind }) => kind !== 'stock'), ...assets.filter(({ kind }) => kind === 'stock')]) {
    found.set(`${ledger.kind} ${ledger.id}`, { name: ledger.name.split('\n')[0]!, amount: ledger.debit })
    for (const [place, owner] of owners(ledger).entries()) {
      const [name = '', amount] = owner.trim().split(/ - (?=[^ ]+$)/)
      found.set(`owner ${place}`, { name, amount: Number(amount) })
    }
  }
  return found
}

/** Finds locked years whose figures differ from those in `first`, the same books as they began. Such years must stay, whatever happens later. */
export async function lockedYears(db: Database, first?: Database) {
  if (!first) return []
  const found: string[] = []
  const now = new Map((await everyYear(db)).map(year => [year.id, year]))
  for (const before of await everyYear(first)) {
    if (!(await lockOn(first, before.to_dt)) || !(await lockOn(db, before.to_dt))) continue
    const [was, is] = [figuresOf(before), figuresOf(now.get(before.id)!)]
    for (const what of new Set([...was.keys(), ...is.keys()])) {
      const [one, other] = [was.get(what)?.amount ?? 0, is.get(what)?.amount ?? 0]
      const { name } = (is.get(what) ?? was.get(what))!
      if (compareMoney(one, other) !== 0) found.push(`${before.fy} is locked, but ${name} went from ${money(one)} to ${money(other)}`)
    }
  }
  return found
}
