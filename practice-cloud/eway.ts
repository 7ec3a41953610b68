// E-way bills and e-invoices: what the portals need of a document, what they gave it, and the logins that are stored for them.
import { createHash, randomInt } from 'node:crypto'
import { noTransport } from '../src/billing/rules/sales-invoice.ts'
import { billLines, findBill, linesOf } from '../src/books/bills.ts'
import type { Database } from '../src/books/database.ts'
import { findPaper, paperTables } from '../src/books/papers.ts'
import { guardians } from '../src/organisation/rules/lists.ts'
import { storedLogin } from '../src/organisation/rules/portal-login.ts'
import { dateTimeText, financialYear, indiaClock, slashedDay, startYear } from '../src/toolkit/rules/calendar.ts'
import { toPaise } from '../src/toolkit/rules/inr.ts'
import { Refusal } from '../src/toolkit/rules/operations.ts'
import { type Answer, type At, done, type Request, refuse, type Subsystem } from './answers.ts'
import { practicePassword } from './core.ts'
import { keepPaper } from './papers.ts'
import { columns } from './tables.ts'
import { duplicate, einvoiceErrors, ewayErrors, refusal, tooLate, vehicleErrors, wrongLogin } from './tax-portals.ts'

/** The transport of a purchase, a transfer or a challan, and its e-way bill: columns of their tables. */
export const onTheWay = {
  whole: 'ewb_transaction_type ewb_sub_supply trans_type',
  text: `driver_name vehicle_no vehicle_type distance ewb_doc_type ewb_supply_type ewb_sub_desc from_pin from_place to_pin to_place transporter_name transporter_id
    ship_name ship_gstin ship_phone ship_pin ship_addr ship_city ship_state_code disp_name disp_phone disp_gstin disp_pin disp_addr disp_city disp_state_code
    eway_bill_no eway_valid_till eway_pdf eway_made`,
}
/**
 * The fields of a document that a vehicle update may write. The pattern takes out the eway_
 * columns, which belong to `make` and `cancel`, and the two transporter_ ones, so a request can't
 * plant a bill number or a validity. Names with ewb_ stay in.
 */
const ownFields = `${onTheWay.whole} ${onTheWay.text}`.split(/\s+/).filter(name => !/^(eway_|transporter_)/.test(name))
/** A distance is a text: 0 is one, and none is empty. */
const picked = (sent: Request, names: readonly string[]) =>
  Object.fromEntries(names.flatMap(name => (name in sent ? [[name, name === 'distance' ? String(sent[name]) : sent[name]]] : [])))

/**
 * The undeleted row with the lowest id counts as the company. With no row it is an empty object,
 * so its fields read as undefined and nothing throws.
 */
const company = async (db: Database) => (await db.query<Request>('SELECT * FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1'))[0] ?? {}
/**
 * Unlike `company`, this doesn't look at `del_flag`: a document still finds its customer or
 * supplier after that one was deleted.
 */
const party = async (db: Database, id: unknown) => (await db.query<Request>('SELECT * FROM cus_mas WHERE id = ?', Number(id)))[0] ?? {}

/**
 * Has no `gstin` or `state_code`, unlike `ofParty`. Each `read` below also returns the whole `org`
 * record.
 */
const ofCompany = (org: Request) => ({ name: org.org_name, addr: org.org_addr, city: org.org_city, pin: org.org_pin })
const ofParty = (cus: Request) => ({
  name: cus.cus_name,
  addr: cus.cus_addr,
  city: cus.cus_city,
  pin: cus.cus_pin,
  gstin: cus.gst_num,
  state_code: cus.state_code,
})
/**
 * Where a transfer starts or ends. An id of 0, null or no number means the company's own address,
 * and so does an id without a godown.
 */
