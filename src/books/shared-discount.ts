// Lines of a purchase that have one GST rate may share a discount, which comes off before their tax. It isn't in the lines as they are kept, only in
// what the purchase came to.
import { groupsOf } from '../toolkit/rules/groups.ts'
import { roundMoney, sumOf } from '../toolkit/rules/inr.ts'

export interface SharingLine {
  /** Its GST, in percent. */
  rate: number
  /** Taxable, before that discount. */
  amount: number
  /** The discount that the lines of its rate share, where that was kept. */
  shared?: number | null
}

/** What the purchase came to: taxable, and its tax; and all discounts but those of the lines. */
export interface Booked {
  taxable: number
  tax: number
  discount: number
}

/** Divides a discount in the ratio of the amounts, and returns a part for each. The parts add up to the discount exactly. */
export function spread(discount: number, amounts: readonly number[]) {
  let [left, rest] = [discount, sumOf(amounts)]
  return amounts.map(amount => {
    const part = rest > 0 ? roundMoney((left * amount) / rest) : 0
    left -= part
    rest -= amount
    return part
  })
}

/**
 * Divides the discount on each GST rate among the lines of that rate, in the ratio of their amounts. Returns a part for each line. `discounts`: the discount on
 * each rate, 0 where there is none.
 */
export function partsByRate<Rate>(lines: readonly { rate: Rate; amount: number }[], discounts: ReadonlyMap<Rate, number>): number[] {
  const parts: number[] = []
  for (const [rate, places] of groupsOf([...lines.keys()], place => lines[place]!.rate)) {
    const amounts = places.map(place => lines[place]!.amount)
    for (const [nth, part] of spread(Math.min(discounts.get(rate)!, sumOf(amounts)), amounts).entries()) parts[places[nth]!] = part
  }
  return parts
}

/**
 * Returns the lines, each less its part of a discount. `parts`: one for each line. `figures`: the names of the fields to lower, first the amount, then its
 * taxes. Taxes go down in the same ratio.
 */
export const lessParts = <Figure extends string, Line extends { [F in Figure]: number }>(
  lines: readonly Line[],
  parts: readonly number[],
  ...figures: [amount: Figure, ...taxes: Figure[]]
): Line[] =>
  lines.map((line, place) => {
    const [amount, part] = [line[figures[0]], parts[place]]
    return part ? { ...line, ...Object.fromEntries(figures.map(figure => [figure, roundMoney((line[figure] * (amount - part)) / amount)])) } : line
  })

/**
 * Returns the discount on each rate, where only the sums were kept: the first of the usual ways that comes to the tax. These are the same part of every rate,
 * all of it on one, and some on each of two. With three rates several ways may fit; the sums are right with any.
 */
function givenOn(rates: readonly { rate: number; amount: number }[], whole: number, tax: number) {
  const amounts = rates.map(({ amount }) => amount)
  const saved = rates.reduce((sum, { rate, amount }) => sum + (amount * rate) / 100, 0) - tax
  const even = spread(whole, amounts)
  const onOne = rates.map(one => rates.map(each => (each === one ? whole : 0)))
  const onTwo = rates.flatMap(one =>
    rates.map(other => {
      const part = roundMoney((saved * 100 - whole * one.rate) / (other.rate - one.rate))
      return rates.map(each => (each === other ? part : each === one ? roundMoney(whole - part) : 0))
    }),
  )
  const isIt = (given: readonly number[]) =>
    given.every((part, at) => part >= 0 && part <= amounts[at]!) &&
    Math.abs(given.reduce((sum, part, at) => sum + (part * rates[at]!.rate) / 100, 0) - saved) < 0.0101
  return [even, ...onOne, ...onTwo].find(isIt) ?? even
}

/**
 * On a purchase, the lines of one GST rate may share a discount. Returns each line's part of it, or 0. `lines`: all lines of the purchase. The second argument:
 * the purchase's totals.
 */
export function sharedParts(lines: readonly SharingLine[], { taxable, tax, discount }: Booked): number[] {
  const whole = roundMoney(sumOf(lines.map(({ amount }) => amount)) - taxable)
  if (!(whole > 0 && whole <= discount + 0.01)) return lines.map(() => 0)
  const rates = [...groupsOf(lines, ({ rate }) => rate)].map(([rate, own]) => {
    const amount = sumOf(own.map(({ amount }) => amount))
    return { rate, amount, kept: Math.min(Math.max(...own.map(({ shared }) => Number(shared) || 0)), amount) }
  })
  const kept = rates.map(({ kept }) => kept)
  const given = Math.abs(sumOf(kept) - whole) <= 0.01 ? kept : givenOn(rates, whole, tax)
  return partsByRate(lines, new Map(rates.map(({ rate }, at) => [rate, given[at]!])))
}
