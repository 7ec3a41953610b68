/*
 * Drives the screens for attendance, approvals, leave, holidays and shifts in a real browser,
 * largely by keys. `open` gives each test a page and a `cloud`: the page shows what the user sees,
 * while the cloud holds the stored rows and the log of requests, and can be told to fail at one
 * endpoint. After a step the tests wait for a text, a row or an address, since the screens answer
 * later and a key pressed too early would reach the wrong element. Dates count from today, except
 * in the overnight test, which sets the clock itself.
 */
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { movingClock } from '../../test/moving-clock.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { addDays, type Day, slashedDay, today, weekday } from '../../toolkit/rules/calendar.ts'

const [owner, manager, employee, lead] = [1, 7, 8, 9]
const open = (address: string, as: number) => openScreen(address, { company: 'NIVRA2', as })
const says = (page: Page, text: string) => page.waitForSelector(`::-p-text(${text})`)
const now = today(new Date())
/**
 * The Tuesday of 7 to 13 days ago, so its day is over whenever the test runs. On a Wednesday (3)
 * the remainder is 1, which gives 8 days back; on a Tuesday it is 0, which gives 7.
 */
const tuesday = addDays(now, -((weekday(now) - 2 + 7) % 7) - 7)
const gone = (page: Page) => page.waitForSelector('.record-popup', { hidden: true })

test('a manager filters the day’s register to one employee, marks the day by keys, and finds it in the month', async () => {
  const { page, cloud } = await open('hr_attendance', lead)
  await page.waitForSelector('#register tr[data-rk]')
  const goTo = async (day: Day) => {
    await page.focus('.hr-tools [type=date]')
    await page.keyboard.type(slashedDay(day).replaceAll('/', '')) // while this is typed, the box holds other days
    await page.keyboard.press('Enter')
    // The address alone isn't enough: it may change before the rows of that day are there, and the
    // next step needs a row.
    await page.waitForFunction(date => location.search === `?date=${date}` && document.querySelector('#register tr[data-rk]'), {}, day)
  }
  await goTo(tuesday)
  await page.type('.hr-filters .list-search', 'deepika')
  await page.keyboard.press('Enter') // moves into the list
  await page.waitForSelector('#register tr.current ::-p-text(Deepika Poojary)')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.record-popup :focus')
  await page.select('.record-popup [name=status]', 'OD')
  await page.type('.record-popup [name=remarks]', 'Trade fair')
  await press(page, 'Control+Enter')
  await gone(page)
  await page.waitForSelector('#register .day-mark.OD')
  await page.click('#register tbody input')
  await page.click('#bulk')
  await page.waitForSelector('.record-popup ::-p-text(1 selected)')
  await press(page, 'Control+Enter')
  await gone(page)
  await expect.poll(() => page.$$('#register tbody input:checked')).toEqual([]) // or the next marks would seem to be for one employee
  await goTo(addDays(tuesday, 1))

  await page.click('[data-tab=month]')
  // The cells count days from 0, so the 15th has `data-day="14"`.
  const cell = `button[data-day="${Number(tuesday.slice(8)) - 1}"]`
  // Early in a month the Tuesday lies in the month before. On the 3rd, for example, it is at least
  // 7 days back, so the month is opened by its address instead.
  if (!tuesday.startsWith(now.slice(0, 7))) await page.goto(`${page.url().split('?')[0]}?tab=month&ym=${tuesday.slice(0, 7)}`)
  // `$$` doesn't wait, so her row must be there first; otherwise a month that is still loading
  // would give no marks.
  const marked = await page.waitForSelector(`#muster tr ::-p-text(Deepika Poojary)`).then(() => page.$$(`#muster ${cell} .OD`))
  expect(marked.length).toBeGreaterThan(0)
  // The form starts with Present and without times. Saved like this, it changes the status, and the employee's times stay.
  await marked[0]!.click()
  expect(await page.waitForSelector('.record-popup [name=status]').then(box => box!.evaluate(box => (box as HTMLSelectElement).value))).toBe('P')
  await press(page, 'Control+Enter')
  await gone(page)
  // The row is found by its remark, so this also fails if the second save, which changed only the
  // status, had cleared the remark.
  const stored = await cloud.books('NIVRA2').query("SELECT status, clock_in FROM harlo_attendance WHERE remarks = 'Trade fair' AND del_flag = 0")
  expect(stored).toEqual([{ status: 'P', clock_in: expect.stringContaining(tuesday) }])
  cloud.misbehave('harloAttendanceDay_desk', 'refuse')
  await page.click('[data-tab=day]')
  await says(page, 'The list could not be read')
  await page.click('#bulk')
  expect(await page.$('.record-popup')).toBeNull() // nobody is marked when the register couldn't be read
})

