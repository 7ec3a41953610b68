// Bills that journals open: by a line of their own, or later, once something settles what a line on account has raised.
import type { Day } from '../toolkit/rules/calendar.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import type { Database } from './database.ts'
import { type Due, documents, type Trade } from './documents.ts'
import { moment } from './money.ts'

/** The trades in the order of their numbers in a line's `ref_side`. */
const sides: Trade[] = ['sale', 'purchase', 'feeBill']
/** Returns the number by which a journal's line names the trade of its bill (`ref_side`); 0 for a line without a bill. */
export const refSide = (trade: Trade | undefined) => (trade ? sides.indexOf(trade) + 1 : 0)

// Journals list a student's fee bills among his other bills, by one kind of id: ids from this number on are fee bills. Ids below 0 are what a line on account
// has raised.
const FEE_BILLS = 1_000_000_000
/** Returns the id by which journals name a bill's accounts. */
export const idInJournals = (trade: Trade, acc_id: number) => (trade === 'feeBill' ? acc_id + Math.sign(acc_id) * FEE_BILLS : acc_id)
/** True when an id that journals use is that of a fee bill. */
export const isFeeBill = (id: number | null) => Math.abs(id ?? 0) > FEE_BILLS
/** Returns the id of a bill's accounts from the one that journals use. */
export const idInBooks = (id: number) => (isFeeBill(id) ? id - Math.sign(id) * FEE_BILLS : id)

interface JournalBill {
  jv_id: number
  day: Day
  party: number
  amount: number
  ref_no: string
}

/**
 * A line of a journal can create a bill for a party. Saves this bill, and returns the id of its accounts. `before`: the id of these accounts, if they exist.
 */
export async function saveJournalBill(db: Database, trade: Trade, { jv_id, day, party, amount, ref_no }: JournalBill, before?: number) {
  const { header, money, link } = documents[trade]
  const bill = { inv_id: -jv_id, cus_id: party, date: day, inv_amt: amount, ref_no }
  if (before) {
    await db.update(header, { id: before }, bill)
    await db.update(money, { [link]: before, entry_stat: 0 }, { in_credit: amount })
    return before
  }
  const id = await db.insert(header, bill)
  await db.insert(money, { [link]: id, in_credit: amount, entry_stat: 0, entry_date: moment(day) })
  return id
}

/**
 * Returns the id of the accounts that a payment is for. Lists of open bills also have lines of journals, with ids below 0: -12 is the line 12. Such a line gets
 * a bill here, unless it has one. All other ids come back as they are. Throws a `Refusal` when the line is deleted.
 */
export async function billToSettle(db: Database, due: Due, acc_id: number) {
  if (acc_id >= 0) return acc_id
  const [line] = await db.query<JournalBill & { ref_acc_id: number }>(
    `SELECT l.jv_id, j.jv_date AS day, l.party, l.amount, j.vch_no AS ref_no, l.ref_acc_id FROM jv_det l JOIN jv_mas j ON j.id = l.jv_id AND j.del_flag = 0
     WHERE l.id = ? AND l.del_flag = 0`,
    -acc_id,
  )
  if (!line) throw new Refusal('Nothing is pending on this bill any more')
  if (line.ref_acc_id) return line.ref_acc_id
  const trade = due as Trade
  const ref_acc_id = await saveJournalBill(db, trade, line)
  await db.update('jv_det', { id: -acc_id }, { ref_type: 1, ref_no: line.ref_no, ref_acc_id, ref_side: refSide(trade) })
  return ref_acc_id
}
