// A hotel with sixty rooms on a busy evening: some guests stay, some arrive and some should have left, whatever day it is.

import { CLEANING, INSIDE, OUT_OF_SERVICE, RESERVED } from '../../src/booking/rules/stay.ts'
import type { Database } from '../../src/books/database.ts'
import { walkIn } from '../../src/masters/rules/party.ts'
import { firstRates } from '../../src/server/taxes.ts'
import { addDays, financialYear, startYear, storedTime, today } from '../../src/toolkit/rules/calendar.ts'

/**
 * Builds a hotel from the letters below, one string for each floor and one letter for each room.
 * seedStays first lets seedRooms store every room and facility as a product, then reads the
 * letters again and gives a booking to each room whose letter has a span of days. Both passes make
 * the room number in the same way, for bookings find their room by the product name. Guests,
 * facilities and dishes are dealt out by the running booking number, not by chance. The dishes and
 * the state with code 29 must be in the books before.
 */
const floors = ['First Floor', 'Second Floor', 'Third Floor', 'Fourth Floor']
/** A letter for each room: (o)ccupied, (l)eaves today, o(v)erdue, (r)eserved, arrives (t)oday, (a)vailable, taken so(n), (c)leaning, out of service (x). */
const rooms = ['laorvcnoaotaxoo', 'oonoacotaoaooar', 'aloraocoaoxalto', 'tonoalcoaaroaao']
const types: [name: string, rate: number, adults: number, descr: string][] = [
  ['Standard Non-AC', 1_200, 2, 'Ceiling fan, hot water from 6 to 9 in the morning'],
  ['Deluxe AC', 2_200, 2, 'Queen bed, balcony on the garden side'],
  ['Executive Suite', 3_800, 3, 'Sitting room with a sofa bed, view of Chamundi Hill'],
  ['Family Room, 4 Beds', 3_200, 4, 'Two double beds and a cot on demand'],
]
/**
 * The type depends on the place along the floor, so rooms 105, 205, 305 and 405 are all suites.
 * The list has 15 entries, one for each letter of a floor.
 */
const typeOf = (place: number) => types[[0, 1, 1, 1, 2, 1, 3, 1, 0, 1, 2, 1, 0, 1, 3][place]!]!

const facilities: [name: string, icon: string, rate: number, sac: string, tax: number][] = [
  ['AC', 'bi-snow', 300, '996311', 18],
  ['Extra Bed', 'bi-moon-stars', 450, '996311', 12],
  ['Breakfast Buffet', 'bi-cup-hot', 250, '996332', 5],
  ['Wi-Fi', 'bi-wifi', 50, '998422', 18],
]

const guests =
  'Venkatasubramanian Iyer,Deepa Ravindran,Harpreet Singh Bedi,Sunita Kulkarni,Joseph Chacko,Ananya Mukherjee,Mohammed Irfan Khan,Rekha Shetty,Prakash Hegde,Gurunath Deshpande,Meera Krishnan,Thomas Kurian,Arun Patil,Kavitha Subramaniam'.split(
    ',',
  )

/**
 * Stores something the hotel charges for as a product with one batch and returns the product's id.
 * Fields beyond price, sac and tax go into prod_mas as they are, which is how a room gets its
 * number and floor.
 */
async function service(db: Database, prod_name: string, { price, sac, tax, ...more }: { price: number; sac: string; tax: number; [field: string]: unknown }) {
  // The day before the previous financial year begins, so that the product is older than both
  // years.
  const create_date = storedTime(new Date(`${addDays(financialYear(startYear(today(new Date())) - 1).from, -1)}T05:10:00Z`))
  // The tax is split in halves, 12 into 6 and 6. Its id is its place in firstRates plus one, so
  // each rate used here must be in that list.
  const taxed = { tax_id: firstRates.indexOf(tax) + 1, cgst: tax / 2, sgst: tax / 2 }
  const prod_id = await db.insert('prod_mas', { prod_name, hsn_code: sac, ...taxed, ledg_stat: 1, spec_stat: 1, create_date, ...more })
  const prices = { cp: price, mrp: price, prod_price: price, ret_sel_price: price, dis_sel_price: price, wh_sel_price: price }
  await db.insert('prod_batch', { prod_id, ...prices, barcode: '', barcode_type: 'none', create_date })
  return prod_id
}

