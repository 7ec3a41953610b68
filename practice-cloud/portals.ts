// Makes e-way bills and e-invoices as a cloud does, with the portals' logins that are stored for the company.
import { createHash, randomInt } from 'node:crypto'
import type { Database } from '../src/books/database.ts'
import { whyNotIrn } from '../src/eway/rules/einvoice.ts'
import { storedLogin } from '../src/organisation/rules/portal-login.ts'
import { type Answer, type At, done, type Request, refuse, type Subsystem } from '../src/server/answers.ts'
import { type Travels, travels } from '../src/server/eway.ts'
import { columns } from '../src/server/tables.ts'
import { dateTimeText, financialYear, indiaTime, slashedDay, startYear } from '../src/toolkit/rules/calendar.ts'
import { practicePassword } from './logins.ts'
import { keepPaper } from './papers.ts'
import { duplicate, einvoiceErrors, ewayErrors, refusal, tooLate, vehicleErrors, wrongLogin } from './tax-portals.ts'

/** True when a login of the portal is right. In place of the stored password requests have a word that stands for it. */
async function isLogin(db: Database, kind: 'ewb' | 'einv', username: unknown, password: unknown) {
  if (password !== storedLogin) return String(username ?? '') !== '' && password === practicePassword
  const stored = await db.query<Request>('SELECT * FROM portal_login')
  return stored.some(row => row[`${kind}_username`] && row[`${kind}_password`] === practicePassword)
}

const refused = (pieces: string[]) => refuse(refusal(pieces))

/** The rough distance between two PIN codes in km. */
const between = (from: unknown, to: unknown) => Math.max(5, Math.round(Math.abs(Number(from) - Number(to)) / 100))
/** When an e-way bill ends: it is valid for a day for every 200 km. */
const validTill = (made: Date, distance: number) => new Date(made.getTime() + Math.max(1, Math.ceil(distance / 200)) * 86_400_000)

async function make(at: At, { table, bill }: Travels, id: number, payload: Request, errors = ewayErrors(payload)) {
  const { db } = at
  const [no, valid, pdf, day] = bill
  const [document] = await db.query<Request>(`SELECT * FROM ${table} WHERE id = ?`, id)
  if (document?.[no]) return refuse(`E-way bill ${document[no]} is there already`)
  if (errors.length > 0) return refused(errors)
  const made = new Date()
  const distance = Number(payload.transDistance) || between(payload.fromPincode, payload.toPincode)
  const till = validTill(made, distance)
  const ewbNo = String(randomInt(1e11, 9e11)).padStart(12, '1')
  const url = await keepPaper(db, at, [
    `E-Way Bill ${ewbNo}`,
    `Valid until ${dateTimeText(till)}`,
    `${payload.docNo} of ${payload.docDate}`,
    `${payload.fromTrdName}, ${payload.fromPlace} ${payload.fromPincode}`,
    `to ${payload.toTrdName}, ${payload.toPlace} ${payload.toPincode}`,
    `${distance} km by ${payload.vehicleNo}`,
    `Value Rs. ${payload.totInvValue}`,
  ])
  await db.update(table, { id }, { [no]: ewbNo, [valid]: indiaTime(till), [pdf]: url, [day]: indiaTime(made) })
  return done(undefined, {
    ewbNo,
    validTill: dateTimeText(till),
    ewayPdfUrl: url,
    pdf_url: url,
    distance,
    ewbDate: indiaTime(made),
    rawData: { data: { ewayBillDate: indiaTime(made) } },
  })
}

const generate =
  (kind: Travels): Answer =>
  async (sent, at) =>
    (await isLogin(at.db, 'ewb', sent.ewbUsername, sent.ewbPassword)) ? make(at, kind, Number(sent[kind.id]), sent.ewbPayload ?? {}) : refused(wrongLogin)

