// Seats the bill at the table of guests whose phone order was converted to a bill on another page.
import type { SaleBill } from '../../billing/page/sale.ts'
import { floorRows, partyAt } from '../rules/floor.ts'
import { dining } from './dining.ts'
import { floor } from './floor.ts'
import { linkToGuests } from './guests.ts'
import { takeStoredVisit } from './leave-visit.ts'
import { mode } from './mode.ts'
import { seating } from './tables.ts'

let visit = takeStoredVisit()
/** True until the bill is at its table. Its waiter may still be chosen then. */
export const isVisitPending = () => visit !== undefined

/**
 * If another page has sent guests' phone order here to be billed, seats the bill at their table and asks for the waiter. If the guests' order is on hold, opens
 * that order instead. Does nothing for any other bill.
 */
export async function takeVisit(bill: SaleBill) {
  if (!visit) return
  const { hold_key, so_mas_id, visit_id, table_id, party_no } = visit
  try {
    await Promise.all([dining.first(), bill.opening])
    const isOver = !hold_key && bill.now.origins.salesOrder !== so_mas_id // billed or cancelled meanwhile
    if (isOver) return void (mode.isOn && bill.now.lines.length === 0 && dining.isAvailable && floor.open())
    if (!mode.enter({ remember: false })) return
    if (hold_key) return await seating.openOrder(hold_key)
    const rows = floorRows(dining.now).find(({ table }) => table.id === table_id)
    if (!rows) return
    linkToGuests(bill, partyAt(dining.now, rows, party_no || 1), visit_id, so_mas_id)
    void seating.seatGuests(rows.table.id, party_no || 1)
  } finally {
    visit = undefined
  }
}
