// The documents for Tally's file and for the accountants' registers.
import type { Database } from '../books/database.ts'
import { type TaxedDocument, taxedByRate, taxedPurchases, taxedReturns, taxedSales } from '../books/gst.ts'
import { registerLines, salesRegister } from '../books/registers.ts'
import { activeYear } from '../books/years.ts'
import type { TallyDocument, TallyDocuments, TallyParty } from '../gst/rules/tally.ts'
import type { RegisterOrg } from '../reports/operations.ts'
import { hasGst } from '../toolkit/rules/fields.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { done, type Request, type Subsystem } from './answers.ts'

/**
 * Returns the sales, returns and purchases of a period for Tally. `sales` and `returns`: 'b2b' for parties with a GSTIN, 'b2c' for parties without, or 'all'.
 * `purchases`: true to get them. A list that wasn't asked for is empty.
 */
export async function tallyDocuments(db: Database, { fromDate, toDate, sales, returns, purchases, customerId }: Request): Promise<Required<TallyDocuments>> {
  const span = { from: String(fromDate ?? ''), to: String(toDate ?? '') }
  const rows = await db.query<TallyParty & { id: number }>(
    `SELECT id, cus_name AS name, gst_num AS gstin, state_code, state_name, tax_type, cus_addr AS addr, cus_city AS city, cus_pin AS pin FROM cus_mas
     ORDER BY del_flag, id`,
  )
  for (const party of rows) if (!hasGst(party.gstin)) party.gstin = '' // old databases have "0" for none
  // Namesakes, such as two students, keep their ledgers in every file, whoever of them is in it.
  // Each has the GSTIN after its name, or its id when it has no GSTIN or one before it has the same.
  for (const [, ...others] of groupsOf(rows, ({ name }) => String(name).trim().toLowerCase()).values())
    for (const party of others) {
      const isFirst = others.find(({ gstin }) => gstin === party.gstin) === party
      party.ledger = `${party.name} (${(isFirst && party.gstin) || party.id})`
    }
  const parties = new Map(rows.map(party => [party.id, party]))
  const taken = (documents: TaxedDocument[], sort: unknown) =>
    documents.filter(({ gstin, party }) => (sort === 'all' || (sort === 'b2b') === (gstin !== '')) && (!customerId || party === Number(customerId)))
  const told = (document: TaxedDocument): TallyDocument => ({
    id: document.id,
    number: document.number,
    date: document.day,
    total: document.value,
    lines: taxedByRate(document),
    party: { ...parties.get(document.party)!, tax_type: document.lines.some(({ igst }) => igst > 0) ? 1 : 0 }, // as it was charged then
    ...(document.against && { origInvoices: document.against.split(', ') }),
  })
  return {
    sales: sales ? taken(await taxedSales(db, span), sales).map(told) : [],
    returns: returns ? taken(await taxedReturns(db, span), returns).map(told) : [],
    purchases: purchases === true ? taken(await taxedPurchases(db, span), 'all').map(told) : [],
  }
}

const head = async (db: Database) =>
  (await db.query<RegisterOrg>('SELECT org_name, org_addr, org_gst, org_phone, org_email FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1'))[0]

export const tally: Subsystem = {
  tables: {},
  answers: {
    getTallyXmlData_desk: async (request, { db }) => done(await tallyDocuments(db, request)),
    async getTallyExport_desk({ fromDate, toDate }, { db }) {
      const span = { from: fromDate, to: toDate }
      return done({ org: await head(db), fromDate, toDate, rows: await salesRegister(db, span) })
    },
    /** Returns a register of the active year, or of the days that were asked for. */
    async getAuditorReport_desk({ reportType, fromDate, toDate }, { db }) {
      const year = await activeYear(db)
      const span = { from: fromDate || year.from_dt, to: toDate || year.to_dt }
      return done({
        org: await head(db),
        reportName: 'Register',
        fromDate: span.from,
        toDate: span.to,
        rows: await registerLines(db, Number(reportType), span),
      })
    },
  },
}
