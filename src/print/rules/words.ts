// Names a document and its parts. One layout prints every kind: its own words change with the kind, never a name that it prints.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import type { DocType, InvoiceData, PrintMeta } from './document.ts'
import { isCompositionSaleDoc } from './print-meta.ts'

export interface Words {
  title: string
  number: string
  date: Day
  party: string
}

const kinds: Record<DocType, Words> = {
  DC: { title: 'DELIVERY CHALLAN', number: 'DC No', date: 'DC Date', party: 'Bill To' },
  PROFORMA: { title: 'PROFORMA INVOICE', number: 'Proforma No', date: 'Proforma Date', party: 'Bill To' },
  OFFLINE_SO: { title: 'SALES ORDER', number: 'SO No', date: 'SO Date', party: 'Bill To' },
  PURCHASE: { title: 'PURCHASE INVOICE', number: 'Purchase Invoice No', date: 'Invoice Date', party: 'Supplier' },
  SALES_RETURN: { title: 'CREDIT NOTE', number: 'Credit Note No', date: 'Credit Note Date', party: 'Customer' },
  PURCHASE_RETURN: { title: 'DEBIT NOTE', number: 'Debit Note No', date: 'Debit Note Date', party: 'Supplier' },
}

/** Returns the kind of document that print data names. Undefined for any other word, as such a document is a sales invoice. */
export const docTypeOf = ({ docType }: Pick<InvoiceData, 'docType'>) => (docType && Object.hasOwn(kinds, docType) ? docType : undefined)

/** Returns the document's title, and the labels for its number, date and party. */
export function wordsOf(data: InvoiceData, { org }: PrintMeta): Words {
  const title = hasGst(org.org_gst) ? 'TAX INVOICE' : isCompositionSaleDoc(org, data) ? 'BILL OF SUPPLY' : 'INVOICE'
  return kinds[data.docType!] ?? { title, number: 'Invoice No', date: 'Invoice Date', party: 'Bill To' }
}

/** Returns a document's title and labels for a school. Fee receipts and proformas have words of their own. */
export function feeWordsOf(data: InvoiceData, meta: PrintMeta): Words {
  const words = wordsOf(data, meta)
  if (data.docType === 'PROFORMA') return { ...words, title: 'Fee Proforma Invoice' }
  return data.docType ? words : { ...words, title: 'Fees Collection Receipt Voucher', number: 'Receipt No', date: 'Receipt Date' }
}
