// The record of a sales bill as it is sent to be saved, made from the bill on the screen.

import type { Party } from '../../masters/operations.ts'
import { isWalkIn, phoneOf } from '../../masters/rules/party.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { areaExtra } from '../../trade/rules/area-price.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { type BillTotals, lineRate } from '../../trade/rules/trade-math.ts'

/** How the goods travel, and between which places. The bill is saved with the same field names; codes are those of the e-way bill. */
export interface Transport {
  driver_name: string
  vehicle_no: string
  distance: string
  vehicleType: string
  trans_type: number
  /** "1" regular, "2" bill to and ship to, "3" bill from and dispatch from, "4" both. */
  transactionType: string
  ewayDocType: string
  ewaySupplyType: string
  ewaySubSupplyType: string
  shippingName: string
  shippingGst: string
  shippingNumber: string
  shippingCity: string
  shippingState: string
  shippingStateCode: string
  shippingAddress: string
  shippingPin: string
  dispatchName: string
  dispatchNumber: string
  dispatchGst: string
  dispatchAddr: string
  dispatchPin: string
  dispatchCity: string
  dispatchState: string
  dispatchStateCode: string
}

export const noTransport: Transport = {
  driver_name: '',
  vehicle_no: '',
  vehicleType: 'R',
  distance: '',
  trans_type: 0,
  transactionType: '1',
  ewayDocType: '',
  ewaySupplyType: '',
  ewaySubSupplyType: '',
  shippingName: '',
  shippingGst: '',
  shippingNumber: '',
  shippingAddress: '',
  shippingPin: '',
  shippingCity: '',
  shippingState: '',
  shippingStateCode: '',
  dispatchName: '',
  dispatchNumber: '',
  dispatchGst: '',
  dispatchAddr: '',
  dispatchPin: '',
  dispatchCity: '',
  dispatchState: '',
  dispatchStateCode: '',
}

/** Returns the customer's name and address as the place where the goods go, in fields of the transport details. */
export const shipTo = (party: Party) => ({
  shippingName: party.cus_name || '',
  shippingGst: hasGst(party.gst_num) ? party.gst_num! : '',
  shippingNumber: phoneOf(party),
  shippingCity: party.cus_city || '',
  shippingState: party.state_name || '',
  shippingStateCode: party.state_code || '',
  shippingAddress: party.cus_addr || '',
  shippingPin: party.cus_pin || '',
})

/**
 * Returns the transport details of a bill that gets this party. Goods go to the party's address. If only the party's card was corrected, goods that are shipped
 * to another place (transaction types 2 and 4) still go there.
 */
export const transportTo = (party: Party, { party: before, transport }: { party: Party | null; transport: Transport }): Transport =>
  before?.id === party.id && ['2', '4'].includes(transport.transactionType) ? transport : { ...transport, ...shipTo(party) }

/** The buyer's name, phone and address on a walk-in bill. */
export interface Contact {
  name: string
  phone: string
  address: string
}
export const noContact: Contact = { name: '', phone: '', address: '' }

export interface InvoiceLine {
  prod_id: number
  batch_id: number | null
  qty: number
  free_qty: number
  mrp: number
  price: number
  discPercentage: number
  productDiscount: number
  totalPrice: number
  p_tot_cgst: number
  p_tot_sgst: number
  taxPercent: number
  part: number
  part_wdv: number
  ledg_stat: number
  serial_num: string | null
  /** What the table's area adds to the price. The customer's last price doesn't include it. */
  area_extra?: number
}

/** The record that is sent to save a sales bill. */
export interface SalesInvoice extends Transport {
  /** Null for a new bill: `invNum` is then only the expected number. */
  invoiceId: number | null
  existingPerformaId: number
  customerId: number
  invNum: string
  invDate: Day
  created_usr: number
  walkinName: string | null
  walkinPhone: string | null
  walkinAddr: string | null
  totals: { discount: number; discountReason: string; spec_note: string; subtotal: number; cgst: number; sgst: number; grandTotal: number }
  items: InvoiceLine[]
  salesType: 0 | 1
  est_stat: 0 | 1
  /** 1: made at the counter by touch. Without it a saved bill stays as it is. */
  pos_stat?: 0 | 1
  /** The table and its waiter are sent with a new bill only: a saved bill keeps them. */
  table_id?: number
  party_no?: number
  table_label?: string
  waiter_id?: number | null
  waiter_name?: string
  cus_pr_type?: number
  gst_price_mode: 0 | 1
  gstPriceMode: 0 | 1
}

/**
 * The numbers of the bill's e-invoice and e-way bill, and the addresses of their PDFs. Empty texts where there is none. Dates have a time, or are as they were
 * typed.
 */
export interface Registered {
  irn: string
  ackNo: string
  ackDate: string
  ewbNo: string
  ewbDate: string
  einvoicePdfUrl: string
  ewbPdfUrl: string
}
export const notRegistered: Registered = { irn: '', ackNo: '', ackDate: '', ewbNo: '', ewbDate: '', einvoicePdfUrl: '', ewbPdfUrl: '' }

/** The table of a restaurant's guests, and who serves them. Held orders and bills are saved with it. */
export interface Seat {
  tableId: number
  /** The table's name, with the party's letter where several share it. */
  tableName: string
  /** Parties at one table are counted from 1. */
  partyNo: number
  waiterId: number | null
  waiterName: string
  /** Set when the guests also order by phone: their visit, its sales order, and by product the quantity of that order that is on the bill already. */
  soSync?: { visitId: number; soMasId: number; synced: Readonly<Record<string, number>> }
}

