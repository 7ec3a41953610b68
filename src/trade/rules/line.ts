// A line of a bill: how it is priced when it is added, and what an edit of one of its cells changes.
import type { Product } from '../../masters/operations.ts'
import { typeFields } from '../../masters/rules/prices.ts'
import { isBookable, roundMoney, roundQuantity } from '../../toolkit/rules/inr.ts'
import { convertPrice, type LineFigures, lineFigures, lineRate, type PricedLine, type Round } from './trade-math.ts'

/** The product row that the line was made from, with the line's own fields over it. */
export interface BillingItem extends Product, Required<PricedLine>, LineFigures {
  /** The batch that the line sells from, when a barcode or the saved line named it; null: the stock chooses. */
  batch_id: number | null
  free_qty: number
  /** Per unit sold: per piece for a product sold loose. */
  mrp: number
  discPercentage: number
  discountReason: string
  /** A fixed asset sold in part, and its written-down value. */
  part: number
  part_wdv: number
  serial_num: string
  ecom_batch_id: number | null
  /** The product has left the list, and the server doesn't say with what GST the line was saved. */
  isRateLost?: true
  /** The kitchen makes only what is more than this quantity. */
  isServed?: number
  /** Somebody has ordered the line at this price: it stays, whoever is billed. */
  isPromised?: true
  /** In an area of a restaurant that costs more: the price without that, and what the area adds. */
  areaPrice?: { base: number; extra: number }
  /** Where customers have prices of their own: the usual price, that of this customer, and whether the customer's isn't known yet. */
  customerPrice?: { usual: UnitPrice; own?: UnitPrice; awaits?: true }
}

/** Returns the name and the id of the unit in which the line is sold. For a product that is sold loose, this is the unit of its pieces. */
export const soldBy = ({
  loose_stat,
  sales_uom_name,
  sales_uom_id,
  uom,
  uom_id,
}: Partial<Pick<BillingItem, 'loose_stat' | 'sales_uom_name' | 'sales_uom_id' | 'uom' | 'uom_id'>>) =>
  Number(loose_stat) === 1 ? { uom: sales_uom_name || uom || '', uom_id: sales_uom_id || uom_id || 0 } : { uom: uom || '', uom_id: uom_id || 0 }

/** What one unit costs a customer. */
export interface UnitPrice {
  prod_price: number
  mrp: number
  discPercentage: number
  /** The discount in rupees. */
  perUnit: number
}

/** How this document prices its lines. */
export interface Pricing {
  /** Typed prices contain GST. */
  inclusive: boolean
  /** Lines start from the MRP, less the discount of the customer's type. */
  mrpPricing: boolean
  /** How the company's own prices are meant, where an order has brought another mode. */
  own?: { inclusive: boolean; mrpPricing: boolean }
  /** The same for products with an MRP and no selling price. Their lines start from the MRP, also where others don't. */
  ownOfMrp?: { inclusive: boolean; mrpPricing: boolean }
  /** 0 retailer, 1 distributor, 2 wholesaler. */
  customerType: number
  /** Estimates carry no GST, nor do the bills of a business without a GSTIN whose prices include it. */
  taxFree: boolean
  /** The seller charges no GST: lines keep their rates, but prices contain none. */
  untaxed?: boolean
  /** Where the price of a new line comes from: the first of these that its product has. A sale takes the selling price, a purchase the cost. */
  rates?: readonly ('prod_price' | 'cp')[]
  /**
   * Discounts stay between 0 and the price. Otherwise a price typed above the MRP makes the discount negative, so that the customer pays what was typed, and
   * goods without a price may have a discount.
   */
  discountWithinPrice?: true
  /** What a typed discount is for: each unit, or the whole line. */
  discountOn?: 'unit' | 'line'
  /** When the price changes, the discount in rupees stays, as far as the price allows it. Otherwise its percentage stays. */
  discountStays?: true
  /**
   * When the quantity changes and the discount in percent isn't that in rupees, the one in percent counts, unless it is 0. This happens where a product's price
   * for a type of customer and its discount for them differ. Otherwise the discount in rupees counts.
   */
  percentageCounts?: true
  /** What messages call the discount. */
  discount?: string
  /** How amounts are rounded to paise: by `roundMoney`, or as given here. */
  round?: Round
}

/** Returns how many pieces are in a unit, for a product that is sold loose; else 1. */
export const piecesInUnit = ({ loose_stat, loose_count }: Pick<Product, 'loose_stat' | 'loose_count'>) =>
  loose_stat === 1 && loose_count > 0 ? loose_count : 1

/**
 * Returns the discount of a type of customer on `unitPrice`, the MRP of a unit. `discPercentage`: in percent. `perUnit`: in rupees. If the product has an exact
 * price for that type, `perUnit` leads to this price. `customerType`: 0 retailer, 1 distributor, 2 wholesaler.
 */
