/*
 * Prices the same baskets as a waiter's lines, an order at a table, an online order and a room
 * bill, and expects equal rounded totals wherever the area adds the same. Each case opens its own
 * practice cloud and stores its price settings and five dishes there. The pricing rules give the
 * expected totals, and one basket ties these to amounts worked out by hand. The orders themselves
 * go through the server and come back through the query that billing uses.
 */
import { expect, onTestFinished, test } from 'vitest'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { salePricing } from '../../billing/rules/pricing.ts'
import { chargesOn, stayLines } from '../../booking/rules/bill.ts'
import { billPriceOf } from '../../booking/rules/words.ts'
import type { Product } from '../../masters/operations.ts'
import type { OrderToBill } from '../../orders/operations.ts'
import { billLines } from '../../orders/rules/order.ts'
import { orders } from '../../server/orders.ts'
import { listedProduct, withBatch } from '../../server/products.ts'
import { orderAtTable, orderOnline } from '../../server/visits.ts'
import { inArea } from '../../trade/rules/area-price.ts'
import { type BillingItem, newLine, type Pricing } from '../../trade/rules/line.ts'
import { billTotals } from '../../trade/rules/trade-math.ts'

/** Each dish with its selling price, GST, MRP and the discount off it. */
const dishes = [
  [160, 5, 200, 20],
  [40, 18, 50, 20],
  [35, 5, 45, 0],
  [99, 12, 110, 10],
  [7, 0, 8, 25],
] as const
const ways = {
  'exclude GST': { gstPriceMode: '0', mrp_enabled: '1' },
  'include GST': { gstPriceMode: '1', mrp_enabled: '0' },
  'come from the MRP': { gstPriceMode: '1', mrp_enabled: '1' },
}

/**
 * The same dishes cost the same, whoever takes the order. The amounts were worked out by hand: two of the first dish and one of the second, in the area and as
 * a takeaway.
 */
