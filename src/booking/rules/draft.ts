// The booking in the wizard, before it is saved: how each step changes it, what is missing, and the requests that save it.
import { addDays, type Day, dashedDay, nearest } from '../../toolkit/rules/calendar.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { roundMoney, roundQuantity, trimmedRupees } from '../../toolkit/rules/inr.ts'
import type { Booking, BookingToSave, Clash, Facility, HotelGuest, Room } from '../operations.ts'
import { amountsOf, cameOn, INSIDE, nightsOf, OUT_OF_SERVICE, RESERVED } from './stay.ts'

/** `items`: only the room service of a saved booking. */
export type Mode = 'new' | 'edit' | 'items'
export type Guest = Pick<HotelGuest, 'id' | 'cus_name' | 'cus_phone' | 'gst_num' | 'cus_addr'> & Partial<HotelGuest>

export interface Ordered {
  prod_id: number
  name: string
  rate: number
  qty: number
  /** The quantity that was sent to the kitchen. */
  kot_qty: number
  /** Added in this wizard: its price changes with the guest. */
  fresh?: boolean
}
/** All that the user can change in a booking. */
export interface Terms {
  roomId: number
  rate: number
  cus: Guest | null
  inDate: Day
  outDate: Day
  inTime: string
  outTime: string
  adults: number
  children: number
  remarks: string
  facIds: number[]
  items: Ordered[]
}
export interface Draft extends Terms {
  mode: Mode
  /** The wizard was opened for the check-out. */
  checkout: boolean
  step: number
  /** 0 until it is saved. */
  bookingId: number
  bookNo: string
  bookStat: number
  /** The days on which the guest was checked in and out. */
  came?: Day
  left?: Day
  /** The agreed rates of its facilities, by their ids. */
  facRates: [id: number, rate: number][]
  /** `was`: the saved booking when it was last read. `tried`: the booking that was sent since then and got no answer. */
  was?: Terms
  tried?: Terms
  /** There are unsaved changes. */
  dirty: boolean
  /** The category of room service that was on show before the guest paid an advance. */
  cat?: string
}

/**
 * Returns a new booking of the room for one night, without a guest. The booking begins on the day `shown`, or today if that day is past. `now`: the time of
 * arrival, "14:30".
 */
export const newDraft = (room: Room | undefined, { shown, today, now }: { shown: Day; today: Day; now: string }): Draft => {
  const inDate = shown >= today ? shown : today
  return {
    mode: 'new',
    checkout: false,
    step: 0,
    bookingId: 0,
    bookNo: '',
    bookStat: RESERVED,
    roomId: room?.id ?? 0,
    rate: room?.rate_day ?? 0,
    cus: null,
    inDate,
    outDate: addDays(inDate, 1),
    inTime: now,
    outTime: '11:00',
    adults: 1,
    children: 0,
    remarks: '',
    facIds: [],
    facRates: [],
    items: [],
    dirty: false,
  }
}

/** The room service with one line for each product, at the rate of its first line. */
function merged(items: Booking['items']) {
  const lines = new Map<number, Ordered>()
  for (const { prod_id, item_name, qty, rate, kot_qty } of items) {
    const line = lines.get(prod_id) ?? { prod_id, name: item_name, rate, qty: 0, kot_qty: 0 }
    lines.set(prod_id, { ...line, qty: roundQuantity(line.qty + qty), kot_qty: roundQuantity(line.kot_qty + kot_qty) })
  }
  return [...lines.values()]
}

/**
 * Returns what the user can change in a saved booking: room, rate, guest, dates, facilities and room service. `guest`: the customer's whole record, if it is
 * known.
 */
export const termsOf = (saved: Booking, guest?: Guest): Terms => ({
  roomId: saved.room_id,
  rate: saved.room_rate,
  cus: guest ?? { id: saved.cus_id, cus_name: saved.cus_name, cus_phone: saved.cus_phone, gst_num: saved.gst_num, cus_addr: saved.cus_addr },
  inDate: saved.check_in,
  outDate: saved.check_out,
  inTime: saved.in_time,
  outTime: saved.out_time,
  adults: saved.adults,
  children: saved.children,
  remarks: saved.remarks,
  facIds: saved.facilities.map(({ fac_id }) => fac_id),
  items: merged(saved.items),
})
/** Returns what only the server changes in a booking: its status, the days on which the guest came and left, and the agreed rates of its facilities. */
export const serverFactsOf = (saved: Booking) => ({
  bookStat: saved.book_stat,
  ...(saved.book_stat !== RESERVED && { came: cameOn(saved), left: saved.checked_out_at?.slice(0, 10) }),
  facRates: saved.facilities.map(({ fac_id, rate_day }): [number, number] => [fac_id, rate_day]),
})

/**
 * Returns a saved booking for the wizard. `step`: the step to begin with, from 0. `checkout`: the wizard is opened for the check-out. `guest`: the customer's
 * whole record, if it is known.
 */
