// Saves what the lines of a purchase have cost, and values its goods in the stock by that.
import { compareMoney } from '../toolkit/rules/inr.ts'
import type { Database } from './database.ts'
import { chargesGst } from './gst.ts'
import { type Figures, lineCosts } from './line-costs.ts'
import { correctStock, stockMoves } from './stock.ts'

interface Bill {
  id: number
  tot_amt: number
  tot_cgst: number
  tot_sgst: number
  discount_amt: number
  grand_tot_amt: number
}

/** True when the company can't claim the tax of a purchase. The purchase's accounts say so; before there are any, `chargesGst` does. */
export async function bearsTax(db: Database, { id, tot_cgst, tot_sgst }: Pick<Bill, 'id' | 'tot_cgst' | 'tot_sgst'>) {
  if (!(tot_cgst + tot_sgst > 0)) return false
  const [accounts] = await db.find('pur_acc_mas', { inv_id: id, del_flag: 0 })
  return accounts ? accounts.tot_cgst + accounts.tot_sgst === 0 : !(await chargesGst(db))
}

/**
 * Returns the lines of a purchase with their `cost`: what was paid for each line after all discounts. The cost includes tax when the company can't claim it.
 */
export async function withCosts<Line extends Figures & { tax_percent: number; groupDiscount?: number | null }>(
  db: Database,
  bill: Bill,
  lines: readonly Line[],
): Promise<(Line & { cost: number })[]> {
  const billed = lines.map(({ tot_price, tot_cgst, tot_sgst, tax_percent: rate, groupDiscount: shared }) => ({ tot_price, tot_cgst, tot_sgst, rate, shared }))
  const costs = lineCosts(billed, {
    taxable: bill.tot_amt,
    tax: bill.tot_cgst + bill.tot_sgst,
    discount: bill.discount_amt,
    total: bill.grand_tot_amt,
    bearsTax: await bearsTax(db, bill),
  })
  return lines.map((line, place) => ({ ...line, cost: costs[place]! }))
}

/** Returns what was paid for each product of a purchase; 0 for services, which have no value in the stock. */
const paidFor = (db: Database, pur_id: number, which = '', ...values: number[]) =>
  db.query<{ prod_id: number; paid: number }>(
    `SELECT l.prod_id, SUM(CASE p.ledg_stat WHEN 1 THEN 0 ELSE l.cost END) AS paid FROM pur_order_det l JOIN prod_mas p ON p.id = l.prod_id
     WHERE l.bill_mas_id = ? AND l.del_flag = 0 ${which} GROUP BY l.prod_id`,
    pur_id,
    ...values,
  )

/** Copies the costs from the saved lines of a purchase to its goods in the stock. */
export async function valueStock(db: Database, pur_id: number) {
  const rows = await db.query<{ id: number; prod_id: number; qty: number; cost: number }>(
    `SELECT id, prod_id, qty, cost FROM ${stockMoves} m WHERE kind = 'purchase' AND doc = ?`,
    pur_id,
  )
  if (rows.length === 0) return
  const paid = new Map((await paidFor(db, pur_id)).map(row => [row.prod_id, row.paid]))
  const came = new Map<number, number>()
  for (const { prod_id, qty } of rows) came.set(prod_id, (came.get(prod_id) ?? 0) + qty)
  for (const { id, prod_id, qty, cost: before } of rows) {
    const cost = (paid.get(prod_id) ?? 0) / (came.get(prod_id) || 1)
    if (compareMoney(before * qty, cost * qty) !== 0) await correctStock(db, 'purchase', id, { qty, cost })
  }
}

/** Works out what each line of a purchase has cost. Saves that on the lines and for the goods in the stock. */
export async function valuePurchase(db: Database, pur_id: number) {
  const [bill] = await db.find('pur_order_mas', { id: pur_id })
  const lines = await db.find('pur_order_det', { bill_mas_id: pur_id, del_flag: 0 })
  for (const [place, { id, cost }] of (await withCosts(db, bill!, lines)).entries())
    if (compareMoney(cost, lines[place]!.cost) !== 0) await db.update('pur_order_det', { id }, { cost })
  await valueStock(db, pur_id)
}

/**
 * Returns what a unit of a product has cost in the purchase `doc_id`. `qty`: how many units came with this purchase. Returns 0 for a service. If the purchase
 * has no costs yet, saves them first.
 */
export async function unitCost(db: Database, { doc_id, prod_id, qty }: { doc_id: number; prod_id: number; qty: number }) {
  const read = async () => (await paidFor(db, doc_id, 'AND l.prod_id = ?', prod_id))[0]?.paid ?? 0
  const paid = (await read()) || (await valuePurchase(db, doc_id).then(read))
  return qty > 0 ? paid / qty : 0
}
