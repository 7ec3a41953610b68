// What comes back of a bill's lines, and what is refunded for it: the share of the amounts that the bill has booked.
import { type Day, monthStart } from '../../toolkit/rules/calendar.ts'
import { toPaise, toRupee } from '../../toolkit/rules/inr.ts'
import type { BillLine, Goods, ReturnRecord, SavedLine, SavedReturn } from '../operations.ts'

export interface ReturnLine {
  of: BillLine
  /** The most that can come back. */
  most: number
  /** What the return held when it was opened again. */
  saved_qty: number
  return_qty: number
  amount: number
  cgstAmt: number
  sgstAmt: number
  /** Its own discount, which its amount is without already. */
  discAmt: number
  /** Its share of the discount on the whole bill, which comes off the total. */
  billDiscount: number
}

const nothing = { return_qty: 0, amount: 0, cgstAmt: 0, sgstAmt: 0, discAmt: 0, billDiscount: 0 }

/** A quantity of a line, with its share of all amounts. */
export function back({ of }: Pick<ReturnLine, 'of'>, return_qty: number) {
  const share = (amount = 0) => toPaise(of.qty > 0 ? (amount * return_qty) / of.qty : 0)
  return {
    return_qty,
    amount: share(of.tot_price),
    cgstAmt: share(of.tot_cgst),
    sgstAmt: share(of.tot_sgst),
    billDiscount: share(of.bill_discount),
    discAmt: toPaise((return_qty * of.price * (of.disc_percentage ?? 0)) / 100),
  }
}

/** A quantity at its price, less the GST in it: what goes back under warranty is exchanged, not refunded, and nothing is rounded. */
function atPrice({ of }: Pick<ReturnLine, 'of'>, return_qty: number) {
  const { cgst, sgst } = of
  const gross = return_qty * of.price
  const amount = of.gst_price_mode === 1 ? (gross * 100) / (100 + cgst + sgst) : gross
  return { ...nothing, return_qty, amount, cgstAmt: (amount * cgst) / 100, sgstAmt: (amount * sgst) / 100 }
}

const left = (quantity: number) => Math.max(Number(quantity.toFixed(4)), 0)

/** The first product of which more would leave the stock than is there, and how many of it could. What the saved return has taken counts as there. */
export async function shortOf(
  goods: readonly Goods[],
  { wanted, taken }: Record<'wanted' | 'taken', readonly { prod_id: number; qty: number }[]>,
  inStock: (prod_id: number) => Promise<number>,
) {
  for (const { prod_id, name, pieces } of goods) {
    const [more, own] = [wanted, taken].map(lines => lines.reduce((sum, line) => sum + (line.prod_id === prod_id ? line.qty * pieces : 0), 0)) as [
      number,
      number,
    ]
    if (more <= own) continue
    const available = left((await inStock(prod_id)) + own)
    if (left(more) > available) return { name, available: Math.floor((available / pieces) * 1000 + 1e-6) / 1000 }
  }
}

type Item = ReturnRecord['items'][number]
/** How much of an item's product these lines of returns have brought back from its bill. */
const returnedOf = ({ invoice_id, prod_id }: Item, lines: readonly SavedLine[]) =>
  lines.reduce((sum, own) => sum + (own.inv_id === invoice_id && own.prod_id === prod_id ? own.qty : 0), 0)

/** The first line of which more would come back than its bill had, and how much of it still can. `returned`: by other returns. */
export function beyondBill(items: readonly Item[], billed: readonly BillLine[], returned: readonly SavedLine[]) {
  for (const item of items) {
    const of = billed.find(line => line.bill_id === item.invoice_id && line.prod_id === item.prod_id)
    const most = of && left(of.qty - returnedOf(item, returned))
    if (most !== undefined && item.qty > most) return { ...of!, most }
  }
}

/** Whether goods that come back on `day` count for another month, and its GST, when they join a saved return: they take its day. */
export const movesMonth = ({ mas, sub }: SavedReturn, items: readonly Item[], day: Day) =>
  monthStart(mas[0]!.salesrt_date) !== monthStart(day) && items.some(item => item.qty > returnedOf(item, sub))

