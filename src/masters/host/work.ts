import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { writeSteps } from '../../toolkit/host/write-steps.ts'
import { masters } from '../operations.ts'
import { asSent, batchIn } from '../rules/product.ts'

/** A save that ended halfway is entered again; nobody completes it later. */
const unkept = { note: () => 0, safe: async () => {}, ended: () => {} }

export const mastersWork = ({ cloud }: Host): WorkOf<typeof masters> => {
  /** The server's words about the latest refused party, for the screens that show them. */
  let lastCustomerSaveMessage = ''
  const saveParty = async (endpoint: string, customer: object) => {
    const { status, message } = await cloud.userApi(endpoint, { customer })
    lastCustomerSaveMessage = status === 200 ? '' : (message ?? '')
    return status === 200
  }

  return {
    addCustomer: party => saveParty('addCustomer_desk', party),
    updateCustomer: party => saveParty('updateCustomer_desk', party),
    getLastCustomerSaveMessage: () => lastCustomerSaveMessage,
    updateProductAndBatch: ({ product, before }) =>
      writeSteps(cloud.asNow(), unkept, async write => {
        const batch = { prod_id: before.id, batch_id: before.batch_id! }
        await write('The product', masters.updateProduct, product, { undo: asSent(before) })
        await write('Its batch', masters.updateProductBatch, { ...batchIn(product), ...batch })
        return { success: true }
      }),
  }
}
