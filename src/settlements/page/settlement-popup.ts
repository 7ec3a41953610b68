// Enters receipts and payments for documents that were saved earlier. There are two pop-ups: one for a single document, paid in cash and by bank, and one that
// spreads an amount over several. What differs between kinds of documents is in their `Terms`.
import { payingBank } from '../../organisation/page/banks.ts'
import { BankRef } from '../../toolkit/page/bank-ref.ts'
import { usable } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui, unbroken } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { compareMoney, grouped, money, toPaise } from '../../toolkit/rules/inr.ts'
import type { Received } from '../../toolkit/rules/received.ts'
import type { FullSettlement } from '../../trade/operations.ts'
import { moneyBoxes } from '../../trade/page/money-boxes.ts'
import { receivedIn } from '../../trade/rules/money-split.ts'
import type { DebtorPayment, Group, GroupPaymentData, SettlementGroupData } from '../operations.ts'
import { type HeldByGroup, heldByMany, heldByOne, whatFollows } from '../rules/taken-back.ts'
import { type DueBill, type SpreadWords, spreadTable } from './spread-table.ts'
import '../../trade/page/payment-popup.css'
import './settlement-popup.css'

/** A message to the user. */
type Said = [title: string, text?: string | Markup, icon?: 'warning' | 'error' | 'info']
/**
 * How a save ended: `why` is the reason of a failure and `title` stands above it. After a success, `says` is a message that the user confirms. `group` is the
 * saved payment's id, where the kind prints receipts.
 */
type Outcome = { success: boolean; why?: string; group?: number; title?: string; says?: Said }

export interface OnePayment extends Omit<DebtorPayment, 'acc_id' | 'cus_id'> {
  id: number
  /** The id of the party, or of an expense's head. */
  party: number
}

/** A document, and the `amount` that a payment gave to it. */
export interface PaidBill {
  id: number
  number: string
  amount: number
}
/** A saved payment, as its receipt is printed. */
export interface SavedPayment extends Received {
  group: number
  name: string
  entry_date: string
  remarks: string
  bills: PaidBill[]
}

/** How a kind of documents is settled: what is allowed, what the user reads, and how a payment is saved. */
export interface Terms {
  /** A text below the party's name, before the document's number. */
  says?: string
  /** True when a part of the amount due can be waived. */
  discount: boolean
  /** True when more money than is due becomes the party's advance, once the user agrees. */
  asks?: true
  /** Return the error when a payment for one document, or for several, can't be saved. */
  refusesOne: (due: number, paid: number, discount: number) => Said | undefined
  refusesMany?: (amount: number, spread: number) => Said | undefined
  /** Returns the error when the user has typed wrong shares. */
  refusesShares?: (amount: number, shares: readonly { due: number; amount: number }[]) => Said | undefined
  /** The word for the documents in messages: "invoices". */
  selected: string
  /** The word for documents that are selected already, when it is another one. */
  chosen?: string
  /** The message when no document is open. */
  nothing: Said
  /** The messages when a payment lacks its date or its bank account. */
  lacks?: { date: string; bank: string }
  /** The title above the reason why a payment wasn't saved. */
  unsaved?: string
  /** The message after a save, instead of the pop-up's own. */
  done?: string
  payOne: (payment: OnePayment) => Promise<Outcome>
  payMany: (settlement: FullSettlement, bills: PaidBill[]) => Promise<Outcome>
  /** Read a saved payment. They are needed for taking back one that is corrected to 0. */
  savedOne?: (group_id: number, id: number) => Promise<Group<GroupPaymentData>>
  groupPayment?: (group_id: number) => Promise<Group<SettlementGroupData>>
  /** Prints receipts: `saved` right after a save, instead of a notice, and `again` for one document of a saved payment. */
  paper?: { saved: (payment: SavedPayment) => unknown; again: (id: number, group: number) => unknown }
}

export interface PopupWords extends SpreadWords {
  /** The word for what is saved. */
  word: 'receipt' | 'payment'
  amount: string
  mode: string
  discount: string
  saved: [title: string, text?: string]
  /** True when the cursor begins in the date of a new payment, and Enter leads on to the amount. */
  datedFirst?: true
  /** True when a new payment begins with the active bank account, and not with that of the payment before. */
  bankAnew?: true
  /** True when documents are only paid one by one, without remarks. */
  alone?: true
  /** Set when the amount is fixed and the user only spreads it. The pop-up then closes only by its buttons, and has another one beside them, `other`. */
  fixed?: {
    title: string
    date: string
    undated: string
    noBank: string
    beyond: string
    save: string
    note: string
    other: { label: string; title: string; act: () => unknown }
  }
}

