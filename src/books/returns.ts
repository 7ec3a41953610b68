// Returns: goods that come back from customers, and those that go back to suppliers, against the bills that they are on. A return has a header for each of its
// bills; those of one return share a `group_id`. The goods move when its lines are saved, the ledgers when its refund is.
import { type Day, financialYear, startYear, storedTime } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { isBookable, roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { rebook } from './balances.ts'
import { companyNumbering, findBill, partyOf } from './bills.ts'
import { among, type Database, dayPart, inPeriod, type Row } from './database.ts'
import { documents, type Trade, trades } from './documents.ts'
import { partsOff, priceWithTax, withoutSharedDiscount } from './line-costs.ts'
import { needSum, type Split, unmatched } from './money.ts'
import { nextNumber } from './numbers.ts'
import { pending } from './pending.ts'
import { sendBack } from './send-back.ts'
import type { Booked } from './shared-discount.ts'
import { bookStock, keptUnit, linkRemainingStock, piecesIn, piecesThen, placeOf, type StockMove, splitDayStock, stockMoves, unbookStock } from './stock.ts'
import { needOpenYear } from './years.ts'

/** What differs between goods from customers and goods to suppliers. */
export const returnKinds = {
  salesReturn: {
    trade: 'sale',
    header: 'sales_return_mas',
    lines: 'sales_return_sub',
    refund: 'sales_return_acc',
    number: 'sales_return_inv_num',
    last: 'sr_start_pattern',
    usual: 'SR/',
  },
  purchaseReturn: {
    trade: 'purchase',
    header: 'purchase_return_mas',
    lines: 'purchase_return_sub',
    refund: 'purchase_return_acc',
    number: 'purchase_return_inv_num',
    last: 'pr_start_pattern',
    usual: 'PR/',
  },
} as const
export type ReturnKind = keyof typeof returnKinds

interface Header {
  id: number
  group_id: number
  inv_id: number
  cus_id: number
  salesrt_date: Day
  tax_type: number
  created_usr: number
  tot_amt: number
  tot_cgst: number
  tot_sgst: number
  grand_tot_amt: number
}

/** What of a product on a bill can come back. */
export interface Returnable {
  bill_id: number
  prod_id: number
  /** The quantity sold. */
  qty: number
  /** What earlier returns have brought back. */
  returned_qty: number
  tot_price: number
  tot_cgst: number
  tot_sgst: number
  /** Its share of the discount on the whole bill. */
  bill_discount: number
}

/** A condition in SQL, with the values to bind. */
export type Which = readonly [sql: string, ...values: number[]]

const byId = <Known extends { id: number }>(rows: readonly Known[]) => new Map(rows.map(row => [row.id, row]))

type Bill = Booked & Row & { id: number }
type Sold = Row &
  Record<'bill_id' | 'prod_id' | 'batch_id' | 'price' | 'qty' | 'tot_price' | 'tot_cgst' | 'tot_sgst' | 'tax_percent' | 'shared' | 'pieces', number>

/** The lines of each bill, one for each product. A product that was sold at two prices has their average, as its amounts are refunded. */
function linesByBill(lines: readonly Sold[]) {
  const bills = new Map<number, Sold[]>()
  for (const line of lines) {
    const own = bills.get(line.bill_id)
    const same = own?.find(({ prod_id }) => prod_id === line.prod_id)
    if (!own) bills.set(line.bill_id, [line])
    else if (!same) own.push(line)
    else {
      const qty = same.qty + line.qty
      if (qty > 0 && line.price !== same.price) same.price = roundMoney((same.price * same.qty + line.price * line.qty) / qty)
      for (const sum of ['qty', 'tot_price', 'tot_cgst', 'tot_sgst'] as const) same[sum] += line[sum]
      for (const most of ['tax_percent', 'shared'] as const) same[most] = Math.max(same[most], line[most])
    }
  }
  return bills
}

/**
 * Returns a row for each product of a bill, with the quantity sold and the quantity that came back. Fixed assets are left out. `which`: an SQL condition and
 * its values, such as `['b.id = ?', 5]`. `b` is the table of bills.
 */
export async function returnable(db: Database, kind: ReturnKind, [which, ...values]: Which): Promise<(Returnable & Row)[]> {
  const { trade, header, lines } = returnKinds[kind]
  const { bill, lines: sold, type } = trades[trade]
  const isPurchase = trade === 'purchase'
  const wanted = `b.del_flag = 0 AND b.${type} = 0 AND ${which}`
  const bills = await db.query<Bill>(
    `SELECT b.id, b.cus_id, b.inv_num, b.inv_date, b.gst_price_mode, b.tot_amt AS taxable, b.tot_cgst + b.tot_sgst AS tax, b.discount_amt AS discount
     FROM ${bill} b WHERE ${wanted} ORDER BY ${dayPart('b.inv_date')} DESC, b.id DESC`,
    ...values,
  )
  const found = await db.query<Sold>(
    `SELECT b.id AS bill_id, d.prod_id, d.price, d.disc_percentage, d.batch_id, d.qty, d.tot_price, d.tot_cgst, d.tot_sgst, d.tax_percent,
       ${isPurchase ? 'd.groupDiscount AS shared, d.pieces' : '0 AS shared, 0 AS pieces'}
     FROM ${bill} b JOIN ${sold} d ON d.bill_mas_id = b.id WHERE d.del_flag = 0 AND ${wanted} ORDER BY b.id, d.id`,
    ...values,
  )
  // A customer may have 20,000 lines: bills and products, which many of them share, are read once, and joined below.
  const linesOf = linesByBill(found)
  const returned = groupsOf(
    await db.query<{ inv_id: number; prod_id: number; qty: number }>(
      `SELECT h.inv_id, s.prod_id, SUM(s.qty) AS qty FROM ${header} h JOIN ${lines} s ON s.sales_rt_id = h.id JOIN ${bill} b ON b.id = h.inv_id
       WHERE h.del_flag = 0 AND s.del_flag = 0 AND ${which} GROUP BY h.inv_id, s.prod_id`,
      ...values,
    ),
    ({ inv_id }) => inv_id,
  )
  const products = byId(
    await db.query<Row & { id: number; latest: number | null }>(
      `SELECT p.id, p.prod_name, p.brand_name, p.model_name, p.variant, p.hsn_code, ${isPurchase ? 'p.uom' : keptUnit} AS uom,
         CASE p.ledg_stat WHEN 1 THEN 0 ELSE ${piecesIn} END AS pieces, (SELECT MAX(n.id) FROM prod_batch n WHERE n.prod_id = p.id AND n.del_flag = 0) AS latest
       FROM prod_mas p WHERE p.id IN ${among([...new Set(found.map(({ prod_id }) => prod_id))])}`,
    ),
  )
  const batchOf = ({ batch_id, prod_id }: Sold) => batch_id || products.get(prod_id)?.latest || 0
  const batches = byId(await db.query<Row & { id: number }>(`SELECT id, barcode FROM prod_batch WHERE id IN ${among([...new Set(found.map(batchOf))])}`))

  return bills.flatMap(bill => {
    const before = returned.get(bill.id)
    const own = (linesOf.get(bill.id) ?? []).flatMap(line => {
      const product = products.get(line.prod_id)
      if (!product) return []
      const { brand_name, model_name, variant } = product
      // Written out: to spread the three would take a hundred times as long.
      const row = {
        bill_id: bill.id,
        cus_id: bill.cus_id,
        inv_num: bill.inv_num,
        inv_date: bill.inv_date,
        gst_price_mode: bill.gst_price_mode,
        prod_id: line.prod_id,
        price: line.price,
        disc_percentage: line.disc_percentage,
        qty: line.qty,
        tot_price: line.tot_price,
        tot_cgst: line.tot_cgst,
        tot_sgst: line.tot_sgst,
        cgst: line.tax_percent / 2,
        sgst: line.tax_percent / 2,
        bill_discount: 0,
        prod_name: product.prod_name,
        hsn_code: product.hsn_code,
        uom: product.uom,
        pieces: product.pieces && (line.pieces || product.pieces),
        barcode: batches.get(batchOf(line))?.barcode ?? null,
        returned_qty: before?.find(({ prod_id }) => prod_id === line.prod_id)?.qty ?? 0,
      }
      return (isPurchase ? Object.assign(row, { shared: line.shared, brand_name, model_name, variant }) : row) as Returnable & Row
    })
    if (bill.discount !== 0) shareDiscounts(own, trade, bill)
    return own
  })
}

/**
 * Works out each line's part of the bill's discounts. What lines of one GST rate share came off before tax, and off their amounts here; the rest becomes
 * `bill_discount`.
 */
function shareDiscounts(lines: (Returnable & Row)[], trade: Trade, bill: Booked) {
  const [taxable, tax, discount] = [bill.taxable, bill.tax, bill.discount]
  const billed = lines.map(({ tot_price, tot_cgst, tot_sgst, cgst, sgst, shared }) => ({
    tot_price,
    tot_cgst,
    tot_sgst,
    rate: Number(cgst) + Number(sgst),
    shared: shared as number | null,
  }))
  const own = trade === 'purchase' ? withoutSharedDiscount(billed, { taxable, tax, discount }) : billed
  const given = sumOf(billed, line => line.tot_price) - sumOf(own, line => line.tot_price)
  for (const [place, bill_discount] of partsOff(discount - given, own).entries()) {
    const { tot_price, tot_cgst, tot_sgst } = own[place]!
    Object.assign(lines[place]!, { tot_price, tot_cgst, tot_sgst, bill_discount })
  }
}

/** Returns the condition that finds the bills with these ids, for `returnable`. */
export const ofBills = (ids: readonly unknown[]): Which => [`b.id IN ${among(ids)}`]

/** Returns all headers of the return that has the header `id`; none when it is gone. */
async function headersOf(db: Database, kind: ReturnKind, id: unknown) {
  const { header } = returnKinds[kind]
  return db.query<Header & Row>(
    `SELECT h.* FROM ${header} o JOIN ${header} h ON h.id = o.id OR (o.group_id > 0 AND h.group_id = o.group_id)
     WHERE o.id = ? AND o.del_flag = 0 AND h.del_flag = 0 ORDER BY h.id`,
    Number(id) || 0,
  )
}

/**
 * Returns a saved return, or null when it was deleted. `mas`: its headers, one for each bill. `sub`: its lines. `acc`: its refund, or null when none is saved.
 */
export async function savedReturn(db: Database, kind: ReturnKind, id: unknown) {
  const { header, lines, refund } = returnKinds[kind]
  const mas = await headersOf(db, kind, id)
  if (mas.length === 0) return null
  const own = `h.id IN ${among(mas.map(({ id }) => id))}`
  const sub = await db.query<{ inv_id: number; prod_id: number; qty: number } & Row>(
    `SELECT l.*, h.inv_id FROM ${header} h JOIN ${lines} l ON l.sales_rt_id = h.id WHERE ${own} AND l.del_flag = 0 ORDER BY l.id`,
  )
  const [acc] = await db.query(
    `SELECT MIN(a.id) AS id, MIN(a.sales_rt_id) AS sales_rt_id, ROUND(SUM(a.in_cash), 2) AS in_cash, ROUND(SUM(a.in_bank), 2) AS in_bank,
       ROUND(SUM(a.in_credit), 2) AS in_credit, MAX(a.org_bank_id) AS org_bank_id, MAX(a.bank_ref_no) AS bank_ref_no, MIN(a.del_flag) AS del_flag
     FROM ${header} h JOIN ${refund} a ON a.sales_rt_id = h.id WHERE ${own} AND a.del_flag = 0 HAVING COUNT(*) > 0`,
  )
  return { mas, sub, acc: acc ?? null }
}

/** Returns the next free number for a return of this day. */
export const nextReturnNumber = async (db: Database, kind: ReturnKind, day: Day) => {
  const { header: table, number: column, last, usual } = returnKinds[kind]
  return nextNumber(db, day, { table, column, usual, last: (await companyNumbering(db))?.[last] })
}

export interface SentReturn {
  /** A header of the return that is corrected. */
  edit_id?: number
  salesrt_date: Day
  grand_tot_amt: number
  /** The user's own number for it. */
  ret_inv_num_manual?: string
  items: { invoice_id: number; prod_id: number; qty: number; price: number; tot_price: number; tot_cgst: number; tot_sgst: number; bill_discount?: number }[]
  created_usr?: number
}
type SentLine = SentReturn['items'][number]

const sumOf = <Line>(lines: readonly Line[], figure: (line: Line) => number) => roundMoney(lines.reduce((sum, line) => sum + figure(line), 0))

/** Refuses goods that come back twice, before they were sold, or for more than was paid. `before`: the lines that the return had so far. */
async function needReturnable(db: Database, kind: ReturnKind, day: Day, items: SentLine[], before: { inv_id: number; prod_id: number; qty: number }[]) {
  const sold = await returnable(db, kind, ofBills([...new Set(items.map(({ invoice_id }) => invoice_id))]))
  const keyOf = (bill: number, product: number) => `${bill} ${product}`
  const known = new Map(sold.map(line => [keyOf(line.bill_id, line.prod_id), line]))
  const own = new Map(before.map(line => [keyOf(line.inv_id, line.prod_id), line.qty]))
  for (const line of items) {
    const key = keyOf(line.invoice_id, line.prod_id)
    const found = known.get(key)
    known.delete(key) // a second line of it would come back twice
    const most = found ? Number((found.qty - found.returned_qty + (own.get(key) ?? 0)).toFixed(4)) : 0
    if (!found || !(line.qty > 0) || line.qty > most) throw new Refusal(`Only ${most} of ${found?.prod_name ?? 'this product'} can still come back`)
    const amounts = [line.tot_price, line.tot_cgst, line.tot_sgst, line.bill_discount ?? 0]
    const refunded = priceWithTax(line) - (line.bill_discount ?? 0)
    const paid = ((priceWithTax(found) - found.bill_discount) * line.qty) / found.qty
    if (!amounts.every(amount => isBookable(amount)) || refunded > paid + 0.05) throw new Refusal(`More would go back for ${found.prod_name} than was paid`)
    if (String(found.inv_date).slice(0, 10) > day) throw new Refusal(`Bill ${found.inv_num} is of a later day than this return`)
  }
}

/**
 * Saves a return with its lines, new or corrected, and moves its goods. A corrected return keeps its day. Save the refund with `saveRefund`. Returns the
 * return's id and number, and the taxes that it had before. Throws a `Refusal` when more comes back than was sold or paid.
 */
export async function saveReturn(db: Database, kind: ReturnKind, sent: SentReturn) {
  const { header, lines, number, trade } = returnKinds[kind]
  const saved = sent.edit_id ? await savedReturn(db, kind, sent.edit_id) : null
  if (sent.edit_id && !saved) throw new Refusal('This return no longer exists')
  const day = saved ? saved.mas[0]!.salesrt_date : sent.salesrt_date
  await needOpenYear(db, day)
  if (sent.items.length === 0) throw new Refusal('Nothing comes back')
  await needReturnable(db, kind, day, sent.items, saved?.sub ?? [])

  const bills = [...groupsOf(sent.items, ({ invoice_id }) => invoice_id)].map(([inv_id, items]) => ({
    inv_id,
    items,
    tot_amt: sumOf(items, line => line.tot_price),
    tot_cgst: sumOf(items, line => line.tot_cgst),
    tot_sgst: sumOf(items, line => line.tot_sgst),
    discount: sumOf(items, line => line.bill_discount ?? 0),
  }))
  const exact = bills.map(({ tot_amt, tot_cgst, tot_sgst, discount }) => roundMoney(tot_amt + tot_cgst + tot_sgst - discount))
  const rounding = roundMoney(sent.grand_tot_amt - sumOf(exact, amount => amount))
  if (Math.abs(rounding) > 0.51) throw new Refusal('The lines of this return do not come to its total')

  const typed = sent.ret_inv_num_manual?.trim()
  const numbers = { [number]: typed || (saved ? saved.mas[0]![number] : await nextReturnNumber(db, kind, day)) }
  const year = financialYear(startYear(day)) // a series may begin again each April
  const namesakes = typed
    ? await db.query<{ id: number }>(`SELECT id FROM ${header} WHERE ${number} = ? AND ${inPeriod('salesrt_date')} AND del_flag = 0`, typed, year.from, year.to)
    : []
  if (namesakes.some(({ id }) => !saved?.mas.some(own => own.id === id))) throw new Refusal(`Another return has the number ${typed}`)
  const old = new Map((saved?.mas ?? []).map(row => [row.inv_id, row]))
  if (trade === 'sale')
    for (const id of new Set([...old.keys(), ...bills.map(({ inv_id }) => inv_id)])) {
      const bill = await findBill(db, trade, id)
      await splitDayStock(db, bill)
      await linkRemainingStock(db, bill)
    }
  let place: number | undefined
  for (const row of old.values()) {
    const [left] = await unbookStock(db, kind, 'doc = ?', row.id)
    place ??= left?.place
    await db.remove(lines, { sales_rt_id: row.id })
    if (!bills.some(({ inv_id }) => inv_id === row.inv_id)) await dropHeader(db, kind, row.id)
  }
  place ??= await placeOf(db, sent.created_usr ?? 0)
  const ids: number[] = []
  for (const [at, { inv_id, items, discount, ...amounts }] of bills.entries()) {
    const { cus_id } = await findBill(db, trade, inv_id)
    const party = await partyOf(db, trade, { id: inv_id, cus_id }) // what comes back takes back the tax that was charged
    const row = { ...amounts, ...numbers, grand_tot_amt: roundMoney(exact[at]! + (at === 0 ? rounding : 0)) }
    const known = old.get(inv_id)?.id
    if (known) await db.update(header, { id: known }, row)
    const id =
      known ??
      (await db.insert(header, {
        ...row,
        inv_id,
        cus_id,
        tax_type: party!.tax_type,
        salesrt_date: day,
        created_usr: sent.created_usr,
        created_at: storedTime(new Date()),
      }))
    ids.push(id)
    for (const { prod_id, qty, price, tot_price, tot_cgst, tot_sgst, bill_discount } of items) {
      await db.insert(lines, { sales_rt_id: id, prod_id, qty, price, tot_price, tot_cgst, tot_sgst, bill_discount })
      await moveBack(db, kind, inv_id, { prod_id, qty, doc_id: id, day, place, created_usr: sent.created_usr })
    }
  }
  for (const id of ids) await db.update(header, { id }, { group_id: ids.length > 1 ? ids[0]! : 0 })
  return {
    sales_rt_id: Math.min(...ids),
    old_cgst: sumOf(saved?.mas ?? [], row => row.tot_cgst),
    old_sgst: sumOf(saved?.mas ?? [], row => row.tot_sgst),
    ...numbers,
  }
}

/**
 * Moves returned goods in the stock, in the same batches as their bill has moved them. Customers' goods go back to the place that they left. Goods for a
 * supplier leave `place` first. Goods that the bill never moved stay where they are.
 */
async function moveBack(db: Database, kind: ReturnKind, inv_id: number, { prod_id, qty, place: home, ...move }: Omit<StockMove, 'batch_id'>) {
  const { trade, header } = returnKinds[kind]
  const by = trade === 'sale' ? 'batch_id, place' : 'batch_id'
  const moved = await db.query<{ batch_id: number; place?: number; qty: number; cost: number }>(
    `SELECT ${by}, SUM(qty) AS qty, MAX(cost) AS cost FROM ${stockMoves} m
     WHERE prod_id = ? AND ((kind = '${trade}' AND doc = ?) OR (kind = '${kind}' AND doc IN (SELECT id FROM ${header} WHERE inv_id = ?)))
     GROUP BY ${by} HAVING SUM(qty) > 0 ORDER BY batch_id DESC`,
    prod_id,
    inv_id,
    inv_id,
  )
  const [bought] =
    trade === 'purchase'
      ? await db.query<{ pieces: number }>(
          `SELECT ${piecesThen} AS pieces FROM pur_order_det l JOIN prod_mas p ON p.id = l.prod_id
           WHERE l.bill_mas_id = ? AND l.prod_id = ? AND l.del_flag = 0`,
          inv_id,
          prod_id,
        )
      : []
  let left = qty * (bought?.pieces ?? 1)
  for (const { batch_id, place, qty: most, cost } of moved) {
    const part = Number(Math.min(most, left).toFixed(4))
    if (part <= 0) break
    const own = { ...move, prod_id, batch_id, cost, pur_id: inv_id }
    await (kind === 'salesReturn' ? bookStock(db, kind, { ...own, place, qty: -part }) : sendBack(db, kind, { ...own, place: home, qty: part }))
    left -= part
  }
}

const refundOf = async (db: Database, kind: ReturnKind, id: number) =>
  (await db.query<{ id: number; in_bank: number }>(`SELECT id, in_bank FROM ${returnKinds[kind].refund} WHERE sales_rt_id = ? AND del_flag = 0`, id))[0]

/** Takes a bill off a return, with its part of the refund. */
async function dropHeader(db: Database, kind: ReturnKind, id: number) {
  const { header, refund } = returnKinds[kind]
  const paid = await refundOf(db, kind, id)
  if (paid) await rebook(db, kind, paid.id, () => db.update(refund, { id: paid.id }, { del_flag: 1 }))
  await db.update(header, { id }, { del_flag: 1 })
}

/** True when the tax of a purchase was part of its cost, as it is where the company can't claim it: then it comes back as cost, too. */
async function borneTax(db: Database, kind: ReturnKind, inv_id: number) {
  if (kind !== 'purchaseReturn') return false
  const [accounts] = await db.find<Record<'tot_cgst' | 'tot_sgst', number>>(documents.purchase.header, { inv_id, del_flag: 0 })
  return accounts !== undefined && accounts.tot_cgst + accounts.tot_sgst === 0
}

/**
 * Saves how a return is refunded, and moves the balances. An earlier refund is replaced. Throws a `Refusal` when the parts don't add up to the return's total.
 */
export async function saveRefund(db: Database, kind: ReturnKind, id: unknown, { in_cash, in_bank, in_credit = 0, org_bank_id, bank_ref_no }: Split) {
  const rows = await headersOf(db, kind, id)
  if (!rows[0]) throw new Refusal('This return no longer exists')
  await needOpenYear(db, rows[0].salesrt_date)
  const left = { in_credit, in_cash, in_bank }
  const ways = Object.keys(left) as (keyof typeof left)[]
  if (ways.some(way => !(left[way] >= 0))) throw new Refusal('A part of the refund is below 0')
  needSum(
    sumOf(rows, row => row.grand_tot_amt),
    sumOf(ways, way => left[way]),
    'The refund',
  )

  // What stays on credit goes first to the bills that are still owed.
  const owed = await pending(db, returnKinds[kind].trade, { party: rows[0].cus_id })
  const open = new Map(rows.map(({ inv_id }) => [inv_id, owed.find(bill => bill.inv_id === inv_id)?.final_credit ?? 0]))
  for (const row of rows.toSorted((one, other) => open.get(other.inv_id)! - open.get(one.inv_id)!)) {
    let due = row.grand_tot_amt
    const own = { in_cash: 0, in_bank: 0, in_credit: 0 }
    for (const way of ways) {
      own[way] = roundMoney(Math.min(left[way], due))
      left[way] = roundMoney(left[way] - own[way])
      due = roundMoney(due - own[way])
    }
    const { cus_id, inv_id, tax_type, salesrt_date: date, created_usr } = row
    const { tot_cgst, tot_sgst } = (await borneTax(db, kind, inv_id)) ? { tot_cgst: 0, tot_sgst: 0 } : row
    const entry = { ...own, org_bank_id: Number(org_bank_id) || 0, bank_ref_no, cus_id, inv_id, tax_type, tot_cgst, tot_sgst, date, created_usr }
    const { refund: table } = returnKinds[kind]
    const paid = await refundOf(db, kind, row.id)
    await rebook(db, kind, paid?.id ?? null, async () => {
      if (!paid) return db.insert(table, { ...entry, sales_rt_id: row.id })
      await db.update(table, { id: paid.id }, { ...entry, ...unmatched(paid.in_bank, entry.in_bank) })
      return paid.id
    })
  }
}

/** Returns how much was refunded for returned goods in a period, without tax. */
export async function returnedIn(db: Database, kind: ReturnKind, { from, to }: { from: Day; to: Day }) {
  const [back] = await db.query<{ amount: number }>(
    `SELECT COALESCE(SUM(in_cash + in_bank + in_credit - tot_cgst - tot_sgst), 0) AS amount FROM ${returnKinds[kind].refund} WHERE del_flag = 0 AND date BETWEEN ? AND ?`,
    from,
    to,
  )
  return roundMoney(back!.amount)
}