test('a register that stays open overnight shows the new day in the morning', async () => {
  const { page } = await open('hr_attendance', manager)
  const setClock = movingClock(page)
  await setClock('2026-12-29T18:10+05:30')
  // Loads the page again under the set clock, so that it starts on the 29th. After the second
  // change of the clock there is no reload: the open page has to notice the new day by itself.
  await page.reload()
  const date = () => page.$eval('.hr-tools [type=date]', box => (box as HTMLInputElement).value)
  await expect.poll(date).toBe('2026-12-29')
  await setClock('2026-12-30T08:55+05:30')
  await expect.poll(date).toBe('2026-12-30')
})

test('three requests are decided by keys alone, the last one rejected without a reason', async () => {
  const { page, cloud } = await open('hr_approvals', manager)
  await page.waitForSelector('#leave tr[data-rk]')
  // In a small window, too, the buttons don't cover the text of a request.
  await page.setViewport({ width: 900, height: 600 })
  // Returns the button cells that begin more than one pixel left of where the cell before them
  // ends. That pixel allows for fractions in the layout: an end at 640 and a start at 639 don't
  // count, a start at 638 does.
  const hidden = () =>
    page.$$eval('#leave .row-actions', cells =>
      cells.filter(cell => cell.previousElementSibling!.getBoundingClientRect().right > cell.getBoundingClientRect().left + 1),
    )
  await expect.poll(async () => (await hidden()).length).toBe(0)
  const count = () => page.$$eval('#leave tr[data-rk]', rows => rows.length)
  const before = await count()
  await page.keyboard.press('ArrowDown')
  // Each approval takes one row away, so the expected count falls with `left`: from 5 rows to 4,
  // then to 3.
  for (const left of [1, 2]) {
    await page.keyboard.press('ArrowRight')
    await page.keyboard.press('Enter')
    await page.waitForFunction(count => document.querySelectorAll('#leave tr[data-rk]').length === count, {}, before - left)
    // The arrow keys start from the current row. Without this wait, the next ArrowRight could come
    // before the list has chosen the row that follows the decided one.
    await page.waitForSelector('#leave tr.current')
  }
  // One ArrowRight reaches the button that approves, a second one the button that rejects.
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.record-popup [name=remarks]:focus')
  await page.keyboard.press('Enter')
  await page.waitForFunction(count => document.querySelectorAll('#leave tr[data-rk]').length === count, {}, before - 3)
  await page.waitForSelector('.record-popup', { hidden: true })
  const sent = cloud.log.filter(({ endpoint }) => endpoint === 'harloLeaveDecide_desk').map(({ request }) => [request.approve, request.remarks])
  // The whole log of decisions is compared, so a key press that sent a request twice would fail
  // here, as would a wrong order.
  expect(sent).toEqual([
    [1, ''],
    [1, ''],
    [0, ''],
  ])
  // Somebody else has decided the next request meanwhile, so it leaves the list.
  await cloud.books('NIVRA2').update('harlo_leave', { status: 0 }, { status: 2 })
  // The change went straight into the books, so the screen still shows the old rows and their
  // buttons until this click is answered.
  await page.click('#leave tr[data-rk] button')
  await page.waitForSelector('.say-toast ::-p-text(This request is decided already)')
  // The update above decided every waiting request, so the list that is read again is empty.
  await page.waitForFunction(() => !document.querySelector('#leave tr[data-rk]'))
})

