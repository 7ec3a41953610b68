// The rules of the transport pop-up: how its boxes are filled, which of them show, what is missing, and what is saved.
import type { Transport } from '../../billing/rules/sales-invoice.ts'
import type { Chosen, Combinations } from './combinations.ts'
import { type EwayData, isPin, leavesElsewhere, pinOf, shipsElsewhere, stateOf, type Travelling, type VehicleDetails } from './documents.ts'

/** The texts in the boxes. Each name is also the end of the box's id. */
export interface Boxes {
  transactionType: string
  ewayDocType: string
  ewaySupplyType: string
  ewaySubSupplyType: string
  ewaySubDesc: string
  driverName: string
  vehicleNo: string
  vehicleType: string
  vehicleDistance: string
  transportType: string
  shippingName: string
  shippingGst: string
  shippingNumber: string
  shippingPin: string
  shippingAddress: string
  shippingCity: string
  shippingState: string
  dispatchName: string
  dispatchNumber: string
  dispatchGst: string
  dispatchPin: string
  dispatchAddr: string
  dispatchCity: string
  dispatchState: string
  fromPin: string
  fromPlace: string
  toPin: string
  toPlace: string
}
export type Box = keyof Boxes

/** What each kind of document answers differently. */
export interface TransportRules {
  combinations: Combinations
  /** The types that are chosen until the transport is saved. */
  starts(data: EwayData): Chosen & { desc?: string }
  /** A sales bill keeps neither places nor a description of its own, and the portal doesn't find the distance for it. */
  isBill?: true
}

/**
 * Returns the texts for the boxes of the transport pop-up. Until a transport is saved, the texts come from the document and from the addresses where the goods
 * leave and arrive.
 */
export function filledWith({ starts }: TransportRules, data: EwayData): Boxes {
  const { document: way, from, to, org } = data
  const { supply, sub, doc, desc = '' } = starts(data)
  const hasSub = way.ewb_sub_supply > 0
  /** Once the transport was saved, an empty text stays empty, also when it was saved without an address to ship to. Null was never saved. */
  const unless = (value: string | null, otherwise: string) => value || (value === '' && way.ewb_transaction_type > 0 ? '' : otherwise)
  return {
    transactionType: String(way.ewb_transaction_type || 1),
    ewayDocType: way.ewb_doc_type || doc,
    ewaySupplyType: way.ewb_supply_type || supply,
    ewaySubSupplyType: String(hasSub ? way.ewb_sub_supply : sub),
    ewaySubDesc: way.ewb_sub_desc || (hasSub ? '' : desc),
    driverName: way.driver_name,
    vehicleNo: way.vehicle_no,
    vehicleType: way.vehicle_type || 'R',
    vehicleDistance: String(way.distance ?? ''),
    transportType: String(way.trans_type),
    shippingName: unless(way.ship_name, to.name),
    shippingGst: way.ship_gstin,
    shippingNumber: way.ship_phone,
    shippingPin: unless(way.ship_pin, pinOf(way.to_pin) || pinOf(to.pin)),
    shippingAddress: unless(way.ship_addr, to.addr),
    shippingCity: unless(way.ship_city, way.to_place || to.city),
    shippingState: unless(way.ship_state_code, String(Number(to.state_code) || stateOf(org) || '')),
    dispatchName: way.disp_name,
    dispatchNumber: way.disp_phone,
    dispatchGst: way.disp_gstin,
    dispatchPin: way.disp_pin,
    dispatchAddr: way.disp_addr,
    dispatchCity: way.disp_city,
    dispatchState: way.disp_state_code,
    fromPin: pinOf(way.from_pin) || pinOf(from.pin),
    fromPlace: way.from_place || from.city,
    toPin: pinOf(way.to_pin) || pinOf(to.pin),
    toPlace: way.to_place || to.city,
  }
}

/** The parts of the transport pop-up that are shown. */
export interface Shown {
  /** The address to ship to, if it isn't the buyer's. */
  shipping: boolean
  /** The address to dispatch from, if it isn't the seller's. */
  dispatch: boolean
  /** The PIN and place of the seller: shown if his PIN is missing, or was changed for this document. `to`: those of the buyer. */
  from: boolean
  to: boolean
}

