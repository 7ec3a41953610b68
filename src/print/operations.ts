// Prints documents, opens them as PDFs, mails them and copies them to the clipboard. None of these changes the books, so kept answers stay.
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, both, document, local, read, refused, type Tells, trueWhenDone, unknownFault, write } from '../toolkit/rules/operations.ts'
import type { InvoiceData, ToldMeta } from './rules/document.ts'
import type { OrderPaper } from './rules/order-page.ts'
import type { ReturnCopy } from './rules/return-note.ts'
import type { PrintSettings } from './rules/roll.ts'
import type { JobSheetPaper, WarrantyPaper } from './rules/service-slip.ts'
import type { Hint } from './rules/stamp.ts'
import type { Sent, StatementModel, TableModel } from './rules/statement-model.ts'
import type { TableRow } from './rules/table-row.ts'
import type { KotRequest } from './rules/ticket.ts'

/** `direct`: the document went to the printer; otherwise its PDF has opened. */
export interface PrintReply {
  success: boolean
  direct?: boolean
  error?: string
}

/** Says how a kitchen ticket was printed, or why it wasn't. */
export interface KotReply {
  success: boolean
  method?: 'tspl-text' | 'escpos-text' | 'driver' | 'pdf'
  printer?: string
  filePath?: string
  error?: string
  /** The ticket may still be printed. Sent again, its dishes could be cooked twice. */
  mayCome?: boolean
}
export type TicketAnswer = Pick<KotReply, 'success' | 'error'>

export interface ShareReply {
  success: boolean
  filePath?: string
  /** True when the file is on the clipboard, to be pasted into a chat or a mail. */
  clipboardCopied?: boolean
  error?: string
}

/** A list or a statement to save as a workbook ("xlsx") or as a PDF. With `share` it is copied to the clipboard instead. */
export interface StatementToExport {
  format: string
  /** A list comes without its rows when `exportRows` has sent them ahead. */
  model: Sent<StatementModel | (Omit<TableModel, 'rows'> & { rows?: undefined })>
  share?: boolean
}
export interface ExportReply extends ShareReply {
  /** The user has cancelled. */
  canceled?: boolean
  message?: string
}

/** An order that an add-on has drawn as HTML. */
export interface DrawnOrder {
  html: string
  poNum: string | number
  /** "SalesOrder_" and the number for a sales order. */
  fileName?: string
  /** The title of the dialog that saves it. */
  title?: string
}
export interface DrawnOrderMail extends DrawnOrder {
  poDate: Day
  expDate: Day
  amount: string
  supMail: string
  supName: string
}
/** A purchase order that goes to its supplier by mail. */
export interface OrderMail {
  order: OrderPaper
  po_no: string
  po_date: Day
  exp_date: Day
  amount: string
  sup_mail: string
  sup_name: string
}

export const outsideApps = ['whatsapp', 'telegram', 'outlook', 'gmail', 'facebook', 'instagram', 'linkedin'] as const
export type OutsideApp = (typeof outsideApps)[number]

/** Rows of labels as a page, each row a page of this size. Anything but a number stands for the usual size. */
export interface LabelPages {
  html: string
  pageWidthMm?: unknown
  pageHeightMm?: unknown
}
/** A stream of a label printer's own commands. Every character is one byte. */
export interface LabelStream {
  tsplContent: string
  printerName?: string
}
export interface LabelReply {
  success: boolean
  error?: string
  /** The labels are in the printer's queue, and may come out. */
  queued?: boolean
  needsPrinterSelection?: boolean
  canceled?: boolean
  filePath?: string
}

/** Names the document whose print data the server is asked for. Without `doc_type` it is a bill. */
export interface PrintedRecord {
  created_usr: number | null
  inv_pass_num?: string
  /** 1: a fee document of a school. */
  org_new_stat?: number
  doc_type?: string
  purInvoiceId?: number
  /** The id of a sales or fee bill. Servers that don't know this field go by the number. */
  bill_id?: number
}
/** Names a record by its number or id. Without either the server names only the user who is logged in. */
export interface StampedRecord {
  doc_type?: string
  ref_num?: string
  ref_id?: number
  org_new_stat?: number
}
/** Who made a record and when, and who prints it. */
export interface DocumentMade {
  created_at: string
  created_by_name: string
  printed_by_name: string
}

const notMade = (error: string) => ({ success: false, error })
const printing = document<PrintReply, InvoiceData>(notMade)
/** These layouts answer a direct print and a failure. When the PDF was opened instead, there is no answer. */
const printingOrShowing = document<PrintReply | undefined, InvoiceData>(notMade)
const mailing = document<Accepted, InvoiceData>(refused)

const setting = local<PrintReply & Partial<PrintSettings>, unknown>('aside', notMade)

const labels = <Args>() => local<LabelReply, Args>('read', notMade)

