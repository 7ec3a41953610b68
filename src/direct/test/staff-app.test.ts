import { expect, test } from 'vitest'
import type { Database } from '../../books/database.ts'
import { takeAttendance } from '../../server/staff-app.ts'
import { addDays } from '../../toolkit/rules/calendar.ts'
import { openOwn } from './own.ts'

test('years of attendance are taken in with a few queries; a later import replaces the days that it has, and leaves out records without a day', async () => {
  const { db } = await openOwn({ on: '' })
  let queries = 0
  const counted = new Proxy(db, { get: (its, name: keyof Database) => ++queries && its[name] })
  const years = Array.from({ length: 1000 }, (_, day) => ({ employeeId: 'E1', date: addDays('2024-01-01', day), finished: true }))
  await takeAttendance(counted, years)
  expect(queries).toBeLessThan(10)

  const day = { employeeId: 'E2', date: '2024-01-01', sessions: [{ in: '09:00' }, { out: '17:30' }] }
  await takeAttendance(db, { first: { ...years[0], finished: false }, again: day, twice: day, undated: { employeeId: 'E2' } })
  expect(await db.query('SELECT COUNT(*) AS days, SUM(finished) AS finished, MAX(in_time) AS came, MAX(out_time) AS went FROM attendance_mas')).toEqual([
    { days: 1001, finished: 999, came: '09:00', went: '17:30' },
  ])
})
