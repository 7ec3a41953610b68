// What a stay puts on a bill: its nights, its facilities, and what was ordered, at the prices that the booking says.
import type { Product } from '../../masters/operations.ts'
import { dashedDay, indiaDay } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { toPaise, toThousandths } from '../../toolkit/rules/inr.ts'
import { type BillingItem, newLine, type Pricing, withFigures } from '../../trade/rules/line.ts'
import type { BilledStay, Booking } from '../operations.ts'
import { cameOn } from './stay.ts'

interface Charge {
  prod_id: number
  name: string
  qty: number
  rate: number
  /** Stands beside the line. */
  note?: string
}

const typed = (type: string) => type && ` (${type})`

/** What was ordered at one rate is one line; else each stands for itself. */
export function chargesOn(stay: Booking): Charge[] {
  const { room_no, room_type, check_in, check_out, nights } = stay
  const room = { prod_id: stay.room_prod_id, name: `Room ${room_no}`, qty: Number(nights), rate: Number(stay.room_rate) }
  const items = new Map<string, Charge>()
  for (const { prod_id, item_name, qty, rate } of stay.items) {
    const key = `${prod_id} ${Number(rate)}`
    items.set(key, { prod_id, name: item_name, qty: toThousandths((items.get(key)?.qty ?? 0) + Number(qty)), rate: Number(rate) })
  }
  return [
    { ...room, note: `Room ${room_no}${typed(room_type)} · ${dashedDay(check_in)} to ${dashedDay(check_out)}` },
    ...stay.facilities.map(({ prod_id, fac_name, nights, rate_day }) => ({
      prod_id,
      name: fac_name,
      qty: Number(nights),
      rate: Number(rate_day),
      note: `${fac_name} · ${nights} day(s)`,
    })),
    ...items.values(),
  ].filter(({ prod_id, qty }) => Number(prod_id) && qty > 0)
}

/** A product, and how many of it an invoice has. */
export interface Billed {
  prod_id: number
  qty: number
}
interface Invoice {
  bill_id: number
  inv_date: string
  items: readonly Billed[]
}
/** From this day on a stay may be billed: who pays in advance has his invoice before he comes. */
export const bookedOn = (stay: Pick<Booking, 'check_in' | 'checked_in_at' | 'created_at'>) =>
  [cameOn(stay), indiaDay(stay.created_at) ?? cameOn(stay)].sort()[0]!

/**
 * Of the guest's invoices those that have his nights: made in advance, from a proforma, or typed by hand. `left`: rooms, by their products, that he
 * has on no other booking. Who has moved has his nights there, and they count as those of the room where he is now.
 */
export const withNights = <Made extends Invoice>(stay: Booking, invoices: readonly Made[], left: ReadonlySet<number> = new Set()) =>
  invoices.flatMap(invoice => {
    const room = Number(stay.room_prod_id)
    const items = invoice.items.map(item => (left.has(Number(item.prod_id)) ? { ...item, prod_id: room } : item))
    return invoice.inv_date.slice(0, 10) >= bookedOn(stay) && items.some(({ prod_id }) => Number(prod_id) === room) ? { ...invoice, items } : []
  })

/** Whether an invoice that names these rooms is that of the stay which it has closed, in room `closed`, and of no other. */
export const isOfClosed = (named: readonly string[], closed: string | undefined, { room_no }: Pick<Booking, 'room_no'>) =>
  closed !== undefined && (closed === room_no || named.length === 1 || !named.includes(closed))

/** What of a stay those invoices don't have. */
export function chargesBeside(stay: Booking, billed: readonly Billed[]): Charge[] {
  const left = new Map<number, number>()
  for (const { prod_id, qty } of billed) left.set(Number(prod_id), (left.get(Number(prod_id)) ?? 0) + Number(qty))
  return chargesOn(stay).flatMap(charge => {
    const known = Math.min(left.get(Number(charge.prod_id)) ?? 0, charge.qty)
    left.set(Number(charge.prod_id), (left.get(Number(charge.prod_id)) ?? 0) - known)
    const qty = toThousandths(charge.qty - known)
    return qty > 0 ? { ...charge, qty } : []
  })
}

/** Where the page has that price itself, its MRP and discount stay; a free night is free. */
function lineOf(product: Product, { qty, rate, note: serial_num = '' }: Charge, pricing: Pricing): BillingItem {
  const own = { ...newLine(product, qty, null, pricing), serial_num }
  const price = (own.prod_price * qty - own.productDiscount) / qty
  return Math.abs(price - rate) < 0.01 ? own : withFigures({ ...own, prod_price: toPaise(rate), productDiscount: 0, discPercentage: 0 }, pricing)
}

/** Its lines, and those that can't be on a bill of today. */
export function stayLines(charges: readonly Charge[], products: readonly Product[], pricing: Pricing) {
  const known = new Map(products.map(product => [Number(product.id), product]))
  return {
    lines: charges.flatMap(charge => {
      const product = known.get(Number(charge.prod_id))
      return product ? lineOf(product, charge, pricing) : []
    }),
    lost: charges.flatMap(({ prod_id, name, qty }) =>
      known.has(Number(prod_id)) ? [] : `${name} × ${qty} — not a sales item here (deleted or Purchase-only)`,
    ),
  }
}

/** What the bill says of its stay. */
export const stayText = ({ room_type, book_no, check_in, check_out, nights }: BilledStay) => ({
  type: typed(room_type),
  about: ` · ${book_no}`,
  nights: ` · ${dashedDay(check_in)} → ${dashedDay(check_out)} · ${counted(Number(nights), 'night')}`,
})
