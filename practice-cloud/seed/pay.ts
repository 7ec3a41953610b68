// Three months of wages for forty people, with their salary structures, and with money that some of them ask for.
import { saveAdvance } from '../../src/books/advances.ts'
import { rebook } from '../../src/books/balances.ts'
import type { Database } from '../../src/books/database.ts'
import { heads } from '../../src/books/heads.ts'
import { payWages, recoverAdvance, saveWages, wagesOn } from '../../src/books/payroll.ts'
import { clearanceOf } from '../../src/hr/rules/exits.ts'
import { filledMarkup } from '../../src/hr/rules/letters.ts'
import { firstSettings } from '../../src/hr/rules/settings.ts'
import { letterValues } from '../../src/server/hr-letters.ts'
import { salarySheet } from '../../src/server/hr-pay.ts'
import { addDays, addMonths, eachDay, monthEnd, monthStart, nearest, today, weekday } from '../../src/toolkit/rules/calendar.ts'

/**
 * Builds the payroll history of the staff that is already in `emp_profile`. Salary structures,
 * personal numbers, early attendance and one advance come first; then each month's salary sheet is
 * worked out from the database, saved as wages and mostly paid. After that come the papers around
 * it: an exit, a letter, claims and a new request for an advance. The order matters, as the sheets
 * are worked out from what has been written before them.
 */
