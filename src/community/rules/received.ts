// What becomes of a partner's bill in the own books: its rates and discounts, the own products and their GST, and what must be looked at first.
import type { Party, Product } from '../../masters/operations.ts'
import { slashedDay } from '../../toolkit/rules/calendar.ts'
import { money, roundMoney, roundToRupee } from '../../toolkit/rules/inr.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import { type BillingItem, newLine, type Pricing, piecesInUnit, soldBy, withFigures } from '../../trade/rules/line.ts'
import { isSure, type Match, matchNames, nameKey } from '../../trade/rules/match-names.ts'
import { lineRate } from '../../trade/rules/trade-math.ts'
import { billDiscount, cardTotals, discountOf, holdsGst, linesOf, type SharedBillLine, type SharedBillPayload, text } from './shared-bill.ts'

/** A partner's bill as it is entered here. */
export interface Received {
  lines: SharedBillLine[]
  /** Its rates hold GST. */
  inclusive: boolean
  /** The discount on the whole bill, without those of its lines. */
  discount: number
  total: number
}

/**
 * Returns a partner's bill as this company enters it: lines, discount, total, and whether the rates include GST. `taxed`: true when the company has a GSTIN.
 * Without a GSTIN it can't claim GST, so the rates always include GST.
 */
export function receivedBill(payload: SharedBillPayload | null | undefined, grandTotal: number, taxed: boolean): Received {
  const lines = linesOf(payload)
  const inclusive = holdsGst(lines)
  const { subtotal, tax } = cardTotals(lines)
  const total = grandTotal || Number(payload?.totals?.grandTotal) || roundToRupee(subtotal + tax) // not every hand-over tells it
  const discount = billDiscount(payload, lines, total)
  if (taxed || inclusive) return { lines, inclusive, discount, total }
  const paid = (amount: number, { tax_percent }: SharedBillLine) => roundMoney(amount * (1 + tax_percent / 100))
  return {
    lines: lines.map(line => ({ ...line, rate: paid(line.rate, line), discount_amount: paid(discountOf(line), line), discount_percent: 0 })),
    inclusive: true,
    discount,
    total,
  }
}

export interface MatchedParty {
  party: Party
  /** A link and a GSTIN are certain, a name isn't. */
  by: 'link' | 'gstin' | 'name'
}

/**
 * Returns the party that has sent a bill, and how it was found: by its link to the partner `code`, else by its GSTIN, else by its name. Undefined when no party
 * fits.
 */
export function matchParty(parties: readonly Party[], code: string, from: SharedBillPayload['from_org']): MatchedParty | undefined {
  const linked = text(code)
  const gstin = text(from?.gstin).toUpperCase()
  const name = nameKey(text(from?.name))
  const find = (by: MatchedParty['by'], fits: (party: Party) => boolean) => {
    const party = parties.find(fits)
    return party && { party, by }
  }
  return (
    (linked ? find('link', ({ community_code }) => text(community_code) === linked) : undefined) ??
    (gstin ? find('gstin', ({ gst_num }) => (gst_num ?? '').trim().toUpperCase() === gstin) : undefined) ??
    (name ? (find('name', ({ cus_name }) => nameKey(cus_name) === name) ?? find('name', ({ cus_name }) => nameKey(cus_name).startsWith(name))) : undefined)
  )
}

/**
 * Finds the own product that fits each line best. Returns a generator, which pauses while it works; its result has a match for each line, in their order, or
 * undefined where none fits.
 */
export const matchProducts = (products: readonly Product[], lines: readonly SharedBillLine[]) =>
  matchNames(products, ({ prod_name, hsn_code }) => ({ name: prod_name, hsn: hsn_code ?? '' }), lines)

/** True when the product may be booked for the line. One that only shares words with it may not: the user chooses. */
export const isFound = (match: Match<Product> | undefined): match is Match<Product> & { by: Exclude<Match<Product>['by'], 'alike'> } =>
  match !== undefined && match.by !== 'alike'

/** Returns a line for the entry: the own product with the partner's quantity, rate and discount. */
export function receivedLine(product: Product, line: SharedBillLine, pricing: Pricing): BillingItem {
  const gross = roundMoney(line.qty * line.rate)
  const productDiscount = Math.min(discountOf(line), gross)
  return withFigures(
    {
      ...newLine(product, line.qty, product.batch_id ?? null, pricing),
      prod_price: line.rate,
      cp: line.rate,
      productDiscount,
      discPercentage: gross > 0 ? roundMoney((productDiscount / gross) * 100) : 0,
    },
    pricing,
  )
}

/** A line whose unit is only guessed. `says` warns the user until quantity or rate are changed. */
export interface Guessed {
  id: Product['id']
  qty: number
  rate: number
  says: string
}

