// Puts the order on the bill aside, opens held orders again, and gives them up.
import type { SaleBill } from '../../billing/page/sale.ts'
import { kotPrinters } from '../../print/page/kitchen.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { takeTyped } from '../../toolkit/page/controls.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui, unbroken } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { money } from '../../toolkit/rules/inr.ts'
import { fillBill, kinds } from '../../trade/page/fill-bill.ts'
import { CHANGED, GONE, type HeldOrder, heldContent, heldLines, heldOrder, productsOf, signature, TAKEN, withAdded } from '../rules/held-order.ts'
import { allSent, type Cooking, cancelTicket, forKitchen, newTicket, nothingCooked } from '../rules/kitchen.ts'
import { addedHere, beginWith, noteOrder } from './added-here.ts'
import type { Cart } from './cart.ts'
import { showHeldList } from './held-list.ts'
import { addedText, askCancel, askNumber, cancelGone, choosePrinter, customerLine, kotNumber, type Printer } from './kitchen-steps.ts'

/** The server has so many milliseconds to answer: the kitchen must have its ticket within three seconds in any case. */
const SERVER_MS = 2500
const LEAST_MS = 50

const unreachable = 'Could not reach the server. Check the internet and try again.'

export type Held = ReturnType<typeof showHeld>

interface Around {
  toSearch: () => unknown
  /** Asks for another place, because another order has the table now. True when there is one. */
  findPlace: () => Promise<boolean>
}

/**
 * Shows the held orders and returns what the counter does with them. `hold` puts the bill aside, `resume` opens a held order, `closeEmptied` cancels an order
 * without dishes, and `discardBill` begins the next order and leaves the open one as it was saved.
 * Also returned, about the open order: its `key`, what the kitchen has (`cooking`), and whether it `isChanged`. `findPlace` must ask for another table, for the
 * case that the bill's table is taken.
 */
