// The button "Add DC": makes a delivery challan of a purchase's lines, for goods that go straight on to a customer.
import { ask } from '../../toolkit/page/ask.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { addBillAction } from '../../trade/page/bill-actions.ts'
import { ofOtherKind } from '../../trade/rules/assets.ts'
import { purchaseChallan } from '../rules/purchase-record.ts'
import type { PurchaseBill } from './purchase.ts'

/** Adds the button "Add DC", which saves the purchase's lines as a delivery challan. Hidden while fixed assets are bought. */
export function offerChallan(bill: PurchaseBill) {
  async function save() {
    const at = !bill.now.party ? bill.view.party : bill.now.lines.length === 0 ? bill.view.product : undefined
    if (at) return tellFault({ title: 'Incomplete', text: 'Select a supplier and add at least one item to generate a DC.', at })
    if (bill.now.lines.some(({ block_id }) => block_id)) return ui.alert('Asset Purchase', 'Only goods can go onto a delivery challan.')
    if (ofOtherKind(bill.now).length > 0) return ui.alert('Fixed assets', 'They go on no delivery challan. Remove their lines first.')
    const answer = await ui.busy('Saving…', () => ask('add-dc', purchaseChallan(bill.side.record(bill))))
    if (answer.success) ui.toast('Done!', 'success', 'DC added succesfully', 2000)
    else await ui.alert('Failed!', html`Failed to Add Dc<br><small>${answer.message}</small>`, 'error')
  }
  const button = addBillAction({ id: 'addDcBtn', label: 'Add DC', press: once(save) })
  const offer = () => void (button.hidden = bill.now.salesType === 1) // challans hold goods, no assets
  bill.whenChanged(offer)
  offer()
}