/**
 * Returns the partner's `line` in the unit in which this company buys the product: 24 pieces may become 2 boxes. Partners send no unit, so the unit is guessed
 * from the rate and the last cost. `paid`: for free goods the rate of the same goods that were paid. `guessed`: set when the user must check the unit; `says`
 * tells him why.
 */
export function inOwnUnit(
  product: Product,
  line: SharedBillLine,
  { rates }: Pick<Pricing, 'rates'>,
  paid = line.rate,
): { line: SharedBillLine; guessed?: Guessed } {
  const pieces = piecesInUnit(product)
  if (pieces === 1 || !rates?.includes('cp')) return { line }
  const { qty, rate } = line
  const cost = product.cp || 0
  const [box, piece] = [product.uom || 'boxes', soldBy(product).uom || 'pieces']
  const guess = (line: SharedBillLine, says: string) => ({
    line,
    guessed: { id: product.id, qty: line.qty, rate: line.rate, says: `${product.prod_name}: ${says}` },
  })

  const isByPiece = paid * Math.sqrt(pieces) < cost // nearer to the cost of a piece than to that of a box
  const whole = { ...line, qty: roundMoney(qty / pieces), rate: roundMoney(rate * pieces) }
  if (isByPiece && roundMoney(whole.qty * pieces) === qty && roundMoney(whole.qty * whole.rate) === roundMoney(qty * rate))
    return guess(whole, `${qty} ${piece} at ₹ ${money(rate)} are entered as ${whole.qty} ${box} at ₹ ${money(whole.rate)}`)
  if (!isByPiece && paid >= cost / 2 && paid <= cost * 2) return { line }
  const last = cost > 0 ? `the last cost was ₹ ${money(cost)}` : 'it has no last cost'
  return guess(line, `${qty} ${box} at ₹ ${money(rate)}, but ${last}. Are these ${piece}?`)
}

/** The partner's line for which a product is on the entry, and how that product was found. */
export interface Meant {
  line: SharedBillLine
  by: Match<Product>['by'] | 'user'
}

interface Entry {
  now: Pick<BillState, 'party' | 'lines' | 'number' | 'date'>
  pricing: Pick<Pricing, 'untaxed'>
  /** The entry's total in whole rupees. */
  rounded: number
  /** The own company has a GSTIN. */
  taxed: boolean
  /** The server gives the entry its number, maybe only when it is saved. */
  numberedByServer?: boolean
}
interface Asked {
  /** The name of the partner who sent the bill. */
  seller: string
  /** The page's word for a party: "supplier". */
  word: string
  /** The total of the partner's bill. */
  total: number
  /** The own party that was found for the partner. */
  matched: MatchedParty | undefined
  /** The partner's line for each product on the entry. */
  meant: ReadonlyMap<Product['id'], Meant>
  guessed?: readonly Guessed[]
  /** The year in which entries are made. */
  year: { from: string; to: string } | undefined
}

/**
 * Returns a text for each point that the user must check before an entry is saved. Such a point is a difference from the partner's bill, or something that was
 * only guessed.
 */
export function pointsToCheck(
  { now, pricing, rounded, taxed, numberedByServer }: Entry,
  { seller, word, total, matched, meant, guessed = [], year }: Asked,
): string[] {
  const { party, lines, number, date } = now
  const points: string[] = []
  if (!party) points.push(`${seller} isn’t among your ${word}s: choose who it is`)
  else if (matched?.by === 'name' && matched.party.id === party.id) points.push(`${party.cus_name} was found by its name only`)
  if (!numberedByServer && !number.trim()) points.push('The invoice has no number')
  if (year && (date < year.from || date > year.to)) points.push(`Its date, ${slashedDay(date)}, lies outside the active financial year`)
  for (const line of lines) {
    const { line: theirs, by } = meant.get(line.id) ?? {}
    if (!theirs || !by) continue
    if (by !== 'user' && !isSure({ by })) points.push(`“${theirs.name}” is taken as ${line.prod_name}`)
    const own = pricing.untaxed ? 0 : lineRate(line)
    if (taxed && Math.abs(own - theirs.tax_percent) > 0.001) points.push(`${line.prod_name}: ${own}% GST here, ${theirs.tax_percent}% on the invoice`)
  }
  for (const { id, qty, rate, says } of guessed) if (lines.some(line => line.id === id && line.qty === qty && line.prod_price === rate)) points.push(says)
  if (Math.abs(rounded - total) >= 1) points.push(`This entry comes to ₹ ${money(rounded)}, the invoice to ₹ ${money(total)}`)
  return points
}
