import type { Database } from '../../src/books/database.ts'
import { postingsOf } from '../../src/books/documents.ts'
import { consumerRows, hsnRows, invoiceRows, noteRows, taxedReturns, taxedSales } from '../../src/books/gst.ts'
import { heads } from '../../src/books/heads.ts'
import { compareMoney, money } from '../../src/toolkit/rules/inr.ts'

/** What the GST return declares: the portal compares its sections with each other, a tax officer their tax with the ledgers. */
export async function gstReturn(db: Database) {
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
    .filter(([, declared, other]) => compareMoney(declared, other) !== 0)
    .map(([what, declared, other]) => `GST return, ${what}: ${money(declared)} against ${money(other)}`)
}
