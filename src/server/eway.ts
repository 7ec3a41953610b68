/*
 * Gathers what an e-way bill or e-invoice needs about a document, and stores the transport details
 * sent for it. Each entry of `travels` ties a kind of document to its table, its id field and a
 * `read` that returns the document with its lines, the company and the two ends of the journey.
 * `read` and `update` turn such an entry into request handlers, which `eway` lists by request
 * name. E-invoice data starts from the same sale reading and then takes GST out of the prices.
 */
import { noTransport } from '../billing/rules/sales-invoice.ts'
import { type Bill, billLines, findBill, linesWithNames, partyOf } from '../books/bills.ts'
import type { Database } from '../books/database.ts'
import type { Trade } from '../books/documents.ts'
import { findPaper, paperTables } from '../books/papers.ts'
import { lessParts, sharedParts } from '../books/shared-discount.ts'
import { keptUnit } from '../books/stock.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { soldBy } from '../trade/rules/line.ts'
import { type Answer, done, type Request, refuse, type Subsystem } from './answers.ts'
import { withoutPasswords } from './organisation.ts'

/** The columns for transport and e-way bill in the tables of purchases, transfers and challans. */
export const onTheWay = {
  whole: 'ewb_transaction_type ewb_sub_supply trans_type',
  text: `driver_name vehicle_no vehicle_type distance ewb_doc_type ewb_supply_type ewb_sub_desc from_pin from_place to_pin to_place transporter_name transporter_id
    ship_name ship_gstin ship_phone ship_pin ship_addr ship_city ship_state_code disp_name disp_phone disp_gstin disp_pin disp_addr disp_city disp_state_code
    eway_bill_no eway_valid_till eway_pdf eway_made`,
}
/**
 * Leaves out every name that starts with `eway_` or `transporter_`, so an update of vehicle
 * details can't overwrite a stored e-way bill number, validity or paper. The split is on any
 * whitespace because the list of texts runs over several lines.
 */
const ownFields = `${onTheWay.whole} ${onTheWay.text}`.split(/\s+/).filter(name => !/^(eway_|transporter_)/.test(name))
/** The sent fields with these names. A distance is a text: "0" is a distance, an empty one is none. */
const picked = (sent: Request, names: readonly string[]) =>
  Object.fromEntries(names.flatMap(name => (name in sent ? [[name, name === 'distance' ? String(sent[name] ?? '') : sent[name]]] : [])))

/**
 * The row with the lowest id that isn't deleted counts as the company. Its passwords are removed
 * here because the whole row goes out in the answers. Without a row the result is an empty object,
 * so callers can read fields without a check.
 */
const company = async (db: Database): Promise<Request> =>
  withoutPasswords((await db.query<Request>('SELECT * FROM org_mas WHERE del_flag = 0 ORDER BY id LIMIT 1'))[0]) ?? {}
const party = async (db: Database, id: unknown) => (await db.query<Request>('SELECT * FROM cus_mas WHERE id = ?', Number(id)))[0] ?? {}

/** The party of a bill, with the kind of tax that was charged, even if the party has moved to another state since. */
const partyOn = async (db: Database, trade: Trade, bill: Request): Promise<Request> => (await partyOf(db, trade, bill as Bill)) ?? {}

/**
 * Carries no GSTIN or state code, unlike `ofParty`; the answers hold the whole company row beside
 * it.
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
 * One end of a transfer. An id that is empty, zero or not a number, or that matches no godown,
 * gives the company's own address.
 */
async function location(db: Database, org: Request, id: unknown) {
  const [godown] = Number(id) ? await db.query<Request>('SELECT * FROM godown_mas WHERE id = ?', Number(id)) : []
  // `||` rather than `??`, so that an empty pin becomes '0' as well as a null one.
  return godown ? { name: godown.godown_name, addr: godown.godown_address, city: godown.godown_city, pin: godown.godown_pin || '0' } : ofCompany(org)
}

