// What becomes of a partner's bill in the own books: its rates and discounts, the own products and their GST, and what must be looked at first.
import type { Party, Product } from '../../masters/operations.ts'
import { slashedDay } from '../../toolkit/rules/calendar.ts'
import { money, toPaise } from '../../toolkit/rules/inr.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import { type BillingItem, newLine, type Pricing, piecesInUnit, soldBy, withFigures } from '../../trade/rules/line.ts'
import { isSure, type Match, matchNames, nameKey } from '../../trade/rules/match-names.ts'
import { lineRate } from '../../trade/rules/trade-math.ts'
import { billDiscount, discountOf, holdsGst, linesOf, type SharedBillLine, type SharedBillPayload, text } from './shared-bill.ts'

/** A bill as it is entered here. */
export interface Received {
  lines: SharedBillLine[]
  /** Its rates hold GST. */
  inclusive: boolean
  /** Beyond what is on the lines. */
  discount: number
  total: number
}

/** `taxed`: the own company has a GSTIN. Without one it can't claim what it paid as GST: that is a part of the price. */
export function receivedBill(payload: SharedBillPayload | null | undefined, grandTotal: number, taxed: boolean): Received {
  const lines = linesOf(payload)
  const inclusive = holdsGst(lines)
  const total = grandTotal || Number(payload?.totals?.grandTotal) || 0
  const discount = billDiscount(payload, lines, total)
  if (taxed || inclusive) return { lines, inclusive, discount, total }
  const paid = (amount: number, { tax_percent }: SharedBillLine) => toPaise(amount * (1 + tax_percent / 100))
  return {
    lines: lines.map(line => ({ ...line, rate: paid(line.rate, line), discount_amount: paid(discountOf(line), line), discount_percent: 0 })),
    inclusive: true,
    discount,
    total,
  }
}

export interface MatchedParty {
  party: Party
  /** The link and the GSTIN tell for sure. */
  by: 'link' | 'gstin' | 'name'
}

export function matchParty(parties: readonly Party[], code: string, from: SharedBillPayload['from_org']): MatchedParty | undefined {
  const gstin = text(from?.gstin).toUpperCase()
  const name = nameKey(text(from?.name))
  const find = (by: MatchedParty['by'], fits: (party: Party) => boolean) => {
    const party = parties.find(fits)
    return party && { party, by }
  }
  return (
    (code ? find('link', ({ community_code }) => community_code === code) : undefined) ??
    (gstin ? find('gstin', ({ gst_num }) => (gst_num ?? '').trim().toUpperCase() === gstin) : undefined) ??
    (name ? (find('name', ({ cus_name }) => nameKey(cus_name) === name) ?? find('name', ({ cus_name }) => nameKey(cus_name).startsWith(name))) : undefined)
  )
}

/** In the order of the lines. */
export const matchProducts = (products: readonly Product[], lines: readonly SharedBillLine[]) =>
  matchNames(products, ({ prod_name, hsn_code }) => ({ name: prod_name, hsn: hsn_code ?? '' }), lines)

/** What only shares words with it isn't booked for it: the user says what it is. */
export const isFound = (match: Match<Product> | undefined): match is Match<Product> & { by: Exclude<Match<Product>['by'], 'alike'> } =>
  match !== undefined && match.by !== 'alike'

export function receivedLine(product: Product, line: SharedBillLine, pricing: Pricing): BillingItem {
  const gross = toPaise(line.qty * line.rate)
  const productDiscount = Math.min(discountOf(line), gross)
  return withFigures(
    {
      ...newLine(product, line.qty, null, pricing),
      prod_price: line.rate,
      cp: line.rate,
      productDiscount,
      discPercentage: gross > 0 ? toPaise((productDiscount / gross) * 100) : 0,
    },
    pricing,
  )
}

/** A line whose unit is only guessed, as long as it stands on the entry as it was filled in. */
export interface Guessed {
  id: Product['id']
  qty: number
  rate: number
  says: string
}

/**
 * A partner's line has no unit. What is sold loose here comes in boxes, and may have been sold to us by the piece: the own last cost tells. Its line is then
 * taken over in boxes, where these come to the same goods and the same money.
 */
export function inOwnUnit(product: Product, line: SharedBillLine, { rates }: Pick<Pricing, 'rates'>): { line: SharedBillLine; guessed?: Guessed } {
  const pieces = piecesInUnit(product)
  if (pieces === 1 || !rates?.includes('cp')) return { line }
  const { qty, rate } = line
  const cost = Number(product.cp) || 0
  const [box, piece] = [product.uom || 'boxes', soldBy(product).uom || 'pieces']
  const guess = (line: SharedBillLine, says: string) => ({
    line,
    guessed: { id: product.id, qty: line.qty, rate: line.rate, says: `${product.prod_name}: ${says}` },
  })

  const isByPiece = rate * Math.sqrt(pieces) < cost // nearer to the cost of a piece than to that of a box
  const whole = { ...line, qty: toPaise(qty / pieces), rate: toPaise(rate * pieces) }
  if (isByPiece && toPaise(whole.qty * pieces) === qty && toPaise(whole.qty * whole.rate) === toPaise(qty * rate))
    return guess(whole, `${qty} ${piece} at ₹ ${money(rate)} are entered as ${whole.qty} ${box} at ₹ ${money(whole.rate)}`)
  if (!isByPiece && rate >= cost / 2 && rate <= cost * 2) return { line }
  const last = cost > 0 ? `the last cost was ₹ ${money(cost)}` : 'it has no last cost'
  return guess(line, `${qty} ${box} at ₹ ${money(rate)}, but ${last}. Are these ${piece}?`)
}

/** What was meant by a product on the entry. */
export interface Meant {
  line: SharedBillLine
  by: Match<Product>['by'] | 'user'
}

interface Entry {
  now: Pick<BillState, 'party' | 'lines' | 'number' | 'date'>
  pricing: Pick<Pricing, 'untaxed'>
  /** What it comes to. */
  rounded: number
  /** The own company has a GSTIN. */
  taxed: boolean
}
interface Asked {
  seller: string
  /** What the page calls its parties. */
  word: string
  total: number
  matched: MatchedParty | undefined
  meant: ReadonlyMap<Product['id'], Meant>
  guessed?: readonly Guessed[]
  /** The year in which entries are made. */
  year: { from: string; to: string } | undefined
}

/** What differs from the partner's bill, or is only guessed. An entry without such points may be saved unseen. */
export function openPoints({ now, pricing, rounded, taxed }: Entry, { seller, word, total, matched, meant, guessed = [], year }: Asked): string[] {
  const { party, lines, number, date } = now
  const points: string[] = []
  if (!party) points.push(`${seller} isn’t among your ${word}s: choose who it is`)
  else if (matched?.by === 'name' && matched.party.id === party.id) points.push(`${party.cus_name} was found by its name only`)
  if (!number.trim()) points.push('The invoice has no number')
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