export const print = {
  getPrintInvoiceMeta: read<ToldMeta | null, PrintedRecord, Tells<ToldMeta, 'org_gst_display' | 'is_composition'>>('getPrintInvoiceMeta', { otherwise: null }),
  getDocStamp: read<DocumentMade | null, StampedRecord>('getDocStamp_desk', { otherwise: null }),

  'print-invoice': printingOrShowing,
  /** A delivery challan in two copies. */
  'print-dc': printingOrShowing,
  /** The delivery challan of a school, in the template that its data names. */
  'print-dc-template': printing,
  'print-invoice-template2': printingOrShowing,
  'print-invoice-template3': printingOrShowing,
  'print-invoice-template4': printingOrShowing,
  'print-invoice-template5': printing,
  'print-invoice-template6': printingOrShowing,
  'print-invoice-thermal': printing,
  'print-invoice-template8': printingOrShowing,
  'print-invoice-template9': printingOrShowing,
  'print-invoice-template10': printingOrShowing,
  'print-sales-return-template5': document<PrintReply, ReturnCopy>(notMade),
  'print-purchase-return-template5': document<PrintReply, ReturnCopy>(notMade),
  'print-job-sheet': document<PrintReply, JobSheetPaper>(notMade),
  'print-warranty-return-template5': document<PrintReply, WarrantyPaper>(notMade),
  /** An order's PDF: copied to the clipboard, saved where the user says, or sent by mail. */
  poSharePdf: document<ShareReply, OrderPaper | DrawnOrder>(notMade),
  poDownloadPdf: document<ExportReply, OrderPaper | DrawnOrder>(message => ({ success: false, message })),
  poMailPdf: document<Accepted, OrderMail | DrawnOrderMail>(refused),
  'print-kot': document<KotReply, KotRequest>((error, { mayCome }) => ({ ...notMade(error), ...(mayCome === true && { mayCome }) })),
  /** Prints a kitchen ticket. If that fails, every page says so until the user has decided what to do. */
  kitchenTicket: local<TicketAnswer, KotRequest>('aside', error => ({ success: false, error })),
  settleTicket: local<boolean, { id: string; again: boolean }>('aside', false),
  'send-invoice-mail_other': mailing,
  'send-invoice-mail': mailing,
  'send-invoice-mail_template8': mailing,
  'send-invoice-mail_template9': mailing,
  'send-invoice-mail_template10': mailing,
  'copy-invoice-pdf-clipboard': {
    ...document<ShareReply, { invoiceData: InvoiceData; templateId: string }>(error => notMade(error === unknownFault ? 'The PDF could not be made' : error)),
    order: ['invoiceData', 'templateId'],
  },
  /** Sends the rows of a long list ahead, part by part, so that the counter doesn't wait while they are read. */
  exportRows: local<boolean, { rows: TableRow[]; first: boolean }>('read', false),
  exportFinancialStatement: document<ExportReply, StatementToExport>(message => ({ success: false, message })),
  /** Copies a report for spreadsheet programs to the clipboard. The page has written it itself. */
  shareExcelReport: document<ShareReply, { html: string; fileName?: string }>(notMade),
  sendBalanceSheetTallyAlert: write<boolean, { fromDate: Day; toDate: Day; leftTotal: number; rightTotal: number }>(
    'sendBalanceSheetTallyAlert_desk',
    trueWhenDone,
  ),
  /** Shows a shared or saved file in its folder. */
  'open-invoice-folder': local<boolean, string>('read', false),
  'open-external-app': local<boolean, OutsideApp>('read', false),

  /** Gets the printers and the browser that lays out documents ready, while the bill is still being made. */
  'warm-bill-printer': local<boolean>('read', false),
  /** The printers: the name of each queue, and the name to show. */
  'get-printer-list': local<{ name: string; displayName: string }[]>('read', []),
  /** How this PC prints. */
  'get-print-settings': local<PrintSettings | null>('read', null),
  'get-invoice-print-preview': local<{ preview: boolean }>('read', { preview: false }),
  'set-invoice-print-preview': setting,
  'set-invoice-thermal-printer-mode': setting,
  'set-invoice-thermal-paper-size': setting,
  'set-invoice-thermal-font': setting,
  /** Saves the company's template and leaves its other settings as they are. */
  saveTemplateSetting: write<Accepted, string>('saveTemplateSetting_desk', {
    send: template => ({ template }),
    done: both,
    answer: () => ({ success: true }),
    otherwise: refused,
  }),

  // Labels have no stamp.
  'print-barcode-labels-raw': labels<LabelStream>(),
  'print-barcode-labels': labels<LabelPages>(),
  'print-barcode-labels-direct': labels<LabelPages>(),
  'download-barcode-labels-pdf': labels<LabelPages>(),
  /** The name of this PC's label printer. */
  'get-barcode-printer-name': local<string>('read', ''),
  'set-barcode-printer-name': local<boolean, string>('aside', false),

  /** The stamp, and the name of the user in it, for documents that a screen prints itself. */
  'docStamp:text': local<string, Hint | undefined>('read', ''),
  'docStamp:me': local<string>('read', ''),
}
