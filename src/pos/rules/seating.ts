// What happens after a tap on a table: the party is chosen, the open bill is saved or dropped, and the table's order is opened. One such row of questions ends
// before the next begins. The page asks the questions, and changes the bill.
import type { Seat } from '../../billing/rules/sales-invoice.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { type DiningFloor, floorRows, isOthers, itemsText, labelOf, type PartyRow, partyAt, type TableRows, type Waiter } from './floor.ts'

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
}

/** What the page does for these rules. */
export interface Ways {
  floor(): DiningFloor
  /** Reads again who sits where. */
  load(): Promise<unknown>
  desk(): Desk

  // Questions. The answer is undefined when the user goes back.
  say(title: string, text: string): Promise<unknown>
  choose(question: Question): Promise<'yes' | 'other' | undefined>
  party(table: string, rows: readonly PartyRow[], next: PartyRow | undefined): Promise<number | undefined>
  action(row: PartyRow): Promise<OrderAction | undefined>
  /** Null: no waiter. */
  waiter(row: PartyRow): Promise<Waiter | null | undefined>

  // Changes to the bill. After `hold` and `drop` the next bill is on the page.
  hold(): Promise<boolean>
  drop(): Promise<unknown>
  sit(seat: Seat | null): void
  open(holdKey: string): Promise<boolean>
  generate(isPaidLater: boolean): Promise<unknown>
  collect(row: PartyRow): Promise<unknown>
  /** Puts the guests' phone order on the bill. */
  serve(row: PartyRow): Promise<boolean>
  /** Returns what tells the kitchen about the new table. It must be called while the order is still on the bill. */
  moved(from: Seat, to: Seat): () => Promise<unknown>
  /** Shows the floor, or else the bill. */
  show(isFloor: boolean): void
}

/** Returns the seat that a bill stores for this party. `waiter` null: no waiter. */
export const seatAt = ({ table, party, label }: PartyRow, waiter: Pick<Waiter, 'id' | 'name'> | null): Seat => ({
  tableId: table.id,
  tableName: label,
  partyNo: party,
  waiterId: waiter?.id ?? null,
  waiterName: waiter?.name ?? '',
})

