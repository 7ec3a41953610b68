// The saved sales bills of a period: found again, corrected, copied, printed, shared and cancelled.
import type { InvoiceReportFilter, InvoiceReportRow } from '../../billing/operations.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { placeName } from '../../organisation/rules/places.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { go } from '../../toolkit/page/go.ts'
import { type Choice, choice, day, party } from '../../toolkit/page/report-filters.ts'
import { reportPage } from '../../toolkit/page/report-page.ts'
import { addDays, today } from '../../toolkit/rules/calendar.ts'
import { invoiceColumns, invoiceFound, isCancelled } from '../rules/invoices.ts'

const edit = ({ id }: InvoiceReportRow) => guardEditDelete(() => go('billing', { edit: id }))
const duplicate = ({ id, inv_num }: InvoiceReportRow) => go('billing', { duplicate: id, ...(inv_num && { dupNo: inv_num }) })

const places = async () => (await ask('getStockLocations')).map((place): Choice => [String(place.loc_id), placeName(place)])

const now = today(new Date())
const page = reportPage<InvoiceReportRow, InvoiceReportFilter>({
  filters: {
    fromDate: day({ id: 'fromDate', label: 'From', begins: addDays(now, -29) }),
    toDate: day({ id: 'toDate', label: 'to', begins: now }),
    customerId: party({
      id: 'customerSearch',
      hint: 'All customers',
      says: 'Customer',
      find: typed => ask('getCustomersBySearch', typed),
      name: ({ cus_name }) => cus_name,
    }),
    locId: choice({ id: 'locationFilter', label: 'Location', says: 'Location', choices: [['all', 'All']], added: places() }),
    custType: choice({
      id: 'customerTypeFilter',
      says: 'Customer type',
      choices: [
        ['all', 'All customer types'],
        ['0', 'Retailers'],
        ['1', 'Distributors'],
        ['2', 'Wholesalers'],
      ],
    }),
    estStat: choice({
      id: 'billTypeFilter',
      says: 'Bill type',
      choices: [
        ['0', 'Bills'],
        ['1', 'Estimates'],
        ['all', 'Bills and estimates'],
      ],
    }),
  },
  read: filter => must('getInvoiceReport', filter),
  search: 'invoiceSearch',
  list: {
    bodyId: 'invoiceTableBody',
    columns: invoiceColumns,
    record: ({ id }) => `sales:${id}`,
    off: bill => isCancelled(bill) && 'Cancelled',
    words: invoiceFound,
    name: ({ cus_name }) => cus_name,
    empty: 'No invoices found',
    ownCreated: true,
    actions: [
      { name: 'edit', label: 'Edit', icon: 'bi-pencil', act: edit },
      { name: 'duplicate', label: 'Duplicate', icon: 'bi-copy', act: duplicate },
    ],
  },
  open: { label: 'Edit', act: edit },
  create: { label: 'New Invoice', act: () => go('billing') },
})
await page.load()
