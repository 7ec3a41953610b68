// The discount that lines of one GST rate share. It is taken off before their tax.
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { rateGroup } from '../../trade/rules/trade-math.ts'

/** The shared discount for each pair of CGST and SGST rates. It also counts for lines that were added after it was typed. */
export function groupDiscounts(lines: readonly BillingItem[]) {
  const all = new Map<string, number>()
  for (const line of lines) all.set(rateGroup(line), line.groupDiscount || all.get(rateGroup(line)) || 0)
  return all
}

/** The sums of lines that have the same rates. */
export function groupFigures(lines: readonly BillingItem[], taxed: boolean) {
  const [{ cgst, sgst }] = lines as [BillingItem]
  const [discount = 0] = groupDiscounts(lines).values()
  const subtotal = Math.max(toPaise(lines.reduce((sum, { amount }) => sum + amount, 0) - discount), 0)
  const tax = (rate: number) => (taxed ? toPaise((subtotal * rate) / 100) : 0)
  return { discount, subtotal, cgst: tax(cgst), sgst: tax(sgst), total: toPaise(subtotal + tax(cgst) + tax(sgst)) }
}