async function location(db: Database, org: Request, id: unknown) {
  const [godown] = Number(id) ? await db.query<Request>('SELECT * FROM godown_mas WHERE id = ?', Number(id)) : []
  return godown ? { name: godown.godown_name, addr: godown.godown_address, city: godown.godown_city, pin: godown.godown_pin || '0' } : ofCompany(org)
}

/**
 * What differs between the four kinds of document, so that `make`, `cancel`, `read` and `update`
 * are written once for all. `table` and the names in `bill` go straight into SQL text and column
 * keys, so they must be constants from here and never come from a request.
 */
interface Travels {
  /** What requests call its id, and answers its record. */
  id: string
  record: string
  table: string
  /** Its number, validity, paper and when it was made. */
  bill: [no: string, till: string, pdf: string, made: string]
  read(db: Database, id: number): Promise<Request>
}

/**
 * The order matters, not just the names: `make` and `cancel` take these four apart by position. A
 * sale has the same four under other column names.
 */
const kept = ['eway_bill_no', 'eway_valid_till', 'eway_pdf', 'eway_made'] as const satisfies Travels['bill']

/**
 * `satisfies` checks each entry but keeps the type that its own `read` returns, so callers can
 * take `inv`, `cus` and `org` out of a sale by name.
 */
const travels = {
  purchase: {
    id: 'purId',
    record: 'purchase',
    table: 'pur_order_mas',
    bill: kept,
    async read(db, id) {
      const purchase = (await findBill(db, 'purchase', id)) as Request
      const [org, supplier] = [await company(db), await party(db, purchase.cus_id)]
      // Goods of a purchase come in, so the supplier is `from` and the company is `to`. Challans
      // and sales are the other way round.
      return { purchase, items: await billLines(db, 'purchase', id), org, from: ofParty(supplier), to: ofCompany(org), taxType: supplier.tax_type }
    },
  },
  transfer: {
    id: 'stkTransId',
    record: 'transfer',
    table: 'stk_transfer_mas',
    bill: kept,
    async read(db, id) {
      const [transfer] = await db.query<Request>('SELECT * FROM stk_transfer_mas WHERE id = ? AND del_flag = 0', id)
      if (!transfer) throw new Refusal('This transfer no longer exists')
      const org = await company(db)
      // Rows of the same product become one line, in the order in which the products first appear.
      // The value is an average weighted by quantity: 2 pieces at 100 and 3 at 150 give (200 +
      // 450) / 5 = 130 each.
      const items = await db.query(
        `SELECT d.prod_id, p.prod_name, p.hsn_code, p.uom, ROUND(SUM(d.prod_qty), 4) AS prod_qty, SUM(d.prod_qty * d.stock_amt) / SUM(d.prod_qty) AS unit_value
         FROM stk_transfer_det d LEFT JOIN prod_mas p ON p.id = d.prod_id
         WHERE d.stk_trans_id = ? GROUP BY d.prod_id, p.prod_name, p.hsn_code, p.uom ORDER BY MIN(d.id)`,
        id,
      )
      return { transfer, items, org, from: await location(db, org, transfer.from_stk), to: await location(db, org, transfer.to_stk) }
    },
  },
  challan: {
    id: 'dcId',
    record: 'dc',
    table: 'dc_mas',
    bill: kept,
    async read(db, id) {
      const dc = (await findPaper(db, 'challan', id)) as unknown as Request
      const [org, customer] = [await company(db), await party(db, dc.cus_id)]
      return { dc, items: await linesOf(db, paperTables.challan, id), org, from: ofCompany(org), to: ofParty(customer), taxType: customer.tax_type }
    },
  },
  sale: {
    id: 'invoiceId',
    record: 'inv',
    table: 'bill_mas',
    bill: ['ewb_no', 'ewb_valid_till', 'ewb_pdf_url', 'ewb_date'],
    async read(db, id) {
      // A row in `edu_bill_mas` makes the id a fee bill. `findBill` and `billLines` must both get
      // this same kind, or the lines would not belong to the bill.
      const trade = (await db.find('edu_bill_mas', { id, del_flag: 0 })).length > 0 ? 'feeBill' : 'sale' // no id is given twice
      const inv = (await findBill(db, trade, id)) as unknown as Request
      const [org, cus] = [await company(db), await party(db, inv.cus_id)]
      return { inv, cus, org, items: await billLines(db, trade, id), from: ofCompany(org), to: ofParty(cus), taxType: cus.tax_type }
    },
  },
} satisfies Record<string, Travels>

