// Bills that this PC keeps while the company's Shop Server is away.
import { local } from '../toolkit/rules/operations.ts'
import type { ShopServer } from '../toolkit/rules/told.ts'
import type { KeptBill, OfflineOrder } from './rules/offline-order.ts'

type Done = { success: true; data: OfflineOrder } | { success: false; message: string }
const failed = (message: string) => ({ success: false as const, message })

export type ListedOrder = OfflineOrder & {
  /** The save of its invoice is under way or got no answer: its completion closes the order. */
  isBegun?: true
}
export interface OrderList {
  success: boolean
  data: ListedOrder[]
  message?: string
}

export const shopNetwork = {
  /** Asks the cloud at once. Pages are told of each change without asking. */
  remoteState: local<ShopServer | null>('read', null),

  getOfflineSoList: local<OrderList>('read', message => ({ success: false, data: [], message })),
  /** Something of this bill has been sent, and may stand. `draft`: the page's name for it. */
  isBillBegun: local<boolean, string>('read', true),
  saveOfflineSo: local<Done, { order: KeptBill; draft: string }>('write', failed),
  updateOfflineSo: local<Done, { uuid: string; patch: { status: 'cancelled' } | { status: 'converted'; invoice_id?: number; invoice_no?: string } }>(
    'aside',
    failed,
  ),
}
