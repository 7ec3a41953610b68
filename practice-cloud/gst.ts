// The GST return's sections, the accountant's workbook, and the register of taxpayers.
import type { Database } from '../src/books/database.ts'
import {
  consumerRows,
  gstWorkbook,
  hsnRows,
  invoiceRows,
  noteRows,
  type PaperSeries,
  papersIssued,
  type Span,
  soldByRate,
  type TaxedDocument,
  taxedReturns,
  taxedSales,
} from '../src/books/gst.ts'
import { gstin as isGstin } from '../src/toolkit/rules/fields.ts'
import { type Answer, done, type Request, refuse, type Subsystem } from './answers.ts'
import { gstin } from './gstin.ts'
import { taxpayers } from './seed/masters.ts'

/**
 * Makes strings of both dates, also when the request has none, so that the queries get no
 * undefined.
 */
const spanOf = ({ fromDate, toDate }: Request): Span => ({ from: String(fromDate ?? ''), to: String(toDate ?? '') })

/** A section with the company and the period that it is for. */
const section =
  (rows: (db: Database, span: Span) => Promise<readonly unknown[]>): Answer =>
  async (request, { db }) => {
    const [org] = await db.query('SELECT org_name, org_addr, org_city, org_pin, org_gst, org_gst_type FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1')
    // Without a company the answer still comes, with an empty name and the rows.
    const { org_name = '', org_addr, org_city, org_pin, org_gst, org_gst_type } = org ?? {}
    // Empty parts are dropped before joining, so a city without a PIN leaves no dangling dash.
    const town = [org_city, org_pin].filter(Boolean).join(' - ')
    return done({
      org: { org_name, org_addr: [org_addr, town].filter(Boolean).join(', '), org_gst, org_gst_type },
      fromDate: request.fromDate,
      toDate: request.toDate,
      rows: await rows(db, spanOf(request)),
    })
  }

/** Of what was sold, less what came back. */
const net = (rows: (sales: TaxedDocument[], returns: TaxedDocument[]) => readonly unknown[]) =>
  section(async (db, span) => rows(await taxedSales(db, span), await taxedReturns(db, span)))

/**
 * Gives the series the field names of the answer and marks each with its kind of document.
 */
const issued = (natureOfDocument: string, series: readonly PaperSeries[]) =>
  series.map(({ from, to, total, cancelled }) => ({ natureOfDocument, srNoFrom: from, srNoTo: to, totalNumber: total, cancelled }))

/**
 * Works out its answers from the books at each request and keeps no table of its own. Those made
 * by section or net carry the company and the period around their rows; the workbook and the sales
 * report are returned bare.
 */
export const gst: Subsystem = {
  tables: {},
  async seed() {},

  answers: {
    getGSTR1B2B_desk: section(async (db, span) => invoiceRows(await taxedSales(db, span))),
    getGSTR1CDNR_desk: section(async (db, span) => noteRows(await taxedReturns(db, span))),
    getGSTR1B2CS_desk: net(consumerRows),
    getGSTR1HSN_desk: net((sales, returns) => hsnRows(sales, returns, true)),
    getGSTR1HSNB2C_desk: net((sales, returns) => hsnRows(sales, returns, false)),
    getGSTR1Docs_desk: section(async (db, span) => {
      // Invoices come before credit notes in one list, and natureOfDocument tells them apart.
      const { invoices, creditNotes } = await papersIssued(db, span)
      return [...issued('Invoices for outward supply', invoices), ...issued('Credit Note', creditNotes)]
    }),
    getGstWorkbook_desk: async (request, { db }) => done(await gstWorkbook(db, spanOf(request))),
    getSalesReport_desk: async (request, { db }) => done(soldByRate(await taxedSales(db, spanOf(request)))),

    async gstSearchTaxpayer_desk({ gstin: asked }, { db }) {
      const number = String(asked ?? '')
      // Besides the field's own rule, the number must equal the one that gstin builds from its
      // first thirteen characters. A mistyped character is thus answered as invalid and not as
      // unknown.
      if (!isGstin.complete(number) || gstin(number.slice(0, 2), number.slice(2, 12), number[12]) !== number) return refuse('Invalid GSTIN')
      // Taxpayers come from the seed list and not from the database, which adds just the name of
      // the state.
      const found = taxpayers.find(taxpayer => taxpayer.gstin === number)
      if (!found) return refuse('No record found')
      const [state] = await db.query<{ st_name: string }>('SELECT st_name FROM state_mas WHERE st_code = ?', found.state_code)
      // If state_mas lacks the code, the taxpayer is still returned, with state_name undefined.
      return done({ ...found, state_name: state?.st_name })
    },
  },
}