/** The login itself in place of the word that stands for the stored one. */
async function isLogin(db: Database, kind: 'ewb' | 'einv', username: unknown, password: unknown) {
  // A typed password is compared directly and needs a username with it. Only the word
  // `storedLogin` leads to the table, and then the `username` that was passed plays no part.
  if (password !== storedLogin) return String(username ?? '') !== '' && password === practicePassword
  const stored = await db.query<Request>('SELECT * FROM portal_login')
  // One fitting row is enough, whatever its `org_id`. A row without a username for this portal
  // doesn't count, even if it has a password.
  return stored.some(row => row[`${kind}_username`] && row[`${kind}_password`] === practicePassword)
}

/** India's, as the portals write it. */
const portalTime = (at: Date) => indiaClock(at).slice(0, 19).replace('T', ' ')

const refused = (pieces: string[]) => refuse(refusal(pieces))

/** Roughly, as the portal knows it from the PIN codes. */
const between = (from: unknown, to: unknown) => Math.max(5, Math.round(Math.abs(Number(from) - Number(to)) / 100))
/** A day for every 200 km. */
const validTill = (made: Date, distance: number) => new Date(made.getTime() + Math.max(1, Math.ceil(distance / 200)) * 86_400_000)

/**
 * Makes the e-way bill of any kind of document and writes it into the document's own row. `errors`
 * is worked out from the payload unless the caller passes its own list, as `generateByIrn` does
 * because its payload has fewer fields.
 */
async function make(at: At, { table, bill }: Travels, id: number, payload: Request, errors = ewayErrors(payload)) {
  const { db } = at
  const [no, valid, pdf, day] = bill
  const [document] = await db.query<Request>(`SELECT * FROM ${table} WHERE id = ?`, id)
  // A document has one e-way bill at a time. `cancel` empties this column, and after that a new
  // one can be made.
  if (document?.[no]) return refuse(`E-way bill ${document[no]} is there already`)
  if (errors.length > 0) return refused(errors)
  const made = new Date()
  // A distance that is missing or 0 is estimated from the PIN codes: 560001 to 573201 differ by
  // 13200, which gives 132 km, and the result is never below 5. A distance of 132 km is valid for
  // 1 day, and one of 450 km for 3, as 450 / 200 is rounded up.
  const distance = Number(payload.transDistance) || between(payload.fromPincode, payload.toPincode)
  const till = validTill(made, distance)
  // Both bounds have twelve digits, so the number has twelve too. It is kept as text.
  const ewbNo = String(randomInt(1e11, 9e11)).padStart(12, '1')
  // The paper is kept before the document is updated. If that fails, the document gets no number,
  // and the bill can be asked for again.
  const url = await keepPaper(db, at, [
    `E-Way Bill ${ewbNo}`,
    `Valid until ${dateTimeText(till)}`,
    `${payload.docNo} of ${payload.docDate}`,
    `${payload.fromTrdName}, ${payload.fromPlace} ${payload.fromPincode}`,
    `to ${payload.toTrdName}, ${payload.toPlace} ${payload.toPincode}`,
    `${distance} km by ${payload.vehicleNo}`,
    `Value Rs. ${payload.totInvValue}`,
  ])
  // Both times are stored as Indian clock time without a zone. `cancel` relies on that when it
  // reads the day back.
  await db.update(table, { id }, { [no]: ewbNo, [valid]: portalTime(till), [pdf]: url, [day]: portalTime(made) })
  return done(undefined, {
    ewbNo,
    validTill: dateTimeText(till),
    ewayPdfUrl: url,
    pdf_url: url,
    distance,
    ewbDate: portalTime(made),
    rawData: { data: { ewayBillDate: portalTime(made) } },
  })
}