/**
 * Returns the functions for taps on the floor: `pickTable`, `pickParty` and `openOrder` open what was tapped, `takeaway` leads to a bill without a table, and
 * `beginMove` moves the order to the table that is tapped next. They do nothing while the questions of another tap are open.
 * Also returned: `canHold`, which checks that no other order has the bill's table, and `findPlace`, which asks for another one. `ways` asks the user and
 * changes the bill.
 */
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

  /** True when another table was chosen while a bill of guests who order by phone is open: such a bill can't change its table. The user has read that then. */
  async function isTheirs(tableId: number, party?: number) {
    const { seat } = ways.desk()
    if (!seat?.soSync || (seat.tableId === tableId && (party ?? seat.partyNo) === seat.partyNo)) return false
    await ways.say(
      'Finish this order first',
      `The guests of ${seat.tableName} order from their phones into this bill. Press KOT to hold it, or generate the invoice.`,
    )
    return true
  }

  /** Asks what to do with the open order before another table is opened. True when it is saved or dropped. */
  async function leave(target: string): Promise<boolean> {
    const { seat, holdKey, lines, isSaved, isChanged } = ways.desk()
    if (!seat || seat.soSync || isSaved || (lines === 0 && !holdKey)) return true
    if (!isChanged) {
      await ways.drop()
      return true
    }
    const from = seat.tableName
    const question: Question =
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
    const answer = await ways.choose(question)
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

  async function partyOf(rows: TableRows, asks: boolean) {
    const { table, parties, next } = rows
    const { multi_party } = ways.floor()
    const mine = parties.find(({ isOwn }) => isOwn)
    const running = parties.filter(({ state }) => state !== 'own')
    if (running.length === 0 && !(multi_party && mine && asks)) return mine?.party ?? 1
    if (!multi_party && running.length === 1) return running[0]!.party
    if (!asks && mine) return mine.party
    if (!asks && running.length === 1) return running[0]!.party
    return ways.party(table.table_name, parties, multi_party ? partyAt(ways.floor(), rows, next) : undefined)
  }

  /** The seat from which the order on the screen is being moved. */
  let source: Seat | undefined
  const isMoving = () => source !== undefined

  async function moveTo(tableId: number) {
    const from = source!
    const name = ways.floor().tables.find(({ id }) => id === tableId)?.table_name ?? ''
    if (from.tableId === tableId) return ways.say('Same table', `${from.tableName} is already on ${name}. Pick another table.`)
    await ways.load()
    const rows = rowsOf(tableId)
    if (!rows) return
    const { multi_party } = ways.floor()
    if (rows.isTaken && !multi_party)
      return ways.say(
        `${name} is occupied`,
        'Pick a free table, or turn on "Allow multiple parties on one table" in Masters → Table to seat both orders on it.',
      )
    const row = partyAt(ways.floor(), rows, rows.isTaken ? rows.next : 1)
    const to = { ...seatAt(row, null), waiterId: from.waiterId, waiterName: from.waiterName }
    const text = html`The whole order (${itemsText(ways.desk().lines)}, with the KOTs already sent) moves to ${to.tableName}.<br>${from.tableName} becomes free.`
    if ((await ways.choose({ title: `Shift ${from.tableName} → ${to.tableName}?`, text, yes: 'Shift', no: 'Cancel' })) !== 'yes') return
    source = undefined
    ways.sit(to)
    const tellKitchen = ways.moved(from, to)
    if (await ways.hold()) return tellKitchen()
    ways.sit(from)
    if (isMoving())
      source = from // the new table was taken meanwhile, and the user is choosing another one
    else ways.show(false)
  }

  return {
    /** Opens a table that was tapped. `asks`: after a long press the user chooses the party. While an order is being moved, this is its new table. */
    pickTable: alone(async (tableId: number, asks?: boolean): Promise<unknown> => {
      if (source) return moveTo(tableId)
      const rows = rowsOf(tableId)
      if (!rows || (await isTheirs(tableId))) return
      const party = await partyOf(rows, asks === true)
      if (party) await openParty(tableId, party)
    }),
    pickParty: alone(async (tableId: number, party: number): Promise<unknown> => (source ? moveTo(tableId) : openParty(tableId, party))),
    /** Opens a held order by its key. */
    openOrder: alone(async (holdKey: string) => {
      if (await openOrder(holdKey)) ways.show(false)
    }),
    /** Asks for the waiter and seats the bill at this table. Its lines are on the bill already. */
    seatGuests: alone(async (tableId: number, party: number) => {
      const rows = rowsOf(tableId)
      if (rows) await seat(partyAt(ways.floor(), rows, party))
    }),
    takeaway: alone(async () => {
      const { seat, holdKey } = ways.desk()
      const stays = holdKey !== undefined || seat?.soSync !== undefined
      if (seat && !stays && !(await leave('Takeaway'))) return
      if (!stays && ways.desk().seat) ways.sit(null)
      ways.show(false)
    }),
    /** Leads from the bill to the tables, after asking about unsaved changes. */
    toFloor: alone(async () => {
      const { seat, isChanged } = ways.desk()
      if (!seat || !isChanged || (await leave('the tables'))) ways.show(true)
    }),
    beginMove: alone(async () => {
      const { seat, lines, isSaved } = ways.desk()
      if (isSaved) return ways.say('Invoice already generated', 'A table can be shifted only before the invoice is generated.')
      if (!seat || seat.soSync) return
      if (lines === 0) return ways.say('Nothing to shift', 'This bill has no items yet. Use Change to pick another table.')
      source = seat
      ways.show(true)
    }),
    /** Ends a move because the floor was closed: the order stays at its table. */
    endMove: () => void (source = undefined),
    get source() {
      return source
    },

    /** True when the order can be held at its guests' table. False when another order has the place now. */
    canHold: async (holdKey: string | undefined) => {
      const { seat } = ways.desk()
      if (!seat) return true
      await ways.load()
      const rows = rowsOf(seat.tableId)
      return !rows || !isOthers(partyAt(ways.floor(), rows, seat.partyNo), holdKey)
    },
    /** Asks for another place, because another order has the table. True when the order has one at once. The lines stay on the bill. */
    async findPlace() {
      const { seat } = ways.desk()
      if (!seat) return false
      await ways.load()
      const rows = rowsOf(seat.tableId)
      const { multi_party } = ways.floor()
      const next = rows && multi_party ? labelOf(ways.floor(), rows.table, rows.next) : undefined
      const text = html`${seat.tableName} already has another order. Nothing was sent to the kitchen, and your items are still here.`
      const answer = await ways.choose({
        title: 'Table busy',
        text,
        yes: next ? `Seat them as ${next}` : 'Pick another table',
        other: next && 'Another table',
        no: 'Cancel',
      })
      if (answer === 'yes' && next) {
        ways.sit({ ...seat, partyNo: rows!.next, tableName: next })
        return true
      }
      if (answer) {
        source = seat
        ways.show(true)
      }
      return false
    },
  }
}