export function showHeld(bill: SaleBill, cart: Cart, { toSearch, findPlace }: Around) {
  let cooking: Cooking = nothingCooked
  /** The order's signature when it was opened. */
  let kept: string | undefined
  const openKey = () => bill.now.origins.heldOrder?.key
  /**
   * Today's date if the bill has it; undefined when the user has chosen another day. An order that is held after midnight still counts as one without a chosen
   * day.
   */
  const usualDay = ({ date }: SaleBill['now']) => (date === today(new Date()) ? date : undefined)
  let usual = usualDay(bill.now)
  bill.whenChanged((now, before) => now.date !== before.date && (usual = usualDay(now)))

  const list = showHeldList({ openKey, resume: key => void resume(key), discard: key => void discard(key) })
  bill.whenChanged((now, before) => now.origins !== before.origins && list.draw())

  // ---- putting an order aside

  /** Begins the next order. The present one is saved, or given up. */
  function next() {
    cooking = nothingCooked
    void bill.renew()
  }

  function keepOnly(lines: SaleBill['now']['lines']) {
    beginWith(bill, lines)
    cart.takePercent(undefined)
    cooking = nothingCooked
  }

  /** Tells the user that the order was ended at another counter. What was added here since can become a new order of the table. */
  async function keepAdded(message = 'This order is already billed.') {
    const { seat } = bill.now
    const added = addedHere(bill)
    if (added.length === 0) {
      const isLeft = await ui.ask({ title: 'Order closed elsewhere', text: message, yes: 'Next order', no: 'Stay here', icon: 'warning' })
      if (isLeft) next()
      return isLeft
    }
    const text = html`${message} ${addedText(added)}Keep it as a new order${seat && ` of ${seat.tableName}`}?`
    if (!(await ui.ask({ title: 'Order closed elsewhere', text, yes: 'Keep as new order', no: 'Not now', icon: 'warning' }))) return
    keepOnly(added)
    return holdNow()
  }

  /** Puts the order aside and begins the next. True when that worked. */
  const hold = once(holdNow)
  async function holdNow(): Promise<boolean | undefined> {
    if (bill.isSaving || bill.isClosed) return
    takeTyped()
    await bill.added()
    if (bill.now.lines.length === 0) return (await closeEmptied()) === 'ended'
    if (bill.now.savedId !== null) return void (await ui.alert('Save Draft', 'This invoice is already saved — use Update Invoice instead.', 'info'))
    const printer: Printer = {}
    const told = await cancelGone(bill, cooking, { title: 'Items removed after KOT', skip: 'Skip', printer })
    if (!told) return
    cooking = told
    const { fresh, sent } = forKitchen(bill.now.lines, cooking)
    let isPrinted = false
    if (fresh.length > 0) {
      void askNumber()
      printer.found = kotPrinters()
      void ask('warm-bill-printer') // so that the ticket is printed at once
      const text = html`<b>${fresh.length}</b> new ${fresh.length === 1 ? 'item' : 'items'} for the kitchen.<br>Print a KOT now?`
      const answer = await ui.choose({ title: 'Save Draft', text, yes: 'Print KOT & Hold', other: 'Hold Only', no: 'Cancel' })
      if (!answer || (answer === 'yes' && !(await choosePrinter(printer)))) return
      isPrinted = answer === 'yes'
    }

    bill.close()
    const began = performance.now()
    const number = isPrinted ? await kotNumber() : undefined
    const send = async (began: number): Promise<boolean | undefined> => {
      const { heldOrder: from } = bill.now.origins
      const now = number === undefined ? cooking : { ...cooking, sent, numbers: [...cooking.numbers, number] }
      const entry = heldOrder(bill.now, {
        key: from?.key ?? crypto.randomUUID(),
        cooking: now,
        total: bill.totals().rounded,
        discountPercent: cart.percent,
        now: new Date(),
        today: usual ?? today(new Date()),
      })
      const ticket = number === undefined ? undefined : newTicket(number, customerLine(bill), fresh, printer.name)
      const patience = Math.max(SERVER_MS - (performance.now() - began), LEAST_MS)
      const { success, status, message, waits } = await unbroken(ask('holdOrder', { entry, from: from?.from ?? null, ticket, patience }))
      if (!success) {
        bill.reopen()
        if (status === TAKEN) {
          if ((await joinsAside()) || !(await findPlace())) return false
          bill.close()
          return send(performance.now())
        }
        if (status === GONE) return keepAdded(message)
        if (status === CHANGED) await takeNewer(entry.key, message)
        else await ui.alert('Save Draft', message || 'This order could not be kept.')
        return false
      }
      const says = isPrinted ? `Draft saved — KOT #${number} sent` : fresh.length > 0 ? 'Draft saved — KOT not printed' : 'Draft saved — no new items for KOT'
      if (waits) list.waits(entry)
      ui.toast(waits ? `${says} (offline — kept on this PC)` : says, waits ? 'warning' : 'success')
      next()
      return true
    }
    return send(began)
  }

  // ---- opening a held order

  /** Opens a held order. True when it is on the bill. `fromFloor`: it was chosen on the floor, which doesn't know whether another counter has it open. */
  const resume = once(async (key: string, { fromFloor = false } = {}): Promise<boolean> => {
    const row = list.find(key)
    if (bill.isSaving || bill.isClosed) return false
    if (bill.now.lines.length > 0) {
      await ui.alert('Resume Held Bill', 'Save Draft or clear the current bill first.', 'info')
      return false
    }
    if (openKey()) void ask('closeHeldOrder', openKey()!) // an order whose dishes were cleared here stays as it was saved
    const isMeant = (at: string | null = 'another counter') =>
      ui.ask({
        title: 'Already opened',
        text: html`This order is open on <b>${at}</b>.<br>Open it here anyway?`,
        yes: 'Open here',
        no: 'Cancel',
        icon: 'warning',
      })
    const force = row?.openedBy !== undefined
    if (force && !(await isMeant(row.openedBy))) return false
    let answer = await unbroken(ask('openHeldOrder', { key, force }))
    if ((!row || (fromFloor && !force)) && answer?.status === 1 && !answer.claimed) {
      if (!(await isMeant(answer.claimed_by_name ?? undefined))) return false
      answer = await unbroken(ask('openHeldOrder', { key, force: true }))
    }
    if (!answer) {
      await ui.alert('Resume Held Bill', unreachable)
      return false
    }
    const { claimed, entry, status, claimed_by_name } = answer
    if (!claimed || !entry) {
      const why =
        status === 2
          ? 'This order is already billed.'
          : status === 1
            ? `This order was just opened on ${claimed_by_name || 'another counter'}.`
            : 'This order is no longer on hold.'
      void list.refresh()
      await ui.alert('Resume Held Bill', why)
      return false
    }
    list.close()
    await put(entry, row?.isHere ?? false)
    void list.refresh()
    toSearch()
    return true
  })

  /** Guests who order by phone can be served at two counters. True when the other one has held their order: then that is opened, with what was added here. */
  async function joinsAside() {
    const { soSync } = bill.now.seat ?? {}
    if (!soSync || openKey()) return false
    const { data } = await ask('findQrVisitOfOrder', { so_mas_id: soSync.soMasId })
    if (!data?.hold_key) return false
    await takeNewer(data.hold_key, 'These guests’ order was put aside at another counter.')
    return true
  }

  /** Opens the version of another counter, after asking, and adds what was added here. */
  async function takeNewer(key: string, message = 'This order was changed at another counter.') {
    const added = addedHere(bill)
    const text = html`${message} ${added.length > 0 && addedText(added)}Open it as it is now${added.length > 0 && ', with this'}?`
    if (!(await ui.ask({ title: 'Order changed', text, yes: 'Open it', no: 'Stay here', icon: 'warning' }))) return
    const answer = await unbroken(ask('openHeldOrder', { key, force: true, newest: true }))
    if (!answer?.claimed || !answer.entry) return ui.alert('Resume Held Bill', answer ? 'This order is no longer on hold.' : unreachable)
    await put(answer.entry, false)
    bill.change({ lines: withAdded(bill.now.lines, added, bill.pricing()) })
    toSearch()
  }

  async function put(entry: HeldOrder, isHere: boolean) {
    const { missing } = await fillBill(bill as never, kinds.heldOrder, {
      find: ({ products, customers }) => ({
        party: customers.find(({ id }) => Number(id) === Number(entry.customerId)),
        isWhole: productsOf(entry, products).every(Boolean),
      }),
      terms: {
        ...(entry.kept && { held: new Map(entry.kept) }),
        ...(entry.gstMode !== undefined && { inclusive: Number(entry.gstMode) === 1 }),
        orderPrices: entry.orderPrices,
        estimate: entry.estimate ?? false,
      } as never,
      content() {
        const content = heldContent(entry, today(new Date()))
        bill.change({ customerType: content.customerType })
        const origins = { ...entry.origins, heldOrder: { key: entry.key, from: entry.id, ...(isHere && { isHere }) } }
        return { ...heldLines(entry, bill.catalogue, bill.pricing()), changes: { ...content, origins } }
      },
    })
    cart.takePercent(entry.discountPercent)
    cooking = { sent: entry.kotted ?? {}, numbers: entry.kotNos ?? [], names: Object.fromEntries(entry.lines.map(({ id, name }) => [id, name])) }
    const differs = () => entry.total > 0 && Math.abs(bill.totals().rounded - entry.total) > 0.5
    if (missing.length === 0 && differs() && entry.gstMode === undefined) {
      bill.setInclusive(!bill.now.inclusive) // an old order, which doesn't say whether its prices include GST
      if (differs()) bill.setInclusive(!bill.now.inclusive)
    }
    kept = signature(bill.now)
    noteOrder(bill)
    if (missing.length > 0) return
    if (!differs()) return ui.toast('Held bill resumed')
    const text = html`This order was held at <b>₹${money(entry.total)}</b> but now shows <b>₹${money(bill.totals().rounded)}</b>.<br>Please check the prices before billing.`
    await ui.alert('Total changed', text)
  }

  // ---- giving an order up

  const discard = once(async (key: string) => {
    const row = list.find(key)
    if (!row) return
    const { entry, table, numbers } = row
    const names = Object.fromEntries(entry.lines.map(({ id, name }) => [id, name]))
    const sent: Cooking = { sent: entry.kotted ?? {}, numbers: entry.kotNos?.length ? entry.kotNos : numbers, names }
    const dishes = allSent(sent)
    const waiter = String(entry.waiterName ?? '')
    const label = [`${table}${waiter && ` (${waiter})`}`.trim(), row.customer].filter(Boolean).join(' - ')
    const end = await endWith(dishes, { title: 'Discard this order?', skip: 'Discard only' }, printer => cancelTicket(sent.numbers, label, dishes, printer))
    if (!end) return
    const { success, message } = await unbroken(ask('discardHeldOrder', { key, ticket: end.ticket, guests: entry.soSync }))
    if (!success) {
      void list.refresh()
      return ui.alert('Discard', message || unreachable)
    }
    if (end.ticket) ui.toast('Order discarded — KOT Cancel sent to the kitchen')
    list.drop(key)
  })

  /** Asks whether to tell the kitchen. Returns the ticket, if one is needed; undefined when the user cancels. */
  async function endWith<Ticket>(dishes: ReturnType<typeof allSent>, { title, skip }: { title: string; skip: string }, make: (printer?: string) => Ticket) {
    if (dishes.length === 0) return { ticket: undefined }
    const answer = await askCancel(dishes, title, skip)
    if (answer === 'other') return { ticket: undefined }
    const printer: Printer = {}
    return answer && (await choosePrinter(printer)) ? { ticket: make(printer.name) } : undefined
  }

  /**
   * Gives up an opened order without dishes, after asking. `fromClear`: the user wants to clear them. Returns "clear-only" when only the dishes go, and
   * undefined when nothing changes.
   */
  async function closeEmptied({ fromClear = false } = {}): Promise<'clear-only' | 'ended' | undefined> {
    const key = openKey()
    if (!key || bill.now.savedId !== null || (!fromClear && bill.now.lines.length > 0)) return
    const dishes = fromClear ? allSent({ ...cooking, names: forKitchen(bill.now.lines, cooking).names }) : forKitchen(bill.now.lines, cooking).cancelled
    if (dishes.length === 0) {
      const answer = await ui.choose({
        title: fromClear ? 'Clear all items?' : 'All items removed',
        text: fromClear
          ? html`This is a saved order (no KOT sent yet).<br>Cancel (delete) the whole order and free the table, or only clear the items?`
          : html`This order has no items left.<br>Cancel (delete) this order?`,
        yes: 'Yes, cancel order',
        other: fromClear ? 'Clear items only' : undefined,
        no: 'No',
        loses: true,
      })
      if (answer !== 'yes') return answer && 'clear-only'
    }
    const title = fromClear ? 'Clear all — cancel this order?' : 'All items removed — cancel this order?'
    const end = await endWith(dishes, { title, skip: 'Cancel order, no print' }, printer => cancelTicket(cooking.numbers, customerLine(bill), dishes, printer))
    if (!end) return
    const { success, status, message } = await unbroken(ask('discardHeldOrder', { key, ticket: end.ticket, guests: bill.now.seat?.soSync }))
    if (success) ui.toast(end.ticket ? 'Order cancelled — KOT Cancel sent to the kitchen' : 'Order cancelled')
    else await ui.alert('Cancel order', message || unreachable)
    if (!success && status !== GONE) return // an order that was ended elsewhere needs no cancelling
    next()
    return 'ended'
  }

  bill.wanted.on(async isWanted => {
    if (!isWanted || bill.now.savedId !== null) return isWanted
    if (await joinsAside()) return false
    const told = await cancelGone(bill, cooking, { title: 'Items removed after KOT', skip: 'Skip & Generate' })
    if (told) cooking = told
    return told !== undefined
  })
  bill.saved.on(() => void (kept = signature(bill.now)))
  void bill.opening?.then(() => void (kept = signature(bill.now)))

  return {
    hold,
    resume,
    closeEmptied,
    keepOnly,
    toSearch,
    refresh: list.refresh,
    close: list.close,
    rows: list.rows,
    none: list.none,
    get cooking() {
      return cooking
    },
    forget: () => void (cooking = nothingCooked),
    key: openKey,
    /** True when the order has changes that aren't saved. */
    isChanged: () => (bill.now.lines.length > 0 || openKey() !== undefined) && signature(bill.now) !== kept,
    /** Begins the next order, and leaves the present one as it was saved. */
    discardBill() {
      const key = openKey()
      if (key) void ask('closeHeldOrder', key)
      next()
    },
  }
}
