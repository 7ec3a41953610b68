// A held order as servers store it. It is made from the bill on the screen, and opened again it gives the same bill.

import { type Contact, noContact, type SaleState, type Seat, type Transport } from '../../billing/rules/sales-invoice.ts'
import type { Product } from '../../masters/operations.ts'
import { isWalkIn, walkIn } from '../../masters/rules/party.ts'
import type { Day } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { type ApiReply, both } from '../../toolkit/rules/operations.ts'
import type { Catalogue } from '../../trade/operations.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import { type BillingItem, editLine, newLine, type Pricing, withFigures } from '../../trade/rules/line.ts'
import type { Origins } from '../../trade/rules/origins.ts'
import type { Cooking } from './kitchen.ts'
import type { Version } from './order-changes.ts'

export interface HeldLine {
  /** The id of the product. */
  id: number
  name: string
  batch_id: number | null
  qty: number
  price: number
  discPercentage: number
  /** Old orders don't have this field and those below. */
  mrp?: number
  /** The discount on the whole line, in rupees. */
  productDiscount?: number
  free_qty?: number
  serial_num?: string
  isServed?: BillingItem['isServed']
  isPromised?: BillingItem['isPromised']
  areaPrice?: BillingItem['areaPrice']
  customerPrice?: BillingItem['customerPrice']
}

export interface HeldOrder extends Partial<Seat> {
  /** The order's key for good: `hold_key` in every request. */
  key: string
  /** The quantities that were sent to the kitchen, by product. */
  kotted: Record<string, number>
  kotNos: (number | string)[]
  /** The names of dishes that the kitchen has, though they aren't in `lines` any more. */
  removed?: Cooking['names']
  /** The time at which the order was held, in milliseconds. Each saved version of the order has its own. */
  id: number
  at: string
  customerId: number | null
  customerName: string
  walkinPhone: string
  walkinName: string
  walkinAddr: string
  note: string
  /** The total in whole rupees. */
  total: number
  /** 1: prices include GST. Missing on old orders. */
  gstMode?: 0 | 1
  orderPrices?: BillState['orderPrices']
  lines: HeldLine[]
  /** The discount on the whole order in rupees. `discountPercent`: set when it was typed in percent. */
  discount?: number
  discountPercent?: number
  discountReason?: string
  /** The customer's type on this order, if it was changed. */
  customerType?: number | null
  estimate?: true
  transport?: Transport
  /** The bill's date, if the user has chosen one. Else it is the day on which the guests pay. */
  date?: Day
  proformaId?: number | null
  /** `origins`: the other orders from which it was made. `kept`: the quantities that these reserve. */
  origins?: Origins
  kept?: [product: number, qty: number][]
  /** The versions from which this one was made, the oldest first. */
  past?: Version[]
  /** Add-ons may store fields of their own. */
  [own: string]: unknown
}

export interface OnBill extends BillState, SaleState {}

interface Beside {
  key: string
  cooking: Cooking
  total: number
  discountPercent?: number
  now: Date
  today: string
}

/**
 * Returns the bill as a held order, to be saved under `key`. `cooking`: what was sent to the kitchen. `discountPercent`: the discount, if it was typed in
 * percent. The bill's date is stored only if it isn't `today`.
 */
