// The accountants' registers: the day book sorted by what its lines are, each with the ledgers against it.
import { type Day, slashedDay } from '../toolkit/rules/calendar.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { bookedKinds, type Register, registers } from '../toolkit/rules/records.ts'
import type { Database } from './database.ts'
import { kinds as allKinds, documents } from './documents.ts'
import { type TaxedLine, taxedSales } from './gst.ts'
import { heads } from './heads.ts'
import { documentsIn } from './ledgers.ts'
import { namesOf } from './statements.ts'

const ofAssets: Partial<Record<Register, Register>> = { Purchase: 'Asset Purchase', Sales: 'Asset Sales' }
/** Registers whose documents move money; those of the others say what is owed. */
const ofMoney: readonly Register[] = ['Receipt', 'Payment', 'Investment', 'Withdrawal', 'Deposit', 'Deposit Withdrawal']

const inputTaxes: unknown[] = [heads.inputCgst, heads.inputSgst, heads.inputIgst]

/** The accounts of GST as accountants call them. In the books they may have other names: "Output CGST" or, in those of long ago, "CGST". */
const taxNames = new Map<unknown, string>([
  [heads.inputCgst, 'CGST Input'],
  [heads.inputSgst, 'SGST Input'],
  [heads.inputIgst, 'IGST Input'],
  [heads.cgst, 'CGST Output'],
  [heads.sgst, 'SGST Output'],
  [heads.igst, 'IGST Output'],
])

export interface RegisterLine {
  date: string
  particulars: string
  voucherType: Register
  invoiceNo: string
  debit: number
  credit: number
  /** 0: one of the ledgers against the line above, which isn't counted. */
  tot_stat: 0 | 1
}

/**
 * Returns one of the accountants' registers for a period. `number`: 1 for the first in `registers`, 2 for the second. Empty when there is no such register. Add
 * up only lines with `tot_stat` 1. The lines with 0 below them are the ledgers on the other side.
 */
export async function registerLines(db: Database, number: number, span: { from: Day; to: Day }): Promise<RegisterLine[]> {
  const register = registers[number - 1]
  if (!register) return []
  const namedInBooks = await namesOf(db)
  const nameOf = (posting: Parameters<typeof namedInBooks>[0]) => taxNames.get(posting.head) ?? namedInBooks(posting)
  const later = { Receipt: 1, Payment: -1 }[register as string]
  const kinds = allKinds.filter(kind => {
    const own = bookedKinds[kind].register
    return own && (own === register || ofAssets[own] === register || (later !== undefined && 'money' in documents[kind] && documents[kind].flow === later))
  })
  const found = (await documentsIn(db, span, { kinds })).filter(({ entry: { kind, entry, is_opening }, postings }) => {
    if (entry) return later !== undefined
    const own = bookedKinds[kind].register!
    const isOfAssets = ofAssets[own] !== undefined && postings.some(({ ledger }) => ledger === 'block' || ledger === 'gain')
    return !is_opening && (isOfAssets ? ofAssets[own] : own) === register // with what was open before, nothing was sold and no money moved
  })
  found.sort(({ entry: one }, { entry: other }) => (one.day < other.day ? -1 : one.day > other.day ? 1 : one.doc - other.doc))
  return found.flatMap(({ entry, postings }) => {
    const about = { date: slashedDay(entry.day), voucherType: register, invoiceNo: entry.number ?? '' }
    const line = (particulars: string, debit: number, tot_stat: 0 | 1): RegisterLine => ({
      ...about,
      particulars,
      tot_stat,
      debit: roundMoney(Math.max(debit, 0)),
      credit: roundMoney(Math.max(-debit, 0)),
    })
    const { flow } = documents[entry.kind]
    if (!flow) return postings.map(posting => line(nameOf(posting), posting.debit, 1))
    const side = !entry.entry && !ofMoney.includes(register) ? flow : -flow // 1: the party is debited
    const against = new Map<string, number>()
    const wages = entry.kind === 'payroll' && !entry.entry && postings.find(({ head }) => head === heads.grossSalary)
    for (const posting of postings) {
      if (wages && posting !== wages) continue // what is kept back, and what that leaves him owing, is the employee's
      // What an asset lost stands on the party's side, and so does the input tax that a GST due uses.
      if (posting.debit * side > 0 && posting.ledger !== 'gain' && !inputTaxes.includes(posting.head)) continue
      const name = nameOf(posting)
      against.set(name, (against.get(name) ?? 0) + posting.debit)
    }
    const party = entry.name || entry.narration || against.keys().next().value || ''
    return [line(party, side * entry.total, 1), ...[...against].map(([name, debit]) => line(name, debit, 0))]
  })
}

/**
 * Returns the sales and fee bills of a period as an accountant books them. Each bill has a row that debits the customer, and a row for each ledger that is
 * credited. Another row has the round-off.
 */
export async function salesRegister(db: Database, span: { from: Day; to: Day }) {
  return (await taxedSales(db, span)).flatMap(({ number, day, name, value, lines }, place) => {
    const sum = (figure: (line: TaxedLine) => number) => roundMoney(lines.reduce((total, line) => total + figure(line), 0))
    const sold = [...new Set(lines.map(({ block }) => block))]
    const ledgers: [ledger: string, amount: number][] = [
      ...sold.map(name => [name || 'Sales', sum(({ block, taxable }) => (block === name ? taxable : 0))] as [string, number]),
      ['CGST Output', sum(({ cgst }) => cgst)],
      ['SGST Output', sum(({ sgst }) => sgst)],
      ['IGST Output', sum(({ igst }) => igst)],
    ]
    const left = roundMoney(value - ledgers.reduce((total, [, amount]) => total + amount, 0))
    return [
      { rowType: 'dr', slNo: place + 1, date: day, refNo: number, ledgerDr: name, dr: value, cr: 0 },
      ...ledgers.flatMap(([creditLedger, cr], at) => (cr || !at ? [{ rowType: 'cr', creditLedger, dr: 0, cr }] : [])),
      ...(left > 0 ? [{ rowType: 'roundoff', creditLedger: 'Round Off', dr: 0, cr: left }] : []),
      ...(left < 0 ? [{ rowType: 'roundoff', ledgerDr: left < -1 ? 'Discount Allowed' : 'Round Off', dr: -left, cr: 0 }] : []),
    ]
  })
}
