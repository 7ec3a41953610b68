// What other subsystems do on the page of a document begins here: their `SCREEN.addon.ts` listens, and gets the bill and its payment before the user does.
// Where it serves several pages it is a module, with a short add-on file for each.
import { hook } from '../../toolkit/page/hook.ts'
import type { Bill } from './bill.ts'
import type { PaymentPopup } from './payment-popup.ts'
import type { showQuickParty } from './quick-party.ts'

/** Opens the pop-up for a new party; answers what was saved. */
export type EnterParty = ReturnType<typeof showQuickParty>

export const tradePage = hook<{ bill: Bill; payment?: PaymentPopup; enterParty: EnterParty }>()