export function draftOf(saved: Booking, { mode, step = 0, checkout = false, guest }: { mode: Mode; step?: number; checkout?: boolean; guest?: Guest }): Draft {
  const was = termsOf(saved, guest)
  return { mode, step, checkout, bookingId: saved.id, bookNo: saved.book_no, ...serverFactsOf(saved), ...was, was, dirty: false }
}

export const datesOf = ({ inDate, outDate }: Pick<Draft, 'inDate' | 'outDate'>) => ({ check_in: inDate, check_out: outDate })

/** A facility's rate per day on this booking: the agreed one, else today's. */
export const rateOf = ({ facRates }: Pick<Draft, 'facRates'>, { id, rate_day }: Pick<Facility, 'id' | 'rate_day'>) =>
  facRates.find(([agreed]) => agreed === id)?.[1] ?? rate_day

/**
 * Returns what the booking costs, in the fields of `amountsOf`. `chosen`: its facilities with their rates. A deleted facility counts only if the booking has
 * an agreed rate for it.
 */
export function chargesOf(draft: Draft, facilities: readonly Facility[]) {
  const chosen = draft.facIds.flatMap(id => {
    const facility = facilities.find(facility => facility.id === id)
    const rate_day = rateOf(draft, facility ?? { id, rate_day: 0 })
    return facility || rate_day > 0 ? { id, name: facility?.fac_name ?? 'Facility', icon: facility?.icon ?? '', rate_day } : []
  })
  return { chosen, ...amountsOf({ ...datesOf(draft), room_rate: draft.rate, facilities: chosen, items: draft.items }) }
}

// ---- step 1

const MOST_NIGHTS = 365
/** The typed number of nights, from 1 to 365. */
const wholeNights = (typed: string) => Math.min(Math.max(Math.trunc(Number(typed)) || 1, 1), MOST_NIGHTS)

/**
 * Returns the draft with a changed check-in, check-out or number of nights. A new number of nights moves the check-out. A check-in on or after the check-out
 * moves the check-out, too, by the same number of nights. An emptied date stays as it was.
 */
export function withDates(draft: Draft, changed: { inDate?: Day; outDate?: Day; nights?: string }): Draft {
  if (changed.nights !== undefined) return { ...draft, outDate: addDays(draft.inDate, wholeNights(changed.nights)), dirty: true }
  const next = { ...draft, inDate: changed.inDate || draft.inDate, outDate: changed.outDate || draft.outDate, dirty: true }
  if (changed.inDate && nightsOf(datesOf(next)) < 1) return { ...next, outDate: addDays(next.inDate, Math.max(nightsOf(datesOf(draft)), 1)) }
  return next
}

/** Returns the sentence that tells who has the room at that time. */
export const clashText = ({ book_stat, cus_name, check_in, check_out }: Clash) =>
  `Room already ${book_stat === INSIDE ? 'occupied' : 'reserved'} by ${cus_name || 'another guest'} (${dashedDay(check_in)} → ${dashedDay(check_out)}). Choose other dates or room.`

/**
 * Returns why guest, room or dates can't be accepted: title and text of the message, and the id of the box to correct. Undefined when all is right. `clash`:
 * another booking of the room at that time.
 */
export function stayFault(
  { cus, inDate, outDate, adults }: Draft,
  room: Room | undefined,
  clash: Clash | null,
): { title: string; text: string; at: string } | undefined {
  if (!cus) return { title: 'Customer', text: 'Select an existing customer or add a new one.', at: '#bookingCustomer' }
  if (!room) return { title: 'Room', text: 'Select a room.', at: '#bookingRoom' }
  if (nightsOf({ check_in: inDate, check_out: outDate }) < 1)
    return { title: 'Dates', text: 'Check-out date must be after the check-in date.', at: '#checkOut' }
  if (clash) return { title: 'Room not free', text: clashText(clash), at: '#checkIn' }
  if (adults > room.max_adults) return { title: 'Guests', text: `Room ${room.room_no} allows at most ${counted(room.max_adults, 'adult')}.`, at: '#adults' }
}

/**
 * Returns a warning when a guest moves to a room with another rate: the bill then has the new rate for all nights. Empty when the rate is the same, or the
 * guest hasn't slept here yet. `before`: the old rate.
 */
export function movedText({ came, rate }: Pick<Draft, 'came' | 'rate'>, before: number, today: Day) {
  const slept = came ? nightsOf({ check_in: came, check_out: today }) : 0
  if (slept === 0 || roundMoney(rate) === roundMoney(before)) return ''
  return `It was ${trimmedRupees(before)}. The bill has ${trimmedRupees(rate)} for each night, also for the ${counted(slept, 'night')} until today: change the rate if that was agreed otherwise.`
}