/** What only a sales bill has, beyond the other documents. */
export interface SaleState {
  /** An estimate has no GST, and its number is from a series for estimates. */
  estimate: boolean
  contact: Contact
  transport: Transport
  registered: Registered
  /** The challan and the proforma that are open here, or were made of the bill's lines. */
  challanId: number | null
  proformaId: number | null
  /** The kind of paper that is open, where it isn't a bill. A challan can only be saved as a challan. */
  opened: 'challan' | 'proforma' | null
  /** The saved bill was made at the counter by touch. True also for a copy of such a bill. */
  byTouch: boolean
  /** Null when the food is taken away, or the company has no tables. */
  seat: Seat | null
  /** The table of a saved bill: its id, or its name. A saved bill keeps its table, and added dishes cost what they cost there. */
  savedTable: number | string | null
}

export const newSale: SaleState = {
  estimate: false,
  contact: noContact,
  transport: noTransport,
  registered: notRegistered,
  challanId: null,
  proformaId: null,
  opened: null,
  byTouch: false,
  seat: null,
  savedTable: null,
}

/** All that is saved and printed of a sales bill, but for its figures. */
export interface BillContent extends SaleState {
  savedId: number | null
  party: Party
  number: string
  date: Day
  lines: readonly BillingItem[]
  inclusive: boolean
  salesType: 0 | 1
  discountReason: string
  note: string
}

/** What a bill needs to be saved, beside its content: from the company, its user and the customer's type. */
export interface Billed {
  /** Whether the company charges GST. */
  taxed: boolean
  userId: number
  /** 0 retailer, 1 distributor, 2 wholesaler. */
  customerType: number
  totals: BillTotals
}

const orNull = (text: string) => text.trim() || null

/** Returns the name, phone and address that were typed on a walk-in bill, each null if it wasn't typed. On other bills all three are null. */
export function walkinBuyer({ party, contact }: BillContent) {
  const { name, phone, address } = isWalkIn(party) ? contact : noContact
  return { name: orNull(name), phone: orNull(phone), address: orNull(address) }
}

/** Returns the figures below a bill's lines as they are saved and printed: discount with its reason, note, subtotal, CGST and SGST. */
export const savedFigures = (bill: Pick<BillContent, 'discountReason' | 'note'>, totals: BillTotals) => ({
  discount: roundMoney(totals.discount),
  discountReason: bill.discountReason,
  spec_note: bill.note,
  subtotal: roundMoney(totals.subtotal),
  cgst: roundMoney(totals.cgst),
  sgst: roundMoney(totals.sgst),
})

/** Who receives the goods: where the transport details leave that open, the customer. Address and PIN stay empty then, for they mean another place. */
function receiver({ party, transport }: Pick<BillContent, 'party' | 'transport'>) {
  const { shippingAddress, shippingPin, ...own } = shipTo(party)
  return Object.fromEntries(Object.entries(own).map(([field, value]) => [field, transport[field as keyof typeof own] || value])) as typeof own
}

/** Returns the types with which the e-way bill of a sales bill begins. `taxed` false: the company charges no GST. */
export const ewayBegins = (taxed: boolean) => ({ supply: 'O', sub: 1, doc: taxed ? 'INV' : 'BIL' })

/** Returns the record that is sent to save the bill. */
export function salesInvoice(bill: BillContent, { taxed, userId, customerType, totals }: Billed): SalesInvoice {
  const { party } = bill
  const named = walkinBuyer(bill)
  const gst_price_mode = bill.inclusive ? 1 : 0
  const { ewayDocType, ewaySupplyType, ewaySubSupplyType } = bill.transport
  const usual = ewayBegins(taxed)
  return {
    ...noTransport, // an add-on may have set only a part
    ...bill.transport,
    ewayDocType: ewayDocType || usual.doc,
    ewaySupplyType: ewaySupplyType || usual.supply,
    ewaySubSupplyType: ewaySubSupplyType || String(usual.sub),
    ...receiver(bill),
    invoiceId: bill.savedId,
    existingPerformaId: bill.proformaId ?? 0,
    customerId: party.id,
    invNum: bill.number,
    invDate: bill.date,
    created_usr: userId,
    walkinName: named.name,
    walkinPhone: named.phone,
    walkinAddr: named.address,
    totals: {
      ...savedFigures(bill, totals),
      grandTotal: totals.rounded,
    },
    // A line of an add-on may lack discounts and the facts of assets.
    items: bill.lines.map(line => ({
      prod_id: line.id,
      batch_id: line.batch_id,
      qty: line.qty,
      free_qty: line.free_qty,
      mrp: line.mrp,
      price: line.prod_price,
      discPercentage: line.discPercentage || 0,
      productDiscount: line.productDiscount || 0,
      totalPrice: line.amount,
      p_tot_cgst: taxed ? line.cgstAmount : 0,
      p_tot_sgst: taxed ? line.sgstAmount : 0,
      taxPercent: taxed ? lineRate(line) : 0,
      part: line.part || 0,
      part_wdv: line.part_wdv || 0,
      ledg_stat: line.ledg_stat || 0,
      serial_num: line.serial_num || null,
      ...(areaExtra(line) > 0 && { area_extra: areaExtra(line) }),
    })),
    salesType: bill.salesType,
    est_stat: bill.estimate ? 1 : 0,
    ...(bill.inclusive && { cus_pr_type: customerType }),
    gst_price_mode,
    gstPriceMode: gst_price_mode,
  }
}
