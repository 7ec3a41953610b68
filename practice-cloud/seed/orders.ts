// Challans, proformas, sales orders and repair jobs of the last weeks.
import { billRows } from '../../src/books/bills.ts'
import { among, type Database } from '../../src/books/database.ts'
import { closeOrder, saveOrder } from '../../src/books/orders.ts'
import { cancelPaper, savePaper } from '../../src/books/papers.ts'
import { addDays, startYear, today, yearLabel } from '../../src/toolkit/rules/calendar.ts'
import { billTotals, lineFigures } from '../../src/trade/rules/trade-math.ts'

/**
 * Writes the paperwork that comes before or beside a bill, with dates counted back from today.
 * `goodsOf` prices the chosen products with the same trade rules that the program uses, `billRows`
 * turns the result into a header and lines, and small helpers save these as challans, proformas or
 * orders. Customers, products and routes are named by fixed ids, so parties and products must be
 * there first, and routes are written before the orders that refer to them.
 */
interface Good {
  id: number
  prod_price: number
  mrp: number
  cgst: number
  sgst: number
}

/** The lines and totals of a document with these goods, at prices without GST. `chosen`: quantities by product. */
export async function goodsOf(db: Database, chosen: Record<number, number>) {
  // The price and MRP come from the batch with the highest id. A product without a batch drops out
  // of the join, and so out of the document, without an error.
  const goods = await db.query<Good>(
    `SELECT p.id, p.cgst, p.sgst, b.prod_price, b.mrp FROM prod_mas p JOIN prod_batch b ON b.id = (SELECT MAX(id) FROM prod_batch WHERE prod_id = p.id)
     WHERE p.id IN ${among(Object.keys(chosen))} ORDER BY p.id`,
  )
  const lines = goods.map(good => {
    // The query returns chosen products only, so there is a quantity for each row.
    const line = { ...good, qty: chosen[good.id]!, productDiscount: 0 }
    return { ...line, ...lineFigures(line, false) }
  })
  // The rounded total becomes `grandTotal`, while subtotal and taxes are passed on as `billTotals`
  // gives them.
  const { subtotal, cgst, sgst, rounded } = billTotals(lines, { taxed: true, overallDiscount: 0 })
  // Renames the figures to the fields that `billRows` takes. The two halves of GST are added up:
  // 2.5 and 2.5 give a `taxPercent` of 5.
  const items = lines.map(line => ({
    prod_id: line.id,
    qty: line.qty,
    price: line.prod_price,
    mrp: line.mrp,
    totalPrice: line.amount,
    p_tot_cgst: line.cgstAmount,
    p_tot_sgst: line.sgstAmount,
    taxPercent: line.cgst + line.sgst,
  }))
  return { totals: { discount: 0, subtotal, cgst, sgst, grandTotal: rounded }, items }
}

/**
 * The customer ids and phone numbers belong together: they are those of the third, seventh and
 * eighth party in `masters.ts`.
 */
const repairs = [
  { ago: 9, cus_id: 1007, mobile_no: '9886123467', mobile_name: 'Redmi Note 12', IMEI_no: '356938035643809', compliant: 'Display broken', amt: 2450 },
  { ago: 4, cus_id: 1008, mobile_no: '9741923478', mobile_name: 'Galaxy A14', IMEI_no: '490154203237518', compliant: 'Does not charge', amt: 650 },
  { ago: 1, cus_id: 1003, mobile_no: '9980123423', mobile_name: 'Nokia 105', IMEI_no: '', compliant: 'Keys 4 and 7 stick', amt: 180 },
]

/**
 * The orders below refer to routes and stops by number, counted through this list from 1:
 * Srirangapatna is stop 1, Mandya 3 and Kuvempunagar, the first of the second route, 4. A stop
 * inserted in between would shift them.
 */
