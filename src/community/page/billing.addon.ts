// Sends a partner's bill to it with each save, and its payment once that is known. The host keeps their order, and nobody waits here.
import type { SaleBill } from '../../billing/page/sale.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { tradePage } from '../../trade/page/trade-page.ts'
import { billToShare } from '../rules/bill-to-share.ts'
import { receiveBills } from './received-bills.ts'
import { communityPushEntry, communityPushPayment } from './send.ts'

receiveBills('purchase_to_sales')

tradePage.on(({ bill }) => {
  const sale = bill as unknown as SaleBill
  const isShared = () => !sale.now.estimate && !isWalkIn(sale.now.party) && !sale.now.origins.sharedBill
  const source = (source_ref: number) => ({ cus_id: sale.now.party!.id, direction: 'sales_to_purchase' as const, source_ref })

  sale.saved.first(({ invoiceId }) => {
    if (!isShared()) return
    const { payload, ...bill } = billToShare(sale.now, sale.pricing(), sale.totals())
    void communityPushEntry({ ...source(invoiceId), ...bill, ...payload })
  })
  sale.paid.first(({ invoiceId, in_cash: cash, in_bank: bank, in_credit: credit }) => {
    if (isShared()) void communityPushPayment({ ...source(invoiceId), cash, bank, credit })
  })
})