export function typeDiscount(product: Product, unitPrice: number, customerType: number) {
  const { discount, price } = typeFields[customerType] ?? typeFields[0]
  const discPercentage = product[discount] || 0
  const exact = product[price] || 0
  const perUnit = exact > 0 ? Math.max(roundMoney(unitPrice - roundMoney(exact / piecesInUnit(product))), 0) : roundMoney((unitPrice * discPercentage) / 100)
  return { discPercentage, perUnit }
}

/** Returns the line with its taxes and amounts worked out anew. */
export const withFigures = <Line extends PricedLine>(
  line: Line,
  { inclusive, untaxed, round }: Pick<Pricing, 'inclusive' | 'untaxed' | 'round'>,
): Line & LineFigures => ({
  ...line,
  ...lineFigures(line, inclusive, !untaxed, round),
})

/** The price of a line. On a purchase it is the product's cost, too. */
const atRate = (prod_price: number, { rates }: Pricing) => ({ prod_price, ...(rates?.includes('cp') && { cp: prod_price }) })

/** Returns a new line for `qty` of a product, with the price, discount and taxes that `pricing` gives it. `batchId` null: the stock chooses the batch. */
export function newLine(product: Product, qty: number, batchId: number | null, pricing: Pricing): BillingItem {
  const hasMrpAlone = !pricing.mrpPricing && !(product.prod_price > 0) && product.mrp > 0
  const startsFromMrp = pricing.mrpPricing && product.mrp > 0 // an MRP includes GST, whatever the company's own prices do
  const own = startsFromMrp ? undefined : (pricing.own ?? (hasMrpAlone ? pricing.ownOfMrp : undefined))
  if (own) {
    const line = newLine(product, qty, batchId, { ...pricing, ...own, own: undefined })
    const read = (price: number) => roundMoney(convertPrice(price, own, pricing, lineRate(product)))
    return withFigures({ ...line, prod_price: read(line.prod_price), productDiscount: read(line.productDiscount) }, pricing)
  }
  const mrp = product.mrp || 0
  const unitMrp = pricing.mrpPricing && mrp > 0 ? roundMoney(mrp / piecesInUnit(product)) : 0
  const { discPercentage, perUnit } = unitMrp > 0 ? typeDiscount(product, unitMrp, pricing.customerType) : { discPercentage: 0, perUnit: 0 }
  const { rates = ['prod_price'] } = pricing
  const rate = unitMrp || rates.map(field => product[field]).find(price => price > 0) || 0
  return withFigures(
    {
      ...product,
      ...atRate(rate, pricing),
      batch_id: batchId,
      ecom_batch_id: batchId ?? product.batch_id ?? null,
      qty,
      free_qty: 0,
      mrp: unitMrp || mrp,
      discPercentage,
      productDiscount: roundMoney(perUnit * qty),
      cgst: pricing.taxFree ? 0 : product.cgst || 0,
      sgst: pricing.taxFree ? 0 : product.sgst || 0,
      groupDiscount: 0,
      discountReason: '',
      part: 0,
      part_wdv: 0,
      serial_num: '',
    },
    pricing,
  )
}

/**
 * Returns the line with the discount on the MRP for `pricing.customerType`. Lines without an MRP, parts of a fixed asset, and lines at the customer's own price
 * stay as they are.
 */
export function forCustomerType(line: BillingItem, pricing: Pricing): BillingItem {
  if (!pricing.mrpPricing || line.part === 1 || !(line.mrp > 0) || line.customerPrice?.own) return line
  const { discPercentage, perUnit } = typeDiscount(line, line.prod_price, pricing.customerType)
  const { customerPrice } = line
  const usual = customerPrice && { ...customerPrice.usual, discPercentage, perUnit }
  return withFigures(
    { ...line, discPercentage, productDiscount: roundMoney(perUnit * line.qty), ...(usual && { customerPrice: { ...customerPrice, usual } }) },
    pricing,
  )
}

/** What a new line's price and GST come from: the product as the catalogue has it, and how the document prices its lines. */
interface Listed {
  product: Product
  pricing: Pricing
}
const same = (one: BillingItem, other: BillingItem, fields: readonly (keyof BillingItem)[]) => fields.every(field => one[field] === other[field])
const rateFields = ['cgst', 'sgst'] as const
const priceFields = ['prod_price', 'mrp', 'productDiscount'] as const

/** Returns a new line of a listed product, with the quantity and batch of another line. */
const newLike = ({ qty, batch_id }: BillingItem, { product, pricing }: Listed) => newLine(product, qty, batch_id, pricing)

/**
 * Returns the line with the price and GST that it would have if it were added now. `then`: what these came from when it was added. `now`: what they come from
 * now. A price that was changed since, or is the customer's own, stays.
 */
