// Fee Collection: what students' fee bills have left open, and the receipts for it.

import { toldApart } from '../../masters/page/told-apart.ts'
import { classAndRoll } from '../../masters/rules/party.ts'
import { pendingScreen } from '../../settlements/page/pending-list.ts'
import { openReceivables, receivables, receiving } from '../../settlements/page/receivables.ts'
import { billEntry } from '../../settlements/rules/pending.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { compareMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { readAmount } from '../../toolkit/rules/read-amount.ts'
import { printAgain, printSaved } from './fee-receipts.ts'

/** The names of all students who were in the list since the page opened, by their ids. Who has paid all is in the list no more. */
const names = new Map<number, string>()

const screen = pendingScreen({
  ...receivables,
  partyWord: 'Student',
  words: { ...receiving, zero: '0', plainIfSaved: true },
  kinds: [
    {
      async read({ cus_id, fd, td }) {
        const listed = await must('getFeepenList', { cus_id: cus_id || null, fd: fd || '1970-01-01', td: td || today(new Date()) })
        const bills = await toldApart(listed, ({ cus_id }) => cus_id)
        const lastId = new Map(bills.map(({ cus_name, cus_id }) => [cus_name, cus_id]))
        const shared = new Set(bills.filter(({ cus_name, cus_id }) => cus_name && lastId.get(cus_name) !== cus_id).map(({ cus_name }) => cus_name))
        for (const { cus_id, cus_name } of bills) names.set(cus_id, cus_name)
        // Files have a total for each name. Students who share one get their class and roll number there, and so a total each.
        return { rows: bills.map(bill => ({ ...billEntry(bill), ...(shared.has(bill.cus_name) && { party: `${bill.cus_name} (${classAndRoll(bill)})` }) })) }
      },
      find: async typed => toldApart(await ask('getFeeCustomers', typed), ({ id }) => id),
      heads: ['Students', 'Receipt'],
      noun: 'Invoice(s)',
      dateLabel: 'Inv',
      lost: 'Invoice',
      empty: '',
      file: { title: 'Fee Receivable', fileBase: 'Fee_Receivable', docLabel: 'Receipt No.', partyNoun: ['student', 'students'] },

      discount: false,
      selected: 'invoices',
      anyDate: true,
      nothing: ['Nothing to settle', 'All invoices already cleared', 'info'],
      refusesOne(due, paid, _discount, id) {
        if (id && compareMoney(paid, due) > 0) return ['Amount Too High!', 'Entered amount cannot be greater than outstanding credit.', 'error']
        return paid <= 0 ? ['Enter an amount'] : undefined
      },
      refusesMany: (amount, spread) =>
        compareMoney(amount, spread) > 0
          ? [
              'Amount Too High!',
              `₹ ${(amount - spread).toFixed(2)} could not be adjusted. Entered amount cannot be greater than outstanding credit — select more invoices or reduce the amount.`,
              'error',
            ]
          : undefined,
      async payOne({ id, party, discount: _none, ...payment }) {
        const { group_id: _new, ...entered } = payment
        const { success, error, group_id } = id
          ? await ask('saveFeePayment', { acc_id: id, cus_id: party, ...payment })
          : await ask('saveFeeFullSettlement', { cus_id: party, ...entered }) // some servers list what a student owes on no bill
        return { success, why: error, group: group_id }
      },
      async payMany({ discounts: _none, payments: _unnamed, in_cash, in_bank, ...settlement }, bills) {
        const payments = bills.map(({ id, amount, number }) => ({ acc_id: id, amount, inv_num: number }))
        const { success, error, group_id } = await ask('saveFeeFullSettlement', { ...settlement, ...(in_cash && in_bank && { in_cash, in_bank }), payments })
        return { success, why: error, group: group_id }
      },
      paper: { saved: printSaved, again: printAgain },
      savedOne: (group_id, acc_id) => ask('getFeeGroupPaymentData', { group_id, acc_id }),
      groupPayment: group_id => ask('getFeeFullSettlementGroupData', { group_id }),
    },
  ],
})
publish({
  feeReceivableTallyExport: (format: string) => screen.calls.save(format === 'pdf' ? 'pdf' : 'xlsx'),
  downloadFeePaymentVoucher: printAgain,
  downloadFeeSettlementVoucherAll(
    group: number,
    paid: { acc_id: number; amount: number; inv_num: string }[],
    student: number,
    entry_date: string,
    mode: 'cash' | 'bank',
    remarks?: string,
  ) {
    const bills = paid.map(({ acc_id, amount, inv_num }) => ({ id: acc_id, amount: readAmount(amount) ?? 0, number: inv_num }))
    const sum = sumOf(bills.map(({ amount }) => amount))
    const [in_cash, in_bank] = mode === 'bank' ? [0, sum] : [sum, 0]
    return printSaved({ group, bills, name: names.get(Number(student)) ?? '', entry_date, in_cash, in_bank, remarks: remarks ?? '', settles: true })
  },
})
await openReceivables(screen)
