// Lets the user pay an employee's wages, and correct or delete earlier payments.

import type { WagesDue } from '../../books/payroll.ts'
import { accountName } from '../../organisation/rules/banks.ts'
import { payOnePopup } from '../../settlements/page/pay-one.ts'
import type { TermsForOne } from '../../settlements/page/settlement-popup.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { BankRef } from '../../toolkit/page/bank-ref.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys, toFocus } from '../../toolkit/page/keys.ts'
import { listPopup } from '../../toolkit/page/list-popup.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { closeModal } from '../../toolkit/page/open-modal.ts'
import { trueOrWhy } from '../../toolkit/page/record-life.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { watchAttribute } from '../../toolkit/page/watch.ts'
import { slashedDay } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { compareMoney, money, roundMoney } from '../../toolkit/rules/inr.ts'
import type { StoredPayment } from '../operations.ts'

const common = { discount: false, unsaved: 'Not saved' } satisfies Partial<TermsForOne>

/** Returns a pop-up's title: the employee, if the name is known, and the day of the wages. */
const titleOf = ({ emp_name }: WagesDue, payroll_date: string) => [emp_name, `Payroll ${slashedDay(payroll_date)}`].filter(Boolean).join(' · ')
const accountOf = ({ in_bank, org_bank_name, org_acc_no }: StoredPayment) =>
  in_bank > 0 ? accountName({ org_bank_name: org_bank_name || 'Bank', org_acc_no }) : 'Cash'

/**
 * Returns the functions that open the pop-ups for an employee's wages of a day. `pay` lets the user pay the wages. `history` lists the payments, to correct or
 * delete them. `changed` is called after a payment was saved or deleted. `closed` is called when the pop-up has closed, with the button that has opened it.
 */
