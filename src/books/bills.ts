// Bills of sales and purchases: saved whole with their lines, numbered by the server, and read back as they were typed.
import { type Numbering, usualPrefix } from '../organisation/rules/numbering.ts'
import { type Day, storedTime } from '../toolkit/rules/calendar.ts'
import { hasGst } from '../toolkit/rules/fields.ts'
import { isBookable } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { type AssetLine, followAssets, withBookValues } from './asset-worth.ts'
import { moveAssets } from './balances.ts'
import type { Database, Row } from './database.ts'
import { documents, type Trade, trades } from './documents.ts'
import { type Split, splitOf } from './money.ts'
import { beginning, begins, newId, nextNumber, type Series } from './numbers.ts'
import { valueStock, withCosts } from './purchase-cost.ts'
import type { Rows } from './rows.ts'
import { needBillUnsettled } from './settled-by.ts'
import { endOf, splitDayStock } from './stock.ts'
import { needOpenYear } from './years.ts'

/**
 * How a saved bill was when its correction began: its total, how many of each product it had, and how it was `paid`, which is null before it has accounts. Stock
 * and ledgers move by the difference to that, so the server refuses the correction when another counter has changed or paid the bill since.
 */
export interface BillBefore {
  total: number
  held: Record<number, number>
  paid: Pick<Split, 'in_cash' | 'in_bank' | 'in_credit'> | null
}

/** A bill as its page sends it; the fields that aren't named here are stored under the same names. */
export interface SentBill {
  invoiceId?: number | null
  before?: BillBefore
  customerId: number
  invNum?: string
  invDate: Day
  /** 1: the bill sells fixed assets. */
  salesType?: number
  /** 1: the bill is for fixed assets. */
  purchaseType?: number
  /** 1: an estimate. */
  est_stat?: number
  created_usr?: number
  walkinName?: string | null
  walkinPhone?: string | null
  walkinAddr?: string | null
  /** 1: the prices include GST. */
  gstPriceMode?: number
  /** The academic year whose fees the bill is for. A bill from the desk names none. */
  acd_id?: number
  totals: { discount: number; discountReason?: string; spec_note?: string; subtotal: number; cgst: number; sgst: number; grandTotal: number }
  items: SentLine[]
}

export interface SentLine {
  prod_id: number
  batch_id?: number | null
  qty: number
  free_qty?: number
  price?: number
  discPercentage?: number
  totalPrice: number
  p_tot_cgst: number
  productDiscount?: number
  p_tot_sgst: number
  taxPercent: number
}

export type CompanyNumbering = Numbering & { comp_inv: string }

/** Returns the company's record, which says how documents are numbered. Undefined when there is no company yet. */
export async function companyNumbering(db: Database): Promise<CompanyNumbering | undefined> {
  return (await db.query<CompanyNumbering & Row>('SELECT * FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1'))[0]
}

/**
 * Returns the next free number for a sales bill of this day. Estimates and sales of fixed assets have their own series. Bills to parties without a GSTIN have
 * one, too, if the company wants that.
 */
export async function billNumber(
  db: Database,
  day: Day,
  { est_stat = 0, salesType = 0, customerId }: Partial<Pick<SentBill, 'est_stat' | 'salesType' | 'customerId'>>,
) {
  const org = await companyNumbering(db)
  const series = (usual: string, last = ''): Series => ({ table: 'bill_mas', usual: usualPrefix(org?.comp_inv, usual), last })
  if (est_stat) return nextNumber(db, day, series('EST/'))
  if (salesType) return nextNumber(db, day, { ...series('AS/'), beside: trades.feeBill.bill }) // a school sells them on a fee bill
  if (org?.b2c_series_on && customerId) {
    const [party] = await db.query<{ gst_num: string | null }>('SELECT gst_num FROM cus_mas WHERE id = ?', customerId)
    if (!hasGst(party?.gst_num)) return nextNumber(db, day, series('B2C/', org.b2c_start_pattern))
  }
  return nextNumber(db, day, series('', org?.inv_no_prefix_off ? org.inv_start_pattern || String(org.inv_start_from || 0) : ''))
}

