// The Sales page for the subsystems that add to it: their `billing.addon.ts` gets a sales bill.
import { type Opened, tradePage } from '../../trade/page/trade-page.ts'
import type { SaleBill } from './sale.ts'

export type OpenedSale = Omit<Opened, 'bill' | 'payment'> & { bill: SaleBill; payment: NonNullable<Opened['payment']> }

export const salesPage = tradePage as unknown as { on: (add: (opened: OpenedSale) => void) => void }
