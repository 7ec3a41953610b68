// Two months of attendance, with the leave and the corrections that follow from it.
import type { Database } from '../../src/books/database.ts'
import { leaveDays } from '../../src/hr/rules/days.ts'
import { nationalHolidays } from '../../src/hr/rules/holidays.ts'
import { addDays, addMonths, type Day, eachDay, indiaTime, monthStart, weekday } from '../../src/toolkit/rules/calendar.ts'
import type { Company } from '../companies.ts'

const two = (number: number) => String(number).padStart(2, '0')
/** Minutes after midnight as a stored time. From 24 hours on it is on the next day. */
const moment = (day: Day, minutes: number) => `${addDays(day, Math.floor(minutes / 1440))} ${two(Math.floor((minutes % 1440) / 60))}:${two(minutes % 60)}:00`

/** Adds attendance. Everybody comes, but for Sundays and a day now and then. */
export async function seedAttendance(db: Database, { code }: Company) {
  const now = indiaTime(new Date())
  const today = now.slice(0, 10)
  const staff = await db.query<{ id: number }>('SELECT id FROM emp_mas WHERE del_flag = 0 ORDER BY id')
  if (code === 'NIVRA2') return seedCompany(db, today, now)
  for (const { id: emp_id } of staff)
    for (let ago = 70; ago >= 0; ago--) {
      const att_date = addDays(today, -ago)
      if (weekday(att_date) === 0 || (ago + emp_id * 5) % 23 === 0) continue
      await db.insert('harlo_attendance', {
        emp_id,
        att_date,
        clock_in: moment(att_date, 540),
        clock_out: moment(att_date, 1140),
        in_src: 'Desktop',
        out_src: 'Desktop',
      })
    }
}

async function seedCompany(db: Database, today: Day, now: string) {
  const staff = await db.query<{ emp_id: number; emp_name: string; shift_id: number; desig_name: string }>(
    `SELECT e.id AS emp_id, e.emp_name, p.shift_id, COALESCE(d.desig_name, '') AS desig_name FROM emp_mas e JOIN emp_profile p ON p.emp_id = e.id
     LEFT JOIN designation_mas d ON d.id = p.desig_id WHERE e.del_flag = 0 ORDER BY e.id`,
  )
  const id = new Map(staff.map(({ emp_id, emp_name }) => [emp_name, emp_id]))
  const year = Number(today.slice(0, 4))
  const holidays = [year, year + 1].flatMap(nationalHolidays)
  for (const holiday of holidays) await db.insert('harlo_holiday', holiday)
  const isFree = (day: Day) => weekday(day) === 0 || holidays.some(({ hol_date }) => hol_date === day)
  const workday = (from: Day, by: number) => {
    let day = from
    while (isFree(day)) day = addDays(day, by)
    return day
  }

  const types = new Map((await db.query<{ id: number; lt_code: string }>('SELECT id, lt_code FROM harlo_leave_type')).map(row => [row.lt_code, row.id]))
  const away = new Map<number, [from: Day, to: Day][]>()
  async function leave(name: string, code: string, from: Day, to: Day, reason: string, status = 1, half_day = 0) {
    const emp_id = id.get(name)!
    const days = leaveDays(from, to, half_day, isFree)
    const days_after = from.slice(0, 4) === to.slice(0, 4) ? 0 : leaveDays(`${to.slice(0, 4)}-01-01`, to, 0, isFree)
    await db.insert('harlo_leave', {
      emp_id,
      lt_id: types.get(code),
      from_date: from,
      to_date: to,
      half_day,
      days,
      days_after,
      reason,
      status,
      created_at: moment(addDays(from < today ? from : today, -3), 620),
      approver_name: status === 0 ? '' : 'Vikram Shetty',
    })
    if (status === 1 && !half_day) away.set(emp_id, [...(away.get(emp_id) ?? []), [from, to]])
  }
  const [lastMonth, next] = [addMonths(monthStart(today), -1), workday(addDays(today, 1), 1)]
  await leave('Rekha Bhat', 'SL', workday(addDays(today, -1), -1), workday(addDays(today, 1), 1), 'Fever')
  await leave('Kiran Rai', 'CL', today, today, 'Brother’s wedding')
  await leave('Asha Kotian', 'EL', workday(addDays(lastMonth, 8), 1), addDays(lastMonth, 14), 'Native place')
  await leave('Raju Poojary', 'LWP', workday(addDays(lastMonth, 17), 1), addDays(lastMonth, 18), 'House work')
  await leave('Usha Kamath', 'CL', workday(addDays(lastMonth, 3), 1), workday(addDays(lastMonth, 3), 1), 'Bank work', 1, 2)
  await leave('Deepika Poojary', 'CL', next, next, 'Sister’s engagement', 0)
  await leave('Venkatasubramanian Krishnamoorthy', 'EL', next, addDays(next, 7), 'Pilgrimage', 0)
  await leave('Mohammed Ashraf', 'SL', workday(today, 1), workday(today, 1), 'Dentist', 0, 1)
  await leave('Jayalakshmi Ammal', 'CL', workday(addDays(next, 2), 1), workday(addDays(next, 2), 1), 'School function', 0)
  await leave('Basavaraj Chikkanagoudar', 'EL', workday(addDays(today, 12), 1), addDays(today, 17), 'Family trip', 0)

  const forgot: [emp_id: number, day: Day, left: string][] = []
  for (const [place, { emp_id, shift_id, desig_name }] of staff.entries())
    for (const [count, att_date] of eachDay(lastMonth, today).entries()) {
      const chance = (place * 31 + count * 17 + place * count) % 97
      if (isFree(att_date) || chance < 3 || away.get(emp_id)?.some(([from, to]) => from <= att_date && to >= att_date)) continue
      if (chance === 3) {
        await db.insert('harlo_attendance', { emp_id, att_date, status: 'OD', by_hand: 1, remarks: 'Bank and tax office' })
        continue
      }
      const start = shift_id === 2 ? 1260 : 540
      const came = start + (chance < 9 ? 11 + chance * 2 : (chance % 20) - 12)
      const left = chance === 9 ? start + 310 : start + 540 + (chance < 13 ? 75 : chance % 12)
      const clock_in = moment(att_date, came)
      const clock_out = moment(att_date, left)
      if (clock_in > now) continue
      const isForgotten = chance === 14
      const isOut = !isForgotten && clock_out <= now
      const on = desig_name === 'Driver' ? { in_src: 'Mobile app', in_addr: 'Bunder, Mangaluru 575001' } : { in_src: 'Desktop' }
      await db.insert('harlo_attendance', { emp_id, att_date, clock_in, ...on, ...(isOut && { clock_out, out_src: on.in_src }) })
      if (isForgotten && att_date < today) forgot.push([emp_id, att_date, moment(att_date, start + 545).slice(11, 16)])
    }
  for (const [place, [emp_id, att_date, req_out]] of forgot.slice(-3).entries())
    await db.insert('harlo_correction', {
      emp_id,
      att_date,
      req_status: 'P',
      req_out,
      created_at: moment(addDays(att_date, 1), 560),
      reason: ['Forgot to punch out', 'The line was down in the evening', 'At a client until the shop had closed'][place]!,
    })
  // Two of the counter change places next week.
  for (const [name, shift] of [['Rohan Pinto', 2] as const, ['Prakash Shenoy', 2] as const])
    for (const roster_date of eachDay(addDays(today, 7), addDays(today, 12)))
      if (weekday(roster_date) !== 0) await db.insert('harlo_roster', { emp_id: id.get(name)!, roster_date, shift_id: shift })
}
