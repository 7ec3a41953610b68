// The accounts of a bill: what it comes to, the advances that it uses, and how the rest was settled.
import type { Day } from '../toolkit/rules/calendar.ts'
import { sumOf } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import type { Received } from '../toolkit/rules/received.ts'
import { openAdvances } from './advances.ts'
import { save } from './balances.ts'
import { findBill } from './bills.ts'
import type { Database, Row } from './database.ts'
import { documents, paidWith, type Trade, trades } from './documents.ts'
import { needSum, type Split, splitOf, writeSplit } from './money.ts'
import { balanceOf, billsAndCredits } from './pending.ts'
import { valuePurchase } from './purchase-cost.ts'
import { needOpenYear } from './years.ts'

export interface Accounts {
  id: number
  inv_id: number
  cus_id: number
  date: Day
  inv_amt: number
  /** How much of advances the bill uses, and the last advance that it uses. */
  adv_inv_amt: number
  adv_id: number
  tot_cgst: number
  tot_sgst: number
  /** The party's kind of tax when the bill was saved (1: IGST), so that a later change of the party moves no old tax. */
  tax_type: number
  /** The receipt that was saved together with the bill, for older bills; 0 without one. */
  settlement_group_id: number
}

/** Returns the accounts of a bill, or null. `id`: the id of the accounts, not of the bill; for a bill's id use `accountsOf`. */
export async function findAccounts(db: Database, trade: Trade, id: unknown) {
  const [accounts] = await db.query<Accounts & Row>(`SELECT * FROM ${documents[trade].header} WHERE id = ? AND del_flag = 0`, Number(id))
  return accounts ?? null
}

/** Returns the accounts of a bill, or null when it has none. `inv_id`: the bill's id. */
export async function accountsOf(db: Database, trade: Trade, inv_id: unknown) {
  if (!(Number(inv_id) > 0)) return null // opening balances name no bill, and those of journals their voucher, below 0
  const [accounts] = await db.query<Accounts & Row>(`SELECT * FROM ${documents[trade].header} WHERE inv_id = ? AND del_flag = 0`, Number(inv_id))
  return accounts ?? null
}

/**
 * A customer may pay older bills together with the sales bill `billNumber`, and gets a receipt for them. Returns the receipt's id, or 0 when there is none. A
 * receipt that a bill is linked to already doesn't count.
 */
export async function unlinkedReceipt(db: Database, trade: Trade, cus_id: number, billNumber: string) {
  if (trade !== 'sale') return 0
  const [receipt] = await db.query<{ id: number | null }>(
    `SELECT MAX(g.id) AS id FROM money_group g WHERE g.cus_id = ? AND g.remarks = ? AND g.del_flag = 0
     AND NOT EXISTS (SELECT a.id FROM acc_mas a WHERE a.settlement_group_id = g.id AND a.del_flag = 0)`,
    cus_id,
    paidWith(billNumber),
  )
  return receipt?.id ?? 0
}

/**
 * Saves the accounts of a bill and returns their id. `id`: the accounts to change, null for new ones. Throws a `Refusal` when the amount isn't the bill's
 * total, or when `id` is null and the bill has accounts.
 */
export async function saveAccounts(db: Database, trade: Trade, id: number | null, { inv_id, ...sent }: Partial<Accounts>) {
  const { header } = documents[trade]
  const saved = id && (await findAccounts(db, trade, id))
  if (id && !saved) throw new Refusal('This invoice has no accounts yet')
  if (!id && (await accountsOf(db, trade, inv_id))) throw new Refusal('The accounts of this invoice are already saved')
  const bill = await findBill(db, trade, saved ? saved.inv_id : inv_id!)
  needSum(bill.grand_tot_amt, sent.inv_amt!, 'The accounting entry')
  await needOpenYear(db, sent.date!, ...(saved ? [saved.date] : []))
  const { cus_id } = bill // a counter that was cut off may still name the customer whom another counter has replaced
  const [party] = await db.query<{ tax_type: number }>('SELECT tax_type FROM cus_mas WHERE id = ?', cus_id)
  const { type } = trades[trade]
  const settlement_group_id = sent.settlement_group_id || (await unlinkedReceipt(db, trade, cus_id, bill.inv_num))
  const accounts = { ...sent, cus_id, settlement_group_id, [type]: bill[type], tax_type: party?.tax_type }
  const written = saved ? saved.id : await save(db, trade, null, () => db.insert(header, { ...accounts, inv_id }))
  if (saved) await save(db, trade, saved.id, () => db.update(header, { id }, accounts))
  if (trade === 'purchase') await valuePurchase(db, bill.id)
  return written
}

/**
 * Saves how much of a bill is paid in cash, paid by bank, and on credit. `split` must include later payments. `acc_id`: the id of the bill's accounts. Throws a
 * `Refusal` unless these parts and the used advance add up to the bill's amount. Returns the id of the payment's row.
 */
