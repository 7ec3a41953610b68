// Template 7: the receipt as a page, for the drivers of receipt printers and as a PDF.
import type { Markup } from '../../toolkit/rules/html.ts'
import type { InvoiceData, PrintMeta } from './document.ts'
import { receiptRows } from './receipt.ts'
import { type PrintSettings, rollOf } from './roll.ts'
import { slipHtml } from './slip-html.ts'

/** Returns the bill as a receipt, on a page as wide as the paper roll. */
export const invoiceTemplate7 = (data: InvoiceData, meta: PrintMeta, { paperSize = '80', font = 'classic' }: Partial<PrintSettings> = {}): Markup =>
  slipHtml(receiptRows(data, meta), {
    ...rollOf(paperSize),
    font,
    title: `Receipt ${data.invoiceNo}`,
    pictures: { logo: meta.org.org_logo, signature: meta.org.org_signature, code: meta.upi_qr },
  })
