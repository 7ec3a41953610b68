// The names of taxes, and the hints of the tax form while a rate is typed. They only warn: the server decides.
import { counted } from '../../toolkit/rules/counted.ts'
import type { Hint } from '../../toolkit/rules/name-master.ts'
import { comparable } from '../../toolkit/rules/used-values.ts'
import type { TaxName, TaxRow } from '../operations.ts'

/** Returns the name for a tax that gets none of its own: "5%" for the digits "05". */
export const usualName = (digits: string) => (digits ? `${Number(digits)}%` : '')

/** Returns the name of a product's tax for a line with this GST rate; undefined when the tax has no name of its own, or has another rate by now. */
export const nameAt = (rate: number, tax: TaxName | null | undefined) => (tax?.tax_name && Math.abs(rate - tax.tax_val) < 0.001 ? tax.tax_name : undefined)

/** Returns the hint below the boxes of a new tax: what will be added, or why that isn't possible. `digits`: the typed rate. `taxes`: the saved taxes. */
export function taxHint(digits: string, typedName: string, taxes: readonly TaxRow[]): Hint {
  if (!digits) return { text: 'Enter the tax name and the tax value (whole number 0 – 100).' }
  const value = Number(digits)
  if (value > 100) return { text: 'Tax value must be 100 or less.', warns: true }
  const name = typedName.trim() || usualName(digits)
  const namesakes = taxes.filter(({ tax_name }) => comparable(tax_name) === comparable(name))
  const active = namesakes.find(({ active }) => active)
  if (active) return { text: `A tax named "${active.tax_name}" already exists — give this one another name.`, warns: true }
  const inactive = namesakes.find(({ tax_val }) => tax_val === value) ?? namesakes[0]
  if (inactive && inactive.tax_val === value) return { text: `"${inactive.tax_name}" exists as inactive — adding will switch it back on.` }
  if (inactive) return { text: `"${inactive.tax_name}" exists as inactive with value ${inactive.tax_val} — switch it on, or use another name.`, warns: true }
  const others = taxes.filter(tax => tax.active && tax.tax_val === value).length
  const use = others === 1 ? ` 1 other tax already uses value ${value}.` : others > 1 ? ` ${others} other taxes already use value ${value}.` : ''
  return { text: `Will add value ${value} — CGST ${value / 2} + SGST ${value / 2} (or IGST ${value}).${use}` }
}

/** Returns the text that says why the rate of a used tax can't change. */
export const lockedText = ({ used }: TaxRow) => `Used in ${used} record(s) — value can't change`
/** Returns the text that says why a used tax can't be deleted. */
export const whyKept = ({ tax_name, used }: TaxRow) => `"${tax_name}" is used in ${counted(used, 'entry', 'entries')}. You can make it Inactive instead.`