/** A purchase's lines as they were taxed: without their parts of the discount that lines of one tax rate share. */
function lessShared({ tot_amt, tot_cgst, tot_sgst, discount_amt }: Request, lines: readonly Request[]) {
  const asLine = ({ tax_percent, tot_price, groupDiscount }: Request) => ({ rate: Number(tax_percent), amount: Number(tot_price), shared: groupDiscount })
  // The bill's tax is the sum of its CGST and SGST totals. Lines and totals go through `Number`
  // first, so that amounts held as text are added and not joined.
  const parts = sharedParts(lines.map(asLine), { taxable: Number(tot_amt), tax: Number(tot_cgst) + Number(tot_sgst), discount: Number(discount_amt) })
  return lessParts(lines as Record<'tot_price' | 'tot_cgst' | 'tot_sgst', number>[], parts, 'tot_price', 'tot_cgst', 'tot_sgst')
}

export interface Travels {
  /** The field with the document's id in requests, and the one with the document in answers. */
  id: string
  /**
   * Must equal the key under which `read` returns the document; the type doesn't check this.
   */
  record: string
  /**
   * Needs the columns `id` and `del_flag`, since `update` finds its row by both.
   */
  table: string
  /** The columns with the e-way bill's number, validity, paper and time. */
  bill: [no: string, till: string, pdf: string, made: string]
  read(db: Database, id: number): Promise<Request>
}

/**
 * The order is that of `Travels['bill']`: number, validity, paper, time. Sales keep the same four
 * under other column names.
 */
const kept = ['eway_bill_no', 'eway_valid_till', 'eway_pdf', 'eway_made'] as const satisfies Travels['bill']

/** Lines with the unit of their quantities: pieces where goods are sold loose. */
const asSold = (lines: Request[]) => lines.map(line => ({ ...line, uom: soldBy(line).uom }))

/** The kinds of documents that can have an e-way bill. */
export const travels = {
  purchase: {
    id: 'purId',
    record: 'purchase',
    table: 'pur_order_mas',
    bill: kept,
    async read(db, id) {
      const purchase = (await findBill(db, 'purchase', id)) as Request
      const [org, supplier] = [await company(db), await partyOn(db, 'purchase', purchase)]
      return {
        purchase,
        items: lessShared(purchase, await billLines(db, 'purchase', id)),
        org,
        from: ofParty(supplier),
        to: ofCompany(org),
        taxType: supplier.tax_type,
      }
    },
  },
  transfer: {
    id: 'stkTransId',
    record: 'transfer',
    table: 'stk_transfer_mas',
    bill: kept,
    async read(db, id) {
      // A deleted transfer is refused like a missing one, before its lines are read.
      const [transfer] = await db.query<Request>('SELECT * FROM stk_transfer_mas WHERE id = ? AND del_flag = 0', id)
      if (!transfer) throw new Refusal('This transfer no longer exists')
      const org = await company(db)
      // Gives one line per product, in the order of first entry. The unit value is weighted by
      // quantity: 10 at 5 and 30 at 9 give 320 / 40 = 8. The left join keeps lines whose product
      // has no row.
      const items = await db.query(
        `SELECT d.prod_id, p.prod_name, p.hsn_code, MIN(${keptUnit}) AS uom, ROUND(SUM(d.prod_qty), 4) AS prod_qty, SUM(d.prod_qty * d.stock_amt) / SUM(d.prod_qty) AS unit_value
         FROM stk_transfer_det d LEFT JOIN prod_mas p ON p.id = d.prod_id
         WHERE d.stk_trans_id = ? GROUP BY d.prod_id, p.prod_name, p.hsn_code ORDER BY MIN(d.id)`,
        id,
      )
      return { transfer, items, org, from: await location(db, org, transfer.from_stk), to: await location(db, org, transfer.to_stk) }
    },
  },
  challan: {
    id: 'dcId',
    record: 'dc',
    table: 'dup_mas',
    bill: kept,
    async read(db, id) {
      const dc = (await findPaper(db, 'challan', id)) as unknown as Request
      // Takes the customer as stored now, while purchases and sales go through `partyOn`.
      const [org, customer] = [await company(db), await party(db, dc.cus_id)]
      return {
        dc,
        items: asSold(await linesWithNames(db, paperTables.challan, id)),
        org,
        from: ofCompany(org),
        to: ofParty(customer),
        taxType: customer.tax_type,
      }
    },
  },
  sale: {
    id: 'invoiceId',
    record: 'inv',
    table: 'bill_mas',
    bill: ['ewb_no', 'ewb_valid_till', 'ewb_pdf_url', 'ewb_date'],
    async read(db, id) {
      // An id without a live fee bill is read as a sale, even if no sale has it.
      const trade = (await db.find('edu_bill_mas', { id, del_flag: 0 })).length > 0 ? 'feeBill' : 'sale' // no id is given twice
      const inv = (await findBill(db, trade, id)) as unknown as Request
      const [org, cus] = [await company(db), await partyOn(db, trade, inv)]
      // `cus` is returned whole because `einvoiceData` copies more of its fields than `to` holds.
      return { inv, cus, org, items: asSold(await billLines(db, trade, id)), from: ofCompany(org), to: ofParty(cus), taxType: cus.tax_type }
    },
  },
} satisfies Record<string, Travels>

