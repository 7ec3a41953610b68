// Connects the floor to the bill on the screen: what a choice on the floor does to it. The floor stays open from one bill to the next.
import type { SaleBill } from '../../billing/page/sale.ts'
import type { Seat } from '../../billing/rules/sales-invoice.ts'
import { pickKotPrinter } from '../../print/page/kitchen.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { enterValue, the } from '../../toolkit/page/dom.ts'
import { go } from '../../toolkit/page/go.ts'
import { pickOne } from '../../toolkit/page/pick-one.ts'
import { ui, userPaused } from '../../toolkit/page/ui.ts'
import { movedToArea } from '../../trade/rules/area-price.ts'
import { aboutParty, itemsText, rupee } from '../rules/floor.ts'
import { shiftTicket } from '../rules/kitchen.ts'
import { type OrderAction, openSeating, type Ways } from '../rules/seating.ts'
import { extraText } from '../rules/tables.ts'
import type { Counter } from './counter.ts'
import { dining } from './dining.ts'
import { floor } from './floor.ts'
import { openForPhones, serveGuests } from './guests.ts'
import { customerLine } from './kitchen-steps.ts'
import { beginsAtTables, mode } from './mode.ts'
import { askToCollect } from './pay-later.ts'
import { askWaiter } from './waiters.ts'

/** The fields with which a new bill is saved at its table. Null without a table. */
export const atTable = (seat: Seat | null) =>
  seat && { table_id: seat.tableId, party_no: seat.partyNo, table_label: seat.tableName, waiter_id: seat.waiterId, waiter_name: seat.waiterName }

interface Shown {
  bill: SaleBill
  counter: Pick<Counter, 'held' | 'generate' | 'sentDishes' | 'later' | 'enter'>
}
let now: Shown
let arrived: (() => void)[] = []
/** Resolves when the next bill is on the page. */
const nextBill = () => new Promise<void>(done => void arrived.push(done))

const actions = {
  collect: ['1. Generate Invoice & Collect', 'Take payment now · Save or Save & Print'],
  later: ['2. Print Bill · Collect Later', 'Invoice printed · table stays occupied'],
  add: ['3. Add / Edit Items', 'Open the order'],
} satisfies Record<OrderAction, [string, string]>

/** Gives the bill's guests another seat, with the prices of its area. Null: takeaway. */
function sit(seat: Seat | null) {
  const { bill } = now
  const extra = dining.extraAt(seat)
  const lines = movedToArea(bill.now.lines, extra, bill.pricing())
  const isPriced = lines.some((line, place) => line !== bill.now.lines[place])
  bill.change({ seat, ...(isPriced && { lines }) })
  floor.draw() // the card of the bill's own table is marked
  if (isPriced) ui.toast(extra > 0 ? `Prices ${extraText(extra)} per item for this floor` : 'Normal prices', 'info')
}

