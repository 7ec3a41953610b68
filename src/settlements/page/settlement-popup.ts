// Has what both pop-ups for later payments share: how a payment is refused, saved and taken back, and the keys between the boxes. `pay-one.ts` is the pop-up for
// a single document, `pay-several.ts` spreads an amount over several. What differs between kinds of documents is in their `Terms`.
import { payingBank } from '../../organisation/page/banks.ts'
import { entryDay } from '../../toolkit/page/another-day.ts'
import { BankRef } from '../../toolkit/page/bank-ref.ts'
import { usable } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ignoreSecondPress, keysWaitFor } from '../../toolkit/page/type-ahead.ts'
import { ui, unbroken } from '../../toolkit/page/ui.ts'
import type { Markup } from '../../toolkit/rules/html.ts'
import type { Received } from '../../toolkit/rules/received.ts'
import type { FullSettlement } from '../../trade/operations.ts'
import type { DebtorPayment, Group, GroupPaymentData, SettlementGroupData } from '../operations.ts'
import { type ReceiptEffect, takeBackText } from '../rules/taken-back.ts'
import '../../trade/page/money-boxes.css'
import '../../trade/page/payment-popup.css'
import './settlement-popup.css'

/** A message to the user. `icon` null: it has no sign. */
export type Message = [title: string, text?: string | Markup, icon?: 'warning' | 'error' | 'info' | null]
/**
 * How a save ended: `why` is the reason of a failure and `title` stands above it. After a success, `says` is a message that the user confirms. `group` is the
 * saved payment's id, where the kind prints receipts.
 */
type Outcome = { success: boolean; why?: string; group?: number; title?: string; says?: Message }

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
  /** The amount was spread over the party's open documents, though it may have paid only one. */
  settles?: boolean
}

/** What both pop-ups ask a kind of documents. */
interface SharedTerms {
  /** A text below the party's name, before the document's number. */
  says?: string
  /** True when a part of the amount due can be waived. */
  discount: boolean
  /**
   * Set when money beyond the amount due becomes the party's advance, once the user agrees. `beyond` is the question's word for the amount due, and `no` the
   * answer that goes back.
   */
  advance?: { beyond: string; no: string }
  /** The messages when a payment lacks its date or its bank account. */
  lacks?: { date: string; bank?: string }
  /** The title above the reason why a payment wasn't saved. */
  unsaved?: string
  /** The text while the payment is on its way, instead of the usual one. */
  saving?: string
  /** The notice after a save, instead of the pop-up's own. */
  done?: Notice
  /** Prints receipts: `saved` right after a save, instead of a notice, and `again` for one document of a saved payment. */
  paper?: { saved: (payment: SavedPayment) => unknown; again: (id: number, group: number) => unknown }
  /** Called when a payment is refused; without it the pop-up's `changed`. */
  refused?: () => unknown
  /** For a saved payment: false when another PC has taken it back since it was opened, or has changed it and the user doesn't want to replace that. */
  mayReplace?: () => Promise<boolean>
}

/** How a single document of a kind is paid. */
export interface TermsForOne extends SharedTerms {
  /** Returns the error when the payment can't be saved. `id`: the document's id. */
  refusesOne: (due: number, paid: number, discount: number, id: number) => Message | undefined
  payOne: (payment: OnePayment) => Promise<Outcome>
  /** Reads a saved payment. Without it, a payment can't be taken back by correcting it to 0. */
  savedOne?: (group_id: number, id: number) => Promise<Group<GroupPaymentData>>
  /** True when a payment in cash alone needs no bank account. */
  cashAlone?: true
  /** True when Ctrl+D and Ctrl+F only move what is typed between cash and bank: empty boxes stay empty. */
  fillsNothing?: true
}

/** How several documents of a kind are paid at once. */
export interface TermsForSeveral extends SharedTerms {
  /** Returns the error when the payment can't be saved. `spread` is the part of the amount that the documents take. */
  refusesMany?: (amount: number, spread: number) => Message | undefined
  /** Returns the error when the user has typed wrong shares. */
  refusesShares?: (amount: number, shares: readonly { due: number; amount: number }[]) => Message | undefined
  /** The word for the documents in messages: "invoices". */
  selected: string
  /** True when the server decides which dates it accepts: the pop-up then also sends a later day than today, or none. */
  anyDate?: true
  /** The word for documents that are selected already, when it is another one. */
  chosen?: string
  payMany: (settlement: FullSettlement, bills: PaidBill[]) => Promise<Outcome>
  /** Reads a saved payment. Without it, a payment can't be taken back by correcting it to 0. */
  groupPayment?: (group_id: number) => Promise<Group<SettlementGroupData>>
}

