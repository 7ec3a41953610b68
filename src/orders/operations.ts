// Sales orders with their delivery routes, delivery challans, proformas and repair jobs.

import type { SavedInvoice } from '../billing/operations.ts'
import type { Transport } from '../billing/rules/sales-invoice.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, type ApiReply, accepted, both, isLost, local, read, refused, refusedOrLost, whyUnsaved, write } from '../toolkit/rules/operations.ts'
import type { SavedLine } from '../trade/operations.ts'
import type { ChallanRecord, ProformaRecord } from './rules/from-bill.ts'
import type { OrderRecord } from './rules/order.ts'

/** A saved document as lists show it. Amounts may come as text. */
export interface PaperRow {
  id: number
  inv_date: Day
  inv_num: string
  cus_name: string
  grand_tot_amt: number
  /** Not 0: deleted. */
  del_flag: number
}
/** A saved proforma for a school's fees. */
export interface FeeProformaRow extends PaperRow {
  /** The id of the bill that was made from it; 0 without one. */
  bill_hardware_id: number | null
}
export interface ChallanRow extends PaperRow {
  item_count: number
  /** The number of its e-way bill; empty without one. */
  eway_bill_no: string | null
  eway_pdf: string | null
}

export interface PaperFilter {
  fromDate: Day
  toDate: Day
  customerId: number | null
}

type Sent = 'driver_name' | 'vehicle_no' | 'shippingAddress' | 'shippingPin'
type PaperLine = SavedLine & Required<Pick<SavedLine, 'mrp' | 'serial_num' | 'part' | 'part_wdv'>>
/** A saved challan or proforma with its lines. Not every server sends the party's record, the names of products and the amounts of lines. */
export interface SavedPaper
  extends Pick<Transport, Sent>,
    Partial<Omit<Transport, Sent>>,
    Partial<Pick<SavedInvoice, 'customer' | 'tot_amt' | 'tot_cgst' | 'tot_sgst' | 'grand_tot_amt' | 'walkin_name' | 'walkin_phone' | 'walkin_addr'>>,
    Pick<SavedInvoice, 'inv_num' | 'inv_date' | 'customer_id' | 'discount_amt' | 'discount_reason' | 'spec_note'> {
  created_usr: number
  /** 1: fixed assets. */
  sales_type: number
  items: PaperLine[]
}
export interface SavedChallan extends SavedPaper {
  /** The buyer's name, phone and address on a challan for the walk-in customer. */
  walkin_name: string | null
  walkin_phone: string | null
  walkin_addr: string | null
  /** The page that made it, which says whether its prices include GST. Empty on old challans. */
  src_page: string
  /** A challan with an e-way bill can't be changed: the goods travel with it. */
  eway_bill_no?: string | null
  items: (PaperLine & Required<Pick<SavedLine, 'disc_percentage'>>)[]
}
export interface SavedProforma extends SavedPaper {
  /** 1: prices include GST. Null on old proformas. */
  gst_price_mode: number | null
}

/** A repair job on a customer's device. */
export interface JobSheet {
  id: number | null
  job_num: string
  job_date: Day
  finished_date: Day
  cus_id: number
  /** The customer's phone number for this job. */
  mobile_no: string
  IMEI_no: string
  mobile_name: string
  /** What is wrong with the device. */
  compliant: string
  amt: number
  /** A note. */
  naration: string
}
export type JobSheetRow = Pick<JobSheet, 'job_date' | 'mobile_no' | 'amt'> & { id: number; cus_name: string }

/** The point on the map of a location, or of a route's start. Both are null where none is set. */
interface Placed {
  lat: number | null
  lng: number | null
}
export interface RouteLocation extends Placed {
  id: number
  loc_name: string
  /** The number of orders for this location that aren't billed yet. */
  open_orders: number
}
export interface Route extends Placed {
  id: number
  route_name: string
  route_desc: string
  open_orders: number
  /** In the order of travel. */
  locations: RouteLocation[]
}
export interface RouteToSave extends Placed {
  id: number | null
  route_name: string
  route_desc: string
  locations: (Placed & { id: number | null; loc_name: string })[]
}

