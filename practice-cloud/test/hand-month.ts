// A month to check by hand: six bills, one of them deleted, and two credit notes, in a company without any other documents.
import { expect } from 'vitest'
import { saveAccounts, settleBill } from '../../src/books/accounts.ts'
import { rebook } from '../../src/books/balances.ts'
import { saveBill } from '../../src/books/bills.ts'
import { cancelBill } from '../../src/books/cancel-bill.ts'
import type { Database } from '../../src/books/database.ts'
import { consumerRows, gstWorkbook, hsnRows, invoiceRows, noteRows } from '../../src/books/gst.ts'
import { writeSplit } from '../../src/books/money.ts'
import { ofBills, returnable, saveRefund, saveReturn } from '../../src/books/returns.ts'
import { buildReturn } from '../../src/gst/rules/return-json.ts'
import type { BillLine } from '../../src/returns/operations.ts'
import { bookedShare, returnRecord } from '../../src/returns/rules/return-lines.ts'
import { today } from '../../src/toolkit/rules/calendar.ts'
import { roundMoney } from '../../src/toolkit/rules/inr.ts'
import { billTotals, lineFigures } from '../../src/trade/rules/trade-math.ts'
import { openCompany } from '../companies.ts'
import { gstin } from '../gstin.ts'

/**
 * Read once on loading, so the bills, the notes and the span of `returnOf` share this date unless
 * a caller passes another.
 */
const day = today(new Date())

/** Takes back goods of these bills on one note, and returns its amount. `quantities`: how many of each line, through all the bills. */
export async function takeBack(db: Database, bills: number[], quantities: number[]) {
  // `quantities` counts through this list in its order, so the order of the bills matters: for the
  // sixth bill and then the first it is charger, milk, charger.
  const items = (await returnable(db, 'salesReturn', ofBills(bills))) as unknown as BillLine[]
  // A quantity of 0, or none at all, leaves the line off the note; the others take their figures
  // from `bookedShare` of the billed line.
  const lines = items.flatMap((of, place) => (quantities[place] ? [{ of, most: of.qty, saved_qty: 0, ...bookedShare({ of }, quantities[place]) }] : []))
  const record = returnRecord(lines, { date: day, sold: day })
  const { sales_rt_id } = await saveReturn(db, 'salesReturn', record)
  // The refund needs the note's id, so the note is saved first. Its whole amount goes to credit,
  // and nothing to cash or bank.
  await saveRefund(db, 'salesReturn', sales_rt_id, { in_cash: 0, in_bank: 0, in_credit: record.grand_tot_amt })
  return record.grand_tot_amt
}

/** Opens a company without any documents and with three goods: milk by the litre at 5%, chargers at 18%, rice by the kilogram at 0%. */
export async function emptyShop() {
  const { db } = await openCompany({ code: 'NIVRA2', name: 'Green Valley Stores' })
  const good = async (prod_name: string, hsn_code: string, uom: string, rate: number) => {
    // GST is kept as two equal halves: 18 becomes 9 and 9.
    const id = await db.insert('prod_mas', { prod_name, hsn_code, uom, cgst: rate / 2, sgst: rate / 2 })
    await db.insert('prod_batch', { prod_id: id })
    return { id, rate }
  }
  const goods = {
    milk: await good('Fresh milk', '0401', 'Ltr', 5),
    charger: await good('Charger', '8504', 'Nos', 18),
    rice: await good('Loose rice', '1006', 'Kg', 0),
  }
  // The company must already have these names; an unknown one fails here at `.id`, and not later
  // in a bill.
  const partyOf = async (cus_name: string) => (await db.query<{ id: number }>('SELECT id FROM cus_mas WHERE cus_name = ?', cus_name))[0]!.id
  const parties = {
    A: await partyOf('Ganesh Provision Stores'),
    B: await partyOf('Bombay Dry Fruits Company'),
    C: await partyOf('Annapoorna Mess'),
    D: await db.insert('cus_mas', { cus_name: 'Kochi Homes', state_code: '32', tax_type: 1 }),
    /** The customer is of the company's own state, but the bill charges IGST. */
    E: await db.insert('cus_mas', { cus_name: 'Whitefield Exports', gst_num: gstin('29', 'AAACW4821K'), state_code: '29', tax_type: 1 }),
  }
  type Sold = [good: keyof typeof goods, qty: number, price: number]

  // Works out the bill with the trade rules, saves it, and then books it in the accounts unless
  // `isPaid` is false. The bill takes the date `created`, while its account entry takes `day`.
  // Returns the bill's id, which `takeBack` and `cancelBill` need.
  async function sell(party: keyof typeof parties, sold: Sold[], { discount = 0, created = day, isPaid = true } = {}) {
    const lines = sold.map(([name, qty, prod_price]) => {
      const { id, rate } = goods[name]
      const line = { id, qty, prod_price, productDiscount: 0, cgst: rate / 2, sgst: rate / 2 }
      return { ...line, ...lineFigures(line, false) }
    })
    const sums = billTotals(lines, { taxed: true, overallDiscount: discount })
    // Rounded once here, so the bill and its account entry get the same tax and total.
    const [cgst, sgst, grandTotal] = [roundMoney(sums.cgst), roundMoney(sums.sgst), sums.rounded]
    const sent = {
      customerId: parties[party],
      invDate: created,
      totals: { discount, subtotal: roundMoney(sums.subtotal), cgst, sgst, grandTotal },
      items: lines.map(({ id, qty, prod_price, amount, cgstAmount, sgstAmount, cgst, sgst }) => ({
        prod_id: id,
        qty,
        price: prod_price,
        totalPrice: amount,
        p_tot_cgst: cgstAmount,
        p_tot_sgst: sgstAmount,
        taxPercent: cgst + sgst,
      })),
    }
    const { invoiceId } = await saveBill(db, 'sale', sent)
    await db.update('bill_mas', { id: invoiceId }, { stock_skip: 1 })
    if (!isPaid) return invoiceId
    // `settleBill` needs the id of the account entry, so `saveAccounts` comes first; the callback
    // then hands that id on to `rebook`.
    await rebook(db, 'sale', null, async () => {
      const id = await saveAccounts(db, 'sale', null, {
        inv_id: invoiceId,
        date: day,
        inv_amt: grandTotal,
        cus_id: parties[party],
        tot_cgst: cgst,
        tot_sgst: sgst,
      })
      await settleBill(db, 'sale', id, day, { in_cash: 0, in_bank: 0, in_credit: grandTotal })
      return id
    })
    return invoiceId
  }

  /** Enters rent as other income, with so many percent of GST. */
  const earn = (other_amt: number, rate: number) =>
    rebook(db, 'otherIncome', null, async () => {
      // Divided by 200 for half the rate: 1000 at 18% gives 90 for each of CGST and SGST, and 1180
      // in cash.
      const tax = roundMoney((other_amt * rate) / 200)
      const id = await db.insert('other_income', { other_date: day, inc_id: 4, other_amt, cgst: tax, sgst: tax })
      await writeSplit(db, 'otherIncome', id, day, { in_cash: other_amt + 2 * tax, in_bank: 0, in_credit: 0 })
      return id
    })
  return { db, sell, takeBack: (bills: number[], quantities: number[]) => takeBack(db, bills, quantities), earn }
}

