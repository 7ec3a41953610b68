import { offerCopies } from '../../print/page/offer-copies.ts'
import { tradePage } from '../../trade/page/trade-page.ts'
import { purchaseCopy } from '../rules/purchase-copy.ts'

tradePage.on(({ bill, payment }) => {
  const copy = () => purchaseCopy({ ...bill.now, party: bill.now.party! }, bill.facts.userId, bill.totals())
  offerCopies(payment!, { share: 'saveSharePurchaseBtn', print: 'savePrintPurchaseBtn' }, copy)
})
