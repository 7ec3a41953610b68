// The documents that goods travel with, as the server's replies for e-way bills have them.
import { walkIn } from '../../masters/rules/party.ts'
import { isTooLong } from '../../organisation/rules/numbering.ts'
import { createdText, type Day, shownClock, shownDay } from '../../toolkit/rules/calendar.ts'

/** How the goods travel, kept on the document. Codes are those of the e-way bill system. */
export interface VehicleDetails {
  /** 1 regular, 2 bill to and ship to, 3 bill from and dispatch from, 4 both. */
  ewb_transaction_type: number
  ewb_doc_type: string
  /** "O" outward, "I" inward. */
  ewb_supply_type: string
  driver_name: string
  vehicle_no: string
  vehicle_type: string
  /** In kilometres; 0 lets the portal find it. */
  distance: number
  /** 1 road, 2 rail, 3 air, 4 ship; 0: none was chosen. */
  trans_type: number
  ewb_sub_supply: number
  ewb_sub_desc: string
  from_pin: string
  from_place: string
  to_pin: string
  to_place: string
  ship_name: string
  ship_gstin: string
  ship_phone: string
  ship_pin: string
  ship_addr: string
  ship_city: string
  ship_state_code: string
  disp_name: string
  disp_phone: string
  disp_gstin: string
  disp_pin: string
  disp_addr: string
  disp_city: string
  disp_state_code: string
}

/** Where the goods are shipped to. Null: nothing was ever stored, which differs from a text that the user has emptied. */
interface ShippedTo {
  ship_name: string | null
  ship_pin: string | null
  ship_addr: string | null
  ship_city: string | null
  ship_state_code: string | null
}

/** A document whose goods travel, with its transport and its e-way bill. */
export interface Travelling extends Omit<VehicleDetails, 'distance' | keyof ShippedTo>, ShippedTo {
  id: number
  /** Null where none was entered. */
  distance: number | null
  /** Only other programs enter a transporter; Nivra has no box for him. */
  transporter_name?: string
  transporter_id?: string
  eway_bill_no: string
  eway_valid_till: string
  eway_pdf: string
  /** When the e-way bill was made; not every server says so. */
  eway_made?: string
  /** A transfer has no customer and no number. */
  cus_id?: number
  inv_num?: string
}
interface Billed extends Travelling {
  inv_num: string
  inv_date: Day
  grand_tot_amt: number
}
interface Taxes {
  tot_cgst: number
  tot_sgst: number
}
interface Sold extends Billed, Taxes {
  discount_amt: number
}

interface Line {
  prod_id: number
  prod_name: string
  hsn_code: string
  uom: string
}
interface PricedLine extends Line {
  qty: number
  free_qty: number
  tot_price: number
  /** "18" or "18%" */
  tax_percent: string
}
interface MovedLine extends Line {
  prod_qty: number
  /** The value of one piece. */
  unit_value: number
}

/** The fields of each kind of document. `LineOf` has those of its lines. */
export interface DocumentOf {
  purchase: Billed & { resp_num: string }
  transfer: Travelling & { stk_trans_date: Day }
  challan: Sold
  sale: Sold
}
export interface LineOf {
  purchase: PricedLine & Taxes
  transfer: MovedLine
  challan: PricedLine
  sale: PricedLine
}
export type Kind = keyof DocumentOf

/** One of the company's own places. */
export interface Place {
  name: string
  addr: string
  city: string
  /** "0" for a godown without a PIN. */
  pin: string
}
interface PartyPlace extends Place {
  gstin: string
  state_code: string
}
/** Where the goods leave or arrive. */
export type End = Place & Partial<PartyPlace>

export interface Company {
  org_gst: string
  /** The GSTIN of a composition dealer. His `org_gst` is empty, so that his bills show none. */
  org_gst_display?: string
  org_name: string
  state_code: string
}

/** A document with all that its transport and its e-way bill are made of. */
export interface EwayData<Document = Travelling, Item = Line> {
  document: Document
  items: Item[]
  org: Company
  from: End
  to: End
  /** 1: between states, with IGST. Missing where the company moves its own goods. */
  taxType?: number
}
export type DataOf<K extends Kind> = EwayData<DocumentOf[K], LineOf[K]>

/** A server's reply. Its field for the document is named after the kind. */
type Reply<Name extends string, K extends Kind, From, To> = Record<Name, DocumentOf[K]> & { items: LineOf[K][]; org: Company; from: From; to: To }
export type PurchaseReply = Reply<'purchase', 'purchase', PartyPlace, Place> & { taxType: number }
export type TransferReply = Reply<'transfer', 'transfer', Place, Place>
export type ChallanReply = Reply<'dc', 'challan', Place, PartyPlace> & { taxType: number }

/**
 * "2026-12-24 15:35" → "24 Dec 2026, 03:35 PM". Portals write India's time without a zone. Any other text comes back as it is, such as a portal's own
 * "05/01/2027": read as a date, its day would become the month.
 */
export function shownTime(given: string) {
  if (/^\d{4}-\d\d-\d\d[ T]\d\d:\d\d(:\d\d(\.\d+)?)?$/.test(given)) return `${shownDay(given)}, ${shownClock(given.slice(11, 16))}`
  return (/^\d{4}-/.test(given) && createdText(given)) || given
}

/** Returns a stored PIN without blanks; empty for "0", which places without a PIN have. */
export const pinOf = (stored: string) => stored.trim().replace(/^0$/, '')
export const isPin = (pin: string) => /^[1-9]\d{5}$/.test(pin.trim())

/** Returns the company's GSTIN as it is stored, also that of a composition dealer; empty without one. */
export const storedGstin = ({ org_gst, org_gst_display = '' }: Pick<Company, 'org_gst' | 'org_gst_display'>) => org_gst.trim() || org_gst_display.trim()
/** Returns the company's GSTIN in capitals. */
export const gstinOf = (org: Parameters<typeof storedGstin>[0]) => storedGstin(org).toUpperCase()
/** Returns the number of the company's state: the first two digits of its GSTIN, else its `state_code`. */
export const stateOf = (org: Company) => Number(gstinOf(org).slice(0, 2)) || Number(org.state_code)

/** True when the goods go to another address than the buyer's. `type` is the transaction type of the e-way bill, 1 to 4. */
export const shipsElsewhere = (type: number) => [2, 4].includes(type)
/** True when the goods leave from another address than the seller's. `type` is the transaction type of the e-way bill, 1 to 4. */
export const leavesElsewhere = (type: number) => [3, 4].includes(type)

/** Returns the error for a document of a walk-in customer, who has no address; else false. `called` names the document in the error: "bill". */
export const whyNotAddressed = ({ cus_id }: Travelling, called: string) =>
  cus_id === walkIn && `An e-way bill needs the buyer's address: enter him as a customer and choose him on this ${called}.`

/**
 * Returns the error for a document number of more than 16 characters, which the tax portals refuse; else false. `called` names the document in the error:
 * "bill".
 */
export const whyNotNumbered = (number: string, called: string) =>
  isTooLong(number) &&
  `${number} has more than 16 characters, and the portal takes no longer number. Shorten the prefix under Organisation, cancel this ${called} and make it anew.`