/** How a kind of documents is settled: what is allowed, what the user reads, and how a payment is saved. */
export interface Terms extends TermsForOne, TermsForSeveral {}

/** A notice after a save. `lasts`: for how many milliseconds it stays, where that isn't the usual time. */
export type Notice = [title: string, text?: string, lasts?: number]

export interface PopupWords {
  /** The word for what is saved. */
  word: 'receipt' | 'payment'
  /** The word for a document: "Bill". */
  entry: string
  /** The label of the box for a discount. Without it there is no such box. */
  discount?: string
  /** Enter leads from the date to the amount. The cursor begins in the date of a new payment, or of a saved one that is corrected. */
  datedFirst?: 'new' | 'saved'
  /** True when a new payment begins with the active bank account, and not with that of the payment before. */
  bankAnew?: true
  /** True when the active bank account takes the place of a saved one that was deleted. */
  replacesBank?: true
}

/** What the boxes of a pop-up begin with: a saved payment with its id, or amounts for a new one. */
export type Filled<Payment> = Partial<Payment> & { group_id?: number }

/** What the user has typed, and how it is checked and saved. */
export interface TypedPayment {
  terms: SharedTerms
  /** True when the date may be empty. */
  anyDate?: boolean
  /** True when the user is told of all other errors before a missing date. */
  datedLast?: boolean
  /** Returns the error when the payment can't be saved. */
  whyNot: () => Promise<Message | undefined>
  /** The money that no document takes. */
  extra: number
  send: () => Promise<Outcome>
  /** For the receipt: the money, the party's name, and the documents. */
  paid: Omit<SavedPayment, 'group' | 'entry_date' | 'remarks'>
  /** Set when a saved payment was corrected to 0, so that it is taken back. `readEffect` reads what it still settles; undefined when it is gone. */
  takesBack?: { group: number; readEffect: () => Promise<ReceiptEffect | undefined> }
}

interface PopupParts {
  modal: HTMLElement
  /** The ids of its boxes. Wages have no remarks. */
  boxes: { date: string; bank: string; remarks?: string }
  words: PopupWords
  /** Returns true while a part of the amount is paid by bank. Without it, the bank account is always needed. */
  byBank?: () => boolean
  /** The notice after a save, unless the kind has its own. */
  savedNotice: Notice
  /** Returns what the user has typed, when the save button is pressed. */
  readTyped: () => TypedPayment
  /** Called after each save, and when one is refused without `refused`; when a saved payment was taken back, with that payment's id. */
  changed: (takenBackId?: number) => unknown
}

const refuse = (...[title, text = '', icon = 'warning']: Message) => ui.alert(title, text, icon)

/**
 * Makes a pop-up for later payments work: its save button, its keys, and the boxes for date, bank account and remarks. Returns functions that fill and read
 * these boxes. `open` shows the pop-up and resolves when it closes.
 */
