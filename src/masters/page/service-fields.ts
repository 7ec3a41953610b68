// The fields that all forms of services share: HSN, price and tax.
import type { Field } from '../../toolkit/page/record-form.ts'
import type { Tax } from '../operations.ts'
import type { ServiceBoxes } from '../rules/service.ts'

/** Returns the field in which the tax of a service is chosen. A tax that was made inactive is not among the company's `rates`: the user chooses another one. */
export const taxField = (rates: readonly Tax[]) => {
  const options = [
    { value: '', text: 'Select Tax %' } as const,
    ...rates.map(({ id, tax_name, tax_val }) => ({ value: id, text: tax_name, data: { tax: tax_val } })),
  ]
  return { name: 'tax_id', label: 'Tax', kind: 'choice', start: 0, required: true, options } as const
}
/** Returns the fields for HSN, amount and tax of a service. */
export const taxedFields = (rates: readonly Tax[]): Field<ServiceBoxes>[] => [
  { name: 'hsn_code', label: 'HSN', required: true, wide: 2 },
  { name: 'amount', id: 'service_amount', label: 'Amount', kind: 'amount', start: null, required: true, wide: 2 },
  taxField(rates),
]

/** Returns the GST rate in % of the tax that is chosen in a list box; 0 when none is chosen. */
export const chosenRate = (box: HTMLElement) => Number(box.querySelector<HTMLOptionElement>(':checked')?.dataset.tax) || 0
