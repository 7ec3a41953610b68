// How the front desk writes prices, days and times.
import type { Product } from '../../masters/operations.ts'
import { dashedDay, shownClock, shownDay } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { newLine, type Pricing } from '../../trade/rules/line.ts'
import type { Room } from '../operations.ts'

/** Returns a time of day as users read it: "14:30" → "2:30 PM", "9" → "9:00 AM". */
export const time = (clock: string | null | undefined) => {
  const [hour = '', minutes = ''] = (clock ?? '').trim().split(':')
  return hour && shownClock(`${hour.padStart(2, '0')}:${minutes.padEnd(2, '0')}`).replace(/^0/, '')
}
/** "21 Dec 2026, 2:30 PM". Without a time, only the day. */
export const dayAndTime = (day: string, clock: string) => [shownDay(day), time(clock)].filter(Boolean).join(', ')
/** A stored time as a text: "21-12-2026 2:25 PM". */
export const momentText = (stored: string) => [dashedDay(stored), time(stored.slice(11, 16))].filter(Boolean).join(' ')
/** "101 (Deluxe)"; only "101" for a room without a type. */
export const roomText = ({ room_no, room_type }: Pick<Room, 'room_no' | 'room_type'>) => (room_type ? `${room_no} (${room_type})` : room_no)
/** "2 Adults, 1 Child" */
export const guestsOf = ({ adults, children }: { adults: number; children: number }) =>
  [counted(adults, 'Adult'), children > 0 && `${children} Child`].filter(Boolean).join(', ')

/** Returns the price of one piece on a bill, after the discount for the customer's type. 0 without a product. GST is included if `pricing.inclusive`. */
export function billPriceOf(product: Product | undefined, pricing: Pricing) {
  if (!product) return 0
  const { prod_price, productDiscount } = newLine(product, 1, null, pricing)
  return roundMoney(prod_price - productDiscount)
}