const ways: Ways = {
  floor: () => dining.now,
  load: dining.load,
  desk() {
    const { seat, lines, savedId } = now.bill.now
    const { held } = now.counter
    return { seat, holdKey: held.key(), lines: lines.length, isSaved: savedId !== null, isChanged: held.isChanged() }
  },

  say: (title, text, icon) => ui.alert(title, text, icon ?? 'info'),
  choose: question => ui.choose({ ...question, icon: 'warning' }),
  async party(table, rows, next) {
    const all = rows.map(row => ({ value: String(row.party), mark: row.letter, title: row.label, hint: aboutParty(row) }))
    if (next) all.push({ value: String(next.party), mark: '+', title: 'New Party', hint: `${next.label} · separate bill` })
    return Number(await pickOne({ title: `${table} — select party`, ways: all })) || undefined
  },
  action: ({ label, amount, order }) =>
    pickOne({
      title: label,
      text: [rupee(amount), itemsText(order!.item_count), order!.waiter_name].filter(Boolean).join(' · '),
      ways: Object.entries(actions).map(([value, [title, hint]]) => ({ value: value as OrderAction, title, hint })),
    }),
  async waiter(row) {
    const { seat } = now.bill.now
    const isHere = seat?.tableId === row.table.id && seat.partyNo === row.party
    /** Lets the guests order by phone. An empty bill that had their table leaves it: its dishes would be another order than theirs. */
    async function letOrder() {
      const isOpened = await openForPhones(row)
      if (isOpened && isHere && !seat.soSync) sit(null)
      return isOpened
    }
    const waiter = await askWaiter(row, isHere ? seat.waiterId : undefined, letOrder)
    if (waiter !== undefined) ui.toast([row.label, waiter?.name].filter(Boolean).join(' · '))
    return waiter
  },

  async hold() {
    const next = nextBill()
    const isHeld = (await now.counter.held.hold()) === true
    if (isHeld) await next
    return isHeld
  },
  async drop() {
    const next = nextBill()
    now.counter.held.discardBill()
    await next
  },
  sit,
  open: holdKey => floor.during(async () => (await now.counter.held.resume(holdKey, { fromFloor: true })) === true),
  async generate(isPaidLater) {
    const { held, later, generate } = now.counter
    if (held.isToCheck) return // the user has just read what has changed in the order
    await (isPaidLater ? later.printUnpaid(generate) : generate())
  },
  collect: row => askToCollect(row, now.bill),
  serve: row => serveGuests(now.bill, row),
  moved(from, to) {
    const data = now.counter.sentDishes()
    const customerName = customerLine(now.bill)
    return async () => {
      floor.open() // it still has only the tables among which this one was searched
      ui.toast(`Shifted ${from.tableName} → ${to.tableName}`)
      if (data.items.length === 0) return
      const printer = await pickKotPrinter()
      if (printer === 'CANCELLED') return
      const ticket = shiftTicket({ from: from.tableName, to: to.tableName, waiter: from.waiterName, customerName, data, printerName: printer?.printerName })
      const { success, error } = await ask('print-kot', ticket)
      if (success) return
      await userPaused()
      const why = error ? ` (${error})` : ''
      await ui.alert('Shift slip not printed', `The order is on ${to.tableName}, but the kitchen slip could not be printed${why}. Please tell the kitchen.`)
    }
  },
  show(isFloor) {
    if (!isFloor) floor.close()
    else if (now.bill.now.savedId === null) floor.open()
    else go('billing') // a saved bill can't change its table; unsaved changes are asked about
  },
}
export const seating = openSeating(ways)

/** Opens the floor if the bill at the counter is a new one: that begins with the choice of a table. */
function begin() {
  const { bill } = now
  const isFresh = mode.isOn && beginsAtTables() && !bill.opening && bill.now.lines.length === 0 && !bill.now.seat
  if (!dining.isAvailable || !isFresh || floor.isOpen) return
  const search = the<HTMLInputElement>('#posSearch')
  floor.open(search.value)
  if (search.value) enterValue(search, '')
}
let hadTables = false
// When the company has just got its first tables, this PC's copy still has none, and they come with the server's answer.
dining.whenTold(() => {
  if (hadTables && !dining.isAvailable) floor.close() // tables were switched off: this PC's copy still had them
  const isFirst = dining.isAvailable && !hadTables
  hadTables = dining.isAvailable
  if (isFirst && now) begin()
})

export const tables = {
  /** Makes this the bill whose seat changes. Add-ons also seat bills that never were at the counter by touch. */
  know: (shown: Shown) => void (now = shown),
  /** Connects the floor to the next bill. A new bill begins with the choice of a table. */
  follow(shown: Shown) {
    now = shown
    const { bill, counter } = shown
    floor.follow({
      own() {
        const { seat } = bill.now
        return seat ? { tableId: seat.tableId, partyNo: seat.partyNo, holdKey: counter.held.key() } : undefined
      },
      source: () => seating.source,
      pickTable: seating.pickTable,
      pickParty: seating.pickParty,
      takeaway: seating.takeaway,
      leave: () => mode.leave(),
      scanned: tables.scanned,
      closed() {
        seating.endMove()
        counter.held.toSearch()
      },
    })
    for (const tell of arrived.splice(0)) tell()
    arrived = []
    if (floor.isOpen) void dining.load() // the last bill has changed the tables
    begin()
    void dining.first().then(() => now === shown && begin())
  },
  /** Starts a takeaway order with a product that was scanned on the floor. */
  async scanned(code: string) {
    await seating.takeaway()
    if (!floor.isOpen) await now.counter.enter(code)
  },
  sit,
}
