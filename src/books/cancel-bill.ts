import { accountsOf, unlinkedReceipt } from './accounts.ts'
import { deleteAdvance, freeAdvances } from './advances.ts'
import { followAssets } from './asset-worth.ts'
import { moveAssets, rebook } from './balances.ts'
import { findBill } from './bills.ts'
import type { Database } from './database.ts'
import { documents, type Trade, trades } from './documents.ts'
import { splitOf } from './money.ts'
import { needBillUnsettled } from './settled-by.ts'
import { deleteSettlementUnchecked } from './settlements.ts'
import { linkRemainingStock, splitDayStock, unbookStock } from './stock.ts'
import { isInYear, needOpenYear } from './years.ts'

/**
 * Cancels a bill with its payment and the movements of its goods. A receipt or an advance that was saved together with the bill is deleted, too. Advances that
 * the bill used are free again. Throws a `Refusal` when the bill was settled later, or when its year is closed.
 */
export async function cancelBill(db: Database, trade: Trade, id: number) {
  const bill = await findBill(db, trade, id)
  const isCounted = await isInYear(db, bill.inv_date)
  if (isCounted) await needOpenYear(db, bill.inv_date)
  await needBillUnsettled(db, trade, id)
  const { advance } = trades[trade]
  if (trade === 'sale') {
    await splitDayStock(db, bill)
    await linkRemainingStock(db, bill)
  }
  if (trade !== 'feeBill') await unbookStock(db, trade, 'doc = ?', id)
  const entry = await accountsOf(db, trade, id)
  if (entry) {
    const withdraw = () => db.update(documents[trade].header, { id: entry.id }, { del_flag: 1 })
    // The heads follow once a bill has its payment: one that was cut off before it has moved none.
    await (isCounted && (await splitOf(db, trade, entry.id)) ? rebook(db, trade, entry.id, withdraw) : moveAssets(db, entry.id, withdraw, trade))
    if (entry.adv_inv_amt) await freeAdvances(db, advance, entry.cus_id, entry.adv_id, entry.adv_inv_amt)
    // What was paid beyond the bill came with it, and goes with it.
    const made = await db.query<{ id: number }>('SELECT id FROM adv_pay WHERE inv_id = ? AND per_sub_id = ? AND del_flag = 0', id, advance)
    for (const advance of made) await deleteAdvance(db, advance.id)
  }
  if (entry?.settlement_group_id) await deleteSettlementUnchecked(db, trade, entry.settlement_group_id)
  const unnamed = await unlinkedReceipt(db, trade, bill.cus_id, bill.inv_num) // a receipt is written before the accounts that name it
  if (unnamed) await deleteSettlementUnchecked(db, trade, unnamed)
  const remove = () => db.update(trades[trade].bill, { id }, { del_flag: 1 })
  const assets =
    bill[trades[trade].type] === 1 ? (await db.find<{ prod_id: number }>(trades[trade].lines, { bill_mas_id: id })).map(({ prod_id }) => prod_id) : []
  await (assets.length > 0 ? followAssets(db, { trade, id, day: bill.inv_date, assets }, remove) : remove())
}