const routes = [
  {
    route: { route_name: 'Mandya road', route_desc: 'Tuesdays and Fridays', lat: 12.3086, lng: 76.6531 },
    locations: [
      { loc_name: 'Srirangapatna', lat: 12.4215, lng: 76.6931 },
      { loc_name: 'Pandavapura', lat: null, lng: null },
      { loc_name: 'Mandya', lat: 12.522, lng: 76.8975 },
    ],
  },
  {
    route: { route_name: 'Mysuru south', route_desc: '', lat: 12.3086, lng: 76.6531 },
    locations: [
      { loc_name: 'Kuvempunagar', lat: 12.2854, lng: 76.6246 },
      { loc_name: 'Nanjangud', lat: 12.1175, lng: 76.6829 },
    ],
  },
]

export async function seedOrders(db: Database) {
  for (const { route, locations } of routes) {
    const route_id = await db.insert('route_mas', route)
    // `place` starts at 0 again on each route and keeps the order of the stops.
    for (const [place, location] of locations.entries()) await db.insert('route_det', { ...location, place, route_id })
  }
  // Read once, so that all dates in this run count from the same day.
  const now = today(new Date())
  const rows = async (customerId: number, ago: number, goods: Record<number, number>) =>
    billRows({ customerId, invDate: addDays(now, -ago), ...(await goodsOf(db, goods)) })
  // `own` is spread last, so what a single challan brings along wins over the common header.
  const challan = async (customerId: number, ago: number, goods: Record<number, number>, own: object) => {
    const { header, lines } = await rows(customerId, ago, goods)
    return savePaper(db, 'challan', null, { header: { ...header, src_page: 'hardwarebill', ...own }, lines }, 1)
  }
  const proforma = async (customerId: number, ago: number, goods: Record<number, number>) => {
    const { header, lines } = await rows(customerId, ago, goods)
    return savePaper(db, 'proforma', null, { header: { ...header, checktable: 1, gst_price_mode: 0 }, lines }, 2)
  }
  // `ago` is taken out here because the rest of the object goes into the table as it is.
  for (const [place, { ago, ...repair }] of repairs.entries()) {
    const job_date = addDays(now, -ago)
    // The year comes from the date of the job, not from today, while the number is the place in
    // the list.
    const job_num = `JOB/${yearLabel(startYear(job_date))}/${place + 1}`
    // Finishing is set two days after the job came in, so yesterday's job is due tomorrow.
    await db.insert('job_sheet', { ...repair, job_num, job_date, finished_date: addDays(job_date, 2), created_at: job_date, created_usr: 2 })
  }
  const order = async (customerId: number, ago: number, goods: Record<number, number>, own: object) => {
    const { header, lines } = await rows(customerId, ago, goods)
    return saveOrder(db, null, { header: { ...header, gst_price_mode: 0, ...own }, lines }, 2)
  }
  await challan(1003, 12, { 1: 10, 8: 24 }, { driver_name: 'Ravi', vehicle_no: 'KA 09 C 4411' })
  // Saved only to be cancelled on the next line, so that the list has a cancelled challan too.
  const wrong = await challan(1001, 7, { 13: 4 }, {})
  await cancelPaper(db, 'challan', wrong.id)
  await challan(1004, 2, { 2: 6, 13: 12, 21: 8 }, { vehicle_no: 'KA 09 B 1207' })
  await proforma(1005, 15, { 1: 40, 2: 25, 13: 30 })
  await proforma(1003, 3, { 8: 50, 21: 20 })
  await order(1004, 5, { 8: 5, 13: 1 }, { route_id: 1, route_det_id: 1 })
  await order(1002, 4, { 8: 6, 21: 2 }, { route_id: 1, route_det_id: 3 })
  await order(1003, 1, { 8: 4, 13: 1 }, { route_id: 2, route_det_id: 4 })
  // The order has to be saved first, since closing takes its id.
  await closeOrder(db, (await order(1001, 8, { 8: 5 }, {})).id, 1, 1)
  // Runs last, over every row of the three tables, so that the time of creation agrees with the
  // backdated document.
  for (const table of ['dup_mas', 'performa_mas', 'so_mas'])
    for (const { id, inv_date } of await db.query(`SELECT id, inv_date FROM ${table}`)) await db.update(table, { id }, { created_at: inv_date })
}
