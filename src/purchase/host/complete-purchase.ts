// Completing a purchase whose save was cut off: the same save again, from its record, unless another PC has changed the purchase meanwhile.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import type { Completed } from '../../toolkit/operations.ts'
import { moneyOf } from '../../trade/host/save-payment.ts'
import { purchase } from '../operations.ts'
import { contentOfSaved, findMade } from './made-purchase.ts'
import { finish, type PurchaseKept, payPurchase, savePurchase } from './save-purchase.ts'

export async function completePurchase(cloud: UserCloud, record: SaveRecord<PurchaseKept>, elsewhere?: boolean): Promise<Completed> {
  const invoiceId = await findMade(cloud, record)
  if (!invoiceId) {
    record.end()
    return { success: true, message: 'This purchase was never saved.' }
  }
  const [saved, old] = await Promise.all([
    cloud.must(purchase.getpurchaseInvoiceById, { invoiceId }),
    cloud.must(purchase.getOldpurchaseInvoiceDetails, invoiceId),
  ])
  const now = contentOfSaved(saved)
  record.told('bill', now)
  const { own } = record.now
  const sent = record.last('bill')
  const isChanged = own.purchase !== undefined && now !== (sent?.fate === 'stands' ? sent.is : own.found)
  if (isChanged)
    record.change({ own: { ...own, lacksStock: false } }) // the other PC has seen to it
  else if (own.purchase && sent?.fate !== 'stands') {
    const answer = await savePurchase(cloud, record, own.purchase)
    if (!answer.success) return answer
  }

  const { payment, known, isPaid } = record.now.own
  if (payment && !isPaid) {
    const answer = await payPurchase(cloud, record, { ...payment, elsewhere }, isChanged)
    if (answer.success) return { success: true }
    return answer.isOver ? { success: true, message: answer.message } : answer
  }
  if (!isPaid && !isChanged && moneyOf(old) === known) return { success: true, opens: { edit: invoiceId, pay: 1 } }
  await finish(cloud, record)
  if (isPaid) return { success: true }
  return {
    success: true,
    message: saved ? 'This purchase was changed or paid on another PC meanwhile. It stays as it is there.' : 'This purchase was deleted meanwhile.',
  }
}
