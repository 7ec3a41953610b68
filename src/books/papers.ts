// Documents that nothing is posted for: challans, proformas and orders. Saved whole with their lines, and numbered by the server.
import { usualPrefix } from '../organisation/rules/numbering.ts'
import { type Day, storedTime } from '../toolkit/rules/calendar.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { type CompanyNumbering, companyNumbering } from './bills.ts'
import type { Database } from './database.ts'
import { nextNumber } from './numbers.ts'
import { needOpenYear } from './years.ts'

interface Kind {
  bill: string
  lines: string
  /** The column that says whether its lines are fixed assets, as on bills. */
  type?: string
  called: string
  /** How it is numbered, by what the organisation's master says. */
  series(org: CompanyNumbering | undefined): { usual: string; last?: string | null }
}

const proforma = { bill: 'performa_mas', lines: 'performa_det', type: 'sales_type', called: 'proforma' }
const papers = {
  challan: {
    bill: 'dup_mas',
    lines: 'dup_det',
    type: 'sales_type',
    called: 'delivery challan',
    series: org => ({ usual: usualPrefix(org?.comp_inv, 'DC/'), last: org?.dc_start_pattern }),
  },
  proforma: { ...proforma, series: org => ({ usual: 'PI/', last: org?.pi_start_pattern }) },
  feeProforma: { ...proforma, series: org => ({ usual: 'FPI/', last: org?.fpi_start_pattern }) },
  purchaseOrder: { bill: 'po_mas', lines: 'po_det', called: 'purchase order', series: () => ({ usual: 'PO/' }) },
  salesOrder: { bill: 'so_mas', lines: 'so_det', called: 'sales order', series: () => ({ usual: 'SO/' }) },
} satisfies Record<string, Kind>
export type Paper = keyof typeof papers
export const paperTables: Record<Paper, Kind> = papers

/** Returns the next free number for a challan, proforma or order of this day. */
export async function paperNumber(db: Database, paper: Paper, day: Day) {
  const { bill, series } = paperTables[paper]
  return nextNumber(db, day, { table: bill, ...series(await companyNumbering(db)) })
}

interface PaperRow {
  id: number
  inv_num: string
  inv_date: Day
  cus_id: number
}

/** Returns the header of a challan, proforma or order. Throws a `Refusal` when it is cancelled, billed or unknown. */
export async function findPaper(db: Database, paper: Paper, id: unknown) {
  const { bill, called } = paperTables[paper]
  const [row] = await db.query<PaperRow>(`SELECT * FROM ${bill} WHERE id = ? AND del_flag = 0`, Number(id) || 0)
  if (!row) throw new Refusal(`This ${called} no longer exists`)
  return row
}

/**
 * Saves a challan, proforma or order with its lines. `id`: null for a new one. Returns its id and number. Throws a `Refusal` without a customer or lines. For a
 * sales order use `saveOrder`, which also reserves its goods.
 */
export async function savePaper(
  db: Database,
  paper: Paper,
  id: number | null | undefined,
  /** `inv_num`: only where the user has typed the number. */
  { header, lines }: { header: { cus_id: number; inv_date: Day; inv_num?: string; [field: string]: unknown }; lines: object[] },
  created_usr: number,
) {
  const tables = paperTables[paper]
  if (!header.cus_id || lines.length === 0) throw new Refusal(`A ${tables.called} needs a customer and at least one item`)
  const saved = id ? await findPaper(db, paper, id) : undefined
  await needOpenYear(db, header.inv_date, ...(saved ? [saved.inv_date] : []))
  if (saved) {
    await db.update(tables.bill, { id: saved.id }, header)
    await db.remove(tables.lines, { bill_mas_id: saved.id })
  }
  const inv_num = header.inv_num ?? saved?.inv_num ?? (await paperNumber(db, paper, header.inv_date))
  const made = saved?.id ?? (await db.insert(tables.bill, { ...header, inv_num, created_usr, created_at: storedTime(new Date()) }))
  for (const line of lines) await db.insert(tables.lines, { batch_id: null, ...line, bill_mas_id: made })
  return { id: made, number: inv_num }
}

/** Cancels a challan, proforma or purchase order, and returns its header. Lists still show it. For a sales order use `closeOrder`. */
export async function cancelPaper(db: Database, paper: Paper, id: unknown) {
  const found = await findPaper(db, paper, id)
  await needOpenYear(db, found.inv_date)
  const { bill, lines } = paperTables[paper]
  await db.update(bill, { id: found.id }, { del_flag: 1 })
  await db.update(lines, { bill_mas_id: found.id }, { del_flag: 1 })
  return found
}