export function asAddedNow(line: BillingItem, then: Listed, now: Listed): BillingItem {
  const [before, fresh] = [newLike(line, then), newLike(line, now)]
  if (same(before, fresh, [...rateFields, ...priceFields])) return line
  const isKept = line.customerPrice?.own !== undefined || !same(line, before, priceFields)
  const { prod_price, mrp, discPercentage, productDiscount } = isKept ? line : fresh
  const { cgst, sgst } = same(line, before, rateFields) ? fresh : line // in an estimate, lines may have kept their GST
  const { batch_id, customerPrice } = line
  const usual = customerPrice && { customerPrice: { ...customerPrice, usual: unitPriceOf(fresh) } }
  return withFigures({ ...line, ...now.product, batch_id, prod_price, mrp, discPercentage, productDiscount, cgst, sgst, ...usual }, now.pricing)
}

/** Returns the line at its price, with the GST that it would have if it were added now. GST that was changed since it was added stays. */
export function withGstOfNow(line: BillingItem, then: Listed, now: Listed): BillingItem {
  const [before, fresh] = [newLike(line, then), newLike(line, now)]
  if (same(before, fresh, rateFields) || !same(line, before, rateFields)) return line
  const { cgst, sgst, hsn_code } = fresh
  return withFigures({ ...line, cgst, sgst, hsn_code }, now.pricing)
}

/** Returns what a new line for one unit of a product costs, as a text to compare. */
const priceText = (product: Product, pricing: Pricing) => {
  const { prod_price, mrp, productDiscount } = newLine(product, 1, null, pricing)
  return JSON.stringify([prod_price, mrp, productDiscount])
}

/**
 * Returns the line after its product was corrected, with the new name, unit, GST and barcode. `before`: the product until then. On a purchase, the line
 * takes the cost price. On a sale it takes the new price if that has changed, and keeps its discount unless the bill prices from the MRP. But the price
 * stays if somebody has ordered the line at it, if the line sells from another batch than `product.batch_id`, or if it is a part of a fixed asset.
 */
export function withCorrectedProduct(line: BillingItem, product: Product, pricing: Pricing, before?: Product): BillingItem {
  const { batch_id, ecom_batch_id, qty, free_qty, serial_num, isServed } = line
  const taxFree = pricing.taxFree && lineRate(line) === 0 // lines that were there before the bill became an estimate have kept their GST
  const fresh = newLine(product, qty, batch_id, { ...pricing, taxFree })
  const { prod_name, hsn_code, uom_id, uom, cgst, sgst, loose_stat, sales_uom_id, sales_uom_name, loose_count } = fresh
  const isOfOtherBatch = batch_id !== null && batch_id !== product.batch_id
  const { disc_ret, disc_dis, disc_wh, ret_sel_price, dis_sel_price, wh_sel_price, barcode, batch_no, expire } = isOfOtherBatch ? line : fresh
  const types = { disc_ret, disc_dis, disc_wh, ret_sel_price, dis_sel_price, wh_sel_price } // for the customer who is picked next
  const units = { uom_id, uom, loose_stat, sales_uom_id, sales_uom_name, loose_count }
  const corrected = withFigures({ ...line, prod_name, hsn_code, cgst, sgst, ...units, ...types, barcode, batch_no, expire }, pricing)
  if (pricing.rates?.includes('cp')) return editLine(corrected, 'prod_price', product.cp ?? fresh.prod_price, pricing).line
  const isSamePrice = before !== undefined && priceText(before, pricing) === priceText(product, pricing)
  if (isSamePrice || isOfOtherBatch || line.isPromised || line.part === 1) return corrected
  const available_stock = fresh.available_stock ?? line.available_stock // a product that was just saved comes without it
  const anew = { ...fresh, ecom_batch_id, free_qty, serial_num, isServed, available_stock }
  if (pricing.mrpPricing && fresh.mrp > 0) return anew
  const { discPercentage, productDiscount } = line
  return editLine({ ...anew, discPercentage, productDiscount }, 'prod_price', fresh.prod_price, pricing).line
}

/** The cells of a line that the user can type into. `displayPrice`: the price after discount. */
export type LineCell = 'qty' | 'free_qty' | 'prod_price' | 'mrp' | 'displayPrice' | 'discPercentage' | 'productDiscount'

export interface LineEdit {
  line: BillingItem
  /** For the user, when what was typed was cut to what is possible. */
  warning?: string
}

const decimals = (amount: number) => String(amount).split('.')[1]?.length ?? 0

/**
 * Returns the discount in rupees on one unit. The line has it for its whole quantity, in whole paise: 0.41 on 0.125 kg may be 3.28 or 3.30 a kilogram. So the
 * line's percentage says how much it is, if that comes to the same. But if the percentage has more decimals, the rupees were typed: ₹20 off 333 are 6.01%, and
 * these would be 20.01.
 */