/** The document that a payment is for. */
export interface DueDocument {
  id: number
  number: string
  name: string
  party: number
  due: number
  less?: string
}

const boxes = moneyBoxes({ cash: 'modal_cash', bank: 'modal_bank' })
const box = (id: string) => the<HTMLInputElement>(`#${id}`)
const amountIn = (id: string) => toPaise(Number(box(id).value) || 0)
const put = (id: string, amount = 0) => void (box(id).value = amount ? amount.toFixed(2) : '')

const foot = (
  text: string,
  id: string,
  more?: Markup,
  close = html`Close<span class="key">ESC</span>`,
) => html`<div class="modal-footer"><p id="${id}" aria-live="polite"></p>${more}
  <button type="button" class="btn btn-quiet" data-bs-dismiss="modal">${close}</button>
  <button type="button" class="btn btn-primary" data-kbd="save">${text}<span class="key">ALT+S</span></button></div>`
const dateBox = (id: string, label = 'Date') =>
  html`<div class="short"><label for="${id}">${label}</label><input type="date" class="form-control" id="${id}" data-until-today></div>`
const discountBox = (id: string, name: string) =>
  html`<div class="short waives"><label for="${id}">${name}</label><input class="form-control amount" id="${id}" inputmode="decimal" autocomplete="off" data-inr-amt></div>`
const bankBox = (id: string) => html`<div class="grow"><label for="${id}">Bank account</label><select class="form-select" id="${id}"></select></div>`
const remarksBox = (id: string) => html`<input class="form-control" id="${id}" placeholder="Remarks" aria-label="Remarks" autocomplete="off">`

/**
 * Opens a pop-up with the cursor in the box `first`, and ends when it closes. Without `first`, the cursor is on the save button, and Escape doesn't close the
 * pop-up.
 */
async function opened(modal: HTMLElement, first?: string) {
  const closed = openModal(modal, { stays: !first })
  if (!first) the('[data-kbd=save]', modal).focus()
  else {
    box(first).focus()
    if (box(first).type === 'date') box(first).showPicker()
    else box(first).select()
  }
  await closed
}

const refuse = (...[title, text = '', icon = 'warning']: Said) => ui.alert(title, text, icon)

/**
 * Adds the pop-ups in which receipts or payments are entered. Returns `openOne` for a single document, `openMany` for several, and `close`, which closes the
 * pop-up for several. `changed` is called after each save; when a saved payment was taken back, with that payment's id.
 */
