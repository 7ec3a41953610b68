/*
 * Compares exported lists with what the screen shows, and checks under which name a list is saved.
 * In the first test the page's own fetch is replaced, so the model meant for the file stays in
 * window.exported and its first plain row can be laid beside the first visible row. The other two
 * press the export buttons and look at what the desktop was asked to save.
 */
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { addDays, today } from '../../toolkit/rules/calendar.ts'

interface Exported {
  columns: { label: string }[]
  rows: { kind?: string; cells: { text: string }[] }[]
}
declare global {
  interface Window {
    exported?: Exported
  }
}

/** An empty cell may show a dash, and a figure a unit. */
const bare = (text: string) => text.replace(/[₹,%+\s]|^—$/g, '')
/**
 * An empty written text matches only an empty cell; without that case endsWith would accept
 * everything. Shown text may have more in front, and figures may differ in form: ₹1,200.00 and
 * 1200 are the same number.
 */
const isSame = (shown: string, written: string) =>
  bare(written) === '' ? bare(shown) === '' : bare(shown).endsWith(bare(written)) || Number(bare(shown)) === Number(bare(written))

const ofPeople = [
  'hr_employees',
  'hr_org?tab=desig',
  'hr_shifts?tab=shifts',
  `hr_attendance?date=${addDays(today(new Date()), -1)}`,
  'hr_attendance?tab=month',
  'hr_leave',
  'hr_performance',
  'hr_assets',
  'hr_documents',
  'hr_documents?tab=letters',
]
test.each([
  ['NIVRA1', 1, ['services#serviceList']],
  ['NIVRA2', 3, ofPeople],
])('a list’s file has the same texts as the screen: %s', async (company, as, addresses) => {
  const { page, origin } = await openScreen('login', { company, as })
  // Has to be set before the first goto. It runs anew in each document, where exported starts out
  // unset, so the wait below can't pick up the previous list.
  await page.evaluateOnNewDocument(() => {
    const { fetch } = window
    window.fetch = async (to, options) => {
      if (!String(to).endsWith('/exportFinancialStatement')) return fetch(to, options)
      window.exported = JSON.parse(String(options!.body)).model
      // Answers as if the user had canceled the save, so no file is needed.
      return Response.json({ success: false, canceled: true })
    }
  })
  for (const address of addresses) {
    const [screen, pane] = address.split('#')
    await page.goto(`${origin}/${screen}`)
    if (pane) await page.locator(`[data-pane=${pane}]`).click()
    const row = await page.waitForSelector('.list tbody tr[data-rk]', { visible: true })
    // The text of a cell leaves out its data attributes, so the ltCreated value is added at the
    // end.
    const shown = await row!.evaluate(row => [...(row as HTMLTableRowElement).cells].map(cell => cell.textContent! + (cell.dataset.ltCreated ?? '')))
    const heads = await page.$$eval('.list thead th', cells => cells.map(cell => cell.textContent!))
    await page.$eval('[data-file=xlsx]', button => (button as HTMLElement).click())
    const { columns, rows } = (await (await page.waitForFunction(() => window.exported)).jsonValue())!
    const written = rows.find(({ kind }) => !kind)!.cells.map(({ text }) => text)
    // Columns are paired by their heading. Headings that the file lacks give -1 and are left out,
    // and so is the file's first column.
    const both = heads.flatMap((head, place) => {
      const at = columns.findIndex(({ label }) => label === head)
      return at > 0 ? [[head, shown[place]!, written[at]!] as const] : []
    })
    // Keeps the comparison from passing with hardly a column paired: at least three must be found
    // by heading.
    expect(both.length).toBeGreaterThan(2)
    expect([address, both.filter(([, on, off]) => !isSame(on, off))]).toEqual([address, []])
  }
})

test('a screen’s own Excel button saves only what a filter leaves', async () => {
  const { page, cloud, desktop, origin } = await openScreen('login')
  // The period starts on the date of the latest such bill, so that the list has something to
  // filter.
  const [latest] = await cloud
    .books()
    .query<{ inv_date: string; inv_num: string }>('SELECT inv_date, inv_num FROM bill_mas WHERE est_stat = 0 ORDER BY id DESC LIMIT 1')
  await page.goto(`${origin}/tallyexport?fromDate=${latest!.inv_date}`)
  await page.waitForSelector('.list tr[data-rk]')
  await press(page, 'Control+f')
  await page.waitForSelector('.tf-dialog')
  await page.keyboard.type('Round')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.querySelector('.tf-bar')?.textContent?.includes(' of '))
  await page.click('[data-own="0"]')
  await page.waitForFunction(() => document.body.textContent!.includes('filtered row'), { timeout: 5000 })
  expect(desktop.asked.find(([what]) => what === 'saveAs')![1]).toMatchObject({ name: 'Tally_Export_Filtered.xlsx' })
})

test('a list is saved though the server doesn’t say when its records were made', async () => {
  const { page, cloud, desktop, origin } = await openScreen('login')
  cloud.misbehave('getCreatedInfo_desk', 'silent')
  await page.goto(`${origin}/purchasereport`)
  await page.waitForSelector('.list tr[data-rk]')
  await page.click('[data-file=xlsx]')
  await page.waitForFunction(() => document.body.textContent!.includes('Exported '))
  expect(desktop.asked.find(([what]) => what === 'saveAs')![1]).toMatchObject({ name: 'Purchases.xlsx' })
})
