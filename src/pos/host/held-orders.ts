// Saves the orders that a counter puts aside. Each is written into a file on this PC first, then sent, then its kitchen ticket is printed: neither a page that
// is left nor a power cut loses it. Orders that the server hasn't taken are sent again. If another counter has changed an order, it stays here with the reason,
// for the user to decide.
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { Kitchen } from '../../print/host/kitchen.ts'
import type { Page } from '../../shell/windows.ts'
import { type Accepted, both, refused } from '../../toolkit/rules/operations.ts'
import type { Origin, OriginTable } from '../../trade/host/origins.ts'
import type { Origins } from '../../trade/rules/origins.ts'
import { type BillToPayLater, type HeldRow, heldOrderAction, pos } from '../operations.ts'
import { keyOfVisit, TAKEN, whereKept } from '../rules/held-order.ts'
import { seenIn } from '../rules/order-changes.ts'
import { actionByName } from './action-by-name.ts'
import { changedElsewhere, claimOrder, type Elsewhere, saveOrder, whyNotBilled } from './claim-order.ts'
import { isPlaceBilled, isSilent, waitingSender } from './send-waiting.ts'
import { type Waiting, type WaitingOrders, waitingOrders } from './waiting-orders.ts'

/** The server always has at least so many milliseconds to save an order. */
const LEAST_MS = 50
const FULL = 'The server has not taken the order, and this PC could not keep it. Its disk may be full.'

/** Returns the order of a row in the server's list. A row without one is listed, too, and gets its order when it is opened. */
const listed = (entry: HeldRow['entry'] | null) => (entry?.lines ? entry : ({ kotted: {}, kotNos: [], lines: [] } as unknown as HeldRow['entry']))

type Around = Pick<Host, 'folder' | 'cloud' | 'session'> & { windows: Pick<Host['windows'], 'warn'> }

/**
 * Returns the operations for held orders, as `work`. They store each order on this PC until the server has saved it. Call `leave(window)` when that window
 * shows another page. `origins`: gets the rows that close an order after it was billed. `leaveUnpaid`: must end the unfinished save of a bill that guests pay
 * later. `keptBillOrigins`: must return the origins of the bills that wait on this PC.
 */
