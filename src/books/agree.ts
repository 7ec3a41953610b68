// Whether the books agree with themselves: what is kept as a sum must be the sum of the documents.
import { netResult } from '../frame/rules/net-result.ts'
import { type Day, today } from '../toolkit/rules/calendar.ts'
import { money } from '../toolkit/rules/inr.ts'
import type { Database } from './database.ts'
import { dayBook } from './day-book.ts'
import { besideHeads, CAPITAL, cameBack, invested, postings, postingsOf, sided } from './documents.ts'
import { consumerRows, hsnRows, invoiceRows, noteRows, taxedReturns, taxedSales } from './gst.ts'
import { heads } from './heads.ts'
import { documentsIn, ledgerAccount, linesOf, type PartySide, partySides } from './ledgers.ts'
import { wanted } from './orders.ts'
import { balanceSheet, namesOf, resultParts, trialBalance } from './statements.ts'
import { endOf, piecesIn, stockMoves, stockOn } from './stock.ts'
import { openings, type ProductMoves, productMoves, registerColumns, registerLines, stockDays } from './stock-register.ts'
import { stockLeft } from './stock-value.ts'
import { EVERY_YEAR, type Year } from './years.ts'

interface Difference {
  what: string
  kept: number
  documents: number
}

/** What went back to suppliers, where its purchase had brought it into the stock. */
const sentBack = (kind: string, lines: string, header: string, day: string, bill: string) => `
  SELECT p.prod_name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
    SELECT doc, prod_id, SUBSTR(moment, 1, 10) AS day, -qty AS kept, 0 AS documents FROM ${stockMoves} m WHERE kind = '${kind}' AND doc > 0 UNION ALL
    SELECT h.id, l.prod_id, ${day}, 0, l.qty * ${piecesIn}
    FROM ${lines} l JOIN ${header} h ON h.id = l.sales_rt_id JOIN prod_mas p ON p.id = l.prod_id
    WHERE h.del_flag = 0 AND l.del_flag = 0 AND EXISTS (SELECT 1 FROM stock_mas u WHERE u.kind = 'purchase' AND u.doc_id = ${bill} AND u.prod_id = l.prod_id)
  ) sums JOIN prod_mas p ON p.id = sums.prod_id GROUP BY sums.doc, sums.prod_id, sums.day, p.prod_name`

/** Only there entries may be dated in every year. */
const isOwnDatabase = `EXISTS (SELECT 1 FROM app_settings s WHERE s.name = '${EVERY_YEAR}' AND s.value = '1')`

