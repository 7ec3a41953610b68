import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import type { ReturnToSave, returns } from '../operations.ts'
import { returnSaver } from './save-return.ts'

/** Returns the operations that save the lines of a return, and its refund. */
export const returnsWork = (unfinished: Unfinished): WorkOf<typeof returns> => {
  const open = (name: ReturnToSave['kind']) => {
    const { completion, save, refund } = returnSaver(name)
    return { keep: unfinished.saverOf(name, completion), save, refund }
  }
  const kinds = { salesReturn: open('salesReturn'), purchaseReturn: open('purchaseReturn'), warrantyReturn: open('warrantyReturn') }
  return {
    saveReturn: ({ kind, draft, ...sent }, from) =>
      kinds[kind].keep({ id: sent.asked.edit_id ?? null, draft, asked: sent.asked }, from, (cloud, record) => kinds[kind].save(cloud, record, sent)),
    refundReturn: ({ kind, refund }, from) =>
      kinds[kind].keep({ id: refund.sales_rt_id, draft: '' }, from, (cloud, record) => kinds[kind].refund(cloud, record, refund)),
  }
}
