import { offerCopies } from '../../print/page/offer-copies.ts'
import { openers } from '../../trade/page/open-saved.ts'
import { tradePage } from '../../trade/page/trade-page.ts'
import { purchaseCopy } from '../rules/purchase-copy.ts'
import { showEway } from './eway.ts'
import { purchaseOfOrder } from './order-into-purchase.ts'
import type { PurchaseBill } from './purchase.ts'

tradePage.on(opened => {
  const { bill, payment } = opened
  const copy = () => purchaseCopy({ ...bill.now, party: bill.now.party! }, bill.facts.userId, bill.totals())
  offerCopies(payment!, { share: 'saveSharePurchaseBtn', print: 'savePrintPurchaseBtn' }, copy)
  showEway(opened)
})

openers.push({ asked: address => address.get('fromPo'), previews: true, open: (bill, id) => purchaseOfOrder(bill as unknown as PurchaseBill, id) })