/** Each check compares sums that are kept with sums over documents; a row is a difference. */
const checks: Record<string, string> = {
  'ledger head': `SELECT name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT per_id AS head, fy, per_amt AS kept, 0 AS documents FROM per_mas_trans WHERE del_flag = 0 UNION ALL
      SELECT p.head, y.id, 0, p.amount FROM ${postings} p LEFT JOIN fy_mas y ON p.day BETWEEN y.from_dt AND y.to_dt AND y.del_flag = 0
      WHERE p.head IS NULL OR NOT ${cameBack.which}
    ) sums JOIN (SELECT id, p_name AS name FROM per_mas) h ON h.id = sums.head GROUP BY sums.head, sums.fy, name`,
  'asset block': `SELECT k.block_name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT id AS block, blk_amt AS kept, 0 AS documents FROM block_mas UNION ALL
      SELECT ledger_id, 0, amount FROM ${besideHeads} p WHERE ledger = 'block'
    ) sums JOIN block_mas k ON k.id = sums.block GROUP BY k.id, k.block_name`,
  'sides of': `SELECT CONCAT(kind, ' ', doc) AS what, SUM(CASE WHEN debit > 0 THEN debit ELSE 0 END) AS kept, -SUM(CASE WHEN debit < 0 THEN debit ELSE 0 END) AS documents
    FROM ${sided(postings)} p GROUP BY kind, doc`,
  // Debtors and creditors are parties. Money at the bank lies on an account that exists, but for that of books that never named one.
  'unnamed part of': `SELECT name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT per_id AS head, per_amt AS kept, 0 AS documents FROM per_mas_trans WHERE del_flag = 0 UNION ALL
      SELECT p.head, 0, p.amount FROM ${postings} p JOIN cus_mas c ON c.id = p.party WHERE p.head IN (${heads.debtors}, ${heads.purchaseCreditors}) UNION ALL
      SELECT p.head, 0, p.amount FROM ${postings} p LEFT JOIN org_bank b ON b.id = p.bank
      WHERE p.head = ${heads.bank} AND (b.id IS NOT NULL OR p.bank = 0)
    ) sums JOIN (SELECT id, p_name AS name FROM per_mas) h ON h.id = sums.head AND h.id IN (${heads.bank}, ${heads.debtors}, ${heads.purchaseCreditors})
    GROUP BY name`,
  'day book': `SELECT 'money' AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT fy, per_amt AS kept, 0 AS documents FROM per_mas_trans WHERE per_id IN (${heads.cash}, ${heads.bank}) AND del_flag = 0 UNION ALL
      SELECT y.id, 0, CASE WHEN e.credit > e.debit THEN 1 ELSE -1 END * (COALESCE(e.cash_amt, 0) + COALESCE(e.bank_amt, 0))
      FROM ${dayBook} e JOIN fy_mas y ON SUBSTR(e.date, 1, 10) BETWEEN y.from_dt AND y.to_dt AND y.del_flag = 0 UNION ALL
      SELECT y.id, 0, p.amount FROM (SELECT * FROM ${postingsOf.journal} j UNION ALL SELECT * FROM ${postingsOf.opening} o) p
      JOIN fy_mas y ON p.day BETWEEN y.from_dt AND y.to_dt AND y.del_flag = 0 WHERE p.head IN (${heads.cash}, ${heads.bank})
    ) sums GROUP BY fy`,
  // Where a company has a database of its own, an owner's capital is one sum, and what is drawn beyond it is booked nowhere.
  'what is left of the money from': `SELECT MIN(investor_name) AS what, SUM(invest_amt) AS kept,
      CASE WHEN owner <> '' AND SUM(invest_amt) = 0 AND SUM(brought) < SUM(drawn) THEN 0 ELSE SUM(brought) - SUM(drawn) END AS documents FROM (
      SELECT m.id, m.investor_name, m.invest_amt, ${invested('m')} AS brought, COALESCE(w.drawn, 0) AS drawn,
        CASE WHEN m.invest_type = ${CAPITAL} AND ${isOwnDatabase} THEN LOWER(TRIM(m.investor_name)) ELSE '' END AS owner
      FROM invest_mas m LEFT JOIN (SELECT invest_own_id, SUM(amt - interest) AS drawn FROM withdrawal_mas WHERE del_flag = 0 GROUP BY invest_own_id) w
        ON w.invest_own_id = m.id WHERE m.del_flag = 0
    ) sums GROUP BY owner, CASE WHEN owner = '' THEN id ELSE 0 END`,
  'stock sold': `SELECT p.prod_name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT doc, prod_id, SUBSTR(moment, 1, 10) AS day, qty AS kept, 0 AS documents FROM ${stockMoves} m WHERE kind = 'sale' UNION ALL
      SELECT b.id, l.prod_id, b.inv_date, 0, l.qty + l.free_qty FROM bill_det l JOIN bill_mas b ON b.id = l.bill_mas_id
      WHERE b.del_flag = 0 AND l.del_flag = 0 AND b.sales_type = 0 AND b.stock_skip = 0
    ) sums JOIN prod_mas p ON p.id = sums.prod_id GROUP BY sums.doc, sums.prod_id, sums.day, p.prod_name`,
  // What a bill never took from the stock doesn't come back to it.
  'stock returned': `SELECT p.prod_name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT doc, prod_id, SUBSTR(moment, 1, 10) AS day, -qty AS kept, 0 AS documents FROM ${stockMoves} m WHERE kind = 'salesReturn' AND doc > 0 UNION ALL
      SELECT h.id, l.prod_id, h.salesrt_date, 0, l.qty FROM sales_return_sub l JOIN sales_return_mas h ON h.id = l.sales_rt_id
      WHERE h.del_flag = 0 AND l.del_flag = 0 AND EXISTS (SELECT 1 FROM stock_use_mas u WHERE u.kind = 'sale' AND u.doc_id = h.inv_id AND u.prod_id = l.prod_id)
    ) sums JOIN prod_mas p ON p.id = sums.prod_id GROUP BY sums.doc, sums.prod_id, sums.day, p.prod_name`,
  'stock sent back': sentBack('purchaseReturn', 'purchase_return_sub', 'purchase_return_mas', 'h.salesrt_date', 'h.inv_id'),
  'stock sent back under warranty': sentBack('warrantyReturn', 'waranty_return_sub', 'waranty_return_mas', 'h.waranty_date', 'l.invoice_id'),
  // Of goods that are sold loose, purchases count boxes and the stock counts pieces.
  'stock purchased': `SELECT p.prod_name AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT doc, prod_id, SUBSTR(moment, 1, 10) AS day, qty AS kept, 0 AS documents FROM ${stockMoves} m WHERE kind = 'purchase' UNION ALL
      SELECT b.id, l.prod_id, b.inv_date, 0, (l.qty + l.free_qty) * ${piecesIn}
      FROM pur_order_det l JOIN pur_order_mas b ON b.id = l.bill_mas_id JOIN prod_mas p ON p.id = l.prod_id
      WHERE b.del_flag = 0 AND l.del_flag = 0 AND b.purchase_type = 0
    ) sums JOIN prod_mas p ON p.id = sums.prod_id GROUP BY sums.doc, sums.prod_id, sums.day, p.prod_name`,
  'stock kept for order': `SELECT CONCAT(sums.doc, ' of ', p.prod_name) AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT doc, prod_id, qty AS kept, 0 AS documents FROM ${stockMoves} m WHERE kind IN ('hold', 'release') UNION ALL
      SELECT w.doc, w.prod_id, 0, w.qty FROM ${wanted} w JOIN so_mas o ON o.id = w.doc AND o.del_flag = 0
    ) sums JOIN prod_mas p ON p.id = sums.prod_id GROUP BY sums.doc, sums.prod_id, p.prod_name`,
  'advances used by': `SELECT CASE sums.per_sub_id WHEN ${heads.employeeAdvance} THEN e.emp_name ELSE c.cus_name END AS what, SUM(kept) AS kept, SUM(documents) AS documents FROM (
      SELECT cus_id, per_sub_id, adv_amt - rem_adv_amt AS kept, 0 AS documents FROM adv_pay WHERE del_flag = 0 UNION ALL
      SELECT cus_id, 13, 0, adv_inv_amt FROM acc_mas WHERE del_flag = 0 UNION ALL
      SELECT cus_id, 13, 0, adv_inv_amt FROM edu_acc_mas WHERE del_flag = 0 UNION ALL
      SELECT cus_id, 12, 0, adv_inv_amt FROM pur_acc_mas WHERE del_flag = 0 UNION ALL
      SELECT a.cus_id, a.per_sub_id, 0, e.adv_inv_amt FROM exp_mas e JOIN adv_pay a ON a.id = e.adv_id WHERE e.del_flag = 0 UNION ALL
      SELECT emp_id, ${heads.employeeAdvance}, 0, rfd FROM payroll WHERE del_flag = 0
    ) sums LEFT JOIN cus_mas c ON c.id = sums.cus_id LEFT JOIN emp_mas e ON e.id = sums.cus_id GROUP BY sums.cus_id, sums.per_sub_id, c.cus_name, e.emp_name`,
}

