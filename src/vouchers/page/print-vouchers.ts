// Prints vouchers as they were saved.
import { printPage } from '../../print/page/print-page.ts'
import type { Hint } from '../../print/rules/stamp.ts'
import { journalPaper, namesBank, type PaymentItem, paymentRows, voucherPaper } from '../../print/rules/vouchers.ts'
import { ask, must, unlessRefused } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { IncomeType } from '../operations.ts'
import { expenseTotal } from '../rules/expense.ts'
import { referenceText } from '../rules/journal.ts'

type Paper = { page: Markup; hint?: Hint } | undefined

/** Prints what `make` returns. When there is nothing to print, or printing fails, the user reads `missing` or `failed`. */
async function print(busy: string, missing: string, failed: string, make: () => Promise<Paper>) {
  try {
    const paper = await ui.busy(busy, make)
    if (paper) await printPage(paper.page, paper.hint)
    else if (missing) await ui.alert(missing, '', 'error')
  } catch (error) {
    console.error(failed, error)
    await ui.alert(failed, '', 'error')
  }
}

/** Returns a voucher's payments as table rows, with the name of the bank account that was used. */
const voucherPaymentRowsHtml = async (items: PaymentItem[]) => paymentRows(items, namesBank(items) ? await ask('getOrgBanksnew') : [])

/** Prints a saved expense as a voucher. Tells the user when the expense isn't found or can't be printed. */
export const printExpense = (id: number) =>
  print('Generating Voucher...', 'Expense Not Found', 'Voucher Failed', async () => {
    const expense = await unlessRefused(must('getExpenseById', id))
    if (!expense) return
    const { exp_date, exp_descr, exp_cus_name, cus_name, party_name, in_cash, in_bank, in_credit, in_provision, adv_inv_amt, org_bank_id } = expense
    const payments = await voucherPaymentRowsHtml([
      { label: 'Cash', amount: in_cash, always: true },
      { label: 'Bank', amount: in_bank, always: true, bank: org_bank_id },
      { label: 'Credit', amount: in_credit, always: true },
      { label: 'Provision', amount: in_provision },
      { label: 'Advance Adjusted', amount: adv_inv_amt },
    ])
    const facts = [
      ['Expense', exp_descr],
      ['Party', exp_cus_name || cus_name || '', 'Details', party_name],
    ] as const
    const company = await ask('getOrganisation')
    const paper = {
      document: 'Voucher',
      title: 'EXPENSE VOUCHER',
      company,
      number: ['Voucher No', id],
      day: exp_date,
      facts,
      total: expenseTotal(expense),
      payments,
    } as const
    return { page: voucherPaper(paper) }
  })

/** Prints a saved other income as a receipt. Tells the user when the income isn't found or can't be printed. `readTypes` returns the income types. */
export const printIncome = (id: number, readTypes: () => Promise<readonly IncomeType[]>) =>
  print('Generating Receipt...', 'Income Not Found', 'Receipt Failed', async () => {
    const income = await unlessRefused(must('getOtherIncomeById', id))
    if (!income) return
    const { other_date, inc_id, inc_descr, other_cus_name, cus_name, other_amt, cgst, sgst, in_cash, in_bank, in_credit, org_bank_id } = income
    const [types, company, payments] = await Promise.all([
      readTypes(),
      ask('getOrganisation'),
      voucherPaymentRowsHtml([
        { label: 'Cash', amount: in_cash, always: true },
        { label: 'Bank', amount: in_bank, always: true, bank: org_bank_id },
        { label: 'Credit', amount: in_credit, always: true },
      ]),
    ])
    const type = types.find(({ id }) => id === inc_id)?.income_name ?? ''
    const facts = [
      ['Income', `${type}${inc_descr ? ` - ${inc_descr}` : ''}`],
      ['Party', other_cus_name || cus_name || ''],
    ] as const
    const total = roundMoney(other_amt + cgst + sgst)
    const paper = { document: 'Receipt', title: 'Other Income Voucher', company, number: ['Receipt No', id], day: other_date, facts, total, payments } as const
    return { page: voucherPaper(paper) }
  })

/** Prints a saved journal. Tells the user when it can't be printed, and does nothing when the journal isn't found. */
export const printJournal = (id: number) =>
  print('Please wait...', '', 'Print Failed', async () => {
    const [journal, company] = await Promise.all([must('jvGet', id), ask('getOrganisation')])
    if (!journal) return
    const lines = journal.lines.map(({ dr_cr, led_name, ref_type, ref_no, amount }) => ({
      dr_cr,
      name: led_name,
      note: referenceText(ref_type, ref_no),
      amount,
    }))
    return { page: journalPaper({ ...journal, company, lines }), hint: { type: 'JOURNAL', id, num: journal.vch_no } }
  })
