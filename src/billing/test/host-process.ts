// A host process that a test can kill. It saves the bills that it is sent, and their payments.
import { openCloud } from '../../core/host/cloud.ts'
import type { Session } from '../../core/host/session.ts'
import { openUnfinished } from '../../toolkit/host/unfinished.ts'
import type { SalePayment } from '../../trade/operations.ts'
import { billingWork } from '../host/work.ts'
import type { SaleToSave } from '../operations.ts'

export interface Told {
  folder: string
  base: string
  sale: SaleToSave
  payment: Omit<SalePayment, 'invoiceId' | 'number'>
}

/** Each save has a folder of its own, as if it were another PC's. */
process.once('message', (saves: Told[]) => {
  for (const told of saves) void save(told)
})

async function save({ folder, base, sale, payment }: Told) {
  const user = { user_id: 1, user_type: 1, desk_auth_key: 'till' }
  const session = { getUserDetails: () => user, getSecureCode: () => 'NIVRA1', onChange: () => {} } as unknown as Session
  const host = { folder, session, cloud: openCloud(base, session), tell: () => {} }
  const { saveSale, saveSalePayment } = billingWork(openUnfinished(host))
  const page = { tell: () => {} }
  const made = await saveSale(sale, page)
  if (made.success) await saveSalePayment({ ...payment, invoiceId: made.invoiceId, number: made.number }, page)
}
