// Two people buy, move, reserve, return, sell and use goods by chance, one in the shop and one in a godown. Buying and moving earns nothing, and all places and
// reports agree.
import { expect, test } from 'vitest'
import { resultParts } from '../../src/books/statements.ts'
import { stockOf } from '../../src/books/stock.ts'
import { netResult } from '../../src/frame/rules/net-result.ts'
import type { BillLine } from '../../src/returns/operations.ts'
import { asBooked, asPriced, returnRecord } from '../../src/returns/rules/return-lines.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'
import { roundMoney } from '../../src/toolkit/rules/inr.ts'
import { disagreements } from '../agree/disagreements.ts'
import { openBuyer } from './buyer.ts'
import { chances } from './chances.ts'
import { openTill } from './till.ts'

const day = today(new Date())
const span = { from: '2026-04-01', to: '2027-03-31' }
const godown = 1

/**
 * Both tills work on one set of books: the second is opened near the first one's cloud, for a user
 * whose godown_id is 1. The user is inserted first because openTill needs the id. The returned
 * trade and selling share the lists bought, ordered and sold through closures, so what one step
 * enters a later step can correct, return or bill.
 */
async function openPlaces(seed: number, org: object) {
  const shop = await openTill()
  const { db, must, cloud } = shop
  await db.update('org_mas', {}, org)
  const keeper = await db.insert('user_mas', { username: 'godown', f_name: 'Godown', user_type: 1, godown_id: godown })
  const there = await openTill({ by: keeper, near: { cloud, base: cloud.base, headers: {} } })
  const { whole, once, of } = chances(seed)
  const goods: number[] = []
  for (const [prod_name, rate, more] of [
    ['Kettle', 18, {}],
    ['Pan', 18, {}],
    ['Screws', 5, { loose_stat: 1, loose_count: 12, sales_uom_name: 'Pcs' }],
  ] as const) {
    // The rate is split evenly, so 18 becomes 9 and 9, and 5 becomes 2.5 and 2.5. Only the screws
    // carry the loose fields, with 12 pieces to a unit.
    goods.push(await db.insert('prod_mas', { prod_name, cgst: rate / 2, sgst: rate / 2, uom: 'Nos', ...more }))
    await db.insert('prod_batch', { prod_id: goods.at(-1), cp: 100, prod_price: 150 })
  }
  const sellers: number[] = []
  // The two sellers differ only in whether they have a tax number.
  for (const gst_num of ['29AAGFD5540B1ZX', '']) sellers.push(await db.insert('cus_mas', { cus_name: 'Deccan Metals', cus_cat: 1, tax_type: 0, gst_num }))
  const users = [
    { id: 1, place: 0, sell: shop.sell },
    { id: keeper, place: godown, sell: there.sell },
  ]
  const buy = openBuyer(shop)

  // The flags decide what may still happen to a purchase: one with isReturned is no longer
  // corrected or deleted, and one with hasFree is never sent back.
  const bought: { id: number; hasFree: boolean; isReturned?: true }[] = []
  /** Enters a purchase, or corrects one. */
  async function enter(savedId: number | null) {
    // Drawn once for the whole purchase. It may be true while each line still draws 0 free pieces;
    // such a purchase counts as hasFree all the same.
    const isFree = once(0.4)
    // Draws whole paise and divides by 100, so no amount has more than two decimals: 1234 becomes
    // 12.34.
    const rupees = (most: number) => whole(1, most * 100) / 100
    const lines = Array.from({ length: whole(1, 3) }, () => ({
      prod_id: of(goods),
      qty: whole(1, 30),
      price: 100 + rupees(200),
      free_qty: isFree ? whole(0, 5) : 0,
      productDiscount: once(0.3) ? rupees(50) : 0,
    }))
    const given = { onRate: once(0.3) ? rupees(50) : 0, onBill: once(0.4) ? rupees(50) : 0 }
    // Some purchases are dated up to 20 days back, so they land before entries that are already in
    // the books.
    const date = once(0.3) ? addDays(day, -whole(1, 20)) : day
    const id = await buy({ party: of(sellers), lines, inclusive: once(0.5), date, ...given }, savedId)
    return { id, hasFree: isFree }
  }
  const untouched = () => of(bought.filter(({ isReturned }) => !isReturned))
  // Rounded down, because stock can hold a fraction of a unit; 2.5 left allows a move of 2 at
  // most.
  const left = async (prod_id: number, place?: number) => Math.floor(await stockOf(db, prod_id, day, { place }))

  /** A part of the quantity that can still be returned from a bill's line. Undefined: nothing can. */
  async function partOf(read: string, asked: object, figures = asBooked) {
    const { data } = await must(read, asked)
    const line = of(data.items as BillLine[])
    // Two limits apply: what the bill's line still has, and what lies in stock, counted in the
    // line's own unit. With 10 bought, 3 returned and 5 in stock, most is 5; with 12 pieces to the
    // unit and 30 pieces in stock, it is 2.
    const most = Math.floor(Math.min(line.stock_qty ?? line.qty - (line.returned_qty ?? 0), (await left(line.prod_id)) / (line.pieces ?? 1)))
    if (most < 1) return
    const back = figures.amountsOf({ of: line }, whole(1, most))
    return returnRecord([{ of: line, most, saved_qty: 0, ...back }], { date: day, sold: data.customer.inv_date }, figures.totals)
  }

  // Holds only orders that were not cancelled. billsOrder takes them out again, so no order is
  // billed twice.
  const ordered: { soMasId: number; prod_id: number; qty: number }[] = []
  const trade = {
    buys: async () => void bought.push(await enter(null)),
    async corrects() {
      const one = untouched()
      // Changes the entry in place, so its position in bought stays and hasFree follows the new
      // version.
      if (one) Object.assign(one, await enter(one.id))
    },
    async deletes() {
      const one = untouched()
      if (!one) return
      await must('markPurchaseDeleted_desk', { invoiceId: one.id })
      bought.splice(bought.indexOf(one), 1)
    },
    async moves() {
      // Goods go either way. The user of the place that gives them away makes the transfer, and
      // may give no more than lies there.
      const [from, to] = once(0.5) ? users : users.toReversed()
      const prod_id = of(goods)
      const most = await left(prod_id, from!.place)
      if (most < 1) return
      const items = [{ prod_id, prod_qty: whole(1, most) }]
      await must('addStockTransfer_desk', { stk_trans_date: day, from_stk: from!.place, to_stk: to!.place, items }, from!.id)
    },
    /** Gives the product a new batch, with another label and price. */
    relabels: () => must('addProductBatch_desk', { batch: { prod_id: of(goods), cp: whole(50, 300), barcode_type: 'none' } }),
    async orders() {
      const [prod_id, qty] = [of(goods), whole(1, 5)]
      const items = [{ prod_id, qty, price: 10, productDiscount: 0, totalPrice: qty * 10, cgstAmount: 0, sgstAmount: 0, taxPercent: 0 }]
      const totals = { subtotal: qty * 10, cgst: 0, sgst: 0, grandTotal: qty * 10 }
      const { id } = (await must('soSave_desk', { soMasId: null, customerId: 1001, soDate: day, discountAmt: 0, totals, items }, of(users).id)).data
      // About half of the orders are cancelled at once and never reach the list.
      if (once(0.5)) await must('soCancel_desk', { soMasId: id })
      else ordered.push({ soMasId: id, prod_id, qty })
    },
    async sendsBack() {
      // A purchase that was returned before may be drawn again; partOf then offers only what its
      // lines have left.
      const one = of(bought.filter(({ hasFree }) => !hasFree))
      const record = one && (await partOf('getInvoiceForPurchaseReturn', { invoiceId: one.id }))
      if (!record) return
      one.isReturned = true
      const { sales_rt_id } = await must('savePurchaseReturnMasSub', record, of(users).id)
      // The accounts need the id that the first call returns. The whole amount goes into credit,
      // so no cash or bank money moves.
      await must('savePurchaseReturnAcc', { sales_rt_id, in_cash: 0, in_bank: 0, in_credit: record.grand_tot_amt, org_bank_id: 1 })
    },
  }

  const sold: number[] = []
  const selling = {
    async sells() {
      const { place, sell } = of(users)
      const prod_id = of(goods)
      // With nothing left the upper limit is still 3, so stock can go below zero.
      const qty = whole(1, Math.max(await left(prod_id, place), 3)) // some sell what isn't there yet
      sold.push((await sell({ party: 1003, lines: [[prod_id, qty, 250, 18]], cash: 100 })).id)
    },
    async billsOrder() {
      const order = ordered.pop()
      if (!order) return
      // The order is billed with the price of 10 and no tax that it was saved with, and only then
      // marked as converted.
      sold.push((await of(users).sell({ party: 1001, lines: [[order.prod_id, order.qty, 10, 0]] })).id)
      await must('finalizeSalesOrderConversion_desk', { soMasId: order.soMasId })
    },
    async takesBack() {
      const invoiceId = of(sold)
      const record = invoiceId && (await partOf('getInvoiceForSalesReturn_desk', { invoiceIds: [invoiceId] }))
      if (!record) return
      const { sales_rt_id } = await must('saveSalesReturn_desk', { data: record }, of(users).id)
      // Unlike a purchase return, this one is paid back wholly in cash.
      await must('saveSalesReturnAcc_desk', { data: { sales_rt_id, in_cash: record.grand_tot_amt, in_bank: 0, in_credit: 0, org_bank_id: 1 } })
    },
    async exchanges() {
      const one = of(bought)
      // Purchases with free goods are drawn here, too, and the amounts come from asPriced instead
      // of asBooked.
      const record = one && (await partOf('getInvoiceForWarrantyReturn_desk', { invoiceId: one.id, customerId: 0 }, asPriced))
      if (!record) return
      one.isReturned = true
      const { sales_rt_id } = await must('saveWarrantyReturnMasSub', { waranty_date: day, narration: '', items: record.items }, of(users).id)
      // The purchase keeps isReturned even when the exchange is cancelled, so it is not corrected
      // or deleted afterwards.
      if (once(0.3)) await must('cancelWarrantyReturn', { sales_rt_id })
    },
    uses: () => must('saveStockUseRow_desk', { data: { prod_id: of(goods), qty: whole(1, 4), date: day } }, of(users).id),
    makes: () => must('saveStockRow_desk', { data: { id: null, prod_id: of(goods), qty: whole(1, 9), amt: whole(50, 150), date: day } }, of(users).id),
  }

  // One signed figure: a loss of 5 gives -5.
  async function result() {
    const { profit, loss } = netResult(await resultParts(db, span))
    return roundMoney(profit - loss)
  }
  return { db, of, trade, selling, result }
}