test('leave whose answer was lost is saved once, and half a day ends on the day on which it begins', async () => {
  const { page, cloud } = await open('hr_leave', employee)
  await page.waitForSelector('#requests tr[data-rk]')
  const before = (await page.$$('#requests tr[data-rk]')).length
  await page.click('[data-kbd=new]')
  await page.waitForSelector('.record-popup .balance')
  await page.select('.record-popup [name=lt_id]', '1')
  // A Monday 28 to 34 days ahead, so the leave begins on a weekday. On a Wednesday (3) the
  // remainder is 5, which gives 33 days.
  const later = addDays(now, ((1 - weekday(now) + 7) % 7) + 28)
  const set = (name: string, value: string) =>
    page.$eval(
      `.record-popup [name=${name}]`,
      (box, value) => {
        ;(box as HTMLElement).focus()
        Object.assign(box, { value })
        // A value set by script fires no event of its own. Without this one the form wouldn't
        // learn of the new date, and the end date couldn't follow it.
        box.dispatchEvent(new Event('change', { bubbles: true }))
        ;(box as HTMLElement).blur()
      },
      value,
    )
  await set('from_date', later)
  expect(await page.$eval('.record-popup [name=to_date]', box => (box as HTMLInputElement).value)).toBe(later)
  await set('half_day', '2')
  expect(await page.$eval('.record-popup [name=to_date]', box => (box as HTMLInputElement).readOnly)).toBe(true)
  // Fails only once, so the second Control+Enter gets through. The form has to stay open with its
  // contents after the first.
  cloud.misbehave('harloLeaveApply_desk', 'lost', 1)
  await press(page, 'Control+Enter')
  await says(page, 'Not saved')
  await press(page, 'Control+Enter')
  await says(page, 'Leave request submitted')
  // One more row, not two, although the request was sent twice.
  await page.waitForFunction(count => document.querySelectorAll('#requests tr[data-rk]').length === count, {}, before + 1)
})

test('the holidays of another year are added together, without those that exist already', async () => {
  const { page, cloud } = await open(`hr_holidays?year=${Number(now.slice(0, 4)) + 2}`, owner)
  await says(page, 'Holidays in')
  await page.click('#addNational')
  await page.waitForSelector('.prepared')
  // Unticks the first of the five prepared holidays, which leaves the four that are counted below.
  await page.click('.prepared tbody [type=checkbox]')
  await press(page, 'Control+Enter')
  await says(page, '4 holidays added')
  // Id 0 stands for a new row, and branch 0 for all branches.
  expect(cloud.log.findLast(({ endpoint }) => endpoint === 'harloSave_desk')).toMatchObject({ request: { row: { id: 0, branch_id: 0 } } })
  await page.waitForFunction(() => document.querySelectorAll('.year li').length === 4)
  await page.click('.year li')
  await page.waitForSelector('.record-popup [name=hol_name]')
  await page.keyboard.press('Escape')
  await gone(page)
})

test('shifts rotate in the order in which they were ticked', async () => {
  const { page } = await open('hr_shifts', lead)
  await page.waitForSelector('#planner tr[data-rk]')
  await page.click('#assign')
  await page.waitForSelector('.employee-picker')
  // Night is ticked before General, against the order of their ids in the rules' tests, so a
  // rotation that ignored the order of ticking would fail below.
  for (const name of ['Deepika Poojary', 'Night', 'General']) await page.locator(`.record-popup label ::-p-text(${name})`).click()
  await press(page, 'Control+Enter')
  await says(page, '14 roster day(s) saved')
  // Gives `undefined`, and so goes on waiting, until her row has a rostered day. Then it returns
  // the shift marks of that row in the order of the days.
  const planned = await page.waitForFunction(() =>
    [...document.querySelectorAll('#planner tr:has(.rostered)')]
      .filter(({ textContent }) => textContent.includes('Deepika Poojary'))
      .map(row => [...row.querySelectorAll('.shift-mark')].map(mark => mark.textContent).join(' '))
      .at(0),
  )
  expect(await planned.jsonValue()).toBe([...Array(7).fill('NIG'), ...Array(7).fill('GEN')].join(' '))

  await page.focus('[title=Next]')
  // The steps add up: the first press moves the planner to 7 days from today, the second to 14.
  for (const days of [7, 14]) {
    await press(page, 'Enter') // the cursor stays on the button, so that the next press goes on
    await page.waitForFunction(from => location.search === `?from=${from}`, {}, addDays(now, days))
    await page.waitForSelector('[title=Next]:focus')
  }
})

test('a shift that is saved again sends its times without seconds, as a new one does', async () => {
  const { page, cloud } = await open('hr_shifts?tab=shifts', owner)
  await page.locator('#shifts tr[data-rk]').click()
  await page.waitForSelector('.record-popup :focus')
  await press(page, 'Control+Enter')
  await says(page, 'Shift saved')
  // The stored times have seconds, as "09:00:00", and the form was saved untouched, so it is the
  // form that has to shorten them.
  expect(cloud.log.find(({ endpoint }) => endpoint === 'harloSave_desk')!.request.row).toMatchObject({ start_time: '09:00', end_time: '18:00' })
})
