// The sections of the GST return, and the accountant's workbook.
import { taxEntries } from '../books/beside-return.ts'
import type { Database } from '../books/database.ts'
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
} from '../books/gst.ts'
import { type Answer, done, type Request, type Subsystem } from './answers.ts'

/**
 * A missing date becomes empty text here, while `openSpanOf` puts the widest limits in its place.
 * `||` there also counts an empty field as missing, which `??` would keep.
 */
const spanOf = ({ fromDate, toDate }: Request): Span => ({ from: String(fromDate ?? ''), to: String(toDate ?? '') })

/** Returns the period of a sales report. Without a date it has no limit on that side. */
export const openSpanOf = ({ fromDate, toDate }: Request): Span => ({ from: String(fromDate || '0000-01-01'), to: String(toDate || '9999-12-31') })

/** Makes the answer with the rows of a section, the company and the period. */
const section =
  (rows: (db: Database, span: Span) => Promise<readonly unknown[]>): Answer =>
  async (request, { db }) => {
    const [org] = await db.query('SELECT org_name, org_addr, org_city, org_pin, org_gst, org_gst_type FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1')
    // In a company without a row in `org_mas` the section still works, with an empty name.
    const { org_name = '', org_addr, org_city, org_pin, org_gst, org_gst_type } = org ?? {}
    // `filter` drops what is empty, so no separator is left hanging: a city 'Pune' with the pin
    // '411001' gives 'Pune - 411001', and without a pin just 'Pune'.
    const town = [org_city, org_pin].filter(Boolean).join(' - ')
    return done({
      org: { org_name, org_addr: [org_addr, town].filter(Boolean).join(', '), org_gst, org_gst_type },
      fromDate: request.fromDate,
      toDate: request.toDate,
      rows: await rows(db, spanOf(request)),
    })
  }

/** A section that counts sales less returns. */
const net = (rows: (sales: TaxedDocument[], returns: TaxedDocument[]) => readonly unknown[]) =>
  section(async (db, span) => rows(await taxedSales(db, span), await taxedReturns(db, span)))

const issued = (natureOfDocument: string, series: readonly PaperSeries[]) =>
  series.map(({ from, to, total, cancelled }) => ({ natureOfDocument, srNoFrom: from, srNoTo: to, totalNumber: total, cancelled }))

export const gst: Subsystem = {
  tables: {},

  answers: {
    getGSTR1B2B_desk: section(async (db, span) => invoiceRows(await taxedSales(db, span))),
    getGSTR1CDNR_desk: section(async (db, span) => noteRows(await taxedReturns(db, span))),
    getGSTR1B2CS_desk: net(consumerRows),
    getGSTR1HSN_desk: net((sales, returns) => hsnRows(sales, returns, true)),
    getGSTR1HSNB2C_desk: net((sales, returns) => hsnRows(sales, returns, false)),
    getGSTR1Docs_desk: section(async (db, span) => {
      // One call gives both kinds of paper; each series of numbers becomes a row, invoices first.
      const { invoices, creditNotes } = await papersIssued(db, span)
      return [...issued('Invoices for outward supply', invoices), ...issued('Credit Note', creditNotes)]
    }),
    // This answer and the two below send their result without the company and period that
    // `section` adds.
    getGstWorkbook_desk: async (request, { db }) => done(await gstWorkbook(db, spanOf(request))),
    getTaxEntries_desk: async (request, { db }) => done(await taxEntries(db, spanOf(request))),
    // Counts sales alone, without returns, and takes the open period, so a request without dates
    // covers all sales.
    getSalesReport_desk: async (request, { db }) => done(soldByRate(await taxedSales(db, openSpanOf(request)))),
  },
}
