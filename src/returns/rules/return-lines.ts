// Works out what can come back of a bill's lines and what is refunded: a share of the amounts that the bill has booked.
import { type Day, monthStart } from '../../toolkit/rules/calendar.ts'
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { roundMoney, roundToRupee, sumOf } from '../../toolkit/rules/inr.ts'
import type { BillLine, Goods, Refund, RefundRecord, ReturnRecord, ReturnSaved, SavedLine, SavedReturn } from '../operations.ts'

export interface ReturnLine {
  of: BillLine
  /** The most that can come back. */
  most: number
  /** The quantity in the saved return; 0 in a new one. */
  saved_qty: number
  return_qty: number
  amount: number
  cgstAmt: number
  sgstAmt: number
  /** The line's own discount, which is off `amount` already. */
  discAmt: number
  /** The line's share of the discount on the whole bill, which comes off the total. */
  billDiscount: number
}

const summed = ['qty', 'tot_price', 'tot_cgst', 'tot_sgst', 'bill_discount'] as const
/**
 * Returns one line for each product of a bill, for returns count by product. Some servers send each line of the bill, as for two phones with their own serial
 * numbers. `bill`: the field with the bill's id.
 */
const byProduct = <Line extends { prod_id: number } & Partial<Record<(typeof summed)[number], number>>>(lines: readonly Line[], bill: keyof Line): Line[] =>
  [...groupsOf(lines, line => `${line.prod_id} ${line[bill]}`).values()].map(same => {
    const [first] = same
    if (same.length === 1) return first
    const sums = summed.filter(name => first[name] != null).map(name => [name, Number(same.reduce((sum, line) => sum + (line[name] ?? 0), 0).toFixed(4))])
    return { ...first, ...Object.fromEntries(sums) }
  })

const nothing = { return_qty: 0, amount: 0, cgstAmt: 0, sgstAmt: 0, discAmt: 0, billDiscount: 0 }

/** Returns the quantity and amounts of a return's line when `return_qty` comes back. For 2 of 10 pieces, these are a fifth of the amounts on the bill. */
export function bookedShare({ of }: Pick<ReturnLine, 'of'>, return_qty: number) {
  const share = (amount = 0) => roundMoney(of.qty > 0 ? (amount * return_qty) / of.qty : 0)
  return {
    return_qty,
    amount: share(of.tot_price),
    cgstAmt: share(of.tot_cgst),
    sgstAmt: share(of.tot_sgst),
    billDiscount: share(of.bill_discount),
    discAmt: roundMoney((return_qty * of.price * (of.disc_percentage ?? 0)) / 100),
  }
}

/** Returns the quantity that goes back under warranty, with its amounts at the line's price. Goods are exchanged, not refunded, so nothing is rounded. */
function atPrice({ of }: Pick<ReturnLine, 'of'>, return_qty: number) {
  const { cgst, sgst } = of
  const gross = return_qty * of.price
  const amount = of.gst_price_mode === 1 ? (gross * 100) / (100 + cgst + sgst) : gross
  return { ...nothing, return_qty, amount, cgstAmt: (amount * cgst) / 100, sgstAmt: (amount * sgst) / 100 }
}

const left = (quantity: number) => Math.max(Number(quantity.toFixed(4)), 0)

/**
 * Returns the first of the `goods` of which too little is in stock: its `name`, and how much is `available`. Undefined when there is enough. `wanted`: the
 * lines that go back now, each compared with the whole stock. `taken`: the lines of the saved return, if one is corrected. Their goods count as in stock, and
 * all lines of a product are then compared together.
 */
export async function firstShort(
  goods: readonly Goods[],
  { wanted, taken }: Record<'wanted' | 'taken', readonly { prod_id: number; qty: number }[]>,
  inStock: (prod_id: number) => Promise<number>,
) {
  for (const { prod_id, name, pieces } of goods) {
    const piecesIn = (lines: typeof wanted) => lines.map(line => (line.prod_id === prod_id ? line.qty * pieces : 0))
    const sum = (quantities: number[]) => quantities.reduce((all, more) => all + more, 0)
    const own = sum(piecesIn(taken))
    const most = own > 0 ? sum(piecesIn(wanted)) : Math.max(0, ...piecesIn(wanted))
    if (most <= own) continue
    const available = left((await inStock(prod_id)) + own)
    if (left(most) > available) return { name, available: Math.floor((available / pieces) * 1000 + 1e-6) / 1000 }
  }
}

type Item = ReturnRecord['items'][number]
/** Returns the quantity of an item's product that these lines of saved returns have brought back from its bill. */
const returnedOf = ({ invoice_id, prod_id }: Item, lines: readonly SavedLine[]) =>
  lines.reduce((sum, own) => sum + (own.inv_id === invoice_id && own.prod_id === prod_id ? own.qty : 0), 0)

/**
 * Returns the first billed line of which `items` would bring back too much, with `most`: how much can still come back. Undefined when all is right. `billed`:
 * the bills' lines, which some servers send without `bill_id` for a single bill. `returned`: the lines of other returns.
 */