export function settlementPopup({ modal, boxes, words, byBank, savedNotice: notice, readTyped, changed }: PopupParts) {
  const date = the<HTMLInputElement>(`#${boxes.date}`)
  const remarks = boxes.remarks ? the<HTMLTextAreaElement>(`#${boxes.remarks}`) : undefined
  const bank = the<HTMLSelectElement>(`#${boxes.bank}`)
  const banks = payingBank(bank, byBank)
  const dated = () => ({ entry_date: date.value, remarks: remarks?.value.trim() ?? '' })
  for (const amount of modal.querySelectorAll<HTMLElement>('[data-inr-amt]')) amount.dataset.inrAmt = 'rupees'
  /** The box into which the user has typed the last amount. After a failed save, the cursor is there, unless the bank account was missing. */
  let typedIn: HTMLElement
  let lacksBank = false
  modal.addEventListener('input', ({ target }) => (target as Element).matches('[data-inr-amt]') && (typedIn = target as HTMLElement))

  const content = the('.modal-content', modal)
  /** Covers the pop-up while a payment is on its way. Keys still wait for the next party. */
  function covered<T>(sending: Promise<T>, textContent = 'Please wait...') {
    const cover = Object.assign(document.createElement('p'), { className: 'sending', textContent })
    content.append(cover)
    return sending.finally(() => cover.remove())
  }

  /** Saves a payment and tells the user how that ended. Where the kind allows `extra` money, the user is asked first. */
  async function save({ terms, whyNot, extra, send, paid }: TypedPayment) {
    const wrong = await whyNot()
    if (wrong) return refuse(...wrong)
    if (terms.advance && extra > 0) {
      const { beyond, no } = terms.advance
      const text = `₹${extra.toFixed(2)} more than the ${beyond} will be added to the customer's advance. Do you want to continue?`
      ignoreSecondPress() // it would take a slip of the finger for meant
      if (!(await ui.ask({ title: 'Extra Amount Found', text, yes: 'Yes, Continue', no }))) return
    }
    if (terms.mayReplace && !(await terms.mayReplace())) return
    const { success, why, group, says, title = terms.unsaved ?? 'Not Saved' } = await covered(send(), terms.saving)
    if (!success) {
      ;(terms.refused ?? changed)() // the documents may have been paid at another counter
      return refuse(title, why || 'The server gave no reason.', 'error')
    }
    closeModal(modal)
    if (terms.paper && group) void terms.paper.saved({ ...paid, group, ...dated() })
    else if (says) await refuse(...says)
    else {
      const [title, text = '', lasts = text ? 1500 : 1200] = terms.done ?? notice
      ui.toast(title, 'success', text, lasts)
    }
    changed()
  }

  /** Takes back a saved payment, once the user agrees. Reads it again afterwards, as some servers report success and keep it. */
  async function takeBack({ group, readEffect }: NonNullable<TypedPayment['takesBack']>, { terms, send }: TypedPayment) {
    const { word, entry } = words
    const now = await readEffect()
    if (now?.isMatched) return refuse('Not Saved', `The bank has confirmed this ${word}. Unmatch it there first.`, 'error')
    if (now) {
      const question = {
        title: `Take back this ${word}?`,
        text: takeBackText(word, entry, now),
        yes: 'Yes, take it back',
        no: 'No, keep it',
        loses: true,
        startsOnNo: true,
      }
      if (!(await ui.ask(question))) return
      const { success, why } = await covered(send())
      if (!success) {
        ;(terms.refused ?? changed)() // without an answer it may be taken back all the same
        return refuse('Not Saved', why || 'The server gave no reason.', 'error')
      }
      const isKept = await readEffect().catch(() => undefined) // without an answer the server is believed
      if (isKept) return refuse('Not Taken Back', `The server has kept this ${word} as it was.`, 'error')
    }
    closeModal(modal)
    ui.toast(`The ${word} is taken back`, 'success', '', 1500)
    changed(group)
  }

  const pressed = once(async () => {
    lacksBank = false
    const payment = readTyped()
    if (!date.value && !payment.anyDate) {
      const wrong = payment.datedLast ? await payment.whyNot() : undefined
      if (wrong) return refuse(...wrong)
      const { lacks } = payment.terms
      await (lacks ? refuse(lacks.date) : refuse('Error', 'Please select payment date', 'error'))
      return date.focus()
    }
    content.inert = true
    try {
      await unbroken(payment.takesBack ? takeBack(payment.takesBack, payment) : save(payment))
    } catch (error) {
      await refuse('Not Saved', (error as Error).message, 'error')
    } finally {
      content.inert = false
      if (isOpen(modal.id)) {
        const at = lacksBank ? bank : typedIn
        at.focus()
        if (at instanceof HTMLInputElement) at.select()
      }
    }
  })
  // What is typed during a save is for the next party, and not for the one that is marked in the list.
  the('[data-kbd=save]', modal).addEventListener('click', () => void keysWaitFor(pressed(), { ignoresRepeat: true }))
  addFieldKeys(modal, words.datedFirst ? date : undefined)
  if (words.datedFirst !== 'saved') date.addEventListener('focus', () => date.showPicker()) // a correction that begins there mostly keeps its date

  return {
    /** Returns date, remarks, bank account and the bank's reference, as they are sent. `in_bank`: the part of the amount that is paid by bank. */
    entered: (in_bank: number) => ({ ...dated(), org_bank_id: Number(bank.value), bank_ref_no: BankRef.forSave(bank, in_bank) }),
    /** Returns the error when the payment needs a bank account and none is chosen. `title`: the message, where it isn't the usual one. */
    async missingBank(byBank: boolean, title?: string): Promise<Message | undefined> {
      const missing = bank.disabled ? undefined : await banks.missing(byBank, title === undefined ? undefined : { title, text: '' })
      lacksBank = missing !== undefined && 'at' in missing
      return missing && [missing.title, missing.text]
    },
    /** Fills in date, remarks and bank account, and hides the box for a discount where the kind has none. */
    async fill({ discount }: SharedTerms, saved: Filled<Pick<GroupPaymentData, 'entry_date' | 'remarks' | 'bank_ref_no' | 'org_bank_id'>>) {
      modal.querySelector('.waives')?.toggleAttribute('hidden', !discount)
      date.value = saved.entry_date || entryDay()
      date.toggleAttribute('data-saved', saved.group_id !== undefined)
      if (remarks) remarks.value = saved.remarks ?? ''
      if (saved.bank_ref_no === undefined) BankRef.reset(bank)
      else BankRef.set(bank, saved.bank_ref_no)
      if (!saved.org_bank_id) return void (words.bankAnew && banks.usual().then(active => (bank.value = active)))
      await keysWaitFor(banks.choose(saved.org_bank_id)) // the pop-up isn't open yet: the first digits of a typed amount would be lost
      if (words.replacesBank && !bank.value && !bank.disabled) bank.value = await banks.usual()
    },
    /**
     * Opens the pop-up, and ends when it closes. `amount`: the id of the box for the amount, where the user begins. Without it, the cursor is on the save button,
     * and Escape doesn't close the pop-up. `isNew`: the payment isn't saved yet.
     */
    async open(amount: string | undefined, isNew: boolean) {
      typedIn = the(amount ? `#${amount}` : '[data-kbd=save]', modal)
      const closed = openModal(modal, { stays: !amount })
      const first = amount && words.datedFirst === (isNew ? 'new' : 'saved') && !date.disabled ? date : typedIn
      first.focus()
      if (first !== date && first instanceof HTMLInputElement) first.select()
      await closed
    },
  }
}

