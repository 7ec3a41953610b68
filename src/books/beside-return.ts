// Finds the tax on the tax heads that isn't in the GST return, document by document. What is in the return comes from `gst.ts`.
import type { Day } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { compareMoney, sumOf } from '../toolkit/rules/inr.ts'
import { type Database, dayPart, inPeriod } from './database.ts'
import { documents, entriesOf, type Kind, postingsOf } from './documents.ts'
import { isDeclared, noteOf, type Span, type TaxedDocument, taxedBills, taxedFees, taxedReturns, taxesOf } from './gst.ts'
import { heads } from './heads.ts'

export const taxes = ['igst', 'cgst', 'sgst'] as const
export type Taxes = Record<(typeof taxes)[number], number>

export interface TaxEntry extends Taxes {
  /**
   * Why heads and return differ. `entry`: an entry on the heads themselves, and no bill. `unpaid`: a bill whose payment was never finished. `unlike`: the heads
   * have another amount than the document.
   */
  reason: 'entry' | 'unpaid' | 'unlike'
  kind: Kind
  /** The id by which its screen opens the document. */
  id: number
  number: string
  day: Day
  name: string
  /** The tax is on the heads of input tax. */
  isInput: boolean
}

/** The head of each tax: `output` is charged to customers, `input` by suppliers. */
export const taxHeads = {
  output: { igst: heads.igst, cgst: heads.cgst, sgst: heads.sgst },
  input: { igst: heads.inputIgst, cgst: heads.inputCgst, sgst: heads.inputSgst },
}
const { output, input } = taxHeads

interface Moved extends Taxes {
  doc: number
  day: Day
  /** The document's id in the return. */
  taxed: number
}
const moved = (db: Database, kind: Kind, on: Taxes, { from, to }: Span, taxed = 'p.doc', and = '') =>
  db.query<Moved>(
    `SELECT p.doc, p.day, ${taxed} AS taxed, ${taxes.map(tax => `SUM(CASE p.head WHEN ${on[tax]} THEN p.amount ELSE 0 END) AS ${tax}`).join(', ')}
     FROM ${postingsOf[kind]} p ${and} WHERE p.head IN (${Object.values(on)}) AND p.day BETWEEN ? AND ? GROUP BY p.doc, p.day, ${taxed} ORDER BY p.day, p.doc`,
    from,
    to,
  )

const account = (kind: Kind, id: string, more = '') => [id, `JOIN ${documents[kind].header} h ON h.id = p.doc ${more}`] as const
/** The documents that the return is made of; what came back lowers it. */
const declared = [
  { kind: 'sale', of: taxedBills, sign: 1, by: account('sale', 'h.inv_id') },
  { kind: 'feeBill', of: taxedFees, sign: 1, by: account('feeBill', 'h.inv_id') },
  {
    kind: 'salesReturn',
    of: taxedReturns,
    sign: -1,
    by: account('salesReturn', noteOf.id, `JOIN sales_return_mas r ON r.id = h.sales_rt_id ${noteOf.join}`),
  },
] as const

const bills = [
  { kind: 'sale', table: 'bill_mas', accounts: 'acc_mas', which: ` AND ${isDeclared}` },
  { kind: 'feeBill', table: 'edu_bill_mas', accounts: 'edu_acc_mas', which: '' },
] as const

const isMoved = (row: Taxes) => taxes.some(tax => compareMoney(row[tax], 0) !== 0)
/** Returns what the heads have beyond the document. */
const beyond = ({ lines }: TaxedDocument, sign: 1 | -1, onHeads: readonly Taxes[]) =>
  Object.fromEntries(taxes.map(tax => [tax, sumOf(onHeads.map(row => row[tax])) - sign * sumOf(lines.map(line => line[tax]))])) as unknown as Taxes
/** A return is that of a month, on whichever day of it the heads were moved. */
const keyOf = (id: number, day: Day) => `${id} ${day.slice(0, 7)}`

/** Returns the ids of the journals of a period that only pay output tax from input credit. */
export async function usesOfCredit(db: Database, { from, to }: Span) {
  const on = (side: Taxes) => `SUM(CASE WHEN p.head IN (${Object.values(side)}) THEN p.amount ELSE 0 END)`
  const rows = await db.query<{ doc: number }>(
    `SELECT p.doc FROM ${postingsOf.journal} p WHERE p.head IN (${[output, input].flatMap(side => Object.values(side))}) AND p.day BETWEEN ? AND ?
     GROUP BY p.doc HAVING ROUND(${on(output)}, 2) < 0 AND ROUND(${on(output)} - ${on(input)}, 2) = 0`,
    from,
    to,
  )
  return rows.map(({ doc }) => doc)
}

/**
 * Returns the documents of a period whose tax differs between the books and the GST return, each with the difference. Also returns the bills whose payment was
 * never saved, with their whole tax. That tax is no difference: neither the books nor the return has it.
 */
export async function taxEntries(db: Database, span: Span): Promise<TaxEntry[]> {
  const found: TaxEntry[] = []
  async function name(kind: Kind, reason: TaxEntry['reason'], isInput: boolean, rows: (Taxes & { doc: number; day: Day })[]) {
    for (const { doc, day, igst, cgst, sgst } of rows.filter(isMoved)) {
      const [entry] = await db.query<{ opens: number; number: string | null; name: string | null }>(
        `SELECT opens, number, name FROM ${entriesOf[kind]} e WHERE doc = ? AND entry = 0`,
        doc,
      )
      const { opens: id = doc, number, name } = entry ?? {}
      found.push({ reason, kind, id, number: number ?? '', day, name: name ?? '', isInput, igst, cgst, sgst })
    }
  }

  for (const { kind, of, sign, by } of declared) {
    const onHeads = groupsOf(await moved(db, kind, output, span, ...by), ({ taxed, day }) => keyOf(taxed, day))
    for (const document of await of(db, span)) {
      const { id, number, day, name } = document
      const rest = beyond(document, sign, onHeads.get(keyOf(id, day)) ?? [])
      if (isMoved(rest)) found.push({ reason: 'unlike', kind, id, number, day, name, isInput: false, ...rest })
      onHeads.delete(keyOf(id, day))
    }
    await name(kind, 'unlike', false, [...onHeads.values()].flat())
  }
  const uses = await usesOfCredit(db, span)
  for (const [kind, on] of [
    ['journal', output],
    ['journal', input],
    ['expense', output], // its own tax stands on the others
  ] as const) {
    const rows = await moved(db, kind, on, span)
    const named = kind === 'journal' ? rows.filter(({ doc }) => !uses.includes(doc)) : rows
    await name(kind, 'entry', on === input, named)
  }

  for (const { kind, table, accounts, which } of bills) {
    const rows = await db.query<Omit<TaxEntry, 'reason' | 'kind' | 'isInput'>>(
      `SELECT b.id, b.inv_num AS number, ${dayPart('b.inv_date')} AS day, COALESCE(c.cus_name, '') AS name, ${taxesOf('c.tax_type', 'b.tot_cgst', 'b.tot_sgst')}
       FROM ${table} b LEFT JOIN ${accounts} a ON a.inv_id = b.id AND a.del_flag = 0 LEFT JOIN cus_mas c ON c.id = b.cus_id
       WHERE a.id IS NULL AND b.del_flag = 0${which} AND ${inPeriod('b.inv_date')} ORDER BY day, b.id`,
      span.from,
      span.to,
    )
    found.push(...rows.map(row => ({ ...row, reason: 'unpaid' as const, kind, isInput: false })))
  }
  return found
}
