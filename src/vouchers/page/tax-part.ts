// The part of a voucher's form for GST: the type, the rate and the amounts. A company without GST doesn't see it.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { choicesOf, needed } from '../../toolkit/page/needed.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { percentOf, taxOf } from '../rules/expense.ts'

/**
 * Makes the part of a voucher's form for GST. Call `placed` when its `markup` is on the page. `fields` returns the typed tax. `beforeTax` must return the
 * amount before tax. `inOne`: true to return IGST whole as `cgst`, not in two halves.
 */
export function taxPart({ beforeTax, inOne, changed }: { beforeTax: () => number; inOne: boolean; changed: () => void }) {
  const type = () => the<HTMLSelectElement>('#tax_type')
  const rate = () => the<HTMLSelectElement>('#tax_id')
  /** Returns the id of the rate of 0 %. */
  const noTax = () => [...rate().options].find(({ value, dataset }) => value !== '' && !Number(dataset.tax))?.value ?? ''
  let isRegistered = false
  /** An option for the open entry's rate, when that rate was switched off since. */
  let own: HTMLOptionElement | undefined
  function offer(tax_id: number, tax: number) {
    own?.remove()
    own = undefined
    if (tax === 0 || [...rate().options].some(({ value }) => value === String(tax_id))) return
    const percent = String(percentOf(tax, beforeTax()))
    own = new Option(`${percent}%`, String(tax_id))
    own.dataset.tax = percent
    rate().add(own)
  }
  let ready = Promise.resolve()

  const percent = () => Number(rate().selectedOptions[0]?.dataset.tax) || 0
  /** True when the tax is IGST. On an expense, so is a rate that an add-on chose without a type. */
  const isBetween = () => type().value === '1' || (inOne && type().value === '' && percent() > 0)
  const show = () => {
    the('#taxTypeBlock').hidden = the('#beforeTax').hidden = !isRegistered
    the('#taxRateBlock').hidden = !isRegistered || type().value === ''
  }

  async function begin() {
    const [taxes, organisation] = await Promise.all([choicesOf('The GST rates', must('getTaxes')), needed(must('getOrganisation'))])
    isRegistered = hasGst(organisation.org_gst)
    rate().innerHTML = html`<option value="">Select Tax %</option>${taxes.map(
      ({ id, tax_name, tax_val }) => html`<option value="${id}" data-tax="${tax_val}">${tax_name}</option>`,
    )}`.text
    if (isRegistered) rate().value = noTax()
    type().disabled = rate().disabled = !isRegistered
    show()
  }

  const part = {
    markup: html`<div id="taxTypeBlock" hidden><label for="tax_type">GST</label><select class="form-select" id="tax_type" data-list="taxTypeSuggestions" data-keep-blank-option="true"><option value="">No GST</option>
      <option value="0">Intra State - CGST/SGST</option><option value="1">Inter State - IGST</option></select></div>
      <div id="taxRateBlock" hidden><label for="tax_id">Rate</label><select class="form-select" id="tax_id" data-list="taxIdSuggestions"></select></div>`,
    /** The text after "Amount" in the label of the amount's box. */
    before: html`<span id="beforeTax" hidden> before GST</span>`,
    /** The lines with the tax amounts, shown below the total. */
    figures: html`<div class="figure-row" id="cgstRow" hidden><span></span><span></span></div><div class="figure-row" id="sgstRow" hidden><span></span><span></span></div>`,
    placed() {
      ready = begin()
      for (const select of [type(), rate()])
        select.addEventListener('change', () => {
          if (select === type() && type().value === '') rate().value = noTax()
          show()
          changed()
        })
    },
    /** Shows or hides the boxes when the company has got or lost its GSTIN since. A typed tax stays. */
    async renew() {
      await ready
      const now = await must('getOrganisation').catch(() => undefined)
      if (now && hasGst(now.org_gst) !== isRegistered && type().value === '') await (ready = begin())
    },
    /** Shows the GST of a saved entry. Without a tax amount, it shows "No GST", whatever type and rate are saved. */
    async fill({ tax_type, tax_id, cgst, sgst }: { tax_type: number; tax_id: number; cgst: number; sgst: number }) {
      await ready
      const isTaxed = cgst > 0 || sgst > 0
      offer(tax_id, cgst + sgst)
      type().value = isTaxed ? String(tax_type) : ''
      rate().value = isTaxed ? String(tax_id) : ''
      type().disabled = !isRegistered || isTaxed
      show()
    },
    async reset() {
      await ready
      offer(0, 0)
      type().disabled = !isRegistered
      type().value = ''
      rate().value = isRegistered ? noTax() : ''
      show()
    },
    /** True when the company has a GSTIN. */
    isRegistered: () => isRegistered,
    /** Returns the typed tax. */
    amounts: () => taxOf(beforeTax(), percent(), inOne && isBetween()),
    /** Returns the typed tax with its type and rate. */
    fields: () => ({ tax_type: Number(isBetween()), tax_id: Number(rate().value) || 0, ...part.amounts() }),
    showFigures() {
      const { cgst, sgst } = part.amounts()
      const rows = isBetween() ? [['IGST', percent(), cgst + sgst] as const] : [['CGST', percent() / 2, cgst] as const, ['SGST', percent() / 2, sgst] as const]
      for (const [at, row] of [the('#cgstRow'), the('#sgstRow')].entries()) {
        const [name, rate, tax] = rows[at] ?? ['', 0, 0]
        row.hidden = !tax
        row.firstElementChild!.textContent = `${name} ${rate}%`
        row.lastElementChild!.textContent = money(tax)
      }
    },
  }
  return part
}
