// Prints a document from any screen: with the company's template, straight to the printer unless this PC shows a preview first.
import { ask } from '../../toolkit/page/ask.ts'
import { atMost } from '../../toolkit/page/at-most.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui, userPaused } from '../../toolkit/page/ui.ts'
import { unknownFault } from '../../toolkit/rules/operations.ts'
import type { PrintReply } from '../operations.ts'
import type { InvoiceData } from '../rules/document.ts'
import { templateOf } from '../rules/templates.ts'

/** Returns the table and waiter of a bill that was just made in the restaurant. Add-ons may put a `printInfo` of their own in its place. */
function tableOf({ invoiceNo }: InvoiceData) {
  const { PosFloor } = window as { PosFloor?: { printInfo?: (invoiceNo: string) => InvoiceData['dine_info'] } }
  try {
    return PosFloor?.printInfo?.(invoiceNo)
  } catch (error) {
    console.error(error) // the bill is printed all the same
  }
}

/**
 * Prints the document, and tells the user when that fails. With `forcePdf`, or with "preview" on at this PC, the PDF opens instead. Fee documents of a school
 * always open as a PDF. `failed`: the message when nobody knows why it failed.
 */
async function printInvoice(
  templateId: string | undefined,
  invoiceData: InvoiceData,
  wanted?: { forcePdf?: boolean; failed?: string } | null,
): Promise<PrintReply> {
  const { forcePdf = false, failed } = wanted ?? {}
  const table = invoiceData.dine_info ? undefined : tableOf(invoiceData)
  if (table) invoiceData.dine_info = table
  const isDirect = !forcePdf && invoiceData.org_new_stat !== 1 && !(await ask('get-invoice-print-preview')).preview
  if (isDirect) invoiceData.directPrint = true
  const isSchoolChallan = invoiceData.docType === 'DC' && invoiceData.org_new_stat === 1
  const print = isSchoolChallan ? 'print-dc-template' : templateOf(templateId).print
  const asked = isDirect ? invoiceData : { ...invoiceData, directPrint: undefined, ...(isSchoolChallan && { templateId }) }
  const reply = (await ask(print, asked)) ?? { success: true } // some templates don't answer when they have opened the PDF
  if (!reply.success && reply.error) {
    await userPaused() // he may be at the next bill
    if (failed && reply.error === unknownFault) await ui.alert('Error', failed, 'error')
    else await ui.alert('Print Failed', reply.error, 'error')
  }
  return reply
}

/** Prints a document. Add-ons replace `printInvoice` here to learn of a print, so always call it on this object. */
export const InvoiceDirectPrint = { printInvoice }
publish({ InvoiceDirectPrint })

/** Resolves when the document is printed, or after a second: a printer may take long, and the user goes on meanwhile. */
export const printedOrLate = (print: Promise<unknown>) => atMost(print, 1000)