test.for<[keyof typeof ways, gstin: boolean, inArea: number, takeaway: number]>([
  ['exclude GST', true, 432, 383],
  ['include GST', true, 405, 360],
  ['come from the MRP', true, 396, 360],
  ['exclude GST', false, 405, 360],
  ['include GST', false, 405, 360],
  ['come from the MRP', false, 396, 360],
])('where prices %s, the same dishes cost the same on every way of ordering (with a GSTIN: %s)', async ([way, taxed, ...byHand]) => {
  const cloud = await practiceCloud()
  onTestFinished(() => cloud.close())
  const db = cloud.books('NIVRA3')
  for (const [name, value] of Object.entries(ways[way])) {
    // Removed first, so that one row per setting is left whatever the books came with.
    await db.remove('app_settings', { name })
    await db.insert('app_settings', { name, value })
  }
  if (!taxed) await db.update('org_mas', {}, { org_gst: '' })
  const ids: number[] = []
  for (const [place, [prod_price, gst, mrp, disc_ret]] of dishes.entries()) {
    const prod_id = await db.insert('prod_mas', { prod_name: `Dish ${place}`, cgst: gst / 2, sgst: gst / 2 })
    // With no selling price stored, the price has to come from the MRP less the discount: the
    // third dish then costs 45 and not 35, the last one 6 and not 7.
    const price = way === 'come from the MRP' ? 0 : prod_price
    await db.insert('prod_batch', { prod_id, prod_price: price, mrp, disc_ret, ret_sel_price: (mrp * (100 - disc_ret)) / 100 })
    ids.push(prod_id)
  }
  const products = await db.query<Product>(`SELECT ${listedProduct} FROM ${withBatch}`)
  const dish = (place: number) => products.find(({ id }) => id === ids[place])!
  const inclusive = ways[way].gstPriceMode === '1'
  const facts = { taxed, mrpEnabled: ways[way].mrp_enabled === '1' }
  const usual = salePricing({ inclusive }, facts)
  const line = (place: number, qty: number, extra: number, pricing: Pricing) => inArea(newLine(dish(place), qty, null, pricing), extra, pricing)
  const total = (lines: readonly BillingItem[]) => billTotals(lines, { taxed, overallDiscount: 0 }).rounded

  /** The totals of the order and of its bill, and of a bill to which the cashier has added a dish. */
  async function billed(id: number, more: number, extra: number) {
    // The answer is called directly, with only the database in its context, hence the cast.
    const { data } = await orders.answers.getSalesOrderForBilling_desk!({ soMasId: id }, { db } as never)
    const { so_mas, items } = data as OrderToBill & { so_mas: { grand_tot_amt: number } }
    // The prices of the order itself are read as including GST whatever the setting says; only a
    // dish added at the counter follows `inclusive`.
    const pricing = salePricing({ inclusive: true, orderPrices: { inclusive: true, added: inclusive } }, facts)
    const { lines } = billLines({ items }, products, pricing)
    return [so_mas.grand_tot_amt, total(lines), total([...lines, line(more, 1, extra, pricing)])]
  }

  const table = (await db.query<{ id: number; area: string }>('SELECT id, area FROM dining_table_mas ORDER BY id LIMIT 1'))[0]!
  const pin = '4821'
  // First the basket worked out by hand, then three of each dish alone, then all five dishes
  // together with 1 to 5 pieces.
  const baskets: [place: number, qty: number][][] = [
    [
      [0, 2],
      [1, 1],
    ],
    ...dishes.map((_dish, place): [number, number][] => [[place, 3]]),
    dishes.map((_dish, place) => [place, place + 1]),
  ]
  for (const extra of [15, 0, 7]) {
    // `orderAtTable` is not given the extra, so it has to be in the books before the order is
    // placed.
    await db.update('dining_area_mas', { area_name: table.area }, { price_amt: extra })
    for (const [at, basket] of baskets.entries()) {
      const wanted = basket.map(([place, qty]) => ({ prod_id: ids[place]!, qty }))
      // `more` adds one piece of the second dish, the same that `billed` adds when its `more` is
      // 1.
      const waiter = (extra: number, more = false) =>
        total([...basket.map(([place, qty]) => line(place, qty, extra, usual)), ...(more ? [line(1, 1, extra, usual)] : [])])
      // Where prices exclude GST, 2 × 175 plus 5% is 367.50 and 55 plus 18% is 64.90, together
      // 432.40 and rounded 432. From the MRP the extra comes before the discount: 215 less 20% is
      // 172, twice that plus 52 is 396.
      if (at === 0 && extra === 15) expect([waiter(15), waiter(0)]).toEqual(byHand)

      await db.insert('table_visit_mas', { table_id: table.id, party_no: 1, pin, created_usr: 1 })
      const { so_mas_id } = await db.transaction(db => orderAtTable(db, { table_id: table.id, pin }, wanted))
      expect(await billed(so_mas_id, 1, extra), `${basket} with ${extra}`).toEqual([waiter(extra), waiter(extra), waiter(extra, true)])
      // Closes the visit, so that the next round orders on a visit of its own at the same table.
      await db.update('table_visit_mas', {}, { closed: 1 })

      // An online order has no table, so it must cost the same as with no extra, even while the
      // area asks 15.
      const { id } = await db.transaction(db => orderOnline(db, 'Asha', wanted))
      expect(await billed(id, 1, 0)).toEqual([waiter(0), waiter(0), waiter(0, true)])

      // New lines follow `added`, so it should not matter whether the older prices of the order
      // include GST. This compares `grandTotal` instead of `rounded`, and the two may differ by
      // less than 0.05.
      const older = salePricing({ inclusive: false, orderPrices: { inclusive: false, added: inclusive } }, facts)
      const exact = (pricing: Pricing) => {
        const lines = basket.map(([place, qty]) => line(place, qty, extra, pricing))
        return billTotals(lines, { taxed, overallDiscount: 0 }).grandTotal
      }
      expect(exact(older)).toBeCloseTo(exact(usual), 1) // the dish is added to an order whose prices exclude GST

      // The room keeps a bare rate for each dish, which `stayLines` has to turn back into lines
      // with the total of a takeaway.
      const items = basket.map(([place, qty]) => ({ prod_id: ids[place], item_name: '', qty, rate: billPriceOf(dish(place), usual) }))
      const room = stayLines(chargesOn({ items, facilities: [], nights: 0, check_in: '', check_out: '' } as never), products, usual)
      expect(total(room.lines)).toBe(waiter(0))
    }
  }
})
