// A sales bill is paid as soon as it is saved. What follows a payment stands behind the popup's buttons; printing, sharing and e-way bills add
// theirs with `offer`, and whoever must know of a payment listens to `bill.paid`.

import { notifyCustomer } from '../../billing/page/notify-customer.ts'
import { ask, must } from '../../toolkit/page/ask.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { BookedPayment } from '../operations.ts'
import { betweenStates } from '../rules/bill-state.ts'
import { receivedIn, sumOf } from '../rules/money-split.ts'
import type { Bill } from './bill.ts'
import { freshBill } from './fresh-bill.ts'
import { type Due, type Payment, paymentPopup } from './payment-popup.ts'

export function takePayments(bill: Bill, { autoAdvance }: { autoAdvance: boolean }) {
  /** What a payment that was cut short has booked already. */
  let booked: BookedPayment | undefined

  async function save(due: Due, { advances, ...payment }: Payment) {
    const { id, number, party, total } = due
    const { date, salesType } = bill.now
    const { cgst, sgst } = bill.totals()
    const answer = await ask('saveSalePayment', {
      ...payment,
      invoiceId: id,
      number,
      date,
      cus_id: Number(party.id),
      taxType: betweenStates(bill.now) ? 1 : 0,
      salesType,
      total,
      cgst: toPaise(cgst),
      sgst: toPaise(sgst),
      applied: advances.applied,
      advances: advances.parts,
      booked,
    })
    if (!answer.success) {
      booked = answer.booked ?? booked
      if (booked?.settled) due.cleared = receivedIn(booked.settled.settlementAmount)
      await ui.alert(answer.title, html`${answer.message}${booked && html`<br><small>Saving again books nothing twice.</small>`}`, 'error')
      return booked ? 'begun' : 'refused'
    }
    publish({ __lastOldBalance: answer.oldBalance })
    if (answer.advanceProblem)
      await ui.alert(
        'Advance Not Updated',
        `The invoice saved, but the customer's advance couldn't be updated (${answer.advanceProblem}). Please check and re-save.`,
        'error',
      )
    await bill.paid.run({ ...payment.split, invoiceId: id, oldBalance: answer.oldBalance }).catch(console.error) // the payment stands
    ui.toast('Accounting entry saved!', 'success', '', 1500)
    return 'saved'
  }

  const popup = paymentPopup({
    autoAdvance,
    advances: ({ party, id }) => ask('getCustomerAdvancesForBilling', { cus_id: party.id, exclude_invoice_adv_id: id }),
    owed: async ({ party, id }) => sumOf((await must('getDebtorsList', { cus_id: party.id, exclude_inv_id: id })).map(({ final_credit }) => final_credit)),
    save,
  })
  popup.offer({
    id: 'saveaccInvoiceBtn',
    label: 'Save & Close',
    key: 'Ctrl+S',
    async next(due) {
      await notifyCustomer(due)
      freshBill.reload()
    },
  })

  const open = (id: number, old: Due['old']) => {
    booked = undefined
    return popup.show({ id, old, number: bill.now.number, party: bill.now.party!, total: bill.totals().rounded })
  }
  bill.saved.on(async ({ invoiceId, old }) => open(invoiceId, old))

  /** Takes the payment of a bill that was saved earlier and is open on the page. */
  async function openSaved(invoiceId: number) {
    const old = await must('getOldInvoiceDetails', invoiceId).catch(() => null) // "not answered" is not "never paid"
    if (!old) return false
    bill.change({ savedId: invoiceId })
    void open(invoiceId, old)
    return true
  }

  const { setFullAmountToField, handleExtraAmount, updateCreditOptionVisibility, resetAccountingFields, getBaseCreditAmount } = popup
  publish({
    __openAccountingForSavedBill: openSaved,
    setFullAmountToField,
    handleExtraAmount,
    updateCreditOptionVisibility,
    resetAccountingFields,
    getBaseCreditAmount,
  })
  return popup
}
