// The page on which a school bills its students: one at a time, and paid at once.
import { showPartSale } from '../../billing/page/part-sale.ts'
import { StudentBatch } from '../../masters/page/student-batch.ts'
import { the } from '../../toolkit/page/dom.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { html } from '../../toolkit/rules/html.ts'
import { showAssetSwitch } from '../../trade/page/asset-switch.ts'
import { openTradePage } from '../../trade/page/open-page.ts'
import { publishState } from '../../trade/page/published.ts'
import { offerEDocuments } from './e-documents.ts'
import { feeBill } from './fee-bill.ts'

publish({ StudentBatch }) // add-ons find it before the pop-up for a new student is opened
await openTradePage(feeBill, {
  actions: html`<button type="button" class="btn btn-quiet" id="printInvoiceBtn" disabled>Print</button>`,
  start(bill) {
    the('#invoiceNo').tabIndex = 0 // Shift+Tab leads to it from the date
    // Tab leads from the date past the student, with whom the cursor began.
    const newStudent = the('#addQuickCustomerBtn')
    newStudent.addEventListener('focus', ({ relatedTarget }) => {
      if (newStudent.matches(':focus-visible') && relatedTarget === the('#invoiceDate')) the('#productSearch').focus()
    })
    showAssetSwitch(bill as never, { goods: 'Revenue', assets: 'Capital', ofGoods: 'Revenue Sale', ofAssets: 'Capital Sale' })
    showPartSale(bill)
    offerEDocuments(bill)
    publishState(bill, {
      salesType: 'salesType',
      existingDCId: 'challanId',
      existingPerformaId: 'proformaId',
      vehicleData: 'transport',
      einvoiceMeta: 'registered',
    })
  },
})
