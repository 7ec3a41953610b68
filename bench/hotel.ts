// Measures the front desk of a hotel with 200 rooms, and the billing of a guest's stay.
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Photo } from '../src/booking/operations.ts'
import { billRows } from '../src/books/bills.ts'
import { saveOrder } from '../src/books/orders.ts'
import { addDays, today } from '../src/toolkit/rules/calendar.ts'
import type { Measure, Row } from './bench.ts'
import { answerOf, blankAndAnswers } from './road.ts'
import { openTrial, type Trial } from './trial.ts'

const [ROOMS, GUESTS, DISHES, PHOTOS, CARDS, LINES] = [200, 2000, 300, 60, 240, 40]
const PHOTO_BYTES = 10 * 1024 * 1024

let opened: Promise<Trial> | undefined
/** Opens the hotel when its first row is measured. */
const hotel = () => (opened ??= open())

async function open() {
  const trial = await openTrial({ company: 'NIVRA3' })
  const { page, folder } = trial
  const db = trial.cloud.books()
  const offer = async (product: object) => {
    const prod_id = await db.insert('prod_mas', { tax_id: 4, cgst: 6, sgst: 6, ...product })
    await db.insert('prod_batch', { prod_id, mrp: 900, prod_price: 900, ret_sel_price: 900, barcode_type: 'none' })
  }
  const [{ count }] = (await db.query("SELECT COUNT(*) AS count FROM prod_mas WHERE room_no <> ''")) as [{ count: number }]
  for (let room = count; room < ROOMS; room++)
    await offer({
      prod_name: `Room ${1000 + room}`,
      room_no: String(1000 + room),
      room_type: 'Deluxe',
      floor_name: `Wing ${room % 6}`,
      floor_ord: 5,
      ledg_stat: 1,
    })
  for (let dish = 0; dish < DISHES; dish++) await offer({ prod_name: `Dish ${dish} of the House`, category: `Course ${dish % 14}` })
  for (let guest = 0; guest < GUESTS; guest++) await db.insert('cus_mas', { cus_name: `Guest ${guest} of Mysuru`, cus_phone: String(9_845_000_000 + guest) })

  await page.goto(`${trial.origin}/blank`)
  const photo = await page.evaluate(() => Object.assign(document.createElement('canvas'), { width: 400, height: 300 }).toDataURL('image/jpeg'))
  const light = Buffer.from(photo.split(',')[1]!, 'base64')
  const rooms = await db.query<{ id: number }>("SELECT id FROM prod_mas WHERE room_no <> '' ORDER BY id LIMIT ?", PHOTOS)
  const places = rooms.map(({ id }) => join(folder, 'hotel-rooms', 'NIVRA3', String(id)))
  for (const place of places) {
    mkdirSync(place, { recursive: true })
    writeFileSync(join(place, 'room.jpg'), light)
  }
  const photos = await answerOf<Record<string, Photo[]>>(
    trial,
    'roomPhotos',
    rooms.map(({ id }) => id),
  )
  const small = Object.values(photos).flatMap(own => own.map(({ small }) => small))
  // Makes the small copies. A hotel has them since it added the photos.
  await page.evaluate(async small => void (await Promise.all(small.map(async address => (await fetch(address)).blob()))), small)
  const heavy = Buffer.concat([light, Buffer.alloc(PHOTO_BYTES)]).subarray(0, PHOTO_BYTES)
  for (const place of places) writeFileSync(join(place, 'room.jpg'), heavy)
  renameSync(join(folder, 'hotel-rooms'), join(folder, 'no-rooms'))
  return trial
}

let hasPhotos = false
/** Measures the opening of the board of rooms, until the first room is there. */
const board = (withPhotos: boolean) => async () => {
  const trial = await hotel()
  const [photos, away] = ['hotel-rooms', 'no-rooms'].map(name => join(trial.folder, name)) as [string, string]
  if (withPhotos !== hasPhotos) renameSync(withPhotos ? away : photos, withPhotos ? photos : away)
  hasPhotos = withPhotos
  const time = await trial.opens('booking', '.room')
  await trial.page.waitForSelector('#wizardPane') // what still loads would slow the next opening
  await trial.page.waitForFunction(() => [...document.images].every(({ complete, loading }) => complete || loading === 'lazy'))
  await new Promise(done => setTimeout(done, 200))
  return time
}

