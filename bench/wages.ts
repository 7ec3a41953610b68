// Measures the entry of a day's wages in a company with many employees.
import { today } from '../src/toolkit/rules/calendar.ts'
import type { Row } from './bench.ts'
import { answerOf, blankAndAnswers } from './road.ts'
import type { Trial } from './trial.ts'

/** Adds employees until there are so many. */
async function employ({ cloud }: Trial, many: number) {
  const db = cloud.books()
  // Counts first, so that the runs of a benchmark can each call this and only the first one
  // inserts.
  const [{ there }] = (await db.query<{ there: number }>('SELECT COUNT(*) AS there FROM emp_mas')) as [{ there: number }]
  if (there >= many) return
  // Numbering goes on after those already there: with 3 employees and 100 wanted, it adds Worker 4
  // to Worker 100, and the phone numbers stay distinct too.
  await db.query(
    `WITH RECURSIVE n(n) AS (SELECT ${there + 1} UNION ALL SELECT n + 1 FROM n WHERE n < ${many})
       INSERT INTO emp_mas (emp_name, phone) SELECT 'Worker ' || n, 9886000000 + n FROM n RETURNING 1`,
  )
}

export function wagesOfADay(trial: Trial, large: Trial): Row[] {
  const ask = (name: string, args: unknown) => answerOf<{ success?: boolean }>(trial, name, args)
  const date = today(new Date())
  // Raised before each save, so the first run sends 501, the next 502, and no run repeats the
  // wages of the one before.
  let gross = 500
  /** Does work while each answer of the cloud takes 50 ms, and returns the milliseconds. */
  async function far(work: () => Promise<unknown>) {
    // The delay starts before the clock and ends after it is read, so all of the work is slowed
    // and later measurements are not.
    trial.cloud.misbehave('*', 'far')
    const from = performance.now()
    await work()
    const time = performance.now() - from
    trial.cloud.behave()
    return time
  }
  return [
    {
      what: 'Opening payroll until its first box, 100 employees',
      async go() {
        await employ(trial, 100)
        return trial.opens('payroll', '#payrollRows input')
      },
      against: blankAndAnswers(trial),
      limit: 2.5,
    },
    {
      what: 'A key in a wage box, 500 employees',
      async go() {
        await employ(large, 500)
        // Opening and focusing happen once. Later runs type into the same box, and their time
        // holds no page load.
        if (!large.page.url().endsWith('/payroll')) {
          await large.page.goto(`${large.origin}/payroll`)
          await large.page.waitForSelector('#payrollRows input')
          await large.page.focus('#payrollRows input')
        }
        return large.presses('7')
      },
      limit: 16,
      goes: 10,
    },
    {
      what: 'Saving the wages of 100 employees, each answer taking 50 ms',
      async go() {
        await employ(trial, 100)
        gross++
        // With every deduction at 0, net equals gross, so the figures of a row agree with each
        // other.
        const wages = { gross, pf: 0, esi: 0, rfd: 0, lwf: 0, pf2: 0, net: gross }
        // The rows name employees by ids 1 to 100 and by the names that employ gives.
        const rows = Array.from({ length: 100 }, (_, at) => ({ emp_id: at + 1, emp_name: `Worker ${at + 1}`, ...wages }))
        return far(async () => {
          // A refused save could return early and pass for a fast one, so it ends the run instead.
          if (!(await ask('savePayrollDay', { date, rows })).success) throw new Error('The wages were not saved')
        })
      },
      against: { what: 'one answer', go: () => far(() => ask('getPayrollByDate', date)) },
      limit: 12,
    },
  ]
}
