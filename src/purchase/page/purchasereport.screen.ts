// The saved purchases: found again, corrected, copied on paper and cancelled.
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { readSettings } from '../../print/page/bill-settings.ts'
import { InvoiceDirectPrint } from '../../print/page/direct-print.ts'
import { shareInvoice } from '../../print/page/share.ts'
import type { InvoiceData } from '../../print/rules/document.ts'
import { must, Unanswered } from '../../toolkit/page/ask.ts'
import { go } from '../../toolkit/page/go.ts'
import { day, party } from '../../toolkit/page/report-filters.ts'
import { reportPage } from '../../toolkit/page/report-page.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { nameMatch } from '../../toolkit/rules/names.ts'
import type { PurchaseFilter, PurchaseReportRow } from '../operations.ts'
import { savedCopy } from '../rules/purchase-copy.ts'
import { purchaseColumns, purchaseFound } from '../rules/purchase-list.ts'
import { cancelPurchase } from './cancel-purchase.ts'

const edit = ({ id }: PurchaseReportRow) => guardEditDelete(() => go('purchaseorder', { edit: id }))
const cancel = ({ id }: PurchaseReportRow): Promise<unknown> => guardEditDelete(async () => (await cancelPurchase(id)) && page.load())

const withCopy = (failed: string, act: (templateId: string, copy: InvoiceData) => Promise<unknown>) => async (row: PurchaseReportRow) => {
  try {
    const [saved, settings] = await ui.busy('Preparing purchase invoice...', () =>
      Promise.all([must('getPurchaseInvoiceForPrint', { invoiceId: row.id }), readSettings()]),
    )
    if (!saved?.customer) throw new Unanswered('Invoice not found')
    if (settings) await act(settings.template_id, savedCopy(saved))
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('Error', failed, 'error')
  }
}

const suppliers = must('getCustomerspurchase')
const page = reportPage<PurchaseReportRow, PurchaseFilter>({
  filters: {
    fromDate: day({ id: 'fromDate', label: 'From', begins: '' }),
    toDate: day({ id: 'toDate', label: 'to', begins: '' }),
    customerId: party({
      id: 'customerSearch',
      hint: 'All suppliers',
      says: 'Supplier',
      find: async typed => (await suppliers).filter(({ cus_name }) => nameMatch(cus_name, typed)),
      name: ({ cus_name }) => cus_name,
    }),
  },
  read: filter => must('getpurchaseReport', filter),
  search: 'purchaseSearch',
  list: {
    bodyId: 'reportTableBody',
    columns: purchaseColumns,
    record: ({ id }) => `purchase:${id}`,
    off: ({ del_flag }) => Number(del_flag) !== 0 && 'Cancelled',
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
        act: withCopy('Failed to open purchase invoice', (templateId, copy) => InvoiceDirectPrint.printInvoice(templateId, copy, { forcePdf: true })),
      },
      { name: 'share', label: 'Share Invoice', icon: 'bi-share', act: withCopy('Failed to share purchase invoice', shareInvoice) },
    ],
  },
  open: { label: 'Edit', act: edit },
  create: { label: 'New Purchase', act: () => go('purchaseorder') },
})
await page.load()
