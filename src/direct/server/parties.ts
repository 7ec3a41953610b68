// Makes a party's ledger as these companies know it: each bill in one line with its tax, its payments, its returns, and journals.
import { type Database, dayPart } from '../../books/database.ts'
import { documents, trades } from '../../books/documents.ts'
import { type LedgerLine, type PartySide, partySides } from '../../books/ledgers.ts'
import { linesOnAccount } from '../../books/pending.ts'
import { returnKinds } from '../../books/returns.ts'
import { withTotals } from '../../server/statements.ts'
import { addDays } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { bookedKinds } from '../../toolkit/rules/records.ts'
import { dateFilter, formatDateSafe, openingFilter } from './ledgers.ts'

type Side = 'debit' | 'credit'
export interface PartyLine extends Pick<LedgerLine, 'date' | 'sort_date' | 'particulars' | 'details' | 'ref' | 'amount'> {
  [mark: string]: unknown
}

/** The texts of the ledger. A bill is on one side, its payments on the other. Programs that read these texts rely on their blanks. */
const words = {
  sale: {
    bill: 'debit',
    says: 'To Sales',
    ref: 'Inv:',
    paid: 'credit',
    money: 'By',
    advance: 'By Advance From Customer',
    back: 'salesReturn',
    came: 'By Sales Return',
    refunded: 'To',
    cameRef: 'Inv:',
  },
  purchase: {
    bill: 'credit',
    says: 'By Purchase',
    ref: 'Purchase :',
    paid: 'debit',
    money: 'To',
    advance: 'To Advance to Supplier',
    back: 'purchaseReturn',
    came: 'To Purchase Return',
    refunded: 'By',
    cameRef: 'Purchase:',
  },
} as const

interface Money {
  at: string
  entry_stat: number
  group_id: number | null
  /** The bill. 0: the party's opening balance, below 0: a journal. */
  inv_id: number
  number: string
  ref_no: string
  discount: number | null
  cash: number
  bank: number
  waived: number
  advance: number
  billed: number
}

const above0 = (amount: string) => `CASE WHEN ${amount} > 0 THEN ${amount} ELSE 0 END`
/**
 * Returns an amount that counts only with a bill's first payment, as the bill's own and what it took of advances. What a later payment settles without money
 * was waived.
 */
const atFirst = (amount: string) => `CASE WHEN d.entry_stat <> 0 THEN 0 ELSE ${above0(amount)} END`
const billed = atFirst('h.inv_amt')
const paidBy = {
  cash: above0('d.in_cash'),
  bank: above0('d.in_bank'),
  waived: `CASE WHEN d.entry_stat <> 0 THEN ${above0('(COALESCE(d.in_credit, 0) - d.in_cash - d.in_bank)')} ELSE 0 END`,
  advance: atFirst('h.adv_inv_amt'),
}
const moneyOf = (trade: PartySide) =>
  `FROM ${documents[trade].header} h JOIN ${documents[trade].money} d ON d.acc_id = h.id AND d.del_flag = 0 WHERE h.del_flag = 0`

/** Returns the payments of a party's bills, and each bill with its first payment. */
const paymentsOf = (db: Database, trade: PartySide, party: number, from: string, before: string) =>
  db.query<Money>(
    `SELECT d.entry_date AS at, d.entry_stat, d.group_id, h.inv_id, COALESCE(h.ref_no, '') AS ref_no, d.discount, ${billed} AS billed,
       COALESCE((SELECT b.inv_num FROM ${trades[trade].bill} b WHERE b.id = h.inv_id), '') AS number,
       ${Object.entries(paidBy).map(([name, amount]) => `${amount} AS ${name}`)}
     ${moneyOf(trade)} AND h.cus_id = ? AND ${dateFilter('d.entry_date')} ORDER BY d.entry_date, d.id`,
    party,
    from,
    before,
  )

/**
 * Returns a function that gives the balance which a party's ledger has before a day, below 0 on the credit side. `party`: the only party that it is for; without
 * it, it is for all. The database adds it up: a walk-in customer may have a hundred thousand bills.
 */
