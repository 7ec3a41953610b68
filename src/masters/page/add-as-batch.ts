// Asks, when a product is entered under a name that exists, whether to save it as a new batch of that product.
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'

/**
 * Asks whether to add a new batch to the saved product `name`. Returns "batch" for yes, "existing" for the other button, and undefined for Cancel.
 * `existingLabel`: the text of the other button; there is none when left out.
 */
export async function askAddAsBatch(name: string, { existingLabel }: { existingLabel?: string } = {}) {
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
