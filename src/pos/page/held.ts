// Puts the order on the bill aside, opens held orders again, and gives them up.
import type { SaleBill } from '../../billing/page/sale.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { takeTyped } from '../../toolkit/page/controls.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui, unbroken } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { waitForLines } from '../../trade/page/save-bill.ts'
import { CHANGED, GONE, type HeldOrder, TAKEN } from '../rules/held-order.ts'
import { forKitchen, newTicket, nothingCooked } from '../rules/kitchen.ts'
import type { Cart } from './cart.ts'
import { joinGuests } from './guests.ts'
import { showHeldList } from './held-list.ts'
import { askToCancelHeld, claimHeld, discardHeld } from './held-steps.ts'
import { addedText, askNewTicket, customerLine, kotNumber, type Printer } from './kitchen-steps.ts'
import { orderOnBill } from './order-on-bill.ts'
import { changedHere } from './order-state.ts'

/** The server has so many milliseconds to answer: the kitchen must have its ticket within three seconds in any case. */
const SERVER_MS = 2500
const LEAST_MS = 50

interface Around {
  toSearch: () => unknown
  /** Asks for another place, because another order has the table now. `why`: the server's words. True when there is one. */
  findPlace: (why?: string) => Promise<boolean>
}

/**
 * Shows the held orders, and connects them with the bill. `hold()` puts the bill's order aside and begins the next. `resume(key)` opens a held order. Both
 * return true when that worked.
 */
