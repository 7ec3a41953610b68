// Asks whether the wages of several employees are paid in cash or by bank, and from which account.
import { accountName } from '../../organisation/rules/banks.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { slashedDay } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'

export interface HowPaid {
  byBank: boolean
  /** The id of the bank account; 0 when there is none. */
  account: number
}

/**
 * Asks whether the wages of several employees are paid in cash or by bank, and from which account. Returns undefined when the user cancels. `amount`: the sum
 * of the wages. `employees`: the number of employees.
 */
export async function askHowPaid({ amount, employees, day }: { amount: number; employees: number; day: string }): Promise<HowPaid | undefined> {
  const read = await must('getOrgBanksnew').catch(() => undefined)
  const banks = read ?? []
  const isCashOnly = read?.length === 0
  const isActive = ({ bank_active }: (typeof banks)[number]) => bank_active === 1
  const usual = banks.find(isActive) ?? banks[0]
  const hasList = banks.length > 1
  let account = usual?.id
  const list = () => document.querySelector<HTMLSelectElement>('#bulkBank')
  const inList = () => document.activeElement === list() && list() !== null
  const keep = ({ target }: Event) => {
    if (target === list()) account = Number(list()!.value)
  }
  const press = (button: string) => () => document.querySelector<HTMLElement>(`.swal2-${button}`)!.click()
  const isAsked = () => document.querySelector('#bulkPaid') !== null
  const letters = () => isAsked() && !inList()
  const text = html`<div id="bulkPaid">Pay <b>₹ ${money(amount)}</b> in full to <b>${employees}</b> employee${employees > 1 && 's'}<br>
    <small>Payroll date ${slashedDay(day)} · choose how it is paid</small>
    ${
      hasList
        ? html`<label class="how-paid">Bank account (for Full by Bank)<select class="form-select" id="bulkBank" data-no-search="true">${banks.map(
            bank => html`<option value="${bank.id}"${bank === usual && html` selected`}>${accountName(bank)}${isActive(bank) && ' (active)'}</option>`,
          )}</select></label>`
        : html`<br>`
    }
    <small>${isCashOnly ? html`<b>Enter / C</b>` : html`<b>Enter / B</b> = Full by Bank${hasList ? ' (selected account)' : ' (active bank account)'} · <b>C</b>`} = Full by Cash · <b>Esc</b> = Cancel</small></div>`
  document.addEventListener('change', keep)
  const free = addKeys([
    { key: 'B', layer: 'popup', when: () => letters() && !isCashOnly, act: press('confirm') },
    { key: 'C', layer: 'popup', when: letters, act: press(isCashOnly ? 'confirm' : 'deny') },
    { key: 'Enter', layer: 'popup', when: () => isAsked() && inList(), act: press('confirm') },
  ])
  const buttons = isCashOnly ? { yes: 'Full by Cash' } : { yes: 'Full by Bank', other: 'Full by Cash' }
  const way = await ui.choose({ title: 'Pay selected salaries?', text, ...buttons, no: 'Cancel' })
  free()
  document.removeEventListener('change', keep)
  if (!way) return
  const byBank = way === 'yes' && !isCashOnly
  const chosen = byBank && hasList ? account : await keysWaitFor(ask('getActiveBank'))
  return { byBank, account: chosen || (byBank && account) || 0 }
}
