// What other subsystems do on the Sales page begins here: their `billing.addon.ts` listens, and gets the bill and its payment before the user does.
import { hook } from '../../toolkit/page/hook.ts'
import type { Bill } from './bill.ts'
import type { PaymentPopup } from './payment-popup.ts'

export const tradePage = hook<{ bill: Bill; payment: PaymentPopup }>()
