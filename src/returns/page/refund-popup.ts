// Asks how a return is refunded: in cash, by bank, or on the party's account. The pop-up opens once the goods are booked, and only a save closes it.
import { payingBank } from '../../organisation/page/banks.ts'
import { BankRef } from '../../toolkit/page/bank-ref.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { along, focusFlow } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui, unbroken } from '../../toolkit/page/ui.ts'
import { saveFirst } from '../../toolkit/page/unsaved.ts'
import { html } from '../../toolkit/rules/html.ts'
import { compareMoney, money, roundMoney } from '../../toolkit/rules/inr.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'
import { moneyBoxes } from '../../trade/page/money-boxes.ts'
import '../../trade/page/pay-shortcuts.ts'
import type { Refund } from '../operations.ts'
import '../../trade/page/payment-popup.css'

export interface Refunded {
  /** The party's name. */
  name: string
  /** The return's number. */
  number: string
  /** Called with the typed refund when the user saves it. */
  save: (refund: Refund & { org_bank_id: number }) => Promise<Accepted>
}

const boxes = moneyBoxes({ cash: 'retCash', bank: 'retBank', credit: 'retCredit' })

/**
 * Adds the pop-up that asks how a return is refunded. `open` shows it, and resolves when the refund is saved. `onPage` returns the total of the return on the
 * page, and whether its party has an account: a walk-in customer has none.
 */
export function refundPopup(onPage: () => { total: number; hasAccount: boolean }) {
  the('#page').insertAdjacentHTML(
    'beforeend',
    html`<div class="modal pay" id="returnAccModal" tabindex="-1" data-saves-page aria-labelledby="refundTitle"><div class="modal-dialog"><div class="modal-content">
      <div class="pay-head"><div><h2 class="modal-title" id="refundTitle"></h2><span class="muted" id="refundNumber"></span></div>
        <div class="amount"><span class="pay-total">₹ <span id="refundTotal"></span></span></div></div>
      <div class="modal-body">${boxes.markup}
        <div class="pay-second"><div><label for="retBankDropdown">Bank account</label><select class="form-select" id="retBankDropdown"></select></div></div></div>
      <div class="modal-footer"><button type="button" class="btn btn-primary" id="saveReturnAcc">Save Refund <span class="key">ALT+S</span></button>
        <button type="button" class="btn btn-quiet" id="refundCopyBtn">Download Return Copy</button></div>
    </div></div></div>`.text,
  )
  const modal = the('#returnAccModal')
  the('#creditWay').classList.add('ret-credit-column') // add-ons of other makers find it so
  const bank = the<HTMLSelectElement>('#retBankDropdown')
  const banks = payingBank(bank, () => boxes.goesBy('bank'))
  let now: Refunded
  /** The refund as it was saved last. */
  let before: Pick<Refund, 'in_cash' | 'in_bank'> = { in_cash: 0, in_bank: 0 }
  /** True once the server has refused the refund: the user may then leave, and finds the return again in its list. */
  let wasTried = false

  function fillCredit() {
    const { total, hasAccount } = onPage()
    const rest = Math.max(total - boxes.amount('cash') - boxes.amount('bank'), 0)
    boxes.box('credit').value = hasAccount ? rest.toFixed(2) : '0'
  }
  /** Shows the box for credit, unless the party has no account. */
  function followParty() {
    const { hasAccount } = onPage()
    the('#creditWay').hidden = !hasAccount
    if (!hasAccount) boxes.box('credit').value = '0'
  }
  function fill(way: 'cash' | 'bank' | 'credit') {
    const { total, hasAccount } = onPage()
    if (way === 'credit' && !hasAccount) return false
    for (const name of ['cash', 'bank'] as const) boxes.box(name).value = name === way ? total.toFixed(2) : '0'
    fillCredit()
  }
  const isUsed = () => isOpen(modal.id) && !document.querySelector('.swal2-container')

  /** Returns the refund in the boxes. */
  const refund = () => {
    const { cash, bank: by, credit } = boxes.typed()
    return { in_cash: cash, in_bank: by, in_credit: credit, bank_ref_no: BankRef.forSave(bank, by) }
  }
  const pay = once(async () => {
    const parts = refund()
    const { in_cash, in_bank, in_credit } = parts
    if (Math.min(in_cash, in_bank, in_credit) < 0 || compareMoney(in_cash + in_bank + in_credit, onPage().total) !== 0)
      return tellFault({ title: 'Amount mismatch', text: 'Cash + Bank + Credit must equal total amount', at: boxes.box('cash') })
    const paid = roundMoney(before.in_cash + before.in_bank)
    const isMoved = paid > 0 && in_cash + in_bank === 0
    if (isMoved && !(await ui.ask({ title: 'All on the account now?', text: `₹ ${money(paid)} of this return was paid back in cash or by bank.` }))) return
    const noBank = await banks.missing(in_bank > 0)
    if (noBank) return tellFault(noBank)
    const { success, message } = await ui.busy('Please wait...', () => now.save({ ...parts, org_bank_id: Number(bank.value) }))
    wasTried = !success
    if (!success) return ui.alert('Error saving return', message, 'error')
    closeModal(modal)
  })

  for (const way of ['cash', 'bank'] as const) boxes.box(way).addEventListener('input', fillCredit)
  boxes.placed({ isUsed, fill })
  // What is typed meanwhile is for the next return.
  the('#saveReturnAcc').addEventListener('click', () => void unbroken(keysWaitFor(pay(), { ignoresRepeat: true })))
  addKeys([{ key: 'Alt+S', layer: 'payment', label: 'Save Refund', when: isUsed, act: '#saveReturnAcc' }])
  focusFlow('#returnAccModal', [{ at: 'input', Enter: along('#retCash, #retBank, #retCredit, #saveReturnAcc') }])
  saveFirst(() => isOpen(modal.id) && (wasTried ? 'ask' : true))

  return {
    /**
     * Asks for the refund, and resolves once it is saved: the user can't close the pop-up before. Proposes the total on the party's account, or in cash where
     * the party has none, whatever was refunded before.
     */
    open(refunded: Refunded) {
      const { total, hasAccount } = onPage()
      now = refunded
      wasTried = false
      the('#refundTitle').textContent = now.name
      the('#refundNumber').textContent = now.number
      the('#refundTotal').textContent = money(total)
      boxes.box('cash').value = hasAccount ? '' : String(total)
      boxes.box('bank').value = ''
      boxes.box('credit').value = String(total)
      followParty()
      return openModal(modal, { stays: true })
    },
    /** Fills the boxes with a saved refund, which the return's copy shows. The bank account is the active one, whichever the last refund was paid from. */
    fill({ in_cash, in_bank, in_credit, bank_ref_no }: Refund) {
      before = { in_cash, in_bank }
      void banks.usual().then(active => (bank.value = active))
      for (const [way, amount] of Object.entries({ cash: in_cash, bank: in_bank, credit: in_credit })) boxes.box(way as 'cash').value = String(amount || '')
      if (bank_ref_no === undefined) BankRef.reset(bank)
      else BankRef.set(bank, bank_ref_no)
      followParty()
    },
    typed: refund,
    followParty,
    fillCredit,
    readBanks: banks.renew,
  }
}
