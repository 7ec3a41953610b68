// Puts scanned goods on the bill. Codes that are scanned before there is a party wait for it.
import type { Product } from '../../masters/operations.ts'
import { rendered } from '../../toolkit/page/controls.ts'
import { tellFault } from '../../toolkit/page/fault.ts'
import { isOpen, topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Bill } from './bill.ts'
import { finderOf } from './product-finder.ts'

/** What scans need of the product box. */
interface Around {
  box: HTMLInputElement
  /** Empties the box. Returns the product that was picked there, and still waited for its quantity. */
  clear(): Product | null
  /** Puts a product into the box and asks for its quantity. A service is added at once: then the place of its line comes back. */
  pick(product: Product): unknown
  /** Puts the quantity back that its box begins with, unless a product waits for the one that is there. */
  resetQuantity(): void
  /** Shows a text beside the box in place of what is in stock; without a text, what is in stock. */
  say(text?: string): void
}

/**
 * Returns the functions for scanned codes. `scanned` puts the product of a code onto the bill. It resolves to false when one of the scanned goods couldn't be
 * added. `takeCodes` takes several codes, which wait until the bill has a party.
 */
export function scannedGoods(bill: Bill, { box, clear, pick, resetQuantity, say }: Around) {
  const { words } = bill.side
  const party = words.party.toLowerCase()
  const find = () => finderOf(bill.catalogue)

  /** Puts the product of a scanned code onto the bill. `isLate`: the user has gone on since, so what is typed now stays. */
  async function put(code: string, isLate: boolean) {
    if (isOpen('accountingModal')) return ui.toast('Not scanned', 'warning', 'Enter the payment first.')
    if (!rendered(box) || box.matches(':disabled, [inert] *'))
      return ui.toast('Not scanned', 'warning', `This ${words.document.toLowerCase()} can't be changed any more.`)
    const left = isLate ? null : clear()
    await bill.opening
    const look = () => find().scanned(code)
    let product = await bill.lookUp(look) // by then a customer whose name was typed before the scan is on the bill
    if (left && left.id !== product?.id)
      ui.toast(`“${left.prod_name}” is not on the ${words.document.toLowerCase()}`, 'warning', 'Its quantity was still to be confirmed.', 6000)
    if (!bill.now.party) return tellFault({ title: `Select ${words.party}`, text: `Please select a ${party} before scanning products.`, at: bill.view.party })
    if (!isLate) box.focus()
    if (!product && find().search(code).length > 0) {
      box.value = code // a name, typed as fast as a scanner
      return box.dispatchEvent(new Event('input'))
    }
    product ??= await bill.lookAgain(look)
    if (!product) return ui.alert('Product Not Found', `No product found for barcode: ${code}`, 'error')
    if (bill.facts.manufacturer && !bill.side.buys) return pick(product) // manufacturers sell by quantity, and from any batch
    if (!isLate) resetQuantity() // otherwise the next product would get what was typed for an earlier one
    return bill.addLine({ product, qty: 1, batchId: product.fromBatch })
  }

  /** Puts the products of several codes onto the bill. A save that is pressed meanwhile waits for them. */
  const arrive = (codes: string[], isLate: boolean) =>
    bill.arrive(Promise.all(codes.map(async code => typeof (await put(code, isLate)) === 'number')).then(parts => !parts.includes(false)))

  /** Codes that were scanned before there is a party. */
  const waiting: string[] = []
  async function takeCodes(codes: string[]) {
    const { scanned: ownWay } = bill.view
    if (ownWay) {
      for (const code of codes) await ownWay(code)
      return
    }
    waiting.push(...codes)
    if (waiting.length === 0) return
    if (!bill.now.party) return say(`${waiting.length} scanned, waiting for the ${party}`)
    say()
    await arrive(waiting.splice(0), true)
  }
  bill.partyChanged.on(() => void takeCodes([]))

  return {
    scanned: (code: string) => arrive(code ? [code] : [], topModal() !== undefined), // an add-on scans while the user is in a pop-up
    takeCodes,
    /** Returns the codes that still wait for a party. */
    waiting: () => [...waiting],
    /** Tells scanned codes from names that were typed as fast. */
    goods: {
      name: (code: string) => find().scanned(code)?.prod_name,
      isName(typed: string, text: string) {
        const isUnknown = bill.catalogue.products.length === 0 // on a new PC the goods come a moment later, and the search waits for them
        return find().search(text).length > 0 || (/\D/.test(typed) && (typed !== text || isUnknown))
      },
    },
  }
}
