// The choice of the customer's type on this bill, which decides the discount off the MRP. The customer's saved type doesn't change.
import { priceTypes } from '../../masters/rules/party.ts'
import { the } from '../../toolkit/page/dom.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Bill } from '../../trade/page/bill.ts'

export const customerType = html`<span class="type-chip" id="custTypeChip" hidden><select aria-label="Customer type on this bill" data-no-search="true">${priceTypes.map(
  (type, value) => html`<option value="${value}">${type}</option>`,
)}</select></span>`

/**
 * Lets the user choose the customer's type for this bill, which decides the discount off the MRP. Hidden on bills that aren't priced from the MRP. Returns a
 * function that draws the choice again.
 */
export function showCustomerType(bill: Bill) {
  const chip = the('#custTypeChip')
  const select = chip.querySelector('select')!

  const draw = () => {
    const { party, customerType } = bill.now
    chip.hidden = !party || !bill.pricing().mrpPricing
    select.value = String(priceTypes[bill.pricing().customerType] ? bill.pricing().customerType : 0)
    chip.dataset.type = select.value
    const differs = customerType !== null && customerType !== (party?.cus_pr_type || 0)
    chip.classList.toggle('differs', differs)
    chip.title = differs ? "Different from this customer's saved type" : ''
  }
  bill.whenChanged((now, before) => {
    if (now.party !== before.party || now.customerType !== before.customerType || now.inclusive !== before.inclusive) draw()
  })
  select.addEventListener('change', () => bill.setCustomerType(Number(select.value)))
  return draw
}
