// What a shop does before it bills: delivery challans, proformas, sales orders and their routes; and its repair jobs.
import { billRows, findBill, linesWithNames, type SentBill } from '../books/bills.ts'
import { among, type Database, dayPart, inPeriod } from '../books/database.ts'
import { nextNumber } from '../books/numbers.ts'
import { closeOrder, missingProducts, reopenOrder, saveOrder } from '../books/orders.ts'
import { cancelPaper, findPaper, type Paper, paperNumber, paperTables, savePaper } from '../books/papers.ts'
import { piecesIn } from '../books/stock.ts'
import { entryDay } from '../books/years.ts'
import { walkIn } from '../masters/rules/party.ts'
import { inclusivePage } from '../orders/rules/from-bill.ts'
import { repeatedName } from '../orders/rules/routes.ts'
import type { PurchaseChallan } from '../purchase/rules/purchase-record.ts'
import { financialYear, startYear, storedTime, today } from '../toolkit/rules/calendar.ts'
import { roundMoney, roundToRupee } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, refuse, type Subsystem } from './answers.ts'
import { onTheWay } from './eway.ts'
import { narrowedBy } from './reports.ts'
import { settingOf } from './settings.ts'
import { columns } from './tables.ts'

/**
 * Column names that the three document tables have in common. Each table spreads this object
 * first, and a key written after the spread replaces the shared one instead of adding to it. That
 * is why `dup_mas` and `performa_mas` repeat `${paper.whole}` before their own columns, while
 * `so_mas` replaces the list and so goes without `sales_type` and `trans_type`.
 */
const paper = {
  whole: 'sales_type created_usr trans_type',
  money: 'discount_amt tot_amt tot_cgst tot_sgst grand_tot_amt',
  text: 'inv_num inv_date created_at discount_reason spec_note driver_name vehicle_no shippingAddress shippingPin',
}
/**
 * The same for the line tables `dup_det`, `performa_det` and `so_det`. A column added here appears
 * in all three.
 */
const line = {
  whole: 'bill_mas_id batch_id part ledg_stat',
  money: 'qty free_qty mrp price disc_percentage productDiscount tot_price tot_cgst tot_sgst tax_percent part_wdv',
  text: 'serial_num',
}

/** Returns a route or location as it is stored. Add-ons send back what they have read, which has more than that. */
const asStored = <Row extends object>(row: Row) =>
  Object.fromEntries(Object.entries(row).filter(([name]) => !['route_id', 'open_orders'].includes(name))) as Row

/**
 * Number() lets 2 and '2' both mean a fee proforma. A missing or other value gives a plain
 * proforma. Saving, listing, reading and deleting each choose the kind through this function, so a
 * request about a fee proforma has to carry `checktable` each time.
 */
const kindOf = ({ checktable }: Request): Paper => (Number(checktable) === 2 ? 'feeProforma' : 'proforma')

/** A saved document with its customer and lines. Null when it is gone. */
async function saved(db: Database, kind: Paper, id: unknown) {
  const found = await findPaper(db, kind, id).catch(error => {
    if (error instanceof Refusal) return null // it is gone; any other failure is told as one
    throw error
  })
  if (!found) return null
  // The customer is read without a look at `del_flag`, so a document still shows a customer who
  // was deleted later. The class is joined loosely: with no class, or a deleted one, the customer
  // still comes back and `class_name` is null.
  const [customer] = await db.query(
    'SELECT c.*, k.class_name FROM cus_mas c LEFT JOIN class_mas k ON k.id = c.class_id AND k.del_flag = 0 WHERE c.id = ?',
    found.cus_id,
  )
  return { ...found, customer_id: found.cus_id, customer, items: await linesWithNames(db, paperTables[kind], found.id) }
}

/**
 * Lists documents of one kind, the latest day first and the highest id first within a day. There
 * is no condition on `del_flag`, so rows marked as deleted are listed too. `1 = 1` gives the
 * optional conditions something to follow. `values` must stay in the order of the placeholders in
 * `where`.
 */
