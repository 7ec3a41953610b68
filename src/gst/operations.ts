// The sections of the GST return, and the reports that an accountant takes of a period.

import type { TaxEntry } from '../books/beside-return.ts'
import type { consumerRows, GstWorkbook, hsnRows, invoiceRows, noteRows } from '../books/gst.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { hasGst } from '../toolkit/rules/fields.ts'
import { cached, local, read, type Tells } from '../toolkit/rules/operations.ts'
import type { Beside } from './rules/beside-return.ts'
import type { Mode } from './rules/excel-report.ts'
import type { TallyDocuments } from './rules/tally.ts'

export interface Period {
  fromDate: Day
  toDate: Day
}

type RowsOf<Make extends (...given: never) => readonly unknown[]> = Partial<ReturnType<Make>[number]>
export type InvoiceRow = RowsOf<typeof invoiceRows>
export type ConsumerRow = RowsOf<typeof consumerRows>
export type NoteRow = RowsOf<typeof noteRows>
export type HsnRow = RowsOf<typeof hsnRows>
export type SeriesRow = Partial<Record<'natureOfDocument' | 'srNoFrom' | 'srNoTo', string> & Record<'totalNumber' | 'cancelled', number>>

export interface SectionReply<Row> {
  org: { org_name?: string; org_addr?: string; org_gst?: string }
  /** As the server took them. */
  fromDate?: Day
  toDate?: Day
  rows: Row[]
}

const nothing = { rows: [], org: {} }
const section = <Row>(endpoint: string) =>
  read<SectionReply<Row>, Period, Tells<SectionReply<Row>>>(endpoint, {
    send: ({ fromDate, toDate }) => ({ fromDate, toDate }),
    done: ({ status }) => status === 200,
    answer({ data }) {
      const { org, ...told } = (data ?? nothing) as SectionReply<Row>
      return { ...told, org: hasGst(org?.org_gst) ? org : { ...org, org_gst: '' } } // "0" is none
    },
    otherwise: nothing,
  })

/** Which bills and returns: of buyers with a GSTIN, of the others, or all. */
export type TallySort = 'b2b' | 'b2c' | 'all' | ''
export interface TallyAsked extends Period {
  sales: TallySort
  returns: TallySort
  purchases: boolean
  customerId?: number | null
}
export interface TallyData {
  success: boolean
  message?: string
  data?: TallyDocuments
}

export interface ReportRequest extends Period {
  /** Of invoices alone. */
  customerId?: number | null
  /** Without one the invoices are written alone. */
  mode?: Mode | 'export'
}
export interface TextFile {
  name: string
  text: string
}
export type FolderReply = { success: true; dir: string; saved: string[] } | { canceled: true } | { success: false; error: string }

export const gst = {
  /** One answer for all that the accountant's reports of a period hold. */
  getGstWorkbook: cached<GstWorkbook, Period>('getGstWorkbook_desk', {
    patience: 60_000,
    otherwise: { sales: [], returns: [], inputs: [], series: { invoices: [], creditNotes: [] } },
  }),
  /** The rows of one mode (`Modes`), or all of them as a workbook. */
  excelReport: local<object, ReportRequest>('read', message => ({ success: false, message, error: message })),
  /** What stands on the tax heads and in no document of the return. Not every server tells it. */
  getTaxEntries: read<TaxEntry[], Period>('getTaxEntries_desk', { patience: 60_000, otherwise: [] }),
  /** What a return of the period doesn't have, or not as it should; `null` where nobody can tell. */
  besideReturn: local<Beside[] | null, Period & { gstin: string }>('read', null),
  /** The documents of a period, for the file that Tally imports. */
  getTallyXmlData: read<TallyData, TallyAsked, Tells<TallyDocuments>>('getTallyXmlData_desk', {
    patience: 60_000,
    send: asked => ({ ...asked, customerId: asked.customerId || null }),
    answer: ({ data }) => ({ success: true, data }),
    otherwise: message => ({ success: false, message: message || 'Could not load data' }),
  }),
  /** Several texts in one folder, which the user chooses. */
  saveTextFilesToFolder: local<FolderReply, { files: TextFile[]; title?: string }>('read', error => ({ success: false, error })),

  getGSTR1B2B: section<InvoiceRow>('getGSTR1B2B_desk'),
  getGSTR1B2CS: section<ConsumerRow>('getGSTR1B2CS_desk'),
  getGSTR1HSN: section<HsnRow>('getGSTR1HSN_desk'),
  getGSTR1HSNB2C: section<HsnRow>('getGSTR1HSNB2C_desk'),
  getGSTR1Docs: section<SeriesRow>('getGSTR1Docs_desk'),
  getGSTR1CDNR: section<NoteRow>('getGSTR1CDNR_desk'),
}
