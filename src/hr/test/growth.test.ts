/*
 * Checks recruitment, goals, training and assets, partly in a browser and partly by calling the
 * rules directly. The browser tests act on a page and then read the tables through `cloud.books`,
 * so they prove what was stored as well as what was shown. They are long because later steps build
 * on earlier ones, such as a return on the issue before it. The tests of the rules pass in small
 * objects and need no page.
 */
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { type Column, cellValue, writtenText } from '../../toolkit/rules/columns.ts'
import { yearsSince } from '../rules/days.ts'
import { wholeRow } from '../rules/entities.ts'
import { cycles, type Goal, growth, payChange, verdict } from '../rules/growth.ts'
import { average, hours, type ReportName, reports, wholeReply } from '../rules/reports.ts'

const [owner, employee] = [1, 8]
const open = (address: string, as: number) => openScreen(address, { company: 'NIVRA2', as })
const says = (page: Page, text: string) => page.waitForSelector(`::-p-text(${text})`)

test('hiring continues where it was cut off: the employee is saved once, and then the candidate is marked', async () => {
  const { page, cloud } = await open('hr_recruitment', owner)
  // Runs twice: first to create the employee, then to go on after the failure. Both times it
  // starts from the candidate's card, as the card is closed in between.
  const hire = async () => {
    await page.locator('[data-candidate] ::-p-text(Veena Lobo)').click()
    await page.waitForSelector('.candidate.show [data-does=hire]')
    await page.click('.candidate [data-does=hire]')
  }
  await hire()
  await page.waitForSelector('.record-popup [name=emp_name]:focus')
  // The form for the new employee has to bring along the candidate's name, phone and pay.
  expect(
    await page.$$eval('.record-popup :is([name=emp_name], [name=phone], [name=ctc_annual])', boxes => boxes.map(box => (box as HTMLInputElement).value)),
  ).toEqual(['Veena Lobo', '9741200464', '252000'])
  // Hiring takes two requests: one saves the employee, the next marks the candidate. Only the
  // second fails, and only once, so the employee exists while the candidate still looks open.
  cloud.misbehave('harloCandidateHired_desk', 'drop', 1)
  await press(page, 'Control+Enter')
  await page.waitForSelector('.say-toast ::-p-text(Not marked as hired)')
  await page.waitForSelector('.candidate', { hidden: true })
  await hire()
  // The second attempt finds the employee saved by the first. Enter accepts this, and only the
  // marking is made up for.
  await page.waitForSelector('.swal2-popup ::-p-text(Already an employee)')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => location.pathname === '/hr_onboarding')
  await says(page, '0 of 4 done')
  const db = cloud.books('NIVRA2')
  // The join goes through the candidate's `emp_id`, so a row comes back only if the candidate is
  // linked to an employee.
  const [candidate] = await db.query("SELECT c.stage, e.emp_name FROM harlo_candidate c JOIN emp_mas e ON e.id = c.emp_id WHERE c.cand_name = 'Veena Lobo'")
  expect(candidate).toEqual({ stage: 'hired', emp_name: 'Veena Lobo' })
  await page.focus('[data-task]')
  await page.keyboard.press('Space')
  await says(page, '1 of 4 done')
  await page.keyboard.press('Tab') // the cursor is still on the first task
  await page.keyboard.press('Space')
  await says(page, '2 of 4 done')
})

test('cycles follow the financial year, the manager’s score decides a review, and a rise is in % of the old pay', () => {
  // The financial year begins in April, so 31 March 2027 still belongs to FY2026-27. The quarters
  // and halves carry the year in which it began, 2026.
  expect(cycles('2027-03-31')).toEqual(['FY2026-27', 'FY2025-26', 'Q1-2026', 'Q2-2026', 'Q3-2026', 'Q4-2026', 'H1-2026', 'H2-2026'])
  expect(cycles('2027-04-01')[0]).toBe('FY2027-28')
  expect(verdict({ self_score: 4.6, mgr_score: 3.4 })).toEqual({ final_score: 3.4, rating_band: 'Meets expectations' })
  // A manager's score of 0 means that there is none yet, so the employee's own score holds.
  expect(verdict({ self_score: 4.6, mgr_score: 0 })).toEqual({ final_score: 4.6, rating_band: 'Outstanding' })
  // 36,000 more on 300,000 is 12 %. With an old pay of 0 there is no percentage, so it is `null`
  // instead of a division by zero.
  expect([payChange({ old_ctc: 300_000, new_ctc: 336_000 }), payChange({ old_ctc: 0, new_ctc: 1 })]).toEqual([{ pct: 12 }, { pct: null }])
})

test('a file of goals has ratings as figures: its stars would all look full', () => {
  const columns = growth.goal.columns({} as never) as Column<Partial<Goal>>[]
  const written = columns.filter(({ name }) => name.endsWith('_rating')).map(column => writtenText(column, { self_rating: 3.5, mgr_rating: 0 }))
  // A rating of 0 is written as a dash, since it means not rated.
  expect(written).toEqual(['3.5', '—'])
})

