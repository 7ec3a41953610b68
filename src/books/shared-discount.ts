// Lines of a purchase that have one GST rate may share a discount, which comes off before their tax. It isn't in the lines as they are kept, only in
// what the purchase came to.
import { groupsOf } from '../toolkit/rules/groups.ts'
import { toPaise } from '../toolkit/rules/inr.ts'

export interface SharingLine {
  /** Its GST, in percent. */
  rate: number
  /** Taxable, before that discount. */
  amount: number
  /** What the lines of its rate share, where that was kept. */
  shared?: number | null
}

/** What the purchase came to: taxable, and its tax; and all discounts but those of the lines. */
export interface Booked {
  taxable: number
  tax: number
  discount: number
}

const sumOf = (amounts: readonly number[]) => toPaise(amounts.reduce((sum, amount) => sum + amount, 0))

/** By what each came to; rounding leaves nothing over. */
export function spread(discount: number, amounts: readonly number[]) {
  let [left, rest] = [Math.min(discount, sumOf(amounts)), sumOf(amounts)]
  return amounts.map(amount => {
    const part = rest > 0 ? toPaise((left * amount) / rest) : 0
    left -= part
    rest -= amount
    return part
  })
}

/** On which rates it was given: the tax that it has saved tells, for one rate or for two. */
function byTax(groups: readonly { rate: number; amount: number }[], whole: number, saved: number) {
  const alone = groups.findIndex(({ rate, amount }) => Math.abs((whole * rate) / 100 - saved) < 0.0101 && whole <= amount)
  if (alone >= 0) return groups.map((_group, at) => (at === alone ? whole : 0))
  for (const one of groups)
    for (const other of groups) {
      const part = toPaise((saved * 100 - whole * one.rate) / (other.rate - one.rate || 1))
      if (one !== other && part > 0 && part < whole && part <= other.amount && whole - part <= one.amount)
        return groups.map(group => (group === other ? part : group === one ? toPaise(whole - part) : 0))
    }
}

/** The part of each line in what lines share. */
export function sharedParts(lines: readonly SharingLine[], { taxable, tax, discount }: Booked): number[] {
  const amountsAt = (places: readonly number[]) => places.map(place => lines[place]!.amount)
  const all = [...lines.keys()]
  const whole = toPaise(sumOf(amountsAt(all)) - taxable)
  if (!(whole > 0 && whole <= discount + 0.01)) return lines.map(() => 0)
  const placesOf = tax > 0 ? [...groupsOf(all, place => lines[place]!.rate).values()] : [all] // without tax it is all the same
  const groups = placesOf.map(own => ({ rate: lines[own[0]!]!.rate, amount: sumOf(amountsAt(own)) }))
  const kept = groups.map(({ amount }, at) => Math.min(Math.max(...placesOf[at]!.map(place => Number(lines[place]!.shared) || 0)), amount))
  const saved = groups.reduce((sum, { rate, amount }) => sum + (amount * rate) / 100, 0) - tax
  const amounts = groups.map(({ amount }) => amount)
  const given = Math.abs(sumOf(kept) - whole) <= 0.01 ? kept : (byTax(groups, whole, saved) ?? spread(whole, amounts))
  const parts: number[] = []
  for (const [at, own] of placesOf.entries()) for (const [nth, part] of spread(given[at]!, amountsAt(own)).entries()) parts[own[nth]!] = part
  return parts
}
