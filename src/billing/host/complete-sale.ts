// Completing a sales bill whose save was cut off: the same save again, from its record, unless another PC has changed the bill meanwhile.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import type { Completed } from '../../toolkit/operations.ts'
import { moneyOf, savePayment } from '../../trade/host/save-payment.ts'
import { billing } from '../operations.ts'
import { saleMoney } from '../rules/sale-money.ts'
import { contentOfSaved, findMade } from './made-bill.ts'
import { follow, returnStock, type SaleKept, saveSale, tellBill } from './save-sale.ts'

export async function completeSale(cloud: UserCloud, record: SaveRecord<SaleKept>, elsewhere?: boolean): Promise<Completed> {
  const invoiceId = await findMade(cloud, record)
  if (!invoiceId) {
    await returnStock(cloud, record)
    record.end()
    return { success: true, message: 'This bill was never made. What it had taken from the stock is back.' }
  }
  const [saved, old] = await Promise.all([cloud.must(billing.getInvoiceById, { invoiceId }), cloud.must(billing.getOldInvoiceDetails, invoiceId)])
  const { sale, found } = record.now.own
  let isChanged = false
  if (sale) {
    const now = contentOfSaved(saved)
    await tellBill(record, now)
    const sent = record.last('bill')
    const isWritten = sent?.fate === 'stands'
    isChanged = now !== (isWritten ? sent.is : found)
    if (isChanged) await returnStock(cloud, record)
    else if (isWritten) {
      const left = await follow(cloud, record)
      if (left.length > 0) return { success: false, message: `The server did not take ${left.join(', ')}.` }
    } else {
      const answer = await saveSale(cloud, record, sale)
      if (!answer.success) return answer
    }
  }

  const { payment, known } = record.now.own
  if (payment) {
    const answer = await savePayment(cloud, record, { ...payment, ...saleMoney, elsewhere }, isChanged)
    if (answer.success) return { success: true }
    return answer.isOver ? { success: true, message: answer.message } : answer
  }
  if (!isChanged && moneyOf(old) === known) return { success: true, opens: `billing?edit=${invoiceId}&pay=1` }
  record.end()
  return {
    success: true,
    message: saved ? 'This bill was changed or paid on another PC meanwhile. It stays as it is there.' : 'This bill was deleted meanwhile.',
  }
}