test('averages are rounded, and years of service are whole', () => {
  // 50 / 3 = 16.67 becomes 17, and zero days give 0 instead of NaN.
  expect([average({ minutes: 50, days: 3 }), average({ minutes: 0, days: 0 }), hours(90)]).toEqual([17, 0, '1.5'])
  // A year counts only from the day after the anniversary: 24 December to 24 December is still 0,
  // one day more is 1.
  expect([yearsSince('2025-12-24', '2026-12-24'), yearsSince('2025-12-23', '2026-12-24')]).toEqual([0, 1])
})

test('reports and lists are whole, also when the server leaves out what is 0 or empty', () => {
  // Even a reply of `null` has to become something whose rows can be read, for each report.
  for (const name of Object.keys(reports) as ReportName[]) expect(reports[name].rows(wholeReply(name, null))).toEqual([])
  const year = { year: 2025, total_exits: 1 }
  // The figures that did arrive are kept; only the absent ones are filled in.
  expect(wholeReply('turnover', year)).toEqual({ ...year, total_joins: 0, attrition_pct: 0, months: [] })
  const birthday = reports.birthdays.columns('2026-12-24').map(column => cellValue(column, { emp_name: 'Asha' }))
  // Columns have to cope with a row that has nothing but a name. None may throw.
  expect(birthday).toEqual(['Asha', '', undefined, '', '—'])
  // The absent `pct` becomes `null`, not 0, which would read as a rise of nothing.
  expect(wholeRow('increment', { id: 1, new_ctc: 240_000 })).toMatchObject({ old_ctc: 0, pct: null, remarks: '' })
})

test('an employee updates a goal, HR enters the results of a training box by box, and issues a laptop and takes it back', async () => {
  const { page, cloud } = await open('hr_performance', employee)
  const db = cloud.books('NIVRA2')
  await page.waitForSelector('#goals tr[data-rk]')
  // An employee may update a goal here but gets no button to add one.
  expect(await page.$('[data-kbd=new]')).toBeNull()
  await page.hover('#goals tr[data-rk]')
  await page.click('#goals tr[data-rk] button')
  await (await page.waitForSelector('.record-popup [name=achieved]:focus'))!.type('All of them') // replaces the old text
  await press(page, 'Control+Enter')
  await says(page, 'All of them')

  // Passing `cloud` on makes this second screen, opened by somebody else, work on the same books
  // that `db` reads.
  const hr = await openScreen('hr_training', { company: 'NIVRA2', as: owner, cloud })
  const score = await hr.page.waitForSelector('.enrolled [name=score]')
  await hr.page.keyboard.press('ArrowDown') // typed too early: everybody's status stays
  await score!.type('8')
  // Leaving the box is what saves it; there is no button for this.
  await hr.page.keyboard.press('Tab')
  await says(hr.page, 'Saved')
  await hr.page.click('[data-does=enrol]')
  await hr.page.waitForSelector('.record-popup.show')
  // With nobody ticked, the form refuses and stays open, so the next lines can go on in it.
  await press(hr.page, 'Control+Enter')
  await says(hr.page, 'Select new employees to enroll')
  await hr.page.locator('.people-to-tick ::-p-text(Abdul Khader)').click()
  await press(hr.page, 'Control+Enter')
  await says(hr.page, '1 enrolled')
  // Four rows in the order of their ids: the first has the score, and its status is unchanged in
  // spite of the ArrowDown.
  expect(await db.query('SELECT attend_status, score FROM harlo_training_emp WHERE training_id = 2 ORDER BY id')).toEqual([
    { attend_status: 'enrolled', score: '8' },
    ...[1, 2, 3].map(() => ({ attend_status: 'enrolled', score: '' })),
  ])

  await hr.page.locator('.enrolled [name=feedback]').click()
  await hr.page.keyboard.type('Quick to learn')
  await press(hr.page, 'Alt+O') // leaves the page with the cursor still in the box
  await hr.page.waitForFunction(() => location.pathname === '/hr_org')
  // The page is left before the box was, so the save may end after the new page is shown; hence
  // the polling. The score of 8 shows that saving the feedback didn't overwrite it.
  await expect.poll(() => db.query("SELECT score FROM harlo_training_emp WHERE feedback = 'Quick to learn'")).toEqual([{ score: '8' }])

  await hr.page.goto(hr.page.url().replace('hr_org', 'hr_assets'))
  // Waits until the form is fully shown, because the next step fills it in at once.
  const button = async (text: string) => {
    await hr.page.locator('tr[data-rk="asset:4"]').hover()
    await hr.page.locator(`tr[data-rk="asset:4"] button ::-p-text(${text})`).click()
    await hr.page.waitForSelector('.record-popup.show')
  }
  await button('Issue')
  await hr.page.select('.record-popup [name=emp_id]', '1')
  await press(hr.page, 'Control+Enter')
  await says(hr.page, 'Asset issued')
  await button('Return')
  await hr.page.select('.record-popup [name=return_cond]', 'damaged')
  await press(hr.page, 'Control+Enter')
  await says(hr.page, 'Asset returned')
  // The condition decides the status: an asset that comes back damaged goes to repair.
  expect(await db.query('SELECT status, cond FROM harlo_asset WHERE id = 4')).toEqual([{ status: 'repair', cond: 'damaged' }])
})
