// The documents that goods travel with, as the server tells them for an e-way bill.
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
  distance: number | string
  /** 0: none was chosen. */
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

/** What a server doesn't know may be missing; figures may come as text. */
type Loose<Row> = { [Field in keyof Row]?: Row[Field] | string | null }

export interface Travelling extends Loose<VehicleDetails> {
  id: number
  cus_id?: number | string | null
  inv_num?: string | null
  resp_num?: string | null
  inv_date?: Day
  stk_trans_date?: Day
  tot_cgst?: number | string
  tot_sgst?: number | string
  discount_amt?: number | string
  grand_tot_amt?: number | string
  transporter_name?: string | null
  transporter_id?: string | null
  eway_bill_no?: string | null
  eway_valid_till?: string | null
  eway_pdf?: string | null
  /** When it was made; not every server says so. */
  eway_made?: string | null
}

export interface TravellingLine {
  prod_id: number
  prod_name?: string | null
  hsn_code?: string | number | null
  uom?: string | null
  qty?: number | string
  free_qty?: number | string | null
  tot_price?: number | string
  tot_cgst?: number | string
  tot_sgst?: number | string
  /** It may end in "%". */
  tax_percent?: number | string | null
  /** Of a transfer: how much, and what one is worth. */
  prod_qty?: number | string
  unit_value?: number | string
}

/** Where the goods leave or arrive. A party has a GSTIN and a state of its own. */
export interface End {
  name?: string | null
  addr?: string | null
  city?: string | null
  pin?: string | number | null
  gstin?: string | null
  state_code?: string | number | null
}

export interface Company {
  org_gst?: string | null
  /** Of a composition dealer, whose bills show none. */
  org_gst_display?: string | null
  org_name?: string | null
  state_code?: string | number | null
}

export interface EwayData {
  document: Travelling
  items: TravellingLine[]
  org: Company
  from: End
  to: End
  /** 1: between states. */
  taxType?: number | string | null
}

export type Kind = 'purchase' | 'transfer' | 'challan' | 'sale'

/** The portals write India's time, and no zone. Whatever is no time is shown as it came. */
export function shownTime(stored: unknown) {
  const given = text(stored)
  if (/^\d{4}-\d\d-\d\d[ T]\d\d:\d\d(:\d\d)?$/.test(given)) return `${shownDay(given)}, ${shownClock(given.slice(11, 16))}`
  return createdText(given) || given
}

export const text = (value: unknown) => String(value ?? '').trim()
/** A godown without one has "0". */
export const pinOf = (value: unknown) => (text(value) === '0' ? '' : text(value))
export const isPin = (value: unknown) => /^[1-9]\d{5}$/.test(text(value))

export const gstinOf = ({ org_gst, org_gst_display }: Company) => (text(org_gst) || text(org_gst_display)).toUpperCase()
/** By its GSTIN, whose first digits are the state's. */
export const stateOf = (org: Company) => Number(gstinOf(org).slice(0, 2)) || Number(org.state_code) || 0

export const shipsElsewhere = (type: unknown) => [2, 4].includes(Number(type))
export const leavesElsewhere = (type: unknown) => [3, 4].includes(Number(type))

/** All walk-in customers share one card, whose address is nobody's. */
export const whyNotAddressed = ({ cus_id }: Travelling, called: string) =>
  Number(cus_id) === walkIn && `An e-way bill needs the buyer's address: enter him as a customer and choose him on this ${called}.`

/** The portals must have the number that is on the paper, and take 16 characters of it. */
export const whyNotNumbered = (number: unknown, called: string) =>
  isTooLong(text(number)) &&
  `${text(number)} has more than 16 characters, and the portal takes no longer number. Shorten the prefix under Organisation, cancel this ${called} and make it anew.`