export function firstBeyondBill(items: readonly Item[], billed: readonly BillLine[], returned: readonly SavedLine[]) {
  for (const item of items) {
    const [of] = byProduct(
      billed.filter(({ bill_id, prod_id }) => (!bill_id || bill_id === item.invoice_id) && prod_id === item.prod_id),
      'bill_id',
    )
    const most = of && left(of.qty - returnedOf(item, returned))
    if (most !== undefined && item.qty > most) return { ...of!, most }
  }
}

/** True when goods that come back on `day` would join a saved return of another month. They would take its day, and count for that month's GST. */
export const movesMonth = ({ mas, sub }: SavedReturn, items: readonly Item[], day: Day) =>
  monthStart(mas[0]!.salesrt_date) !== monthStart(day) && items.some(item => item.qty > returnedOf(item, sub))

const hasTax = ({ tot_cgst, tot_sgst }: BillLine) => tot_cgst !== 0 || tot_sgst !== 0

/** Returns a bill's lines as lines of a new return, without quantities yet. Lines that aren't `isTaxed` get no GST rate. */
export const returnLines = (items: readonly BillLine[], isTaxed = hasTax): ReturnLine[] =>
  byProduct(items, 'bill_id').map(item => {
    const { stock_qty, qty, returned_qty = 0 } = item
    const of = isTaxed(item) ? item : { ...item, cgst: 0, sgst: 0, tot_cgst: 0, tot_sgst: 0 }
    return { of, most: left(stock_qty ?? qty - returned_qty), saved_qty: 0, ...nothing }
  })

/**
 * Returns the bills' `lines` with the quantities and amounts of a saved return. `sub`: its lines, which are found by product and bill. Where the bill doesn't
 * have the product, another bill's line with it is filled, or with `ownBill` none. `figures`: how this kind of return works out its amounts.
 */
export function withSaved(lines: readonly ReturnLine[], sub: readonly SavedLine[], figures = asBooked, ownBill = false): readonly ReturnLine[] {
  if (sub.length === 0) return lines
  const saved = byProduct(sub, 'inv_id')
  const free = new Map(lines.map((line, place) => [place, line]))
  const found = new Map<ReturnLine, SavedLine>()
  for (const isExact of [true, false])
    for (const own of saved) {
      if ([...found.values()].includes(own)) continue
      const mayFill = ({ bill_id }: BillLine) => bill_id === own.inv_id || (!isExact && (!ownBill || !bill_id || !own.inv_id)) // some servers don't name the bill
      const match = [...free].find(([, { of }]) => of.prod_id === own.prod_id && mayFill(of))
      if (!match) continue
      free.delete(match[0])
      found.set(match[1], own)
    }
  return lines.map(line => {
    const own = found.get(line)
    if (!own) return line
    const { qty, tot_price: amount, tot_cgst: cgstAmt, tot_sgst: sgstAmt } = own
    const worked = figures.amountsOf(line, qty)
    const most = left(isCounted(line) ? line.most + qty : line.most)
    return { ...line, ...worked, amount, cgstAmt, sgstAmt, billDiscount: own.bill_discount ?? worked.billDiscount, most, saved_qty: qty }
  })
}

/** Returns the products of a return's lines, without repeats. */
export const goodsOf = (lines: readonly ReturnLine[]): Goods[] => [
  ...new Map(lines.map(({ of }) => [of.prod_id, { prod_id: of.prod_id, name: of.prod_name, pieces: of.pieces ?? 1 }])).values(),
]

/** True when the server says how much of a line can still come back. Otherwise earlier returns must be counted before the save. */
export const isCounted = ({ of }: ReturnLine) => (of.stock_qty ?? of.returned_qty) !== undefined

/** Returns a saved return with the lines `more` added. No quantity gets higher than what can still come back. */
export function withMore(saved: SavedReturn, more: readonly ReturnLine[]): SavedReturn {
  const sub = new Map(byProduct(saved.sub, 'inv_id').map(own => [`${own.prod_id} ${own.inv_id}`, own]))
  for (const line of more) {
    const { prod_id, bill_id: inv_id } = line.of
    const key = `${prod_id} ${inv_id}`
    const now = bookedShare(line, Math.min((sub.get(key)?.qty ?? 0) + line.return_qty, line.most))
    const { return_qty: qty, amount: tot_price, cgstAmt: tot_cgst, sgstAmt: tot_sgst } = now
    sub.set(key, { prod_id, inv_id, qty, tot_price, tot_cgst, tot_sgst, bill_discount: now.billDiscount })
  }
  return { ...saved, sub: [...sub.values()] }
}

