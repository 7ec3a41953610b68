// Advances: money paid before the bill it belongs to. `rem_adv_amt` is what no bill has used yet.
import type { Day } from '../toolkit/rules/calendar.ts'
import { few } from '../toolkit/rules/counted.ts'
import { compareMoney, money, roundMoney, sumOf } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { allocate } from '../toolkit/rules/received.ts'
import { rebook } from './balances.ts'
import { type Database, dayPart } from './database.ts'
import { documents, entriesOf, type Paid } from './documents.ts'
import { advanceSides, heads } from './heads.ts'
import { type Split, writeSplit } from './money.ts'

export interface Advance {
  id: number
  adv_no: string
  adv_date: Day
  adv_amt: number
  rem_adv_amt: number
  cus_id: number
  /** The head of this kind of advances, such as `heads.advancePaid`. */
  per_sub_id: number
  /** 1: towards an expense. */
  adv_stat: number
}

export interface NewAdvance extends Split {
  adv_date: Day
  per_sub_id: number
  cus_id?: number
  adv_name?: string
  /** 1: towards an expense. */
  adv_stat?: number
  description?: string
  /** The bill whose overpayment made the advance. */
  inv_id?: number
}

/** Returns the kind of document that an advance is: money towards an expense, to an employee, from a customer, or to a supplier. */
export function advanceKind({ per_sub_id, adv_stat }: Pick<NewAdvance, 'per_sub_id' | 'adv_stat'>): Paid {
  if (adv_stat) return 'prepaid'
  if (per_sub_id === heads.employeeAdvance) return 'employeeAdvance'
  return per_sub_id === heads.advanceReceived ? 'advanceReceived' : 'advancePaid'
}
export const advanceNumber = (day: Day, id: number) => `ADV/${day.slice(2, 4)}/${id}`
const used = ({ adv_amt, rem_adv_amt }: Advance) => roundMoney(adv_amt - rem_adv_amt)

/** Returns the advance with this id; throws when it no longer exists. */
export async function findAdvance(db: Database, id: number) {
  const [advance] = await db.query<Advance>('SELECT * FROM adv_pay WHERE id = ? AND del_flag = 0', id)
  if (!advance) throw new Refusal('This advance no longer exists')
  return advance
}

/**
 * Returns SQL for the name on an advance: of a party, an employee, or the expense for which it was paid. `row`: the alias of the table `adv_pay` in the query.
 */
export const advanceNameSql = (row: string) => `CASE WHEN ${row}.adv_stat = 1 THEN ${row}.adv_name
  WHEN ${row}.per_sub_id = ${heads.employeeAdvance} THEN (SELECT e.emp_name FROM emp_mas e WHERE e.id = ${row}.cus_id)
  ELSE (SELECT c.cus_name FROM cus_mas c WHERE c.id = ${row}.cus_id) END`

/** SQL for the lines of journals that give money of advances back to its party, each with the last advance that it took from. */
export const givenBack = `(SELECT j.id AS jv_id, j.vch_no AS number, j.jv_date AS day, l.head, l.ref_party_id AS cus_id, l.ref_acc_id AS adv_id, l.amount
  FROM jv_det l JOIN jv_mas j ON j.id = l.jv_id AND j.del_flag = 0 WHERE l.del_flag = 0 AND l.ref_party_id > 0 AND COALESCE(l.ref_type, 0) NOT IN (1, 2)
  AND (${Object.entries(advanceSides)
    .map(([head, side]) => `l.head = ${head} AND l.dr_cr = ${1 - side}`)
    .join(' OR ')}))`

/**
 * Returns the numbers of the documents that use an advance, in brackets. A document that uses several names only the last of them: then it may be any of the
 * party's that use some.
 */