/** Returns which parts of the transport pop-up are shown. `type`: the transaction type of the e-way bill, 1 to 4. */
export function shownParts({ isBill }: Pick<TransportRules, 'isBill'>, { document, from, to }: EwayData, type: number): Shown {
  const [shipping, dispatch] = [shipsElsewhere(type), leavesElsewhere(type)]
  const isAsked = (stored: string, master: string) => !isPin(master) || (pinOf(stored) !== '' && pinOf(stored) !== pinOf(master))
  return {
    shipping,
    dispatch,
    from: !isBill && !dispatch && isAsked(document.from_pin, from.pin),
    to: !isBill && !shipping && isAsked(document.to_pin, to.pin),
  }
}
/** The distance in a text; null when that is empty or no number. */
const kilometres = (typed: string) => (typed.trim() === '' || Number.isNaN(Number(typed)) ? null : Number(typed))
const isDistance = (distance: number | null, isBill: boolean | undefined) => distance !== null && (isBill ? distance > 0 : distance >= 0)

/** Returns the names of the details that a saved transport still lacks for an e-way bill, such as "Vehicle No". */
export function missingDetails({ isBill }: Pick<TransportRules, 'isBill'>, { document: way, from, to }: EwayData) {
  const type = way.ewb_transaction_type
  const side = (isElsewhere: boolean, [there, called]: [string, string], own: string, end: typeof from): string | false =>
    !isBill && (isElsewhere ? !isPin(there) && called : !isPin(pinOf(own) || end.pin) && `${end.name} Pin`)
  return [
    !way.vehicle_no.trim() && 'Vehicle No',
    way.trans_type === 0 && 'Transport Type',
    !isDistance(way.distance, isBill) && 'Distance',
    side(leavesElsewhere(type), [way.disp_pin, 'Dispatch Pin'], way.from_pin, from),
    side(shipsElsewhere(type), [way.ship_pin ?? '', 'Shipping Pin'], way.to_pin, to),
  ].filter(name => name !== false)
}

/** Returns the boxes that must be filled in or corrected before the transport can be saved. `shown`: the parts of the pop-up that the user sees. */
export function badBoxes({ isBill }: Pick<TransportRules, 'isBill'>, boxes: Boxes, shown: Shown): Box[] {
  const tests: [Box, boolean][] = [
    ['vehicleNo', !boxes.vehicleNo.trim()],
    ['transportType', !Number(boxes.transportType)],
    ['vehicleDistance', !isDistance(kilometres(boxes.vehicleDistance), isBill)],
    ['ewaySubDesc', !isBill && Number(boxes.ewaySubSupplyType) === 8 && !boxes.ewaySubDesc.trim()],
    ['shippingPin', !isBill && shown.shipping && !isPin(boxes.shippingPin)],
    ['shippingState', !isBill && shown.shipping && !Number(boxes.shippingState)],
    ['dispatchPin', !isBill && shown.dispatch && !isPin(boxes.dispatchPin)],
    ['dispatchState', !isBill && shown.dispatch && !Number(boxes.dispatchState)],
    ['fromPin', shown.from && !isPin(boxes.fromPin)],
    ['toPin', shown.to && !isPin(boxes.toPin)],
  ]
  return tests.flatMap(([box, isBad]) => (isBad ? box : []))
}

/** Returns a vehicle's number in capitals and without blanks: "ka 01 ab 1234" → "KA01AB1234". */
export const vehicleNumber = (typed: string) => typed.toUpperCase().replace(/\s/g, '')

/**
 * Returns the typed transport in the form in which documents store it. Hidden addresses become empty. Hidden PINs and places stay as in `before`, the saved
 * transport.
 */