/** Enters that month, and returns the shop with the sheets of its GST workbook. */
export async function handMonth() {
  const shop = await emptyShop()
  const { db, sell, takeBack } = shop
  const first = await sell('A', [
    ['milk', 1, 10.1],
    ['charger', 1, 1000],
  ])
  await sell('B', [['milk', 1, 10.1]])
  const third = await sell(
    'C',
    [
      ['rice', 2, 50],
      ['milk', 3, 10.1],
    ],
    { discount: 10 },
  )
  // 120 chargers come to 120000, and with 18% to 141600, for a customer of another state who has
  // no GST number entered.
  await sell('D', [['charger', 120, 1000]])
  // The inner call enters the bill and hands its id to `cancelBill`. Another bill follows, so the
  // deleted one isn't the last that was entered.
  await cancelBill(db, 'sale', await sell('C', [['charger', 1, 1000]]))
  const sixth = await sell('A', [['charger', 2, 1000]])
  // The first note takes one charger from each of two bills, 2 × 1000 with 18% = 2360, and skips
  // the milk. The second skips the rice and takes one of three milk; its 10 is less than 10.1 with
  // 5%, which is 10.605, and that bill had a discount of 10.
  expect([await takeBack([sixth, first], [1, 0, 1]), await takeBack([third], [0, 1])]).toEqual([2360, 10])
  return { ...shop, ...(await gstWorkbook(db, { from: day, to: day })) }
}

export const handReturn = async () => returnOf((await handMonth()).db)

/** The GSTR-1 of a period; of today without one. */
export async function returnOf(db: Database, span = { from: day, to: day }) {
  const { sales, returns, series } = await gstWorkbook(db, span)
  const [org] = await db.query<{ org_gst: string }>('SELECT org_gst FROM org_mas')
  const issued = (natureOfDocument: string, own: typeof series.invoices) =>
    own.map(({ from, to, total, cancelled }) => ({ natureOfDocument, srNoFrom: from, srNoTo: to, totalNumber: total, cancelled }))
  // `hsnRows` runs twice over the same documents, and only its last argument tells the `hsn` table
  // from `hsnB2c`. Returns go into those and into `b2cs` beside the sales, while `b2b` is made
  // from sales alone and `cdnr` from returns alone.
  return buildReturn({
    b2b: { org, rows: invoiceRows(sales) },
    b2cs: { rows: consumerRows(sales, returns) },
    cdnr: { rows: noteRows(returns) },
    hsn: { rows: hsnRows(sales, returns, true) },
    hsnB2c: { rows: hsnRows(sales, returns, false) },
    docs: { rows: [...issued('Invoices', series.invoices), ...issued('Credit Note', series.creditNotes)] },
    fromDate: span.from,
    toDate: span.to,
  })
}