export function heldOrder(bill: OnBill, { key, cooking, total, discountPercent, now, today }: Beside): HeldOrder {
  const { party, contact, estimate, date } = bill
  const { heldOrder: _itself, ...origins } = bill.origins
  const removed = Object.entries(cooking.names).filter(([id]) => cooking.sent[id]! > 0 && !bill.lines.some(line => String(line.id) === id))
  return {
    key,
    kotted: { ...cooking.sent },
    kotNos: [...cooking.numbers],
    ...(removed.length > 0 && { removed: Object.fromEntries(removed) }),
    id: now.getTime(),
    at: now.toISOString(),
    customerId: party ? Number(party.id) : null,
    customerName: party?.cus_name ?? '',
    walkinPhone: contact.phone,
    walkinName: contact.name,
    walkinAddr: contact.address,
    note: bill.note,
    total,
    gstMode: bill.inclusive ? 1 : 0,
    ...(bill.orderPrices && { orderPrices: bill.orderPrices }),
    lines: bill.lines.map(line => ({
      id: line.id,
      name: line.prod_name,
      batch_id: line.batch_id,
      qty: line.qty,
      price: line.prod_price,
      discPercentage: line.discPercentage,
      mrp: line.mrp,
      productDiscount: line.productDiscount,
      ...(line.free_qty > 0 && { free_qty: line.free_qty }),
      ...(line.serial_num && { serial_num: line.serial_num }),
      ...(line.isServed && { isServed: line.isServed }),
      ...(line.isPromised && { isPromised: line.isPromised }),
      ...(line.areaPrice && { areaPrice: line.areaPrice }),
      ...(line.customerPrice && { customerPrice: line.customerPrice }),
    })),
    discount: bill.overallDiscount,
    ...(discountPercent && { discountPercent }),
    discountReason: bill.discountReason,
    customerType: bill.customerType,
    ...(estimate && { estimate }),
    transport: bill.transport,
    ...(date !== today && { date }),
    proformaId: bill.proformaId,
    ...(Object.keys(origins).length > 0 && { origins, kept: [...bill.held] }),
    ...bill.seat,
  }
}

/** Returns the key for the held order of guests who order by phone. It is the same at every counter, so that two counters don't hold their order twice. */
export const keyOfVisit = (visitId: number) => `visit ${visitId}`

const plain = (name: unknown) =>
  String(name ?? '')
    .trim()
    .toLowerCase()

/**
 * Returns the product of each line of the order, or undefined for a product that doesn't exist any more. A product that was deleted and entered again is found
 * by its name.
 */
export function productsOf({ lines }: Pick<HeldOrder, 'lines'>, products: readonly Product[]) {
  const byId = new Map(products.map(product => [Number(product.id), product]))
  let byName: Map<string, Product> | undefined
  return lines.map(({ id, name }) => {
    const known = byId.get(Number(id))
    if (known) return known
    byName ??= new Map(products.toReversed().map(product => [plain(product.prod_name), product]))
    return byName.get(plain(name))
  })
}

/**
 * Returns a held order's `lines` for the bill, at the prices of the order. `lost`: a text for each product that doesn't exist any more, such as "Tea (product
 * not found)".
 */
export function heldLines(order: Pick<HeldOrder, 'lines'>, { products, batches }: Catalogue, pricing: Pricing) {
  const lost: string[] = []
  const found = productsOf(order, products)
  const lines = order.lines.flatMap((held, place): BillingItem[] => {
    const product = found[place]
    if (!product) {
      lost.push(`${held.name} (product not found)`)
      return []
    }
    const { batch_id, qty, price, mrp, discPercentage, productDiscount } = held
    const batch = batch_id === null ? undefined : batches.find(batch => batch.batch_id === batch_id)
    const fresh = newLine({ ...product, ...batch }, qty, batch_id, pricing)
    const line = withFigures(
      {
        ...fresh,
        prod_price: price,
        mrp: mrp ?? fresh.mrp,
        free_qty: held.free_qty ?? 0,
        serial_num: held.serial_num ?? '',
        discPercentage,
        productDiscount: productDiscount ?? 0,
        ...(held.isServed && { isServed: held.isServed }),
        ...(held.isPromised && { isPromised: held.isPromised }),
        ...(held.areaPrice && { areaPrice: held.areaPrice }),
        ...(held.customerPrice && { customerPrice: held.customerPrice }),
      },
      pricing,
    )
    return [productDiscount === undefined && discPercentage > 0 ? editLine(line, 'discPercentage', discPercentage, pricing).line : line]
  })
  return { lines, lost }
}

