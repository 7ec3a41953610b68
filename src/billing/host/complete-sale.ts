// Completing a sales bill whose save was cut off: the same save again, from its record, unless another PC has changed the bill meanwhile.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import type { Completed } from '../../toolkit/operations.ts'
import { moneyOf } from '../../trade/host/save-payment.ts'
import { billing, type SavedInvoice } from '../operations.ts'
import { takenOf } from '../rules/stock-plan.ts'
import { contentOfSaved, findMade, tellBill } from './made-bill.ts'
import { finish, paySale, type SaleKept, saveSale } from './save-sale.ts'
import { returnStock } from './sold-stock.ts'

export async function completeSale(cloud: UserCloud, record: SaveRecord<SaleKept>, elsewhere?: boolean): Promise<Completed> {
  const invoiceId = await findMade(cloud, record)
  if (!invoiceId) {
    await returnStock(cloud, record)
    record.end()
    return { success: true, message: 'This bill was never made. What it had taken from the stock is back.' }
  }
  const [saved, old] = await Promise.all([cloud.must(billing.getInvoiceById, { invoiceId }), cloud.must(billing.getOldInvoiceDetails, invoiceId)])
  const isChanged = record.now.own.sale !== undefined && (await isOthers(record, saved))
  if (isChanged) await returnStock(cloud, record)
  else if (record.now.own.sale && record.last('bill')?.fate !== 'stands') {
    const answer = await saveSale(cloud, record, record.now.own.sale)
    if (!answer.success) return answer
  }

  const { payment, known, isPaid } = record.now.own
  if (payment && !isPaid) {
    const answer = await paySale(cloud, record, { ...payment, elsewhere }, isChanged)
    if (answer.success) return { success: true }
    return answer.isOver ? { success: true, message: answer.message } : answer
  }
  if (!isPaid && !isChanged && moneyOf(old) === known) return { success: true, opens: { edit: invoiceId, pay: 1 } }
  await finish(cloud, record)
  if (isPaid) return { success: true }
  return {
    success: true,
    message: saved ? 'This bill was changed or paid on another PC meanwhile. It stays as it is there.' : 'This bill was deleted meanwhile.',
  }
}

/** Whether the bill is neither as this save found it nor as it wrote it. What is still to be written with its id then follows its lines of now. */
async function isOthers(record: SaveRecord<SaleKept>, saved: SavedInvoice | null) {
  const now = contentOfSaved(saved)
  await tellBill(record, now)
  const { own } = record.now
  const sent = record.last('bill')
  if (now === (sent?.fate === 'stands' ? sent.is : own.found)) return false
  const moves = saved ? (own.after?.moves ?? []).map(move => ({ ...move, lines: takenOf(saved.items, move.prod_id) })) : []
  if (own.after) record.change({ own: { ...own, after: { ...own.after, moves, leaves: false, left: false } } })
  return true
}
