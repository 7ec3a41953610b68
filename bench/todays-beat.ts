// Measures the day's page of a salesman with 300 customers on his beat.
import { today } from '../src/toolkit/rules/calendar.ts'
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

/**
 * Times the day's page of one salesman until its first customer shows. Before each opening, plan
 * makes sure that the books have a beat with its schedule and its customers, outside the measured
 * time.
 */
const shops = 300

async function plan({ cloud }: Trial) {
  const db = cloud.books()
  // Finds the beat by its name, so repeated goes don't add a second one.
  if ((await db.query("SELECT id FROM beat_mas WHERE beat_name = 'Long road'")).length > 0) return
  const salesman_id = 1
  const beat_id = await db.insert('beat_mas', { beat_name: 'Long road', area: '', salesman_id, frequency: 1, active_stat: 1, remarks: '' })
  // Names all seven weekdays and starts today, so the beat doesn't depend on the day of the
  // measuring.
  const line = { place: 0, freq_type: 1, week_days: '0,1,2,3,4,5,6', month_day: 1, salesman_id: 0, start_date: today(new Date()), active_stat: 1 }
  await db.insert('beat_schedule', { beat_id, ...line })
  const customers = await db.query<{ id: number }>('SELECT id FROM cus_mas WHERE cus_cat = 0 AND id > 1000 ORDER BY id LIMIT ?', shops)
  // The places run from 0 to 299, in the order of the customer ids.
  for (const [place, { id }] of customers.entries()) await db.insert('beat_cus', { beat_id, cus_id: id, place })
}

export const longBeat = (large: Trial, blank: NonNullable<Row['against']>): Row[] => [
  {
    what: `Opening beat_today until its first customer, a beat of ${shops}`,
    async go() {
      await plan(large)
      return large.opens('beat_today?salesman=1', '.shop-row')
    },
    against: blank,
    limit: 3,
  },
]