export function showHeld(bill: SaleBill, cart: Cart, { toSearch, findPlace }: Around) {
  const order = orderOnBill(bill, cart, toSearch)
  const list = showHeldList({ openKey: order.key, resume: key => void resume(key), discard: key => void discard(key) })
  bill.whenChanged((now, before) => {
    const key = order.key()
    if (key && now.savedId !== before.savedId)
      list.remove(key) // it is billed: a tap for the next order must not hit it
    else if (now.origins !== before.origins) list.draw()
  })

  /** Begins the next order. The present one is saved, or given up. */
  function next() {
    order.forget()
    void bill.renew()
  }

  // ---- putting an order aside

  /** Puts the order aside and begins the next. True when that worked. */
  const hold = once(holdNow)
  async function holdNow(): Promise<boolean | undefined> {
    if (bill.isSaving || bill.isClosed) return
    takeTyped()
    await waitForLines(bill as never)
    if (bill.now.lines.length === 0) return (await askToCancel()) === 'ended'
    if (bill.now.savedId !== null) return void (await ui.alert('Save Draft', 'This invoice is already saved — use Update Invoice instead.', 'info'))
    const printer: Printer = {}
    if (!(await order.askAboutRemoved({ title: 'Items removed after KOT', skip: 'Skip', printer }))) return
    const { fresh, sent } = forKitchen(bill.now.lines, order.cooking)
    const isPrinted = fresh.length > 0 && (await askNewTicket(fresh.length, printer))
    if (isPrinted === undefined) return

    bill.close()
    const began = performance.now()
    const number = isPrinted ? await kotNumber() : undefined
    const send = async (began: number): Promise<boolean | undefined> => {
      const { cooking } = order
      const entry = order.entry(number === undefined ? cooking : { ...cooking, sent, numbers: [...cooking.numbers, number] })
      const from = bill.now.origins.heldOrder?.from ?? null
      const ticket = number === undefined ? undefined : newTicket(number, customerLine(bill), fresh, printer.name)
      const patience = Math.max(SERVER_MS - (performance.now() - began), LEAST_MS)
      const { success, status, message, waits, there } = await unbroken(ask('holdOrder', { entry, from, ticket, patience }))
      if (!success) {
        bill.reopen()
        toSearch() // the cursor comes back here after the messages: the closed bill has lost it
        if (status === TAKEN) {
          if ((await order.openIfHeldElsewhere()) || !(await findPlace(message))) return false
          bill.close()
          return send(performance.now())
        }
        if (status === GONE) return keepAdded(there, message)
        if (status === CHANGED) await order.openNewer(entry.key, { message, there })
        else await ui.alert('Save Draft', message || 'This order could not be kept.')
        return false
      }
      const says = isPrinted ? `Draft saved — KOT #${number} sent` : fresh.length > 0 ? 'Draft saved — KOT not printed' : 'Draft saved — no new items for KOT'
      if (waits) list.add(entry)
      ui.toast(waits ? `${says} (offline — kept on this PC)` : says, waits ? 'warning' : 'success')
      next()
      return true
    }
    return send(began)
  }

  /**
   * Tells the user that the order was ended at another counter. What was added here since can become a new order of the table. `there`: the order as it was
   * billed. Null: it was cancelled. Then all of it can become a new order, for it is on no bill.
   */
  async function keepAdded(there: HeldOrder | null | undefined, message = 'This order is already billed.') {
    const { seat, lines, origins } = bill.now
    const { heldOrder } = origins
    /** Removes the order from this PC, where it has waited for the server. */
    const drop = () => heldOrder?.isHere && ask('discardHeldOrder', heldOrder)
    const isCancelled = there === null
    const changes = isCancelled ? { added: lines, told: nothingCooked } : changedHere(bill, there)
    const { added } = changes
    if (added.length === 0) {
      const isLeft = await ui.ask({ title: 'Order closed elsewhere', text: message, yes: 'Next order', no: 'Stay here', icon: 'warning' })
      if (isLeft) {
        await drop()
        next()
      }
      return isLeft
    }
    const text = html`${message} ${!isCancelled && addedText(added)}Keep it as a new order${seat && ` of ${seat.tableName}`}?`
    if (!(await ui.ask({ title: 'Order closed elsewhere', text, yes: 'Keep as new order', no: 'Not now', icon: 'warning' }))) return
    order.keepOnly(changes)
    const isHeld = await holdNow()
    if (isHeld) await drop()
    return isHeld
  }

  // ---- opening a held order, or giving one up

  /** Leaves the held order on the bill as it was saved. The kitchen gets those dishes again that it was told here to cancel. */
  async function leaveOrder() {
    const key = order.key()
    const entry = order.asOpened()
    const isSaved = entry && (await unbroken(ask('holdOrder', { entry, from: bill.now.origins.heldOrder?.from ?? null, patience: SERVER_MS }))).success
    if (key && !isSaved) void ask('closeHeldOrder', key)
  }

  /** Opens a held order. True when it is on the bill. `fromFloor`: it was chosen on the floor, which doesn't know whether another counter has it open. */
  const resume = once(async (key: string, { fromFloor = false } = {}): Promise<boolean> => {
    if (!fromFloor && !list.find(key)) await list.refresh() // it may just have been held
    const row = list.find(key)
    if ((!row && !fromFloor) || bill.isSaving || bill.isClosed) return false
    if (bill.now.lines.length > 0) {
      await ui.alert('Resume Held Bill', 'Save Draft or clear the current bill first.', 'info')
      return false
    }
    await leaveOrder() // its dishes were cleared here
    const entry = await claimHeld(key, { row, fromFloor }, list)
    if (!entry) return false
    list.closePopup()
    await order.fill(entry, row?.isHere ?? false)
    await joinGuests(bill)
    void list.refresh()
    toSearch()
    return true
  })

  const discard = once(async (key: string) => {
    const row = list.find(key)
    if (row) await discardHeld(row, list, bill.catalogue.products)
  })

  /**
   * Gives up an opened order without dishes, after asking. `fromClear`: the user wants to clear them. Returns "clear-only" when only the dishes go, and
   * undefined when nothing changes.
   */
  async function askToCancel({ fromClear = false } = {}) {
    const key = order.key()
    if (!key || bill.now.savedId !== null || (!fromClear && bill.now.lines.length > 0)) return
    const done = await askToCancelHeld(key, bill, order.cooking, fromClear)
    if (done === 'ended') next()
    if (done === 'changed') await order.openNewer(key)
    return done
  }

  bill.wanted.on(async isWanted => {
    if (!isWanted || bill.now.savedId !== null) return isWanted
    if (await order.openIfHeldElsewhere()) return false
    return order.askAboutRemoved({ title: 'Items removed after KOT', skip: 'Skip & Generate' })
  })

  return {
    hold,
    resume,
    askToCancel,
    keepOnly: order.keepOnly,
    toSearch,
    refresh: list.refresh,
    closePopup: list.closePopup,
    rows: list.rows,
    emptyText: list.emptyText,
    /** What the kitchen has of the open order. */
    get cooking() {
      return order.cooking
    },
    get isToCheck() {
      return order.isToCheck
    },
    forget: order.forget,
    key: order.key,
    isChanged: order.isChanged,
    /** Begins the next order, and leaves the present one as it was saved. */
    async discardBill() {
      if (order.asOpened()) bill.close()
      await leaveOrder()
      next()
    },
  }
}