/**
 * The login is checked before anything else. The document's id is looked up under the kind's own
 * name, such as `purId` for a purchase, and a request without a payload is judged as an empty one.
 */
const generate =
  (kind: Travels): Answer =>
  async (sent, at) =>
    (await isLogin(at.db, 'ewb', sent.ewbUsername, sent.ewbPassword)) ? make(at, kind, Number(sent[kind.id]), sent.ewbPayload ?? {}) : refused(wrongLogin)

/** Part of the e-invoice is known already; the portal asks for the way alone. The server logs in by itself. */
const generateByIrn: Answer = async ({ invoiceId, distance, transMode, vehNo }, at) => {
  const { db } = at
  // Passing `storedLogin` makes `isLogin` look into `portal_login`, so the request needs no
  // username or password of its own.
  if (!(await isLogin(db, 'ewb', '', storedLogin))) return refuse('No e-way bill login is stored — an owner can enter it in Organisation Master')
  const { inv, cus, org } = await travels.sale.read(db, Number(invoiceId))
  if (!inv.irn) return refuse('This invoice has no IRN')
  // Parties, places and value come from the saved records. The request adds just the distance, the
  // mode and the vehicle.
  const payload = {
    docNo: inv.inv_num,
    docDate: slashedDay(inv.inv_date),
    fromTrdName: org.org_name,
    fromPlace: org.org_city,
    fromPincode: org.org_pin,
    toTrdName: cus.cus_name,
    toPlace: cus.cus_city,
    toPincode: cus.cus_pin,
    totInvValue: inv.grand_tot_amt,
    transDistance: distance,
    transMode,
    vehicleNo: vehNo,
  }
  return make(at, travels.sale, inv.id, payload, vehicleErrors(payload))
}

const DAY_MS = 86_400_000
const cancel =
  ({ id, table, bill: [no, till, pdf, made] }: Travels): Answer =>
  async (sent, { db }) => {
    if (!(await isLogin(db, 'ewb', sent.ewbUsername, sent.ewbPassword))) return refused(wrongLogin)
    const [document] = await db.query<Request>(`SELECT * FROM ${table} WHERE id = ?`, Number(sent[id]))
    if (!document?.[no]) return refuse('There is no e-way bill to cancel')
    // The stored time has no zone, so India's is added: 10:00 there is 04:30 UTC. Without it, the
    // server's own zone would shift the limit. Exactly 24 hours still passes.
    if (Date.now() - Date.parse(`${document[made].replace(' ', 'T')}+05:30`) > DAY_MS) return refused(tooLate)
    // All four are emptied together, so no validity or link outlives its number. The kept paper
    // itself isn't touched here.
    await db.update(table, { id: document.id }, { [no]: '', [till]: '', [pdf]: '', [made]: '' })
    return done()
  }

/**
 * When a request has both `id` and `invoiceId`, `id` wins.
 */
const read =
  (kind: Travels): Answer =>
  async ({ id, invoiceId }, { db }) =>
    done(await kind.read(db, Number(id ?? invoiceId)))

/**
 * Writes just the listed fields that were sent, and the others keep their values. The condition on
 * `del_flag` leaves deleted documents alone, and an update that reaches no row is refused.
 */
const update =
  ({ id, table }: Travels, names: readonly string[]): Answer =>
  async (sent, { db }) =>
    (await db.update(table, { id: Number(sent[id]), del_flag: 0 }, picked(sent, names)))
      ? done({ [id]: Number(sent[id]) })
      : refuse('This document no longer exists')