const contactOf = ({ walkinName, walkinPhone, walkinAddr }: HeldOrder): Contact => ({
  name: walkinName ?? '',
  phone: walkinPhone ?? '',
  address: walkinAddr ?? '',
})

/** Returns the table, party and waiter of an order; null without a table. Old orders without a party number get party 1. */
export function seatOf({ tableId, tableName = '', partyNo, waiterId = null, waiterName = '', soSync }: Partial<Seat>): Seat | null {
  if (!tableId) return null
  const seat = { tableId: Number(tableId), tableName, partyNo: Number(partyNo) || 1, waiterId, waiterName }
  if (!soSync) return seat
  const { visitId, soMasId, synced } = soSync // add-ons may leave out `synced`, and give ids as texts
  return { ...seat, soSync: { visitId: Number(visitId), soMasId: Number(soMasId), synced: { ...synced } } }
}

/** Returns what a held order sets on the bill, except customer and lines: note, discount, table, date and so on. `today`: the date if the order has none. */
export const heldContent = (order: HeldOrder, today: string) => ({
  contact: Number(order.customerId) === walkIn ? contactOf(order) : noContact,
  note: order.note ?? '',
  overallDiscount: order.discount ?? 0,
  discountReason: order.discountReason ?? '',
  customerType: order.customerType ?? null,
  estimate: order.estimate ?? false,
  ...(order.transport && { transport: order.transport }),
  date: order.date ?? today,
  proformaId: order.proformaId ?? null,
  seat: seatOf(order),
})

/** Returns what the kitchen has of a held order. `products`: the company's, for the names of dishes that were taken off an order without `removed`. */
export function cookingOf({ kotted, kotNos, removed, lines }: HeldOrder, products: readonly Product[] = []): Cooking {
  const sent = kotted ?? {}
  const known = products.filter(({ id }) => id in sent).map(({ id, prod_name }) => [id, prod_name])
  return { sent, numbers: kotNos ?? [], names: { ...Object.fromEntries(known), ...removed, ...Object.fromEntries(lines.map(({ id, name }) => [id, name])) } }
}

/**
 * Returns a text that changes with the bill's lines, note, customer and his type, discount, date, table and waiter, and with whether GST is charged or in the
 * prices. Compare two such texts to find unsaved changes.
 */
export function signature({
  lines,
  note,
  party,
  contact,
  customerType,
  overallDiscount,
  date,
  inclusive,
  estimate,
  seat,
}: Pick<OnBill, 'lines' | 'note' | 'party' | 'contact' | 'customerType' | 'overallDiscount' | 'date' | 'inclusive' | 'estimate' | 'seat'>) {
  const sold = lines.map(({ id, batch_id, serial_num, qty, free_qty, prod_price, discPercentage }) =>
    [id, batch_id ?? '', serial_num, ...[qty, free_qty, prod_price, discPercentage].map(roundMoney)].join('|'),
  )
  const named = isWalkIn(party) ? [contact.phone, contact.name, contact.address].map(text => text.trim()) : []
  return JSON.stringify([
    sold.sort(),
    note.trim(),
    String(party?.id ?? ''),
    named,
    customerType,
    roundMoney(overallDiscount),
    date,
    inclusive,
    estimate,
    ...(seat ? [seat.tableId, seat.partyNo, seat.waiterId] : []),
  ])
}

/**
 * The statuses with which a server refuses an order so that the user must decide. TAKEN: another order has its table. GONE: it was billed or cancelled
 * elsewhere. CHANGED: another counter has changed it.
 */
export const [TAKEN, GONE, CHANGED] = [409, 410, 412]

/**
 * Returns where a held order is after the server has replied to its save. "server": it is saved there. "bill": the server has refused it, so it stays on the
 * bill for the user to decide. "here": it waits on this PC and is sent again.
 */
export function whereKept(reply: ApiReply): 'server' | 'bill' | 'here' {
  if (both(reply)) return 'server'
  return [TAKEN, GONE, CHANGED].some(status => status === reply.status) ? 'bill' : 'here'
}