export async function seedHrPay(db: Database) {
  const now = today(new Date())
  // The first day of the month three months back, and so the start of the oldest month that is
  // paid below.
  const first = addMonths(monthStart(now), -3)
  const staff = await db.query<{ emp_id: number; emp_name: string; wage_rate: number; doj: string }>(
    'SELECT p.emp_id, e.emp_name, p.wage_rate, p.doj FROM emp_profile p JOIN emp_mas e ON e.id = p.emp_id ORDER BY p.emp_id',
  )
  for (const { emp_id, wage_rate, doj } of staff) {
    // Basic pay is the wage divided by 1.4, rounded to a whole hundred. The allowance takes three
    // quarters of the rest, and `special_allow` what is then left, so the parts add up to the
    // wage: 21,000 gives 15,000, 4,500 and 1,500.
    const basic = Math.round(wage_rate / 140) * 100
    await db.insert('harlo_salary_struct', {
      emp_id,
      eff_from: nearest(doj, '', first),
      basic,
      hra: Math.round((wage_rate - basic) * 0.75),
      pf_applicable: 1,
      esi_applicable: 1,
      pt_applicable: 1,
      special_allow: wage_rate - basic - Math.round((wage_rate - basic) * 0.75),
    })
  }
  // Leaves every ninth person, from the fifth on, without these details, so that screens have gaps
  // to show. For the others each number grows with the place in the list, which keeps them
  // distinct; the second person gets the PAN ABCPL1037G.
  for (const [place, { emp_id }] of staff.entries())
    if (place % 9 !== 4)
      await db.update(
        'emp_profile',
        { emp_id },
        {
          pan_no: `ABCP${'KLMNR'[place % 5]}${1000 + place * 37}${'FGHJT'[place % 5]}`,
          aadhaar_no: String(400_011_112_222 + place * 7_919),
          uan_no: String(100_900_400_000 + place * 53),
          esi_no: place % 7 === 5 ? '' : String(5_300_140_000 + place * 19),
          bank_name: 'Karnataka Bank',
          bank_acc: String(4_412_500_100_000 + place * 101),
          bank_ifsc: 'KARB0000441',
        },
      )
  // Attendance from last month on is in `days.ts`. Before that nearly everybody came every day.
  for (const [place, { emp_id }] of staff.entries())
    for (const [count, att_date] of eachDay(first, addDays(addMonths(first, 2), -1)).entries())
      if (weekday(att_date) !== 0 && (place * 31 + count * 17) % 53 !== 0)
        await db.insert('harlo_attendance', {
          emp_id,
          att_date,
          clock_in: `${att_date} 08:55:00`,
          clock_out: `${att_date} 18:05:00`,
          in_src: 'Desktop',
          out_src: 'Desktop',
        })

  // Takes the first employee with exactly this name, and throws if there is none, so the names
  // used below must match the staff list.
  const idOf = (name: string) => staff.find(({ emp_name }) => emp_name === name)!.emp_id
  const driver = idOf('Raju Poojary')
  // The tenth of the oldest month, before any wages are saved.
  const given = addDays(first, 9)
  // The id that comes back links the money paid out to the request below, which is for the same
  // amount and dated two days earlier.
  const adv_pay_id = await rebook(db, 'employeeAdvance', null, () =>
    saveAdvance(db, null, {
      adv_date: given,
      per_sub_id: heads.employeeAdvance,
      cus_id: driver,
      in_cash: 10_000,
      in_bank: 0,
      description: 'Roof of the house',
    }),
  )
  // Shared by the request whose advance was paid out and by the one claim that has a payment
  // reference.
  const said = { status: 3, approver_name: 'Vikram Shetty' }
  await db.insert('harlo_adv_req', {
    emp_id: driver,
    req_date: addDays(given, -2),
    amount: 10_000,
    recover_months: 4,
    reason: 'Roof of the house',
    adv_pay_id,
    ...said,
  })

  // From the oldest month to the newest: what is recovered from an advance in one month has to be
  // booked before the next sheet is worked out.
  for (const ago of [3, 2, 1]) {
    const day = monthEnd(addMonths(monthStart(now), -ago))
    const { rows } = await salarySheet(db, day.slice(0, 7))
    // The sheet and the wages table name things differently: `pt` goes into `other_pf`, and `net`
    // into `net_wages`.
    for (const { emp_id, gross: gross_salary, pf, esi, lwf, pt: other_pf, rfd, net: net_wages } of rows) {
      const wages = { emp_id, gross_salary, pf, esi, lwf, other_pf, rfd, net_wages, pays_for: day.slice(0, 7) }
      // Each employee's wages are booked separately. The id isn't taken from `saveWages`, so the
      // row is looked up again by day and employee.
      await rebook(db, 'payroll', null, async () => {
        await saveWages(db, day, [wages], 3)
        return (await wagesOn(db, day)).find(row => row.emp_id === emp_id)!.id
      })
      // Comes before the `continue` below, so a recovery counts even where the wages are still
      // unpaid.
      if (rfd > 0) await recoverAdvance(db, emp_id, rfd)
      if (ago === 1 && emp_id % 13 === 0) continue // a few wages are still unpaid
      const paid = { in_cash: 0, in_bank: wages.net_wages, org_bank_id: 1, created_usr: 3 }
      // Nothing is paid where deductions have eaten up the whole wage.
      if (wages.net_wages > 0) await payWages(db, { emp_id, payroll_date: day, entry_date: nearest(addDays(day, 1), '', now), ...paid })
    }
  }

  // One employee is leaving.
  const leaver = await db.query<{ emp_id: number }>("SELECT emp_id FROM emp_profile WHERE emp_stat = '2'")
  // The standard list of tasks with the first two ticked off, so the exit is shown half way. It is
  // stored as JSON text.
  const tasks = clearanceOf([], firstSettings).map((item, place) => ({ ...item, done: place < 2 ? 1 : 0 }))
  for (const { emp_id } of leaver) {
    // Eleven days ago with thirty days of notice, so the last working day is nineteen days from
    // now.
    const resign_date = addDays(now, -11)
    await db.insert('harlo_exit', {
      emp_id,
      exit_type: 'resignation',
      status: '1',
      resign_date,
      notice_days: 30,
      lwd: addDays(resign_date, 30),
      reason: 'Work abroad',
      clearance: JSON.stringify(tasks),
    })
  }
  const [appointment] = await db.query<{ body: string; subject: string }>("SELECT subject, body FROM harlo_letter_tpl WHERE tpl_type = 'appointment'")
  // `org_name` comes last and replaces the name that `letterValues` may have found: this letter is
  // an old one.
  const known = { ...(await letterValues(db, idOf('Deepika Poojary'))), org_name: 'Green Valley Stores' }
  // The body is stored with its values already filled in, so a later change of the template
  // doesn't touch it. The template for appointments must exist.
  await db.insert('harlo_letter', {
    emp_id: idOf('Deepika Poojary'),
    letter_no: 'HR/OLD/014',
    letter_type: 'appointment',
    letter_date: addMonths(first, -6),
    subject: appointment!.subject,
    body: filledMarkup(appointment!.body, known),
  })

  // Without `more` no status is given, and the row starts with the table's default.
  const claim = (name: string, ago: number, category: string, amount: number, descr: string, more = {}) =>
    db.insert('harlo_claim', { emp_id: idOf(name), claim_date: addDays(now, -ago), category, amount, descr, ...more })
  await claim('Harish Kulal', 40, 'Fuel', 1_840, 'Two trips to Udupi', { ...said, paid_ref: 'EXP-118' })
  await claim('Deepika Poojary', 6, 'Travel', 320, 'Auto to the bank and back')
  await claim('Lokesh Naik', 4, 'Fuel', 1_260.5, 'Delivery to Puttur')
  await claim('Rohan Pinto', 12, 'Office supplies', 475, 'Rolls for the card machine', { status: 1, approver_name: 'Vikram Shetty' })
  await db.insert('harlo_adv_req', { emp_id: idOf('Sowmya Rao'), req_date: addDays(now, -2), amount: 15_000, recover_months: 5, reason: 'School fees' })
}