/** What a line's price and discount are without GST. */
const plain = (bill: Request, line: Request) => (value: number) =>
  Number((Number(value) / (Number(bill.gst_price_mode) === 1 ? 1 + Number(line.tax_percent) / 100 : 1)).toFixed(3))

/**
 * Puts the customer's tax details into the invoice. They come after `...inv`, so they replace
 * fields of the same name, and the customer's `state_code` is called `cus_state_code` there.
 */
async function einvoiceData(db: Database, id: number) {
  const { inv, cus, org, items } = await travels.sale.read(db, id)
  return {
    invoice: {
      ...inv,
      tax_type: cus.tax_type,
      gst_num: cus.gst_num,
      cus_name: cus.cus_name,
      cus_addr: cus.cus_addr,
      cus_city: cus.cus_city,
      cus_pin: cus.cus_pin,
      cus_state_code: cus.state_code,
      cus_phone: cus.cus_phone,
      cus_email: cus.cus_email,
    },
    items: items.map((line: Request) => {
      // Made anew for each line because the tax rate is the line's. With `gst_price_mode` 1 and 18
      // percent, a price of 118 becomes 100; in another mode it stays 118.
      const without = plain(inv, line)
      return { ...line, unit_price: without(line.price), productDiscount: toPaise(without(line.productDiscount)) }
    }),
    org,
  }
}

/** The portal makes it of the seller, the year and the number: a second time it comes out the same. */
function irnOf({ SellerDtls, DocDtls }: Request) {
  // Turns DD/MM/YYYY into YYYY-MM-DD. Only the financial year goes into the hash, so the same
  // number on another day of that year gives the same IRN.
  const day = String(DocDtls.Dt).split('/').reverse().join('-')
  return createHash('sha256')
    .update([SellerDtls.Gstin, financialYear(startYear(day)).from, DocDtls.Typ, DocDtls.No].join('|'))
    .digest('hex')
}

async function register(sent: Request, at: At) {
  const { db } = at
  if (!(await isLogin(db, 'einv', sent.gstUsername, sent.gstPassword))) return refused(wrongLogin)
  const { invoiceJson, invoiceId } = sent
  if (!invoiceJson) return refuse('The invoice could not be read')
  // This comes before `irnOf`, which reads the seller and document details without checking that
  // they are there.
  const errors = einvoiceErrors(invoiceJson)
  if (errors.length > 0) return refused(errors)
  const irn = irnOf(invoiceJson)
  // Looks at all bills, deleted ones and this invoice itself included, so registering the same
  // invoice twice is refused.
  if ((await db.query('SELECT id FROM bill_mas WHERE irn = ?', irn)).length > 0) return refused(duplicate)
  // The acknowledgement number is a 1 and fourteen random digits, fifteen in all.
  const [ackNo, ackDate] = [`1${randomInt(1e13, 9e13)}`, portalTime(new Date())]
  const { No, Dt } = invoiceJson.DocDtls
  const pdf_url = await keepPaper(db, at, [`E-Invoice ${No} of ${Dt}`, `IRN ${irn}`, `Ack ${ackNo}`, `Value Rs. ${invoiceJson.ValDtls.TotInvVal}`])
  // `generateByIrn` depends on the `irn` that is saved here, and refuses an invoice without one.
  await db.update('bill_mas', { id: Number(invoiceId) }, { irn, ack_no: ackNo, ack_date: ackDate, einvoice_pdf_url: pdf_url })
  return done(undefined, { irn, ackNo, ackDate, einvoiceNo: No, pdf_url })
}

/**
 * Passwords stay on the server: an answer says only whether one is saved, along with the username,
 * for each of the two portals.
 */
const logins = async (db: Database) =>
  (await db.query<Request>('SELECT * FROM portal_login ORDER BY org_id')).map(row => ({
    org_id: row.org_id,
    ...Object.fromEntries(['ewb', 'einv'].map(kind => [kind, { saved: Boolean(row[`${kind}_password`]), username: row[`${kind}_username`] ?? '' }])),
  }))

