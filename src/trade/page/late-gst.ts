// A saved document gets other GST only when the user wants that: GST at all, when the seller had no GSTIN before, or the rates that its products have today.
import { ui } from '../../toolkit/page/ui.ts'
import { productsOfKind } from '../rules/assets.ts'
import { discountParts, withDiscountParts } from '../rules/group-discounts.ts'
import { type BillingItem, type Pricing, withFigures } from '../rules/line.ts'
import { unratedLines } from '../rules/saved-bill.ts'
import { lineRate } from '../rules/trade-math.ts'
import type { Bill } from './bill.ts'

/** Asks, when a saved bill without GST is first saved again, whether to add the GST that a new one would have. Call this once the bill is on the page. */
export function askForGst(bill: Bill) {
  if (bill.now.chargesGst !== false) return
  /** Returns the lines with the GST rates that their products have today. */
  function ratedLines() {
    const products = productsOfKind(bill.now, bill.catalogue.products)
    return bill.now.lines.map((line): BillingItem => {
      const { cgst, sgst } = products.get(line.id) ?? line
      return { ...line, cgst, sgst }
    })
  }
  /** True when a new bill would have GST that this one lacks. Another supplier brings GST by himself, but not to lines that were saved with a rate of 0. */
  const isNowTaxed = () =>
    !bill.side.pricing({ ...bill.now, chargesGst: null }, bill.facts).untaxed &&
    (bill.pricing().untaxed || ratedLines().some((line, place) => lineRate(line) > 0 && lineRate(bill.now.lines[place]!) === 0))
  let isAsked = false
  bill.wanted.on(async isWanted => {
    if (!isWanted || isAsked || !isNowTaxed()) return
    const document = bill.side.words.document.toLowerCase()
    const text = `This ${document} was saved without GST. Today it would have GST.`
    const answer = await ui.choose({ title: 'Add GST?', text, yes: 'Keep Without GST', other: 'Add GST', no: 'Cancel' })
    isAsked = answer !== undefined
    if (answer !== 'other') return isAsked
    bill.change({ chargesGst: null })
    const taxed = ratedLines().map(line => withFigures(line, bill.pricing()))
    bill.change({ lines: withDiscountParts(taxed, discountParts(bill.now.lines)) })
  })
}

/** By bill, the function that returns its lines with the GST rates that they were saved with. */
const savedLines = new WeakMap<object, () => readonly BillingItem[]>()
/** Asks these questions also on a page that has taken over the bill `before`. Call this once the bill is there. */
export function askOnNewPage(bill: Bill, before: Bill) {
  askForGst(bill)
  askForRates(bill, savedLines.get(before)?.() ?? [])
}

/** By bill, the function that gives its lines the GST rates that they were saved with. */
const keepers = new WeakMap<object, () => void>()
/**
 * Gives the lines of an opened bill the GST rates that they were saved with, unless the user has changed them. Call this before the bill is paid or printed
 * without being saved again.
 */
export const keepRates = (bill: object) => keepers.get(bill)?.()

/**
 * Asks, when a saved bill is first saved again, whether to keep the GST rates that it was saved with, if its products have other rates today. Call this once the
 * bill is on the page. `saved`: its lines with their old rates.
 */
export function askForRates(bill: Bill, saved: readonly BillingItem[]) {
  if (!bill.now.chargesGst || saved.every(line => lineRate(line) === 0)) return // not every server sends the rates
  const opened = [...bill.now.lines] // add-ons change the bill's own list
  const wasTaxFree = bill.pricing().taxFree
  let isAsked = false
  /** Returns the lines with their old rates, and how these have changed since. There are no changes once the user has chosen. */
  function asSaved() {
    const lines = [...bill.now.lines]
    const changes = new Set<string>()
    const { untaxed, taxFree } = bill.pricing()
    if (isAsked || untaxed || (wasTaxFree && !taxFree)) return { lines, changes } // whoever makes an estimate a bill wants its GST
    for (const [nth, { cgst, sgst, groupDiscount }] of saved.entries()) {
      const place = bill.placeOf(opened[nth]!)
      const line = lines[place]
      if (!line) continue
      if (lineRate(line) !== cgst + sgst) changes.add(`${cgst + sgst}% → ${lineRate(line)}%`)
      const isShared = line.groupDiscount === opened[nth]!.groupDiscount // the user hasn't changed the discount on the rate
      lines[place] = withFigures({ ...line, cgst, sgst, ...(isShared && { groupDiscount }) }, bill.pricing())
    }
    return { lines, changes }
  }
  savedLines.set(bill, () => asSaved().lines)
  keepers.set(bill, () => {
    const { lines, changes } = asSaved()
    const isCorrected = opened.some(line => lineRate(bill.now.lines[bill.placeOf(line)] ?? line) !== lineRate(line)) // by the user, here
    if (changes.size > 0 && !isCorrected) bill.change({ lines })
  })
  bill.wanted.on(async isWanted => {
    if (!isWanted) return
    const { lines, changes } = asSaved()
    if (changes.size === 0) return
    const text = `The GST of some products has changed since this ${bill.side.words.document.toLowerCase()} was saved: ${[...changes].join(', ')}.`
    const answer = await ui.choose({ title: 'Keep the old GST?', text, yes: 'Keep Old GST', other: 'Take New GST', no: 'Cancel' })
    isAsked = answer !== undefined
    if (answer === 'yes') bill.change({ lines })
    return isAsked
  })
}

/**
 * Asks whether lines have no GST, when their products have left the list and the server doesn't tell their rates. Returns all `lines`, or undefined when the
 * user goes back to them.
 */
export async function withKnownRates<Line extends { prod_name: string; isRateLost?: true }>(lines: Line[], pricing: Pick<Pricing, 'untaxed' | 'taxFree'>) {
  const unrated = unratedLines(lines, pricing)
  if (unrated.length === 0) return lines
  const names = [...new Set(unrated.map(({ prod_name }) => prod_name))].join(', ')
  const text = `No longer in the list: ${names}. If there was GST on it, go back, remove the line, and add another one in its place.`
  const isFree = await ui.ask({ title: 'GST Not Known', text, yes: 'Save Without GST', no: 'Go Back', loses: true, startsOnNo: true })
  return isFree ? lines.map((line): Line => ({ ...line, isRateLost: undefined })) : undefined
}
