// How the stock reports write quantities and amounts.
import { grouped } from '../../toolkit/rules/inr.ts'
import type { LooseUnits } from '../operations.ts'

/** Rounds to two decimals, halves upward. */
export const round2 = (qty: number) => Math.round(qty * 100) / 100 + 0
/** Rounds to three decimals, halves upward: 0.5005 is 0.501, though the computer holds it as 0.50049…. */
export const round3 = (qty: number) => Math.round(qty * 1000 + 1e-6) / 1000 + 0
/** 1234.567 → "1,234.57" */
export const shownQuantity = (qty: number) => grouped(round2(qty))
export const roundRupees = (amount: number) => Math.round(amount) + 0
/** Whole rupees with grouped digits. */
export const shownRupees = (amount: number) => grouped(roundRupees(amount))

const isLoose = ({ loose_stat, loose_count }: LooseUnits) => loose_stat === 1 && loose_count > 0
/** Returns the unit in which a product's stock is counted. */
export const unitOf = (units: LooseUnits) => (isLoose(units) ? units.sales_uom_name || 'Pcs' : (units.uom ?? ''))

/** Returns a quantity with its unit: "12.5 Kg". Goods that are sold loose are counted in pieces, and also in boxes: "30 Pcs (2Box 6Pcs)". */
export function quantityText(quantity: number, units: LooseUnits) {
  const qty = round2(quantity)
  const piece = unitOf(units)
  if (!isLoose(units)) return `${qty} ${piece}`.trim()
  const { uom, loose_count } = units
  const box = uom || 'Box'
  const size = Math.abs(qty)
  const boxes = Math.floor(size / loose_count)
  const rest = Number((size - boxes * loose_count).toFixed(4))
  const parts = [boxes > 0 && `${boxes}${box}`, (rest > 0 || boxes === 0) && `${rest}${piece}`].filter(Boolean).join(' ')
  return `${qty < 0 ? '-' : ''}${size} ${piece} (${parts})`
}
