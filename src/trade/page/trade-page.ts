// What other subsystems do on the page of a document begins here: their `SCREEN.addon.ts` listens, and gets each bill and its payment before the
// user does. Where it serves several pages it is a module, with a short add-on file for each.
import type { Product } from '../../masters/operations.ts'
import type { Bill, View } from './bill.ts'
import type { Company } from './company.ts'
import type { Refresh } from './next-bill.ts'
import type { showQuickParty } from './quick-party.ts'
import type { showQuickProduct } from './quick-product.ts'
import type { takePayments } from './take-payments.ts'

/** Opens the pop-up for a new party; answers what was saved. */
export type EnterParty = ReturnType<typeof showQuickParty>['enter']
/** The same for a new product. */
export type EnterProduct = ReturnType<typeof showQuickProduct>['enter']
type EnterOrBuy = ReturnType<typeof showQuickProduct>['enterOrBuy']

/** One bill after the other is opened on a page. */
export interface Opened {
  bill: Bill
  payment?: ReturnType<typeof takePayments>
  enterParty: EnterParty
  enterProduct: EnterProduct
  /** With a quantity it is on the document already. */
  enterOrBuyProduct: EnterOrBuy
  /** As the page's own buttons: whoever is entered is who the bill is for, and what is entered can be sold at once. */
  newParty: () => Promise<unknown>
  newProduct: () => Promise<unknown>
  /** As the pencil of his card, which may ask for a password. */
  editParty: () => Promise<unknown>
  editProduct: (id: Product['id']) => Promise<unknown>
  settings: Company['settings']
  /** For a step that follows the save by itself, and says when it has ended. */
  refresh: Refresh
}

const addOns: ((opened: Opened) => void)[] = []
type Draw = (address: URLSearchParams) => View | undefined
let cover: Draw = () => undefined

export const tradePage = {
  /** What `add` puts on the page at once goes with the bill. Nobody waits for what it asks of the server: that is filled in. */
  on: (add: (opened: Opened) => void) => void addOns.push(add),
  /** Another view of the bill: `draw` puts it on the page before that is seen, and answers where things are typed, when it is on show. */
  lies: (draw: Draw) => void (cover = draw),
  drawn: (address: URLSearchParams) => cover(address),
  begins(opened: Opened) {
    for (const add of addOns) add(opened)
  },
}