export const eway: Subsystem = {
  tables: {
    portal_login: columns({ whole: 'org_id', text: 'ewb_username ewb_password einv_username einv_password' }),
    portal_paper: columns({ entered: true, text: 'content' }),
  },
  // Puts in no login, so `storedLogin` is of no use until somebody saves one.
  async seed() {},

  answers: {
    getGstPortalCreds_desk: async (_request, { db }) => done(await logins(db)),
    async saveGstPortalCreds_desk({ org_id, ewb, einv }, { db }) {
      const where = { org_id: Number(org_id) }
      // Makes sure there is a row, because the steps below update it and read it as given.
      if ((await db.find('portal_login', where)).length === 0) await db.insert('portal_login', where)
      // `ewb` must come before `einv`: with `same_as_ewb` the second pass copies what the first
      // has just saved. A portal that wasn't sent is left as it is.
      for (const [kind, sent] of Object.entries({ ewb, einv }) as [string, Request | undefined][]) {
        if (!sent) continue
        // Read again in each pass, so that it holds the changes of the pass before.
        const [row] = await db.find<Request>('portal_login', where)
        const [name, password] = [`${kind}_username`, `${kind}_password`]
        // Clearing wins over all else that was sent. Otherwise a username alone is enough once a
        // password is stored, and the old password then stays.
        if (sent.clear) await db.update('portal_login', where, { [name]: '', [password]: '' })
        else if (sent.same_as_ewb) await db.update('portal_login', where, { [name]: row!.ewb_username, [password]: row!.ewb_password })
        else if (!sent.username || !(sent.password || row![password])) return refuse('Enter a username and password')
        else await db.update('portal_login', where, { [name]: sent.username, ...(sent.password && { [password]: sent.password }) })
      }
      return done(await logins(db))
    },

    getPurchaseEwayData_desk: read(travels.purchase),
    getStockTransferEwayData_desk: read(travels.transfer),
    getDCEwayData_desk: read(travels.challan),
    getEwayData: read(travels.sale),
    getEinvoiceData: async ({ invoiceId }, { db }) => done(await einvoiceData(db, Number(invoiceId))),

    updatePurchaseVehicle_desk: update(travels.purchase, ownFields),
    updateStockTransferVehicle_desk: update(travels.transfer, ownFields),
    updateDCVehicle_desk: update(travels.challan, ownFields),
    'update-vehicle-details_desk': update(travels.sale, Object.keys(noTransport)),

    'einvoice/generatePurchaseEwaybill': generate(travels.purchase),
    'einvoice/generateStockTransferEwaybill': generate(travels.transfer),
    'einvoice/generateDCEwaybill': generate(travels.challan),
    'einvoice/generateEwaybill': generate(travels.sale),
    'einvoice/generateEwaybillByIrn': generateByIrn,
    'einvoice/cancelPurchaseEwaybill': cancel(travels.purchase),
    'einvoice/cancelStockTransferEwaybill': cancel(travels.transfer),
    'einvoice/cancelDCEwaybill': cancel(travels.challan),
    'einvoice/cancelEwaybill': cancel(travels.sale),

    'einvoice/generate': register,
    async saveEinvoiceDetails({ invoiceId, irn, ack_no, ack_date, pdf, qr }, at) {
      const einvoice_pdf_url = pdf && (await keepPaper(at.db, at, pdf))
      // A paper or QR code that wasn't sent is left out, so an earlier one isn't overwritten.
      const given = { irn, ack_no, ack_date, ...(einvoice_pdf_url && { einvoice_pdf_url }), ...(qr && { einvoice_qr: qr }) }
      return (await at.db.update('bill_mas', { id: Number(invoiceId), del_flag: 0 }, given)) ? done() : refuse('This invoice no longer exists')
    },
  },

  only: { saveGstPortalCreds_desk: guardians },
}