export function payPopup({ changed, closed }: { changed: () => unknown; closed: (emp_id: number, button: 'pay' | 'edit') => unknown }) {
  const payOne = payOnePopup(
    {
      word: 'payment',
      entry: 'Payment',
      discount: '',
      saved: ['Saved', '', 1400],
      bankAnew: true,
      replacesBank: true,
      datedFirst: 'saved',
      noRemarks: true,
      anyDate: true,
      beginsEmpty: true,
      close: 'Cancel',
      bank: 'pay_bank_id',
    },
    changed,
  )
  const part = (of: string) => the(`#paymentModal ${of}`)
  part('.box-line').insertAdjacentHTML(
    'beforeend',
    html`<div id="payReference"><label for="pay_ref">Bank reference</label><input class="form-control" id="pay_ref" maxlength="255" autocomplete="off" data-inr-skip data-keep-zero></div>`
      .text,
  )
  /** A correction shows the bank's reference in this box. The "+" beside the account changes the same text. */
  const [bank, reference] = [part('select'), the<HTMLInputElement>('#pay_ref')]
  reference.addEventListener('input', () => BankRef.set(bank, reference.value))
  watchAttribute('data-bank-ref', () => void (reference.value = BankRef.get(bank) ?? ''))
  const [save, cancel] = [part('[data-kbd=save]'), part('.modal-footer [data-bs-dismiss]')]
  save.id = 'payModalBtn' // add-ons of other makers find the buttons so
  cancel.id = 'cancelPayBtn'
  const arrow = (key: string, from: HTMLElement, act: () => unknown) => ({ key, when: () => document.activeElement === from, act })
  addKeys([
    ...['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'].map(key => arrow(key, part('[type=date]'), () => toFocus)), // they change the date
    arrow('ArrowUp', save, () => part('select').focus()),
    arrow('ArrowDown', save, () => cancel.focus()),
    arrow('ArrowUp', cancel, () => save.focus()),
  ])

  const paying = ({ emp_name }: WagesDue, payroll_date: string): TermsForOne => ({
    ...common,
    lacks: { date: 'Select date', bank: 'Select bank' },
    refusesOne: (due, paid) => (paid <= 0 || compareMoney(paid, due) > 0 ? ['Invalid amount', `₹ ${money(due)} is still to be paid.`] : undefined),
    async payOne({ party, in_cash, in_bank, org_bank_id, bank_ref_no, entry_date }) {
      const payment = { emp_id: party, party_name: emp_name, payroll_date, entry_date, in_cash, in_bank, org_bank_id, bank_ref_no }
      const outcome = await trueOrWhy(must('savePayrollPayment', payment))
      return outcome === true ? { success: true } : { success: false, why: outcome }
    },
  })
  const correcting = (payroll_date: string, payment: StoredPayment, most: number): TermsForOne => ({
    ...common,
    says: `Payroll ${slashedDay(payroll_date)} · paid on ${slashedDay(payment.payment_date)} · Maximum for this payment: ₹\u00a0${money(most)}`,
    lacks: { date: 'Select the payment date', bank: 'Select the bank account' },
    saving: 'Saving payment...',
    done: ['Payment updated', '', 1800],
    cashAlone: true, // the saved account stays
    fillsNothing: true,
    refusesOne(_due, paid) {
      if (paid <= 0) return ['Enter a cash and/or bank amount']
      if (compareMoney(paid, most) > 0) return ['Amount too high', `Maximum for this payment is ₹ ${money(most)}.`]
    },
    async payOne({ in_cash, in_bank, org_bank_id, entry_date: payment_date }) {
      const account = org_bank_id || payment.org_bank_id
      const bank_ref_no = reference.value.trim()
      const { success, message } = await ask('updatePayrollPayment', { id: payment.id, in_cash, in_bank, org_bank_id: account, payment_date, bank_ref_no })
      return { success, why: message || 'Could not update the payment.' }
    },
  })
  const one = ({ emp_id, emp_name }: WagesDue, due: number) => ({ id: emp_id, number: '', name: emp_name, party: emp_id, due })

  const correct = (row: WagesDue, payroll_date: string, payment: StoredPayment, pending: number) => {
    const { payment_date: entry_date, in_cash, in_bank, org_bank_id, bank_ref_no, pay_amt, match_stat } = payment
    const saved = { group_id: payment.id, entry_date, in_cash, in_bank, org_bank_id, bank_ref_no: bank_ref_no ?? '' }
    const most = roundMoney(Math.max(pending, 0) + pay_amt)
    the('#payReference').hidden = false
    return payOne(correcting(payroll_date, payment, most), one(row, most), saved, match_stat === 1)
  }

  /** Deletes a payment after a question. Returns whether that worked; undefined when the user says no. */
  async function remove({ id, pay_amt, payment_date }: StoredPayment) {
    const text = `₹ ${money(pay_amt)} paid on ${slashedDay(payment_date)} will be removed and the salary becomes pending again.`
    if (!(await ui.ask({ title: 'Delete this payment?', text, yes: 'Yes, Delete', no: 'Cancel', loses: true }))) return
    const { success, message } = await ui.busy('Deleting...', () => ask('deletePayrollPayment', { id }))
    if (success) ui.toast('Payment deleted', 'success', '', 1800)
    else await ui.alert('Not deleted', message || 'Could not delete the payment.', 'error')
    changed() // without an answer it may be deleted all the same
    return success
  }

  const isHistory = () => topModal()?.id === 'payHistoryModal'
  const removes = () => topModal()!.querySelector<HTMLElement>('.current [data-action=delete]') // an add-on may open the list over another employee's
  const focusedButton = () => document.activeElement!.closest<HTMLElement>('#payHistoryRows [data-action]')
  /** Moves the cursor to the same button of the payment below or above. Where that button is locked, moves it to "Edit". */
  function moveTo(which: 'nextElementSibling' | 'previousElementSibling') {
    const { dataset, parentElement } = focusedButton()!
    const row = parentElement!.closest('tr')![which]
    const button = row?.querySelector<HTMLElement>(`[data-action=${dataset.action}]:enabled`) ?? row?.querySelector<HTMLElement>('[data-action=edit]')
    button?.focus()
  }
  addKeys([
    { key: 'Delete', when: () => isHistory() && removes() !== null, act: () => removes()!.click() },
    { key: 'ArrowDown', when: () => isHistory() && focusedButton() !== null, act: () => moveTo('nextElementSibling') },
    { key: 'ArrowUp', when: () => isHistory() && focusedButton() !== null, act: () => moveTo('previousElementSibling') },
  ])

  return {
    async pay(row: WagesDue, payroll_date: string) {
      the('#payReference').hidden = true
      await payOne(paying(row, payroll_date), { ...one(row, roundMoney(row.pending)), name: titleOf(row, payroll_date) })
      closed(row.emp_id, 'pay')
    },
    /** Lists the payments of one day's wages. After the user has corrected one, the list opens again. */
    async history(row: WagesDue, payroll_date: string) {
      const { emp_id } = row
      const record = ({ id }: StoredPayment) => `payment:${id}`
      let begins: string | undefined
      for (;;) {
        let chosen: StoredPayment | undefined
        let undeleted: StoredPayment | undefined
        let isAnew = false
        let why: Unanswered | undefined
        const reading = () =>
          Promise.all([
            must('getPayrollPayments', { emp_id, payroll_date }).catch(error => {
              if (!(error instanceof Unanswered)) throw error
              why = error
            }),
            ask('getPayrollPaymentList', { date: payroll_date }).then(all => all.filter(other => other.emp_id === emp_id)),
          ])
        const [payments, [now = row]] = await keysWaitFor(ui.busy('Loading payments…', reading)) // an arrow that got lost would lead to another payment
        const close = () => closeModal(the('#payHistoryModal'))
        const edit = (payment: StoredPayment) => {
          chosen = payment
          close()
        }
        await listPopup<StoredPayment>({
          id: 'payHistoryModal',
          title: titleOf(row, payroll_date),
          about: html`<p class="muted">Net wages <b>₹ ${money(now.total)}</b> · paid <b>₹ ${money(now.paid)}</b> · pending <b>₹ ${money(Math.max(now.pending, 0))}</b></p>`,
          list: {
            bodyId: 'payHistoryRows',
            record,
            number: false,
            columns: [
              {
                name: 'payment_date',
                head: 'Paid on',
                show: ({ payment_date, payment_time, match_stat }) =>
                  html`${slashedDay(payment_date)} <small class="muted">${payment_time}</small>${match_stat === 1 && html` <i class="bi bi-lock" title="Matched in Bank Reconciliation"></i>`}`,
              },
              { name: 'in_cash', head: 'Cash', kind: 'amount' },
              { name: 'in_bank', head: 'Bank', kind: 'amount' },
              { name: 'account', head: 'Account', rest: true, value: accountOf, second: ({ bank_ref_no }) => bank_ref_no && `Ref: ${bank_ref_no}` },
              { name: 'pay_amt', head: 'Amount', kind: 'amount' },
            ],
            actions: [
              {
                name: 'edit',
                label: 'Edit',
                act: edit,
              },
              {
                name: 'delete',
                label: 'Delete',
                look: 'danger',
                locked: ({ match_stat }) => match_stat === 1 && 'Matched in Bank Reconciliation — unmatch first',
                async act(payment) {
                  const isDeleted = await remove(payment)
                  if (isDeleted === undefined) return
                  if (!isDeleted) undeleted = payment
                  isAnew = true
                  close()
                },
              },
            ],
            empty: payments ? 'No payments for this payroll date' : why?.isUnknown ? why.message : "Couldn't load the payments — the server did not respond.",
          },
          open: { label: 'Edit', act: edit },
          begins,
          opened: async list => {
            await list.ready()
            const first = begins ? list.reveal(begins) : undefined
            const button = (first ?? list.body).querySelector('[data-action=edit]') ?? list.body.closest('.modal')!.querySelector('.modal-footer button')
            ;(button as HTMLElement).focus()
          },
          entries: payments ?? [],
          buttons: [
            ...(payments || why?.isUnknown ? [] : [{ id: 'payHistoryRetry', label: 'Retry', main: true as const, act: () => (isAnew = true) }]),
            { id: 'payHistoryClose', label: 'Close', act: () => true },
          ],
        })
        if (!chosen && !isAnew) break
        const last = chosen ?? undeleted
        begins = last && record(last)
        if (chosen) await correct(row, payroll_date, chosen, now.pending)
      }
      closed(emp_id, 'edit')
    },
  }
}
