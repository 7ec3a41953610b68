// Enters debts of every kind in few words: bills, returns, journals and payments, each of any amount.
import { saveAccounts, settleBill } from '../../src/books/accounts.ts'
import { rebook } from '../../src/books/balances.ts'
import { saveBill } from '../../src/books/bills.ts'
import type { Trade } from '../../src/books/documents.ts'
import { returnKinds, saveRefund, saveReturn } from '../../src/books/returns.ts'
import { bookStock } from '../../src/books/stock.ts'
import type { Request } from '../../src/server/answers.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { openTill } from './till.ts'

export const day = today(new Date())

/** A journal's line on the account of a party. `dr_cr`: 1 debit, 0 credit. `ref_type`: 1 opens a bill, 2 settles one, 3 does neither. */
export const onParty = (dr_cr: number, party: number, amount: number, ref_type = 3, ref_acc_id: number | null = null) => ({
  dr_cr,
  led_src: 'party',
  led_id: party,
  amount,
  ref_type,
  ref_acc_id,
})
export const onHead = (dr_cr: number, head: number, amount: number) => ({ dr_cr, led_src: 'head', led_id: head, amount })

/** Opens a counter that also enters debts: `bill`, `giveBack` and `journal`. `listed` returns the open bills of a trade, as its screen gets them. */
export async function openDebts(options: Parameters<typeof openTill>[0] = {}) {
  const till = await openTill(options)
  const { db, must } = till
  /** A product that costs a rupee, so that any part of a bill can be returned. */
  const prod_id = await db.insert('prod_mas', { prod_name: 'Loose goods', uom: 'Nos' })
  await db.insert('prod_batch', { prod_id })

  const newParty = (cus_name: string, cus_cat = 2) => db.insert('cus_mas', { cus_name, cus_cat, tax_type: 0 })

  /** Makes a bill. What isn't paid at once stays on credit. */
  async function bill(trade: Trade, party: number, amount: number, in_cash = 0) {
    const items = [
      { prod_id, qty: amount, price: 1, totalPrice: amount, p_tot_cgst: 0, p_tot_sgst: 0, taxPercent: 0, ...(trade === 'feeBill' && { ledg_stat: 1 }) },
    ]
    const totals = { discount: 0, subtotal: amount, cgst: 0, sgst: 0, grandTotal: amount }
    const { invoiceId: inv_id, invNum_pass: number } = await saveBill(db, trade, {
      customerId: party,
      invDate: day,
      invNum: trade === 'purchase' ? `P-${amount}` : undefined,
      created_usr: 1,
      totals,
      items,
    })
    if (trade === 'sale') await db.update('bill_mas', { id: inv_id }, { stock_skip: 1 })
    if (trade === 'purchase') await bookStock(db, 'purchase', { prod_id, qty: amount, day, doc_id: inv_id, cost: 1 })
    await rebook(db, trade, null, async () => {
      const accounts = await saveAccounts(db, trade, null, { inv_id, date: day, inv_amt: amount, cus_id: party, adv_inv_amt: 0, tot_cgst: 0, tot_sgst: 0 })
      await settleBill(db, trade, accounts, day, { in_cash, in_bank: 0, in_credit: amount - in_cash })
      return accounts
    })
    return { id: inv_id, number: String(number) }
  }

  async function giveBack(trade: 'sale' | 'purchase', bill: number, amount: number) {
    const kind = trade === 'sale' ? 'salesReturn' : 'purchaseReturn'
    const line = { invoice_id: bill, prod_id, qty: amount, price: 1, tot_price: amount, tot_cgst: 0, tot_sgst: 0 }
    const { sales_rt_id } = await saveReturn(db, kind, { salesrt_date: day, grand_tot_amt: amount, items: [line] })
    await saveRefund(db, kind, sales_rt_id, { in_cash: 0, in_bank: 0, in_credit: amount })
    return returnKinds[kind].header
  }

  const journal = async (...lines: object[]): Promise<{ id: number; vch_no: string }> => (await must('jvSave_desk', { jvDate: day, lines })).data

  const lists = { sale: 'getDebtorsList_desk', purchase: 'getPurchaseCreditorsList_desk', feeBill: 'getfeepenList_desk' } as const
  const listed = async (trade: Trade, cus_id?: number): Promise<Request[]> => (await must(lists[trade], { cus_id })).data
  return { ...till, prod_id, newParty, bill, giveBack, journal, listed }
}