/** Returns the next free number for a fee bill of this day. `salesType` 1: the bill sells fixed assets, which have their own series. */
export async function feeNumber(db: Database, day: Day, { salesType = 0 }: Pick<SentBill, 'salesType'>) {
  if (salesType) return billNumber(db, day, { salesType })
  return nextNumber(db, day, { table: trades.feeBill.bill, usual: usualPrefix((await companyNumbering(db))?.comp_inv, 'FR/') })
}

const lineOf = ({ discPercentage, totalPrice, p_tot_cgst, p_tot_sgst, taxPercent, ...line }: SentLine) => ({
  ...line,
  disc_percentage: discPercentage,
  tot_price: totalPrice,
  tot_cgst: p_tot_cgst,
  tot_sgst: p_tot_sgst,
  tax_percent: taxPercent,
})

/**
 * Turns a bill from the page into rows for its tables: the `header` and the `lines`. The header still lacks the number, the type and the user. Throws a
 * `Refusal` for quantities and amounts that are below 0 or too large.
 */
export function billRows({
  invoiceId: _saved,
  before: _was,
  customerId,
  invNum: _typed,
  invDate,
  salesType: _sold,
  purchaseType: _bought,
  created_usr: _user,
  walkinName,
  walkinPhone,
  walkinAddr,
  gstPriceMode,
  totals,
  items,
  ...asSent
}: SentBill) {
  const figures = [totals.discount, totals.grandTotal, ...items.flatMap(({ qty, free_qty = 0, price = 0 }) => [qty, free_qty, price])]
  if (!figures.every(figure => isBookable(figure))) throw new Refusal('A quantity, a price or the discount is below 0, or larger than can be booked')
  const header = {
    cus_id: customerId,
    inv_date: invDate,
    gst_price_mode: gstPriceMode,
    walkin_name: walkinName,
    walkin_phone: walkinPhone,
    walkin_addr: walkinAddr,
    discount_amt: totals.discount,
    discount_reason: totals.discountReason,
    spec_note: totals.spec_note,
    tot_amt: totals.subtotal,
    tot_cgst: totals.cgst,
    tot_sgst: totals.sgst,
    grand_tot_amt: totals.grandTotal,
    ...asSent,
  }
  return { header, lines: items.map(lineOf) }
}

/** Refuses a party that is deleted: the page that sends the bill, or a save that was cut off, may be older than that. */
async function needParty(db: Database, id: number) {
  const [party] = await db.find('cus_mas', { id })
  if (party?.del_flag) throw new Refusal(`${party.cus_name} has been deleted meanwhile`)
}

/** Refuses when a saved bill isn't as it was `before`. */
async function needAsBefore(db: Database, trade: Trade, { id, grand_tot_amt }: Bill, before: BillBefore) {
  const now = await db.query<{ prod_id: number; qty: number }>(
    `SELECT prod_id, SUM(qty + COALESCE(free_qty, 0)) AS qty FROM ${trades[trade].lines} WHERE bill_mas_id = ? AND del_flag = 0 GROUP BY prod_id`,
    id,
  )
  const isSame = (one: number, other = 0) => Math.abs(one - other) < 0.001
  const [accounts] = await db.find<{ id: number }>(documents[trade].header, { inv_id: id, del_flag: 0 })
  const paid = accounts ? await splitOf(db, trade, accounts.id) : null
  const ways = ['in_cash', 'in_bank', 'in_credit'] as const
  const isAsBefore =
    now.length === Object.keys(before.held).length &&
    now.every(({ prod_id, qty }) => isSame(qty, before.held[prod_id])) &&
    ways.every(way => isSame(paid?.[way] ?? 0, before.paid?.[way]))
  if (!isAsBefore || !isSame(grand_tot_amt, before.total)) throw new Refusal('It was changed on another PC at the same moment. Please save it again.')
}

