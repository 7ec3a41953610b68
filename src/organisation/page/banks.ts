// The company's bank accounts in the selector of a payment.
import { must } from '../../toolkit/page/ask.ts'
import { neededWhen } from '../../toolkit/page/selects.ts'
import { html } from '../../toolkit/rules/html.ts'
import { accountName } from '../rules/banks.ts'

/** Fills the selector and chooses the active account; of several the last. `byBank`: some of the amount goes there now. */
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
    /**
     * Why a payment can't be saved yet. Every one names an account, also in cash; but a company that has none at all is paid in cash and on
     * credit without. `byBank`: some of the amount goes there.
     */
    async missing(byBank: boolean, says = { title: 'Bank Required', text: 'Please select a bank' }) {
      if (select.value) return
      let now = await accounts
      if (!now.isRead || (now.isNone && byBank)) now = await (accounts = read()) // they may be there by now, to be looked at before the next press
      if (select.value && !byBank) return // in cash there is nothing to look at
      if (!now.isRead) return { ...says, text: 'The bank accounts could not be read. Try again.' }
      if (!now.isNone) return says
      return byBank ? { ...says, text: 'There is no bank account yet. Enter it under Organisation.' } : undefined
    },
  }
}
