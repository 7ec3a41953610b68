// Operations for the sections of the GST return, and for the reports that an accountant wants of a period.

import type { TaxEntry } from '../books/beside-return.ts'
import type { consumerRows, GstWorkbook, hsnRows, invoiceRows, noteRows } from '../books/gst.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { hasGst } from '../toolkit/rules/fields.ts'
import { cached, lists, local, read, type Tells } from '../toolkit/rules/operations.ts'
import type { Beside } from './rules/beside-return.ts'
import type { Mode } from './rules/excel-report.ts'
import type { TallyDocuments } from './rules/tally.ts'

export interface Period {
  fromDate: Day
  toDate: Day
}

/** The type of the rows that `Make` returns, as servers send them: a figure that is left out is null, and blank in copies. */
type RowsOf<Make extends (...given: never) => readonly unknown[]> = {
  [Field in keyof ReturnType<Make>[number]]: ReturnType<Make>[number][Field] | (ReturnType<Make>[number][Field] extends number ? null : never)
}
export type InvoiceRow = RowsOf<typeof invoiceRows>
export type ConsumerRow = RowsOf<typeof consumerRows>
export type NoteRow = RowsOf<typeof noteRows>
export type HsnRow = RowsOf<typeof hsnRows>
export type SeriesRow = Record<'natureOfDocument' | 'srNoFrom' | 'srNoTo', string> & Record<'totalNumber' | 'cancelled', number>

export interface SectionReply<Row> {
  org: { org_name?: string; org_addr?: string; org_gst?: string }
  /** The period that the server has read. */
  fromDate?: Day
  toDate?: Day
  rows: Row[]
}

const nothing = { rows: [], org: {} }
const section = <Row>(endpoint: string) =>
  read<SectionReply<Row>, Period, Tells<SectionReply<Row>>>(endpoint, {
    send: ({ fromDate, toDate }) => ({ fromDate, toDate }),
    done({ status, data }) {
      const { rows } = (data || nothing) as SectionReply<unknown>
      return status === 200 && Array.isArray(rows) && rows.every(row => typeof row === 'object' && row !== null) // a page can't draw anything else
    },
    answer({ data }) {
      const { org, ...told } = (data || nothing) as SectionReply<Row>
      return { ...told, org: hasGst(org?.org_gst) ? org : { ...org, org_gst: '' } } // "0" is none
    },
    otherwise: nothing,
  })

/** Which documents the file has: those of buyers with a GSTIN, of the others, or all; '' none. */
export type TallyBuyers = 'b2b' | 'b2c' | 'all' | ''
export interface TallyAsked extends Period {
  sales: TallyBuyers
  returns: TallyBuyers
  purchases: boolean
  customerId?: number | null
}
export interface TallyData {
  success: boolean
  message?: string
  data?: TallyDocuments
}

export interface ReportRequest extends Period {
  /** Only the invoices of this customer. Sheets without invoices stay whole. */
  customerId?: number | null
  /** The sheet to answer. 'export' saves all sheets as a workbook; without a mode the workbook has only the invoices. */
  mode?: Mode | 'export'
}
export interface TextFile {
  name: string
  text: string
}
export type FolderReply = { success: true; dir: string; saved: string[] } | { canceled: true } | { success: false; error: string }

/** Makes each of these fields 0 where a server sends something else than a figure: it would spoil every sum, and a workbook can't hold it. */
function clearFigures<Name extends string>(records: readonly Record<Name, number>[], names: readonly Name[]) {
  for (const record of records) for (const name of names) if (!Number.isFinite(record[name])) record[name] = 0
}

export const gst = {
  /** All documents of a period that the accountant's reports are made of. */
  getGstWorkbook: cached<GstWorkbook, Period, { data: GstWorkbook }>('getGstWorkbook_desk', {
    patience: 60_000,
    done: lists({ sales: [], returns: [], inputs: [] }).done,
    answer({ data: workbook }) {
      for (const documents of [workbook.sales, workbook.returns]) {
        clearFigures(documents, ['value'])
        for (const document of documents) if (!hasGst(document.gstin)) document.gstin = '' // some servers keep "0" for none
        for (const { lines } of documents) clearFigures(lines, ['rate', 'qty', 'taxable', 'igst', 'cgst', 'sgst'])
      }
      clearFigures(workbook.inputs, ['invoice_value', 'taxable', 'igst', 'cgst', 'sgst'])
      for (const input of workbook.inputs) if (!hasGst(input.gst_num)) input.gst_num = ''
      return workbook
    },
    otherwise: { sales: [], returns: [], inputs: [], series: { invoices: [], creditNotes: [] } },
  }),
  /** Answers the rows of one sheet (`Modes`), or saves a workbook. */
  excelReport: local<object, ReportRequest>('read', message => ({ success: false, message, error: message })),
  /** The documents and entries on which the tax accounts and the return disagree. Not every server answers this. */
  getTaxEntries: read<TaxEntry[], Period>('getTaxEntries_desk', { patience: 60_000, otherwise: [] }),
  /** What the books hold and the return of the period lacks or has otherwise; `null` when a server can't be read. */
  besideReturn: local<Beside[] | null, Period & { gstin: string }>('read', null),
  /** The documents of a period, for the file that Tally imports. */
  getTallyXmlData: read<TallyData, TallyAsked, Tells<TallyDocuments>>('getTallyXmlData_desk', {
    patience: 60_000,
    // Add-ons may leave out the kinds that they don't want.
    send: ({ sales = '', returns = '', purchases = false, customerId, ...period }) => ({
      ...period,
      sales,
      returns,
      purchases,
      customerId: customerId || null,
    }),
    answer: ({ data }) => ({ success: true, data }),
    otherwise: message => ({ success: false, message: message || 'Could not load data' }),
  }),
  /** Saves several text files in a folder that the user chooses. */
  saveTextFilesToFolder: local<FolderReply, { files: TextFile[]; title?: string }>('read', error => ({ success: false, error })),

  getGSTR1B2B: section<InvoiceRow>('getGSTR1B2B_desk'),
  getGSTR1B2CS: section<ConsumerRow>('getGSTR1B2CS_desk'),
  getGSTR1HSN: section<HsnRow>('getGSTR1HSN_desk'),
  getGSTR1HSNB2C: section<HsnRow>('getGSTR1HSNB2C_desk'),
  getGSTR1Docs: section<SeriesRow>('getGSTR1Docs_desk'),
  getGSTR1CDNR: section<NoteRow>('getGSTR1CDNR_desk'),
}
