// One receipt or payment spread over several bills of a party: a group, saved and undone whole. What it leaves over becomes the party's advance.
import type { Day } from '../toolkit/rules/calendar.ts'
import { money, toPaise } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { less, type Received, take } from '../toolkit/rules/received.ts'
import { cancelAdvance, saveAdvance } from './advances.ts'
import { rebook } from './balances.ts'
import type { Database } from './database.ts'
import { documents, type Trade, trades } from './documents.ts'
import { pay, pending } from './money.ts'
import { needOpenYear } from './years.ts'

export interface Settlement {
  cus_id: number
  entry_date: Day
  in_cash: number
  in_bank: number
  /** Without a list the oldest bills are paid first. */
  payments?: { acc_id: number; amount: number }[]
  discounts?: { acc_id: number; amount: number }[]
  org_bank_id?: number
  bank_ref_no?: string
  remarks?: string | null
  group_id?: number | null
  created_usr?: number
}

export async function settle(
  db: Database,
  side: Trade,
  { cus_id, entry_date, payments, discounts = [], group_id, created_usr, remarks, ...received }: Settlement,
) {
  await needOpenYear(db, entry_date)
  const group = { entry_date, cus_id, remarks: remarks ?? '', org_bank_id: received.org_bank_id, bank_ref_no: received.bank_ref_no, created_usr }
  if (group_id) {
    await undoGroup(db, side, group_id)
    await db.update('money_group', { id: group_id }, { ...group, del_flag: 0 })
  }
  const id = group_id || (await db.insert('money_group', group))
  const [{ bank_ref_no }] = (await db.query<{ bank_ref_no: string }>('SELECT bank_ref_no FROM money_group WHERE id = ?', id)) as [{ bank_ref_no: string }]
  const kept = { org_bank_id: received.org_bank_id, bank_ref_no, group_id: id }

  const bills = await pending(db, side, { party: cus_id })
  let left: Received = { in_cash: toPaise(Number(received.in_cash)), in_bank: toPaise(Number(received.in_bank)) }
  const shares = new Map<number, { amount: number; discount: number }>()
  const share = (acc_id: number) => shares.get(Number(acc_id)) ?? shares.set(Number(acc_id), { amount: 0, discount: 0 }).get(Number(acc_id))!
  let spread = left.in_cash + left.in_bank
  for (const { acc_id, amount } of payments ?? bills.map(bill => ({ acc_id: bill.acc_id, amount: bill.final_credit }))) {
    const part = toPaise(payments ? Number(amount) : Math.min(Number(amount), spread))
    if (part > 0) share(acc_id).amount += part
    spread -= part
  }
  for (const { acc_id, amount } of discounts) if (Number(amount) > 0) share(acc_id).discount += Number(amount)

  for (const [acc_id, { amount, discount }] of shares) {
    const bill = bills.find(bill => bill.acc_id === acc_id)
    if (!bill || amount + discount - bill.final_credit >= 0.01) throw new Refusal(`Only ₹ ${money(bill?.final_credit)} is still pending on one of these bills`)
    const paid = take(left, amount)
    left = less(left, paid)
    if (Math.abs(paid.in_cash + paid.in_bank - amount) >= 0.01) throw new Refusal('The bills take more than the amount entered')
    await pay(db, side, acc_id, entry_date, { ...kept, ...paid, discount, created_usr })
  }
  if (left.in_cash + left.in_bank >= 0.01) {
    const advance = {
      ...kept,
      adv_date: entry_date,
      per_sub_id: trades[side].advance,
      cus_id,
      ...left,
      description: remarks ?? '',
      created_usr,
    }
    await rebook(db, side === 'sale' ? 'advanceReceived' : 'advancePaid', null, () => saveAdvance(db, null, advance))
  }
  return id
}

/** Takes back the payments, discounts and advance of a group. */
export async function undoGroup(db: Database, side: Trade, group_id: number) {
  const { money, link } = documents[side]
  const [group] = await db.query<{ entry_date: Day }>('SELECT entry_date FROM money_group WHERE id = ? AND del_flag = 0', group_id)
  if (group) await needOpenYear(db, group.entry_date)
  const paid = await db.query<{ id: number; doc: number }>(
    `SELECT id, ${link} AS doc FROM ${money} WHERE group_id = ? AND entry_stat = 1 AND del_flag = 0`,
    group_id,
  )
  for (const { id, doc } of paid) await rebook(db, side, doc, () => db.update(money, { id }, { del_flag: 1 }))
  const made = await db.query<{ id: number }>(
    'SELECT id FROM adv_pay WHERE group_id = ? AND inv_id = 0 AND per_sub_id = ? AND del_flag = 0',
    group_id,
    trades[side].advance,
  )
  for (const { id } of made) await cancelAdvance(db, id)
  await db.update('money_group', { id: group_id }, { del_flag: 1 })
}
