// The opened Sales page, for the subsystems that add to it in a `billing.addon.ts`.
import { type Opened, tradePage } from '../../trade/page/trade-page.ts'
import type { SaleBill } from './sale.ts'

export type OpenedSale = Omit<Opened, 'bill' | 'payment'> & { bill: SaleBill; payment: NonNullable<Opened['payment']> }

export const salesPage = tradePage as unknown as { on: (add: (opened: OpenedSale) => void) => void }
