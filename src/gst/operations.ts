// The sections of the GST return, and the reports that an accountant takes of a period.
import type { consumerRows, hsnRows, invoiceRows, noteRows } from '../books/gst.ts'
import { read } from '../toolkit/rules/operations.ts'

export interface Period {
  fromDate: string
  toDate: string
}

/** A figure or text that a server doesn't know may be missing. */
type Loose<Row> = { [Field in keyof Row]?: Row[Field] | null }
type RowsOf<Make extends (...given: never) => readonly unknown[]> = Loose<ReturnType<Make>[number]>
export type InvoiceRow = RowsOf<typeof invoiceRows>
export type ConsumerRow = RowsOf<typeof consumerRows>
export type NoteRow = RowsOf<typeof noteRows>
export type HsnRow = RowsOf<typeof hsnRows>
export type SeriesRow = Loose<{ natureOfDocument: string; srNoFrom: string; srNoTo: string; totalNumber: number; cancelled: number }>

export interface SectionReply<Row> {
  org: { org_name?: string; org_addr?: string; org_gst?: string }
  /** As the server took them. */
  fromDate?: string
  toDate?: string
  rows: Row[]
}

const section = <Row>(endpoint: string) =>
  read<SectionReply<Row>, Period>(endpoint, {
    send: ({ fromDate, toDate }) => ({ fromDate, toDate }),
    done: ({ status }) => Number(status) === 200,
    otherwise: { rows: [], org: {} },
  })

export const gst = {
  getGSTR1B2B: section<InvoiceRow>('getGSTR1B2B_desk'),
  getGSTR1B2CS: section<ConsumerRow>('getGSTR1B2CS_desk'),
  getGSTR1HSN: section<HsnRow>('getGSTR1HSN_desk'),
  getGSTR1HSNB2C: section<HsnRow>('getGSTR1HSNB2C_desk'),
  getGSTR1Docs: section<SeriesRow>('getGSTR1Docs_desk'),
  getGSTR1CDNR: section<NoteRow>('getGSTR1CDNR_desk'),
}