/** Makes an e-way bill for an e-invoice: the portal knows the bill already and asks only for the transport. The server uses the stored login. */
const generateByIrn: Answer = async ({ invoiceId, distance, transMode, vehNo }, at) => {
  const { db } = at
  if (!(await isLogin(db, 'ewb', '', storedLogin))) return refuse('No e-way bill login is stored — an owner can enter it in Organisation Master')
  const { inv, cus, org } = await travels.sale.read(db, Number(invoiceId))
  if (!inv.irn) return refuse('This invoice has no IRN')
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
    if (Date.now() - Date.parse(`${document[made].replace(' ', 'T')}+05:30`) > DAY_MS) return refused(tooLate)
    await db.update(table, { id: document.id }, { [no]: '', [till]: '', [pdf]: '', [made]: '' })
    return done()
  }

/** The portal's reference number (IRN), made of the seller, the year and the bill's number. A second time it comes out the same. */
function irnOf({ SellerDtls, DocDtls }: Request) {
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
  const errors = einvoiceErrors(invoiceJson)
  if (errors.length > 0) return refused(errors)
  const irn = irnOf(invoiceJson)
  if ((await db.query('SELECT id FROM bill_mas WHERE irn = ?', irn)).length > 0) return refused(duplicate)
  const [ackNo, ackDate] = [`1${randomInt(1e13, 9e13)}`, indiaTime(new Date())]
  const { No, Dt } = invoiceJson.DocDtls
  const pdf_url = await keepPaper(db, at, [`E-Invoice ${No} of ${Dt}`, `IRN ${irn}`, `Ack ${ackNo}`, `Value Rs. ${invoiceJson.ValDtls.TotInvVal}`])
  await db.update('bill_mas', { id: Number(invoiceId) }, { irn, ack_no: ackNo, ack_date: ackDate, einvoice_pdf_url: pdf_url })
  return done(undefined, { irn, ackNo, ackDate, einvoiceNo: No, pdf_url })
}

const logins = async (db: Database) =>
  (await db.query<Request>('SELECT * FROM portal_login ORDER BY org_id')).map(row => ({
    org_id: row.org_id,
    ...Object.fromEntries(['ewb', 'einv'].map(kind => [kind, { saved: Boolean(row[`${kind}_password`]), username: row[`${kind}_username`] ?? '' }])),
  }))

export const portals: Subsystem = {
  tables: {
    portal_login: columns({ whole: 'org_id', text: 'ewb_username ewb_password einv_username einv_password' }),
    portal_paper: columns({ text: 'content' }),
  },

  answers: {
    getGstPortalCreds_desk: async (_request, { db }) => done(await logins(db)),
    async saveGstPortalCreds_desk({ org_id, ewb, einv }, { db }) {
      const where = { org_id }
      if ((await db.find('portal_login', where)).length === 0) await db.insert('portal_login', where)
      for (const [kind, sent] of Object.entries({ ewb, einv }) as ['ewb' | 'einv', Request | undefined][]) {
        if (!sent) continue
        const [row] = await db.find('portal_login', where)
        const [name, password] = [`${kind}_username`, `${kind}_password`] as const
        if (sent.clear) await db.update('portal_login', where, { [name]: '', [password]: '' })
        else if (sent.same_as_ewb) await db.update('portal_login', where, { [name]: row!.ewb_username, [password]: row!.ewb_password })
        else if (!sent.username || !(sent.password || row![password])) return refuse('Enter a username and password')
        else await db.update('portal_login', where, { [name]: sent.username, ...(sent.password && { [password]: sent.password }) })
      }
      return done(await logins(db))
    },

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
      const wrong = whyNotIrn(String(irn ?? ''))
      if (wrong) return refuse(wrong)
      const einvoice_pdf_url = pdf && (await keepPaper(at.db, at, pdf))
      const given = { irn, ack_no, ack_date, ...(einvoice_pdf_url && { einvoice_pdf_url }), ...(qr && { einvoice_qr: qr }) }
      return (await at.db.update('bill_mas', { id: invoiceId, del_flag: 0 }, given)) ? done() : refuse('This invoice no longer exists')
    },
  },
}
