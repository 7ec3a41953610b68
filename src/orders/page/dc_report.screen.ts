// The list of saved delivery challans.
import { DcEway, hasPortals } from '../../eway/page/documents.ts'
import { guardEditDelete } from '../../organisation/page/gate.ts'
import { templateAside } from '../../print/page/template-aside.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { nameForAddOns } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { byAnyId, byId, publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ChallanRow } from '../operations.ts'
import { isChallanInclusive, type Made } from '../rules/saved-paper.ts'
import { paperList, printAction } from './paper-list.ts'

/** True for a challan with an e-way bill, which must stay as it is while the goods travel. The user has read that then. */
async function isLocked({ eway_bill_no, inv_num }: ChallanRow, what: 'edit' | 'delete') {
  if (!eway_bill_no) return false
  await ui.alert('E-Way Bill Generated', `E-Way Bill ${eway_bill_no} is generated for ${inv_num}. Cancel the E-Way Bill first to ${what} this DC.`)
  return true
}

/**
 * When the challan is locked, isLocked() has told the user and gives true, so the part after "||"
 * doesn't run and the page stays.
 */
const edit = (row: ChallanRow) => guardEditDelete(async () => (await isLocked(row, 'edit')) || go('billing', { dcEdit: row.id }))

const remove = (row: ChallanRow): Promise<unknown> =>
  guardEditDelete(async () => {
    // Checked before the question, so nobody confirms a deletion that is then refused.
    if (await isLocked(row, 'delete')) return
    const text = `${row.inv_num || 'This DC'} will be deleted. Its number is not reused.`
    if (!(await ui.ask({ title: 'Delete this DC?', text, yes: 'Yes, delete it', no: 'Cancel', loses: true, startsOnNo: true }))) return
    const { success, message, isLost } = await ui.busy('Deleting…', () => ask('markDCDeleted', { invoiceId: row.id }))
    if (success) ui.toast('Deleted!', 'success', 'DC deleted successfully.', 1500)
    else await ui.alert('Error', message, 'error')
    // A plain refusal changes nothing and needs no new list. With isLost set the outcome is
    // uncertain, so the list is read again to show whether the challan is still there.
    if (success || isLost) await page.loadAnew()
  })

/**
 * Makes the action for Print and the one for PDF, which differ in forcePdf alone. Both read the
 * whole challan by its id, as a row of the list doesn't hold its items.
 */
const printing = (forcePdf: boolean) =>
  printAction(
    {
      docType: 'DC',
      read: invoiceId => ask('getDCById', { invoiceId }),
      pricesIncludeGst: isChallanInclusive,
      gone: 'DC not found',
      failed: 'Failed to print DC',
    },
    forcePdf,
  )
const print = printing(false)
const openPdf = printing(true)

// Publishes a copy with its own refreshPage, so the imported DcEway itself stays as it is.
publish({ DcEway: { ...DcEway, refreshPage: async () => {} } }) // no challan is open on this page
/**
 * Stays false until the answer below arrives, which the page doesn't wait for. Until then both
 * withBill() and withoutBill() are false, and the four e-way actions are not offered.
 */
let hasEway = false
void DcEway.isEnabled().then(isOn => void (hasEway = isOn))

/** Returns an action on the challan's e-way bill. The list is read again afterwards, if something has changed. */
const eway = (act: 'openVehicle' | 'generate' | 'cancel') => async (row: Pick<ChallanRow, 'id'>) => {
  // The action gives a true value when it has changed something. Otherwise, for instance when the
  // user gave up, the list is left alone.
  if (await DcEway[act](row.id)) await page.loadAnew()
}
const ewayActions = {
  // Needs the row itself for its file and its bill number. The other three get by with the id,
  // which is why dcEwayAction() at the end looks them up in different ways.
  pdf: ({ eway_pdf, eway_bill_no }: ChallanRow) => DcEway.download(eway_pdf ?? '', eway_bill_no ?? ''),
  cancel: eway('cancel'),
  vehicle: eway('openVehicle'),
  generate: eway('generate'),
}
const withBill = ({ eway_bill_no }: ChallanRow) => hasEway && Boolean(eway_bill_no)
const withoutBill = ({ eway_bill_no }: ChallanRow) => hasEway && !eway_bill_no

/**
 * The functions above use this constant before it is defined. That works because they only run
 * once the user acts on a row or a button, when the list exists.
 */
const page = paperList<ChallanRow>({
  kind: 'dc',
  read: filter => must('getDCReport', filter),
  columns: [
    { name: 'inv_date', head: 'Date', kind: 'date', wide: true },
    {
      name: 'inv_num',
      head: 'DC No',
      show: ({ inv_num, eway_bill_no }) =>
        html`${inv_num}${eway_bill_no && html`<span class="second"><span class="badge-soft" title="E-Way Bill">🚚 EWB ${eway_bill_no}</span></span>`}`,
      // The number alone, without the badge that show adds for an e-way bill.
      words: ({ inv_num }) => inv_num,
      wide: true,
    },
    { name: 'cus_name', head: 'Customer', party: true, rest: true },
    { name: 'item_count', head: 'Items', kind: 'count' },
    { name: 'grand_tot_amt', head: 'Amount', kind: 'amount', sum: 'main' },
  ],
  empty: 'No DCs found',
  off: 'Deleted',
  edit,
  actions: [
    {
      name: 'print',
      label: 'Print',
      icon: 'bi-printer',
      key: 'ALT+P',
      act: print,
      aside: templateAside,
    },
    { name: 'pdf', label: 'PDF', icon: 'bi-file-earmark-pdf', act: openPdf },
    {
      name: 'ewayPdf',
      label: 'E-Way PDF',
      icon: 'bi-truck',
      // Having a bill isn't enough here, its PDF must be there as well.
      when: row => withBill(row) && Boolean(row.eway_pdf),
      act: ewayActions.pdf,
    },
    { name: 'ewayCancel', label: 'Cancel E-Way', icon: 'bi-x-circle', look: 'danger', when: row => hasPortals && withBill(row), act: ewayActions.cancel },
    { name: 'vehicle', label: 'Vehicle Details', icon: 'bi-truck', when: withoutBill, act: ewayActions.vehicle },
    { name: 'eway', label: 'E-Way Bill', icon: 'bi-send', when: row => hasPortals && withoutBill(row), act: ewayActions.generate },
    { name: 'delete', label: 'Delete', icon: 'bi-trash', look: 'danger', act: remove },
  ],
  create: { label: 'New DC', act: () => go('billing', {}, 'challan' satisfies Made) },
})
nameForAddOns({ dcGrandTotal: '.page-head .figure' })
// The outside names for the list. An id given to printDC() opens the same actions as the buttons
// of a row, with asPdf choosing between the two.
publish({
  loadDCs: () => page.loadAnew(),
  printDC: (id: number, asPdf = false) => byAnyId(page.list, asPdf ? openPdf : print)(id),
  dcEwayAction: (action: keyof typeof ewayActions, id: number) =>
    (action === 'pdf' ? byId(page.list, ewayActions.pdf) : byAnyId(page.list, ewayActions[action]))(id),
})
await page.load()