/** A line for each sum that is wrong; none when the books agree. Every test scenario can end with it. */
export async function disagreements(db: Database): Promise<string[]> {
  const found: string[] = []
  for (const [kind, sql] of Object.entries(checks))
    for (const { what, kept, documents } of await db.query<Difference>(`SELECT * FROM (${sql}) compared WHERE ABS(kept - documents) >= 0.005`))
      found.push(`${kind} ${what}: ${money(kept)} is kept, the documents come to ${money(documents)}`)
  return [...found, ...(await stockDifferences(db)), ...(await statementDifferences(db)), ...(await taxDifferences(db))]
}

/** What the GST return declares: the portal compares its sections with each other, a tax officer their tax with the ledgers. */
async function taxDifferences(db: Database) {
  const always = { from: '0000-01-01', to: '9999-12-31' }
  const [sales, returns] = [await taxedSales(db, always), await taxedReturns(db, always)]
  const sum = <Row>(rows: readonly Row[], figure: (row: Row) => number) => rows.reduce((total, row) => total + figure(row), 0)
  const taxable = (rows: readonly { taxableValue: number }[]) => sum(rows, row => row.taxableValue)
  const [registered, consumers] = [hsnRows(sales, returns, true), hsnRows(sales, returns, false)]
  const posted = await db.query<{ head: number; amount: number }>(
    `SELECT p.head, SUM(p.amount) AS amount FROM (SELECT * FROM ${postingsOf.sale} s UNION ALL SELECT * FROM ${postingsOf.feeBill} f UNION ALL SELECT * FROM ${postingsOf.salesReturn} r) p GROUP BY p.head`,
  )
  const compared: [what: string, declared: number, other: number][] = [
    ['goods sold to registered buyers', taxable(registered), taxable(invoiceRows(sales)) - taxable(noteRows(returns))],
    ['goods sold to others', taxable(consumers), taxable(consumerRows(sales, returns))],
    ...(['igst', 'cgst', 'sgst'] as const).map((tax): [string, number, number] => [
      tax.toUpperCase(),
      sum([...registered, ...consumers], row => row[tax]),
      posted.find(({ head }) => head === heads[tax])?.amount ?? 0,
    ]),
  ]
  return compared
    .filter(([, declared, other]) => Math.abs(declared - other) >= 0.005)
    .map(([what, declared, other]) => `GST return, ${what}: ${money(declared)} against ${money(other)}`)
}

