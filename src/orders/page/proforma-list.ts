// The list of saved proformas: for sales, or for a school's fees.
import { whenLeftEmpty } from '../../masters/page/customer-filter.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { templateAside } from '../../print/page/template-aside.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { nameForAddOns } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { byAnyId, publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { orgTypes } from '../../toolkit/rules/screens.ts'
import type { FeeProformaRow, PaperRow } from '../operations.ts'
import { isProformaInclusive, type Made } from '../rules/saved-paper.ts'
import { paperList, printAction } from './paper-list.ts'

type ProformaRow = PaperRow & Partial<FeeProformaRow>

/** Shows the page with the list of saved proformas for sales. `fees`: lists a school's proformas for fees instead. */
export function proformaList({ fees }: { fees?: true } = {}) {
  const whom = fees ? 'Student' : 'Customer'
  /** Opens the page on which the company bills. A company that isn't a school, such as one that was, bills fees on the Sales page, without GST in the prices. */
  async function openBill(query: Record<string, number>, makes?: Made) {
    const { org_type } = fees ? await must('getOrganisation') : {}
    if (!fees || org_type === orgTypes.manufacturer) go('billing', query, makes)
    else if (org_type === orgTypes.education) go('educationbill', query, makes)
    else go('billing', { gpm: 0, ...query }, makes)
  }
  const series = fees ? { checktable: 2 } : {}
  /** A proforma for fees can't change any more once it is billed, or when the server doesn't say whether it is: it would be billed twice. */
  const isOpen = ({ bill_hardware_id }: ProformaRow) => !fees || Number(bill_hardware_id) <= 0
  const edit = (row: ProformaRow) => isOpen(row) && guardEditDelete(() => openBill({ performaEdit: row.id }))

  const cancel = ({ id, inv_num, cus_name }: ProformaRow): Promise<unknown> =>
    guardEditDelete(async () => {
      const saved = await must('getPerformaById', { invoiceId: id, ...series })
      if (saved?.sales_type === 1) return ui.alert('Cannot Delete', 'Asset Sales cannot be deleted. Kindly contact the administrator for assistance.')
      const question = {
        title: 'Are you sure?',
        about: [inv_num || saved?.inv_num, cus_name].filter(Boolean).join(' '),
        text: 'Do you really want to delete this invoice?',
        yes: 'Yes, delete it',
        no: 'Cancel',
        loses: true,
      }
      if (!(await ui.ask(question))) return
      const { success, message, isLost } = await ui.busy('Deleting…', () => ask('markPerformaDeleted', { invoiceId: id, ...series }))
      if (success) ui.toast('Deleted!', 'success', 'Proforma deleted successfully.', 1500)
      else await ui.alert('Error', message, 'error')
      if (success || isLost || fees) await page.loadAnew() // a refused one for fees may have been billed at another counter
    })

  const openPdf = printAction(
    {
      docType: 'PROFORMA',
      read: invoiceId => ask('getPerformaById', { invoiceId, ...series }),
      pricesIncludeGst: fees ? () => false : isProformaInclusive,
      fees,
      gone: 'Performa Invoice not found',
      failed: 'Failed to generate PDF',
    },
    true,
  )
  const create = () => openBill({}, 'proforma')

  const page = paperList<ProformaRow>({
    kind: 'proforma',
    read: filter => must('getPerformaReport', { ...filter, ...series }),
    columns: [
      { name: 'inv_date', head: 'Date', kind: 'date' },
      { name: 'inv_num', head: 'Proforma No' },
      { name: 'cus_name', head: whom, party: true, rest: true },
      { name: 'grand_tot_amt', head: 'Amount', kind: 'amount', sum: 'main' },
    ],
    empty: 'No invoices found',
    off: 'Cancelled',
    edit,
    isOpen,
    whom,
    actions: [
      { name: 'cancel', label: 'Cancel', icon: 'bi-x-circle', look: 'danger', act: cancel },
      { name: 'pdf', label: 'PDF', icon: 'bi-file-earmark-pdf', act: openPdf, aside: templateAside },
    ],
    create: { label: 'New Proforma', act: create },
  })
  nameForAddOns({ performaGrandTotal: '.page-head .figure' })
  publish({
    loadPerformaInvoices: () => page.loadAnew(),
    downloadPerformaPDF: byAnyId(page.list, openPdf),
    deletePerforma: byAnyId(page.list, cancel),
    editPerforma: byAnyId(page.list, edit),
    newProforma: create,
  })
  whenLeftEmpty(page.load)
  return page.load()
}
