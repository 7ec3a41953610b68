// The sales of each product at each GST rate.
import { groupsOf } from '../../toolkit/rules/groups.ts'
import type { RateSalesRow } from '../operations.ts'

export interface RateCard {
  title: string
  rows: readonly RateSalesRow[]
  total: number
}

export const totalOf = (rows: readonly RateSalesRow[]) => rows.reduce((sum, { total_amount }) => sum + (total_amount || 0), 0)

/**
 * Returns a card for each GST rate, with the products sold at that rate and their total. The cards are sorted by rate. Cards whose title isn't a whole number
 * come last.
 */
export function rateCards(rows: readonly RateSalesRow[]): RateCard[] {
  const cards = [...groupsOf(rows, ({ gst_group }) => gst_group ?? '')].map(([title, own]) => ({ title, rows: own, total: totalOf(own) }))
  const isPlain = ({ title }: RateCard) => /^(0|[1-9]\d*)$/.test(title)
  return [...cards.filter(isPlain).sort((one, other) => Number(one.title) - Number(other.title)), ...cards.filter(card => !isPlain(card))]
}

/** Returns the names of the products that were sold at more than one GST rate. */
export function namesAtSeveralRates(rows: readonly RateSalesRow[]): Set<string> {
  const names = groupsOf(rows, ({ prod_name }) => prod_name)
  return new Set([...names].flatMap(([name, own]) => (own.length > 1 ? [name] : [])))
}
