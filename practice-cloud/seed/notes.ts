// Notes that the people of the practice companies have left each other.
import type { Database } from '../../src/books/database.ts'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'

export async function seedStickyNotes(db: Database) {
  for (const [by, ago, notes, tasks] of first) {
    const sticky_id = await db.insert('sticky_mas', { created_usr: by, stick_date: addDays(today(new Date()), -ago), notes })
    for (const [user_id, task_status] of Object.entries(tasks)) await db.insert('sticky_task', { sticky_id, user_id: Number(user_id), task_status })
  }
}

const [asha, bharat, chitra, dev, esha, farid] = [1, 2, 3, 4, 5, 6]
/** Who wrote a note, how many days ago, and how far each user is with it. */
const first: [by: number, ago: number, notes: string, tasks: Record<number, number>][] = [
  [chitra, 9, 'Vendor agreement with Konkan Foods ends on the 31st. Ask for the new rates.', { [chitra]: 2 }],
  [asha, 4, 'Lock the godown shutter from inside, the outer lock sticks.', { [bharat]: 1, [esha]: 2 }],
  [bharat, 1, 'Call Hotel Mayura about the unpaid November bills.', { [asha]: 0, [chitra]: 1 }],
  [
    asha,
    0,
    `Stock taking on Sunday at 8.
Rice, dal and oil first: count the open sacks too, and write the batch beside each figure. Whoever finds a damaged pack puts it on the shelf by the door and notes it here, so that we can claim it from the supplier on Monday.`,
    { [asha]: 0, [bharat]: 0, [chitra]: 0, [dev]: 0, [esha]: 0, [farid]: 0 },
  ],
]
