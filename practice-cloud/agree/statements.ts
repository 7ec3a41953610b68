import { bankBalances } from '../../src/books/banks.ts'
import type { Database } from '../../src/books/database.ts'
import { CAPITAL } from '../../src/books/documents.ts'
import { heads } from '../../src/books/heads.ts'
import { documentsIn, ledgerAccount, ledgerLines, type PartySide, partySides } from '../../src/books/ledgers.ts'
import { type Ledger, namesOf } from '../../src/books/statements.ts'
import { costOfGoods } from '../../src/server/analytics.ts'
import { compareMoney, money, sumOf } from '../../src/toolkit/rules/inr.ts'
import { everyYear } from './years.ts'

const nobodys: number[] = [heads.otherReceivables, heads.advanceReceived, heads.advancePaid]

/**
 * Finds faults in each year's statements: both sides must be equal, goods must cost what the trading account has for them, and each ledger must close with the
 * figure on its line.
 */
export async function statements(db: Database) {
  const found: string[] = []
  const nameOf = await namesOf(db)
  const closed = new Map<string, number>()
  for (const { fy, span, before, result, trial, assets } of await everyYear(db)) {
    const compare = (what: string, one: number, other: number) => {
      if (compareMoney(one, other) !== 0) found.push(`${fy}, ${what}: ${money(one)} against ${money(other)}`)
    }
    const sum = (lines: { debit: number }[]) => lines.reduce((total, { debit }) => total + debit, 0)
    compare('debit and credit of the trial balance', sum(trial.filter(({ debit }) => debit > 0)), -sum(trial.filter(({ debit }) => debit < 0)))
    compare('what the balance sheet leaves and the result', sum(assets), result.profit - result.loss)

    const atBank = trial.filter(({ kind, id }) => kind === 'head' && id === heads.bank)
    const accounts = await bankBalances(db, span.to)
    compare('Cash At Bank and the accounts', sum(atBank), sumOf(accounts.map(({ amount }) => amount)))
    const isSpentOnGoods = ({ group: { acc_main_id, stat } }: Ledger) => acc_main_id === 2 && stat === 0
    compare('cost of goods and its lines in the trading account', await costOfGoods(db, span), sum(trial.filter(isSpentOnGoods)))

    const all = await documentsIn(db, span)
    const total = (lines: { amount: number }[]) => lines.reduce((sum, { amount }) => sum + amount, 0)
    const posted = all.flatMap(({ postings }) => postings)
    const parties = new Set(posted.map(({ party }) => party))
    for (const [side, { heads: own }] of Object.entries(partySides)) {
      const ledgers = [...parties].filter(Boolean).map(id => ledgerLines({ kind: 'party', id, sides: [side as PartySide] }, all, nameOf))
      // A journal may post accrued income, or an advance on account, without naming a party.
      const owed = posted.filter(({ head, party }) => (own as number[]).includes(head ?? 0) && (party > 0 || !nobodys.includes(head ?? 0)))
      compare(
        `${side} ledgers of the parties and their heads`,
        total(ledgers.flatMap(({ debit }) => debit)) - total(ledgers.flatMap(({ credit }) => credit)),
        sum(owed),
      )
    }
    for (const { kind, id, name, debit, group } of [...trial.filter(({ kind }) => kind !== 'stock'), ...assets.filter(({ kind }) => kind === 'stock')]) {
      const key = { kind, id }
      const isOwners = kind === 'stock' || kind === 'surplus' || (kind === 'investment' && id === CAPITAL)
      const lines = isOwners ? await ledgerAccount(db, key, span, before) : ledgerLines(key, all, nameOf)
      const opening = isOwners || group.acc_main_id !== 1 ? 0 : (closed.get(`${kind} ${id}`) ?? 0)
      const closing = opening + total(lines.debit) - total(lines.credit)
      // The cost of goods isn't rounded line by line: the stock's ledger and its value may differ by half a paisa, and by another one where a year begins.
      if (kind !== 'stock' || Math.abs(closing - debit) > 0.011) compare(`ledger and line of ${name}`, closing, debit)
      closed.set(`${kind} ${id}`, debit)
    }
  }
  return found
}