const listed = (db: Database, kind: Paper, { fromDate, toDate, customerId, checktable }: Request) => {
  const { bill, lines } = paperTables[kind]
  // The upper limit compares the day part: as text, "2026-04-05 10:15" comes after "2026-04-05",
  // so a document with a time would drop out on the last day asked for. The lower limit needs no
  // such care, since a time only moves the text further up.
  const { where, values } = narrowedBy([
    ['b.inv_date >= ?', fromDate],
    [`${dayPart('b.inv_date')} <= ?`, toDate],
    ['b.cus_id = ?', customerId],
    ['b.checktable = ?', checktable],
  ])
  return db.query(
    `SELECT b.*, c.cus_name, (SELECT COUNT(*) FROM ${lines} l WHERE l.bill_mas_id = b.id) AS item_count
     FROM ${bill} b JOIN cus_mas c ON c.id = b.cus_id WHERE 1 = 1${where} ORDER BY ${dayPart('b.inv_date')} DESC, b.id DESC`,
    ...values,
  )
}

/** Proformas of fees. If the bill of a proforma was cancelled, it counts as not billed: it can be changed and billed again. */
async function feeProformas(db: Database, asked: Request) {
  // One query finds which of the bills still stand, instead of one query per proforma. With bills
  // 7 and 9, of which 9 was cancelled, the row with 9 is answered with 0 and the row with 7 is
  // left as it is. Only the answer changes; the stored `bill_hardware_id` stays.
  const rows = await listed(db, 'feeProforma', asked)
  // A proforma without a bill has null or 0 here. Both become 0, which keeps the id list numeric.
  const bills = rows.map(({ bill_hardware_id }) => Number(bill_hardware_id) || 0)
  const standing = await db.query<{ id: number }>(`SELECT id FROM edu_bill_mas WHERE del_flag = 0 AND id IN ${among(bills)}`)
  return rows.map(row => (standing.some(({ id }) => id === row.bill_hardware_id) ? row : { ...row, bill_hardware_id: 0 }))
}

/**
 * The shared start of the queries for sales orders; each caller appends its own WHERE on `o`.
 * Route and location are left joins, so an order without them is still found. Their `del_flag`
 * isn't tested, so an order goes on showing the name of a route or location that was deleted
 * since.
 */
const order_ = `SELECT o.*, o.inv_num AS so_num, o.inv_date AS so_date, o.inv_date AS so_date_str, c.cus_name, c.cus_addr, c.cus_city, c.cus_phone, c.gst_num,
    c.state_name, c.tax_type, r.route_name, l.loc_name
  FROM so_mas o JOIN cus_mas c ON c.id = o.cus_id LEFT JOIN route_mas r ON r.id = o.route_id LEFT JOIN route_det l ON l.id = o.route_det_id`
const orderItems = async (db: Database, id: number) =>
  (await linesWithNames(db, paperTables.salesOrder, id)).map(item => {
    // A line stores one tax rate, and the pages get it as two equal halves: 18 becomes 9 and 9. A
    // null rate gives 0 and 0.
    const half = Number(item.tax_percent) / 2
    return { ...item, cgst: half, sgst: half, discount_prod: item.productDiscount }
  })

/**
 * Returns the `header` and `lines` of a delivery challan for the goods of a purchase. `dup_id`: the id of the saved purchase. The challan's party is the
 * supplier of that purchase. Without `dup_id`, the party is the walk-in customer. A product that is bought in boxes and sold loose is counted in pieces.
 */
