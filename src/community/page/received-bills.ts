// Lets a page enter the bills that partners have sent. The code for that loads only when such a bill waits.
import type { Bill } from '../../trade/page/bill.ts'
import { openers } from '../../trade/page/open-saved.ts'
import { type Opened, tradePage } from '../../trade/page/trade-page.ts'
import type { Direction } from '../rules/shared-bill.ts'
import { handOff } from './hand-off.ts'

/** Fields of the address that name a document: it is opened first, and the partner's bill waits. */
const documents = ['edit', 'duplicate', 'fromPo', 'performaEdit', 'dcEdit', 'dupNo', 'pgOrder']

/**
 * Makes the page enter a partner's bill when it opens, if another page has handed one over. A new bill fills a new entry, a changed bill updates its entry. If
 * the user has nothing to decide, the entry may be saved at once. `direction`: "sales_to_purchase" enters the partner's sales as purchases.
 */
export function receiveBills(direction: Direction) {
  const pages = new WeakMap<Bill, Opened>()
  tradePage.on(opened => void pages.set(opened.bill, opened))
  const previews = direction === 'purchase_to_sales' // a received bill has its number, but a sale gets one of its own
  openers.unshift({
    asked: address => handOff.forEntry(direction, address.get('edit')) && address.get('edit'),
    previews: false,
    open: async (bill, id) => (await import('./receive.ts')).updateEntry(pages.get(bill)!, direction, id),
  })
  openers.push({
    asked: address => !documents.some(field => address.has(field)) && handOff.forNew(direction)?.txn_id,
    previews,
    open: async bill => (await import('./receive.ts')).receiveBill(pages.get(bill)!, direction),
  })
}
