// What every form of a service asks for: its HSN, its price and its tax.
import type { Field } from '../../toolkit/page/record-form.ts'
import type { Tax } from '../operations.ts'
import type { ServiceBoxes } from '../rules/service.ts'

export const taxedFields = (rates: readonly Pick<Tax, 'id' | 'tax_name' | 'tax_val'>[]): Field<ServiceBoxes>[] => [
  { name: 'hsn_code', label: 'HSN', required: true, longest: 8, wide: 2 },
  { name: 'amount', id: 'service_amount', label: 'Amount', kind: 'amount', start: '', required: true, wide: 2 },
  {
    name: 'tax_id',
    label: 'Tax',
    kind: 'choice',
    start: 0,
    required: true,
    options: [{ value: '', text: 'Select Tax %' }, ...rates.map(({ id, tax_name, tax_val }) => ({ value: id, text: tax_name, data: { tax: tax_val } }))],
  },
]

/** In percent, of what is chosen in their tax box. */
export const chosenRate = (box: HTMLElement) => Number(box.querySelector<HTMLOptionElement>(':checked')?.dataset.tax) || 0