export function openHeldOrders(
  host: Around,
  kitchen: Pick<Kitchen, 'take'>,
  origins: OriginTable,
  leaveUnpaid: (billId: number, from: Page) => Promise<unknown>,
  keptBillOrigins: () => Origins[] = () => [],
) {
  const { folder, cloud, session } = host
  const companies = new Map<string, WaitingOrders>()
  /** The waiting orders of the company that is logged in. */
  function here() {
    const company = session.getSecureCode() ?? ''
    const kept = companies.get(company) ?? waitingOrders(folder, company, kitchen, sendLater)
    companies.set(company, kept)
    return kept
  }
  const { sendWaiting, sendLater, stop } = waitingSender(host, here, keptBillOrigins)

  // ---- orders on bills

  /** The open orders by key, each with its window. */
  const open = new Map<string, { at: Page; kept: WaitingOrders }>()
  function release(key: string) {
    const { kept } = open.get(key) ?? { kept: here() }
    open.delete(key)
    const waiting = kept.find(key)
    if (waiting) kept.change({ orders: [{ ...waiting, isOpen: undefined }, ...kept.without(key)] })
    else if (session.getUserDetails()) void cloud.asNow().send(heldOrderAction.posHoldRelease, { hold_key: key }) // after a logout nobody may ask
  }

  const heldOrder: Origin<NonNullable<Origins['heldOrder']>> = {
    word: 'its held order',
    whyNot: (_cloud, opened, save) => whyNotBilled(cloud, here(), opened, save),
    /** Takes the billed order off every list, now or when the server can be reached. */
    async close(_cloud, { key }, bill_id) {
      const kept = here()
      open.delete(key)
      kept.change({ orders: kept.without(key), ended: [...kept.ended, { hold_key: key, bill_id }] })
      sendWaiting().catch(console.error)
      return { status: 200, success: true }
    },
  }
  /**
   * Ends the visit of guests who order by phone: their PIN stops working, now or when the server can be reached. Their held order ends, too: it may still wait at
   * another counter.
   */
  const tableVisit: Origin<number> = {
    word: 'the order of its guests',
    async close(_cloud, visit_id, bill_id) {
      const kept = here()
      kept.change({ ended: [...kept.ended, { hold_key: keyOfVisit(visit_id), bill_id }, { visit_id, bill_id }] })
      sendWaiting().catch(console.error)
      return { status: 200, success: true }
    },
  }
  origins.add({ heldOrder, tableVisit })

  const work: Omit<WorkOf<typeof pos>, 'getTileMarks' | 'keepTileMarks'> & {
    posHoldUnpaid(bill: BillToPayLater, from: Page): Promise<Accepted>
  } = {
    async holdOrder({ entry, from, ticket, patience }) {
      const { key } = entry
      const kept = here()
      const before = kept.find(key)
      const order: Waiting = { entry, from }
      // An open order isn't sent again in the background: this save sends it.
      const isKept = kept.change({ orders: [{ ...order, isOpen: true, ...(ticket && { ticket }) }, ...kept.without(key)] })
      const strict_table = entry.tableId ? 1 : 0
      const { endpoint, send } = heldOrderAction.posHoldSave
      const until = performance.now() + patience
      const left = () => Math.max(Math.ceil(until - performance.now()), LEAST_MS)
      const save = () => cloud.userApi(endpoint, send({ hold_key: key, entry, strict_table, from }), left())
      // Only an order that was saved before, or that of guests who order by phone, can have been changed elsewhere. To ask for that takes at most half of the time.
      const reply: Elsewhere = await (before || from || entry.soSync ? saveOrder(cloud, order, save, Math.ceil(left() / 2)) : save())
      const isNext =
        reply.status === TAKEN &&
        keptBillOrigins().length > 0 &&
        isPlaceBilled(entry, await cloud.send(pos.loadDiningFloor, undefined as never), keptBillOrigins())
      const where = isNext ? 'here' : whereKept(reply)
      const waits = where === 'here'
      if (waits ? !isKept : where === 'bill') {
        kept.change({ orders: [...(before ? [before] : []), ...kept.without(key)] })
        return waits ? { success: false, message: FULL } : { success: false, status: reply.status, message: reply.message, there: reply.there }
      }
      open.delete(key)
      kept.changeUnwritten({ orders: [...(waits ? [order] : []), ...kept.without(key)] })
      // The ticket is printed while the next order begins. Until then it is in the file.
      setImmediate(() => {
        try {
          if (ticket) kitchen.take(ticket)
          kept.write()
        } catch (error) {
          console.error(key, error) // Nivra is being closed: the next start finds the ticket
        }
      })
      return { success: true, waits }
    },

    async getHeldOrders() {
      await sendWaiting()
      const { orders, ended } = here()
      const reply = await cloud.send(heldOrderAction.posHoldList, undefined as never)
      const gone = [
        ...ended.flatMap(end => ('hold_key' in end ? [end.hold_key, ...(end.guests ? [end.guests.visit_id] : [])] : end.visit_id)),
        ...keptBillOrigins().flatMap(({ heldOrder, tableVisit }) => [heldOrder?.key, tableVisit].filter(key => key !== undefined)),
      ]
      return {
        here: orders.flatMap(({ entry, isOpen, refused, says }) => (gone.includes(entry.key) ? [] : { entry, isOpen, refused, says })),
        shared: (Array.isArray(reply.data) ? (reply.data as HeldRow[]) : []).flatMap(row =>
          gone.includes(row.hold_key) ? [] : { ...row, entry: listed(row.entry) },
        ),
        gone,
        online: both(reply),
      }
    },

    /** Keeps the table for guests who pay later. What waits is sent first, so that their order has left the table. */
    async posHoldUnpaid(bill, from) {
      await sendWaiting()
      const reply = await cloud.send(heldOrderAction.posHoldUnpaid, bill)
      if (!both(reply)) return refused(isSilent(reply) ? 'Server not reachable' : reply.message || 'The server refused it')
      await leaveUnpaid(bill.bill_id, from)
      return { success: true }
    },

    async openHeldOrder({ key, force, newest }, at) {
      const kept = here()
      const waiting = newest ? undefined : kept.find(key)
      const answer = waiting ? { claimed: true, entry: waiting.entry, status: 0, claimed_by_name: '' } : await claimOrder(cloud, key, force)
      if (!answer?.claimed) return answer
      if (waiting) kept.changeOrder(key, { isOpen: true })
      else if (kept.find(key)) kept.change({ orders: kept.without(key) })
      open.set(key, { at, kept })
      return answer
    },

    closeHeldOrder(key) {
      release(key)
      return true
    },

    async discardHeldOrder({ key, from, ticket, guests }) {
      const kept = here()
      const waiting = kept.find(key)
      const visit = guests && { visit_id: guests.visitId, soMasId: guests.soMasId }
      if (waiting?.refused)
        kept.change({ orders: kept.without(key) }) // the server's order with this key is another counter's version
      else if (waiting) {
        kept.change({
          orders: kept.without(key),
          ended: [...kept.ended, { hold_key: key, seen: seenIn(waiting.entry, waiting.from), guests: visit }],
        })
        sendWaiting().catch(console.error)
      } else {
        const elsewhere = await changedElsewhere(cloud, key, [from])
        if (elsewhere === null) return { success: false } // no answer: another counter may have added dishes, which would be lost
        if (elsewhere) return { success: false, status: elsewhere.status, message: elsewhere.message }
        const reply = await cloud.send(heldOrderAction.posHoldDiscard, { hold_key: key })
        if (!both(reply)) return { success: false, status: reply.status, message: isSilent(reply) ? undefined : reply.message || 'The server refused it' }
        if (visit) {
          kept.change({ ended: [...kept.ended, visit] })
          await sendWaiting().catch(console.error) // so that the floor shows their table as free
        }
      }
      open.delete(key)
      if (ticket) kitchen.take(ticket)
      return { success: true }
    },
    heldOrderAction: actionByName(cloud),
  }

  return {
    work,
    /** Calls off the next try to send. */
    close: stop,
    /** Releases the orders that this window had open. Call this when it shows another page. They stay as they were saved. */
    leave(window: Page) {
      for (const [key, { at }] of open) if (at === window) release(key)
    },
  }
}