export function unitDiscount({ productDiscount, qty, prod_price, discPercentage }: BillingItem) {
  if (!(qty > 0)) return 0
  const inRupees = roundMoney(productDiscount / qty)
  const byPercentage = roundMoney((prod_price * discPercentage) / 100)
  const isTyped = percentOf(inRupees, prod_price) === discPercentage && decimals(inRupees) <= decimals(discPercentage)
  return !isTyped && roundMoney(byPercentage * qty) === productDiscount ? byPercentage : inRupees
}

/** Returns what one unit of the line costs: price, MRP and discount. */
export const unitPriceOf = (line: BillingItem): UnitPrice => ({
  prod_price: line.prod_price,
  mrp: line.mrp,
  discPercentage: line.discPercentage,
  perUnit: unitDiscount(line),
})

/** A discount is stored for the whole line. Returns the amount that it is typed for, and how many of those the line has. */
const discounted = ({ prod_price, qty }: BillingItem, { discountOn, round = roundMoney }: Pricing) =>
  discountOn === 'line' ? { whole: round(prod_price * qty), times: 1 } : { whole: prod_price, times: qty }

/** Returns the line's discount in rupees as its box shows it: for the whole line or for one unit, as `discountOn` says. */
export const shownDiscount = (line: BillingItem, { discountOn }: Pricing) => (discountOn === 'line' ? line.productDiscount : unitDiscount(line))

/** Returns how many percent of `whole` are `part`, with two decimals. */
export const percentOf = (part: number, whole: number, round: Round = roundMoney) => (whole > 0 ? round((part / whole) * 100) : 0)

/**
 * Returns the `line` after the user has typed an amount into one of its cells. `warning`: tells the user that the amount was too high and was reduced. NaN or
 * an amount below 0 changes nothing. Quantities have up to three decimals.
 */
export function editLine(line: BillingItem, cell: LineCell, entered: number, pricing: Pricing): LineEdit {
  if (!isBookable(entered)) return { line }
  const typed = cell === 'qty' || cell === 'free_qty' ? roundQuantity(entered) : entered
  const done = (changes: Partial<BillingItem>, warning?: string): LineEdit => ({ line: withFigures({ ...line, ...changes }, pricing), warning })
  const { whole, times } = discounted(line, pricing)
  const { discount = 'Discount', round = roundMoney } = pricing
  const tooHigh = (most: number) => `${discount} cannot be more than the price (max ₹${most.toFixed(2)})`

  if (cell === 'displayPrice') {
    const off = roundMoney(line.prod_price - typed) // above the MRP it is negative: the customer pays what was typed
    const perUnit = pricing.discountWithinPrice ? Math.max(off, 0) : off
    return done({ discPercentage: percentOf(perUnit, line.prod_price), productDiscount: roundMoney(perUnit * line.qty) })
  }
  if (cell === 'productDiscount') {
    const tooMuch = (whole > 0 || pricing.discountWithinPrice) && typed > whole
    const off = tooMuch ? whole : typed
    return done({ productDiscount: roundMoney(off * times), discPercentage: percentOf(off, whole, round) }, tooMuch ? tooHigh(whole) : undefined)
  }
  if (cell === 'discPercentage') {
    const discPercentage = Math.min(typed, 100)
    const productDiscount = roundMoney(round((whole * discPercentage) / 100) * times)
    return done({ discPercentage, productDiscount }, typed > 100 ? 'Discount % cannot be more than 100' : undefined)
  }

  // Worked out from the rounded percentage, ₹10 off a dear product would be another amount for two of them.
  const rupeesCount = !pricing.percentageCounts || [0, percentOf(unitDiscount(line), line.prod_price)].includes(line.discPercentage)
  if (cell === 'qty' && line.qty > 0 && pricing.discountOn !== 'line' && rupeesCount)
    return done({ qty: typed, productDiscount: roundMoney(unitDiscount(line) * typed) })

  const isRate = cell === 'prod_price' || (cell === 'mrp' && pricing.mrpPricing)
  const changed = { ...line, [cell]: typed, ...(isRate && atRate(typed, pricing)) }
  if (cell !== 'free_qty' && pricing.discountStays && changed.productDiscount > 0) {
    const { whole, times } = discounted(changed, pricing)
    const most = roundMoney(whole * times)
    const productDiscount = Math.min(changed.productDiscount, most)
    return done(
      { ...changed, productDiscount, discPercentage: percentOf(productDiscount, most, round) },
      productDiscount < changed.productDiscount ? tooHigh(most) : undefined,
    )
  }
  if (cell !== 'free_qty' && changed.discPercentage > 0) {
    const { whole, times } = discounted(changed, pricing)
    changed.productDiscount = roundMoney(round((whole * changed.discPercentage) / 100) * times) // the percentage stays
  }
  return done(changed)
}
