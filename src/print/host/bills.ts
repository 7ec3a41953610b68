// Prints, mails and shares bills: reads what the server adds, and draws them in the company's layout.
import { Upload } from '../../core/host/cloud.ts'
import type { Host } from '../../core/host/host.ts'
import { type Accepted, Refusal } from '../../toolkit/rules/operations.ts'
import { print } from '../operations.ts'
import type { DocType, InvoiceData, PrintMeta } from '../rules/document.ts'
import { layouts } from '../rules/layouts.ts'
import { oldCopies } from '../rules/old-copies.ts'
import { hideOrgDetailsForPrint, orgOfBill, resolveWalkinAwareCustomerFields } from '../rules/print-meta.ts'
import { completed } from '../rules/print-payload.ts'
import { noteOf, type ReturnCopy, returnTypes } from '../rules/return-note.ts'
import { type TemplateId, templateOf } from '../rules/templates.ts'
import { noMailServer } from '../rules/unsent.ts'
import type { Documents } from './documents.ts'
import { attachTaxNames, generateUpiQrDataUrl } from './extras.ts'

class NoPrintMeta extends Refusal {}

/** Refuses print data whose paper would be half empty. */
export function refuseHalfEmpty({ customer, items, totals }: Partial<InvoiceData>) {
  if (!customer || !items || !totals) throw new Refusal('A challan or invoice needs a customer, its lines and its totals')
}

/** True when somebody pays the company for this document. Purchases and returns don't show its account. */
const isOwed = (docType?: DocType) => docType !== 'PURCHASE' && !returnTypes.has(docType)

/** Names the document whose print data the server is asked for. */
type Printed = Pick<InvoiceData, 'docType' | 'purInvoiceId' | 'bill_id' | 'invoiceNo' | 'org_new_stat'> & {
  created_usr: number | null
  totals?: InvoiceData['totals']
}

/** Returns functions that print, mail and share bills. Most need two calls: `print('5')` returns the function that prints a bill's data with template 5. */
export function openBills({ cloud, windows }: Pick<Host, 'cloud' | 'windows'>, documents: Documents) {
  // Add-ons that read print data get the company as it is printed, too.
  cloud.addStep((endpoint, _payload, { data }) => {
    const meta = data as Partial<PrintMeta> | null | undefined
    if (endpoint === print.getPrintInvoiceMeta.endpoint && meta?.org) meta.org = hideOrgDetailsForPrint(meta.org)
  })

  /** Reads what the server adds to a bill, or throws `NoPrintMeta`. `isNumbered` false: the server isn't told the bill's number. */
  async function printMeta(printed: Printed, isNumbered = true): Promise<PrintMeta> {
    const { docType, purInvoiceId, bill_id, created_usr, invoiceNo, org_new_stat = 0, totals } = printed
    const { success, message, data } = await cloud.send(print.getPrintInvoiceMeta, {
      created_usr,
      ...(isNumbered && { inv_pass_num: invoiceNo || '' }),
      org_new_stat,
      ...(docType && docType !== 'OFFLINE_SO' && { doc_type: docType }),
      ...(docType === 'PURCHASE' && { purInvoiceId }),
      ...(!docType && bill_id && { bill_id }),
    })
    const meta = data as PrintMeta | null
    if (!success || !meta) {
      const why = success ? 'the server sent none' : message || 'the server refused'
      throw new NoPrintMeta(`The company's details for this document could not be read: ${why}`)
    }
    // A company that hasn't entered its own name and address yet has no record.
    const org = orgOfBill(meta.org ?? {}, { docType, totals })
    return { ...meta, bank: isOwed(docType) ? meta.bank : undefined, org, printed_at: new Date().toISOString() }
  }

  async function drawn(template: TemplateId, given: InvoiceData, { isShared = false } = {}) {
    const data = completed(given)
    const { shows } = templateOf(template)
    const [meta] = await Promise.all([printMeta(data, template !== '6'), shows === 'taxNames' && attachTaxNames(cloud, data)])
    if (shows === 'upiQr') meta.upi_qr = await generateUpiQrDataUrl(meta, data.totals.roundedGrandTotal)
    return layouts[template](data, { ...meta, is_shared: isShared })
  }

  async function mail(template: TemplateId, data: InvoiceData): Promise<Accepted> {
    const { customer, totals } = completed(data)
    const { name, phone } = resolveWalkinAwareCustomerFields(data)
    const fields = {
      invoice_no: data.invoiceNo,
      secure_code: '', // the cloud client adds it with the login
      cus_mail: customer.cus_email,
      cus_name: name,
      inv_date: data.invoiceDate,
      amount: totals.roundedGrandTotal,
      phone,
      pending_amount: data.pending_amount || 0,
    }
    try {
      const user = cloud.asNow() // the bill's company, though another one may be open when the PDF is ready
      const bytes = await documents.pdf(await drawn(template, { ...data, docType: undefined })) // only invoices are mailed
      const pdf = new Upload(`Invoice_${data.invoiceNo}.pdf`, 'application/pdf', bytes)
      const { success, message } = await user.userForm('sendInvoiceMail', { pdf, ...fields })
      if (success) return { success }
      if (message === noMailServer) return { success: false, message }
      return { success: false, message: message === 'Network error' ? 'Something failed' : 'Mail failed' }
    } catch (error) {
      console.error('sendInvoiceMail', error)
      return { success: false, message: error instanceof NoPrintMeta ? 'Meta failed' : 'Something failed' }
    }
  }

  return {
    printMeta,
    print: (template: TemplateId) => async (data: InvoiceData) =>
      documents.print(await drawn(template, data), 'Invoice', { direct: data.directPrint === true }),
    /** Prints in the earlier layout, which no company can choose. */
    printEarlierLayout: (name: string) => async (given: InvoiceData) => {
      refuseHalfEmpty(given)
      const data = completed(given)
      data.totals.roundedGrandTotal = given.totals.roundedGrandTotal // each total as it was given, also none
      return documents.print(oldCopies(data, await printMeta(data)), name, { direct: data.directPrint === true })
    },
    /** Opens the PDF, never goes straight to a printer. */
    show: (template: TemplateId, name: string) => async (data: InvoiceData) => documents.print(await drawn(template, data), name, { direct: false }),
    /** Prints a credit or debit note, with how it was refunded. */
    printReturn: (docType: DocType, name: string) => async (copy: ReturnCopy) => {
      const data = completed(noteOf(copy, docType))
      const known = await printMeta(data)
      const user = known.created_by_name ? { f_name: known.created_by_name } : known.user
      const meta = { ...known, user, payment: copy.payment ?? undefined }
      return documents.print(layouts['5'](data, meta), name, { direct: false })
    },
    /** Mails the bill while the user makes the next one, so a failure is shown on whatever page is open then. */
    mail: (template: TemplateId) => async (data: InvoiceData) => {
      const reply = await mail(template, data)
      if (!reply.success && reply.message !== noMailServer)
        void windows.warn('Mail Failed', `Invoice ${data.invoiceNo} has not gone to ${data.customer?.cus_email || 'the customer'}`, reply.message, 'error')
      return reply
    },
    /** Copies the bill's PDF to the clipboard. */
    share: async (template: TemplateId, data: InvoiceData) =>
      documents.share(
        await drawn(template, data, { isShared: true }),
        `${data.docType === 'PURCHASE' ? 'PurchaseInvoice' : 'Invoice'}_${data.invoiceNo || 'invoice'}`,
      ),
  }
}