/** A line of a sales order. */
export interface OrderItem {
  prod_id: number
  qty: number
  /** The free quantity that was promised in addition. */
  free_qty?: number
  price: number
  mrp: number
  /** The discount on the whole line, in rupees. */
  discount_prod: number
  disc_percentage: number
  /** The line's amount before tax. */
  tot_price: number
  tot_cgst: number
  tot_sgst: number
  tax_percent?: number
  prod_name?: string
  hsn_code?: string
  uom?: string
  uom_id?: number
  /** 1: the product is sold by a smaller unit than it is bought. */
  loose_stat?: number
  sales_uom_name?: string
  sales_uom_id?: number
  ledg_stat?: number
}
/** A line as the server sends it with its order. */
export type OrderedLine = OrderItem & Required<Pick<OrderItem, 'tax_percent' | 'prod_name' | 'hsn_code' | 'uom' | 'ledg_stat'>>
/** A line as the list of orders shows it. */
export type ListedLine = Pick<OrderedLine, 'prod_name' | 'qty' | 'price' | 'discount_prod' | 'tax_percent' | 'tot_price'> & { prod_id?: number }

interface OrderHeader {
  cus_id: number
  /** 1: prices include GST. Null on old orders. */
  gst_price_mode: number | null
  /** The discounts on lines and on the whole order together. */
  discount_amt: number
  discount_reason: string | null
  spec_note: string | null
}

/** A line of a saved sales order, with its halves of the GST rate. */
export interface SavedOrderLine extends OrderedLine {
  cgst: number
  sgst: number
}

/** A saved sales order, whole. */
export interface SavedOrder extends OrderHeader {
  id: number
  so_num: string
  so_date_str: Day
  /** 0 open, 1 cancelled, 2 billed. */
  del_flag: number
  cus_name: string
  cus_addr: string | null
  cus_city: string | null
  cus_phone: string | null
  gst_num: string | null
  state_name: string | null
  tax_type: number
  route_id: number | null
  route_det_id: number | null
  /** The names of route and location. They stay when these are deleted. */
  route_name: string | null
  loc_name: string | null
  tot_amt: number
  tot_cgst: number
  tot_sgst: number
  grand_tot_amt: number
  items: SavedOrderLine[]
}

/** An order that is about to be billed. Null when it is billed or cancelled already; `message` says why then. */
export interface OrderToBill {
  so_mas: OrderHeader | null
  items: OrderItem[]
  message?: string
}

/** A sales order as lists show it. */
export interface OrderRow {
  id: number
  so_num: string
  so_date: Day
  cus_name: string
  grand_tot_amt: number
  /** 0 open, 1 cancelled, 2 billed. */
  del_flag: number
  route_name: string | null
  loc_name: string | null
}
export interface OrderFilter extends PaperFilter {
  routeId: number | null
  routeLocId: number | null
}

/** A product that is short: the order needs more than is available. */
export interface Short {
  prod_name: string
  need: number
  available: number
}

/** A place on the map that was found by its name. */
export interface FoundPlace {
  display_name: string
  lat: string
  lon: string
}

export interface MadeChallan {
  invoiceId: number
  invNum: string
  /** Some servers send the number here instead of in `invNum`. */
  respNum?: string
}
export interface MadeOrder {
  id: number
  so_num: string
}
/** A reply to a save. Clouds name the short products in `data` or beside it. */
export interface TellsMade {
  data: MadeOrder & { short?: Short[] }
  short?: Short[]
}
export interface MadeProforma {
  invoiceId: number
  respNum: string
  invNum_pass: string
}

type Deleted = Accepted & { isLost?: true }
type Done = { success: true } | { success: false; error: string }
const unsaved = (message: string, reply: ApiReply) => ({ success: false as const, error: whyUnsaved(message, reply) })

