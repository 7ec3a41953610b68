import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { masters } from '../operations.ts'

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
  }
}
