// Three beats of the shop's salesman: one that he works every day and is half through, and two for the days to come.
import type { Database } from '../../src/books/database.ts'
import { addDays, indiaClock, today, weekday } from '../../src/toolkit/rules/calendar.ts'

const esha = 5
const shops: Record<number, [lat: number, lng: number]> = {
  1001: [12.3079, 76.6531],
  1002: [12.5223, 76.8958],
  1003: [12.3187, 76.6413],
  1004: [12.2861, 76.6254],
  1005: [11.8711, 75.3704],
  1006: [12.3012, 76.6287],
  1008: [12.3151, 76.6592],
}

const beats = [
  { beat: { beat_name: 'Mysuru Centre', area: 'Mysuru', remarks: 'Shops open at 9' }, customers: [1001, 1003, 1006, 1008, 1004, 1007] },
  { beat: { beat_name: 'Mandya Road', area: 'Mandya', remarks: '' }, customers: [1002, 1004] },
  { beat: { beat_name: 'Malabar Coast', area: 'Kannur', remarks: '' }, customers: [1005, 1002] },
]

export async function seedBeats(db: Database) {
  const now = today(new Date())
  for (const [cus_id, [lat, lng]] of Object.entries(shops)) await db.insert('cus_place', { cus_id: Number(cus_id), lat, lng })
  const schedules = [
    { freq_type: 1, week_days: '0,1,2,3,4,5,6', start_date: addDays(now, -3) },
    {
      freq_type: 2,
      week_days: [2, 4]
        .map(days => weekday(addDays(now, days)))
        .sort()
        .join(),
      start_date: now,
    },
    { freq_type: 3, week_days: String(weekday(addDays(now, 3))), start_date: now },
  ]
  for (const [place, { beat, customers }] of beats.entries()) {
    const made = { frequency: schedules[place]!.freq_type, active_stat: 1, created_usr: 2, create_date: `${addDays(now, -4)} 05:10:00` }
    const beat_id = await db.insert('beat_mas', { ...beat, ...made, salesman_id: esha })
    for (const [place, cus_id] of customers.entries()) await db.insert('beat_cus', { beat_id, cus_id, place })
    await db.insert('beat_schedule', { beat_id, place: 0, month_day: 1, salesman_id: 0, active_stat: 1, ...schedules[place] })
  }

  const visit = (run_id: number, cus_id: number, day: string, from: string, to: string, more: object = {}) => {
    const [lat, lng] = shops[cus_id] ?? [null, null]
    const where = { start_lat: lat && lat + 0.0004, start_lng: lng, start_acc: lat && 35, end_lat: lat && lat + 0.0006, end_lng: lng, end_acc: lat && 140 }
    const when = { check_in: `${day} ${from}`, check_out: `${day} ${to}` }
    return db.insert('beat_visit', { run_id, cus_id, visit_stat: 2, ...when, geo_lat: null, geo_lng: null, ...where, ...more })
  }
  const run = (day: string, more: object) => {
    const [lat, lng] = shops[1001]!
    const start = { start_lat: lat, start_lng: lng, start_acc: 40, end_lat: null, end_lng: null, end_acc: null }
    return db.insert('beat_run', { beat_id: 1, salesman_id: esha, date: day, scheduled: 1, started_at: `${day} 09:05:00`, ...start, ...more })
  }
  const claim = (visit_id: number, cus_id: number, coll_date: string, amount: number, pay_mode: number, ref_no = '') =>
    db.insert('beat_collection', { visit_id, cus_id, coll_date, amount, pay_mode, ref_no })

  const yesterday = addDays(now, -1)
  for (const day of [addDays(now, -3), addDays(now, -2), yesterday]) {
    const id = await run(day, { plan_stat: 2, completed_at: `${day} 13:20:00` })
    await visit(id, 1001, day, '09:10:00', '09:32:00', { no_order_reason: 'Stock still available' })
    const hotel = await visit(id, 1003, day, '09:50:00', '10:25:00')
    await visit(id, 1006, day, '10:40:00', '10:52:00', { no_order_reason: 'Owner not available' })
    await visit(id, 1008, day, '11:05:00', '11:09:00', { visit_stat: 3, notes: 'Shop closed' })
    const market = await visit(id, 1004, day, '12:30:00', '13:15:00', { notes: 'Wants the new price list', end_lat: 12.2921, end_acc: 60 })
    if (day !== yesterday) continue
    const [order] = await db.query<{ id: number }>('SELECT id FROM so_mas WHERE cus_id = 1003 AND inv_date = ?', day)
    await db.update('so_mas', { id: order?.id ?? 0 }, { visit_id: hotel })
    await claim(hotel, 1003, day, 2_000, 2, '635812040017')
    const returned = await db.insert('beat_return', { visit_id: market, cus_id: 1004, req_date: day, inv_ref: '', remarks: 'Two packets were torn' })
    await db.insert('beat_return_det', { return_id: returned, prod_id: 19, qty: 2, reason: 'Damaged' })
  }

  // The salesman's day begins early, but nothing may have happened later than now.
  const clock = indiaClock(new Date()).slice(11, 19)
  const at = (time: string) => (time < clock ? time : clock)
  const id = await run(now, { plan_stat: 1, started_at: `${now} ${at('09:05:00')}` })
  const first = await visit(id, 1001, now, at('09:10:00'), at('09:34:00'), { no_order_reason: 'Will order next visit' })
  await claim(first, 1001, now, 1_500, 1)
  await visit(id, 1003, now, at('09:55:00'), at('10:20:00'), { no_order_reason: 'Stock still available' })
  await visit(id, 1006, now, at('10:31:00'), at('10:33:00'), { visit_stat: 3, notes: 'Closed for the day' })
}
