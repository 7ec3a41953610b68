// The list box of a payment in which a bank account is chosen.
import { must } from '../../toolkit/page/ask.ts'
import { neededWhen } from '../../toolkit/page/selects.ts'
import { html } from '../../toolkit/rules/html.ts'
import { accountName } from '../rules/banks.ts'

/**
 * Fills the list box with the company's bank accounts, and chooses the active one. `byBank` must return true while a part of the amount is paid by bank. Call
 * `missing` before a payment is saved: it returns a message when an account is missing. Even cash needs an account.
 */
export function payingBank(select: HTMLSelectElement, byBank = () => true) {
  neededWhen(select, byBank)
  const read = async () => {
    const banks = await must('getOrgBanksnew').catch(() => undefined)
    select.innerHTML = html`<option value="">Select Bank</option>${banks?.map(bank => html`<option value="${bank.id}">${accountName(bank)}</option>`)}`.text
    select.value = String(banks?.findLast(({ bank_active }) => bank_active === 1)?.id ?? '')
    return { usual: select.value, isRead: banks !== undefined, isNone: banks?.length === 0 }
  }
  let accounts = read()

  return {
    /** The active account's id, or "" when none is active. */
    usual: async () => (await accounts).usual,
    /** Reads the accounts again, and chooses the active one. */
    async renew() {
      await (accounts = read())
    },
    /** Chooses the account of a saved payment; without an id the active one. An account that isn't in the list may be new, so the list is read again. */
    async choose(id: number) {
      const { usual } = await accounts
      const isListed = [...select.options].some(({ value }) => value === String(id))
      if (id && !isListed) await (accounts = read())
      select.value = id ? String(id) : usual
    },
    /**
     * Returns why a payment can't be saved yet; undefined when it can. Every payment needs an account, also in cash. Only a company that has none can take
     * cash and sell on credit without an account. `byBank`: a part of the amount is paid by bank.
     */
    async missing(byBank: boolean, says = { title: 'Bank Required', text: 'Please select a bank' }) {
      if (select.value) return
      let now = await accounts
      if (!now.isRead || (now.isNone && byBank)) now = await (accounts = read()) // the user may have added one meanwhile, and sees the choice before he saves again
      if (select.value && !byBank) return // for cash the chosen account doesn't matter
      if (!now.isRead) return { ...says, text: 'The bank accounts could not be read. Try again.' }
      if (!now.isNone) return { ...says, at: select }
      return byBank ? { ...says, at: select, text: 'There is no bank account yet. Enter it under Organisation.' } : undefined
    },
  }
}
