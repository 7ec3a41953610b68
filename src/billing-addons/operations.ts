// What the counter can look up beside the open bill: earlier and later bills, and what its customer has bought before.
import type { Day } from '../toolkit/rules/calendar.ts'
import { both, idTexts, read } from '../toolkit/rules/operations.ts'
import type { Kind, Step } from './rules/adjacent.ts'
import type { BuyHistory } from './rules/buy-history.ts'
import type { LastPrice } from './rules/last-price.ts'

/** The buyer's phone, name and address on an earlier walk-in bill. */
export interface WalkinContact {
  phone: string | null
  name: string | null
  addr: string | null
}

export interface OfCustomer {
  cus_id: number
  /** The bill that is being edited. It doesn't count as an earlier one. */
  exclude_bill_id: number
}

const nothing: BuyHistory = { summary: { bills: 0, last_days_ago: null }, products: [], bills: [] }

export const billingAddons = {
  getAdjacentInvoice: read<{ id: number } | null, Step & { kind: Kind }>('getAdjacentInvoice_desk', {
    send: step => idTexts(step, /^invoiceId$/),
    otherwise: null,
  }),
  /** Contacts of earlier walk-in bills, the newest first. */
  getWalkinContacts: read<WalkinContact[]>('getWalkinContacts_desk', { otherwise: [] }),
  /** With `since`, `bills` are all bills from that day on, not only the newest 25. */
  getPartyBuyHistory: read<BuyHistory, OfCustomer & { since?: Day }, BuyHistory>('getPartyBuyHistory_desk', {
    done: both,
    answer: ({ summary, products, bills }) => ({ summary: summary ?? nothing.summary, products, bills }),
    otherwise: nothing,
  }),
  /** What a customer last paid, by product id. */
  getPartyLastPrices: read<{ prices: Record<string, LastPrice> }, OfCustomer, { prices: Record<string, LastPrice> }>('getPartyLastPrices_desk', {
    done: both,
    answer: ({ prices }) => ({ prices: prices ?? {} }),
    otherwise: { prices: {} },
  }),
}
