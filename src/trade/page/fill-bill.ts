// Puts lines that were stored somewhere onto the bill on the screen. A row for each kind says what happens to them there.

import type { Party } from '../../masters/operations.ts'
import { focusQuietly } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { type Question, ui } from '../../toolkit/page/ui.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Catalogue } from '../operations.ts'
import type { BillState } from '../rules/bill-state.ts'
import type { BillingItem } from '../rules/line.ts'
import type { Bill } from './bill.ts'
import { availableFor } from './line-entry.ts'

/** What happens to stored lines of one kind when they are put onto a bill. */
interface Kind {
  /** The lines are added to those on the bill. Otherwise they replace them. */
  isAdded?: true
  /** The server is asked for its products when this PC doesn't know all the goods. */
  needsProducts?: true
  /**
   * The goods must be in stock, as if they were typed: nothing is reserved for them. "product": there must be enough for all lines of a product. "line": for one
   * of them. The lines after this one are added without a check.
   */
  asksStock?: 'product' | 'line'
  /** The kitchen gets no order for the lines: they were served, or never cooked. It gets one for what is added to them later. */
  isServed?: true
  /** Asks whether goods that are short are added all the same. */
  anyway?: (left: readonly LeftOut[]) => Question
  /** What the user is told of lines that could not be added. */
  lost?: (names: string[]) => Told
  /** What the user is told of `unsold` lines. `isKnown`: he has read of them in the question `anyway`. */
  unsold?: (unsold: readonly LeftOut[], isKnown: boolean) => Told
}
type Told = [title: string, text: string | Markup, icon?: 'info']

/** A product that isn't added to the bill, and why. */
export interface LeftOut {
  name: string
  qty: number
  why: string
  /** The number of lines that come before it. */
  at: number
}
const notAdded = (left: readonly LeftOut[]) =>
  html`These were not added:<ul class="not-added">${left.map(({ name, qty, why }) => html`<li><b>${name}</b> × ${qty} — ${why}</li>`)}</ul>`

export const kinds = {
  /** A saved bill, to be corrected: it shows what it has sold. */
  saved: { isServed: true },
  /** A saved purchase, to be corrected: only its products tell how many pieces of a box go into the stock. Also a bill whose GST rates only they tell. */
  savedWithProducts: { isServed: true, needsProducts: true },
  /** The content of a saved bill, for a new one. */
  copy: { needsProducts: true, lost: names => ['Left Out', `These products are no longer sold: ${names.join(', ')}.`, 'info'] },
  salesOrder: {
    isAdded: true,
    needsProducts: true,
    lost: ({ length }) => [
      'Some items need attention',
      `${length} item(s) from this sales order couldn't be auto-added (insufficient current stock, or the product no longer exists). Please add ${length > 1 ? 'them' : 'it'} manually if still needed, then generate the invoice as usual.`,
    ],
  },
  /** The nights and extras of a hotel's guest, and what he has eaten. */
  stay: {
    isAdded: true,
    needsProducts: true,
    asksStock: 'line',
    isServed: true,
    anyway: left => ({
      title: 'Some lines need attention',
      text: html`${notAdded(left)}“Add anyway” adds the out-of-stock items with <b>Skip stock check</b>, the same as ticking it yourself.`,
      yes: 'Add anyway',
      no: 'Leave them out',
      icon: 'warning',
    }),
    unsold: (unsold, isKnown) =>
      isKnown ? ['Still not added', unsold.map(({ name, why }) => `${name} — ${why}`).join('; ')] : ['Some lines need attention', notAdded(unsold)],
  },
  /** The page itself names the goods that are gone, as long as it is open. */
  purchaseOrder: { isAdded: true, needsProducts: true },
  /** An order that a counter has put aside. */
  heldOrder: {
    needsProducts: true,
    asksStock: 'product',
    lost: names => ['Resumed with changes', `These items could not be added back: ${names.join(', ')}`],
  },
  /** A bill that a partner has sent, with its rates and discounts. The page settles what isn't among the own products. */
  sharedBill: { needsProducts: true },
  /** Read from a supplier's paper, and looked through by the user: each line stays one of its own. */
  scannedBill: { isAdded: true },
  /** A bill that was made while the server took none: its goods are gone, and its dishes eaten. The page tells what is lost with all else that has changed. */
  offlineOrder: { needsProducts: true, isServed: true },
} satisfies Record<string, Kind>

