// What happens after a tap on a table: the party is chosen, the open bill is saved or dropped, and the table's order is opened. One such row of questions ends
// before the next begins. The page asks the questions, and changes the bill.
import type { Seat } from '../../billing/rules/sales-invoice.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { type DiningFloor, floorRows, isOthers, itemsText, type PartyRow, partyAt, seatAt, type TableRows, type Waiter } from './floor.ts'
import { tableMove } from './table-move.ts'

/** The bill on the screen. */
export interface Desk {
  seat: Seat | null
  /** The key of the held order that was opened. */
  holdKey?: string
  lines: number
  /** A saved invoice is open, to be corrected. */
  isSaved: boolean
  /** The bill has changes that aren't saved. */
  isChanged: boolean
}

export type OrderAction = 'collect' | 'later' | 'add'

interface Question {
  title: string
  text: Markup
  yes: string
  other?: string
  no: string
  icon?: 'warning'
}

/** What the page does for these rules. */
export interface Ways {
  floor(): DiningFloor
  /** Reads again who sits where. */
  load(): Promise<unknown>
  desk(): Desk

  // Questions. The answer is undefined when the user goes back.
  say(title: string, text: string, icon?: 'warning'): Promise<unknown>
  choose(question: Question): Promise<'yes' | 'other' | undefined>
  /** Which party at the table? `next`: a new one, if that is possible. */
  party(table: string, rows: readonly PartyRow[], next: PartyRow | undefined): Promise<number | undefined>
  /** What is to be done with the party's held order? */
  action(row: PartyRow): Promise<OrderAction | undefined>
  /** Null: no waiter. */
  waiter(row: PartyRow): Promise<Waiter | null | undefined>

  // Changes to the bill. After `hold` and `drop` the next bill is on the page.
  /** Puts the order aside. True when that worked. */
  hold(): Promise<boolean>
  /** Leaves the order as it was saved. */
  drop(): Promise<unknown>
  sit(seat: Seat | null): void
  /** Puts a held order on the bill. True when that worked. */
  open(holdKey: string): Promise<boolean>
  generate(isPaidLater: boolean): Promise<unknown>
  /** Leads to the payment of the party's unpaid bill. */
  collect(row: PartyRow): Promise<unknown>
  /** Puts the guests' phone order on the bill. */
  serve(row: PartyRow): Promise<boolean>
  /** Returns what tells the kitchen about the new table. It must be called while the order is still on the bill. */
  moved(from: Seat, to: Seat): () => Promise<unknown>
  /** Shows the floor, or else the bill. */
  show(isFloor: boolean): void
}

/** True when the bill has the order of guests who order by phone. Without dishes on the bill, that order only waits at their table. */
const hasGuests = ({ seat, lines, holdKey }: Desk) => seat?.soSync !== undefined && (lines > 0 || holdKey !== undefined)

/** The question about the unsaved order at the table `from`, before `target` is opened. */
const unsavedQuestion = (from: string, { lines, holdKey }: Pick<Desk, 'lines' | 'holdKey'>, target: string): Question =>
  lines === 0
    ? {
        title: `${from} — all items removed`,
        text: html`Every item of ${from} was removed.<br>Cancel this order (with KOT Cancel for the kitchen) before opening ${target}?<br><small>Keep order as saved puts all its items back, as they were last saved.</small>`,
        yes: 'Cancel order',
        other: 'Keep order as saved',
        no: `Stay on ${from}`,
      }
    : {
        title: `${from} is not saved`,
        text: holdKey
          ? html`The order of ${from} is open here (${itemsText(lines)}).<br>Save it as Draft before opening ${target}?<br><small>Close without saving keeps the order as it was last saved.</small>`
          : html`${from} has ${itemsText(lines)} not saved as Draft.<br>Save it before opening ${target}?`,
        yes: 'Save Draft',
        other: holdKey ? 'Close without saving' : 'Discard items',
        no: `Stay on ${from}`,
      }

/** The party that a tap on a table means; undefined when the user must choose. `asks`: he wants to, also where only one party sits. */
function partyMeant({ parties }: TableRows, multi_party: boolean, asks: boolean) {
  const mine = parties.find(({ isOwn }) => isOwn)
  const running = parties.filter(({ state }) => state !== 'own')
  if (running.length === 0 && !(multi_party && mine && asks)) return mine?.party ?? 1
  if (!multi_party && running.length === 1) return running[0]!.party
  if (asks) return
  return mine?.party ?? (running.length === 1 ? running[0]!.party : undefined)
}

