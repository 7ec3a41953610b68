import { expect, test } from 'vitest'
import { resultParts } from '../../src/books/statements.ts'
import { bookStock, stockOf, transferStock } from '../../src/books/stock.ts'
import { stockLeft, stockValue } from '../../src/books/stock-value.ts'
import { netResult } from '../../src/frame/rules/net-result.ts'
import { purchaseAsBill, purchaseFromSaved } from '../../src/purchase/rules/saved-purchase.ts'
import { stockChanges, stockRows } from '../../src/purchase/rules/stock-rows.ts'
import { saveSetting } from '../../src/server/settings.ts'
import { roundMoney } from '../../src/toolkit/rules/inr.ts'
import { disagreements } from '../agree/disagreements.ts'
import { type Bought, openBuyer } from './buyer.ts'
import { day } from './on-credit.ts'
import { openTill } from './till.ts'

async function openShop(org = {}) {
  const till = await openTill()
  const { db } = till
  await db.update('org_mas', {}, org)
  const party = await db.insert('cus_mas', { cus_name: 'Deccan Metals', cus_cat: 1, gst_num: '29AAGFD5540B1ZX', tax_type: 0 })
  const product = async (prod_name: string, more = {}) => {
    const id = await db.insert('prod_mas', { prod_name, cgst: 9, sgst: 9, ...more })
    await db.insert('prod_batch', { prod_id: id })
    return id
  }
  const [kettle, pan, screw] = [await product('Kettle'), await product('Pan'), await product('Screw', { cgst: 0, sgst: 0 })]
  const fitting = await product('Fitting', { ledg_stat: 1 })
  const profit = async () => {
    const { profit, loss } = netResult(await resultParts(db, { to: day }))
    return roundMoney(profit - loss)
  }
  const [worth, earned] = [await stockValue(db, day), await profit()]
  /** How much the stock's worth and the profit have changed since the beginning. */
  const since = async () => [roundMoney((await stockValue(db, day)) - worth), roundMoney((await profit()) - earned)]
  /** What a product's stock is worth, in all or at a place. */
  const worthOf = async (id: number, place?: number) => roundMoney((await stockLeft(db, day, { place, of: [id] }))[0]?.closing_amt ?? 0)
  return { ...till, buy: openBuyer(till), party, kettle, pan, screw, fitting, since, worthOf }
}

const ofBoth = (kettle: number, pan: number, [atKettle, atPan]: [number, number]) => [
  { prod_id: kettle, qty: 20, free_qty: 4, price: atKettle },
  { prod_id: pan, qty: 10, price: atPan },
]

test.each([
  ['without GST in the prices', {}, false, [150, 200], 4410],
  ['with GST in the prices', {}, true, [177, 236], 4410],
  ['for a company that can’t claim GST back', { org_gst: '' }, false, [150, 200], 5220],
] as const)('a purchase with any discount changes no profit, and free goods share the cost of the others: %s', async (_case, org, inclusive, prices, worth) => {
  const { db, buy, party, kettle, pan, since, worthOf } = await openShop(org)
  const bought: Bought = { party, lines: ofBoth(kettle, pan, [...prices]), inclusive, onRate: 500, onBill: 90 }
  const id = await buy(bought)
  expect(await since()).toEqual([worth, 0])
  if (worth === 4410) expect([await worthOf(kettle), await worthOf(pan)]).toEqual([2646, 1764])
  await buy({ ...bought, onBill: 190 }, id)
  expect(await since()).toEqual([worth - 100, 0])
  expect(await disagreements(db)).toEqual([])
})

test('5,000 screws for 1,234 are worth exactly that, and a service costs its price less its part of the discount', async () => {
  const { db, buy, party, kettle, screw, fitting, since } = await openShop()
  await buy({ party, lines: [{ prod_id: screw, qty: 5000, price: 0.2468 }] })
  expect(await since()).toEqual([1234, 0])
  const both = [kettle, fitting].map(prod_id => ({ prod_id, qty: 1, price: 500 }))
  await buy({ party, lines: both, onRate: 100 })
  expect(await since()).toEqual([1684, -450])
  expect(await disagreements(db)).toEqual([])
})

