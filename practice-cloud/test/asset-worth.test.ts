// How much assets take out of their blocks when they are sold, whatever happens later.
import { expect, test } from 'vitest'
import { saveAccounts, settleBill } from '../../src/books/accounts.ts'
import { assetWorths, worthOf } from '../../src/books/asset-worth.ts'
import { rebook } from '../../src/books/balances.ts'
import { saveBill } from '../../src/books/bills.ts'
import { documents, type Trade } from '../../src/books/documents.ts'
import type { Request } from '../../src/server/answers.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'
import { disagreements, forgetFirst } from '../agree/disagreements.ts'
import { openCompany } from '../companies.ts'
import { furnish } from '../server.ts'
import { openTill } from './till.ts'

/**
 * A step with buys or sells books a bill, or corrects one if again is given. A step with neither
 * types an amount on the card if it has says, and otherwise cancels the bill that again points to.
 */
interface Step {
  /** The price for which the asset is bought or sold. Without either, the step cancels an earlier one. */
  buys?: number
  sells?: number
  /**
   * The price is for all pieces together: 7,000 with a qty of 2 is 3,500 each. One piece if left
   * out.
   */
  qty?: number
  /** Only a part is sold, with so much of the asset's worth. */
  part?: number
  /** The earlier step that is corrected. */
  again?: number
  /** The step's date, in days ago. */
  ago?: number
  /** The asset is sold on a fee bill. */
  bySchool?: true
  /** An amount that is typed on the asset's card. */
  says?: number
}

/**
 * After the name come the amount on the asset's card and the steps. The last two numbers are how
 * far the block has moved from its opening 100,000, and profit less loss. An asset brought along
 * at 42,000 and sold for 45,000 moves the block by -42,000 and gains 3,000. Three pieces bought
 * for 10,000 and sold for 4,000 and 7,000 leave the block as it was and gain 1,000.
 */
const cases: [what: string, card: number, steps: Step[], left: number, gained: number][] = [
  ['one without an amount leaves by what was paid', 0, [{ buys: 50_000 }, { sells: 40_000 }], 0, -10_000],
  ['one with an amount leaves by what was paid, too', 59_000, [{ buys: 50_000 }, { sells: 40_000 }], 0, -10_000],
  ['one that was brought along leaves by its amount', 42_000, [{ sells: 45_000 }], -42_000, 3_000],
  ['… less what was sold of it', 42_000, [{ sells: 12_000, part: 10_000 }, { sells: 32_000 }], -42_000, 2_000],
  ['… the next piece is whole again', 3_000, [{ sells: 500, part: 1_000 }, { sells: 2_000 }, { sells: 3_000 }], -6_000, -500],
  ['an amount that is typed later is what each piece is worth then', 0, [{ buys: 50_000 }, { says: 42_500 }, { sells: 40_000 }], 7_500, -2_500],
  ['… what was sold of it before is out of it', 42_000, [{ sells: 10_000, part: 10_000 }, { says: 30_000 }, { sells: 30_000 }], -40_000, 0],
  ['… a sale keeps what it took out', 42_000, [{ sells: 42_000 }, { says: 20_000 }, { sells: 43_000, again: 0 }, { sells: 20_000 }], -62_000, 1_000],
  [
    '… and when it is cancelled, the next sale keeps what that took out',
    42_000,
    [{ sells: 42_000 }, { sells: 42_000 }, { says: 20_000 }, { again: 0 }, { sells: 41_000 }],
    -84_000,
    -1_000,
  ],
  ['pieces share what they cost', 0, [{ buys: 10_000, qty: 3 }, { sells: 4_000 }, { sells: 7_000, qty: 2 }], 0, 1_000],
  [
    'a part is corrected after the rest was sold',
    0,
    [{ buys: 50_000 }, { sells: 10_000, part: 10_000 }, { sells: 40_000 }, { sells: 10_000, part: 15_000, again: 1 }],
    0,
    0,
  ],
  ['… or cancelled', 42_000, [{ sells: 10_000, part: 10_000 }, { sells: 32_000 }, { again: 0 }], -42_000, -10_000],
  ['a purchase is corrected after the sale', 0, [{ buys: 50_000 }, { sells: 40_000 }, { buys: 45_000, again: 0 }], 0, -5_000],
  ['… and that was on a fee bill', 0, [{ buys: 50_000 }, { sells: 40_000, bySchool: true }, { buys: 45_000, again: 0 }], 0, -5_000],
  ['a purchase is entered after the sale', 0, [{ sells: 40_000 }, { buys: 50_000, ago: 2 }], 0, -10_000],
  ['one is bought after another was sold', 42_000, [{ sells: 42_000, ago: 2 }, { buys: 30_000 }, { sells: 30_000 }], -42_000, 0],
  ['a sale is cancelled, and made again', 0, [{ buys: 50_000 }, { sells: 40_000 }, { again: 1 }, { sells: 45_000 }], 0, -5_000],
  ['it was sold twice, and the first sale is cancelled', 0, [{ buys: 50_000 }, { sells: 40_000 }, { sells: 40_000 }, { again: 1 }], 0, -10_000],
]