export function settlementPopup({ words, changed }: { words: PopupWords; changed: (gone?: number) => unknown }) {
  const { fixed } = words
  let terms: Terms
  const table = spreadTable(words, { amount: () => amountIn('fs_amount'), discount: () => amountIn('fs_discount') }, () => several?.sayOutcome())
  the('#page').insertAdjacentHTML(
    'beforeend',
    html`<div class="modal pay" id="paymentModal" tabindex="-1" aria-labelledby="paymentTitle"><div class="modal-dialog"><div class="modal-content">
      <div class="pay-head"><div><h2 class="modal-title" id="paymentTitle"></h2><span class="muted" id="paymentNumber"></span></div>
        <div class="amount"><span>Outstanding</span><span class="pay-total">₹ <output id="modal_credit"></output></span></div></div>
      <div class="modal-body">${boxes.markup}
        <div class="box-line">${discountBox('modal_discount', words.discount)}${dateBox('modal_entry_date')}${bankBox('bankDropdown')}</div>
        <p class="muted" id="modal_locked" hidden><i class="bi bi-lock"></i> The bank has confirmed this payment: its date, bank amount and account stay as they are.</p>
        ${words.alone ? '' : remarksBox('modal_remarks')}</div>
      ${foot('Save', 'modal_hint', html`<button type="button" class="btn btn-quiet" id="modal_receipt" hidden>Receipt</button>`)}</div></div></div>
    ${
      !words.alone &&
      html`<div class="modal pay settle" id="fullSettlementModal" tabindex="-1" aria-labelledby="settleTitle"><div class="modal-dialog"><div class="modal-content">
      <div class="pay-head"><div><h2 class="modal-title" id="settleTitle"></h2><span class="muted">${fixed?.title ?? 'Full Settlement'}</span><span class="muted" id="settleSays"></span></div>
        <label class="pay-typed"><span>${words.amount}</span><span class="pay-total">₹ <input id="fs_amount" inputmode="decimal" autocomplete="off" data-inr-amt${fixed && html` readonly tabindex="-1"`}></span></label>
        ${fixed && html`<button type="button" class="btn-close" data-bs-dismiss="modal" tabindex="-1" aria-label="Cancel"></button>`}</div>
      <div class="modal-body"><div class="box-line">${discountBox('fs_discount', words.discount)}${dateBox('fs_date', fixed?.date)}
          <div><label id="fs_mode">${words.mode}</label><div class="tabs" role="group" aria-labelledby="fs_mode"><button type="button" class="tab" id="modeCash">Cash<span class="key">CTRL+D</span></button><button type="button" class="tab" id="modeBank">Bank<span class="key">CTRL+F</span></button></div></div>
          ${bankBox('fs_bankDropdown')}</div>
        ${table.markup}${fixed ? html`<p class="muted">${fixed.note}</p>` : remarksBox('fs_remarks')}</div>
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
    }`.text,
  )
  const one = the('#paymentModal')

  // ---- what both have: date, bank, remarks, and the group that is opened again

  const faceOf = (modal: HTMLElement, date: string, bankId: string, remarks?: string, byBank?: () => boolean) => {
    const bank = the<HTMLSelectElement>(`#${bankId}`)
    const banks = payingBank(bank, byBank)
    return {
      modal,
      bank,
      banks,
      group: null as number | null,
      party: 0,
      async fill(party: number, group: number | null, saved: Partial<GroupPaymentData | SettlementGroupData> = {}) {
        Object.assign(this, { party, group })
        box(date).value = saved.entry_date || today(new Date())
        box(date).toggleAttribute('data-saved', group !== null)
        if (remarks) box(remarks).value = saved.remarks ?? ''
        if (saved.bank_ref_no === undefined) BankRef.reset(bank)
        else BankRef.set(bank, saved.bank_ref_no)
        if (!saved.org_bank_id) return void (words.bankAnew && banks.usual().then(active => (bank.value = active)))
        await banks.usual()
        bank.value = String(saved.org_bank_id)
        if (words.alone && !bank.value && !bank.disabled) bank.value = await banks.usual() // the saved account was deleted
      },
      entered: () => ({ entry_date: box(date).value, remarks: remarks ? box(remarks).value.trim() : '' }),
    }
  }
  const single = faceOf(one, 'modal_entry_date', 'bankDropdown', words.alone ? undefined : 'modal_remarks', () => boxes.goesBy('bank'))
  type Face = typeof single

  /** Saves a payment and tells the user how that ended. Where the kind allows an `excess` over the bills, the user is asked first. */
  async function send(face: Face, excess: number, save: () => Promise<Outcome>, payment: Omit<SavedPayment, 'group' | 'entry_date' | 'remarks'>) {
    const text = `₹${excess.toFixed(2)} more than the ${fixed?.beyond ?? 'outstanding amount'} will be added to the customer's advance. Do you want to continue?`
    if (terms.asks && excess > 0 && !(await ui.ask({ title: 'Extra Amount Found', text, yes: 'Yes, Continue', no: fixed ? 'Cancel' : 'No, Let Me Fix It' })))
      return
    const { success, why, group, says, title = terms.unsaved ?? 'Not Saved' } = await save()
    if (!success) return refuse(title, why || 'The server gave no reason.', 'error')
    const { entry_date, remarks } = face.entered()
    closeModal(face.modal)
    if (terms.paper && group) {
      void terms.paper.saved({ ...payment, group, entry_date, remarks })
      return changed()
    }
    if (says) {
      await refuse(...says)
      return changed()
    }
    const [done, more] = face === single || fixed ? words.saved : ['Done', '']
    ui.toast(terms.done ?? done, 'success', more, 1500)
    changed()
  }

  /** Takes back a saved payment, once the user agrees. Reads it again afterwards, as some servers report success and keep it. */
  async function takeBack(face: Face, held: () => Promise<HeldByGroup | undefined>, save: () => Promise<Outcome>) {
    const { word, entry } = words
    const now = await held()
    if (now?.isMatched) return refuse('Not Saved', `The bank has confirmed this ${word}. Unmatch it there first.`, 'error')
    if (now) {
      const question = { title: `Take back this ${word}?`, text: whatFollows(word, entry, now), yes: 'Yes, take it back', no: 'No, keep it', loses: true }
      if (!(await ui.ask(question))) return
      const { success, why } = await save()
      if (!success) return refuse('Not Saved', why || 'The server gave no reason.', 'error')
      if (await held()) return refuse('Not Taken Back', `The server has kept this ${word} as it was.`, 'error')
    }
    closeModal(face.modal)
    ui.toast(`The ${word} is taken back`, 'success', '', 1500)
    changed(face.group!)
  }

  const saver = (face: Face, check: () => unknown) => {
    const content = the('.modal-content', face.modal)
    const save = once(async () => {
      if (!face.entered().entry_date) {
        const undated = fixed?.undated ?? terms.lacks?.date
        return undated ? refuse(undated) : refuse('Error', 'Please select payment date', 'error')
      }
      const cursor = document.activeElement as HTMLElement
      content.inert = true
      try {
        await unbroken(Promise.resolve(check()))
      } catch (error) {
        await refuse('Not Saved', (error as Error).message, 'error')
      } finally {
        content.inert = false
        if (isOpen(face.modal.id)) cursor.focus()
      }
    })
    the('[data-kbd=save]', face.modal).addEventListener('click', () => void save())
  }

  function use(kind: Terms) {
    terms = kind
    for (const waives of document.querySelectorAll<HTMLElement>('.waives')) waives.hidden = !kind.discount
  }

  // ---- one document

  let paid: DueDocument
  const received = (): Received => ({ in_cash: toPaise(boxes.amount('cash')), in_bank: toPaise(boxes.amount('bank')) })

  function updateModalDiscountHint() {
    const after = toPaise(paid.due - receivedIn(received()) - amountIn('modal_discount'))
    const hint = the('#modal_hint')
    const balance = `Balance after this ₹ ${money(Math.max(after, 0))}`
    hint.textContent = terms.asks ? `Outstanding ₹ ${money(paid.due)} · ${balance}${after < 0 ? ` (₹ ${money(-after)} extra)` : ''}` : balance
    hint.classList.toggle('owed', after < 0 && (!terms.asks || amountIn('modal_discount') > 0))
  }
  for (const id of ['modal_cash', 'modal_bank', 'modal_discount']) box(id).addEventListener('input', updateModalDiscountHint)

  /** Opens the pop-up for one document. `isLocked`: the bank has confirmed the payment, so only its cash and its reference can change. */
  async function openOne(kind: Terms, now: DueDocument, group: number | null = null, saved: Partial<GroupPaymentData> = {}, isLocked = false) {
    use(kind)
    for (const id of ['modal_entry_date', 'modal_bank', 'bankDropdown']) box(id).disabled = isLocked
    the('#modal_locked').hidden = !isLocked
    paid = now
    the('#paymentTitle').textContent = now.name
    the('#paymentNumber').textContent = [kind.says, now.number, now.less].filter(Boolean).join(' · ')
    the('#modal_credit').textContent = money(now.due)
    put('modal_cash', saved.in_cash)
    put('modal_bank', saved.in_bank)
    put('modal_discount', saved.discount)
    await single.fill(now.party, group, saved)
    updateModalDiscountHint()
    the('#modal_receipt').hidden = !(kind.paper && group)
    await opened(one, words.datedFirst && !group ? 'modal_entry_date' : 'modal_cash')
  }

  saver(single, async () => {
    const money_ = received()
    const sum = receivedIn(money_)
    const discount = amountIn('modal_discount')
    const payment = { id: paid.id, party: paid.party, ...money_, discount, ...single.entered(), group_id: single.group }
    const bank = { org_bank_id: Number(single.bank.value), bank_ref_no: BankRef.forSave(single.bank, money_.in_bank) }
    const save = () => terms.payOne({ ...payment, ...bank })
    const { savedOne } = terms
    if (single.group && savedOne && [money_.in_cash, money_.in_bank, discount].every(amount => amount === 0))
      return takeBack(single, async () => heldByOne(await savedOne(single.group!, paid.id), paid.number), save)
    const noBank = !single.bank.disabled && (await single.banks.missing(money_.in_bank > 0, terms.lacks && { title: terms.lacks.bank, text: '' }))
    if (noBank) return refuse(noBank.title, noBank.text)
    const why = money_.in_cash < 0 || money_.in_bank < 0 ? (['Invalid Amount'] as Said) : terms.refusesOne(paid.due, sum, discount)
    if (why) return refuse(...why)
    const bills = [{ id: paid.id, number: paid.number, amount: sum }]
    return send(single, toPaise(sum - paid.due), save, { ...money_, name: paid.name, bills })
  })

  the('#modal_receipt').addEventListener('click', () => void terms.paper?.again(paid.id, single.group!))

  boxes.placed({
    isUsed: () => isOpen(one.id),
    fill(way) {
      if (box('modal_bank').disabled) return false
      const whole = receivedIn(received()) || toPaise(paid.due - amountIn('modal_discount'))
      if (whole <= 0) return false
      for (const other of boxes.names) boxes.box(other).value = other === way ? whole.toFixed(2) : ''
      updateModalDiscountHint()
    },
  })

  // ---- several documents

  function severalFace() {
    const many = the('#fullSettlementModal')
    const spread = faceOf(many, 'fs_date', 'fs_bankDropdown', fixed ? undefined : 'fs_remarks')
    table.placed()

    let mode: 'cash' | 'bank' = 'cash'
    /** How a saved settlement was split into cash and bank. Kept until the user changes the amount or chooses another way. */
    let mixed: Received | undefined

    function setMode(chosen: typeof mode) {
      if (mode !== chosen) mixed = undefined
      mode = chosen
      the('#modeCash').classList.toggle('active', mode === 'cash')
      the('#modeBank').classList.toggle('active', mode === 'bank')
      spread.bank.disabled = mode === 'cash'
      spread.bank.closest<HTMLElement>('.grow')!.classList.toggle('unused', mode === 'cash')
    }
    the('#modeCash').addEventListener('click', () => setMode('cash'))
    the('#modeBank').addEventListener('click', () => setMode('bank'))
    for (const id of ['fs_amount', 'fs_discount'])
      box(id).addEventListener('input', () => {
        mixed = undefined
        table.reach()
      })

    function sayOutcome() {
      const { settled, open, sum } = table.outcome()
      const count = (many: number) => `${grouped(many)} ${many === 1 ? words.entry.toLowerCase() : words.entries}`
      const beyond = toPaise(amountIn('fs_amount') - table.given().amount)
      const left = open > 0 ? html`<b>₹ ${money(sum)}</b> stays open on ${count(open)}` : html`nothing stays open`
      the('#fs_outcome').innerHTML =
        html`${settled > 0 ? `${count(settled)} ${settled === 1 ? 'is' : 'are'} settled, ` : ''}${left}${beyond > 0 && html`, <b>₹ ${money(beyond)}</b> is extra`}.`.text
    }

    async function openMany(kind: Terms, name: string, party: number, due: DueBill[], group: number | null = null, saved: Partial<SettlementGroupData> = {}) {
      use(kind)
      the('#settleTitle').textContent = name
      the('#settleSays').textContent = kind.says ?? ''
      put('fs_amount', saved.total_amount)
      put('fs_discount', saved.discount_total)
      setMode(saved.mode || 'cash')
      mixed = saved.in_cash && saved.in_bank ? { in_cash: saved.in_cash, in_bank: saved.in_bank } : undefined
      await spread.fill(party, group, saved)
      table.show(due, kind.paper && group ? id => void kind.paper!.again(id, group) : undefined)
      await opened(many, fixed ? undefined : words.datedFirst && !group ? 'fs_date' : 'fs_amount')
    }

    if (fixed) the('#fs_other').addEventListener('click', () => void fixed.other.act())

    // Without an amount, a bill can't be ticked.
    many.addEventListener(
      'click',
      event => {
        const tick = event.target as HTMLInputElement
        if (!tick.matches('#fs_invoice_body [type=checkbox]') || !tick.checked || amountIn('fs_amount') + amountIn('fs_discount') > 0) return
        event.preventDefault()
        void refuse('Enter amount first')
      },
      true,
    )

    saver(spread, async () => {
      const [amount, discount, given] = [amountIn('fs_amount'), amountIn('fs_discount'), table.given()]
      const [payments, discounts] = [table.parts('amount'), table.parts('discount')]
      const byBank = mode === 'bank' ? amount : 0
      const settlement: FullSettlement = {
        cus_id: spread.party,
        mode,
        amount,
        payments,
        discounts,
        ...spread.entered(),
        group_id: spread.group,
        ...(mixed ?? { in_cash: amount - byBank, in_bank: byBank }),
        org_bank_id: mode === 'bank' ? Number(spread.bank.value) : 0,
        bank_ref_no: BankRef.forSave(spread.bank, byBank),
      }
      const bills = table.paid()
      const save = () => terms.payMany(settlement, bills)
      const { groupPayment } = terms
      if (spread.group && groupPayment && amount === 0 && discount === 0)
        return takeBack(spread, async () => heldByMany(await groupPayment(spread.group!)), save)
      const wrong = terms.refusesShares?.(amount, table.shares())
      if (wrong) return refuse(...wrong)
      if (payments.length + discounts.length === 0) return refuse(`Select ${terms.selected}`)
      if (compareMoney(discount, given.discount) !== 0)
        return refuse(
          'Discount Too High',
          `Only ₹${money(given.discount)} is left unpaid on the selected ${terms.chosen ?? terms.selected} after the amount — the discount can't be more than that.`,
        )
      const why = terms.refusesMany?.(amount, given.amount)
      if (why) return refuse(...why)
      const noBank = mode === 'bank' && amount > 0 && (await spread.banks.missing(true, { title: fixed?.noBank ?? 'Select Bank', text: '' }))
      if (noBank) return refuse(noBank.title, noBank.text)
      const { in_cash, in_bank } = settlement
      const name = the('#settleTitle').textContent!
      return send(spread, toPaise(amount - given.amount), save, { in_cash, in_bank, name, bills })
    })

    return { many, openMany, setMode, sayOutcome }
  }
  const several = words.alone ? undefined : severalFace()

  // ---- keys of both

  const isMany = () => several !== undefined && isOpen(several.many.id)
  addKeys([
    { key: 'Ctrl+D', layer: 'payment', label: 'Cash', when: isMany, act: () => several!.setMode('cash') },
    { key: 'Ctrl+F', layer: 'payment', label: 'Bank', when: isMany, act: () => several!.setMode('bank') },
  ])
  const openFace = () => [one, ...(several ? [several.many] : [])].find(({ id }) => isOpen(id))
  const isDate = (stop: HTMLElement) => stop.matches('[type=date]')
  /** Moves the cursor to the next or the previous field. The arrow keys do so in text boxes, too; Enter still presses buttons. */
  const goBy =
    (by: 1 | -1, isEnter = false) =>
    () => {
      const now = document.activeElement as HTMLInputElement
      if (isEnter && now.matches('button, textarea')) return false
      if (isEnter && now.type === 'checkbox') {
        now.click()
        if (!now.checked && amountIn('fs_amount') + amountIn('fs_discount') <= 0) return
      }
      const stops = [...openFace()!.querySelectorAll<HTMLElement>('input, select, textarea, button')].filter(
        stop => stop === now || (stop.tabIndex >= 0 && usable(stop) && !(isEnter && stop.matches('[data-bs-dismiss]'))),
      )
      if (words.datedFirst) stops.sort((before, after) => Number(isDate(after)) - Number(isDate(before)))
      const next = stops.at((stops.indexOf(now) + by) % stops.length)
      next?.focus()
      if (next instanceof HTMLInputElement && next.type !== 'date' && next.type !== 'checkbox') next.select()
    }
  const when = () => openFace()?.contains(document.activeElement) ?? false
  // Picking a day from the calendar leads on, as Enter does.
  if (words.datedFirst) for (const id of ['modal_entry_date', 'fs_date']) box(id).addEventListener('daypicked', goBy(1))
  addKeys([
    ...['ArrowDown', 'ArrowRight'].map(key => ({ key, when, act: goBy(1) })),
    ...['ArrowUp', 'ArrowLeft'].map(key => ({ key, when, act: goBy(-1) })),
    { key: 'Enter', when, act: goBy(1, true) },
  ])

  return {
    openOne,
    close: () => closeModal(several!.many),
    openMany: (...asked: Parameters<ReturnType<typeof severalFace>['openMany']>) => several!.openMany(...asked),
  }
}
