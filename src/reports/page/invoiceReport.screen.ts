// The saved sales bills of a period, to be found, corrected, copied, printed, shared and cancelled.
import type { InvoiceReportFilter, InvoiceReportRow } from '../../billing/operations.ts'
import { customerFilter, whenLeftEmpty } from '../../masters/page/customer-filter.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { placeName } from '../../organisation/rules/places.ts'
import { offerReportFiles } from '../../print/page/report-files.ts'
import { previewSaved, printSaved, savedPayload, shareSaved } from '../../print/page/saved-sale.ts'
import { shareReport } from '../../print/page/share.ts'
import { templateAside } from '../../print/page/template-aside.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { go } from '../../toolkit/page/go.ts'
import { byAnyId, publish } from '../../toolkit/page/publish.ts'
import { type Choice, choiceFilter, dayFilter } from '../../toolkit/page/report-filters.ts'
import { reportPage } from '../../toolkit/page/report-page.ts'
import { addDays, today } from '../../toolkit/rules/calendar.ts'
import { recordsOf } from '../../toolkit/rules/list-lines.ts'
import { invoiceColumns, invoiceDocument, invoiceFound, isCancelled } from '../rules/invoices.ts'
import { cancelInvoice } from './cancel-invoice.ts'

const edit = ({ id }: InvoiceReportRow) => guardEditDelete(() => go('billing', { edit: id, unlocked: 1 }))
const duplicate = ({ id, inv_num }: InvoiceReportRow) => go('billing', { duplicate: id, ...(inv_num && { dupNo: inv_num }) })
const cancel = (bill: InvoiceReportRow): Promise<unknown> => guardEditDelete(async () => (await cancelInvoice(bill)) && page.loadAnew())

const places = async () => (await ask('getStockLocations')).map((place): Choice => [String(place.loc_id), placeName(place)])

const now = today(new Date())
let asked: InvoiceReportFilter
const page = reportPage<InvoiceReportRow, InvoiceReportFilter>({
  filters: {
    fromDate: dayFilter({ id: 'fromDate', label: 'From', begins: addDays(now, -29) }),
    toDate: dayFilter({ id: 'toDate', label: 'to', begins: now }),
    customerId: customerFilter(),
    locId: choiceFilter({ id: 'locationFilter', label: 'Location', says: 'Location', choices: [['all', 'All']], added: places() }),
    custType: choiceFilter({
      id: 'customerTypeFilter',
      says: 'Customer type',
      choices: [
        ['all', 'All customer types'],
        ['0', 'Retailers'],
        ['1', 'Distributors'],
        ['2', 'Wholesalers'],
      ],
    }),
    estStat: choiceFilter({
      id: 'billTypeFilter',
      says: 'Bill type',
      choices: [
        ['0', 'Bills'],
        ['1', 'Estimates'],
        ['all', 'Bills and estimates'],
      ],
    }),
  },
  read(filter) {
    asked = filter
    return must('getInvoiceReport', filter)
  },
  search: 'invoiceSearch',
  list: {
    bodyId: 'invoiceTableBody',
    columns: invoiceColumns,
    record: ({ id }) => `sales:${id}`,
    whyOff: bill => isCancelled(bill) && 'Cancelled',
    words: invoiceFound,
    name: ({ cus_name }) => cus_name,
    empty: 'No invoices found',
    ownCreated: true,
    share: async (): Promise<unknown> => (await page.list.ready()) && shareReport('Invoice Report', report()),
    actions: [
      { name: 'edit', label: 'Edit', icon: 'bi-pencil', key: 'ENTER', act: edit },
      { name: 'duplicate', label: 'Duplicate', icon: 'bi-copy', act: duplicate },
      { name: 'cancel', label: 'Cancel', icon: 'bi-x-circle', look: 'danger', act: cancel },
      {
        name: 'print',
        label: 'Print',
        icon: 'bi-printer',
        key: 'ALT+P',
        act: ({ id }) => printSaved(id),
        aside: templateAside,
      },
      { name: 'preview', label: 'Download & Preview', icon: 'bi-file-earmark-pdf', act: ({ id }) => previewSaved(id) },
      { name: 'share', label: 'Share', icon: 'bi-share', act: ({ id }) => shareSaved(id) },
    ],
  },
  open: { label: 'Edit', act: edit },
  create: { label: 'New Invoice', act: () => go('billing') },
})
const report = () => invoiceDocument(recordsOf(page.list.found()), page.list.sums(), asked, new Date())
offerReportFiles(page.list, report)
publish({
  loadInvoices: page.loadAnew,
  buildInvoicePdfPayload: async (id: number | string) => (await savedPayload(Number(id)))?.payload,
  downloadInvoicePDF: (id: number | string) => printSaved(Number(id)),
  previewInvoicePDF: (id: number | string) => previewSaved(Number(id)),
  shareInvoice: (id: number | string) => shareSaved(Number(id)),
  deleteInvoice: byAnyId(page.list, cancel),
})
whenLeftEmpty(page.load)
await page.load()
