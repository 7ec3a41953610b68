// Asks, when a product is entered under a name that exists, whether to save it as a new batch of that product.
import { ask } from '../../toolkit/page/ask.ts'
import type { Checked } from '../../toolkit/page/record-form.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Product } from '../operations.ts'
import { findByName } from '../rules/product.ts'

/**
 * Asks whether to add a new batch to the saved product `name`. Returns "batch" for yes, "existing" for the other button, and undefined for Cancel.
 * `existingLabel`: the text of the other button; there is none when left out.
 */
export async function askAddAsBatch(name: string, existingLabel?: string) {
  const answer = await ui.choose({
    title: 'Product already exists',
    text: html`<b>${name}</b> is already in your product list.<br>Add this as a <b>new batch</b> of that product?<br>
      <small class="muted">The new batch saves this form's price, MRP, discount, barcode, batch no. and expiry. The product's name, tax, HSN and UOM stay as they are.</small>`,
    yes: 'Yes, add batch',
    other: existingLabel,
    no: 'Cancel',
  })
  return answer && ({ yes: 'batch', other: 'existing' } as const)[answer]
}

interface Ways {
  /** The company's setting: a product may have several batches. */
  severalBatches: boolean
  /** Returns the products that the page has read. */
  products: () => readonly Product[]
  /** Runs when the user picks the saved product itself; without a question where the company allows only one batch. */
  existing?: (product: Product) => Promise<unknown>
  /** Runs when the user wants a new batch of the saved product. Returns true to stop the save, false to let it go on. */
  asBatch: (product: Product) => boolean
}

/**
 * Checks whether a product's name is taken, and asks the user what to do then. Returns false when the save may go on. Otherwise returns the fault to show, or
 * true when the save stops without a message, as after Cancel.
 */
export async function takenName({ id, prod_name }: Pick<Product, 'id' | 'prod_name'>, ways: Ways): Promise<Checked> {
  const { severalBatches, products, existing: known, asBatch } = ways
  const listed = id === 0 ? findByName(prod_name, products()) : undefined
  const isKnown = id === 0 && (severalBatches || known)
  const existing = await ui.busy('Saving…', async () => {
    const isTaken = await ask('checkProductExist', { prod_name: prod_name.trim(), id: id || undefined })
    // Some servers tell "pen blue" from "Pen Blue". The page's list may be older than a deletion, so it is read again.
    if (!isTaken && !(listed && findByName(prod_name, await ask('getProducts')))) return null
    return isKnown ? (listed ?? findByName(prod_name, await ask('getProducts'))) : undefined
  })
  if (existing === null) return false
  if (existing && known && !severalBatches) {
    await known(existing)
    return true
  }
  if (!existing) {
    const [title, text] = known ? ['Error', 'Product already exists!'] : ['Product already exists', `${prod_name.trim()} is already in your product list.`]
    return { title, text, field: 'prod_name' }
  }
  const answer = await askAddAsBatch(existing.prod_name, known && 'Add Purchase Qty')
  if (answer === 'existing') await known!(existing)
  return answer === 'batch' ? asBatch(existing) : true
}
