// Amount Pending: lists what customers owe, bill by bill, and takes their payments.
import { ask, must } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { compareMoney, money } from '../../toolkit/rules/inr.ts'
import { billEntry } from '../rules/pending.ts'
import { pendingScreen } from './pending-list.ts'
import { openReceivables, receivables, receiving } from './receivables.ts'

/** Customers can pay all the same. */
function tellNoCredits({ message }: Error) {
  ui.toast('Return credits could not be read', 'warning', `${message}. The amounts are without them.`, 4000)
  return []
}

const screen = pendingScreen({
  ...receivables,
  words: receiving,
  kinds: [
    {
      async read({ cus_id, fd, td }) {
        const asked = { cus_id, fd: fd || null, td: td || null }
        const [bills, credits] = await Promise.all([must('getDebtorsList', asked), must('getDebtorsReturnCredits', asked).catch(tellNoCredits)])
        return { rows: bills.map(bill => billEntry(bill)), credits }
      },
      heads: ['Customer', 'Invoices'],
      noun: 'Invoice(s)',
      dateLabel: 'Inv',
      lost: 'Invoice',
      empty: 'No invoice is pending',
      file: { title: 'Amount Pending (Debtors)', fileBase: 'Amount_Pending_Debtors', docLabel: 'Invoice No.', partyNoun: ['customer', 'customers'] },

      discount: true,
      advance: { beyond: 'outstanding amount', no: 'No, Let Me Fix It' },
      selected: 'invoices',
      nothing: ['Nothing to settle', 'All invoices already cleared', 'info'],
      refusesOne(due, paid, discount, id) {
        if (paid + (id ? discount : 0) <= 0) return ['Enter an amount']
        if (!id) return // the server spreads it over the customer's bills
        if (discount > 0 && compareMoney(paid + discount, due) > 0)
          return [
            'Discount Too High',
            `Outstanding is ₹${money(due)}. Amount ₹${money(paid)} + Discount ₹${money(discount)} is more than that — reduce the discount.`,
          ]
      },
      async payOne({ id, party, ...payment }) {
        const { success, error } = await ask('saveDebtorPayment', { acc_id: id, cus_id: party, ...payment })
        return { success, why: error }
      },
      async payMany(settlement) {
        const { success, message } = await ask('saveFullSettlement', settlement)
        return { success, why: message }
      },
      savedOne: (group_id, acc_id) => ask('getGroupPaymentData', { group_id, acc_id }),
      groupPayment: group_id => ask('getFullSettlementGroupData', { group_id }),
    },
  ],
})
await openReceivables(screen)
