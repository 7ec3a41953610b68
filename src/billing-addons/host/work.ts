import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { answered } from '../../toolkit/rules/operations.ts'
import type { billingAddons } from '../operations.ts'
import { adjacent, type Kind, type Listed } from '../rules/adjacent.ts'

/** Every document of a kind, for a server that can't step through them itself. */
const lists: Record<Kind, string> = { sale: 'getInvoiceList_desk', purchase: 'getpurchaseReport_desk' }

export const billingAddonsWork = ({ cloud }: Host): WorkOf<typeof billingAddons> => ({
  async getAdjacentInvoice(step) {
    const { status, data } = await cloud.userApi('getAdjacentInvoice_desk', step)
    if (status === 200) return (data as Listed | null) ?? null
    return adjacent((answered(await cloud.userApi(lists[step.kind])).data ?? []) as Listed[], step)
  },
})
