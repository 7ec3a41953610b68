// The fields that all forms of services share: HSN, price and tax.
import type { Field } from '../../toolkit/page/record-form.ts'
import { type Option, withOwn } from '../../toolkit/rules/record-fields.ts'
import type { Product, Tax } from '../operations.ts'
import type { ServiceBoxes } from '../rules/service.ts'

/** Returns the choices for a service's tax: the company's `rates`, and the tax that the service has now, even if inactive. */
export function ratesFor(rates: readonly Tax[], { tax_id = 0, tax_name = '', cgst = 0, sgst = 0 }: Partial<Product> = {}): Option<number | ''>[] {
  const offered = rates.map(({ id, tax_name, tax_val }) => ({ value: id, text: tax_name, data: { tax: tax_val } }))
  return [{ value: '', text: 'Select Tax %' }, ...withOwn(offered, { value: tax_id, text: tax_name, data: { tax: cgst + sgst } })]
}

/** Returns the field in which the tax of a service is chosen. */
export const taxField = (rates: readonly Tax[]) =>
  ({ name: 'tax_id', label: 'Tax', kind: 'choice', start: 0, required: true, options: ratesFor(rates) }) as const
/** Returns the fields for HSN, amount and tax of a service. */
export const taxedFields = (rates: readonly Tax[]): Field<ServiceBoxes>[] => [
  { name: 'hsn_code', label: 'HSN', required: true, wide: 2 },
  { name: 'amount', id: 'service_amount', label: 'Amount', kind: 'amount', start: null, required: true, wide: 2 },
  taxField(rates),
]

/** Returns the GST rate in % of the tax that is chosen in a list box; 0 when none is chosen. */
export const chosenRate = (box: HTMLElement) => Number(box.querySelector<HTMLOptionElement>(':checked')?.dataset.tax) || 0