/**
 * `id` wins over `invoiceId`, which counts only when `id` is null or absent.
 */
const read =
  (kind: Travels): Answer =>
  async ({ id, invoiceId }, { db }) =>
    done(await kind.read(db, Number(id ?? invoiceId)))

/**
 * Expects the id under the kind's own field, such as `purId`, not under `id`. Only listed names
 * that were sent are passed on, so a partial request leaves the other columns alone. If no live
 * row was updated, the request is refused.
 */
const update =
  ({ id, table }: Travels, names: readonly string[]): Answer =>
  async (sent, { db }) =>
    (await db.update(table, { id: Number(sent[id]), del_flag: 0 }, picked(sent, names)))
      ? done({ [id]: Number(sent[id]) })
      : refuse('This document no longer exists')

/** Returns a function that takes the GST off a line's price or discount. */
const plain = (bill: Request, line: Request) => (value: number) =>
  Number((value / (Number(bill.gst_price_mode) === 1 ? 1 + Number(line.tax_percent) / 100 : 1)).toFixed(3))

async function einvoiceData(db: Database, id: number) {
  const { inv, cus, org, items } = await travels.sale.read(db, id)
  // The customer's fields come after the spread, so they replace fields of the same name on the
  // bill.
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
      // With `gst_price_mode` 1 and 18% tax, a price of 100 becomes 100 / 1.18 = 84.746. In other
      // modes the divisor is 1 and the value is only rounded to three decimals.
      const without = plain(inv, line)
      // The unit price keeps three decimals, while the discount is rounded again as money. `price`
      // itself stays as it was charged.
      return { ...line, unit_price: without(line.price), productDiscount: roundMoney(without(line.productDiscount)) }
    }),
    org,
  }
}

export const eway: Subsystem = {
  tables: {},

  answers: {
    getPurchaseEwayData_desk: read(travels.purchase),
    getStockTransferEwayData_desk: read(travels.transfer),
    getDCEwayData_desk: read(travels.challan),
    getEwayData: read(travels.sale),
    getEinvoiceData: async ({ invoiceId }, { db }) => done(await einvoiceData(db, invoiceId)),

    updatePurchaseVehicle_desk: update(travels.purchase, ownFields),
    updateStockTransferVehicle_desk: update(travels.transfer, ownFields),
    updateDCVehicle_desk: update(travels.challan, ownFields),
    'update-vehicle-details_desk': update(travels.sale, Object.keys(noTransport)),
  },
}