async function usersOf(db: Database, { id, cus_id, per_sub_id }: Advance) {
  const kinds: Paid[] = per_sub_id === heads.advanceReceived ? ['sale', 'feeBill'] : ['purchase', 'expense']
  const numbers = async (which: string, value: number) => {
    const found = []
    for (const kind of kinds) {
      const users = `SELECT h.id FROM ${documents[kind].header} h WHERE h.adv_inv_amt > 0 AND h.del_flag = 0 AND ${which}`
      found.push(...(await db.query<{ number: string }>(`SELECT number FROM ${entriesOf[kind]} e WHERE entry = 0 AND doc IN (${users}) ORDER BY doc`, value)))
    }
    found.push(...(await db.query<{ number: string }>(`SELECT DISTINCT number FROM ${givenBack} h WHERE head = ? AND ${which}`, per_sub_id, value)))
    return found.map(({ number }) => number)
  }
  const own = await numbers('h.adv_id = ?', id)
  const users = own.length > 0 ? own : await numbers('h.cus_id = ?', cus_id)
  return users.length > 0 ? ` (${few(users)})` : ''
}

/**
 * Saves an advance and returns its id. The balances don't move here. `id`: null for a new advance. Throws a `Refusal` when bills have used more than the new
 * amount. An advance that bills have used must also keep its party.
 */
export async function saveAdvance(db: Database, id: number | null, { in_cash, in_bank, org_bank_id, bank_ref_no, group_id, ...advance }: NewAdvance) {
  const adv_amt = roundMoney(in_cash + in_bank)
  const before = id && (await findAdvance(db, id))
  const isMoved = before && (advance.cus_id ?? before.cus_id) !== before.cus_id
  const rem_adv_amt = roundMoney(adv_amt - (before ? (isMoved ? Math.max(used(before), 0) : used(before)) : 0))
  if (before && rem_adv_amt < 0) throw new Refusal(`₹ ${money(used(before))} of this advance is already used in bills${await usersOf(db, before)}`)
  if (isMoved && used(before) > 0) throw new Refusal(`₹ ${money(used(before))} of this advance is already used in bills of its customer`)
  if (isMoved) await returnOthers(db, before)
  const record = { ...advance, adv_amt, rem_adv_amt, group_id }
  if (id) await db.update('adv_pay', { id }, record)
  const saved = id || (await db.insert('adv_pay', record))
  if (!id) await db.update('adv_pay', { id: saved }, { adv_no: advanceNumber(advance.adv_date, saved) })
  await writeSplit(db, advanceKind(advance), saved, advance.adv_date, { in_cash, in_bank, per_id: advance.per_sub_id, org_bank_id, bank_ref_no, group_id })
  return saved
}

/**
 * Deletes an advance and moves the balances. What it has beyond its own amount is left of the party's other advances. Throws a `Refusal` when bills use the
 * advance.
 */
export async function deleteAdvance(db: Database, id: number) {
  const advance = await findAdvance(db, id)
  if (used(advance) > 0)
    throw new Refusal(
      `₹ ${money(used(advance))} of advance ${advance.adv_no} is already used in bills${await usersOf(db, advance)}. Correct their payment first.`,
    )
  await rebook(db, advanceKind(advance), id, () => db.update('adv_pay', { id }, { del_flag: 1 }))
  await returnOthers(db, advance)
}

/** Moves what an advance has too much to the party's other advances. Corrected bills may have given more back to it than they took from it. */
async function returnOthers(db: Database, advance: Advance) {
  const others = -used(advance)
  if (others <= 0) return
  await db.update('adv_pay', { id: advance.id }, { rem_adv_amt: advance.adv_amt })
  await freeAdvances(db, advance.per_sub_id, advance.cus_id, 0, others)
}

/**
 * Returns a party's advances that aren't used up, oldest first. `head`: the kind of advances, such as `heads.advancePaid`. `withoutBill`: the id of a bill. The
 * advance from an overpayment of this bill is left out.
 */