/**
 * Saves a bill with its lines, new or corrected. Save its payment and the movements of its goods separately. Returns its id, its number (`invNum_pass`) and its
 * reference (`respNum`). Throws a `Refusal` when a corrected bill was settled later.
 */
export async function saveBill(db: Database, trade: Trade, sent: SentBill) {
  const tables = trades[trade]
  const { invoiceId, invNum, invDate, created_usr } = sent
  const { header, lines } = billRows(sent)
  const saved = invoiceId ? await findBill(db, trade, invoiceId) : null
  await needOpenYear(db, invDate, ...(saved ? [saved.inv_date] : []))
  if (saved && sent.before) await needAsBefore(db, trade, saved, sent.before)
  if (saved) await needBillUnsettled(db, trade, saved.id)
  if (saved && trade === 'sale') await splitDayStock(db, saved)
  if (Number(saved?.cus_id) !== sent.customerId) await needParty(db, sent.customerId)
  const record = { ...header, [tables.type]: sent.salesType ?? sent.purchaseType }
  // A purchase has the number on its supplier's paper.
  const inv_num = async () => (trade === 'purchase' ? (invNum ?? '') : trade === 'feeBill' ? feeNumber(db, invDate, sent) : billNumber(db, invDate, sent))
  const corrected = saved && trade === 'purchase' && invNum ? { inv_num: invNum } : {}
  const numbers = saved ? { ...saved, ...corrected } : { inv_num: await inv_num(), resp_num: await reference(db, trade, invDate) }
  const made = { ...record, ...numbers, created_usr, created_at: storedTime(new Date()) }
  const id = saved ? saved.id : await db.insert(tables.bill, { ...(await newId(db, tables.bill)), ...made })
  const isAssets = Number(sent.salesType ?? sent.purchaseType) === 1
  const before = saved?.[tables.type] === 1 ? await db.find<AssetLine>(tables.lines, { bill_mas_id: id }) : []
  const write = async () => {
    if (saved) {
      await db.update(tables.bill, { id }, { ...record, ...corrected })
      await db.remove(tables.lines, { bill_mas_id: id })
    }
    const rows = isAssets && trade !== 'purchase' ? await withBookValues(db, lines, before) : lines
    const named = rows.map(line => ({ ...line, bill_mas_id: id }))
    await db.insertAll(tables.lines, trade === 'purchase' ? await withCosts(db, { ...header, id }, named) : named)
  }
  const [accounts] = saved && trade !== 'purchase' ? await db.find<{ id: number }>(documents[trade].header, { inv_id: id, del_flag: 0 }) : []
  const book = () => (accounts && trade !== 'purchase' ? moveAssets(db, accounts.id, write, trade) : write())
  const assets = [...before, ...(isAssets ? lines : [])].map(({ prod_id }) => prod_id)
  const day = saved && saved.inv_date < invDate ? saved.inv_date : invDate
  await (assets.length > 0 ? followAssets(db, { trade, id, day, assets }, book) : book())
  if (saved && trade === 'purchase') await valueStock(db, id)
  return { invoiceId: id, respNum: numbers.resp_num, invNum_pass: numbers.inv_num }
}

/**
 * Returns the reference of a new bill: "RESP-20261122-003" is the third one for that day. A bill that has moved to another day keeps its own, and counts for
 * both days.
 */
async function reference(db: Database, trade: Trade, day: Day) {
  const { bill, reference } = trades[trade]
  const prefix = `${reference}-${day.replaceAll('-', '')}-`
  const given = await db.query<{ resp_num: string }>(`SELECT resp_num FROM ${bill} WHERE ${begins('resp_num')}`, ...beginning(prefix))
  const highest = given.reduce((most, { resp_num }) => Math.max(most, Number(resp_num.slice(prefix.length)) || 0), 0)
  const [{ count }] = (await db.query(`SELECT COUNT(*) AS count FROM ${bill} WHERE inv_date >= ? AND inv_date < ?`, day, endOf(day))) as [{ count: number }]
  return prefix + String(Math.max(highest, count) + 1).padStart(3, '0')
}