export async function balancesBefore(db: Database, trade: PartySide, day: string, party?: number) {
  const { back, bill } = words[trade]
  const { header, refund } = returnKinds[back]
  const [which, asked] = party === undefined ? ['', [day]] : ['AND h.cus_id = ?', [day, party]]
  const rows = await db.query<{ party: number; left: number }>(
    `SELECT party, SUM(owed) AS "left" FROM (
       SELECT h.cus_id AS party, ${[billed, ...Object.values(paidBy)].join(' - ')} AS owed ${moneyOf(trade)} AND ${openingFilter('d.entry_date')} ${which}
       UNION ALL SELECT h.cus_id, -a.in_credit FROM ${header} h JOIN ${refund} a ON a.sales_rt_id = h.id AND a.del_flag = 0
       WHERE h.del_flag = 0 AND ${openingFilter('h.salesrt_date')} ${which}
       UNION ALL SELECT h.cus_id, -h.credit FROM ${linesOnAccount(trade)} h WHERE ${openingFilter('h.jv_date')} ${which}
     ) entries GROUP BY party`,
    ...asked,
    ...asked,
    ...asked,
  )
  const known = new Map(rows.map(row => [row.party, bill === 'debit' ? row.left : -row.left]))
  return (party: number) => known.get(party) ?? 0
}

/**
 * Returns a function that takes a party's id. It returns what the party's documents with entries in a period come to: 0 when the ledger has only a balance from
 * before, and undefined when it is empty.
 */
export async function partiesIn(db: Database, from: string, to: string) {
  const span = [from, addDays(to, 1)]
  const active = new Map<number, number>()
  const before: ((party: number) => number)[] = []
  for (const trade of Object.keys(partySides) as PartySide[]) {
    const rows = await db.query<{ party: number; amount: number }>(
      `SELECT party, SUM(amount) AS amount FROM (
         SELECT h.cus_id AS party, h.inv_amt AS amount ${moneyOf(trade)} AND ${dateFilter('d.entry_date')}
         UNION ALL SELECT h.cus_id, h.grand_tot_amt FROM ${returnKinds[words[trade].back].header} h WHERE h.del_flag = 0 AND ${dateFilter('h.salesrt_date')}
         UNION ALL SELECT h.cus_id, h.amount FROM ${linesOnAccount(trade)} h WHERE ${dateFilter('h.jv_date')}
       ) entries GROUP BY party`,
      ...span,
      ...span,
      ...span,
    )
    for (const { party, amount } of rows) active.set(party, roundMoney((active.get(party) ?? 0) + amount))
    before.push(await balancesBefore(db, trade, from))
  }
  return (party: number) => active.get(party) ?? (before.some(balanceOf => roundMoney(balanceOf(party)) !== 0) ? 0 : undefined)
}

async function billLines(db: Database, trade: PartySide, party: number, from: string, before: string) {
  const { bill, says, paid, money, advance, ref } = words[trade]
  const lines: Record<Side, PartyLine[]> = { debit: [], credit: [] }
  const { source, invs_type } = bookedKinds[trade]
  for (const row of await paymentsOf(db, trade, party, from, before)) {
    const isBill = row.inv_id > 0
    const record = row.inv_id < 0 ? { source: bookedKinds.journal.source, jv_id: -row.inv_id } : { source, inv_id: row.inv_id, invs_type }
    const add = (side: Side, particulars: string, amount: number) =>
      amount > 0 &&
      lines[side].push({
        date: formatDateSafe(row.at),
        sort_date: row.at,
        particulars,
        details: '',
        ref: isBill ? `${ref}${row.inv_id}` : row.ref_no,
        number: row.number,
        amount,
        ...record,
        entry_stat: row.entry_stat ? 1 : 0,
        pay_group_id: row.group_id || 0,
      })
    add(paid, `${money} Cash in Hand`, row.cash)
    add(paid, `${money} Cash at Bank`, row.bank)
    add(paid, `${money} ${row.discount ? 'Discount' : 'Settlement'}`, roundMoney(row.waived))
    add(paid, advance, row.advance)
    add(bill, isBill ? says : `${says.slice(0, 2)} ${row.inv_id ? 'Journal' : 'Opening Balance'}`, row.billed)
  }
  return lines
}