/** Returns a return's line as it is sent with the refund, and as add-ons read it. */
export const lineRecord = ({ of, return_qty, amount, discAmt, cgstAmt, sgstAmt }: ReturnLine) => ({
  prod_id: of.prod_id,
  prod_name: of.prod_name,
  barcode: of.barcode,
  hsn: of.hsn_code,
  uom: of.uom,
  invoice_id: of.bill_id,
  invoice_no: of.inv_num,
  cgst: of.cgst,
  sgst: of.sgst,
  sold_qty: of.qty,
  price: of.price,
  gst_price_mode: of.gst_price_mode,
  discPercentage: of.disc_percentage ?? 0,
  origAmount: of.tot_price,
  origCgstAmt: of.tot_cgst,
  origSgstAmt: of.tot_sgst,
  return_qty,
  amount,
  discAmt,
  cgstAmt,
  sgstAmt,
})

export interface ReturnTotals {
  amount: number
  cgst: number
  sgst: number
  discount: number
  /** The total to the paisa. What is refunded is `rounded`, in whole rupees. */
  exact: number
  rounded: number
}

/** Returns the totals of a return's lines. `discount`: the lines' parts of discounts on whole bills. It is taken off the total. */
export function returnTotals(lines: Iterable<ReturnLine>): ReturnTotals {
  const sum = { amount: 0, cgst: 0, sgst: 0, discount: 0 }
  for (const { amount, cgstAmt, sgstAmt, billDiscount } of lines) {
    sum.amount += amount
    sum.cgst += cgstAmt
    sum.sgst += sgstAmt
    sum.discount += billDiscount
  }
  const [amount, cgst, sgst, discount] = [sum.amount, sum.cgst, sum.sgst, sum.discount].map(roundMoney) as [number, number, number, number]
  const exact = roundMoney(amount + cgst + sgst - discount)
  return { amount, cgst, sgst, discount, exact, rounded: roundToRupee(exact) }
}

function exactTotals(lines: Iterable<ReturnLine>): ReturnTotals {
  const sum = { amount: 0, cgst: 0, sgst: 0 }
  for (const { amount, cgstAmt, sgstAmt } of lines) {
    sum.amount += amount
    sum.cgst += cgstAmt
    sum.sgst += sgstAmt
  }
  const exact = sum.amount + sum.cgst + sum.sgst
  return { ...sum, discount: 0, exact, rounded: exact }
}

/** How returns with a refund work out their amounts: as a share of what was booked. */
export const asBooked = { amountsOf: bookedShare, totals: returnTotals }
/** How warranty returns work out their amounts: at the price, and unrounded. */
export const asPriced: typeof asBooked = { amountsOf: atPrice, totals: exactTotals }

/**
 * Returns the record that is sent to save a return. `date`: the day of the return. `sold`: the day of the bill. `id`: the saved return, if one is corrected.
 * `totals`: adds up the lines.
 */
export function returnRecord(
  lines: readonly ReturnLine[],
  { date, sold, id }: { date: string; sold: string; id?: number },
  totals = returnTotals,
): ReturnRecord {
  const { amount, cgst, sgst, rounded } = totals(lines)
  return {
    salesrt_date: date,
    inv_id: [...new Set(lines.map(({ of }) => of.bill_id))].join(','),
    inv_date: sold,
    tot_amt: amount,
    tot_cgst: cgst,
    tot_sgst: sgst,
    grand_tot_amt: rounded,
    items: lines.map(({ of, return_qty, amount, cgstAmt, sgstAmt, billDiscount }) => ({
      invoice_id: of.bill_id,
      prod_id: of.prod_id,
      qty: return_qty,
      price: of.price,
      tot_price: amount,
      tot_cgst: cgstAmt,
      tot_sgst: sgstAmt,
      ...(billDiscount && { bill_discount: billDiscount }),
    })),
    ...(id && { edit_id: id }),
  }
}

/** Returns a return's taxes as its party is charged: CGST and SGST, or for a party in another state (`tax_type` 1) their sum as IGST. */
export const chargedTaxes = (tax_type: number | undefined, { cgst, sgst }: Pick<ReturnTotals, 'cgst' | 'sgst'>) =>
  tax_type === 1 ? { tot_cgst: 0, tot_sgst: 0, tot_igst: sumOf([cgst, sgst]) } : { tot_cgst: cgst, tot_sgst: sgst, tot_igst: 0 }

/**
 * Returns the record that is sent to save a return's refund. `saved`: the server's answer when it saved the return's lines; `day`: the day of the return;
 * `tax_type`: 1 when the party is in another state.
 */
export function refundRecord(
  lines: readonly ReturnLine[],
  { saved, day, tax_type }: { saved: ReturnSaved; day: Day; tax_type: number },
  refund: Refund & { org_bank_id: number },
): RefundRecord {
  return {
    ...refund,
    sales_rt_id: saved.sales_rt_id!,
    inv_date: day,
    tax_type: tax_type === 1 ? 1 : 0,
    ...chargedTaxes(tax_type, returnTotals(lines)),
    old_cgst: saved.old_cgst ?? 0,
    old_sgst: saved.old_sgst ?? 0,
    items: lines.map(lineRecord),
  }
}