interface Content<State> {
  lines: BillingItem[]
  /** What the user calls each line, where that isn't the name of its product. */
  names?: readonly string[]
  /** What can't be added, as the user is told of it. */
  lost?: string[]
  /** The same, where the user reads the reasons. */
  unsold?: LeftOut[]
  /** All other fields that are filled. They stay, whatever the party has changed in them. */
  changes: Partial<State>
}

interface Found {
  party?: Party | null
  /** The catalogue has all the goods. */
  isWhole: boolean
}

interface Stored<State> {
  /** Finds the party, and whether the catalogue has all the goods. */
  find(catalogue: Catalogue): Found | Promise<Found>
  /** Fields that decide on the prices. They are set before the party. */
  terms?: Partial<State>
  /** The lines and fields, at the prices that the bill has by then. */
  content(): Content<State>
}

/**
 * Puts stored lines onto the bill, with their party and other fields. `kind`: the row of `kinds` for such lines. Returns the `party`, if this PC knows it.
 * `missing`: the names of goods that couldn't be added. `replaced`: the lines that have made room, also those that came while these were looked up.
 */
export async function fillBill<State extends BillState>(bill: Bill, kind: Kind, { find, terms, content }: Stored<State>) {
  focusQuietly(the(bill.view.product)) // what is typed or scanned now must not replace the customer
  let found = await bill.lookUp(() => find(bill.catalogue))
  if (kind.needsProducts && !(found.party && found.isWhole)) {
    await ui.busy('Loading products…', bill.renewCatalogue)
    found = await find(bill.catalogue)
  }
  const { inclusive } = bill.now
  if (terms) bill.change(terms)
  if (kind.isAdded && bill.now.inclusive !== inclusive) bill.setInclusive(!inclusive) // the lines that are there are read anew, too
  if (found.party) await bill.setParty(found.party)

  bill.isFilled = true
  const { lines, names: called, lost = [], unsold = [], changes } = content()
  const { there, short } = kind.asksStock ? await inStock(bill, lines, kind.asksStock, called) : { there: lines, short: [] }
  const served = (added: BillingItem[]) => (kind.isServed ? added.map(line => ({ ...line, isServed: line.qty + line.free_qty })) : added)
  const replaced = kind.isAdded ? [] : bill.now.lines
  bill.change({ ...changes, lines: [...(kind.isAdded ? bill.now.lines : []), ...served(there)] })
  const names = short.map(({ name }) => `${name} (Out of Stock)`)
  const gone = [...lost, ...unsold.map(({ name }) => name)]
  const left = [...unsold, ...short].sort((one, other) => one.at - other.at)
  const isAsked = kind.anyway !== undefined && short.length > 0 && !the<HTMLInputElement>('#skipStockCheck').disabled // an add-on may disable it
  if (isAsked && !(await ui.ask(kind.anyway!(left)))) return { party: found.party, missing: [...gone, ...names], replaced }
  if (isAsked) bill.change({ lines: [...bill.now.lines, ...served(lines.filter(line => !there.includes(line)))] })
  const missing = isAsked ? gone : [...gone, ...names]
  if (kind.lost && missing.length > 0) await ui.alert(...kind.lost(missing))
  const untold = isAsked ? unsold : left
  if (kind.unsold && untold.length > 0) await ui.alert(...kind.unsold(untold, isAsked))
  return { party: found.party, missing, replaced }
}

/** Asks the user to choose the party, when that of the stored lines isn't known here. */
export const tellNoCustomer = ({ view }: Pick<Bill, 'view'>, text = 'Please select the customer manually before generating the invoice.') =>
  tellFault({ title: 'Customer not found', text, at: view.party })

/** Parts the lines into those that are `there` and those that the stock is too `short` for. `by`: see `asksStock`. */
async function inStock(bill: Bill, lines: BillingItem[], by: 'product' | 'line', called?: readonly string[]) {
  const stock = new Map<number, number>()
  const products = new Map(lines.map(line => [line.id, line])).values()
  await Promise.all([...products].map(async line => stock.set(line.id, await availableFor(bill, line))))
  const there: BillingItem[] = []
  const short: LeftOut[] = []
  for (const [at, line] of lines.entries()) {
    const isSame = ({ id }: BillingItem) => id === line.id
    const checked = by === 'line' ? [line] : lines.filter(isSame)
    const qty = checked.reduce((sum, { qty, free_qty }) => sum + qty + free_qty, 0)
    const available = stock.get(line.id)!
    if (qty <= available || (by === 'line' && there.some(isSame))) there.push(line)
    else if (line === checked[0]) short.push({ name: called?.[at] ?? line.prod_name, qty, why: `out of stock (available ${Math.max(available, 0)})`, at })
  }
  return { there, short }
}
