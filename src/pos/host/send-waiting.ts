// Sends the held orders that wait on this PC until the server has them, and tells it which orders and visits have ended.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { Host } from '../../core/host/host.ts'
import { orders } from '../../orders/operations.ts'
import { type ApiReply, both, isForNow } from '../../toolkit/rules/operations.ts'
import type { Origins } from '../../trade/rules/origins.ts'
import { heldOrderAction, pos } from '../operations.ts'
import { type DiningFloor, floorRows, labelOf } from '../rules/floor.ts'
import { type HeldOrder, TAKEN, whereKept } from '../rules/held-order.ts'
import { changedElsewhere, isPaused, saveOrder } from './claim-order.ts'
import type { Ended, WaitingOrders } from './waiting-orders.ts'

const AGAIN_MS = 15_000

/** True when the server gave no answer. */
export const isSilent = (reply: ApiReply) => reply.status === undefined
/** True when the server takes no order at all now, also because the login has ended. */
const takesNothing = (reply: ApiReply) => isSilent(reply) || isPaused(reply) || reply.status === 401

async function sendEnd(user: UserCloud, end: Ended): Promise<ApiReply> {
  if ('soMasId' in end) return user.send(orders.soCancel, { soMasId: end.soMasId })
  if ('visit_id' in end) return user.send(pos.closeQrVisit, end)
  const { hold_key, bill_id, seen, guests } = end
  if (bill_id) return user.send(heldOrderAction.posHoldBilled, { hold_key, bill_id })
  const elsewhere = seen && (await changedElsewhere(user, hold_key, seen))
  if (elsewhere === null) return { success: false, status: 503 } // it is asked again later: another counter may have added dishes, which would be lost
  const reply = elsewhere ?? (await user.send(heldOrderAction.posHoldDiscard, { hold_key }))
  return guests && both(reply) ? sendEnd(user, guests) : reply
}

const floorIn = (reply: ApiReply) => (both(reply) ? (reply.data as DiningFloor) : undefined)

/** The order as the next party of its table, for another order has its place now. Undefined when the table doesn't exist any more. */
function toNextParty(entry: HeldOrder, floor: ApiReply): HeldOrder | undefined {
  const known = floorIn(floor)
  const rows = known && floorRows(known).find(({ table }) => table.id === entry.tableId)
  return rows && { ...entry, partyNo: rows.next, tableName: labelOf({ multi_party: true }, rows.table, rows.next) }
}

/**
 * True when an order must wait for its place at the table: the orders there were billed on this PC, and the server hasn't got these bills yet. `floor`: the
 * server's reply with the tables. `waitingBills`: the origins of the bills that wait here.
 */
export function isPlaceBilled({ tableId, partyNo }: HeldOrder, floor: ApiReply, waitingBills: readonly Origins[]) {
  const { holds = [] } = floorIn(floor) ?? {}
  const there = holds.filter(({ table_id, party_no }) => table_id === tableId && (party_no || 1) === (partyNo ?? 1))
  const billed = waitingBills.map(({ heldOrder }) => heldOrder?.key)
  return there.length > 0 && there.every(({ hold_key }) => billed.includes(hold_key))
}

type Around = Pick<Host, 'cloud' | 'session'> & { windows: Pick<Host['windows'], 'warn'> }

/**
 * Returns functions that send the held orders waiting on this PC: `sendWaiting` now, `sendLater` after 15 seconds. `here`: must return the waiting orders of
 * the present company. `keptBillOrigins`: must return the origins of the bills that wait on this PC.
 */
export function waitingSender({ cloud, session, windows }: Around, here: () => WaitingOrders, keptBillOrigins: () => Origins[]) {
  let again: NodeJS.Timeout | undefined
  function sendAgain() {
    again = undefined
    if (session.getUserDetails()) sendWaiting().catch(console.error)
  }

  let sending: Promise<void> | undefined
  /**
   * Sends all that waits, and resolves once that was tried. A run that has begun before is finished first, and then everything is sent once more: the line may
   * be back by now.
   */
  async function sendWaiting() {
    await sending
    await (sending ??= sendAll().finally(() => (sending = undefined)))
  }
  /** Sends one after the other. A refused order doesn't stop the next ones, only a server that takes nothing does. */
  async function sendAll() {
    const kept = here()
    const user = cloud.asNow()
    for (const end of kept.ended) {
      const reply = await sendEnd(user, end)
      if (takesNothing(reply)) return void kept.write()
      if (!isForNow(reply)) kept.change({ ended: kept.ended.filter(other => other !== end) })
      else kept.write() // the server itself has failed: it is told again later
    }
    for (const order of kept.orders) {
      const { entry, isOpen, refused } = order
      if (isOpen || refused) continue
      const fields = { hold_key: entry.key, entry, strict_table: entry.tableId ? (1 as const) : (0 as const) }
      const reply = await saveOrder(user, order, () => user.send(heldOrderAction.posHoldSave, { ...fields, from: order.from }))
      if (takesNothing(reply)) return void kept.write()
      if (reply.status === 404) continue // this server can't keep orders: they stay on this PC
      const floor = reply.status === TAKEN ? await user.send(pos.loadDiningFloor, undefined as never) : undefined
      if (floor && takesNothing(floor)) return void kept.write()
      if (floor && isPlaceBilled(entry, floor, keptBillOrigins())) {
        kept.write()
        continue
      }
      if (kept.find(entry.key)?.entry.id !== entry.id) continue // it was opened or held again meanwhile
      const moved = floor && toNextParty(entry, floor)
      if (moved) {
        kept.changeOrder(entry.key, { entry: moved })
        void windows.warn('Table busy', `${entry.tableName} got another order while the server could not be reached. Yours is now ${moved.tableName}.`)
        return sendAll()
      }
      const says = reply.message || 'The server refused it'
      const where = whereKept(reply)
      if (where === 'server') kept.change({ orders: kept.without(entry.key) })
      else kept.changeOrder(entry.key, where === 'bill' ? { refused: says } : { says })
      if (where !== 'bill') continue
      const whose = entry.tableName || entry.walkinName || entry.customerName
      void windows.warn('Order changed elsewhere', `${whose}: ${says} Open the held order on this PC and press KOT (F6) to keep what was added to it here.`)
    }
  }

  return {
    sendWaiting,
    /** Sends all that waits after 15 seconds. */
    sendLater: () => void (again ??= setTimeout(sendAgain, AGAIN_MS).unref()),
    /** Calls off what `sendLater` has planned. */
    stop: () => clearTimeout(again),
  }
}
