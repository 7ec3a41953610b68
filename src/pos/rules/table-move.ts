// Moves the order on the bill to another table, which the user taps on the floor.
import type { Seat } from '../../billing/rules/sales-invoice.ts'
import { html } from '../../toolkit/rules/html.ts'
import { itemsText, labelOf, partyAt, seatAt, type TableRows } from './floor.ts'
import type { Ways } from './seating.ts'

/**
 * Returns functions that move the order on the bill to another table. Call `begin()` first, and then `to(tableId)` with the new table. If another order has
 * taken the table of the order on the bill, call `findPlace()` instead of `begin()`. `rowsOf`: must return who sits at a table.
 */
export function tableMove(ways: Ways, rowsOf: (tableId: number) => TableRows | undefined) {
  let source: Seat | undefined
  const isMoving = () => source !== undefined
  /** The move that is being saved. */
  let arriving: { from: Seat; to: Seat; tellKitchen: () => Promise<unknown> } | undefined
  function arrive(from: Seat, to: Seat) {
    ways.sit(to)
    arriving = { from, to, tellKitchen: ways.moved(from, to) }
  }

  return {
    /** The order's old seat while the user chooses. */
    get source() {
      return source
    },
    /** Shows the floor, or tells the user why the order can't move. Does nothing without a table, or for guests who order by phone. */
    async begin() {
      const { seat, lines, isSaved } = ways.desk()
      if (isSaved) return ways.say('Invoice already generated', 'A table can be shifted only before the invoice is generated.')
      if (!seat || seat.soSync) return
      if (lines === 0) return ways.say('Nothing to shift', 'This bill has no items yet. Use Change to pick another table.')
      source = seat
      ways.show(true)
    },
    /** Ends the move: the order stays at its table. */
    end: () => void (source = undefined),

    /** Moves the order to this table once the user agrees. */
    async to(tableId: number) {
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
          'warning',
        )
      const row = partyAt(ways.floor(), rows, rows.isTaken ? rows.next : 1)
      const to = { ...seatAt(row, null), waiterId: from.waiterId, waiterName: from.waiterName }
      const text = html`The whole order (${itemsText(ways.desk().lines)}, with the KOTs already sent) moves to ${to.tableName}.<br>${from.tableName} becomes free.`
      if ((await ways.choose({ title: `Shift ${from.tableName} → ${to.tableName}?`, text, yes: 'Shift', no: 'Cancel' })) !== 'yes') return
      source = undefined
      arrive(from, to)
      const isHeld = await ways.hold()
      const { to: reached, tellKitchen } = arriving! // another party of the table, if this one was taken meanwhile
      arriving = undefined
      if (isHeld) return void tellKitchen() // the user goes on meanwhile: printers need seconds
      const goesOn = isMoving() // the new table was taken meanwhile, and the user is choosing another one
      if (goesOn) source = from // before the order goes back to its seat: the floor is drawn then, and names this table
      if (ways.desk().seat === reached) ways.sit(from) // else another counter's version of the order has come, with its own table
      if (!goesOn) ways.show(false)
    },

    /** Asks for another place, because another order has the table. `why`: the server's words. True when the order has one at once. The lines stay on the bill. */
    async findPlace(why?: string) {
      const { seat } = ways.desk()
      if (!seat) return false
      await ways.load()
      const rows = rowsOf(seat.tableId)
      const { multi_party } = ways.floor()
      const next = rows && multi_party ? labelOf(ways.floor(), rows.table, rows.next) : undefined
      const text = html`${why || 'This table already has an order. Pick another table.'}<br>Nothing was sent to the kitchen, and your items are still here.`
      const answer = await ways.choose({
        title: 'Table busy',
        text,
        yes: next ? `Seat them as ${next}` : 'Pick another table',
        other: next && 'Another table',
        no: 'Cancel',
      })
      if (answer === 'yes' && next) {
        const another = { ...seat, partyNo: rows!.next, tableName: next }
        if (arriving) arrive(arriving.from, another)
        else ways.sit(another)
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
