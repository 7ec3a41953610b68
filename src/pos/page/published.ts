// Publishes the restaurant's tables for add-ons of other makers, under the names that these use. Nivra's own code imports the modules instead.
import type { SaleBill } from '../../billing/page/sale.ts'
import { dineInfo } from '../../print/rules/print-payload.ts'
import { publish } from '../../toolkit/page/publish.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import { floorRows, labelOf, type PartyRow, partyAt, seatAt, type TableVisit } from '../rules/floor.ts'
import { seatOf } from '../rules/held-order.ts'
import type { Counter } from './counter.ts'
import { dining } from './dining.ts'
import { floor } from './floor.ts'
import { openForPhones, phoneOrder, pinOf, serveGuests } from './guests.ts'
import { tableLine } from './kitchen-steps.ts'
import { mode } from './mode.ts'
import { askToCollect, freeTable } from './pay-later.ts'
import { atTable, seating, tables } from './tables.ts'
import { isVisitPending } from './take-visit.ts'

/** The last saved bill of a table. When it is paid and printed, the table may have other guests already. */
let billed: { billId: number; invNo: string; tableId: number; tableName: string; partyNo: number; waiterId: number | null; waiterName: string } | undefined

type Known = { id: number }
/** A party's number as add-ons know it from servers: missing, null or 0 for the first party. */
type Party = number | null | undefined
const partyOf = (party: Party) => Number(party) || 1
function rowOf({ id }: Known, party: Party): PartyRow | undefined {
  const rows = floorRows(dining.now).find(({ table }) => table.id === Number(id))
  return rows && partyAt(dining.now, rows, partyOf(party))
}
const withRow = async (table: Known, party: Party, act: (row: PartyRow) => unknown) => {
  await dining.first()
  const row = rowOf(table, party)
  return row && act(row)
}

