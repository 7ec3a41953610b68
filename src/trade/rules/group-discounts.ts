// The discount that lines of one GST rate share. It is taken off before their tax.
import { partsByRate } from '../../books/shared-discount.ts'
import { roundHalfUp, roundMoney } from '../../toolkit/rules/inr.ts'
import type { BillingItem } from './line.ts'
import { rateGroup } from './trade-math.ts'

/** Returns the discounts that lines with the same GST rates share, 0 for none. The keys are the rates: "9_9" for CGST 9% and SGST 9%. */
export function groupDiscounts(lines: readonly BillingItem[]): Map<string, number> {
  const all = new Map<string, number>()
  for (const line of lines) all.set(rateGroup(line), line.groupDiscount || all.get(rateGroup(line)) || 0)
  return all
}

/** Returns each line's part of the discount that the lines of its GST rate share. */
export const discountParts = (lines: readonly BillingItem[]) =>
  partsByRate(
    lines.map(line => ({ rate: rateGroup(line), amount: line.amount })),
    groupDiscounts(lines),
  )

/** Returns lines whose GST rates have changed, with the discounts that the lines of each new rate share. `parts`: each line's part of the old discounts. */
export function withDiscountParts(lines: readonly BillingItem[], parts: readonly number[]): BillingItem[] {
  const shared = new Map<string, number>()
  for (const [place, line] of lines.entries()) shared.set(rateGroup(line), roundMoney((shared.get(rateGroup(line)) ?? 0) + parts[place]!))
  return lines.map(line => ({ ...line, groupDiscount: shared.get(rateGroup(line))! }))
}

/** Returns the sums of `lines` that all have the same GST rates. `taxed` false: both taxes are 0. */
export function groupFigures(lines: readonly BillingItem[], taxed: boolean) {
  const [{ cgst, sgst }] = lines as [BillingItem]
  const [discount = 0] = groupDiscounts(lines).values()
  const subtotal = Math.max(roundMoney(lines.reduce((sum, { amount }) => sum + amount, 0) - discount), 0)
  const tax = (rate: number) => (taxed ? roundHalfUp((subtotal * rate) / 100) : 0)
  return {
    /** The discount that the lines share. */
    discount,
    /** After the discount, before tax. */
    subtotal,
    cgst: tax(cgst),
    sgst: tax(sgst),
    total: roundMoney(subtotal + tax(cgst) + tax(sgst)),
  }
}
