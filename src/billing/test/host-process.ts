// A host of its own, to be ended: it saves the bill that it is sent, and its payment.
import { openCloud } from '../../core/host/cloud.ts'
import type { Host } from '../../core/host/host.ts'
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

process.once('message', async ({ folder, base, sale, payment }: Told) => {
  const user = { user_id: 1, user_type: 1, desk_auth_key: 'till' }
  const session = { getUserDetails: () => user, getSecureCode: () => 'NIVRA1', onChange: () => {} } as unknown as Session
  const cloud = openCloud(base, session)
  const { saveSale, saveSalePayment } = billingWork(
    openUnfinished({ folder, session, cloud, tell: () => {} } as Pick<Host, 'folder' | 'cloud' | 'session' | 'tell'>),
  )
  const page = { tell: () => {} }
  const made = await saveSale(sale, page)
  if (made.success) await saveSalePayment({ ...payment, invoiceId: made.invoiceId, number: made.number }, page)
  process.send!('saved')
})