/** Publishes `PosFloor`, `PosPayLater` and `TableQrPos`, with which other makers' add-ons use the tables. `counter`: must return the counter by touch. */
export function publishTables(bill: SaleBill, counter: () => Counter) {
  const seat = () => bill.now.seat
  /** The seat of the order that is being taken. Once its invoice is saved there is none, also while the payment is entered: `lastBilled` has it then. */
  const openSeat = () => (bill.now.savedId === null ? seat() : null)
  const guests = () => phoneOrder(bill.now)
  function remember(billId: number, invNo: string, now = seat()) {
    if (!now) return
    const { soSync: _guests, ...sits } = now
    billed = { billId, invNo, ...sits }
  }
  // Add-ons ask for it while the bill is being paid, so it can't wait for the end of the save.
  bill.whenChanged((now, before) => {
    const { savedId, number } = now
    if (savedId === null) return
    if (savedId !== before.savedId) remember(savedId, number)
    else if (before.seat && !now.seat && billed?.billId === savedId) billed = undefined // its guests take it away
  })
  /** Whether prices included GST before an add-on resumed the order of guests who order by phone. */
  let wasInclusive: boolean | undefined
  /** Sets whether prices include GST, unless the bill has lines: their amounts would change. */
  const priced = (inclusive = bill.now.inclusive) => bill.now.lines.length === 0 && bill.mayBeTaxed && { inclusive }
  /** Separates the bill from the order of guests who order by phone: the next bill isn't theirs. */
  function leaveGuests() {
    if (!guests()) return
    const { salesOrder: _order, tableVisit: _visit, ...origins } = bill.now.origins
    bill.change({ seat: { ...seat()!, soSync: undefined }, origins, ...priced(wasInclusive) })
    wasInclusive = undefined
  }

  /** Opens the floor over the counter by touch. Other views of the bill have none. */
  const openFloor = () => mode.isOn && floor.open()
  /** Serves one party after the other: at once, the dishes of both would come on one bill. */
  const serving = inTurn()
  /** Resolves when the tables are known, and no waiter is being chosen any more. */
  async function toTables() {
    await dining.first()
    floor.uncover()
    await new Promise(done => setTimeout(done)) // until that choice has ended
  }
  let seatings = 0
  /** Asks for the waiter and seats the bill, at the counter by touch. */
  async function seatGuests(id: number, party?: Party) {
    if (!mode.isOn) return
    const own = ++seatings
    await toTables()
    if (own === seatings) await seating.seatGuests(Number(id), partyOf(party))
  }

  publish({
    PosFloor: {
      async onEnter({ fresh = false } = {}) {
        await dining.load()
        if (fresh && dining.isAvailable) openFloor()
      },
      open: openFloor,
      close: floor.close,
      isOpen: () => floor.isOpen,
      isAvailable: () => dining.isAvailable,
      /** Leads from the bill to the tables, as F3 does. If the floor is open, only the choice of a waiter is closed. */
      async openFromBill() {
        if (floor.isOpen) floor.uncover()
        else if (mode.isOn) await seating.toFloor()
      },
      billFields: () => atTable(openSeat()) ?? {},
      /** Keeps a new invoice as the last one of its table, and frees the bill of the table. */
      afterBill({ invoiceId, respNum, invNum_pass = respNum }: { invoiceId: number; respNum?: string; invNum_pass?: string }) {
        const left = seat()
        tables.sit(null)
        remember(Number(invoiceId), invNum_pass ?? '', left)
      },
      lastBilled: (id: number) => (billed?.billId === Number(id) ? billed : undefined),
      printInfo: (invoiceNo: string) => (billed && billed.invNo === invoiceNo ? dineInfo(billed) : undefined),
      kotLabel: () => tableLine(openSeat()),
      canHold: (holdKey?: string) => seating.canHold(holdKey),
      holdFields: () => structuredClone(openSeat()) ?? {},
      onResume: (entry: Parameters<typeof seatOf>[0]) => tables.sit(seatOf(entry)),
      afterHold() {
        leaveGuests()
        tables.sit(null)
        openFloor()
      },
      async backToFloor() {
        openFloor()
        await dining.load()
      },
      showWaiterFor: ({ id }: Known, party?: Party) => seatGuests(id, party),
      /** Seats the bill at this table, and asks for the waiter. */
      async startOnTable(id: number, party?: Party) {
        if (!dining.isAvailable) await dining.first() // once the tables are known, the bill has its own at once
        const row = rowOf({ id }, party)
        const isThere = seat()?.tableId === row?.table.id && seat()?.partyNo === row?.party
        if (row && !isThere) tables.sit({ ...seatAt(row, null), ...(guests() && { soSync: guests() }) })
        return seatGuests(id, party)
      },
      async openHoldKey(holdKey: string) {
        await toTables()
        await seating.openOrder(holdKey)
      },
      refreshBar: () => bill.change({ seat: seat() && { ...seat()! } }),
      partyLabel: (table: { table_name: string }, party?: Party) => labelOf(dining.now, table, partyOf(party)),
      pricePerItem: () => dining.extraOn(bill.now),
    },
    PosPayLater: {
      onAccountingShown() {}, // the payment popup itself shows the buttons for its bill
      afterAccounting: (billId: number) => freeTable(Number(billId)),
      collect: (unpaid: PartyRow['bill'], label: string) => unpaid?.bill_id && askToCollect({ label, amount: unpaid.total, bill: unpaid }, bill),
      armAutoLater: () => counter().later.printNextUnpaid(60_000),
      cancelAutoLater: () => counter().later.printNextUnpaid(0),
    },
    TableQrPos: {
      isPending: isVisitPending,
      isLinked: () => guests() !== undefined,
      tableId: () => (guests() ? seat()!.tableId : undefined),
      partyNo: () => (guests() ? seat()!.partyNo : undefined),
      pin: () => pinOf(guests()?.visitId),
      openVisit: (table: Known, party?: Party) => withRow(table, party, async row => (await openForPhones(row)) && openFloor()),
      /** Puts the guests' order on the bill, unless it is there already, and asks for their waiter. */
      pickVisit: (given: TableVisit, table: Known) =>
        withRow(table, given.party_no, async row => {
          const visit = { ...given, visit_id: Number(given.visit_id), so_mas_id: Number(given.so_mas_id) } // servers may give ids as texts
          const isHere = await serving(async () => guests()?.visitId === visit.visit_id || serveGuests(bill, { ...row, visit }))
          if (isHere) await seatGuests(row.table.id, row.party)
          else if (!visit.so_mas_id || bill.now.lines.length === 0) openFloor()
        }),
      holdFields: () => (guests() ? { soSync: structuredClone(guests()) } : {}),
      afterHold: leaveGuests,
      beforeResume(entry: Parameters<typeof seatOf>[0]) {
        const seat = seatOf(entry)
        const { soMasId: salesOrder, visitId: tableVisit } = seat?.soSync ?? {}
        if (!tableVisit) return
        wasInclusive = bill.now.inclusive
        bill.change({ seat, origins: { ...bill.now.origins, salesOrder, tableVisit }, ...priced(true) }) // guests read prices with GST
      },
    },
  })
}
