// The purchase page: what suppliers have billed, typed from their paper.
import { fileBox } from '../../toolkit/page/file-box.ts'
import { html } from '../../toolkit/rules/html.ts'
import { showAssetSwitch } from '../../trade/page/asset-switch.ts'
import { openTradePage } from '../../trade/page/open-page.ts'
import { offerChallan } from './challan.ts'
import { showGroupDiscounts } from './group-discounts.ts'
import { purchase } from './purchase.ts'

await openTradePage(purchase, {
  besideParty: html`<div class="supplier-paper">${fileBox.markup}</div>`,
  start(bill) {
    fileBox.placed()
    bill.whenChanged(({ paper }, before) => paper !== before.paper && fileBox.put(paper))
    showAssetSwitch(bill as never, { goods: 'Stock', assets: 'Assets', ofGoods: 'Stock Purchase', ofAssets: 'Asset Purchase' })
    showGroupDiscounts(bill)
    offerChallan(bill)
  },
})
