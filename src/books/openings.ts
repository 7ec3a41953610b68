// Openings: what a company brings along from before it kept its books here. They say what parties owed or had paid, what ledgers held, and loans. Each party or
// ledger has one, and a new one takes its place. Once something was paid or used of an opening, it stays as it is.
import type { Day } from '../toolkit/rules/calendar.ts'
import { compareMoney, money, roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { advanceKind, advanceNumber, deleteAdvance } from './advances.ts'
import { rebook } from './balances.ts'
import type { Database } from './database.ts'
import { CAPITAL, type OtherLedger } from './documents.ts'
import { type GroupRole, groupsFor, heads } from './heads.ts'
import { moment } from './money.ts'
import { updateDueCosts } from './statutory.ts'
import { lockOn, needOpenYear } from './years.ts'

/* ---- of parties ---- */

export interface Opening {
  side: PartySide
  debit: number
  credit: number
  date: Day
}
export type PartySide = keyof typeof sides

/** The two sides mirror each other: a customer's debit is an old bill, a supplier's is an advance. */
const sides = {
  sales: { kind: 'sale', header: 'acc_mas', money: 'acc_det', owed: 'debit', paid: 'credit', advance: heads.advanceReceived },
  purchase: { kind: 'purchase', header: 'pur_acc_mas', money: 'pur_acc_det', owed: 'credit', paid: 'debit', advance: heads.advancePaid },
} as const

/** A party's opening on a side; 0 where there is none. */
export interface PartyOpening {
  cus_id: number
  debit: number
  credit: number
  date: Day
  /** Above 0: something was paid or used of it. */
  debit_used: number
  credit_used: number
}

/** Returns the opening balances of all parties on one side, sales or purchases. `cus_id`: only that of this party. */
export async function partyOpenings(db: Database, side: PartySide, cus_id?: number): Promise<PartyOpening[]> {
  const { header, money, owed, paid, advance } = sides[side]
  const one = cus_id === undefined ? '' : `AND cus_id = ${Number(cus_id) || 0}`
  return db.query<PartyOpening>(
    `SELECT cus_id, MAX(day) AS date, ROUND(SUM(${owed}), 2) AS ${owed}, ROUND(SUM(${paid}), 2) AS ${paid},
       MAX(${owed}_used) AS ${owed}_used, MAX(${paid}_used) AS ${paid}_used FROM (
       SELECT cus_id, date AS day, inv_amt AS ${owed}, 0 AS ${paid}, 0 AS ${paid}_used,
         (SELECT COUNT(*) FROM ${money} m WHERE m.acc_id = h.id AND m.entry_stat = 1 AND m.del_flag = 0) AS ${owed}_used
       FROM ${header} h WHERE inv_id = 0 AND del_flag = 0 ${one}
       UNION ALL SELECT cus_id, adv_date, 0, adv_amt, CASE WHEN adv_amt - rem_adv_amt >= 0.005 THEN 1 ELSE 0 END, 0
       FROM adv_pay WHERE opening = 1 AND per_sub_id = ${advance} AND del_flag = 0 ${one}
     ) o GROUP BY cus_id ORDER BY cus_id`,
  )
}

const isUsed = (opening: PartyOpening) => opening.debit_used > 0 || opening.credit_used > 0

/** Returns why an opening can't be changed, such as "money was received for it". Empty when it can be changed. */
export function whyUsed(side: PartySide, opening: PartyOpening) {
  if (!isUsed(opening)) return ''
  const isOwed = opening[`${sides[side].owed}_used`] > 0
  if (isOwed) return side === 'sales' ? 'money was received for it' : 'a payment was made for it'
  return 'its advance is used in a bill'
}

/**
 * Saves a party's opening balance on one side, sales or purchases. An earlier one is replaced. Does nothing when debit and credit are 0. Throws a `Refusal`
 * when both are above 0, or when the earlier balance was paid or used.
 */
export async function saveOpening(db: Database, cus_id: number, opening: Opening) {
  const { kind, header, money: rows, owed, paid, advance } = sides[opening.side]
  const amounts = { owed: roundMoney(opening[owed] || 0), paid: roundMoney(opening[paid] || 0) }
  if (amounts.owed > 0 && amounts.paid > 0) throw new Refusal('Enter the opening balance as debit or as credit, not both')
  if (amounts.owed <= 0 && amounts.paid <= 0) return
  const [before] = await partyOpenings(db, opening.side, cus_id)
  if (before && before[owed] === amounts.owed && before[paid] === amounts.paid && (isUsed(before) || before.date === opening.date)) return
  if (before) await removeOpening(db, cus_id, opening.side)

  if (amounts.owed > 0) {
    await rebook(db, kind, null, async () => {
      const id = await db.insert(header, { inv_id: 0, cus_id, date: opening.date, inv_amt: amounts.owed })
      await db.insert(rows, { acc_id: id, in_credit: amounts.owed, entry_stat: 0, entry_date: moment(opening.date) })
      return id
    })
    return
  }
  await rebook(db, advanceKind({ per_sub_id: advance }), null, async () => {
    const amount = amounts.paid
    const id = await db.insert('adv_pay', { cus_id, opening: 1, per_sub_id: advance, adv_date: opening.date, adv_amt: amount, rem_adv_amt: amount })
    await db.update('adv_pay', { id }, { adv_no: advanceNumber(opening.date, id), description: 'Opening balance' })
    await db.insert('adv_det', { adv_id: id, entry_stat: 0, entry_date: moment(opening.date) })
    return id
  })
}

/** Deletes a party's opening balance on one side, sales or purchases. Throws a `Refusal` when there is none, or when it was paid or used. */
export async function removeOpening(db: Database, cus_id: number, side: PartySide) {
  const { kind, header, advance } = sides[side]
  const [opening] = await partyOpenings(db, side, cus_id)
  if (!opening) throw new Refusal('This opening balance no longer exists')
  const why = whyUsed(side, opening)
  if (why) throw new Refusal(`The opening balance is used: ${why}`)
  for (const { id } of await db.find<{ id: number }>(header, { cus_id, inv_id: 0, del_flag: 0 }))
    await rebook(db, kind, id, () => db.update(header, { id }, { del_flag: 1 }))
  for (const { id } of await db.find('adv_pay', { cus_id, opening: 1, per_sub_id: advance, del_flag: 0 })) await deleteAdvance(db, id)
}

/* ---- of ledgers ---- */

/** Heads without an opening of their own: the bank has it by its accounts, debts and advances by their parties, and of the others nobody could settle it. */
const openedElsewhere = [
  heads.bank,
  heads.debtors,
  heads.purchaseCreditors,
  heads.expenseCreditors,
  heads.otherReceivables,
  heads.advancePaid,
  heads.advanceReceived,
  heads.employeeAdvance,
]
const headsOf = (...of: GroupRole[]) =>
  `SELECT 'head' AS ledger, p.id, p.p_name AS name, s.descr AS "group", p.status AS isDebit, p.id AS place FROM per_mas p JOIN acc_sub_map s ON s.id = p.acc_map_id
   WHERE p.del_flag = 0 AND p.acc_map_id IN ${groupsFor(...of)} AND p.id NOT IN (${openedElsewhere})`

/** Returns SQL for the bank accounts. Each has one opening, whether money was there or the account was overdrawn. */
const banks = (group: string, isDebit: 0 | 1) =>
  `SELECT 'bank' AS ledger, id, org_bank_name AS name, '${group}' AS "group", ${isDebit} AS isDebit, 0 AS place FROM org_bank WHERE del_flag = 0`

/** The ledgers of each kind that have an opening of their own. */
const ledgerLists = {
  fixed_assets: `SELECT 'block' AS ledger, id, block_name AS name, 'Asset Blocks' AS "group", 1 AS isDebit, 0 AS place FROM block_mas WHERE del_flag = 0
    UNION ALL ${headsOf('fixedAssets')}`,
  current_assets: `${banks('Bank Accounts', 1)} UNION ALL ${headsOf('assets')}`,
  liabilities: `${headsOf('liabilities', 'capital', 'loans')} UNION ALL ${banks('Overdrawn Bank Accounts', 0)}`,
  owner_fund: `SELECT 'fund' AS ledger, id, fund_name AS name, '' AS "group", 0 AS isDebit, 0 AS place FROM owner_fund_mas WHERE del_flag = 0`,
  /** For a year that has begun in other books. */
  expense: headsOf('directExpenses', 'indirectExpenses'),
}
export type OpeningKind = keyof typeof ledgerLists
export const isOpeningKind = (kind: unknown): kind is OpeningKind => Object.hasOwn(ledgerLists, String(kind))

interface OpenLedger {
  ledger: 'head' | 'bank' | OtherLedger
  id: number
  name: string
  group: string
  isDebit: number
}
interface OpenedLedger {
  id: number
  ledger: string
  ledger_id: number
  amt: number
  op_date: Day
}

export interface LedgerOpening extends OpenLedger {
  /** "bank:3" */
  key: string
  /** The sum of the openings. */
  existing: number
  /** `locked` says why an opening can't be changed, and is empty when it can. */
  entries: { id: number; date: Day; amt: number; locked: string }[]
}

/** Returns an amount as it is stored, and back: that of an overdrawn bank account is below 0. */
const keptAs = ({ ledger, isDebit }: OpenLedger, amount: number) => (ledger === 'bank' && !isDebit ? 0 - amount : amount)

async function whyLocked(db: Database, { ledger, ledger_id, amt, op_date }: OpenedLedger) {
  const lock = await lockOn(db, op_date)
  if (lock || ledger !== 'block') return lock
  const [block] = await db.find('block_mas', { id: ledger_id })
  return block && compareMoney(block.blk_amt, amt) < 0 ? 'Assets of this block were sold or taken out' : ''
}

/** Returns all ledgers of a kind, each with its openings, if any. They are sorted by their groups. */
export async function ledgerOpenings(db: Database, kind: OpeningKind): Promise<LedgerOpening[]> {
  const ledgers = await db.query<OpenLedger>(`SELECT * FROM (${ledgerLists[kind]}) l ORDER BY "group", place, id`)
  const opened = await db.query<OpenedLedger>('SELECT * FROM opening_mas WHERE del_flag = 0 ORDER BY op_date, id')
  const rows: LedgerOpening[] = []
  for (const ledger of ledgers) {
    const own = opened.filter(row => row.ledger === ledger.ledger && row.ledger_id === ledger.id)
    const entries = []
    for (const row of own) entries.push({ id: row.id, date: row.op_date, amt: keptAs(ledger, row.amt), locked: await whyLocked(db, row) })
    rows.push({ ...ledger, key: `${ledger.ledger}:${ledger.id}`, existing: roundMoney(entries.reduce((sum, { amt }) => sum + amt, 0)), entries })
  }
  return rows
}

/**
 * Saves openings of ledgers. Earlier ones are replaced. `key`: the ledger, such as "bank:3". `amount`: above 0 on the ledger's usual side. Throws a `Refusal`
 * when an amount is 0, or when an earlier opening is locked.
 */
export async function saveLedgerOpenings(db: Database, kind: OpeningKind, op_date: Day, rows: readonly { key: string; amount: number }[], created_usr: number) {
  await needOpenYear(db, op_date)
  const ledgers = new Map((await ledgerOpenings(db, kind)).map(row => [row.key, row]))
  for (const { key, amount } of rows) {
    const known = ledgers.get(key)
    if (!known) throw new Refusal('One of these ledgers no longer exists')
    const { ledger, id: ledger_id, name, entries, existing } = known
    const amt = roundMoney(amount || 0)
    if (!amt || (amt < 0 && ledger === 'block')) throw new Refusal(`${name}: enter an amount above 0`)
    if (existing === amt && entries.length === 1 && entries[0]!.date === op_date) continue
    // What was sold of a block is gone from it, whatever was opened.
    for (const { id, locked } of entries) await removeLedgerOpening(db, id, `${name}: ${locked}`)
    await rebook(db, 'opening', null, () => db.insert('opening_mas', { ledger, ledger_id, amt: keptAs(known, amt), op_date, created_usr }))
  }
  await updateDueCosts(db, op_date)
}

/**
 * Deletes the opening `id` of a ledger. Throws a `Refusal` when its year is closed or its assets were sold. `why`: the message for that, if the usual one
 * doesn't fit.
 */
export async function removeLedgerOpening(db: Database, id: number, why?: string) {
  const [row] = await db.find('opening_mas', { id, del_flag: 0 })
  if (!row) throw new Refusal('This opening balance no longer exists')
  const locked = await whyLocked(db, row)
  if (locked) throw new Refusal(why ?? locked)
  await rebook(db, 'opening', id, () => db.update('opening_mas', { id }, { del_flag: 1 }))
  await updateDueCosts(db, row.op_date)
}

/* ---- of capital and loans ---- */

export interface InvestOpening {
  op_id: number
  invest_type: number
  invest_type_name: string
  investor_id: number
  investor_name: string
  op_date: Day
  amt: number
  /** What is left of the amount. */
  os_amt: number
  invest_descr: string
  /** Why the opening can't be changed; empty when it can. */
  locked: string
}

/** Returns the openings of owners' capital and of loans. */
export async function investOpenings(db: Database): Promise<InvestOpening[]> {
  const rows = await db.query<InvestOpening & { drawn: number }>(
    `SELECT m.id AS op_id, m.invest_type, t.invest_type_name, m.investor_id, m.investor_name, m.invest_date AS op_date, m.opening_amt AS amt, m.invest_amt AS os_amt,
       m.invest_descr, (SELECT COUNT(*) FROM withdrawal_mas w WHERE w.invest_own_id = m.id AND w.del_flag = 0) AS drawn
     FROM invest_mas m JOIN invest_type_mas t ON t.id = m.invest_type WHERE m.opening_amt > 0 AND m.del_flag = 0 ORDER BY m.invest_type, m.investor_name, m.id`,
  )
  const found = []
  for (const { drawn, ...row } of rows) {
    const used = row.invest_type === CAPITAL ? 'a withdrawal was made from it' : 'a repayment was made for it'
    // Where an owner's capital is one sum, a withdrawal may name another of his entries.
    const isDrawn = drawn > 0 || compareMoney(row.amt, row.os_amt) > 0
    found.push({ ...row, locked: isDrawn ? used : await lockOn(db, row.op_date) })
  }
  return found
}

const sameText = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase()

/**
 * Saves the opening of an owner's capital or of a loan. `op_id`: the opening to change. With 0 an earlier opening of the same owner or lender is changed, if
 * any. Returns false when nothing has changed. Throws a `Refusal` when money was taken out or paid back already.
 */
export async function saveInvestOpening(db: Database, sent: Omit<InvestOpening, 'invest_type_name' | 'os_amt' | 'locked'>, created_usr: number) {
  const { op_id, invest_type, investor_id, investor_name, op_date, invest_descr } = sent
  const amt = roundMoney(sent.amt || 0)
  if (amt <= 0) throw new Refusal('Enter the opening amount')
  if (invest_type === CAPITAL ? !investor_id : !investor_name.trim()) throw new Refusal(invest_type === CAPITAL ? 'Whose capital is it?' : 'Who gave the loan?')
  await needOpenYear(db, op_date)
  const all = await investOpenings(db)
  const namesake = all.find(
    row => row.invest_type === invest_type && (investor_id ? row.investor_id === investor_id : !row.investor_id && sameText(row.investor_name, investor_name)),
  )
  const before = op_id ? all.find(row => row.op_id === op_id) : namesake
  if (op_id && !before) throw new Refusal('This opening no longer exists')
  if (namesake && namesake !== before) throw new Refusal(`${investor_name} already has an opening of ₹ ${money(namesake.amt)}`)
  const record = { invest_type, investor_id, investor_name: investor_name.trim(), invest_date: op_date, opening_amt: amt, invest_amt: amt, invest_descr }
  if (before) {
    const { invest_type, investor_id, investor_name, op_date: invest_date, amt: opening_amt, invest_descr } = before
    const was = { invest_type, investor_id, investor_name, invest_date, opening_amt, invest_amt: opening_amt, invest_descr }
    if (JSON.stringify(was) === JSON.stringify(record)) return false
    if (before.locked) throw new Refusal(`The opening of ${investor_name} is used: ${before.locked}`)
  }
  await rebook(db, 'investment', before?.op_id ?? null, async () => {
    if (before) await db.update('invest_mas', { id: before.op_id }, record)
    return before?.op_id ?? (await db.insert('invest_mas', { ...record, created_usr }))
  })
  return true
}

/** Deletes the opening of an owner's capital or of a loan. Throws a `Refusal` when money was taken out or paid back, or when its year is closed. */
export async function removeInvestOpening(db: Database, op_id: number) {
  const found = (await investOpenings(db)).find(row => row.op_id === op_id)
  if (!found) throw new Refusal('This opening no longer exists')
  if (found.locked) throw new Refusal(`This opening is used: ${found.locked}`)
  await rebook(db, 'investment', op_id, () => db.update('invest_mas', { id: op_id }, { del_flag: 1 }))
}