/** Runs in the page: taps any tile, and returns the milliseconds until the tile shows the new quantity. */
async function more() {
  const tiles = document.querySelectorAll<HTMLElement>('.wizard .dish')
  const tile = tiles[Math.floor(Math.random() * tiles.length)]!
  const before = tile.textContent
  const from = performance.now()
  tile.querySelector<HTMLElement>('.dish-pick')!.click()
  while (tile.textContent === before) await new Promise(done => setTimeout(done))
  document.body.getBoundingClientRect() // makes the browser lay out the page
  return performance.now() - from
}
/** Opens the room service of a new booking, and scrolls until all cards are drawn. */
async function showCards({ page, origin }: Trial) {
  await page.goto(`${origin}/booking`)
  await page.bringToFront()
  await page.locator('.room.available .room-open').click()
  await page.waitForSelector('#bookingCustomer:focus')
  await page.keyboard.type('Guest 1 of')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#checkIn:focus')
  await page.locator('[data-does=next]').click()
  for (let cards = 0; cards < CARDS; cards = (await page.$$('.wizard .dish')).length) {
    await page.waitForSelector('.wizard .dish')
    await page.$eval('.wizard .dishes', dishes => dishes.scrollBy(0, 100))
    await page.waitForSelector('.wizard .more-dishes')
    if (cards > 0) await page.$eval('.wizard .more-dishes', button => (button as HTMLElement).click())
    await new Promise(done => setTimeout(done, 300))
  }
}

/** The blank page opens in the same window, after the board. */
const blank: Measure = { what: 'a blank page, and a small answer', go: async () => blankAndAnswers(await hotel()).go() }

export function frontDesk(large: Trial): Row[] {
  const last = `#billingTableBody tr:nth-child(${LINES})`
  let left: Promise<{ stay: number; order: number }> | undefined
  /** Enters the same goods in a guest's stay and in a sales order, and returns both ids. */
  async function enter() {
    const db = large.cloud.books()
    const day = today(new Date())
    const goods = await db.query<{ id: number }>('SELECT id FROM prod_mas WHERE del_flag = 0 AND ledg_stat = 0 AND prod_cat = 0 ORDER BY id LIMIT ?', LINES)
    const totals = { discount: 0, subtotal: 10 * LINES, cgst: 0, sgst: 0, grandTotal: 10 * LINES }
    const items = goods.map(({ id }) => ({ prod_id: id, qty: 1, mrp: 12, price: 10, totalPrice: 10, p_tot_cgst: 0, p_tot_sgst: 0, taxPercent: 0 }))
    const order = await saveOrder(db, null, billRows({ customerId: 1001, invDate: day, gstPriceMode: 0, totals, items }), 1)
    const room_id = await db.insert('prod_mas', { prod_name: 'Room 1', room_no: '1', ledg_stat: 1 })
    await db.insert('prod_batch', { prod_id: room_id, prod_price: 100, mrp: 100 })
    const stay = await db.insert('hotel_booking', {
      book_no: 'BK-1',
      room_id,
      cus_id: 1001,
      room_rate: 100,
      check_in: day,
      check_out: addDays(day, 1),
      book_stat: 1,
    })
    for (const { id } of goods.slice(1)) await db.insert('hotel_booking_item', { booking_id: stay, prod_id: id, qty: 1, rate: 10, kot_qty: 1 })
    await large.page.goto(`${large.origin}/billing`)
    await large.stocked() // this PC's copy has the new room
    return { stay, order: order.id }
  }
  const billed = (name: string, value: (ids: { stay: number; order: number }) => unknown) => async () => {
    const ids = await (left ??= enter())
    await large.page.goto(`${large.origin}/blank`)
    await large.page.evaluate((name, value) => sessionStorage.setItem(name, value), name, JSON.stringify(value(ids)))
    return large.opens('billing', last)
  }
  return [
    { what: `Opening booking until its first room, ${ROOMS} rooms, ${GUESTS} guests`, go: board(false), against: blank, limit: 2.5, goes: 6 },
    {
      what: `The rooms of booking, a photo of 10 MB on ${PHOTOS} of them`,
      go: board(true),
      against: { what: 'without photos', go: board(false) },
      limit: 1.2,
    },
    {
      what: `A stay of ${LINES} lines until it is a bill, 100,000 products`,
      go: billed('hotel.bookingToBill', ({ stay }) => ({ id: stay, clean: 0 })),
      against: { what: 'a sales order of as many', go: billed('pendingSoConversionId', ({ order }) => order) },
      limit: 1.1,
      goes: 5,
    },
    {
      what: `A press of + among ${CARDS} cards of room service`,
      async go() {
        const trial = await hotel()
        if ((await trial.page.$$('.wizard .dish')).length < CARDS) await showCards(trial)
        return trial.page.evaluate(more)
      },
      limit: 16,
      goes: 20,
    },
  ]
}
