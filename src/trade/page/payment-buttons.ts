// The buttons of the payment pop-up. Each saves the payment, and then goes on in its own way: to the next document, a printout or an e-way bill.
import { focusQuietly, rendered } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { stopAtWrongBox } from '../../toolkit/page/fields.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { isOpen } from '../../toolkit/page/modals.ts'
import { closeModal } from '../../toolkit/page/open-modal.ts'
import { ui, unbroken } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Due, PaymentProfile } from './payment-popup.ts'

/** A button that saves the payment and goes on from there: to a new bill, a printout, an e-way bill. */
export interface Finish {
  id: string
  label: string
  key?: string
  /** A line on the button about what follows, where that isn't plain. */
  hint?: string
  /** True for the documents that have the button; without it all have. */
  when?(due: Due): boolean
  /** The button saves no payment: the document stays as it is. */
  unpaid?: true
  /** Called before anything is saved; false stops it. */
  before?(): Promise<boolean>
  /** Called after the payment, before the next document. `stays`: this one is still needed. */
  next?(due: Due): unknown
}

interface Around extends Pick<PaymentProfile, 'isBlank' | 'close' | 'reopen' | 'renew'> {
  modal: HTMLElement
  /** Returns the document that is being paid. */
  due(): Due | undefined
  /** Saves the payment as it was entered; false when it can't, and the user was told why. */
  pay(): Promise<boolean>
}

/** When the page was last renewed after a payment. Soon after that, the keys of its buttons may be pressed once more than was needed. */
let renewedAt = Number.NEGATIVE_INFINITY

/**
 * Returns functions for the buttons of the payment pop-up, which has none at first. `offer` adds a button. Call `showFor` for each document: it hides the
 * buttons that the document doesn't have. `finishBy` presses a button, and returns true when the document is paid.
 */
export function paymentButtons({ modal, due, pay, isBlank, close, reopen, renew }: Around) {
  /** The first one is the main button. */
  const buttons: Finish[] = []
  let saving = false
  /** Whether the document is paid, as soon as the latest save tells. */
  let latest = Promise.resolve(false)
  /** Gets the cursor when nothing was saved. */
  let cursor: Element | null = null

  /**
   * Saves the payment by one of the buttons. True when it is paid, as soon as that is known; what follows isn't waited for. `isAlone`: the page does so by
   * itself, and the user still reads the notes of the document's own save.
   */
  async function finish({ id, unpaid, before = async () => true, next = () => {} }: Finish, isAlone = false): Promise<boolean> {
    const paid = due()
    if (saving || !paid || stopAtWrongBox(modal)) return false
    cursor = document.activeElement
    const content = the('.modal-content', modal)
    const busy = (on: boolean) => {
      saving = content.inert = on
      the(`#${id}`).classList.toggle('working', on)
    }
    busy(true)
    if (!isAlone) ui.stepOn()
    close()
    latest = unbroken(
      before()
        .then(isReady => isReady && (unpaid || pay()))
        .catch((error: Error) => ui.alert('Accounts Not Saved', error.message, 'error').then(() => false))
        .finally(() => busy(false)),
    )
    const isPaid = await latest
    if (isPaid) {
      closeModal(modal)
      void goOn(paid, next)
    } else {
      reopen()
      if (cursor instanceof HTMLElement) focusQuietly(cursor)
      if (cursor instanceof HTMLInputElement) cursor.select() // what the user types replaces the wrong amount
    }
    return isPaid
  }
  async function goOn(paid: Due, next: NonNullable<Finish['next']>) {
    const after = await Promise.resolve(paid).then(next).catch(console.error) // the document is saved and paid
    if (after !== 'stays') return void renew().then(() => void (renewedAt = performance.now()))
    reopen()
    const product = the<HTMLInputElement>('#productSearch')
    focusQuietly(rendered(product) ? product : the('#generateInvoiceBtn'))
    product.select()
  }

  const isUsed = () => isOpen(modal.id) && !saving && !document.querySelector('.swal2-container')
  /** Returns a button by its id, if the document on show has it. */
  const buttonOf = (id: string) => buttons.find(button => button.id === id && (!due() || button.when?.(due()!) !== false))

  return {
    /** True while the user can enter the payment: the pop-up is open, nothing is being saved, and no message lies over it. */
    isUsed,
    /** Adds a button that saves the payment. The first one is the pop-up's main button. */
    offer(added: Finish) {
      buttons.push(added)
      const foot = the('.modal-footer', modal)
      const look = foot.childElementCount === 0 ? 'btn-primary' : 'btn-quiet'
      foot.insertAdjacentHTML(
        'afterbegin',
        html`<button type="button" class="btn ${look}" id="${added.id}">${added.label}${added.key && html`<span class="key">${added.key.toUpperCase()}</span>`}${added.hint && html`<small>${added.hint}</small>`}</button>`
          .text,
      )
      the(`#${added.id}`).addEventListener('click', () => void finish(added))
      if (added.key)
        addKeys([
          { key: added.key, layer: 'payment', label: added.label, when: isUsed, act: () => void finish(added) },
          { key: added.key, layer: 'payment', when: () => performance.now() - renewedAt < 3000 && isBlank(), act: () => {} },
        ])
    },
    /** Shows the buttons that the document has, and hides the others. */
    showFor(due: Due) {
      for (const { id, when } of buttons) if (when) the(`#${id}`).hidden = !when(due)
    },
    /** Puts the cursor into this box when the payment that is being saved turns out to be refused. */
    backTo: (box: HTMLElement) => void (cursor = box),
    /** True when the document on show has the button with this id. */
    offers: (id: string) => buttonOf(id) !== undefined,
    /** Presses the button with this id. True when the document is paid. */
    finishBy: async (id: string) => (isUsed() ? finish(buttonOf(id)!) : false),
    /** Saves the payment as the main button does, but the page stays with the document. True when it is paid. `tells`: the customer gets the button's message. */
    finishAndStay: async (tells = false) =>
      saving
        ? latest // the user or another add-on was first
        : isUsed() &&
          finish({
            ...buttons[0]!,
            next(due) {
              if (tells) buttons[0]!.next?.(due)
              return 'stays'
            },
          }),
    /** Presses the main button without the user. */
    finishByMain: () => finish(buttons[0]!, true),
  }
}
