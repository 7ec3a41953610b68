// Goods that were returned in the last weeks, by customers and to suppliers.
import type { Database } from '../../src/books/database.ts'
import { ofBills, type ReturnKind, returnable, returnKinds, saveRefund, saveReturn } from '../../src/books/returns.ts'
import { walkIn } from '../../src/masters/rules/party.ts'
import type { BillLine } from '../../src/returns/operations.ts'
import { bookedShare, returnRecord } from '../../src/returns/rules/return-lines.ts'
import { addDays, type Day, today } from '../../src/toolkit/rules/calendar.ts'

/**
 * Needs bills and purchases with their accounts already stored, old enough for the days used
 * below.
 */
export async function seedReturnedGoods(db: Database) {
  const now = today(new Date())
  /** The newest bill before a day: of the walk-in customer, or of a customer in another state who hasn't paid it. */
  async function soldTo(isWalkIn: boolean, before: Day) {
    // The joins leave out a bill without accounts. For the other kind of customer, in_credit above
    // 0 picks a bill with an amount still owed.
    const [bill] = await db.query<{ id: number }>(
      `SELECT b.id FROM bill_mas b JOIN acc_mas a ON a.inv_id = b.id AND a.del_flag = 0 JOIN acc_det d ON d.acc_id = a.id AND d.entry_stat = 0
       WHERE b.del_flag = 0 AND b.inv_date < ? AND b.cus_id ${isWalkIn ? `= ${walkIn}` : 'IN (SELECT id FROM cus_mas WHERE tax_type = 1) AND d.in_credit > 0'} ORDER BY b.inv_date DESC, b.id DESC LIMIT 1`,
      before,
    )
    return bill!.id
  }

  /** Returns one piece of the first product on a bill. */
  async function returned(kind: ReturnKind, bill: number, day: Day, way: 'in_cash' | 'in_credit') {
    // Only the first line that can be returned is used, so the bill must have at least one.
    const [sold] = await returnable(db, kind, ofBills([bill]))
    const of = sold as unknown as BillLine
    const record = returnRecord([{ of, most: of.qty, saved_qty: 0, ...bookedShare({ of }, 1) }], { date: day, sold: day })
    const { sales_rt_id } = await saveReturn(db, kind, { ...record, created_usr: 2 })
    // The computed key comes after the zeros and replaces one of them, so the whole amount goes
    // one way. Put before in_cash: 0, a cash refund would be wiped out.
    await saveRefund(db, kind, sales_rt_id, { in_cash: 0, in_bank: 0, [way]: record.grand_tot_amt, org_bank_id: 1 })
  }

  // The bill is from before day -12 and the return is on day -11, so goods never come back before
  // they were sold.
  await returned('salesReturn', await soldTo(true, addDays(now, -12)), addDays(now, -11), 'in_cash')
  await returned('salesReturn', await soldTo(false, addDays(now, -8)), addDays(now, -7), 'in_credit')
  const bought = await db.query<{ id: number }>(
    'SELECT id FROM pur_order_mas WHERE del_flag = 0 AND purchase_type = 0 AND grand_tot_amt > 0 AND inv_date < ? ORDER BY inv_date DESC, id DESC LIMIT 2',
    addDays(now, -5),
  )
  // The newest purchase is returned five days ago on credit, the one before it four days ago in
  // cash. Both were bought earlier than that, as the query asks for.
  for (const [place, { id }] of bought.entries()) await returned('purchaseReturn', id, addDays(now, place - 5), place ? 'in_cash' : 'in_credit')
  // Comes last, because it goes through all saved returns of every kind and sets their creation
  // day to the day of the return.
  for (const { header } of Object.values(returnKinds))
    for (const { id, salesrt_date } of await db.query<{ id: number; salesrt_date: Day }>(`SELECT id, salesrt_date FROM ${header}`))
      await db.update(header, { id }, { created_at: salesrt_date })
}