export async function challanOf(db: Database, { dup_id, items: sent }: PurchaseChallan) {
  const customerId = dup_id ? (await findBill(db, 'purchase', dup_id)).cus_id : walkIn
  const products = await db.query<{ id: number; pieces: number }>(
    `SELECT p.id, ${piecesIn} AS pieces FROM prod_mas p WHERE p.id IN ${among(sent.map(({ prod_id }) => prod_id))}`,
  )
  // A product that isn't found has no entry in this map. It is then counted as one piece per box,
  // so its quantity and price stay as sent.
  const pieces = new Map(products.map(({ id, pieces }) => [id, pieces]))
  const items = sent.map(({ qty, price = 0, ...line }) => {
    // `totalPrice` is the amount before tax, and the divisor 200 takes half of the percentage:
    // 1000 at 18 % gives 1000 × 18 / 200 = 90 for each of the two taxes.
    const half = roundMoney((line.totalPrice * line.taxPercent) / 200)
    const inBox = pieces.get(line.prod_id) ?? 1
    // Two boxes of 12 at 120 become 24 pieces at 10. Four decimals keep the price per piece close
    // when it doesn't divide evenly, as 100 / 12 = 8.3333. `totalPrice` is kept as sent and not
    // worked out again from that rounded price, so the line's amount doesn't drift.
    return { ...line, qty: qty * inBox, price: Number((price / inBox).toFixed(4)), p_tot_cgst: half, p_tot_sgst: half }
  })
  const subtotal = roundMoney(items.reduce((sum, { totalPrice }) => sum + totalPrice, 0))
  // One sum serves both taxes, because each line has equal halves. The grand total therefore adds
  // it twice: 1000 + 2 × 90 = 1180. The sums are made from line figures that are already rounded,
  // so they agree with the lines.
  const tax = roundMoney(items.reduce((sum, { p_tot_cgst }) => sum + p_tot_cgst, 0))
  const totals = { discount: 0, subtotal, cgst: tax, sgst: tax, grandTotal: roundToRupee(subtotal + 2 * tax) }
  // Finds out whether the prices contain GST. If they do, quantity × price less discount is above
  // the amount before tax: 1 × 118 − 0 − 100 = 18. If they don't, the difference is about 0, and
  // 0.01 leaves room for rounding. One such line is enough. It reads `sent`, with the prices per
  // box, because the rounded prices per piece could make a difference of their own.
  const withGst = sent.some(({ qty, price = 0, productDiscount = 0, totalPrice }) => roundMoney(qty * price - productDiscount - totalPrice) > 0.01)
  const { header, lines } = billRows({ customerId, invDate: await entryDay(db), totals, items })
  return { header: { ...header, src_page: withGst ? inclusivePage : 'hardwarebill' }, lines }
}

/** Refuses to change or delete a challan with an e-way bill: the goods travel with it. */
async function needNoEway(db: Database, id: unknown) {
  // A new challan has no id yet. It is looked up as 0, and when no challan is found the check
  // passes, so `saveDC` can call this for new and existing challans alike.
  const [challan] = await db.find('dup_mas', { id: Number(id) || 0 })
  if (challan?.eway_bill_no) throw new Refusal('Its e-way bill is to be cancelled first')
}

/** Refuses a typed number that another challan of the same financial year has. */
async function needFreeNumber(db: Database, { invNum, invoiceId, invDate }: Request) {
  // The challan's own date decides the year, not today's, so the same number may be used again in
  // another financial year.
  const { from, to } = financialYear(startYear(String(invDate)))
  // Upper and lower case and outer spaces don't count: " dc/7" and "DC/7" are the same number. `id
  // <> ?` leaves out the challan itself, so it can be saved again under its own number; a new one
  // passes 0 here. Deleted challans don't hold on to their numbers.
  const others = `SELECT id FROM dup_mas WHERE LOWER(TRIM(inv_num)) = LOWER(?) AND id <> ? AND ${inPeriod('inv_date')} AND del_flag = 0 LIMIT 1`
  if ((await db.query(others, String(invNum).trim(), Number(invoiceId) || 0, from, to)).length > 0)
    throw new Refusal(`Delivery challan ${invNum} already exists`)
}

/**
 * Serves both delete answers below. The e-way check comes first and throws, so a refused challan
 * isn't cancelled.
 */
async function deleteChallan({ invoiceId }: Request, { db }: { db: Database }) {
  await needNoEway(db, invoiceId)
  await cancelPaper(db, 'challan', invoiceId)
  return done()
}

