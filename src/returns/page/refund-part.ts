// What returns with a refund have on their page: the pop-up that asks how the money goes back, and the printed copy.
import { isWalkIn } from '../../masters/rules/party.ts'
import { the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { refundIn, returnCopy } from '../rules/return-copy.ts'
import { refundRecord, returnTotals } from '../rules/return-lines.ts'
import { printCopy } from './print-copy.ts'
import type { RefundedProfile, ReturnPart } from './profile.ts'
import { refundPopup } from './refund-popup.ts'
import { refundedColumns } from './return-columns.ts'

/** Returns what a return with a refund adds to the page: the pop-up that asks how the money goes back, and the button for a printed copy. */
export function refundPart({ kind, refund: pay, print }: RefundedProfile): ReturnPart {
  let popup: ReturnType<typeof refundPopup>
  return {
    take: { id: 'takeReturnBtn', says: 'Take Return' },
    tool: html`<button type="button" class="btn btn-quiet" id="downloadReturnPdfBtn" data-own-file>Download Return Copy</button>`,
    columns: refundedColumns,
    fixed: ['returnDate'],
    idIn: 'editReturn',
    unsaved: message => (kind === 'purchaseReturn' && message) || html`Failed to save return${message && html`<br><small>${message}</small>`}`,
    placed(onPage, linesRead) {
      const hasAccount = () => !isWalkIn(onPage().customer)
      popup = refundPopup(() => ({ total: returnTotals(onPage().lines).rounded, hasAccount: hasAccount() }))
      async function copy() {
        await linesRead()
        if (onPage().lines.length === 0)
          return ui.alert('No Return Items', 'Please enter a return quantity for at least one product before downloading the copy.')
        await printCopy({ print }, async () => returnCopy({ ...onPage(), refund: popup.typed() }))
      }
      const copyOnce = once(copy)
      for (const button of ['#downloadReturnPdfBtn', '#refundCopyBtn']) the(button).addEventListener('click', copyOnce)
      if (kind === 'salesReturn')
        publish({
          loadReturnBankDropdown: popup.readBanks,
          isWalkInCustomerSelected: () => !hasAccount(),
          updateReturnCreditVisibility: popup.followParty,
          adjustCredit: popup.fillCredit,
          downloadSalesReturnPDF: copyOnce,
        })
    },
    show({ saved }) {
      popup.fill(saved ? { ...refundIn(saved), bank_ref_no: saved.acc?.bank_ref_no ?? '' } : { in_cash: 0, in_bank: 0, in_credit: 0 })
    },
    async booked(open, saved, day) {
      const { customer, number } = open
      await popup.open({
        name: customer!.cus_name,
        number,
        save: refund => pay(refundRecord(open.chosen(), { saved, day, tax_type: customer!.tax_type }, refund)),
      })
      // The page then opens the corrected return by its address. A header that is named there may be gone, with the last goods of its bill.
      if (location.search) history.replaceState(null, '', `?editReturn=${open.id}`)
    },
  }
}