export interface Bill {
  id: number
  cus_id: number
  inv_num: string
  resp_num: string
  inv_date: Day
  /** 1: it is about fixed assets. */
  sales_type?: number
  purchase_type?: number
  /** 1: the bill moves no stock. 2: its goods are only in the sum of what went out on its day. */
  stock_skip?: number
  grand_tot_amt: number
  created_usr: number
}

/** Returns the header of a bill. Throws a `Refusal` when the bill is cancelled or unknown. */
export async function findBill(db: Database, trade: Trade, id: number) {
  const [bill] = await db.query<Bill>(`SELECT * FROM ${trades[trade].bill} WHERE id = ? AND del_flag = 0`, id)
  if (!bill) throw new Refusal('This invoice no longer exists')
  return bill
}

/** Returns the customer or supplier of a bill, or undefined. `tax_type` is the one with which the bill was saved; the party may have another today. */
export async function partyOf(db: Database, trade: Trade, { id, cus_id }: Pick<Bill, 'id' | 'cus_id'>) {
  const [party] = await db.query<Rows['cus_mas']>('SELECT * FROM cus_mas WHERE id = ?', cus_id)
  const [accounts] = await db.find<{ tax_type: number | null }>(documents[trade].header, { inv_id: id, del_flag: 0 })
  return party && { ...party, tax_type: accounts?.tax_type ?? party.tax_type }
}

/** Returns a bill's lines, with the present names of their products or assets. */
export const billLines = (db: Database, trade: Trade, id: number) => linesWithNames(db, trades[trade], id)

interface Lined {
  bill: string
  lines: string
  /** The column that says whether the lines are fixed assets; without it they never are. */
  type?: string
}

/**
 * Returns a document's lines, with the present names of their products or assets. Not every page says which lines are services, so `ledg_stat` comes from the
 * product. `of`: the tables of the document and its lines.
 */
export async function linesWithNames(db: Database, of: Lined, id: number) {
  const { bill, type } = of
  const [header] = type ? await db.query<{ type: number }>(`SELECT ${type} AS type FROM ${bill} WHERE id = ?`, id) : []
  return header?.type === 1 ? assetsOf(db, of, id) : productsOf(db, of, id)
}

const assetsOf = (db: Database, { bill, lines }: Lined, id: number) =>
  db.query(
    `SELECT l.*, i.item_name AS prod_name, i.block_id, i.prod_price AS prod_value, i.cgst AS mas_cgst, i.sgst AS mas_sgst, '' AS hsn_code, '' AS uom, 0 AS ledg_stat, h.created_usr
     FROM ${lines} l JOIN ${bill} h ON h.id = l.bill_mas_id JOIN block_sub i ON i.id = l.prod_id WHERE l.bill_mas_id = ? AND l.del_flag = 0 ORDER BY l.id`,
    id,
  )

const productsOf = (db: Database, { bill, lines }: Lined, id: number) =>
  db.query(
    `SELECT l.*, p.prod_name, p.hsn_code, p.uom, p.uom_id, p.loose_stat, p.sales_uom_name, p.sales_uom_id, p.ecom_stat, p.cgst AS mas_cgst, p.sgst AS mas_sgst,
       COALESCE(p.ledg_stat, 0) AS ledg_stat, b.barcode, b.ret_sel_price, b.dis_sel_price, b.wh_sel_price, h.created_usr
     FROM ${lines} l JOIN ${bill} h ON h.id = l.bill_mas_id LEFT JOIN prod_mas p ON p.id = l.prod_id
     LEFT JOIN prod_batch b ON b.id = COALESCE(NULLIF(l.batch_id, 0), (SELECT MAX(id) FROM prod_batch WHERE prod_id = l.prod_id AND del_flag = 0))
     WHERE l.bill_mas_id = ? AND l.del_flag = 0 ORDER BY l.id`,
    id,
  )
