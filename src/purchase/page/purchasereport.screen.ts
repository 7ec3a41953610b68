// The list of saved purchases, where they are found, corrected, printed and cancelled.
import { settingsOf } from '../../core/rules/settings.ts'
import { besideName } from '../../masters/rules/party.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { InvoiceDirectPrint } from '../../print/page/direct-print.ts'
import { offerReportFiles } from '../../print/page/report-files.ts'
import { shareInvoice } from '../../print/page/share.ts'
import { templateAside } from '../../print/page/template-aside.ts'
import type { InvoiceData } from '../../print/rules/document.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { leaveBox } from '../../toolkit/page/controls.ts'
import { nameForAddOns } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { choicesOf } from '../../toolkit/page/needed.ts'
import { byId, publish } from '../../toolkit/page/publish.ts'
import { dayFilter, partyFilter } from '../../toolkit/page/report-filters.ts'
import { reportPage } from '../../toolkit/page/report-page.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import { nameMatch } from '../../toolkit/rules/names.ts'
import type { PurchaseFilter, PurchaseReportRow } from '../operations.ts'
import { savedCopy } from '../rules/purchase-copy.ts'
import { purchaseColumns, purchaseDocument, purchaseFound } from '../rules/purchase-list.ts'
import { cancelPurchase } from './cancel-purchase.ts'
import { printPurchaseInvoiceBarcodes } from './purchase-labels.ts'
import { downloadSupplierPaper } from './supplier-paper.ts'

const edit = ({ id }: PurchaseReportRow) => guardEditDelete(() => go('purchaseorder', { edit: id, unlocked: 1 }))
const cancel = (bill: PurchaseReportRow): Promise<unknown> => guardEditDelete(async () => (await cancelPurchase(bill)) && page.loadAnew())

/** Returns an action for a row's purchase. If the server doesn't answer, the user reads `failed`. */
const withPurchase = (failed: string, act: (invoiceId: number, row: PurchaseReportRow) => Promise<unknown>) => async (row: PurchaseReportRow) => {
  try {
    await act(row.id, row)
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('Error', failed, 'error')
  }
}
const withCopy = (failed: string, act: (templateId: string, copy: InvoiceData, failed: string) => Promise<unknown>) =>
  withPurchase(failed, async (invoiceId, row) => {
    const [saved, settings] = await ui.busy('Preparing purchase invoice...', () =>
      Promise.all([must('getPurchaseInvoiceForPrint', { invoiceId }), ask('getSettings')]),
    )
    if (!saved) throw new Unanswered('Invoice not found')
    const templateId = settingsOf(settings).template_id // the usual one when the settings can't be read
    await act(templateId, { ...savedCopy(saved, row), templateId }, failed)
  })

const download = withCopy('Failed to open purchase invoice', (templateId, copy, failed) =>
  InvoiceDirectPrint.printInvoice(templateId, copy, { forcePdf: true, failed }),
)
const share = withCopy('Failed to share purchase invoice', shareInvoice)

const suppliers = choicesOf('The suppliers', must('getCustomerspurchase'))
let asked: PurchaseFilter
const page = reportPage<PurchaseReportRow, PurchaseFilter>({
  filters: {
    fromDate: dayFilter({ id: 'fromDate', label: 'From', begins: '' }),
    toDate: dayFilter({ id: 'toDate', label: 'to', begins: '' }),
    customerId: partyFilter({
      id: 'customerSearch',
      hint: 'All suppliers',
      says: 'Supplier',
      find: async typed => (await suppliers).filter(({ cus_name }) => nameMatch(cus_name, typed)),
      name: ({ cus_name }) => cus_name,
      beside: found => besideName(found),
    }),
  },
  read(filter) {
    asked = filter
    return must('getpurchaseReport', filter)
  },
  search: 'purchaseSearch',
  list: {
    bodyId: 'reportTableBody',
    pagerId: 'paginationBar',
    columns: purchaseColumns,
    record: ({ id }) => `purchase:${id}`,
    whyOff: ({ del_flag }) => del_flag !== 0 && 'Cancelled',
    words: purchaseFound,
    name: ({ cus_name }) => cus_name,
    empty: 'No invoices found',
    actions: [
      { name: 'edit', label: 'Edit', icon: 'bi-pencil', key: 'ENTER', act: edit },
      { name: 'cancel', label: 'Cancel', icon: 'bi-x-circle', look: 'danger', act: cancel },
      {
        name: 'download',
        label: 'Download Invoice',
        icon: 'bi-file-earmark-pdf',
        act: download,
        aside: templateAside,
      },
      {
        name: 'uploaded',
        label: 'Download Uploaded Invoice',
        icon: 'bi-paperclip',
        act: withPurchase('Failed to download the uploaded invoice', downloadSupplierPaper),
      },
      { name: 'share', label: 'Share Invoice', icon: 'bi-share', act: share },
      { name: 'labels', label: 'Print Barcode', icon: 'bi-upc', act: ({ id }) => printPurchaseInvoiceBarcodes(id) },
      { name: 'labelFile', label: 'Download Barcode', icon: 'bi-upc-scan', act: ({ id }) => printPurchaseInvoiceBarcodes(id, 'download') },
    ],
  },
  open: { label: 'Edit', act: edit, offToo: true },
  create: { label: 'New Purchase', act: () => go('purchaseorder') },
})
nameForAddOns({ excelBtn: '.page-head [data-file=xlsx]', pdfBtn: '.page-head [data-file=pdf]' })
offerReportFiles(page.list, () => purchaseDocument(recordsOf(page.list.found()), page.list.sums(), asked, new Date()))
publish({ loadInvoices: page.loadAnew, downloadPurchasePDF: byId(page.list, download), sharePurchaseInvoice: byId(page.list, share) })
// Once a row is marked, these keys go on from it, also from the boxes above the list.
addKeys(
  (['ArrowDown', 'ArrowUp', 'PageDown', 'PageUp'] as const).map(key => ({
    key,
    when: () => document.activeElement?.matches('.filters input') === true && document.querySelector('#reportTableBody tr.current') !== null,
    act() {
      leaveBox(document.activeElement)
      page.cursor.press(key)
    },
  })),
)
await page.load()
