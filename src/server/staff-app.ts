// Takes in employees and days from the app in which staff record their days.
import type { Database } from '../books/database.ts'
import { addDays, type Day, isDay, monthEnd } from '../toolkit/rules/calendar.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { seesWages } from './menus.ts'
import { columns } from './tables.ts'

interface Session {
  in?: string
  out?: string
}

const colours = { Absent: '#DF4661', Partial: '#99badd', Present: '#009B77', late: '#F0E2B6' }
const minutes = (seconds: unknown) => Math.floor((Number(seconds) || 0) / 60)
const records = (node: unknown): Request[] => {
  if (typeof node !== 'object' || node === null) throw new Refusal('These records can not be read')
  return Object.values(node).filter(record => typeof record === 'object' && record !== null)
}
const text = (value: unknown) => String(value ?? '')
/** Returns the end of a day, to look up to it: other programs on the same books also write the time into a date. So an index on the date still finds its rows. */
const lastMoment = (day: string) => `${day} 23:59:59`

/** Replaces all stored employees of the staff app with those that the app has sent. */
export async function takeEmployees(db: Database, employees: unknown) {
  const found = records(employees)
  await db.remove('employee_mas', {})
  for (const { employeeId, employeeName, address, barcodeAddress, phone, salary, salaryType } of found)
    await db.insert('employee_mas', {
      employeeId: text(employeeId),
      employeeName: text(employeeName),
      address: text(address),
      barcodeAddress: text(barcodeAddress),
      phone: text(phone),
      salary: Number(salary) || 0,
      salaryType: Number(salaryType) || 0,
    })
}
const dayOf = (record: Request) => {
  const sessions: Session[] = records(Object(record.sessions)) // a list with gaps comes as a record, or with null in the gaps
  return {
    employee_id: text(record.employeeId),
    date: text(record.date),
    finished: record.finished ? 1 : 0,
    last_outside_at: text(record.lastOutsideAt),
    late_minutes: Number(record.lateMinutes) || 0,
    total_work_minutes: minutes(record.totalWorkSeconds),
    total_outside_minutes: minutes(record.totalOutsideSeconds),
    in_time: text(sessions[0]?.in),
    out_time: text(sessions.at(-1)?.out),
    sessions: JSON.stringify(sessions),
  }
}
const keyOf = ({ employee_id, date }: Pick<ReturnType<typeof dayOf>, 'employee_id' | 'date'>) => `${date} ${employee_id}`

/**
 * Saves the days of attendance that the staff app has sent. They replace stored days of the same employee and date. All other days stay. The app sends all days
 * since its first, so the table is written anew: a query for each day would take minutes.
 */
export async function takeAttendance(db: Database, attendance: unknown) {
  const days = records(attendance).map(dayOf)
  const sent = new Map(days.flatMap(day => (day.date ? [[keyOf(day), day]] : []))) // without a date it is in no list, and some databases refuse it
  const others = (await db.find('attendance_mas', {})).filter(day => !sent.has(keyOf(day)))
  await db.remove('attendance_mas', {})
  await db.insertAll('attendance_mas', [...others, ...sent.values()])
}

export const staffApp: Subsystem = {
  tables: {
    employee_mas: columns({ whole: 'salaryType', money: 'salary', text: 'employeeId employeeName address barcodeAddress phone' }),
    attendance_mas: columns({
      entered: true,
      whole: 'finished late_minutes total_work_minutes total_outside_minutes',
      text: 'employee_id date last_outside_at in_time out_time sessions',
    }),
  },
  indexes: { attendance_mas: ['date'] },

  answers: {
    async getEmployees_desk(_request, { db, user }) {
      const all = await db.query('SELECT * FROM employee_mas WHERE del_flag = 0 ORDER BY id')
      const isWhole = await seesWages(db, user)
      return done(isWhole ? all : all.map(one => ({ ...one, phone: '', address: '', barcodeAddress: '', salary: 0 })))
    },
    async importEmployeesFromFirebase_desk({ employees }, { db }) {
      await takeEmployees(db, employees)
      return { ...done(), message: 'Employees imported successfully' }
    },
    async importAttendanceFromFirebase_desk({ attendance }, { db }) {
      await takeAttendance(db, attendance)
      return { ...done(), message: 'Attendance imported successfully' }
    },
    async getAttendanceByDate_desk({ selectedDate }, { db }) {
      const rows = await db.query<Request>(
        `SELECT e.employeeId, e.employeeName, a.* FROM employee_mas e LEFT JOIN attendance_mas a ON a.employee_id = e.employeeId AND a.date BETWEEN ? AND ? AND a.del_flag = 0
         WHERE e.del_flag = 0 ORDER BY e.employeeId`,
        text(selectedDate),
        lastMoment(text(selectedDate)),
      )
      return done(
        rows.map(({ employeeId, employeeName, in_time, out_time, total_work_minutes, total_outside_minutes, late_minutes, finished, sessions }) => {
          const status = !in_time && !out_time ? 'Absent' : finished ? 'Present' : 'Partial'
          return {
            employeeId,
            employeeName,
            inTime: in_time || '-',
            outTime: out_time || '-',
            totalWorkMinutes: total_work_minutes ?? 0,
            totalOutsideMinutes: total_outside_minutes ?? 0,
            lateMinutes: late_minutes ?? 0,
            sessions: JSON.parse(sessions || '[]'),
            status,
            rowColor: colours[status],
            latec: late_minutes > 0 ? colours.late : '',
          }
        }),
      )
    },
    async getMonthlyAttendance_desk({ employeeId, month, year }, { db }) {
      const first = `${String(year).padStart(4, '0')}-${String(month).padStart(2, '0')}-01`
      if (!isDay(first)) throw new Refusal('Which month?')
      const found = await db.query<Request>(
        'SELECT date, in_time, out_time, finished FROM attendance_mas WHERE employee_id = ? AND date BETWEEN ? AND ? AND del_flag = 0 ORDER BY date',
        text(employeeId),
        first,
        lastMoment(monthEnd(first)),
      )
      const rows = []
      for (let date: Day = first; date <= monthEnd(first); date = addDays(date, 1))
        rows.push({ in_time: null, out_time: null, finished: 0, ...found.find(row => String(row.date).slice(0, 10) === date), date })
      return done(rows)
    },
  },
}