async function seedRooms(db: Database) {
  for (const [floor_ord, floor_name] of floors.entries())
    for (const [place, letter] of [...rooms[floor_ord]!].entries()) {
      const [room_type, price, max_adults, descr] = typeOf(place)
      // Floor 0 and place 4 give 105.
      const room_no = `${floor_ord + 1}${String(place + 1).padStart(2, '0')}`
      // Cleaning and out of service are kept on the room. An occupied room has 0 here, too, and is
      // known by its booking.
      const room_stat = letter === 'c' ? CLEANING : letter === 'x' ? OUT_OF_SERVICE : 0
      await service(db, `Room ${room_no}`, { price, sac: '996311', tax: 12, room_no, room_type, floor_name, floor_ord, max_adults, descr, room_stat })
    }
  for (const [name, , price, sac, tax] of facilities) await service(db, name, { price, sac, tax })
}

export async function seedStays(db: Database) {
  await seedRooms(db)
  const now = today(new Date())
  // Read after seedRooms, so that rooms and facilities are in it.
  const named = new Map((await db.query<{ id: number; prod_name: string }>('SELECT id, prod_name FROM prod_mas')).map(({ id, prod_name }) => [prod_name, id]))
  const offered = []
  for (const [fac_name, icon, rate_day] of facilities) {
    const facility = { fac_name, icon, rate_day, prod_id: named.get(fac_name)! }
    // Keeps the whole row with its new id, because a booking stores its own copy of name, icon and
    // rate.
    offered.push({ ...facility, fac_id: await db.insert('hotel_facility', facility) })
  }
  const [home] = await db.query<{ id: number; st_code: string; st_name: string }>("SELECT * FROM state_mas WHERE st_code = '29'")
  const here = { cus_cat: 0, st_id: home!.id, state_code: home!.st_code, state_name: home!.st_name, cus_city: 'Bengaluru' }
  for (const [place, cus_name] of guests.entries()) await db.insert('cus_mas', { ...here, cus_name, cus_phone: `98450${61_234 + place * 173}` })
  // Newest first, and without those that have a GST number.
  const people = await db.query<{ id: number }>(`SELECT id FROM cus_mas WHERE id > ${walkIn} AND cus_cat = 0 AND gst_num = '' ORDER BY id DESC`)
  // Finds the dishes by the hsn_code that seedDishes gives them.
  const dishes = await db.query<{ id: number; price: number }>(
    "SELECT p.id, b.prod_price AS price FROM prod_mas p JOIN prod_batch b ON b.prod_id = p.id WHERE p.hsn_code = '996331' ORDER BY p.id",
  )

  /** The first and last day of a stay, counted from today, by the room's letter. */
  const days: Record<string, [from: number, to: number]> = { o: [-1, 2], l: [-2, 0], v: [-4, -1], r: [0, 2], t: [0, 3], n: [2, 4] }
  let number = 1186
  for (const [floor, letters] of rooms.entries())
    for (const [place, letter] of [...letters].entries()) {
      const span = days[letter]
      // Rooms that are free, being cleaned or out of service have no span and get no booking.
      if (!span) continue
      const [from, to] = span
      const isIn = 'olv'.includes(letter)
      const check_in = addDays(now, letter === 'r' ? -1 : from)
      const room_no = `${floor + 1}${String(place + 1).padStart(2, '0')}`
      // book_no raises the number before the fields after it use it, so it must stay above them.
      // Room 101 gets BK-1187: 1187 % 3 is 2 for arrival at 11:00, and being odd it means two
      // adults.
      const booking_id = await db.insert('hotel_booking', {
        book_no: `BK-${++number}`,
        room_id: named.get(`Room ${room_no}`)!,
        cus_id: people[number % people.length]!.id,
        room_rate: typeOf(place)[1],
        check_in,
        check_out: addDays(now, to),
        in_time: ['14:00', '18:30', '11:00'][number % 3]!,
        out_time: '11:00',
        adults: 1 + (number % 2),
        children: number % 5 === 0 ? 1 : 0,
        remarks: place === 3 ? 'Late dinner, airport drop at 5:00 AM on the last day' : '',
        book_stat: isIn ? INSIDE : RESERVED,
        checked_in_at: isIn ? `${check_in} 14:25` : '',
        created_usr: 1,
        created_at: storedTime(new Date()),
      })
      // Takes the first none to three facilities: 1187 % 4 is 3, so the first booking gets AC, bed
      // and breakfast.
      for (const facility of offered.slice(0, number % 4)) await db.insert('hotel_booking_fac', { booking_id, ...facility })
      // Guests who are not in the house get no dishes; the others get up to four, and 1187 % 5
      // gives two.
      for (let dish = 0; isIn && dish < number % 5; dish++) {
        const { id: prod_id, price: rate } = dishes[(number * 3 + dish * 5) % dishes.length]!
        const qty = 1 + (dish % 3)
        // A fourth dish keeps kot_qty at 0 while its qty is 1; for the first three both are the
        // same.
        await db.insert('hotel_booking_item', { booking_id, prod_id, qty, rate, kot_qty: dish === 3 ? 0 : qty })
      }
    }
}