/** Returns what a server is sent to save a repair job. It gives the job its number itself. */
const jobToSave = ({ job_num: _, ...data }: JobSheet) => ({ data })

/** True when the reply says so. Some servers send no status with their replies about challans. */
const succeeded = ({ success }: ApiReply) => success === true

/**
 * Returns the answer for a deletion that failed. `isLost`: the server gave no reply, and may have deleted the document all the same. `invalid`: the message when
 * no id was given, so that nothing was sent. `failed`: the message when the server gives none.
 */
const deletionFailed =
  (invalid: string, failed = 'Something went wrong') =>
  (message: string, reply: ApiReply): Deleted => ({
    ...refusedOrLost(message || (Object.keys(reply).length === 0 ? invalid : failed), reply),
    ...(isLost(reply) && { isLost: true }),
  })
const hasId = ({ invoiceId }: { invoiceId: number }) => Boolean(invoiceId)

/** 1: proformas of the Sales page. 2 would be those for a school's fees. */
const ofSales = { checktable: 1 }

export const orders = {
  /** Returns the number for the next challan, of this day's financial year; empty when the server doesn't say. Only a school's challans send their number. */
  getlastDCnumber: read<string, { invDate?: Day }, { data: string | null }>('getLastDCNumber', {
    done: succeeded,
    answer: ({ data }) => data ?? '',
    otherwise: '',
  }),
  'generate-DC-save': write<({ success: true } & MadeChallan) | { success: false; error: string }, ChallanRecord, { data: MadeChallan }>('saveDC', {
    send: data => ({ data }),
    done: reply => succeeded(reply) && Boolean(reply.data),
    answer: ({ data }) => ({ ...data, success: true }),
    otherwise: unsaved,
  }),
  getDCReport: read<ChallanRow[], PaperFilter>('getDCReport_desk', {
    send: ({ fromDate = '', toDate = '', customerId = null }) => ({ fromDate, toDate, customerId }),
    done: succeeded,
    otherwise: [],
  }),
  getDCById: read<SavedChallan | null, { invoiceId: number }>('getDeliveryChallanById_desk', {
    isNeeded: hasId,
    done: succeeded,
    otherwise: null,
  }),
  /** `getDcById` and `del-dc` are the names that earlier pages use. */
  getDcById: read<SavedChallan | null, { invoiceId: number }>('getDcById_desk', { isNeeded: hasId, otherwise: null }),
  'del-dc': write<Accepted, { invoiceId: number }>('deleteDc_desk', { answer: () => ({ success: true }), otherwise: refused }),
  markDCDeleted: write<Deleted, { invoiceId: number }>('markDCDeleted_desk', {
    isNeeded: hasId,
    done: succeeded,
    answer: () => ({ success: true }),
    otherwise: deletionFailed('Invalid DC', 'Failed to delete DC'),
  }),

  'generate-performa-invoice': write<({ success: true } & MadeProforma) | { success: false; message: string }, ProformaRecord, { data: MadeProforma }>(
    'generatePerformaInvoice',
    {
      send: data => ({ data }),
      done: ({ status, data }) => status === 200 && Boolean(data),
      answer: ({ data }) => ({ ...data, success: true }),
      otherwise: (message, reply) => ({ success: false, message: reply.status === 200 ? 'Something went wrong' : whyUnsaved(message, reply) }),
    },
  ),
  getPerformaReport: read<(PaperRow | FeeProformaRow)[], PaperFilter & { checktable?: number }>('getPerformaReport_desk', {
    send: asked => ({ ...ofSales, ...asked }),
    otherwise: [],
  }),
  getPerformaById: read<SavedProforma | null, { invoiceId: number; checktable?: number }>('getPerformaById_desk', {
    isNeeded: hasId,
    send: asked => ({ ...ofSales, ...asked }),
    otherwise: null,
  }),
  markPerformaDeleted: write<Deleted, { invoiceId: number; checktable?: number }>('markPerformaDeleted_desk', {
    isNeeded: hasId,
    send: asked => ({ ...ofSales, ...asked }),
    answer: () => ({ success: true }),
    otherwise: deletionFailed('Invalid Performa Invoice'),
  }),

  getJobSheets: read<JobSheetRow[], { fromDate: Day; toDate: Day; search: string }>('getJobSheets_desk', {
    send: ({ fromDate = '', toDate = '', search = '' }) => ({ fromDate, toDate, search }),
    otherwise: [],
  }),
  getJobSheetById: read<JobSheet | null, number>('getJobSheetById_desk', { send: id => ({ id }), otherwise: null }),
  addJobSheet: write<{ success: true; insertId: number; job_num: string } | { success: false; error: string }, JobSheet, { insertId: number; job_num: string }>(
    'addJobSheet_desk',
    { send: jobToSave, answer: ({ insertId, job_num = '' }) => ({ success: true, insertId, job_num }), otherwise: unsaved },
  ),
  updateJobSheet: write<Done, JobSheet>('updateJobSheet_desk', {
    send: jobToSave,
    answer: () => ({ success: true }),
    otherwise: error => ({ success: false, error }),
  }),
  deleteJobSheet: write<Done, number>('deleteJobSheet_desk', {
    send: id => ({ id }),
    answer: () => ({ success: true }),
    otherwise: error => ({ success: false, error }),
  }),

  /** Saves an order with its lines, and reserves its goods. */
  soSave: write<({ success: true } & MadeOrder) | { success: false; message: string; short: Short[] }, OrderRecord, TellsMade>('soSave_desk', {
    done: both,
    answer: ({ data }) => ({ ...data, success: true }),
    otherwise: (message, reply) => ({
      success: false,
      message: whyUnsaved(message, reply) || 'Failed to save sales order',
      short: reply.data?.short ?? reply.short ?? [],
    }),
  }),
  soCancel: write<Accepted, { soMasId: number }>('soCancel_desk', { done: both, answer: accepted, otherwise: refusedOrLost }),
  soGet: read<SavedOrder | null, { soMasId: number }>('soGet_desk', { done: both, otherwise: null }),
  soNextNumber: read<string, { soDate: Day }>('soNextNumber_desk', { done: both, otherwise: '' }),
  getSalesOrderReport: read<OrderRow[], OrderFilter>('getSalesOrderReport_desk', { otherwise: [] }),
  getSalesOrderDetails: read<ListedLine[], number>('getSalesOrderDetails_desk', { send: soMasId => ({ soMasId }), otherwise: [] }),
  /** Null when the server has nothing to say about the order. */
  getSalesOrderForBilling: read<OrderToBill | null, number>('getSalesOrderForBilling_desk', {
    send: soMasId => ({ soMasId }),
    otherwise: message => ({ so_mas: null, items: [], message }),
  }),

  routeList: read<Route[]>('routeList_desk', { done: both, otherwise: [] }),
  routeSave: write<{ success: true; id: number } | { success: false; message: string }, { route: RouteToSave }, { data: { id: number } }>('routeSave_desk', {
    done: both,
    answer: ({ data }) => ({ ...data, success: true }),
    otherwise: (message, reply) => ({ success: false, message: whyUnsaved(message, reply) || 'Failed to save route' }),
  }),
  routeDelete: write<Accepted, { routeId: number }>('routeDelete_desk', { done: both, answer: accepted, otherwise: refusedOrLost }),
  /** The servers of map tiles: the beginnings of their addresses, in the order in which they are tried. */
  mapTiles: local<string[]>('read', []),
  findPlaces: { ...local<FoundPlace[], string>('cached', []), keeps: 3600_000 },
  /** Opens a public map in the browser, with the way through these points. */
  beatOpenMap: local<Accepted, { stops: unknown }>('read', refused),
}
