// Measures HR in a company with many employees: attendance, reports, the search and pay slips.
import type { KeyInput } from 'puppeteer-core'
import { type Payslip, payslipPage } from '../src/hr/rules/papers.ts'
import { addMonths, monthStart, today } from '../src/toolkit/rules/calendar.ts'
import type { Row } from './bench.ts'
import { emptyPdfOf } from './paper.ts'
import { answerOf, atCloud } from './road.ts'
import { openTrial, type Trial } from './trial.ts'

/**
 * One company serves all the rows here. It only grows: a row that asks for 40 employees after
 * another asked for 500 gets the 500.
 */
let opened: Promise<Trial> | undefined

/** Opens the company, and adds employees until there are so many. */
async function company(many: number) {
  const trial = await (opened ??= openTrial({ company: 'NIVRA2' }))
  const db = trial.cloud.books()
  // Reads the names anew on each call, so that their count shows how many employees are still to
  // be added. If there are enough, the loop doesn't run.
  const names = (await db.query<{ emp_name: string }>('SELECT emp_name FROM emp_mas')).map(({ emp_name }) => emp_name.split(' '))
  for (let at = names.length; at < many; at++) {
    // Mixes first and last names of those read, and the number at the end keeps each name
    // different. If 40 were read, employee 41 takes the first name of entry 1 and the last name of
    // entry 7, as 287 leaves 7 when divided by 40.
    const emp_name = `${names[at % names.length]![0]} ${names[(at * 7) % names.length]!.at(-1)} ${at}`
    const emp_id = await db.insert('emp_mas', { emp_name, phone: String(9_700_000_000 + at), address: 'Mangaluru' })
    // Spreads the employees over departments 1 to 4 and designations 1 to 7.
    await db.insert('emp_profile', { emp_id, emp_code: `GV${at}`, dept_id: (at % 4) + 1, desig_id: (at % 7) + 1, emp_stat: '1' })
  }
  return trial
}

/** Opens a small screen of HR, from which other screens are reached. */
async function inHr(many: number) {
  const trial = await company(many)
  await trial.page.bringToFront()
  await trial.page.goto(`${trial.origin}/hr_org?tab=dept`)
  await trial.page.waitForSelector('tr[data-rk]')
  return trial
}

const register: Row = {
  what: 'From a press in the navigation of HR until the first row of hr_attendance, 500 employees',
  async go() {
    const { page, leads } = await inHr(500)
    // With the link in focus, Enter follows it as a user of the keyboard would, and the time runs
    // from that key.
    await page.focus('nav a[href="/hr_attendance"]')
    return leads('Enter', 'tr[data-rk]')
  },
  limit: 100, // in milliseconds: a blank page, which waits for no answer, is no fair comparison
}

const ym = today(new Date()).slice(0, 7)
/** Clicks `press`, and returns the milliseconds until `rows` are there. */
const drawn = ({ page }: Trial, press: string, rows: string) =>
  page.evaluate(
    (press, rows) =>
      new Promise<number>(done => {
        const from = performance.now()
        // Watches before the click, so that rows drawn at once aren't missed. `rows` must not
        // match anything beforehand, or the first change of the page would end the measurement.
        // Clock and observer both run in the page, which keeps the way to the browser out of the
        // time.
        new MutationObserver((_, watcher) => {
          if (!document.querySelector(rows)) return
          watcher.disconnect()
          done(performance.now() - from)
        }).observe(document.body, { childList: true, subtree: true })
        document.querySelector<HTMLElement>(press)!.click()
      }),
    press,
    rows,
  )
/** Measures the cloud's own time for an answer, for which it must work out 15,500 days. */
const cloudsAnswer = (endpoint: string, fields: object) => ({
  what: "the cloud's answer",
  go: async () => (await atCloud(await company(500), endpoint, fields)).took,
})

const month: Row = {
  what: 'The month of hr_attendance until it is drawn, 500 employees',
  async go() {
    const trial = await company(500)
    await trial.opens('hr_attendance', 'tr[data-rk]')
    // The list of the day has `tr[data-rk]` too, so the selector names the muster, which must not
    // be there before the click.
    return drawn(trial, '[data-tab=month]', '.muster tr[data-rk]')
  },
  against: cloudsAnswer('harloAttendanceMonth_desk', { ym, dept_id: '' }),
  limit: 2,
}

const attendance: Row = {
  what: 'The attendance report of hr_reports until its first row, 500 employees',
  async go() {
    const trial = await company(500)
    await trial.opens('hr_reports', '[data-report]')
    return drawn(trial, '[data-report=attendance]', '#report tr[data-rk]')
  },
  against: cloudsAnswer('harloReport_desk', { type: 'attendance', ym }),
  limit: 2,
}

/**
 * Each go takes one key from the front. With 16 goes, the nine characters are typed first and
 * seven Backspaces follow.
 */
const typed = [...'shetty 41'] as KeyInput[]
const search: Row = {
  what: 'A key in the employee search, 5,000 employees',
  async go() {
    const { page, presses } = await company(5000)
    // While the box keeps the focus, the next key goes straight in. Otherwise the page is opened
    // again, outside the measured time.
    if (!(await page.$('#gSearch:focus'))) {
      await inHr(5000)
      await page.click('#gSearch')
    }
    return presses(typed.shift() ?? 'Backspace')
  },
  limit: 16,
  goes: 16,
}

/**
 * Goes to the first of the month before stepping back, since the same day may not exist there: 31
 * March becomes 1 March, then 1 February.
 */
const lastMonth = addMonths(monthStart(today(new Date())), -1).slice(0, 7)
const slip: Row = {
  what: 'A pay slip as a PDF',
  async go() {
    const trial = await company(40)
    const { host, windows, cloud } = trial
    const [{ id } = { id: 1 }] = await cloud.books().query<{ id: number }>("SELECT id FROM emp_mas WHERE emp_name = 'Vikram Shetty'")
    // The slip's data is fetched before the clock starts, so that only the making of the PDF is
    // compared with the empty one.
    const payslip = await answerOf<Payslip>(trial, 'harloPayslip', { emp_id: id, ym: lastMonth })
    await new Promise(done => setTimeout(done, 400)) // a user looks at the slip first
    const from = performance.now()
    await host.ask('harloHtmlToPdf', { html: payslipPage(payslip).text, file_name: 'Payslip' }, windows.main)
    return performance.now() - from
  },
  against: { what: 'an empty PDF of the same browser', go: async () => emptyPdfOf(await company(40)).go() },
  limit: 1.5,
}

const digits = [...'1234567890'] as KeyInput[]
const exit: Row = {
  what: 'A key in an amount of the exit form',
  async go() {
    const trial = await company(40)
    // The form is opened only if its field has lost the focus, so the digits of later goes add to
    // the same amount: ten digits, then Backspaces.
    if (!(await trial.page.$('.exit-form [name=bonus]:focus'))) {
      await trial.opens('hr_exit', 'tr[data-rk]')
      await trial.page.click('tr[data-rk]')
      await trial.page.waitForSelector('.exit-form .net')
      await trial.page.focus('.exit-form [name=bonus]')
    }
    return trial.presses(digits.shift() ?? 'Backspace')
  },
  limit: 16,
  goes: 16,
}

/**
 * The search comes last because it raises the company to 5,000 employees, which would burden the
 * rows that are meant for 500.
 */
export const manyPeople = [register, month, attendance, slip, exit, search]