test('goods keep their cost when they are moved, even if their purchase is corrected later', async () => {
  const { db, buy, party, kettle, pan, worthOf } = await openShop()
  const godown = 1
  const move = (qty: number, from_stk: number, to_stk: number, prod_id = kettle) =>
    transferStock(db, { stk_trans_date: day, from_stk, to_stk, items: [{ prod_id, prod_qty: qty }], created_usr: 1 })
  const lies = async () => [await worthOf(kettle, 0), await worthOf(kettle, godown), await worthOf(kettle)]
  const bought: Bought = { party, lines: ofBoth(kettle, pan, [150, 200]), onRate: 500, onBill: 90 }
  const first = await buy(bought)
  await buy({ party, lines: [{ prod_id: kettle, qty: 16, price: 150 }] })
  await move(6, 0, godown)
  expect(await lies()).toEqual([4384.5, 661.5, 5046])
  await move(20, 0, godown) // 18 of the first purchase, and 2 of the other
  await move(8, godown, 0)
  expect(await lies()).toEqual([2982, 2064, 5046])
  await buy({ ...bought, onBill: 0 }, first)
  expect(await lies()).toEqual([3000, 2100, 5100])

  await bookStock(db, 'sale', { prod_id: pan, qty: 4, day })
  await buy({ party, lines: [{ prod_id: pan, qty: 5, price: 300 }] })
  await move(8, 0, godown, pan)
  expect([await worthOf(pan, 0), await worthOf(pan, godown), await worthOf(pan)]).toEqual([900, 1680, 2580])
})

test('a box that had 12 pieces when it was bought has 12 when its purchase is saved again and when it goes back, though a box has 10 today', async () => {
  const { db, must, buy, party, screw } = await openShop()
  await db.update('prod_mas', { id: screw }, { loose_stat: 1, loose_count: 12 })
  const invoiceId = await buy({ party, lines: [{ prod_id: screw, qty: 5, free_qty: 1, price: 144 }] })
  await db.update('prod_mas', { id: screw }, { loose_count: 10 })
  const { data: shelf } = await must('getBillingpurchaseDataother_desk')
  const { lines, inclusive, date } = purchaseFromSaved(purchaseAsBill((await must('getpurchaseInvoiceById_desk', { invoiceId })).data), shelf)
  const { data: stood } = await must('getOldpurchaseQty_desk', { invoiceId })
  expect([stood[0].qty, stockChanges(stockRows(lines, inclusive, date), stood)]).toEqual([72, { written: [], gone: [] }])

  const box = { invoice_id: invoiceId, prod_id: screw, qty: 1, price: 144, tot_price: 144, tot_cgst: 0, tot_sgst: 0 }
  await must('savePurchaseReturnMasSub', { salesrt_date: day, grand_tot_amt: 144, items: [box] })
  expect(await stockOf(db, screw, day)).toBe(60)
  await must('saveWarrantyReturnMasSub', { waranty_date: day, items: [box] })
  expect(await stockOf(db, screw, day)).toBe(48)
})

test('whichever batch is sold, the batches add up to the worth of their product, also at a single place', async () => {
  const { db, must, kettle, worthOf } = await openShop()
  const [older, newer] = [(await db.find('prod_batch', { prod_id: kettle }))[0]!.id, await db.insert('prod_batch', { prod_id: kettle })]
  for (const [batch_id, cost] of [[older, 20] as const, [newer, 25] as const]) await bookStock(db, 'entry', { prod_id: kettle, batch_id, qty: 10, cost, day })
  const values = async (loc: number | string = 'all') =>
    (await must('getBrandwiseStockReport', { prod_id: kettle, loc })).data.map(({ stock_value }: { stock_value: number }) => stock_value)
  expect(await values()).toEqual([200, 250])
  await bookStock(db, 'sale', { prod_id: kettle, batch_id: newer, qty: 10, day })
  expect([await values(), await worthOf(kettle)]).toEqual([[250, 0], 250])
  await transferStock(db, { stk_trans_date: day, from_stk: 0, to_stk: 1, items: [{ prod_id: kettle, prod_qty: 4 }], created_usr: 1 })
  expect([await values(0), await values(1)]).toEqual([
    [150, 0],
    [100, 0],
  ])
})

test.each([true, false])(
  'an order for what runs low has the last price as the company enters prices, however the supplier’s bill had them (with GST: %s)',
  async inclusive => {
    const { db, must, buy, party, kettle, screw } = await openShop()
    await saveSetting(db, 'gstPriceMode', String(Number(inclusive)))
    await buy({
      party,
      lines: [
        { prod_id: kettle, qty: 2, price: inclusive ? 100 : 118 },
        { prod_id: screw, qty: 5, price: 3 },
      ],
      inclusive: !inclusive,
    })
    const { data } = await must('poLastSuppliers_desk', { prodIds: [kettle, screw] })
    expect([data[kettle].price, data[screw].price]).toEqual([inclusive ? 118 : 100, 3])
  },
)