export function detailsOf(boxes: Boxes, shown: Shown, before: Travelling): VehicleDetails {
  const shipped = (value: string) => (shown.shipping ? value.trim() : '')
  const dispatched = (value: string) => (shown.dispatch ? value.trim() : '')
  const sub = Number(boxes.ewaySubSupplyType)
  return {
    ewb_transaction_type: Number(boxes.transactionType) || 1,
    ewb_doc_type: boxes.ewayDocType,
    ewb_supply_type: boxes.ewaySupplyType,
    driver_name: boxes.driverName.trim(),
    vehicle_no: vehicleNumber(boxes.vehicleNo),
    vehicle_type: boxes.vehicleType || 'R',
    distance: Number(boxes.vehicleDistance),
    trans_type: Number(boxes.transportType) || 0,
    ewb_sub_supply: sub,
    ewb_sub_desc: sub === 8 ? boxes.ewaySubDesc.trim() : '',
    from_pin: shown.from ? boxes.fromPin.trim() : before.from_pin,
    from_place: shown.from ? boxes.fromPlace.trim() : before.from_place,
    to_pin: shown.to ? boxes.toPin.trim() : before.to_pin,
    to_place: shown.to ? boxes.toPlace.trim() : before.to_place,
    ship_name: shipped(boxes.shippingName),
    ship_gstin: shipped(boxes.shippingGst).toUpperCase(),
    ship_phone: shipped(boxes.shippingNumber),
    ship_pin: shipped(boxes.shippingPin),
    ship_addr: shipped(boxes.shippingAddress),
    ship_city: shipped(boxes.shippingCity),
    ship_state_code: shipped(boxes.shippingState),
    disp_name: dispatched(boxes.dispatchName),
    disp_phone: dispatched(boxes.dispatchNumber),
    disp_gstin: dispatched(boxes.dispatchGst).toUpperCase(),
    disp_pin: dispatched(boxes.dispatchPin),
    disp_addr: dispatched(boxes.dispatchAddr),
    disp_city: dispatched(boxes.dispatchCity),
    disp_state_code: dispatched(boxes.dispatchState),
  }
}

/** What a sales bill calls these fields. */
const onBill = {
  driver_name: 'driver_name',
  vehicle_no: 'vehicle_no',
  vehicle_type: 'vehicleType',
  distance: 'distance',
  trans_type: 'trans_type',
  ewb_transaction_type: 'transactionType',
  ewb_doc_type: 'ewayDocType',
  ewb_supply_type: 'ewaySupplyType',
  ewb_sub_supply: 'ewaySubSupplyType',
  ship_name: 'shippingName',
  ship_gstin: 'shippingGst',
  ship_phone: 'shippingNumber',
  ship_addr: 'shippingAddress',
  ship_pin: 'shippingPin',
  ship_city: 'shippingCity',
  ship_state_code: 'shippingStateCode',
  disp_name: 'dispatchName',
  disp_phone: 'dispatchNumber',
  disp_gstin: 'dispatchGst',
  disp_addr: 'dispatchAddr',
  disp_pin: 'dispatchPin',
  disp_city: 'dispatchCity',
  disp_state_code: 'dispatchStateCode',
} satisfies Partial<Record<keyof VehicleDetails, keyof Transport>>
const pairs = Object.entries(onBill) as [keyof typeof onBill, keyof Transport][]

/** Returns the transport of a sales bill with the field names that all other documents use. PINs and places are empty, because bills don't store them. */
export const wayOfBill = (transport: Transport): Omit<Travelling, 'id' | `eway_${string}`> => ({
  ...(Object.fromEntries(pairs.map(([name, own]) => [name, transport[own]])) as Record<keyof typeof onBill, string>),
  distance: kilometres(transport.distance),
  trans_type: transport.trans_type,
  ewb_transaction_type: Number(transport.transactionType),
  ewb_sub_supply: Number(transport.ewaySubSupplyType),
  ewb_sub_desc: 'Others',
  from_pin: '',
  from_place: '',
  to_pin: '',
  to_place: '',
})

/** Returns a transport with the field names of a sales bill. `stateName` turns the code of a state into its name. */
export const transportOf = (details: VehicleDetails, stateName: (code: string) => string): Transport => ({
  ...(Object.fromEntries(pairs.map(([name, own]) => [own, own === 'trans_type' ? details[name] : String(details[name])])) as unknown as Transport),
  shippingState: stateName(details.ship_state_code),
  dispatchState: stateName(details.disp_state_code),
})
