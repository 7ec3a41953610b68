// The one road from a screen to paper: the operation of the company's template, straight to the printer unless someone wants to look first.
import { ask } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { PrintReply } from '../operations.ts'
import type { InvoiceData } from '../rules/document.ts'
import { templateOf } from '../rules/templates.ts'

/** `forcePdf` opens the PDF; so does the switch of this PC. */
async function printInvoice(templateId: string | undefined, invoiceData: InvoiceData, { forcePdf = false } = {}): Promise<PrintReply> {
  const isDirect = !forcePdf && !(await ask('get-invoice-print-preview')).preview
  if (isDirect) invoiceData.directPrint = true
  const reply = await ask(templateOf(templateId).print, isDirect ? invoiceData : { ...invoiceData, directPrint: false })
  if (!reply.success && reply.error) await ui.alert('Print Failed', reply.error, 'error')
  return reply
}

/** Add-ons put a `printInvoice` of their own here to learn of a print: always call it on this object. */
export const InvoiceDirectPrint = { printInvoice }
publish({ InvoiceDirectPrint })