const saves = { purchase: 'generatepurchase_invoice_desk', sale: 'generateInvoice_desk', feeBill: 'generateInvoice_edu_desk' }
/**
 * Some saves answer with the id at the top, others inside data.
 */
const savedId = ({ data, invoiceId }: Request): number => invoiceId ?? data.invoiceId

test('an asset leaves its block by what is left of it, whatever is corrected, cancelled or typed later', async () => {
  const { db, must } = await openTill({ onBoth: true })
  const now = today(new Date())
  const [year] = await db.query<{ id: number }>('SELECT id FROM fy_mas WHERE active = 1')
  const found = []
  for (const [what, item_amount, steps] of cases) {
    // Each case has a block of its own, named after the case, so its result can be found by name
    // in the report and no case disturbs another.
    const block_id = await db.insert('block_mas', { block_name: what, status: 1, acc_map_id: 10 })
    await db.insert('opening_mas', { ledger: 'block', ledger_id: block_id, amt: 100_000, op_date: now })
    const card = { block_id, item_name: what, dep_rate: 15 }
    const { insertId: id } = await must('insertBlockSub_desk', { ...card, item_amount })
    // The block's amount must match the opening entry of 100,000, or the books would disagree at
    // the end.
    await db.add('block_mas', { id: block_id }, { blk_amt: 100_000 })
    // The again of a step is an index into this list, which grows only with new bills.
    // Corrections, cancellations and typed amounts add nothing, so they must not be counted. A
    // cancelled bill stays in its place.
    const made: { trade: Trade; invoiceId: number }[] = []
    for (const { buys, sells, qty = 1, part, again, ago = 0, bySchool, says } of steps) {
      // Compared with undefined because 0 is a valid index, that of the first bill.
      const before = again === undefined ? undefined : made[again]!
      const total = buys ?? sells
      if (says !== undefined) await must('updateBlockSub_desk', { id, ...card, item_amount: says })
      // Steps without a price end here, whether they typed an amount or cancelled a bill.
      if (total === undefined) {
        if (before) await must(before.trade === 'sale' ? 'markInvoiceDeleted_desk' : 'markInvoiceDeletededu_desk', { invoiceId: before.invoiceId })
        continue
      }
      // A correction takes its kind from its own fields, not from the earlier step, so it must
      // repeat buys or sells.
      const trade = buys ? 'purchase' : bySchool ? 'feeBill' : 'sale'
      // Steps run in the order of the list, whatever their dates. A purchase with an ago of 2 can
      // thus be entered after a sale and still be dated before it.
      const day = addDays(now, -ago)
      const totals = { discount: 0, subtotal: total, cgst: 0, sgst: 0, grandTotal: total }
      // The line's prod_id holds the asset's id. The two fields for a part are added only if part
      // is given, and part_wdv is the worth that leaves the block, not the price.
      const line = {
        prod_id: id,
        qty,
        price: total / qty,
        totalPrice: total,
        p_tot_cgst: 0,
        p_tot_sgst: 0,
        taxPercent: 0,
        ...(part && { part: 1, part_wdv: part }),
      }
      const bill = {
        invoiceId: before?.invoiceId,
        invNum: `A${id}`,
        customerId: buys ? 1009 : 1001,
        invDate: day,
        totals,
        items: [line],
        [buys ? 'purchaseType' : 'salesType']: 1,
      }
      // A correction needs the id of the accounts already booked for the bill, so that they are
      // rewritten instead of added a second time. A new bill has none.
      const [accounts] = before ? await db.find<{ id: number }>(documents[trade].header, { inv_id: before.invoiceId }) : []
      const settle = async (inv_id: number) => {
        const money = { date: day, inv_amt: total, cus_id: bill.customerId, adv_inv_amt: 0, tot_cgst: 0, tot_sgst: 0 }
        const acc_id = await saveAccounts(db, trade, accounts?.id ?? null, { inv_id, ...money })
        // Paid in full and in cash, so nothing stays open on the bill.
        await settleBill(db, trade, acc_id, day, { in_cash: total, in_bank: 0 })
        return acc_id
      }
      // The accounts of a purchase move its block; a sale moves it itself.
      const save = async () => savedId(await must(saves[trade], { data: bill }))
      // A sale is saved here, before rebook, and a purchase only inside it. The 0 makes the ||=
      // below call save for a purchase; a sale already has its id there and is not saved twice.
      let invoiceId = trade === 'purchase' ? 0 : await save()
      await rebook(db, trade, accounts?.id ?? null, async () => settle((invoiceId ||= await save())))
      if (!before) made.push({ trade, invoiceId })
    }
    const [block] = await db.find('block_mas', { id: block_id })
    const results = (await must('getBlockProfitLoss_desk', { fy_id: year!.id })).data as { block_name: string; total_profit: number; total_loss: number }[]
    const result = results.find(({ block_name }) => block_name === what)
    // A block that the report doesn't list counts as having neither profit nor loss.
    found.push([what, block!.blk_amt - 100_000, (result?.total_profit ?? 0) - (result?.total_loss ?? 0)])
  }
  // All cases are compared at once, each with its name, so a failure shows every case that is off.
  expect(found).toEqual(cases.map(([what, , , left, gained]) => [what, left, gained]))
  expect(await disagreements(db)).toEqual([])
})

