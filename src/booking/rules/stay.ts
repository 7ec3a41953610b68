// A stay: its nights, what it comes to, which nights are free, and how a room stands on a day.
import { addDays, type Day, daysFrom } from '../../toolkit/rules/calendar.ts'
import { sumOf, toPaise } from '../../toolkit/rules/inr.ts'

/** By their numbers, as they are stored. */
export const bookingWords = ['Reserved', 'Checked In', 'Checked Out', 'Cancelled']
export const [RESERVED, INSIDE, BILLED, CANCELLED] = [0, 1, 2, 3]
export const roomWords = ['Ready', 'Cleaning', 'Out of Service']
export const [READY, CLEANING, OUT_OF_SERVICE] = [0, 1, 2]

export const stateWords = { available: 'Available', occupied: 'Occupied', reserved: 'Reserved', cleaning: 'Cleaning', oos: 'Out of Service' }
export type RoomState = keyof typeof stateWords
const ownStates: RoomState[] = ['available', 'cleaning', 'oos']

export interface Nights {
  check_in: Day
  check_out: Day
}
export const nightsOf = ({ check_in, check_out }: Nights) => (check_in && check_out ? Math.max(daysFrom(check_in, check_out), 0) : 0)

interface Charged extends Nights {
  room_rate: number
  facilities: readonly { rate_day: number }[]
  items: readonly { qty: number; rate: number }[]
}
/** What each part comes to, and all of them together: before GST where that comes on top. */
export function amountsOf(stay: Charged) {
  const nights = nightsOf(stay)
  const room = toPaise(stay.room_rate * nights)
  const facilities = sumOf(stay.facilities.map(({ rate_day }) => toPaise(rate_day * nights)))
  const items = sumOf(stay.items.map(({ qty, rate }) => qty * rate))
  return { nights, room, facilities, items, total: sumOf([room, facilities, items]) }
}

export interface Held extends Nights {
  id: number
  book_stat: number
  /** When the guest really came; empty until then. */
  checked_in_at?: string
}
const isOpen = ({ book_stat }: Pick<Held, 'book_stat'>) => book_stat === RESERVED || book_stat === INSIDE

/** The first morning on which its room is free again: who should have left is there tonight, too. */
const freeFrom = ({ book_stat, check_out }: Held, today: Day) => (book_stat === INSIDE && check_out < today ? addDays(today, 1) : check_out)

/** The booking that has one of these nights already. Who leaves makes room for who comes on that day. */
export const clashOf = <Booking extends Held>({ check_in, check_out }: Nights, bookings: readonly Booking[], { id, today }: { id: number; today: Day }) =>
  bookings.find(other => other.id !== id && isOpen(other) && check_in < freeFrom(other, today) && other.check_in < check_out)

/**
 * How a room stands on a day. A guest who is in holds it until he is checked out, a reservation from its first night to its last; else it is as
 * housekeeping has left it.
 */
export function stateOn<Booking extends Held>(day: Day, bookings: readonly Booking[], { room_stat, today }: { room_stat: number; today: Day }) {
  const came = ({ check_in, checked_in_at }: Held) => (checked_in_at && checked_in_at < check_in ? checked_in_at.slice(0, 10) : check_in)
  const inside = bookings.find(one => one.book_stat === INSIDE && came(one) <= day && (day <= one.check_out || day <= today))
  const coming = bookings.find(one => one.book_stat === RESERVED && one.check_in <= day && day < one.check_out)
  const leavesBefore = inside && coming && day > today && inside.check_out <= day
  const booking = leavesBefore ? coming : (inside ?? coming)
  const later = bookings.flatMap(one => (one.book_stat === RESERVED && one !== booking && one.check_in >= day ? one.check_in : []))
  return {
    state: booking ? (booking === inside ? 'occupied' : 'reserved') : (ownStates[room_stat] ?? 'available'),
    overdue: booking !== undefined && booking === inside && booking.check_out < day,
    booking,
    next_in: later.sort()[0] ?? '',
  } satisfies { state: RoomState; [field: string]: unknown }
}

/** How many rooms stand how, and what the day brings. */
export function countsOf(day: Day, rooms: readonly { state: RoomState }[], bookings: readonly Held[], today: Day) {
  const inState = (state: RoomState) => rooms.filter(room => room.state === state).length
  const own = (has: (one: Held) => boolean) => bookings.filter(has).length
  return {
    ...(Object.fromEntries(Object.keys(stateWords).map(state => [state, inState(state as RoomState)])) as Record<RoomState, number>),
    arrivals: own(({ book_stat, check_in }) => book_stat === RESERVED && check_in === day),
    departures: own(({ book_stat, check_out }) => book_stat === INSIDE && check_out === day),
    overdue: own(({ book_stat, check_out }) => book_stat === INSIDE && check_out < day && day <= today),
  }
}

interface Ordered {
  prod_id: number
  qty: number
  kot_qty: number
}
/** Of a stay's room service, what the kitchen has not heard of. */
export const unsent = <Item extends Ordered>(items: readonly Item[]) =>
  items.flatMap(item => {
    const more = Number((item.qty - (Number(item.kot_qty) || 0)).toFixed(3))
    return more > 0 ? { ...item, qty: more } : []
  })
