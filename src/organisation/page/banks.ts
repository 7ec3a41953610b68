// The company's bank accounts in the selector of a payment.
import { ask } from '../../toolkit/page/ask.ts'
import { html } from '../../toolkit/rules/html.ts'

/** Fills the selector and chooses the active account; of several the last. Answers its id, or "" when none is active. */
export async function fillBanks(select: HTMLSelectElement) {
  const banks = await ask('getOrgBanksnew')
  select.innerHTML = html`<option value="">Select Bank</option>${banks.map(
    ({ id, org_bank_name, org_acc_no }) => html`<option value="${id}">${org_bank_name} - ${org_acc_no}</option>`,
  )}`.text
  select.value = String(banks.findLast(({ bank_active }) => Number(bank_active) === 1)?.id ?? '')
  return select.value
}
