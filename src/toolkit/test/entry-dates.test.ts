import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

/** The payroll page's date boxes, the later one in a popup that is not open, while 2026-27 is the active year. */
async function openPayroll(first: string, { now, query = '' }: { now: string; query?: string }) {
  const { page, origin } = await openScreen('login', { now })
  await page.evaluateOnNewDocument(first => {
    document.addEventListener(
      'readystatechange',
      () => {
        document.body.dataset.screen = 'payroll'
        document.body.insertAdjacentHTML(
          'beforeend',
          `<input type="date" id="payroll_date" value="${first}"><p hidden><input type="date" id="payroll_payment_date" value="2024-12-12"></p><input id="other">`,
        )
      },
      { once: true },
    )
  }, first)
  await page.goto(`${origin}/login${query}`)
  const look = () =>
    page.evaluate(() => {
      const { value, min, max } = document.querySelector<HTMLInputElement>('#payroll_date')!
      const bar = document.querySelector<HTMLElement>('#fyReadOnlyBar')
      return { value, min, max, bar: bar?.checkVisibility() ? bar.textContent : null }
    })
  return { page, look }
}
const year = { min: '2026-04-01', max: '2027-03-31', bar: null }

test.each([
  // In India the new year has begun, or not begun, five and a half hours before it does in universal time.
  ['2027-04-01', '2027-03-31T18:30Z', '2027-03-31'],
  ['2026-03-31', '2026-03-31T18:29Z', '2026-04-01'],
])('a new entry of today, %s, moves into the active year', async (today, now, moved) => {
  const { page, look } = await openPayroll(today, { now })
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#payroll_date')!.max)
  expect(await look()).toEqual({ value: moved, ...year })
})

test('a date typed outside the active year becomes the nearest day of it, and the user is told', async () => {
  const { page, look } = await openPayroll('2026-05-10', { now: '2026-05-10T06:00Z' })
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#payroll_date')!.max)
  await page.focus('#payroll_date')
  await page.keyboard.type('05042027')
  await page.focus('#other')
  expect(await look()).toEqual({ value: '2027-03-31', ...year })
  expect(await page.$eval('.say-toast', said => said.textContent)).toBe(
    'Entries are allowed only in the active financial year 2026-27 (01/04/2026 – 31/03/2027). Date set to 31/03/2027.',
  )
})

test('a date that the page fills in under the cursor moves into the active year without a message', async () => {
  const { page, look } = await openPayroll('', { now: '2027-03-31T18:30Z' })
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#payroll_date')!.max)
  await page.focus('#payroll_date')
  await page.$eval('#payroll_date', box => void ((box as HTMLInputElement).value = '2027-04-01'))
  await page.focus('#other')
  expect([await look(), await page.$('.say-toast')]).toEqual([{ value: '2027-03-31', ...year }, null])
})

test('after a date in the future, Tab has led on to the next box', async () => {
  const { page } = await openPayroll('2026-05-10', { now: '2026-05-10T06:00Z' })
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#payroll_date')!.max)
  await page.$eval('#payroll_date', box => void ((box as HTMLElement).dataset.untilToday = ''))
  // The first message is late, for the page only then loads what shows messages.
  for (const _again of [1, 2]) {
    await page.focus('#payroll_date')
    await page.keyboard.type('11052026')
    await page.keyboard.press('Tab')
    await page.waitForSelector('.swal2-popup ::-p-text(Future Date Not Allowed)')
    await press(page, 'Enter')
    await page.waitForSelector('#other:focus')
  }
})

test('a slowly typed date is kept, though for a moment it is a date outside the year', async () => {
  const { page, look } = await openPayroll('2026-05-10', { now: '2026-05-10T06:00Z' })
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#payroll_date')!.max)
  await page.focus('#payroll_date')
  await page.keyboard.type('241') // 24/01/2026
  await new Promise(done => setTimeout(done, 1200)) // the limits are looked at every second
  await page.keyboard.type('22026')
  await page.focus('#other')
  expect(await look()).toEqual({ value: '2026-12-24', ...year })
})

test('a saved entry of another year keeps its date and is marked as read only, until a new one takes its place', async () => {
  const { page, look } = await openPayroll('2025-02-15', { now: '2026-05-10T06:00Z' })
  await page.waitForSelector('#fyReadOnlyBar')
  const bar = 'Read only — this entry is dated 15/02/2025 (FY 24-25). Entries can be saved only in the active financial year 2026-27 (01/04/2026 – 31/03/2027).'
  expect(await look()).toEqual({ value: '2025-02-15', min: '', max: '', bar: `🔒 ${bar}` })
  await page.focus('#payroll_date')
  await page.focus('#other')
  expect((await look()).value).toBe('2025-02-15')
  await page.$eval('#payroll_date', box => ((box as HTMLInputElement).value = '2026-05-10'))
  await page.waitForFunction(() => !document.querySelector('#fyReadOnlyBar'))
  expect(await look()).toEqual({ value: '2026-05-10', ...year })
})

test("the date of a record that is being edited isn't changed, only marked", async () => {
  const { page, look } = await openPayroll('2025-02-15', { now: '2026-05-10T06:00Z', query: '?edit=7' })
  await page.waitForSelector('#fyReadOnlyBar')
  await page.$eval('#payroll_date', box => ((box as HTMLInputElement).value = '2026-05-10'))
  await page.waitForFunction(() => !document.querySelector('#fyReadOnlyBar'))
  expect(await look()).toEqual({ value: '2026-05-10', min: '', max: '', bar: null })
  await page.$eval('#payroll_date', box => void ((box as HTMLElement).dataset.untilToday = '')) // as later payments do, whose calendar offers no later day
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#payroll_date')!.max)
  expect(await look()).toEqual({ value: '2026-05-10', min: '2026-04-01', max: '2026-05-10', bar: null })
  await page.$eval('#payroll_date', box => ((box as HTMLInputElement).value = '2025-02-15'))
  await page.waitForSelector('#fyReadOnlyBar')
  expect(await look()).toMatchObject({ value: '2025-02-15', max: '2026-05-10' })
})