test.each([
  [1, {}],
  [2, {}],
  [3, { org_gst_type: 'Composition' }],
])(
  'goods that are bought and moved earn nothing, wherever they lie, and later every place agrees (%i)',
  async (seed, org) => {
    const { db, of, trade, selling, result } = await openPlaces(seed * 7919, org)
    // Taken while there are products but none of the test's purchases yet; the first 25 steps are
    // measured against it.
    const before = await result()
    const steps: string[] = []
    const step = async (work: Record<string, () => Promise<unknown>>) => {
      const name = of(Object.keys(work))
      steps.push(name)
      await work[name]!()
    }
    // Each drawn sendsBack widens the tolerance by 0.51, even if it found nothing to return. After
    // two of them the result may be off by 1.04.
    let rounded = 0
    for (let count = 0; count < 25; count++) {
      await step(trade)
      if (steps.at(-1) === 'sendsBack') rounded += 0.51
      // The names of the steps stand on both sides only so that a failure shows the sequence that
      // led to it.
      expect([...steps, Math.abs((await result()) - before) <= rounded + 0.02, await disagreements(db)]).toEqual([...steps, true, []])
    }
    for (let count = 0; count < 25; count++) {
      // Selling, using and making goods may change the result, so from here on only the agreement
      // of the books is checked.
      await step({ ...trade, ...selling })
      expect([...steps, await disagreements(db)]).toEqual([...steps, []])
    }
  },
  60_000,
)
