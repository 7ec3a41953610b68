/*
 * Reads the return and the tax entries over all dates, then checks them in two rounds. The first
 * compares sections of the return with each other. The second builds a map of tax by month and
 * head from sales, returns, inputs and the entries beside the return, and compares it with what
 * the postings moved on the same heads. Both rounds push their faults into one list through
 * compare.
 */
import { type Taxes, taxEntries, taxes, taxHeads, usesOfCredit } from '../../src/books/beside-return.ts'
import { among, type Database } from '../../src/books/database.ts'
import { postings } from '../../src/books/documents.ts'
import { consumerRows, gstWorkbook, hsnRows, invoiceRows, noteRows } from '../../src/books/gst.ts'
import { besideReturn } from '../../src/gst/rules/beside-return.ts'
import { compareMoney, money } from '../../src/toolkit/rules/inr.ts'

/**
 * Finds faults in the GST return: sections that contradict each other, and months in which a tax account moved by another sum than the return has, with what is
 * named beside it. Entries that only set credit against tax don't count.
 */
export async function gstReturn(db: Database) {
  const always = { from: '0000-01-01', to: '9999-12-31' }
  const [workbook, entries] = [await gstWorkbook(db, always), await taxEntries(db, always)]
  const { sales, returns, inputs } = workbook
  const found = entries.flatMap(({ reason, kind, number, day }) =>
    reason === 'unlike' ? [`GST return, ${kind} ${number} of ${day}: not as in the ledgers`] : [],
  )
  const compare = (what: string, declared: number, other: number) => {
    if (compareMoney(declared, other) !== 0) found.push(`GST return, ${what}: ${money(declared)} against ${money(other)}`)
  }
  const taxable = (rows: readonly { taxableValue: number }[]) => rows.reduce((total, row) => total + row.taxableValue, 0)
  // Returned goods are already taken off in the HSN rows but not in the invoice rows: invoices of
  // 1,000 and notes of 100 must meet an HSN total of 900.
  compare('goods sold to registered buyers', taxable(hsnRows(sales, returns, true)), taxable(invoiceRows(sales)) - taxable(noteRows(returns)))
  compare('goods sold to others', taxable(hsnRows(sales, returns, false)), taxable(consumerRows(sales, returns)))

  const explained = new Map<string, number>()
  const explain = (day: string, side: keyof typeof taxHeads, row: Taxes, sign = 1) => {
    for (const tax of taxes) {
      // The key is month and head, so a line of 2024-05-17 counts under 2024-05. The map of
      // postings below must build its keys in the same form, or nothing would match.
      const key = `${day.slice(0, 7)} ${taxHeads[side][tax]}`
      explained.set(key, (explained.get(key) ?? 0) + sign * row[tax])
    }
  }
  for (const { day, lines } of sales) for (const line of lines) explain(day, 'output', line)
  // Returns lower the output tax, hence the sign of -1.
  for (const { day, lines } of returns) for (const line of lines) explain(day, 'output', line, -1)
  for (const row of inputs) if (row.type !== 'Other Income') explain(row.inv_date, 'input', row)
  // Only these two reasons add tax here. An entry that is unlike its ledgers has been reported
  // above.
  for (const { reason, day, tax, isInput } of besideReturn(workbook, entries, ''))
    if (reason === 'income' || reason === 'entry') explain(day!, isInput ? 'input' : 'output', tax!)

  // The leading 0 keeps the list filled when no journal sets credit against tax.
  const uses = [0, ...(await usesOfCredit(db, always))]
  const moved = await db.query<{ month: string; head: number; amount: number }>(
    `SELECT SUBSTR(p.day, 1, 7) AS month, p.head, SUM(p.amount) AS amount FROM ${postings} p
     WHERE p.head IN (${Object.values(taxHeads).flatMap(side => Object.values(side))}) AND p.kind NOT IN ('statutory', 'opening')
       AND NOT (p.kind = 'journal' AND p.doc IN ${among(uses)}) GROUP BY SUBSTR(p.day, 1, 7), p.head`,
  )
  const byMonth = new Map(moved.map(({ month, head, amount }) => [`${month} ${head}`, amount]))
  // Takes the keys of both maps, so tax that is only declared or only posted is compared with 0
  // and found too.
  for (const key of new Set([...explained.keys(), ...byMonth.keys()])) compare(`month and tax head ${key}`, explained.get(key) ?? 0, byMonth.get(key) ?? 0)
  return found
}
