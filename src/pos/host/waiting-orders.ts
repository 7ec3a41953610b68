// The held orders that wait on this PC, and what the server must still learn about orders that have ended. Each company has a file of its own. It is written
// at every change, so that a power cut loses nothing.
import { join } from 'node:path'
import { fileName, jsonFile } from '../../core/host/json-file.ts'
import { CLOSED, type Kitchen } from '../../print/host/kitchen.ts'
import type { KotRequest } from '../../print/rules/ticket.ts'
import type { WaitingOrder } from '../operations.ts'

export interface Waiting extends WaitingOrder {
  /** The version from which the order was opened. */
  from: number | null
  /** The kitchen ticket that isn't printed yet. */
  ticket?: KotRequest
}
/** The visit of guests who have left without a bill. `soMasId`: their sales order, to be cancelled. */
interface UnbilledVisit {
  visit_id: number
  soMasId: number
}
/**
 * An order that was billed or given up here, or a visit that has ended. `seen`: for an order that was given up, the versions that this counter knew. `guests`:
 * the visit of its guests, which ends with the order, unless another counter goes on with the order.
 */
export type Ended =
  { hold_key: string; bill_id?: number; seen?: (number | null)[]; guests?: UnbilledVisit } | { visit_id: number; bill_id: number } | UnbilledVisit

interface Kept {
  orders: Waiting[]
  /** What the server must still learn. Each stays here until the server has done or refused it. */
  ended: Ended[]
}

export type WaitingOrders = ReturnType<typeof waitingOrders>

/**
 * Returns the held orders of `company` that wait on this PC, with functions that find and change them. Each change is written to `folder`. `ended`: the orders
 * and visits that have ended here, until the server knows. `whenWaiting`: runs after a change that leaves something to send. After a crash, the user is asked
 * about kitchen tickets that may not have been printed.
 */
export function waitingOrders(folder: string, company: string, kitchen: Pick<Kitchen, 'take'>, whenWaiting: () => void) {
  const file = jsonFile<Kept>(join(folder, 'held-orders', `${fileName(company)}.json`), ({ orders, ended }) => [orders, ended].every(Array.isArray))
  const { orders = [], ended = [] } = file.read() ?? {}
  for (const { ticket } of orders) if (ticket) kitchen.take(ticket, CLOSED)
  let now: Kept = { orders: orders.map(({ isOpen: _open, ticket: _ticket, ...order }) => order), ended }

  const kept = {
    get orders() {
      return now.orders
    },
    get ended() {
      return now.ended
    },
    find: (key: string) => now.orders.find(({ entry }) => entry.key === key),
    /** All orders but the one with this key. */
    without: (key: string) => now.orders.filter(({ entry }) => entry.key !== key),
    /** Changes what is kept; true when it is on the disk. A full disk doesn't stop the counter as long as the server answers. */
    change(changes: Partial<Kept>) {
      kept.changeUnwritten(changes)
      return kept.write()
    },
    changeOrder: (key: string, changes: Partial<Waiting>) =>
      kept.change({ orders: now.orders.map(order => (order.entry.key === key ? { ...order, ...changes } : order)) }),
    /** Changes what is kept, and leaves the file as it is until `write`. */
    changeUnwritten: (changes: Partial<Kept>) => void (now = { ...now, ...changes }),
    write() {
      if (now.ended.length > 0 || now.orders.some(({ isOpen, refused }) => !isOpen && !refused)) whenWaiting()
      try {
        file.write(now)
        return true
      } catch (error) {
        console.error('held orders', error)
        return false
      }
    },
  }
  return kept
}