/**
 * Adds the keys that move the cursor from field to field in a pop-up: Enter, which still presses buttons, and the arrow keys, in text boxes too. `first`: the
 * date, where it comes before the other fields.
 */
function addFieldKeys(modal: HTMLElement, first: HTMLInputElement | undefined) {
  /** Returns the field after `now`, or before it if `by` is -1. Enter passes by the buttons that close the pop-up, and by Cash and Bank. */
  function beside(now: HTMLElement, by: 1 | -1, isEnter = false) {
    const stops = [...modal.querySelectorAll<HTMLElement>('input, select, textarea, button')].filter(
      stop => stop === now || (stop.tabIndex >= 0 && usable(stop) && !(isEnter && stop.matches('[data-bs-dismiss], .tab'))),
    )
    if (first) stops.sort((before, after) => Number(after === first) - Number(before === first))
    return stops.at((stops.indexOf(now) + by) % stops.length)
  }
  const goBy = (by: 1 | -1, isEnter?: boolean) => () => {
    const next = beside(document.activeElement as HTMLElement, by, isEnter)
    next?.focus()
    if (next instanceof HTMLTextAreaElement || (next instanceof HTMLInputElement && next.type !== 'date' && next.type !== 'checkbox')) next.select()
  }
  focusFlow(`#${modal.id}`, [
    {
      at: 'input, select, textarea',
      Enter(now) {
        if (now instanceof HTMLInputElement && now.type === 'checkbox') {
          const before = now.checked
          now.click()
          if (now.checked === before) return // the page has refused the tick
        }
        return beside(now, 1, true)
      },
    },
  ])
  const when = () => isOpen(modal.id) && modal.contains(document.activeElement)
  the('input[type=date]', modal).addEventListener('daypicked', goBy(1, true)) // picking a day from the calendar leads on, as Enter does
  addKeys([...['ArrowDown', 'ArrowRight'].map(key => ({ key, when, act: goBy(1) })), ...['ArrowUp', 'ArrowLeft'].map(key => ({ key, when, act: goBy(-1) }))])
}
