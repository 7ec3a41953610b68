// What other subsystems do on the page of a document begins here: their `SCREEN.addon.ts` listens, and gets each bill and its payment before the
// user does. Where it serves several pages it is a module, with a short add-on file for each.
import type { Bill } from './bill.ts'
import type { PaymentPopup } from './payment-popup.ts'
import type { showQuickParty } from './quick-party.ts'

/** Opens the pop-up for a new party; answers what was saved. */
export type EnterParty = ReturnType<typeof showQuickParty>

/** One bill after the other is opened on a page. */
export interface Opened {
  bill: Bill
  payment?: PaymentPopup
  enterParty: EnterParty
}

const addOns: ((opened: Opened) => void)[] = []

export const tradePage = {
  /** What `add` puts on the page at once goes with the bill. Nobody waits for what it asks of the server: that is filled in. */
  on: (add: (opened: Opened) => void) => void addOns.push(add),
  begins(opened: Opened) {
    for (const add of addOns) add(opened)
  },
}
