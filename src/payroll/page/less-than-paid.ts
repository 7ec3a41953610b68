// Asks before wages are corrected to less than was already paid: the employee has the rest, and no list would ask for it back.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, roundMoney } from '../../toolkit/rules/inr.ts'
import type { DayOfWages } from '../operations.ts'
import { fromStored, overpaid } from '../rules/wages.ts'

/**
 * Saves the wages of a day. Returns whether that worked, and the `message` for the user if it didn't. With `checksPaid`, asks the user first when an employee
 * was already paid more than the new wages. Returns undefined when the user says no, or the payments can't be read: nothing is saved then.
 */
export async function saveWagesOfDay(wages: DayOfWages, checksPaid = true) {
  if (checksPaid && !(await isMeant(wages))) return
  const { success, message = '' } = await ui.busy('Saving…', () => ask('savePayrollDay', wages))
  return { success, message: `Payroll save failed.\n${message}`.trim() }
}

async function isMeant({ date, rows }: DayOfWages) {
  try {
    const [stored, due] = await ui.busy('Saving…', () => Promise.all([must('getPayrollByDate', date), must('getPayrollPaymentList', { date })]))
    const beyond = overpaid(rows, stored.map(fromStored), due)
    if (beyond.length === 0) return true
    const text = html`${beyond.map(({ row, owed, paid }) => html`<b>${row.emp_name}</b> has got ₹ ${money(paid)}, and is to get ₹ ${money(owed)}: ₹ ${money(roundMoney(paid - owed))} too much.<br>`)}`
    return await ui.ask({ title: 'Less than was paid', text, yes: 'Save all the same', no: 'Change', icon: 'warning', loses: true, startsOnNo: true })
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    await ui.alert('Error', error.message || 'Something went wrong.', 'error')
    return false
  }
}
