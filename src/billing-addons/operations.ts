// What the counter knows beyond the bill on the screen: the bills beside it, and what its customer had before.
import type { Day } from '../toolkit/rules/calendar.ts'
import { both, read } from '../toolkit/rules/operations.ts'
import type { Kind, Step } from './rules/adjacent.ts'
import type { BuyHistory } from './rules/buy-history.ts'
import type { LastPrice } from './rules/last-price.ts'

/** Whom an earlier walk-in bill named. */
export interface WalkinContact {
  phone: string | null
  name: string | null
  addr: string | null
}

export interface OfCustomer {
  cus_id: number
  /** The bill that is being edited counts as not there. */
  exclude_bill_id: number
}

const nothing: BuyHistory = { summary: { bills: 0, last_days_ago: null }, products: [], bills: [] }

export const billingAddons = {
  getAdjacentInvoice: read<{ id: number } | null, Step & { kind: Kind }>('getAdjacentInvoice_desk', { otherwise: null }),
  /** The newest first. */
  getWalkinContacts: read<WalkinContact[]>('getWalkinContacts_desk', { otherwise: [] }),
  /** `since`: its bills are all from that day on. */
  getPartyBuyHistory: read<BuyHistory, OfCustomer & { since?: Day }, BuyHistory>('getPartyBuyHistory_desk', {
    done: both,
    answer: ({ summary, products, bills }) => ({ summary: summary ?? nothing.summary, products, bills }),
    otherwise: nothing,
  }),
  /** By product. */
  getPartyLastPrices: read<{ prices: Record<string, LastPrice> }, OfCustomer, { prices: Record<string, LastPrice> }>('getPartyLastPrices_desk', {
    done: both,
    answer: ({ prices }) => ({ prices: prices ?? {} }),
    otherwise: { prices: {} },
  }),
}
