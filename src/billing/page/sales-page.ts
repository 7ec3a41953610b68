// The Sales page for the subsystems that add to it: their `billing.addon.ts` gets a sales bill.
import type { hook } from '../../toolkit/page/hook.ts'
import type { PaymentPopup } from '../../trade/page/payment-popup.ts'
import { type EnterParty, tradePage } from '../../trade/page/trade-page.ts'
import type { SaleBill } from './sale.ts'

export const salesPage = tradePage as unknown as ReturnType<typeof hook<{ bill: SaleBill; payment: PaymentPopup; enterParty: EnterParty }>>
