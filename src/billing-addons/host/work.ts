import { billing } from '../../billing/operations.ts'
import type { Host } from '../../core/host/host.ts'
import { type ArgsOf, answerOf, replyOrThrow } from '../../toolkit/rules/operations.ts'
import { billingAddons as row, type WalkinContact } from '../operations.ts'
import { adjacent, type Kind, type Listed } from '../rules/adjacent.ts'

/** The endpoints that list all documents of a kind. They serve where the server doesn't name the next document itself. */
const lists: Record<Kind, string> = { sale: 'getInvoiceList_desk', purchase: 'getpurchaseReport_desk', fee: 'getInvoiceReportedu_desk' }

/**
 * Returns two operations. `getAdjacentInvoice` finds the saved document before or after another. `getWalkinContacts` reads the contacts of earlier walk-in
 * bills.
 */
export const billingAddonsWork = ({ cloud, session }: Host) => {
  /** Contacts taken from all bills, for a server that keeps no contacts. There can be many bills, so they are read every ten minutes at most. */
  let fromBills: Promise<WalkinContact[]> | undefined
  const forget = () => void (fromBills = undefined)
  session.onChange(forget)

  async function contactsOfBills() {
    setTimeout(forget, 600_000).unref()
    const bills = await cloud.must(billing.getInvoiceReport, { estStat: 'all' })
    return bills
      .toSorted((a, b) => b.id - a.id)
      .map(({ walkin_phone, walkin_name, walkin_addr }) => ({ phone: walkin_phone, name: walkin_name, addr: walkin_addr }))
      .filter(({ phone, name }) => phone || name)
  }

  return {
    async getAdjacentInvoice(step: ArgsOf<typeof row.getAdjacentInvoice>) {
      const reply = await cloud.send(row.getAdjacentInvoice, step)
      if (row.getAdjacentInvoice.done(reply)) return row.getAdjacentInvoice.answer(reply)
      return adjacent((replyOrThrow(await cloud.userApi(lists[step.kind])).data ?? []) as Listed[], step)
    },
    async getWalkinContacts(asked: ArgsOf<typeof row.getWalkinContacts>) {
      if (asked?.refresh) forget()
      const kept = answerOf(row.getWalkinContacts, await cloud.send(row.getWalkinContacts, undefined), [])
      if (kept.length > 0) return kept
      const found = (fromBills ??= contactsOfBills())
      return found.catch(error => {
        if (fromBills === found) fromBills = undefined
        throw error
      })
    },
  }
}
