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

/** `enabled`: the company has its customers' last prices switched on. */
export interface LastPrices {
  enabled: boolean
  prices: Record<string, LastPrice>
}

const ofCustomer = <Asked extends OfCustomer>(asked: Asked): Asked => ({ ...asked, exclude_bill_id: asked.exclude_bill_id ?? 0 })
const nothing: BuyHistory = { summary: { bills: 0, last_days_ago: null }, products: [], bills: [] }

export const billingAddons = {
  getAdjacentInvoice: read<{ id: number } | null, Step & { kind: Kind }>('getAdjacentInvoice_desk', {
    send: step => idTexts(step, /^invoiceId$/),
    otherwise: null,
  }),
  /** Contacts of earlier walk-in bills, the newest first. `refresh`: also those that the host has taken from all bills are read again. */
  getWalkinContacts: read<WalkinContact[], { refresh?: boolean } | void>('getWalkinContacts_desk', { send: () => ({}), otherwise: [] }),
  /** With `since`, `bills` are all bills from that day on, not only the newest 25. */
  getPartyBuyHistory: read<BuyHistory & { success: boolean }, OfCustomer & { since?: Day }, BuyHistory>('getPartyBuyHistory_desk', {
    send: ofCustomer,
    done: both,
    answer: ({ summary, products, bills }) => ({ success: true, summary: summary ?? nothing.summary, products, bills }),
    otherwise: { success: false, ...nothing },
  }),
  /** What a customer last paid, by product id. */
  getPartyLastPrices: read<LastPrices & { success: boolean }, OfCustomer, LastPrices>('getPartyLastPrices_desk', {
    send: ofCustomer,
    done: both,
    answer: ({ enabled, prices }) => ({ success: true, enabled: Boolean(enabled), prices: prices ?? {} }),
    otherwise: { success: false, enabled: false, prices: {} },
  }),
}
