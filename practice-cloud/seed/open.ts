// What is still open beside bills: expenses, a provision and other income.
import { rebook } from '../../src/books/balances.ts'
import type { Database } from '../../src/books/database.ts'
import { writeSplit } from '../../src/books/money.ts'
import { walkIn } from '../../src/masters/rules/party.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'

/**
 * Books four expenses and one other income on which no cash or bank money has moved. Each entry is
 * a row of its own plus a split that puts the full amount under credit or provision, both written
 * inside `rebook`. Customers and income types must be seeded first, because the income borrows one
 * of each.
 */
export async function seedUnpaidExpenses(db: Database) {
  const ago = (days: number) => addDays(today(new Date()), -days)
  // Spread first and then overridden in one key, so the split adds up to exactly the amount of the
  // entry.
  const nothing = { in_cash: 0, in_bank: 0, in_credit: 0 }

  // The row is inserted before its split, which needs the new id.
  const expense = (day: string, exp_descr: string, per_sub_id: number, party_name: string, exp_amt: number, open: 'in_credit' | 'in_provision') =>
    rebook(db, 'expense', null, async () => {
      const id = await db.insert('exp_mas', { exp_date: day, exp_descr, per_sub_id, party_name, exp_amt, created_usr: 3 })
      await writeSplit(db, 'expense', id, day, { ...nothing, [open]: exp_amt })
      return id
    })
  await expense(ago(24), 'Wiring in the godown', 115, 'Sri Ganesha Electricals', 2_350, 'in_credit')
  await expense(ago(11), 'Repair of the cold room', 115, 'Malnad Cold Storage', 1_180.5, 'in_credit')
  await expense(ago(8), 'Electricity bill', 111, 'Electricity Board', 1_640, 'in_credit')
  await expense(ago(4), 'Godown rent', 110, 'Manjunatha Estates', 8_500, 'in_provision')

  // The first customer after the walk-in one; `cus_cat = 0` keeps suppliers out.
  const [party] = await db.query<{ id: number }>(`SELECT id FROM cus_mas WHERE id > ${walkIn} AND cus_cat = 0 ORDER BY id LIMIT 1`)
  const [type] = await db.query<{ id: number }>('SELECT id FROM income_mas WHERE del_flag = 0 ORDER BY id LIMIT 1')
  // The 1,500 appears in the row and in the split, and the two have to stay equal.
  await rebook(db, 'otherIncome', null, async () => {
    const income = { other_date: ago(9), inc_id: type!.id, cus_id: party!.id, other_amt: 1_500, inc_descr: 'Shelf space in November', created_usr: 3 }
    const id = await db.insert('other_income', income)
    await writeSplit(db, 'otherIncome', id, ago(9), { ...nothing, in_credit: 1_500 })
    return id
  })
}
