// The pop-up in which a single document is paid, in cash and by bank.
import { the } from '../../toolkit/page/dom.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money, roundMoney } from '../../toolkit/rules/inr.ts'
import type { Received } from '../../toolkit/rules/received.ts'
import { moneyBoxes } from '../../trade/page/money-boxes.ts'
import '../../trade/page/pay-shortcuts.ts'
import { receivedIn } from '../../trade/rules/money-split.ts'
import type { GroupPaymentData } from '../operations.ts'
import { effectOfOne } from '../rules/taken-back.ts'
import { bankBox, dateBox, discountBox, discountIn, foot, remarksBox } from './settlement-boxes.ts'
import { type Filled, type Notice, type PopupWords, settlementPopup, type TermsForOne, type TypedPayment } from './settlement-popup.ts'

export interface PayOneWords extends PopupWords {
  /** The notice after a save. */
  saved: Notice
  /** True for payments that have no remarks. */
  noRemarks?: true
  /** True for payments that may be dated ahead, as by a cheque. */
  anyDate?: true
  /** True when the boxes for amounts are empty at first, and not at 0.00. */
  beginsEmpty?: true
  /** True when the amounts of a saved payment, but not its discount, are written as the server sends them: 1250.5, and not 1,250.50. */
  unformattedIfSaved?: true
  /** The label of the button that closes the pop-up, if it isn't "Close". */
  close?: 'Cancel'
  /** The id of the list of bank accounts, if it isn't "bankDropdown". */
  bank?: string
}

/** The document that a payment is for. */
export interface DueDocument {
  id: number
  number: string
  /** The name of the party, or of an expense's head, and its id. */
  name: string
  party: number
  due: number
  /** Why less is due than the document says. */
  less?: string
}

const boxes = moneyBoxes({ cash: 'modal_cash', bank: 'modal_bank' })
const received = (): Received => ({ in_cash: roundMoney(boxes.amount('cash')), in_bank: roundMoney(boxes.amount('bank')) })

const bankId = ({ bank = 'bankDropdown' }: PayOneWords) => bank

const popupMarkup = (words: PayOneWords) =>
  html`<div class="modal pay" id="paymentModal" tabindex="-1" aria-labelledby="paymentTitle"><div class="modal-dialog"><div class="modal-content">
      <div class="pay-head"><div><h2 class="modal-title" id="paymentTitle"></h2><span class="muted" id="paymentNumber"></span></div>
        <div class="amount"><span>Outstanding</span><span class="pay-total">₹ <output id="modal_credit"></output></span></div></div>
      <div class="modal-body">${boxes.markup}
        <div class="box-line">${discountBox('modal_discount', words.discount)}${dateBox('modal_entry_date', undefined, words.anyDate)}${bankBox(bankId(words))}</div>
        <p class="muted" id="modal_locked" hidden><i class="bi bi-lock"></i> The bank has confirmed this payment: its date, bank amount and account stay as they are.</p>
        ${!words.noRemarks && remarksBox('modal_remarks')}</div>
      ${foot('Save', 'modal_hint', html`<button type="button" class="btn btn-quiet" id="modal_receipt" hidden>Receipt</button>`, words.close && html`${words.close}<span class="key">ESC</span>`)}</div></div></div>`

/** Tells anew what stays open after the payment in the open pop-up. */
export const tellBalance = () => void (isOpen('paymentModal') && document.querySelector('#modal_discount')?.dispatchEvent(new Event('input')))

/**
 * Adds the pop-up in which a single document is paid. Returns a function that opens the pop-up and resolves when it closes. `changed` is called after each
 * save. After a payment was taken back, `changed` gets the payment's id.
 */
