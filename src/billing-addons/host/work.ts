import { billing } from '../../billing/operations.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { answered } from '../../toolkit/rules/operations.ts'
import type { billingAddons, WalkinContact } from '../operations.ts'
import { adjacent, type Kind, type Listed } from '../rules/adjacent.ts'

/** Every document of a kind, for a server that can't step through them itself. */
const lists: Record<Kind, string> = { sale: 'getInvoiceList_desk', purchase: 'getpurchaseReport_desk', fee: 'getInvoiceReportedu_desk' }

export const billingAddonsWork = ({ cloud, session }: Host): WorkOf<typeof billingAddons> => {
  /** From the bills themselves, for a server that keeps no contacts: all of them, so once for each login. */
  let fromBills: Promise<WalkinContact[]> | undefined
  session.onChange(() => void (fromBills = undefined))

  async function contactsOfBills() {
    const bills = await cloud.must(billing.getInvoiceReport, { estStat: 'all' })
    return bills
      .toSorted((a, b) => b.id - a.id)
      .map(({ walkin_phone, walkin_name, walkin_addr }) => ({ phone: walkin_phone, name: walkin_name, addr: walkin_addr }))
      .filter(({ phone, name }) => phone || name)
  }

  return {
    async getAdjacentInvoice(step) {
      const { status, data } = await cloud.userApi('getAdjacentInvoice_desk', step)
      if (status === 200) return (data as Listed | null) ?? null
      return adjacent((answered(await cloud.userApi(lists[step.kind])).data ?? []) as Listed[], step)
    },
    async getWalkinContacts() {
      const { status, data } = await cloud.userApi('getWalkinContacts_desk')
      if (status === 200 && (data as WalkinContact[] | undefined)?.length) return data as WalkinContact[]
      const found = (fromBills ??= contactsOfBills())
      return found.catch(error => {
        if (fromBills === found) fromBills = undefined
        throw error
      })
    },
  }
}