async function returnLines(db: Database, trade: PartySide, party: number, from: string, before: string) {
  const { bill, paid, back, came, refunded, cameRef } = words[trade]
  const lines: Record<Side, PartyLine[]> = { debit: [], credit: [] }
  const { header, refund, number: named } = returnKinds[back]
  const returned = bookedKinds[back]
  const goods = await db.query<{ id: number; at: string; number: string; inv_id: number; in_cash: number; in_bank: number; in_credit: number }>(
    `SELECT r.id, r.salesrt_date AS at, COALESCE(r.${named}, '') AS number, r.inv_id, a.in_cash, a.in_bank, a.in_credit FROM ${header} r JOIN ${refund} a ON a.sales_rt_id = r.id AND a.del_flag = 0
     WHERE r.cus_id = ? AND r.del_flag = 0 AND ${dateFilter('r.salesrt_date')} ORDER BY ${dayPart('r.salesrt_date')}, r.id`,
    party,
    from,
    before,
  )
  // Goods that came back are owed no more; what was refunded for them is.
  for (const { id, at, number, inv_id, in_cash, in_bank, in_credit } of goods) {
    const add = (side: Side, particulars: string, amount: number) =>
      amount > 0 &&
      lines[side].push({
        date: formatDateSafe(at),
        sort_date: at,
        particulars,
        details: '',
        ref: `${cameRef}${inv_id}`,
        number,
        amount: roundMoney(amount),
        source: returned.source,
        entry_stat: 0,
        [returned.id!]: id,
      })
    add(paid, came, in_cash + in_bank + in_credit)
    add(bill, `${refunded} Cash in Hand`, in_cash)
    add(bill, `${refunded} Cash at Bank`, in_bank)
  }
  return lines
}

/** Returns the journal lines that name no bill. */
async function journalLines(db: Database, trade: PartySide, party: number, from: string, before: string) {
  const lines: Record<Side, PartyLine[]> = { debit: [], credit: [] }
  const rows = await db.query<{ dr_cr: number; amount: number; jv_id: number; vch_no: string; jv_date: string }>(
    `SELECT dr_cr, amount, jv_id, vch_no, jv_date FROM ${linesOnAccount(trade)} l WHERE cus_id = ? AND ${dateFilter('jv_date')} ORDER BY jv_date, id`,
    party,
    from,
    before,
  )
  for (const { dr_cr, amount, jv_id, vch_no, jv_date } of rows)
    lines[dr_cr ? 'debit' : 'credit'].push({
      date: formatDateSafe(jv_date),
      sort_date: jv_date,
      particulars: dr_cr ? 'To Journal' : 'By Journal',
      details: '',
      ref: vch_no,
      number: vch_no,
      amount,
      source: bookedKinds.journal.source,
      jv_id,
      entry_stat: 0,
    })
  return lines
}

/**
 * Returns a party's ledger in a period, with its totals. `categ`: 0 as a customer, 1 as a supplier, 2 as both. `withBefore`: true adds a line with the balance
 * from before. With false, that balance is only in `opening`.
 */
export async function partyAccount(
  db: Database,
  { per_id, categ, from, to }: { per_id?: unknown; categ?: unknown; from?: string; to?: string },
  withBefore: boolean,
) {
  const party = Number(per_id) || 0
  const trades = ([['sale'], ['purchase'], Object.keys(partySides)][Number(categ) || 0] ?? ['sale']) as PartySide[]
  const lines: Record<Side, PartyLine[]> = { debit: [], credit: [] }
  let before = 0
  for (const trade of trades) {
    const span = [from || '0000-01-01', to ? addDays(to, 1) : '9999-12-31'] as const
    for (const linesOf of [billLines, returnLines, journalLines]) {
      const own = await linesOf(db, trade, party, ...span)
      for (const side of ['debit', 'credit'] as const) lines[side].push(...own[side])
    }
    if (from) before += (await balancesBefore(db, trade, from, party))(party)
  }
  const opening = roundMoney(before)
  return withBefore ? ledgerWithTotals('Customer', party, lines, opening) : { ...ledgerWithTotals('Customer', party, lines, 0), opening }
}

/** Returns a ledger with the totals of both sides. `before`: the balance from before the period, below 0 on the credit side. It becomes the first line. */
export function ledgerWithTotals(per_name: string, per_id: number, { debit, credit }: Record<Side, PartyLine[]>, before: number) {
  const brought = { date: '', sort_date: '', details: '', ref: '', amount: Math.abs(before), source: 'opening', isBalance: true as const }
  const debitRows = before > 0 ? [{ ...brought, particulars: 'To Balance B/D' }, ...debit] : debit
  const creditRows = before < 0 ? [{ ...brought, particulars: 'By Balance B/D' }, ...credit] : credit
  return { per_id, per_name, ord_id: null, status: 0, ...withTotals(debitRows, creditRows) }
}