/** Returns the rooms that can be chosen: all that aren't out of service, and the one that is booked already. */
export const bookable = (rooms: readonly Room[], { roomId }: Pick<Draft, 'roomId'>) =>
  rooms.filter(({ id, room_stat }) => room_stat !== OUT_OF_SERVICE || id === roomId)

// ---- step 2

interface Offered {
  id: number
  name: string
  price: number
}
/**
 * Returns the `draft` with the typed quantity of a product. 0 removes the product, unless some of it was sent to the kitchen. Then that quantity stays, and
 * `kept` has a message for the user.
 */
export function withItem(draft: Draft, product: Offered, typed: number): { draft: Draft; kept?: string } {
  const qty = roundQuantity(Math.max(Number.isFinite(typed) ? typed : 0, 0))
  const place = draft.items.findIndex(({ prod_id }) => prod_id === product.id)
  const line = draft.items[place]
  const items = (changed: Ordered[]) => ({ ...draft, items: changed, dirty: true })
  if (!line) {
    if (qty === 0) return { draft }
    return { draft: items([...draft.items, { prod_id: product.id, name: product.name, rate: product.price, qty, kot_qty: 0, fresh: true }]) }
  }
  if (qty > 0) return { draft: items(draft.items.with(place, { ...line, qty })) }
  if (line.kot_qty === 0) return { draft: items(draft.items.toSpliced(place, 1)) }
  return { draft: items(draft.items.with(place, { ...line, qty: line.kot_qty })), kept: `${line.name}: ${line.kot_qty} already sent to the kitchen` }
}

/**
 * Returns the draft after another guest was chosen. Room service that was added in this wizard gets the new guest's prices. Older orders keep their price.
 * `price` must return a product's price for that guest.
 */
export const repriced = (draft: Draft, price: (prod_id: number) => number): Draft => ({
  ...draft,
  items: draft.items.map(item => (item.fresh ? { ...item, rate: price(item.prod_id) } : item)),
})

/** Returns the draft with the quantities that were sent to the kitchen, taken from the saved booking. All else stays as typed. */
export function withSent(draft: Draft, saved: Booking): Draft {
  const sent = new Map(merged(saved.items).map(({ prod_id, kot_qty }) => [prod_id, kot_qty]))
  return { ...draft, items: draft.items.map(item => ({ ...item, kot_qty: sent.get(item.prod_id) ?? item.kot_qty })) }
}

// ---- saving

const are = (nights: number, which: string) => `${counted(nights, which)} ${nights === 1 ? 'is' : 'are'}`
/** Returns a warning before the check-out when the guest isn't checked in, or hasn't slept here for exactly the nights on the bill. Empty when all fits. */
export function nightsText({ inDate, outDate, came, left }: Pick<Draft, 'inDate' | 'outDate' | 'came' | 'left'>, today: Day) {
  if (!came)
    return outDate > today
      ? 'The guest is not checked in yet. Once he is billed here, others can book his nights. To keep them for him, take an advance, or bill him on the Sales page.'
      : ''
  const until = left || today
  const earlier = nightsOf({ check_in: came, check_out: until < inDate ? until : inDate })
  const more = nightsOf({ check_in: came > outDate ? came : outDate, check_out: until })
  const first = came < inDate ? inDate : addDays(came, 1)
  const unused = nightsOf({ check_in: nearest(until, first, ''), check_out: outDate })
  return [
    earlier > 0 && `The guest came on ${dashedDay(came)}: ${are(earlier, 'earlier night')} not on the bill.`,
    more > 0 && `The stay was booked until ${dashedDay(outDate)}: ${are(more, 'more night')} not on the bill.`,
    unused > 0 && `The stay was booked until ${dashedDay(outDate)}: ${are(unused, 'unused night')} on the bill.`,
  ]
    .filter(Boolean)
    .join(' ')
}

export const itemsToSave = ({ items }: Pick<Draft, 'items'>) => items.map(({ prod_id, qty, rate }) => ({ prod_id, qty, rate }))

/** Returns the request that saves the booking, which must have a guest. `checkInNow`: true to check the guest in, too. */
export const bookingToSave = (draft: Draft, checkInNow: boolean): BookingToSave => ({
  id: draft.bookingId,
  room_id: draft.roomId,
  cus_id: draft.cus!.id,
  check_in: draft.inDate,
  in_time: draft.inTime,
  check_out: draft.outDate,
  out_time: draft.outTime,
  adults: draft.adults,
  children: draft.children,
  room_rate: draft.rate,
  remarks: draft.remarks,
  facilities: draft.facIds,
  items: itemsToSave(draft),
  check_in_now: checkInNow ? 1 : 0,
})

/** True when the booking that has the room (first argument) is the one that this PC has `sent` without getting an answer. `guest`: the name of its guest. */
export const isItself = ({ cus_name, check_in, check_out }: Clash, sent: BookingToSave | undefined, guest: string) =>
  sent !== undefined && check_in === sent.check_in && check_out === sent.check_out && cus_name === guest