export function payOnePopup(words: PayOneWords, changed: (takenBackId?: number) => unknown) {
  /** The document that is paid, and the id of the saved payment that is corrected. */
  let open: { terms: TermsForOne; paid: DueDocument; group: number | null }
  the('#page').insertAdjacentHTML('beforeend', popupMarkup(words).text)

  const isPlain = () => words.unformattedIfSaved === true && open.group !== null
  const written = (amount: number) => (isPlain() ? String(amount) : amount.toFixed(2))
  const put = (box: string, amount = 0, text = written(amount)) => void (the<HTMLInputElement>(`#${box}`).value = amount || !words.beginsEmpty ? text : '')

  /** Says at the foot what stays open after the typed payment and discount. Where nothing can be waived, the foot says nothing. */
  function sayBalance() {
    const { terms, paid } = open
    const after = roundMoney(paid.due - receivedIn(received()) - discountIn('modal_discount'))
    const balance = `Balance after this ₹ ${money(Math.max(after, 0))}`
    const hint = the('#modal_hint')
    hint.hidden = !terms.discount
    hint.textContent = terms.advance ? `Outstanding ₹ ${money(paid.due)} · ${balance}${after < 0 ? ` (₹ ${money(-after)} extra)` : ''}` : balance
    hint.classList.toggle('owed', after < 0 && (!terms.advance || discountIn('modal_discount') > 0))
  }

  function typed(): TypedPayment {
    const { terms, paid, group } = open
    const { id, party, name, number, due } = paid
    const { in_cash, in_bank } = received()
    const sum = receivedIn({ in_cash, in_bank })
    const discount = discountIn('modal_discount')
    const payment = { id, party, party_name: name, in_cash, in_bank, discount, ...popup.entered(in_bank), group_id: group }
    const { savedOne } = terms
    return {
      terms,
      async whyNot() {
        const noBank = in_bank > 0 || !terms.cashAlone ? await popup.missingBank(in_bank > 0, terms.lacks?.bank) : undefined
        return noBank ?? (in_cash < 0 || in_bank < 0 || discount < 0 ? ['Invalid Amount'] : terms.refusesOne(due, sum, discount, id))
      },
      extra: id ? roundMoney(sum - due) : 0, // an amount without a document of its own is spread by the server
      send: () => terms.payOne(payment),
      paid: { in_cash, in_bank, name, bills: [{ id, number, amount: sum }] },
      takesBack:
        group && savedOne && !in_cash && !in_bank && !discount ? { group, readEffect: async () => effectOfOne(await savedOne(group, id), number) } : undefined,
    }
  }

  const popup = settlementPopup({
    modal: the('#paymentModal'),
    boxes: { date: 'modal_entry_date', bank: bankId(words), remarks: words.noRemarks ? undefined : 'modal_remarks' },
    words,
    byBank: () => boxes.goesBy('bank'),
    savedNotice: words.saved,
    readTyped: typed,
    changed,
  })
  for (const box of document.querySelectorAll('#modal_cash, #modal_bank, #modal_discount')) box.addEventListener('input', sayBalance)
  the('#modal_receipt').addEventListener('click', () => void open.terms.paper?.again(open.paid.id, open.group!))
  boxes.placed({
    isUsed: () => isOpen('paymentModal'),
    fill(way) {
      if (boxes.box('bank').disabled) return false
      const whole = receivedIn(received()) || (open.terms.fillsNothing ? 0 : roundMoney(open.paid.due - discountIn('modal_discount')))
      if (whole <= 0) return false
      for (const other of boxes.names) boxes.box(other).value = other === way ? whole.toFixed(2) : '0'
      sayBalance()
    },
  })

  /** `isLocked`: the bank has confirmed the payment, so only its cash and its reference can change. */
  return async (terms: TermsForOne, paid: DueDocument, saved: Filled<GroupPaymentData> = {}, isLocked = false) => {
    open = { terms, paid, group: saved.group_id ?? null }
    for (const id of ['modal_entry_date', 'modal_bank', bankId(words)]) the<HTMLInputElement>(`#${id}`).disabled = isLocked
    the('#modal_locked').hidden = !isLocked
    the('#paymentTitle').textContent = paid.name
    the('#paymentNumber').textContent = [terms.says, paid.number, paid.less].filter(Boolean).join(' · ')
    the('#modal_credit').textContent = isPlain() ? String(paid.due) : money(paid.due)
    put('modal_cash', saved.in_cash)
    put('modal_bank', saved.in_bank)
    const discount = (terms.discount && saved.discount) || 0
    if (words.discount) put('modal_discount', discount, discount.toFixed(2))
    await popup.fill(terms, saved)
    sayBalance()
    the('#modal_receipt').hidden = !(terms.paper && open.group)
    await popup.open('modal_cash', !open.group)
  }
}