/** Returns the functions for taps on the floor, such as `pickTable(tableId)`. While one of them asks the user something, the others do nothing. */
export function openSeating(ways: Ways) {
  let isBusy = false
  /** Makes a function that does nothing while another one of these runs. */
  const alone =
    <Args extends unknown[], Answer>(work: (...args: Args) => Promise<Answer>) =>
    async (...args: Args) => {
      if (isBusy) return
      isBusy = true
      try {
        return await work(...args)
      } finally {
        isBusy = false
      }
    }

  const own = () => {
    const { seat, holdKey } = ways.desk()
    return seat ? { tableId: seat.tableId, partyNo: seat.partyNo, holdKey } : undefined
  }
  const rowsOf = (tableId: number) => floorRows(ways.floor(), own()).find(({ table }) => table.id === tableId)

  const move = tableMove(ways, rowsOf)

  /** True when another table was chosen while a bill of guests who order by phone is open: such a bill can't change its table. The user has read that then. */
  async function isTheirs(tableId: number, party?: number) {
    const { seat } = ways.desk()
    if (!seat || !hasGuests(ways.desk()) || (seat.tableId === tableId && (party ?? seat.partyNo) === seat.partyNo)) return false
    await ways.say(
      'Finish this order first',
      `The guests of ${seat.tableName} order from their phones into this bill. Press KOT to hold it, or generate the invoice.`,
    )
    return true
  }

  /** Asks what to do with the open order before another table is opened. True when it is saved or dropped. */
  async function leave(target: string): Promise<boolean> {
    const desk = ways.desk()
    if (!desk.seat || desk.isSaved || hasGuests(desk) || (desk.lines === 0 && !desk.holdKey && !desk.seat.soSync)) return true
    if (!desk.isChanged) {
      await ways.drop()
      return true
    }
    const answer = await ways.choose({ ...unsavedQuestion(desk.seat.tableName, desk, target), icon: 'warning' })
    if (answer === 'yes') return ways.hold()
    if (answer === 'other') await ways.drop()
    return answer === 'other'
  }

  async function openOrder(holdKey: string) {
    if (await ways.open(holdKey)) return true
    await ways.load()
    return false
  }

  async function serveOrder(row: PartyRow) {
    const action = await ways.action(row)
    if (!action || !(await openOrder(row.order!.hold_key))) return
    ways.show(false)
    if (action !== 'add') await ways.generate(action === 'later')
  }

  async function seat(row: PartyRow) {
    const waiter = await ways.waiter(row)
    if (waiter === undefined) return
    const { seat: now } = ways.desk()
    const isSame = now?.tableId === row.table.id && now.partyNo === row.party
    ways.sit({ ...seatAt(row, waiter), ...(isSame && now.soSync && { soSync: now.soSync }) })
    ways.show(false)
  }

  async function openParty(tableId: number, party: number) {
    if (await isTheirs(tableId, party)) return
    const rows = rowsOf(tableId)
    if (!rows) return
    const { seat: before } = ways.desk()
    if (before && !(before.tableId === tableId && before.partyNo === party)) {
      if (!(await leave(partyAt(ways.floor(), rows, party).label))) return
      await ways.load()
    }
    const now = rowsOf(tableId)
    if (!now) return
    const row = partyAt(ways.floor(), now, party)
    const { holdKey } = ways.desk()
    if (row.bill) return ways.collect(row)
    if (row.order && row.order.hold_key !== holdKey) return serveOrder(row)
    if (row.visit && !row.order && !(row.isOwn && ways.desk().seat?.soSync)) {
      if (!(await ways.serve(row))) return
    }
    return seat(row)
  }

  return {
    /** Opens a table that was tapped. `asks`: after a long press the user chooses the party. While an order is being moved, this is its new table. */
    pickTable: alone(async (tableId: number, asks?: boolean): Promise<unknown> => {
      if (move.source) return move.to(tableId)
      const rows = rowsOf(tableId)
      if (!rows || (await isTheirs(tableId))) return
      const { table, parties, next } = rows
      const { multi_party } = ways.floor()
      const party =
        partyMeant(rows, multi_party, asks === true) ??
        (await ways.party(table.table_name, parties, multi_party ? partyAt(ways.floor(), rows, next) : undefined))
      if (party) await openParty(tableId, party)
    }),
    /** Opens the party that was tapped. An order that is being moved goes to this party's table instead. */
    pickParty: alone(async (tableId: number, party: number): Promise<unknown> => (move.source ? move.to(tableId) : openParty(tableId, party))),
    /** Opens a held order by its key. */
    openOrder: alone(async (holdKey: string) => {
      if (await openOrder(holdKey)) ways.show(false)
    }),
    /** Asks for the waiter and seats the bill at this table. Its lines are on the bill already. */
    seatGuests: alone(async (tableId: number, party: number) => {
      const rows = rowsOf(tableId)
      if (rows) await seat(partyAt(ways.floor(), rows, party))
    }),
    /** Leads to a bill without a table. A held order keeps its table, and so do guests who order by phone. */
    takeaway: alone(async () => {
      const { seat, holdKey } = ways.desk()
      const stays = holdKey !== undefined || hasGuests(ways.desk())
      if (seat && !stays && !(await leave('Takeaway'))) return
      if (!stays && ways.desk().seat) ways.sit(null)
      ways.show(false)
    }),
    /** Leads from the bill to the tables, after asking about unsaved changes. */
    toFloor: alone(async () => {
      const { seat, isChanged } = ways.desk()
      if (!seat || !isChanged || (await leave('the tables'))) ways.show(true)
    }),
    beginMove: alone(move.begin),
    endMove: move.end,
    /** The seat from which the order on the screen is being moved. */
    get source() {
      return move.source
    },

    /** True when the order can be held at its guests' table. False when another order has the place now, which the user is told. */
    canHold: async (holdKey: string | undefined) => {
      const { seat } = ways.desk()
      if (!seat) return true
      await ways.load()
      const rows = rowsOf(seat.tableId)
      if (!rows || !isOthers(partyAt(ways.floor(), rows, seat.partyNo), holdKey)) return true
      await ways.say('Table busy', `${seat.tableName} already has another order. Pick another table.`, 'warning')
      return false
    },
    findPlace: move.findPlace,
  }
}