export const openAdvances = (db: Database, head: number, party: number, withoutBill?: number) =>
  db.query<Pick<Advance, 'id' | 'adv_no' | 'adv_date' | 'rem_adv_amt'> & { cus_name: string; in_cash: number; in_bank: number }>(
    `SELECT a.id, a.adv_no, a.adv_date, a.rem_adv_amt, c.cus_name, d.in_cash, d.in_bank
     FROM adv_pay a JOIN cus_mas c ON c.id = a.cus_id JOIN adv_det d ON d.adv_id = a.id AND d.entry_stat = 0 AND d.del_flag = 0
     WHERE a.del_flag = 0 AND a.per_sub_id = ? AND a.adv_stat = 0 AND a.cus_id = ? AND a.rem_adv_amt > 0 AND (? IS NULL OR a.inv_id <> ?)
     ORDER BY ${dayPart('a.adv_date')}, a.id`,
    head,
    party,
    withoutBill || null,
    withoutBill || null,
  )

/**
 * Sets what is left of an advance to `amount`. `expected`: what was left when the user began. Throws a `Refusal` when another amount is left by now. Also
 * throws when more would be left of all the party's advances than was paid.
 */
export async function setRemainder(db: Database, id: number, amount: number, expected?: number) {
  const advance = await findAdvance(db, id)
  if (expected !== undefined && compareMoney(expected, Math.max(advance.rem_adv_amt, 0)) !== 0)
    throw new Refusal('This advance has changed meanwhile. Please enter it again.')
  await db.update('adv_pay', { id }, { rem_adv_amt: roundMoney(amount) })
  // A single advance may have more: a corrected bill gives back to one what it had taken from several.
  const [all] = await db.query<{ used: number }>(
    'SELECT SUM(adv_amt - rem_adv_amt) AS used FROM adv_pay WHERE cus_id = ? AND per_sub_id = ? AND adv_stat = ? AND del_flag = 0',
    advance.cus_id,
    advance.per_sub_id,
    advance.adv_stat,
  )
  if (roundMoney(all!.used) < 0) throw new Refusal('More would be left of this advance than was paid')
}

/**
 * Uses `amount` of a party's advances, the oldest first. Throws a `Refusal` when less is left. Returns the id of the newest advance that was used, or 0.
 * `head`: the kind of advances, such as `heads.advancePaid`.
 */
export async function useAdvances(db: Database, head: number, party: number, amount: number) {
  const open = await db.query<Advance>(
    `SELECT * FROM adv_pay WHERE per_sub_id = ? AND cus_id = ? AND adv_stat = 0 AND del_flag = 0 AND rem_adv_amt > 0 ORDER BY ${dayPart('adv_date')}, id`,
    head,
    party,
  )
  const left = sumOf(open.map(({ rem_adv_amt }) => rem_adv_amt))
  if (compareMoney(amount, left) > 0) throw new Refusal(`Only ₹ ${money(left)} of advances is left`)
  const parts = allocate(
    open.map(({ rem_adv_amt }) => rem_adv_amt),
    amount,
  ).filter(part => part.amount > 0)
  for (const [place, part] of parts.entries()) await db.add('adv_pay', { id: open[place]!.id }, { rem_adv_amt: -part.amount })
  return open[parts.length - 1]?.id ?? 0
}

/**
 * Makes `amount` available again in a party's advances. `first`: the id of the advance that gets the money first. The newest advances follow. `head`: the kind
 * of advances, such as `heads.advancePaid`.
 */
export async function freeAdvances(db: Database, head: number, party: number, first: number, amount: number) {
  const advances = await db.query<Advance>(
    `SELECT * FROM adv_pay WHERE del_flag = 0 AND per_sub_id = ? AND adv_stat = 0 AND cus_id = ? ORDER BY id = ? DESC, ${dayPart('adv_date')} DESC, id DESC`,
    head,
    party,
    first,
  )
  let left = amount
  for (const advance of advances) {
    const back = Math.max(Math.min(used(advance), left), 0)
    if (back) await db.add('adv_pay', { id: advance.id }, { rem_adv_amt: back })
    left -= back
  }
}
