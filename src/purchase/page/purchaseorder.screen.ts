// The Purchase page, where the bills of suppliers are entered.
import { publishOldBlocks } from '../../billing/page/old-blocks.ts'
import { the } from '../../toolkit/page/dom.ts'
import { fileBox, type PaperKinds } from '../../toolkit/page/file-box.ts'
import { publish, publishLive } from '../../toolkit/page/publish.ts'
import { html } from '../../toolkit/rules/html.ts'
import { showAssetSwitch } from '../../trade/page/asset-switch.ts'
import { guardPartyName } from '../../trade/page/guard-party-name.ts'
import { openTradePage } from '../../trade/page/open-page.ts'
import { publishState } from '../../trade/page/published.ts'
import { isComplete } from '../../trade/rules/bill-state.ts'
import { offerChallan } from './challan.ts'
import { focusBox, showGroupDiscounts } from './group-discounts.ts'
import { bookStock, purchase, withBookedCost } from './purchase.ts'

const jpgOrPdf: PaperKinds = {
  accept: '.jpg,.jpeg,.pdf,image/jpeg,application/pdf',
  typeOf({ name, type }) {
    if (type === 'image/jpeg' || /\.jpe?g$/i.test(name)) return 'image/jpeg'
    return type === 'application/pdf' || /\.pdf$/i.test(name) ? 'application/pdf' : undefined
  },
  otherwise: { title: 'JPG or PDF only', text: 'Please upload the invoice copy as a JPG image or a PDF.' },
}

/** Puts the cursor into a box of the lines for add-ons. Two flags tell them meanwhile that no user has moved it. */
function focusWithAccordion(box: HTMLElement | null) {
  if (!box) return
  const flag = (isMoving: boolean) => publish({ isTableNavigating: isMoving, suppressDropdownOpen: isMoving })
  flag(true)
  focusBox(box)
  setTimeout(() => flag(false), 150)
}

await openTradePage(purchase, {
  besideParty: html`<div class="supplier-paper">${fileBox.markup}</div>`,
  start(bill) {
    /** The invoice that is kept with the purchase; empty for a new one. */
    let kept = ''
    function show(paper: string) {
      kept = paper
      fileBox.put(paper, paper ? undefined : 'No file chosen')
    }
    fileBox.placed(jpgOrPdf)
    show(bill.now.paper)
    fileBox.whenChanged(() => bill.change({ paper: fileBox.value() })) // there the file outlasts a change of the company's settings, which draws the page anew
    the<HTMLInputElement>('#invoiceUpload').addEventListener('change', ({ target }) => {
      if ((target as HTMLInputElement).files!.length > 0) return
      show(kept) // Cancel in the browser's file dialog takes back the file that was chosen before
      bill.change({ paper: kept })
    })
    bill.whenChanged(({ paper }, before) => paper !== before.paper && paper !== fileBox.value() && show(paper))
    const permitPayment = () => void (the<HTMLButtonElement>('#printInvoiceBtn').disabled = !isComplete(bill.now)) // add-ons press it, too
    bill.whenChanged(permitPayment)
    permitPayment()
    showAssetSwitch(bill as never, { goods: 'Stock', assets: 'Assets', ofGoods: 'Stock Purchase', ofAssets: 'Asset Purchase' })
    showGroupDiscounts(bill)
    offerChallan(bill)
    guardPartyName(bill)
    bill.beforeSave.on(record => withBookedCost(bill, record))
    publishState(bill, { purchaseType: 'salesType', lastGeneratedInvoiceId: 'savedId' })
    publishOldBlocks(bill, 'getOldBlockAmountsForAccounting')
    publish({
      suppressDropdownOpen: false, // no list opens only because the cursor comes, whatever add-ons set here
      isTableNavigating: false,
      forceAssetPurchaseIfOrgType5: async () => void (bill.facts.education && bill.change({ salesType: 1 })),
      applyManufacturePurchaseUi: () => {}, // a manufacturer's pop-ups are so from the start
      focusWithAccordion,
      stock_purchase_entry: (old?: Parameters<typeof bookStock>[1]) => bookStock(bill, old).catch(error => console.error('Stock saving error:', error)),
    })
    publishLive({ customerHasGST: () => bill.now.party !== null && !bill.pricing().untaxed })
  },
})
