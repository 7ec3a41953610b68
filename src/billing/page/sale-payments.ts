// What the payment popup reads and saves for sales bills.
import { ask, must, mustPatiently } from '../../toolkit/page/ask.ts'
import { sumOf } from '../../toolkit/rules/inr.ts'
import type { Payments } from '../../trade/page/side.ts'
import { withHeader } from '../../trade/rules/money-split.ts'
import { saleMoney } from '../rules/sale-money.ts'
import { notifyCustomer } from './notify-customer.ts'

export const salePayments: Payments = {
  money: saleMoney,
  settled: async invoiceId => withHeader(await must('getOldInvoiceDetails', invoiceId), id => must('getAccMasById', id)),
  advances: ({ party, id }) => mustPatiently('getCustomerAdvancesForBilling', { cus_id: party.id, exclude_invoice_adv_id: id }),
  async owed({ party, id }) {
    const asked = { cus_id: party.id, exclude_inv_id: id }
    const [bills, credits] = await Promise.all([must('getDebtorsList', asked), must('getDebtorsReturnCredits', asked)])
    return Math.max(sumOf([...bills.map(({ final_credit }) => final_credit), ...credits.map(({ credit }) => -credit)]), 0)
  },
  save: payment => ask('saveSalePayment', payment),
  finish: {
    id: 'saveaccInvoiceBtn',
    label: 'Save & Close',
    key: 'Ctrl+S',
    next: due => void notifyCustomer(due), // nobody waits for it
  },
}
