// A month at the front desk, as chance has it: guests who come early or late, change rooms, pay in advance or by mistake, and whose invoices are cancelled.
import { expect, onTestFinished, test, vi } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { chances } from '../../../practice-cloud/test/chances.ts'
import { itIs } from '../../../practice-cloud/test/staff.ts'
import type { Request } from '../../server/answers.ts'
import { addDays, type Day, daysFrom } from '../../toolkit/rules/calendar.ts'
import type { Booking } from '../operations.ts'
import { chargesBeside, withNights } from '../rules/bill.ts'
import { draftOf, nightsText } from '../rules/draft.ts'
import { firstDay, openDesk } from './open-desk.ts'

const WEEK = [0, 1, 2, 3, 4, 5, 6]

test.each([1, 2])('no room is promised twice, and each night is billed once or named (%i)', async seed => {
  const { db, ask, must, sell, room, addRoom, stay, read } = await openDesk()
  onTestFinished(() => void vi.useRealTimers())
  const first = firstDay()
  let day = first
  itIs(day)
  const { whole, once, of } = chances(seed * 7919)
  const rooms = [room.id, (await addRoom('102')).id, (await addRoom('103')).id]
  const plain = { facilities: [], items: [] }
  const stays = () => db.query<Booking>('SELECT * FROM hotel_booking ORDER BY id')
  const some = async (...book_stat: number[]) => of((await stays()).filter(one => book_stat.includes(one.book_stat)))

  /** By stay: the nights that its guest slept, those that its invoices have, and those that Check Out named. */
  const slept = new Map<number, number>()
  const named = new Map<number, number>()
  const invoices: { id: number; stay: number; nights: number }[] = []
  const nightsOn = (id: number) => invoices.reduce((sum, invoice) => sum + (invoice.stay === id ? invoice.nights : 0), 0)
  async function bill({ id, cus_id, room_id }: Booking, nights: number) {
    const invoice = await sell({ party: cus_id, lines: [[room_id, nights, 1500, 12]] })
    invoices.push({ id: invoice.id, stay: id, nights })
    return invoice.id
  }
  /** The page names an invoice with its day, and the user knows whose it is: the guest may have the room again by now. */
  const isOf = (bill_id: number, id: number) => invoices.some(one => one.id === bill_id && one.stay === id)
  /** As the page does it. */
  async function checkOut(id: number) {
    const saved = (await read(id)) as Booking
    const { bills } = (await must('getPartyBuyHistory_desk', { cus_id: saved.cus_id, exclude_bill_id: 0 })) as Request
    const found = []
    for (const one of withNights(saved, bills)) {
      const closed = (await must('hotelBookingByBill_desk', { bill_id: one.bill_id })).data
      if (closed?.room_no !== saved.room_no && isOf(one.bill_id, id)) found.push(one)
    }
    const [rest] = chargesBeside(
      saved,
      found.flatMap(({ items }) => items),
    )
    const made = rest && (await bill(saved, rest.qty))
    named.set(
      id,
      [...nightsText(draftOf(saved, { mode: 'edit' }), day).matchAll(/(\d+) (?:more|earlier) night/g)].reduce((sum, [, n]) => sum + Number(n), 0),
    )
    await must('hotelBookingCheckout_desk', { id, bill_id: found[0]?.bill_id ?? made, clean: whole(0, 1) })
  }

  const steps = [
    async function books() {
      const check_in = addDays(day, whole(-1, 6))
      const check_in_now = check_in <= day && once(0.7) ? 1 : 0
      await ask(
        'hotelBookingSave_desk',
        stay(check_in, addDays(check_in, whole(1, 3)), { ...plain, room_id: of(rooms), cus_id: whole(1001, 1003), check_in_now }),
      )
    },
    async function changes() {
      const saved = await some(0, 1)
      if (!saved || nightsOn(saved.id) > 0) return // what is on an invoice is corrected there
      const check_in = addDays(saved.check_in, whole(-1, 1))
      const check_out = addDays(check_in, whole(1, 4))
      const room_id = once(0.5) ? of(rooms) : saved.room_id
      if (saved.book_stat === 1 && saved.check_out >= day && check_out < day) return // he is in, and nobody says that he has left
      await ask('hotelBookingSave_desk', stay(check_in, check_out, { ...plain, id: saved.id, room_id, cus_id: saved.cus_id }))
    },
    async function comes() {
      const saved = await some(0)
      if (saved) await ask('hotelBookingCheckIn_desk', { id: saved.id })
    },
    async function cancels() {
      const saved = await some(0)
      if (saved && once(0.3)) await must('hotelBookingCancel_desk', { id: saved.id })
    },
    async function leaves() {
      const saved = await some(1)
      if (saved && (saved.check_out <= day || once(0.2))) await checkOut(saved.id)
    },
    async function paysFromProforma() {
      const saved = await some(0, 1)
      if (saved && nightsOn(saved.id) === 0 && once(0.5)) await bill(saved, daysFrom(saved.check_in, saved.check_out))
    },
    async function cancelsInvoice() {
      const invoice = of(invoices)
      if (!invoice || once(0.6)) return
      await must('markInvoiceDeleted_desk', { invoiceId: invoice.id })
      invoices.splice(invoices.indexOf(invoice), 1)
    },
    async function billsAnew() {
      const saved = (await read((await some(2))?.id ?? 0).catch(() => undefined)) as Booking | undefined
      if (saved && !saved.bill_id) await checkOut(saved.id)
    },
  ]

  /** Nights from today on that two bookings of a room have. */
  async function promisedTwice() {
    const isThere = ({ book_stat, check_in, check_out }: Booking, night: Day) =>
      book_stat === 1 ? night < check_out || (night === day && check_out < day) : book_stat === 0 && check_in <= night && night < check_out
    const all = await stays()
    return rooms.flatMap(id =>
      WEEK.map(ahead => addDays(day, ahead)).flatMap(night => {
        const there = all.filter(one => one.room_id === id && isThere(one, night)).map(one => one.id)
        return there.length > 1 ? `Room ${id}, ${night}: ${there}` : []
      }),
    )
  }
  async function boardIsRight() {
    const date = addDays(day, whole(0, 6))
    for (const { id, state, booking } of (await must('hotelBoard_desk', { date })).data.rooms as Request[]) {
      const isLeaving = booking?.book_stat === 1 && booking.check_out === date
      const { clash } = (await must('hotelAvailability_desk', { room_id: id, check_in: date, check_out: addDays(date, 1), id: 0 })).data
      if (!isLeaving && Boolean(clash) !== Boolean(booking)) throw new Error(`Room ${id} is ${state} on ${date}, yet ${clash ? 'taken' : 'free'}`)
    }
  }

  for (; day < addDays(first, 30); day = addDays(day, 1)) {
    for (const clock of ['00:30', '08:00', '09:00', '10:00', '11:00', '12:00', '14:00', '16:00', '19:00', '21:00', '23:00']) {
      itIs(day, clock)
      const before = await promisedTwice()
      const step = of(steps)
      await step()
      const where = `${day} ${clock}, ${step.name}`
      expect(
        (await promisedTwice()).filter(one => !before.includes(one)),
        where,
      ).toEqual([])
      const guests = (await stays()).flatMap(({ book_stat, room_id }) => (book_stat === 1 ? room_id : []))
      expect(new Set(guests).size, where).toBe(guests.length)
      await boardIsRight()
    }
    for (const { id, book_stat } of await stays()) if (book_stat === 1) slept.set(id, (slept.get(id) ?? 0) + 1)
  }
  itIs(day)
  for (const { id, book_stat } of await stays()) if (book_stat === 1 || (book_stat === 2 && !(await read(id)).bill_id)) await checkOut(id)

  const found = []
  for (const { id, check_in, check_out } of await stays())
    if (slept.has(id)) found.push([id, nightsOn(id), daysFrom(check_in, check_out), slept.get(id)! - (named.get(id) ?? 0) <= nightsOn(id)])
  expect(found.length).toBeGreaterThan(5)
  expect(found).toEqual(found.map(([id, , booked]) => [id, booked, booked, true]))
  expect(await disagreements(db)).toEqual([])
})
