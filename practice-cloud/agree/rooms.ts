/*
 * Runs two grouped queries, one on stays in progress and one on billed stays, and turns each group
 * of more than one into a line of text.
 */
import { BILLED, INSIDE } from '../../src/booking/rules/stay.ts'
import type { Database } from '../../src/books/database.ts'

/** Finds rooms with two guests at once, and invoices that have closed two stays in one room. */
export async function rooms(db: Database) {
  // Grouping by the room's id keeps two rooms with the same number apart.
  const shared = await db.query<{ room_no: string; guests: number }>(
    `SELECT p.room_no, COUNT(*) AS guests FROM hotel_booking k JOIN prod_mas p ON p.id = k.room_id WHERE k.book_stat = ${INSIDE}
     GROUP BY k.room_id, p.room_no HAVING COUNT(*) > 1`,
  )
  // Stays in one room on different invoices are separate groups, and deleted invoices don't count.
  const billed = await db.query<{ room_no: string; inv_num: string; stays: number }>(
    `SELECT p.room_no, i.inv_num, COUNT(*) AS stays FROM hotel_booking k JOIN prod_mas p ON p.id = k.room_id
       JOIN bill_mas i ON i.id = k.bill_id AND i.del_flag = 0 WHERE k.book_stat = ${BILLED}
     GROUP BY k.room_id, p.room_no, i.id, i.inv_num HAVING COUNT(*) > 1`,
  )
  return [
    ...shared.map(({ room_no, guests }) => `Room ${room_no} has ${guests} guests at once`),
    ...billed.map(({ room_no, inv_num, stays }) => `${inv_num} has closed ${stays} stays in room ${room_no}`),
  ]
}