export const orders: Subsystem = {
  tables: {
    dup_mas: columns({
      ...paper,
      entered: true,
      keeps: { cus_id: 'delivery challans' },
      whole: `${paper.whole} ${onTheWay.whole}`,
      text: `${paper.text} src_page walkin_name walkin_phone walkin_addr ${onTheWay.text}`,
    }),
    // `dup_id`: the document that a line was taken from, where challans gather them.
    dup_det: columns({ ...line, whole: `${line.whole} dup_id`, entered: true, keeps: { prod_id: 'delivery challans' } }),
    performa_mas: columns({ ...paper, entered: true, keeps: { cus_id: 'proformas' }, whole: `${paper.whole} checktable gst_price_mode bill_hardware_id` }),
    performa_det: columns({ ...line, entered: true, keeps: { prod_id: 'proformas' } }),
    so_mas: columns({ ...paper, entered: true, keeps: { cus_id: 'sales orders' }, whole: 'route_id route_det_id gst_price_mode visit_id bill_id created_usr' }),
    so_det: columns({ ...line, entered: true, keeps: { prod_id: 'sales orders' } }),
    route_mas: columns({ money: 'lat lng', text: 'route_name route_desc' }),
    route_det: columns({ whole: 'route_id place', money: 'lat lng', text: 'loc_name' }),
    job_sheet: columns({
      entered: true,
      keeps: { cus_id: 'job sheets' },
      whole: 'created_usr',
      money: 'amt',
      text: 'job_num job_date finished_date mobile_no IMEI_no mobile_name compliant naration created_at',
    }),
  },
  indexes: { dup_det: ['bill_mas_id'], performa_det: ['bill_mas_id'], so_det: ['bill_mas_id'], route_det: ['route_id'] },

  answers: {
    // Without a date from the page, the number is worked out for the day that `entryDay` gives.
    getLastDCNumber: async ({ invDate }, { db }) => done(await paperNumber(db, 'challan', invDate || (await entryDay(db)))),
    // Both checks throw before anything is written. Saving an existing challan passes the e-way
    // check too, because the goods on the road must match their document.
    async saveDC({ data: { srcPage: src_page, salesType: sales_type, ...sent } }, { db, user }) {
      await needNoEway(db, sent.invoiceId)
      if (sent.invNum) await needFreeNumber(db, sent)
      const { header, lines } = billRows(sent as SentBill)
      // A typed number goes into the header. With an empty or missing one the spread adds nothing,
      // and no `inv_num` is set here. The answer gives the number that `savePaper` returns, so the
      // page should show that one and not what was typed.
      const { id, number } = await savePaper(
        db,
        'challan',
        sent.invoiceId,
        { header: { ...header, src_page, sales_type, ...(sent.invNum && { inv_num: sent.invNum }) }, lines },
        user.id,
      )
      return done({ success: true, invoiceId: id, invNum: number })
    },
    // Passing null as the id makes this a new challan each time; it doesn't look for an earlier
    // one made from the same purchase.
    async addDc_desk({ data }, { db, user }) {
      const { id } = await savePaper(db, 'challan', null, await challanOf(db, data as PurchaseChallan), user.id)
      return done({ invoiceId: id })
    },
    // `checktable` belongs to proformas, so it is blanked for challans, whatever the page sent. It
    // has to stand after the spread to win over the sent value.
    getDCReport_desk: async (asked, { db }) => done(await listed(db, 'challan', { ...asked, checktable: null })),
    getDeliveryChallanById_desk: async ({ invoiceId }, { db }) => done(await saved(db, 'challan', invoiceId)),
    getDcById_desk: async ({ invoiceId }, { db }) => done(await saved(db, 'challan', invoiceId)),
    markDCDeleted_desk: deleteChallan,
    deleteDc_desk: deleteChallan,

    async generatePerformaInvoice({ data: { discount, discountReason, spec_note, salesType: sales_type, ...sent } }, { db, user }) {
      const { header, lines } = billRows(sent as SentBill)
      // `checktable` is still in `sent`, and `kindOf` reads it there. Taking it out along with the
      // fields above would save each fee proforma as a plain one.
      const { id, number } = await savePaper(db, kindOf(sent), sent.invoiceId, { header: { ...header, sales_type }, lines }, user.id)
      return done({ invoiceId: id, respNum: number, invNum_pass: number })
    },
    // Fee proformas take the way through `feeProformas`, which corrects the mark of a cancelled
    // bill. Plain proformas are listed as stored.
    getPerformaReport_desk: async (asked, { db }) => done(await (kindOf(asked) === 'feeProforma' ? feeProformas(db, asked) : listed(db, 'proforma', asked))),
    getPerformaById_desk: async (asked, { db }) => done(await saved(db, kindOf(asked), asked.invoiceId)),
    async markPerformaDeleted_desk(asked, { db }) {
      await cancelPaper(db, kindOf(asked), asked.invoiceId)
      return done()
    },

    // The search looks for the text anywhere in the customer's name, mobile number, job number,
    // IMEI or model, in any case. CONCAT_WS skips nulls, so a job without an IMEI is still found
    // by its other fields. INSTR takes % and _ literally, unlike LIKE.
    async getJobSheets_desk({ fromDate, toDate, search }, { db }) {
      const { where, values } = narrowedBy([
        ['j.job_date >= ?', fromDate],
        ['j.job_date <= ?', toDate],
        ["INSTR(LOWER(CONCAT_WS(' ', c.cus_name, j.mobile_no, j.job_num, j.IMEI_no, j.mobile_name)), LOWER(?)) > 0", search],
      ])
      const jobs = `SELECT j.id, j.job_date, c.cus_name, j.mobile_no, j.amt FROM job_sheet j JOIN cus_mas c ON c.id = j.cus_id WHERE j.del_flag = 0${where}`
      return done(await db.query(`${jobs} ORDER BY j.job_date DESC, j.id DESC`, ...values))
    },
    getJobSheetById_desk: async ({ id }, { db }) => done((await db.query('SELECT * FROM job_sheet WHERE id = ? AND del_flag = 0', id))[0] ?? null),
    // The sent id is dropped, so a new job sheet can't ask for the id of another one. Number, user
    // and time stand after the spread, so they win over values of the same name in the request.
    async addJobSheet_desk({ data: { id: _none, ...job } }, { db, user }) {
      // The number follows the date of the job, or today when none is given.
      const job_num = await nextNumber(db, job.job_date || today(new Date()), { table: 'job_sheet', column: 'job_num', usual: 'JOB/' })
      const insertId = await db.insert('job_sheet', { ...job, job_num, created_usr: user.id, created_at: storedTime(new Date()) })
      return done(undefined, { insertId, job_num })
    },
    async updateJobSheet_desk({ data: { id, ...job } }, { db }) {
      // `del_flag: 0` in the condition means that a deleted job sheet matches nothing, and the
      // caller is told so instead of seeing a change that was never stored.
      const changed = await db.update('job_sheet', { id: Number(id), del_flag: 0 }, job)
      return changed ? done() : refuse('This job sheet no longer exists')
    },
    async deleteJobSheet_desk({ id }, { db }) {
      await db.update('job_sheet', { id }, { del_flag: 1 })
      return done()
    },

    async routeList_desk(_request, { db }) {
      // Makes a subquery that counts the undeleted orders of a row. It relies on `r`, which stands
      // for `route_det` in the first query and for `route_mas` in the second. Renaming either
      // alias breaks the count.
      const open = (column: string) => `(SELECT COUNT(*) FROM so_mas o WHERE o.${column} = r.id AND o.del_flag = 0) AS open_orders`
      const locations = await db.query(
        `SELECT r.id, r.route_id, r.loc_name, r.lat, r.lng, ${open('route_det_id')} FROM route_det r WHERE r.del_flag = 0 ORDER BY r.place, r.id`,
      )
      const routes = await db.query(
        `SELECT r.id, r.route_name, r.route_desc, r.lat, r.lng, ${open('route_id')} FROM route_mas r WHERE r.del_flag = 0 ORDER BY r.route_name`,
      )
      return done(routes.map(route => ({ ...route, locations: locations.filter(({ route_id }) => route_id === route.id) })))
    },
    async routeSave_desk({ route: { id, locations: sent, ...told } }, { db }) {
      const route = asStored(told)
      // An existing route may be changed without sending its name. A name that is sent but blank
      // is refused, and a new route needs one in any case.
      const keepsName = id && route.route_name === undefined
      if (!keepsName && !route.route_name?.trim()) return refuse('Enter the main route name.')
      const locations = (sent ?? []).filter(({ loc_name }) => loc_name?.trim()) // pages send only those with a name
      const twice = repeatedName(locations)
      if (twice) return refuse(twice.text)
      const saved = id ? id : await db.insert('route_mas', route)
      // A deleted route matches nothing, so the answer is given here, before the locations below
      // are touched.
      if (id && !(await db.update('route_mas', { id: saved, del_flag: 0 }, route))) return refuse('This route no longer exists')
      if (!sent) return done({ id: saved }) // add-ons may change only the route: its locations stay
      // First all locations of the route are marked as deleted, then the loop brings back those
      // that were sent. With 4, 5 and 6 stored, and 5 and a new one sent, 5 returns with place 0,
      // the new one is added with place 1, and 4 and 6 stay deleted.
      await db.update('route_det', { route_id: saved }, { del_flag: 1 }) // a deleted place keeps its name for the orders that go there
      // `place` is the position in the sent list, and `routeList_desk` sorts by it. The update
      // also asks for the route's own id, so a location id of another route matches nothing there
      // and is added as a new location here.
      for (const [place, { id, ...location }] of locations.map(asStored).entries())
        if (!id || !(await db.update('route_det', { id, route_id: saved }, { ...location, place, del_flag: 0 })))
          await db.insert('route_det', { ...location, place, route_id: saved })
      return done({ id: saved })
    },
    async routeDelete_desk({ routeId }, { db }) {
      // Route and locations are marked and not removed, because `order_` still joins them for the
      // names on existing orders.
      await db.update('route_mas', { id: routeId }, { del_flag: 1 })
      await db.update('route_det', { route_id: routeId }, { del_flag: 1 })
      return done()
    },

    async soSave_desk({ soMasId, soDate, discountAmt, discountReason, specNote, routeId, routeLocId, totals, items, ...sent }, { db, user }) {
      // Renames what the page sends to what `billRows` takes. The route isn't part of that, so it
      // is added to the header afterwards.
      const { header, lines } = billRows({
        customerId: sent.customerId,
        invDate: soDate,
        gstPriceMode: sent.gstPriceMode,
        totals: { ...totals, discount: discountAmt, discountReason, spec_note: specNote },
        items: items.map(({ cgstAmount, sgstAmount, ...item }) => ({ ...item, p_tot_cgst: cgstAmount, p_tot_sgst: sgstAmount })),
      })
      const rows = { header: { ...header, route_id: routeId, route_det_id: routeLocId }, lines }
      const { id, number } = await saveOrder(db, soMasId, rows, user.id)
      // The order is saved first because the stock check finds it by its id. The check runs only
      // while the setting is the text '1'; a setting that was never saved means no check. The
      // refusal carries the list `short`, so the page can name the products.
      const short = (await settingOf(db, 'stock_check_enabled')) === '1' ? await missingProducts(db, id, soDate) : []
      return short.length > 0 ? refuse('Not enough stock', 400, { data: { short } }) : done({ id, so_num: number })
    },
    async soCancel_desk({ soMasId }, { db, user }) {
      await closeOrder(db, soMasId, 1, user.id)
      return done()
    },
    async finalizeSalesOrderConversion_desk({ soMasId }, { db, user }) {
      // 2 marks the order as billed, where `soCancel_desk` passes 1. `reopenOrder` has to come
      // after it: called first, its result would be overwritten by the closing.
      await closeOrder(db, soMasId, 2, user.id)
      await reopenOrder(db, { id: soMasId }) // its bill may have been cancelled since
      return done()
    },
    soNextNumber_desk: async ({ soDate }, { db }) => done(await paperNumber(db, 'salesOrder', soDate)),
    // Also finds an order that was cancelled or billed, so that it can still be viewed. An unknown
    // id is answered with null.
    async soGet_desk({ soMasId }, { db }) {
      const [order] = await db.query(`${order_} WHERE o.id = ?`, soMasId)
      return done(order ? { ...order, items: await orderItems(db, soMasId) } : null)
    },
    async getSalesOrderForBilling_desk({ soMasId }, { db }) {
      // Unlike `soGet_desk`, this asks for `del_flag = 0`: an order that is closed must not be
      // billed a second time.
      const [so_mas] = await db.query(`${order_} WHERE o.id = ? AND o.del_flag = 0`, soMasId)
      return so_mas ? done({ so_mas, items: await orderItems(db, soMasId) }) : refuse('It may have already been converted or cancelled.')
    },
    getSalesOrderDetails_desk: async ({ soMasId }, { db }) => done(await orderItems(db, soMasId)),
    // Closed orders are listed as well, since the query sets no condition on `del_flag`. Its rows
    // carry that column through `o.*`, so a page can tell them apart.
    async getSalesOrderReport_desk({ fromDate, toDate, customerId, routeId, routeLocId }, { db }) {
      const { where, values } = narrowedBy([
        ['o.inv_date >= ?', fromDate],
        ['o.inv_date <= ?', toDate],
        ['o.cus_id = ?', customerId],
        ['o.route_id = ?', routeId],
        ['o.route_det_id = ?', routeLocId],
      ])
      return done(await db.query(`${order_} WHERE 1 = 1${where} ORDER BY o.inv_date DESC, o.id DESC`, ...values))
    },
  },
}
