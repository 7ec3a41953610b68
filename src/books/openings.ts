// What a party owed, was owed or had paid in advance before the company began to keep its books here.
import type { Day } from '../toolkit/rules/calendar.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { advanceKind, advanceNumber } from './advances.ts'
import { rebook } from './balances.ts'
import type { Database } from './database.ts'
import { heads } from './heads.ts'
import { moment } from './money.ts'
import { needOpenYear } from './years.ts'

export interface Opening {
  side: 'sales' | 'purchase'
  debit: number
  credit: number
  date: Day
}

/** The two sides mirror each other: a customer's debit is an old bill, a supplier's is an advance. */
const sides = {
  sales: { kind: 'sale', header: 'acc_mas', money: 'acc_det', owed: 'debit', paid: 'credit', advance: heads.advanceReceived },
  purchase: { kind: 'purchase', header: 'pur_acc_mas', money: 'pur_acc_det', owed: 'credit', paid: 'debit', advance: heads.advancePaid },
} as const

export async function saveOpening(db: Database, cus_id: number, opening: Opening) {
  const { kind, header, money, owed, paid, advance } = sides[opening.side]
  const amounts = { owed: Number(opening[owed]) || 0, paid: Number(opening[paid]) || 0 }
  if (amounts.owed > 0 && amounts.paid > 0) throw new Refusal('Enter the opening balance as debit or as credit, not both')
  if (amounts.owed <= 0 && amounts.paid <= 0) return
  await needOpenYear(db, opening.date)
  const [open] = await db.query(`SELECT id FROM ${header} WHERE cus_id = ? AND inv_id = 0 AND del_flag = 0`, cus_id)
  const [prepaid] = await db.query('SELECT id FROM adv_pay WHERE cus_id = ? AND opening = 1 AND per_sub_id = ? AND del_flag = 0', cus_id, advance)
  if (open || prepaid) throw new Refusal('The opening balance of this party is already entered')

  if (amounts.owed > 0) {
    await rebook(db, kind, null, async () => {
      const id = await db.insert(header, { inv_id: 0, cus_id, date: opening.date, inv_amt: amounts.owed })
      await db.insert(money, { acc_id: id, in_credit: amounts.owed, entry_stat: 0, entry_date: moment(opening.date) })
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