export async function settleBill(db: Database, trade: Trade, acc_id: unknown, day: Day, split: Split) {
  const accounts = await findAccounts(db, trade, acc_id)
  if (!accounts) throw new Refusal('This invoice has no accounts yet')
  const { in_cash = 0, in_bank = 0, in_credit = 0 } = split
  needSum(accounts.inv_amt, in_cash + in_bank + in_credit + accounts.adv_inv_amt, 'The payment')
  await needOpenYear(db, day)
  return save(db, trade, accounts.id, () => writeSplit(db, trade, accounts.id, day, split))
}

/** When more is paid than a bill comes to, the rest becomes an advance. Returns this advance, or null. `rem_adv_amt`: how much of the advance is left. */
export async function advanceOfBill(db: Database, trade: Trade, inv_id: number) {
  const [advance] = await db.query<{ adv_id: number; adv_amt: number; rem_adv_amt: number; in_cash: number; in_bank: number; group_id: number }>(
    `SELECT a.id AS adv_id, a.adv_amt, a.rem_adv_amt, d.in_cash, d.in_bank, d.group_id FROM adv_pay a JOIN adv_det d ON d.adv_id = a.id AND d.entry_stat = 0
     WHERE a.inv_id = ? AND a.per_sub_id = ? AND a.del_flag = 0`,
    inv_id,
    trades[trade].advance,
  )
  return advance ?? null
}

/**
 * Returns the accounts of a saved bill, with its payment (`old_det`). `acc_id` is null when the bill has no accounts. `deleted`: the old accounts of a deleted
 * bill.
 */
export async function accountsBefore(db: Database, trade: Trade, inv_id: unknown) {
  const accounts = await accountsOf(db, trade, inv_id)
  // Its accounts take the taxes of the party's card, which may have changed since the page read it.
  const [bill] = await db.query<{ party_tax_type: number; del_flag: number }>(
    `SELECT c.tax_type AS party_tax_type, b.del_flag FROM ${trades[trade].bill} b JOIN cus_mas c ON c.id = b.cus_id WHERE b.id = ?`,
    Number(inv_id),
  )
  const party = bill && { party_tax_type: bill.party_tax_type }
  if (!accounts) return { ...noAccounts, ...party, ...(bill?.del_flag && { deleted: await accountsThen(db, trade, Number(inv_id)) }) }
  const { id: acc_id, inv_amt: old_inv_amt, settlement_group_id, ...saved } = accounts
  const [settlementAmount] = settlement_group_id
    ? await db.query<Received>(
        `SELECT ROUND(SUM(in_cash), 2) AS in_cash, ROUND(SUM(in_bank), 2) AS in_bank FROM ${documents[trade].money}
         WHERE group_id = ? AND entry_stat = 1 AND del_flag = 0 HAVING COUNT(*) > 0`,
        settlement_group_id,
      )
    : []
  return {
    ...saved,
    ...party,
    acc_id,
    old_inv_amt,
    settlement_group_id,
    /** The payment. */
    old_det: await splitOf(db, trade, acc_id),
    /** The advance made of money paid beyond the bill. */
    linkedAdvance: await advanceOfBill(db, trade, Number(inv_id)),
    /** The money for older bills. */
    settlementAmount: settlementAmount ?? null,
  }
}
const noAccounts = { acc_id: null, old_inv_amt: 0, old_det: null, adv_inv_amt: 0, tot_cgst: 0, tot_sgst: 0 }

/** Returns the accounts of a deleted bill as they were then: a counter whose save was cut off learns from them what had arrived. */
async function accountsThen(db: Database, trade: Trade, inv_id: number) {
  const [accounts] = await db.query<Accounts>(`SELECT * FROM ${documents[trade].header} WHERE inv_id = ? ORDER BY id DESC LIMIT 1`, inv_id)
  if (!accounts) return noAccounts
  const { id: acc_id, inv_amt: old_inv_amt, adv_inv_amt, tot_cgst, tot_sgst } = accounts
  return { acc_id, old_inv_amt, adv_inv_amt, tot_cgst, tot_sgst, old_det: await splitOf(db, trade, acc_id) }
}

/**
 * Returns two amounts of a party. `balance`: what is open on its bills, less its credit. `advances`: what is left of its advances, which `balance` doesn't
 * include. `without`: the id of a bill to leave out of both.
 */
export async function balanceAndAdvances(db: Database, trade: Trade, cus_id: unknown, without?: number) {
  const balance = balanceOf(await billsAndCredits(db, trade, { party: Number(cus_id), without }))
  const advances = await openAdvances(db, trades[trade].advance, Number(cus_id), without)
  return { balance, advances: sumOf(advances.map(({ rem_adv_amt }) => rem_adv_amt)) }
}
