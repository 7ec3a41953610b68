// The database of the app in which staff record their days, as far as Nivra reads it.
import type { Database } from '../src/books/database.ts'
import { takeAttendance, takeEmployees } from '../src/server/staff-app.ts'
import { addDays, today, weekday } from '../src/toolkit/rules/calendar.ts'

const people = [
  ['E101', 'Abdul Rahiman Khan', 21_000, 1],
  ['E102', 'Anitha Devadiga', 650, 2],
  ['E103', 'Basavaraj Chikkanagoudar', 850, 2],
  ['E104', 'Deepika Poojary', 18_500, 1],
] as const

function nodes() {
  const now = today(new Date())
  const employees = people.map(([employeeId, employeeName, salary, salaryType], place) => [
    `-k${place}`,
    { employeeId, employeeName, address: 'Mysuru', barcodeAddress: '', phone: `98860200${place + 10}`, salary, salaryType },
  ])
  const days = Array.from({ length: 40 }, (_, ago) => addDays(now, -ago)).filter(day => weekday(day) !== 0)
  const attendance = days.flatMap(date =>
    people.flatMap(([employeeId], place) => {
      const late = (Number(date.slice(8)) + place) % 9 === 0 ? 25 : 0
      if ((Number(date.slice(8)) * 3 + place) % 17 === 0) return []
      const sessions = [{ in: late ? '09:25' : '09:00', out: '13:00' }, date === now ? { in: '13:45' } : { in: '13:45', out: '18:00' }]
      const day = { employeeId, date, finished: date !== now, lastOutsideAt: '13:00', lateMinutes: late, totalWorkSeconds: 29_700, totalOutsideSeconds: 2_700 }
      return [[`-${employeeId}${date}`, { ...day, sessions }]]
    }),
  )
  return { employees: Object.fromEntries(employees), attendance: Object.fromEntries(attendance) }
}

/** What the database replies under `staff-app/`. Under `empty/` it has no data, and under `closed/` nobody may read. Undefined for other paths. */
export function staffDatabase(path: string): { status: number; answer: unknown } | undefined {
  const [, place, node] = /^staff-app\/(?:(empty|closed)\/)?(employees|attendance)\.json$/.exec(path) ?? []
  if (!node) return
  if (place === 'closed') return { status: 401, answer: { error: 'Permission denied' } }
  return { status: 200, answer: place === 'empty' ? null : nodes()[node as 'employees' | 'attendance'] }
}

/** Saves what the practice company has taken over from the app. */
export async function seedStaff(db: Database) {
  const { employees, attendance } = nodes()
  await takeEmployees(db, employees)
  await takeAttendance(db, attendance)
}
