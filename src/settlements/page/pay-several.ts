// The pop-up in which several documents of a party are paid at once, by one amount that is spread over them.
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { closeModal } from '../../toolkit/page/open-modal.ts'
import { html } from '../../toolkit/rules/html.ts'
import { compareMoney, grouped, money, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import type { Received, Share } from '../../toolkit/rules/received.ts'
import type { SettlementGroupData } from '../operations.ts'
import { effectOfMany } from '../rules/taken-back.ts'
import { amountIn, bankBox, dateBox, discountBox, discountIn, foot, put, remarksBox } from './settlement-boxes.ts'
import { type Filled, type Message, type PopupWords, settlementPopup, type TermsForSeveral, type TypedPayment } from './settlement-popup.ts'
import { type DueBill, type SharedBill, type SpreadWords, spreadMarkup, spreadTable, sumOfShares } from './spread-table.ts'

export interface PaySeveralWords extends PopupWords, SpreadWords {
  /** The labels of the amount, and of the buttons Cash and Bank. */
  amount: string
  mode: string
  /** Set when the amount is fixed and the user only spreads it. The pop-up then closes only by its buttons, and has another one beside them, `other`. */
  fixed?: {
    title: string
    /** The labels of the date and of the bank account. */
    date: string
    bank: string
    /** The text of the save button. */
    save: string
    note: string
    other: { label: string; title: string; act: () => unknown }
  }
}

const popupMarkup = (words: PaySeveralWords) => {
  const { amount, discount, mode, fixed } = words
  return html`<div class="modal pay settle" id="fullSettlementModal" tabindex="-1" aria-labelledby="settleTitle"><div class="modal-dialog"><div class="modal-content">
      <div class="pay-head"><div><h2 class="modal-title" id="settleTitle"></h2><span class="muted">${fixed?.title ?? 'Full Settlement'}</span><span class="muted" id="settleSays"></span></div>
        <label class="pay-typed"><span>${amount}</span><span class="pay-total">₹ <input id="fs_amount" inputmode="decimal" autocomplete="off" data-inr-amt${fixed && html` readonly tabindex="-1"`}></span></label>
        ${fixed && html`<button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" aria-label="Cancel"></button>`}</div>
      <div class="modal-body"><div class="box-line">${discountBox('fs_discount', discount)}${dateBox('fs_date', fixed?.date)}
          <div><label id="fs_mode">${mode}</label><div class="tabs" role="group" aria-labelledby="fs_mode"><button type="button" class="tab" id="modeCash">Cash<span class="key">CTRL+D</span></button><button type="button" class="tab" id="modeBank">Bank<span class="key">CTRL+F</span></button></div></div>
          ${bankBox('fs_bankDropdown', fixed?.bank)}</div>
        ${spreadMarkup(words)}${fixed ? html`<p class="muted">${fixed.note}</p>` : remarksBox('fs_remarks')}</div>
      ${
        fixed
          ? foot(
              fixed.save,
              'fs_outcome',
              html`<button type="button" class="btn btn-quiet" id="fs_other" title="${fixed.other.title}">${fixed.other.label}</button>`,
              html`Cancel`,
            )
          : foot('Save settlement', 'fs_outcome')
      }</div></div></div>`
}

/** Returns a sentence that says how many bills are settled, and what stays open: "1 bill is settled, ₹ 300.00 stays open on 2 bills." */
function outcome(bills: readonly SharedBill[], extra: number, { entry, entries }: SpreadWords) {
  const left = bills.map(({ open }) => open).filter(open => open > 0)
  const settled = bills.length - left.length
  const count = (many: number) => `${grouped(many)} ${many === 1 ? entry.toLowerCase() : entries}`
  const open =
    left.length > 0 ? html`<b>₹ ${money(sumOf(left))}</b> stays open on ${count(left.length)}` : html`${settled > 0 ? 'nothing' : 'Nothing'} stays open`
  return html`${settled > 0 ? `${count(settled)} ${settled === 1 ? 'is' : 'are'} settled, ` : ''}${open}${extra > 0 && html`, <b>₹ ${money(extra)}</b> is extra`}.`
}

/** Returns the error when amount and discount can't be saved with these shares. */
function whyNotShared(terms: TermsForSeveral, { amount, discount }: Share, bills: readonly SharedBill[]): Message | undefined {
  const used = sumOfShares(bills)
  const wrong = terms.refusesShares?.(amount, bills)
  if (wrong) return wrong
  if (bills.every(bill => bill.amount <= 0 && bill.discount <= 0)) return [`Select ${terms.selected}`]
  if (compareMoney(discount, used.discount) !== 0)
    return [
      'Discount Too High',
      `Only ₹${money(used.discount)} is left unpaid on the selected ${terms.chosen ?? terms.selected} after the amount — the discount can't be more than that.`,
    ]
  return terms.refusesMany?.(amount, used.amount)
}

/** Makes the buttons Cash and Bank work. Returns functions that choose one of them, and that split an amount accordingly. */
function payingWay() {
  let way: 'cash' | 'bank' = 'cash'
  /** How a saved settlement was split into cash and bank. Kept until the user changes the amount or chooses another way. */
  let mixed: Received | undefined
  const bank = the<HTMLSelectElement>('#fs_bankDropdown')

  function choose(chosen: typeof way) {
    if (way !== chosen) mixed = undefined
    way = chosen
    the('#modeCash').classList.toggle('active', way === 'cash')
    the('#modeBank').classList.toggle('active', way === 'bank')
    bank.disabled = way === 'cash'
    bank.closest<HTMLElement>('.grow')!.classList.toggle('unused', way === 'cash')
  }
  the('#modeCash').addEventListener('click', () => choose('cash'))
  the('#modeBank').addEventListener('click', () => choose('bank'))

  return {
    now: () => way,
    choose,
    /** Chooses the way of a saved settlement, and keeps how it was split. */
    begin({ mode, in_cash, in_bank }: Partial<SettlementGroupData>) {
      choose(mode || 'cash')
      mixed = in_cash && in_bank ? { in_cash, in_bank } : undefined
    },
    /** The amount has changed: from now on all of it goes one way. */
    unmix: () => void (mixed = undefined),
    split: (amount: number): Received => mixed ?? (way === 'bank' ? { in_cash: 0, in_bank: amount } : { in_cash: amount, in_bank: 0 }),
  }
}