test('an asset that an earlier Nivra sold as worth nothing takes out what was paid for it; what cards say of others still counts', async () => {
  const books = await openCompany({ code: 'NIVRA1', name: 'Shree Lakshmi Traders' })
  const { db } = books
  const [day, block_id] = [today(new Date()), 1]
  // Books a bill directly through the functions of the books, without a server call. The discount
  // lowers what is paid: 9,000 less 1,000 is settled with 8,000. Given an invoiceId, it corrects
  // that bill.
  const trade = async (trade: Trade, prod_id: number, total: number, { line = {}, date = day, invoiceId = 0, discount = 0 } = {}) => {
    const paid = total - discount
    const totals = { discount, subtotal: total, cgst: 0, sgst: 0, grandTotal: paid }
    const items = [{ prod_id, qty: 1, price: total, totalPrice: total, p_tot_cgst: 0, p_tot_sgst: 0, taxPercent: 0 }]
    const type = trade === 'purchase' ? { purchaseType: 1 } : { salesType: 1 }
    const { invoiceId: inv_id } = await saveBill(db, trade, { invoiceId, customerId: 1009, invDate: date, totals, items, ...type })
    // Overwrites fields of the saved line, which is how a sale gets a book_value that the present
    // code did not work out.
    if (trade === 'sale') await db.update('bill_det', { bill_mas_id: inv_id, prod_id }, line)
    // A correction changes only the bill; the accounts below are made for new bills.
    if (invoiceId) return inv_id
    await rebook(db, trade, null, async () => {
      const id = await saveAccounts(db, trade, null, { inv_id, date, inv_amt: paid, cus_id: 1009, adv_inv_amt: 0, tot_cgst: 0, tot_sgst: 0 })
      await settleBill(db, trade, id, date, { in_cash: paid, in_bank: 0 })
      return id
    })
    return inv_id
  }
  // The inserts are not awaited here, so the four names hold promises and each use has to await
  // them.
  const [lathe, drill, press, shelf] = [0, 42_000, 59_000, 3_000].map(prod_price =>
    db.insert('block_sub', { block_id, item_name: `At ${prod_price}`, prod_price }),
  )
  for (const item of [lathe, drill, press]) await trade('purchase', (await item)!, 50_000)
  // These two sales get stored worths that differ from what the assets say: 0 for a lathe bought
  // for 50,000, and 4,000 for a shelf with 3,000 on its card.
  await trade('sale', (await lathe)!, 40_000, { line: { book_value: 0 } })
  await trade('sale', (await shelf)!, 2_000, { line: { book_value: 4_000 } })
  const bench = await db.insert('block_sub', { block_id, item_name: 'Bench' })
  const years = await db.query<{ id: number; to_dt: string }>('SELECT id, to_dt FROM fy_mas ORDER BY from_dt DESC LIMIT 2')
  // Closes all years before it opens one, so that exactly one is active. Place 0 is the latest
  // year, 1 the one before.
  const open = async (place: 0 | 1) => {
    await db.update('fy_mas', {}, { active: 0 })
    await db.update('fy_mas', { id: years[place]!.id }, { active: 1 })
  }
  const safe = await db.insert('block_sub', { block_id, item_name: 'Safe' })
  await trade('purchase', bench, 9_000, { discount: 1_000 })
  await open(1)
  await trade('purchase', safe, 5_000, { discount: 500, date: years[1]!.to_dt })
  await open(0)
  forgetFirst(db)
  // The 1,500 is both discounts together, 1,000 for the bench and 500 for the safe.
  await db.add('block_mas', { id: block_id }, { blk_amt: 1_500 }) // the block had the prices before the discounts
  // The wrong worth has to be noticed first; otherwise the empty list below would prove nothing.
  expect((await disagreements(db)).join()).toContain('sold asset At 0')
  await db.remove('table_mended', {})
  // Run twice, so that a second start that changed the figures again would show up in the checks
  // below.
  for (const _start of [1, 2]) await furnish(books)
  expect(await disagreements(db)).toEqual([])
  const worth = await assetWorths(db, await Promise.all([lathe, drill, press, shelf, bench, safe]))
  // The lathe is used up. The drill keeps the 42,000 of its card, but the press, with 59,000 on
  // its card, is worth the 50,000 paid. The bench is down to 8,000 after its discount, while the
  // safe, bought in the year before, stays at 5,000.
  expect(worth.map(asset => worthOf(asset))).toEqual([0, 42_000, 50_000, 3_000, 8_000, 5_000])

  // Last year is opened again, and the asset's sale stays as it is.
  const saw = await db.insert('block_sub', { block_id, item_name: 'Saw' })
  await open(1)
  const invoiceId = await trade('purchase', saw, 9_000, { date: years[1]!.to_dt })
  await open(0)
  await trade('sale', saw, 8_000)
  await open(1)
  await trade('purchase', saw, 7_000, { date: years[1]!.to_dt, invoiceId })
  // The purchase went from 9,000 down to 7,000 after the sale, yet the sale still takes out 9,000.
  // The price of 8,000 picks out the sale's line.
  expect(await db.find('bill_det', { prod_id: saw, tot_price: 8_000 })).toMatchObject([{ book_value: 9_000 }])
})
