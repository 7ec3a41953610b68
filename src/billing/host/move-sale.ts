// Moves a saved walk-in bill, with its accounts, to a customer. The record of its save is changed too, so that a payment that is cut off can still be finished.
import { newKey, type UserCloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import { type Accepted, accepted, both, refused } from '../../toolkit/rules/operations.ts'
import { paymentText } from '../../trade/host/save-payment.ts'
import { type BillMove, billing } from '../operations.ts'
import { contentOfSaved } from './made-bill.ts'
import type { SaleKept } from './save-sale.ts'

/** Moves the saved walk-in bill `inv_id`, with its accounts, to the customer `new_cus_id`. Returns `success`, and the server's message when it refuses. */
export async function moveSale(cloud: UserCloud, record: SaveRecord<SaleKept>, { inv_id, new_cus_id }: BillMove): Promise<Accepted> {
  const read = () => cloud.must(billing.getInvoiceById, { invoiceId: inv_id })
  const [bill, old] = await Promise.all([read(), cloud.must(billing.getOldInvoiceDetails, inv_id)])
  const [was, is] = [bill, bill && { ...bill, customer_id: new_cus_id }].map(contentOfSaved)
  record.judge('bill', was!)
  if (!bill) return refused('This bill no longer exists')
  record.change({ own: { found: was, known: record.now.own.known ?? paymentText(old) } })
  if (was === is) return { success: true } // an earlier try has moved it, and got no answer

  const key = newKey(cloud.clock())
  const place = record.note({ what: "The bill's customer", mark: 'bill', was, is, key })
  await record.safe()
  const reply = await cloud.userApi('reassignWalkinInvoice_desk', { inv_id, new_cus_id }, undefined, { key })
  if (reply.status === undefined) {
    await cloud.lostAnswers([key]) // from now on it doesn't come any more
    record.judge('bill', contentOfSaved(await read()))
  } else record.ended(place, both(reply) ? 'stands' : 'refused')
  if (both(reply)) return accepted(reply)
  return record.last('bill')?.fate === 'stands' ? { success: true } : refused(reply.message ?? '')
}