/** A bill without tax, such as an estimate, shows no rate. `isUntaxed`: whatever its lines say. */
export const returnLines = (items: readonly BillLine[], isUntaxed = false): ReturnLine[] =>
  items.map(item => {
    const { stock_qty, qty, returned_qty = 0, tot_cgst, tot_sgst } = item
    const hasNone = isUntaxed || (tot_cgst === 0 && tot_sgst === 0)
    const of = hasNone ? { ...item, cgst: 0, sgst: 0, tot_cgst: 0, tot_sgst: 0 } : item
    return { of, most: left(stock_qty ?? qty - returned_qty), saved_qty: 0, ...nothing }
  })

/** Each saved line belongs to the line of its product and bill, else to one of its product. Its amounts stay until its quantity is typed again. */
export function bound(lines: readonly ReturnLine[], saved: readonly SavedLine[], figures = asBooked): readonly ReturnLine[] {
  if (saved.length === 0) return lines
  const free = new Map(lines.map((line, place) => [place, line]))
  const found = new Map<ReturnLine, SavedLine>()
  for (const isExact of [true, false])
    for (const own of saved) {
      if ([...found.values()].includes(own)) continue
      const match = [...free].find(([, { of }]) => of.prod_id === own.prod_id && (!isExact || of.bill_id === own.inv_id))
      if (!match) continue
      free.delete(match[0])
      found.set(match[1], own)
    }
  return lines.map(line => {
    const own = found.get(line)
    if (!own) return line
    const { qty, tot_price: amount, tot_cgst: cgstAmt, tot_sgst: sgstAmt } = own
    const worked = figures.back(line, qty)
    const most = left((line.of.stock_qty ?? line.of.returned_qty) === undefined ? line.most : line.most + qty)
    return { ...line, ...worked, amount, cgstAmt, sgstAmt, billDiscount: own.bill_discount ?? worked.billDiscount, most, saved_qty: qty }
  })
}

/** A saved return with more goods of its bills, up to what those have. */
export function withMore(saved: SavedReturn, more: readonly ReturnLine[]): SavedReturn {
  const sub = new Map(saved.sub.map(own => [`${own.prod_id} ${own.inv_id}`, own]))
  for (const line of more) {
    const { prod_id, bill_id: inv_id } = line.of
    const key = `${prod_id} ${inv_id}`
    const now = back(line, Math.min((sub.get(key)?.qty ?? 0) + line.return_qty, line.most))
    const { return_qty: qty, amount: tot_price, cgstAmt: tot_cgst, sgstAmt: tot_sgst } = now
    sub.set(key, { prod_id, inv_id, qty, tot_price, tot_cgst, tot_sgst, bill_discount: now.billDiscount })
  }
  return { ...saved, sub: [...sub.values()] }
}

/** A line as the refund names it. */
export const refundedLine = ({ of, return_qty, amount, discAmt, cgstAmt, sgstAmt }: ReturnLine) => ({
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
  /** To the paisa, and in whole rupees: what is refunded. */
  exact: number
  rounded: number
}

export function returnTotals(lines: Iterable<ReturnLine>): ReturnTotals {
  const sum = { amount: 0, cgst: 0, sgst: 0, discount: 0 }
  for (const { amount, cgstAmt, sgstAmt, billDiscount } of lines) {
    sum.amount += amount
    sum.cgst += cgstAmt
    sum.sgst += sgstAmt
    sum.discount += billDiscount
  }
  const [amount, cgst, sgst, discount] = [sum.amount, sum.cgst, sum.sgst, sum.discount].map(toPaise) as [number, number, number, number]
  const exact = toPaise(amount + cgst + sgst - discount)
  return { amount, cgst, sgst, discount, exact, rounded: toRupee(exact) }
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

/** How a kind of return works out its amounts. */
export const asBooked = { back, totals: returnTotals }
export const asPriced: typeof asBooked = { back: atPrice, totals: exactTotals }

/** What the server is told. */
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
