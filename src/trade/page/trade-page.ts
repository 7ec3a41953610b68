// Lets other subsystems work on the page of a document. Their `SCREEN.addon.ts` listens here, and gets each bill and its payment before the user does. What
// serves several pages is a module, with a short add-on file for each.
import type { Product } from '../../masters/operations.ts'
import type { Bill, View } from './bill.ts'
import type { Company } from './company.ts'
import type { Refresh } from './next-bill.ts'
import type { showQuickParty } from './quick-party.ts'
import type { showQuickProduct } from './quick-product.ts'
import type { takePayments } from './take-payments.ts'

/** Opens the pop-up for a new party, and returns what was saved. */
export type EnterParty = ReturnType<typeof showQuickParty>['enter']
/** Opens the pop-up for a new product, and returns it. */
export type EnterProduct = ReturnType<typeof showQuickProduct>['enter']
type EnterOrBuy = ReturnType<typeof showQuickProduct>['enterOrBuy']

/** What an add-on gets of each bill that is opened on the page. */
export interface Opened {
  bill: Bill
  payment?: ReturnType<typeof takePayments>
  enterParty: EnterParty
  enterProduct: EnterProduct
  /** With a quantity, the product is put on the document at once. */
  enterOrBuyProduct: EnterOrBuy
  /** These do what the page's own "New" buttons do: the bill is for the new party, and the new product is picked. */
  newParty: () => Promise<unknown>
  newProduct: () => Promise<unknown>
  /** These do what the page's pencils do. That of the party may ask for a password. */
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
  /**
   * Calls `add` for each bill. What it puts on the page at once ends with the bill. Nothing waits for what it reads from the server: fill that in when it
   * comes.
   */
  on: (add: (opened: Opened) => void) => void addOns.push(add),
  /**
   * Adds another view of the bill. `draw` puts it on the page before the page shows, and returns where things are typed; undefined when the view isn't on show.
   */
  lies: (draw: Draw) => void (cover = draw),
  drawn: (address: URLSearchParams) => cover(address),
  begins(opened: Opened) {
    for (const add of addOns) add(opened)
  },
}