/** What is there of a product is one number at each place, in whatever way it is told. */
async function stockDifferences(db: Database) {
  const now = today(new Date())
  const [year] = await db.query<{ from_dt: Day }>('SELECT from_dt FROM fy_mas WHERE active = 1')
  const { from_dt: from } = year!
  const godowns = await db.query<{ id: number }>('SELECT id FROM godown_mas')
  const products = await db.query<{ id: number }>('SELECT id FROM prod_mas WHERE del_flag = 0')
  const moves = new Map<number, ProductMoves>()
  for (const { id } of products) moves.set(id, await productMoves(db, id))
  const found = []
  for (const place of [undefined, 0, ...godowns.map(({ id }) => id)]) {
    const sums = new Map((await db.query<{ prod_id: number; qty: number }>(`SELECT * FROM ${stockOn(place)} s`, endOf(now))).map(row => [row.prod_id, row.qty]))
    const left = new Map((await stockLeft(db, now, { place })).map(row => [row.id, row.closing_qty + row.overflow_qty]))
    const register = new Map((await openings(db, from, now, place)).map(row => [row.prod_id, row.opening]))
    for (const { prod_id, type, qty } of await registerLines(db, from, now, place))
      register.set(prod_id, (register.get(prod_id) ?? 0) + registerColumns[type] * qty)
    for (const { id } of products) {
      const days = stockDays(moves.get(id)!, { to: now, place }).at(-1)?.closing
      const [sum = 0, ...others] = [sums.get(id), left.get(id), register.get(id), days]
      if (others.some((other = 0) => Math.abs(sum - other) >= 0.001))
        found.push(`stock of product ${id} at ${place ?? 'all places'}: ${sum} by its movements, but ${others} by value, register and days`)
    }
  }
  return found
}

/** What the statements of each year say, as their screens work them out, and whether each ledger closes with the figure on its line. */
async function statementDifferences(db: Database) {
  const found: string[] = []
  const nameOf = await namesOf(db)
  const closed = new Map<string, number>()
  let before = { profit: 0, loss: 0 }
  for (const { fy, from_dt: from, to_dt: to } of await db.query<Year>('SELECT * FROM fy_mas WHERE del_flag = 0 ORDER BY from_dt')) {
    const span = { from, to }
    const compare = (what: string, one: number, other: number) => {
      if (Math.abs(one - other) >= 0.01) found.push(`${fy}, ${what}: ${money(one)} against ${money(other)}`)
    }
    const sum = (lines: { debit: number }[]) => lines.reduce((total, { debit }) => total + debit, 0)
    const result = netResult(await resultParts(db, span))
    const trial = await trialBalance(db, span, before)
    const assets = await balanceSheet(db, span, before)
    compare('debit and credit of the trial balance', sum(trial.filter(({ debit }) => debit > 0)), -sum(trial.filter(({ debit }) => debit < 0)))
    compare('what the balance sheet leaves and the result', sum(assets), result.profit - result.loss)

    const all = await documentsIn(db, span)
    const total = (lines: { amount: number }[]) => lines.reduce((sum, { amount }) => sum + amount, 0)
    const posted = all.flatMap(({ postings }) => postings)
    const parties = new Set(posted.map(({ party }) => party))
    for (const [side, { heads: own }] of Object.entries(partySides)) {
      const ledgers = [...parties].filter(Boolean).map(id => linesOf({ kind: 'party', id, sides: [side as PartySide] }, all, nameOf))
      // A journal may put income that is to come on its head without saying whose it is.
      const owed = posted.filter(({ head, party }) => (own as number[]).includes(head ?? 0) && (party > 0 || head !== heads.otherReceivables))
      compare(
        `${side} ledgers of the parties and their heads`,
        total(ledgers.flatMap(({ debit }) => debit)) - total(ledgers.flatMap(({ credit }) => credit)),
        sum(owed),
      )
    }
    for (const { kind, id, name, debit, group } of [...trial.filter(({ kind }) => kind !== 'stock'), ...assets.filter(({ kind }) => kind === 'stock')]) {
      const key = { kind, id }
      const isOwners = kind === 'stock' || kind === 'surplus' || (kind === 'investment' && id === CAPITAL)
      const lines = isOwners ? await ledgerAccount(db, key, span, before) : linesOf(key, all, nameOf)
      const opening = isOwners || group.acc_main_id !== 1 ? 0 : (closed.get(`${kind} ${id}`) ?? 0)
      compare(`ledger and line of ${name}`, opening + total(lines.debit) - total(lines.credit), debit)
      closed.set(`${kind} ${id}`, debit)
    }
    before = result
  }
  return found
}
