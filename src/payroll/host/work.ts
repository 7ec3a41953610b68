import type { UserCloud } from '../../core/host/cloud.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { Documents } from '../../print/host/documents.ts'
import { unopened } from '../../shell/desktop/desktop.ts'
import type { Page } from '../../shell/windows.ts'
import { savedOnce } from '../../toolkit/host/saved-once.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { writeTemplate } from '../../toolkit/host/workbooks.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { compareMoney, roundMoney } from '../../toolkit/rules/inr.ts'
import { type ApiReply, isUnknown, Refusal, trueWhenDone } from '../../toolkit/rules/operations.ts'
import { templateOf } from '../../toolkit/rules/sheet-import.ts'
import { type Filled, payroll, type WagesPayment } from '../operations.ts'
import { payrollSheet } from '../rules/payroll-sheet.ts'
import { wagesOfDay } from './save-wages.ts'
import { copyFromStaffApp } from './staff-app.ts'

/** How long Nivra doesn't ask the server again to fill in wages, unless a user wants it. */
const QUIET_MS = 20 * 60_000

/** Two payments with the same day and amounts have the same text. */
const content = (day: Day, cash: number, bank: number) => JSON.stringify([day.slice(0, 10), roundMoney(cash), roundMoney(bank)])

/**
 * Returns the function that saves a payment of wages. After a lost answer it looks for the payment: half a salary paid twice would still fit into what is
 * pending.
 */
function payment(unfinished: Unfinished) {
  /** False when the server doesn't list payments. Then the sum paid for the day shows whether the payment has arrived. */
  let isListed = true
  async function listed(cloud: UserCloud, { emp_id, payroll_date }: WagesPayment) {
    const paid = await cloud.must(payroll.getPayrollPayments, { emp_id, payroll_date }).catch(error => {
      if (!(error instanceof Refusal && error.reply && isUnknown(error.reply))) throw error // refused isn't "none": it would be paid twice
    })
    isListed = paid !== undefined
    return paid
  }
  const paidOn = async (cloud: UserCloud, { emp_id, payroll_date }: WagesPayment) =>
    (await cloud.must(payroll.getPayrollPaymentList, { date: payroll_date })).find(row => row.emp_id === emp_id)?.paid ?? 0
  const contentOf = ({ entry_date, in_cash, in_bank }: WagesPayment) => content(entry_date, in_cash, in_bank)
  const save = savedOnce(
    unfinished,
    'payrollPayment',
    {
      word: 'salary payment',
      screen: 'payroll',
      form: ({ emp_id, payroll_date }: WagesPayment) => `${emp_id} ${payroll_date}`,
      party: ({ party_name = '' }) => party_name,
      amount: ({ in_cash, in_bank }) => roundMoney(in_cash + in_bank),
      contentOf,
      before: async (cloud, asked) => (isListed ? undefined : paidOn(cloud, asked)),
      async like(cloud, asked, sent) {
        const paid = await listed(cloud, asked)
        if (paid) return paid.map(({ id, payment_date, in_cash, in_bank }) => ({ id, holds: content(payment_date, in_cash, in_bank) }))
        const more = sent ? roundMoney((await paidOn(cloud, asked)) - Number(sent.found)) : 0
        if (more === 0) return []
        const isIt = compareMoney(more, asked.in_cash + asked.in_bank) === 0
        return [{ id: 0, holds: contentOf(asked), ...(!isIt && { unsure: 'Others have changed since what is paid of that day.' }) }]
      },
    },
    payroll.savePayrollPayment,
    {
      row: { ...payroll.updatePayrollPayment, ...trueWhenDone },
      with: ({ entry_date: payment_date, in_cash, in_bank, org_bank_id, bank_ref_no = '' }, id) => ({
        id,
        payment_date,
        in_cash,
        in_bank,
        org_bank_id,
        bank_ref_no,
      }),
    },
  )
  // Add-ons may name only the way in which they pay.
  return ({ in_cash, in_bank, org_bank_id, ...asked }: WagesPayment, from: Page) =>
    save({ ...asked, in_cash: in_cash || 0, in_bank: in_bank || 0, org_bank_id: org_bank_id || 0 }, from)
}

/** Returns the functions that answer payroll's operations on this PC, such as saving a day's wages or copying employees from the staff app. */
export function payrollWork(
  { cloud, session }: Host,
  documents: Documents,
  unfinished: Unfinished,
): WorkOf<typeof payroll> & Record<'savePayrollPayment', ReturnType<typeof payment>> {
  /** When each company's wages were last filled in, by its secure code. */
  const runs = new Map<string, number>()
  async function run(force: boolean, day: Day): Promise<Filled> {
    const company = session.getSecureCode() ?? ''
    if (!force && Date.now() - (runs.get(company) ?? 0) < QUIET_MS) return { enabled: null, created: [], throttled: true }
    runs.set(company, Date.now())
    const row = payroll.runPayrollAutoFill
    const reply = await cloud.send(row, { today: day }).catch((): ApiReply => ({ message: 'Network error' })) // nobody is logged in
    if (row.done(reply)) return row.answer(reply as never) ?? { created: [] } // some servers send no list when nothing was filled
    runs.delete(company)
    return { created: [], error: reply.message || 'Server not reachable' }
  }
  return {
    savePayrollDay: wagesOfDay(unfinished),
    savePayrollPayment: payment(unfinished),
    payrollAutoRun: ({ force = false, today: day }) => run(force, day),
    async downloadPayTemplate() {
      const proposal = { name: 'Payroll_template.xlsx', kind: 'Excel Files', replaces: true } as const
      const saved = await documents.save(proposal, file => writeTemplate(file, templateOf(payrollSheet, [])), unopened)
      return saved ? { success: true } : { success: false, canceled: true }
    },
    importEmployeesFromFirebase: () => copyFromStaffApp(cloud.asNow(), 'employees', 'importEmployeesFromFirebase_desk'),
    importAttendanceFromFirebase: () =>
      copyFromStaffApp(cloud.asNow(), 'attendance', 'importAttendanceFromFirebase_desk', cloud.isThere && 'Error importing attendance'),
  }
}