/**
 * Adds the pop-up in which several documents are paid at once. `open` resolves when the pop-up closes. `changed` is called after each save. After a payment was
 * taken back, `changed` gets the payment's id.
 */
export function paySeveralPopup(words: PaySeveralWords, changed: (takenBackId?: number) => unknown) {
  const { fixed } = words
  /** The party that pays, and the id of the saved payment that is corrected. */
  let payer: { terms: TermsForSeveral; party: number; name: string; group: number | null }
  the('#page').insertAdjacentHTML('beforeend', popupMarkup(words).text)
  const modal = the('#fullSettlementModal')
  const way = payingWay()
  const whole = (): Share => ({ amount: amountIn('fs_amount'), discount: discountIn('fs_discount') })
  const table = spreadTable(words, whole, bills => {
    the('#fs_outcome').innerHTML = outcome(bills, roundMoney(whole().amount - sumOfShares(bills).amount), words).text
  })

  function typed(): TypedPayment {
    const { terms, party, name, group } = payer
    const { amount, discount } = whole()
    const bills = table.shares()
    const mode = way.now()
    const byBank = mode === 'bank' ? amount : 0
    const given = (part: keyof Share) => bills.flatMap(bill => (bill[part] > 0 ? { acc_id: bill.id, amount: bill[part] } : []))
    const paid = bills.flatMap(({ id, number, amount }) => (amount > 0 ? { id, number, amount } : []))
    const split = way.split(amount)
    const settlement = {
      cus_id: party,
      party_name: name,
      mode,
      amount,
      payments: given('amount'),
      discounts: given('discount'),
      ...popup.entered(byBank),
      group_id: group,
      ...split,
      ...(mode === 'cash' && { org_bank_id: 0 }),
    }
    const { groupPayment } = terms
    return {
      terms,
      anyDate: terms.anyDate,
      datedLast: terms.refusesShares !== undefined,
      whyNot: async () =>
        whyNotShared(terms, { amount, discount }, bills) ?? (byBank > 0 ? popup.missingBank(true, terms.lacks?.bank ?? 'Select Bank') : undefined),
      extra: roundMoney(amount - sumOfShares(bills).amount),
      send: () => terms.payMany(settlement, paid),
      paid: { ...split, name, bills: paid, settles: true },
      takesBack: group && groupPayment && !amount && !discount ? { group, readEffect: async () => effectOfMany(await groupPayment(group)) } : undefined,
    }
  }

  const popup = settlementPopup({
    modal,
    boxes: { date: 'fs_date', bank: 'fs_bankDropdown', remarks: fixed ? undefined : 'fs_remarks' },
    words,
    savedNotice: ['Done'],
    readTyped: typed,
    changed,
  })
  function spreadAnew() {
    way.unmix()
    table.spreadAnew()
  }
  for (const box of modal.querySelectorAll('#fs_amount, #fs_discount')) box.addEventListener('input', spreadAnew)
  if (fixed) the('#fs_other').addEventListener('click', () => void fixed.other.act())
  // Without an amount, a bill can't be ticked.
  modal.addEventListener(
    'click',
    event => {
      const tick = event.target as HTMLInputElement
      if (!tick.matches('#fs_invoice_body [type=checkbox]') || !tick.checked || whole().amount + whole().discount > 0) return
      event.preventDefault()
      void tellFault({ title: 'Enter amount first', at: '#fs_amount' })
    },
    true,
  )
  const when = () => isOpen(modal.id)
  addKeys([
    { key: 'Ctrl+D', layer: 'payment', label: 'Cash', when, act: () => way.choose('cash') },
    { key: 'Ctrl+F', layer: 'payment', label: 'Bank', when, act: () => way.choose('bank') },
  ])

  return {
    /** Opens the pop-up for the documents of a party, in the order in which they are paid. */
    async open(terms: TermsForSeveral, { name, party }: { name: string; party: number }, due: readonly DueBill[], saved: Filled<SettlementGroupData> = {}) {
      const { group_id: group = null, total_amount = 0 } = saved
      payer = { terms, party, name, group }
      the('#settleTitle').textContent = name
      the('#settleSays').innerHTML = html`${fixed && html`₹<b>${money(total_amount)}</b> · `}${terms.says}`.text
      put('fs_amount', total_amount)
      if (group) the<HTMLInputElement>('#fs_amount').value = String(total_amount) // as it was saved: 1250.5
      if (words.discount) put('fs_discount', saved.discount_total)
      way.begin(saved)
      the('#fs_date').toggleAttribute('data-until-today', !terms.anyDate)
      await popup.fill(terms, saved)
      table.show(due, terms.paper && group ? id => void terms.paper!.again(id, group) : undefined)
      await popup.open(fixed ? undefined : 'fs_amount', !group)
    },
    close: () => closeModal(modal),
    /** Divides the typed amount again among the ticked documents. */
    divide: table.divide,
    /** Ticks as many documents from the top as the typed amount can pay, and divides it among them. */
    spreadAnew,
  }
}
