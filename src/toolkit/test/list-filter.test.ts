import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

async function press(page: Page, ...keys: ('Control' | 'Alt' | 'f' | 'n' | 's' | 'F12' | 'Enter' | 'e')[]) {
  for (const held of keys.slice(0, -1)) await page.keyboard.down(held)
  await page.keyboard.press(keys.at(-1)!)
  for (const held of keys.slice(0, -1)) await page.keyboard.up(held)
}
const until = (page: Page, says: string) => page.waitForFunction(text => document.body.textContent!.includes(text), {}, says)
const setDay = (page: Page, box: string, day: string) =>
  page.$eval(
    box,
    (box, day) => {
      ;(box as HTMLInputElement).value = day
      box.dispatchEvent(new Event('change'))
    },
    day,
  )
const numbers = (page: Page) => page.$$eval('#invoiceTableBody tr[data-rk] td:nth-child(3)', cells => cells.map(cell => cell.textContent))

test('conditions narrow a list, its sums follow, and its file has the rows that are left', async () => {
  const { page, cloud, origin, desktop } = await openScreen('login')
  const db = cloud.books()
  const [bill] = await db.query<{ id: number; inv_num: string }>('SELECT id, inv_num FROM bill_mas WHERE est_stat = 0 ORDER BY inv_date DESC, id DESC LIMIT 1')
  await db.update('bill_mas', { id: bill!.id }, { grand_tot_amt: 987654, spec_note: 'Back gate' })
  await page.goto(`${origin}/invoiceReport`)
  await until(page, 'Showing 1 to 20')

  await press(page, 'Control', 'f')
  await page.waitForSelector('.tf-dialog')
  await page.keyboard.type('above 9,00,000')
  await page.keyboard.press('Enter')
  await until(page, '1 of ')
  expect(await numbers(page)).toEqual([bill!.inv_num])
  expect(await page.$eval('.figure', figure => figure.textContent)).toBe('₹9,87,654.00')

  await press(page, 'Alt', 'e')
  await until(page, 'Exported 1 filtered row')
  expect(desktop.asked.find(([what]) => what === 'saveAs')![1]).toMatchObject({ name: 'Sales_Invoices_Filtered.xlsx' })

  // What stays in its place in the window would cover rows on every printed sheet.
  await page.emulateMediaType('print')
  const fixed = await page.$$eval('.tf-bar, .toasts', all => all.filter(one => one.checkVisibility() && getComputedStyle(one).position === 'fixed').length)
  expect(fixed).toBe(0)
  await page.emulateMediaType('screen')

  // Details of a record that the list doesn't have are found and shown, too.
  await press(page, 'Alt', 'F12')
  await page.waitForSelector('.tf-dialog option[value="details spec_note"]')
  await page.keyboard.type('Amount') // its first letter alone chooses AV
  expect(await page.$eval('.tf-row [data-does=field]', field => (field as HTMLSelectElement).value)).toBe('grand_tot_amt')
  await page.select('.tf-row [data-does=field]', 'details spec_note')
  await page.$eval('.tf-row [data-does=v1]', box => void ((box as HTMLInputElement).value = ''))
  await page.type('.tf-row [data-does=v1]', 'gate')
  await page.select('[data-does=note]', 'details spec_note')
  await press(page, 'Control', 'Enter')
  await until(page, 'Special note: Back gate')
  expect(await numbers(page)).toEqual([bill!.inv_num])

  // An add-on's own button saves what the filter leaves, too.
  await page.evaluate(`document.querySelector("#page").insertAdjacentHTML("afterbegin", "<a id=theirs href=home title='Export to PDF'>⬇</a>")`)
  await page.click('#theirs')
  await expect.poll(() => desktop.asked.map(([, how]) => how)).toContainEqual(expect.objectContaining({ name: 'Sales_Invoices_Filtered.pdf' }))

  // An add-on can say which record a row stands for.
  const named = `window.TallyFilterDeep = { rowId: () => 7 }; const refs = TallyFilter.rowRefs(document.querySelector('tr[data-rk]')); delete window.TallyFilterDeep; refs`
  expect(await page.evaluate(named)).toEqual(['sales:7'])
  // It can also keep the filter away from a list.
  const kept = `const { dataset } = document.querySelector('#page'); dataset.tfSkip = ''; const kept = TallyFilter.tables(); delete dataset.tfSkip; kept`
  expect(await page.evaluate(kept)).toEqual([])

  // The same holds for records that are read later.
  const [oldest] = await db.query<{ id: number; inv_num: string; inv_date: string }>(
    'SELECT id, inv_num, inv_date FROM bill_mas WHERE est_stat = 0 ORDER BY inv_date, id LIMIT 1',
  )
  await db.update('bill_mas', { id: oldest!.id }, { spec_note: 'Side gate' })
  await setDay(page, '#fromDate', oldest!.inv_date)
  await until(page, 'Special note: Side gate')
  expect(await numbers(page)).toEqual([bill!.inv_num, oldest!.inv_num])

  await page.click('.tf-bar .take-off')
  await until(page, 'Showing 1 to 20')
})

test('a filter by tax rate stays what it was when a product with another kind of tax is saved', async () => {
  const { page, cloud } = await openScreen('product')
  const db = cloud.books()
  await page.click('[data-pane=allProducts]')
  await page.waitForSelector('[data-action=edit]', { visible: true })
  await press(page, 'Alt', 'F12')
  await page.waitForSelector('.tf-dialog')
  await page.select('.tf-row [data-does=field]', 'tax_name')
  await page.type('.tf-row [data-does=v1]', '18')
  await press(page, 'Control', 'Enter')
  await until(page, 'Tax = 18')
  await db.update('tax_mas', { tax_name: '0%' }, { tax_name: 'Exempt' })
  await page.click('[data-action=edit]')
  await page.waitForFunction(() => (document.querySelector('#prod_name') as HTMLInputElement).value !== '')
  await press(page, 'Alt', 's')
  await page.waitForSelector('[data-action=edit]', { visible: true })
  await press(page, 'Control', 'Alt', 'f')
  await until(page, 'Entries shown')
})

/** The next answer to an operation takes a moment longer. */
const answerLate = (page: Page, operation: string) =>
  page.evaluate(operation => {
    const { fetch } = window
    window.fetch = async (...asked) => {
      const isLate = String(asked[0]).endsWith(operation)
      if (isLate) window.fetch = fetch
      const response = await fetch(...asked)
      if (isLate) await new Promise(done => setTimeout(done, 300))
      return response
    }
  }, operation)

test('a report shows the period that was chosen last, whichever answer comes first', async () => {
  const { page } = await openScreen('journal_entry')
  await page.click('[data-pane=listJv]')
  const journals = () => page.$$eval('#jvTableBody [data-rk]', rows => rows.length)
  await page.waitForSelector('#jvTableBody [data-rk]')
  await answerLate(page, 'jvList')
  await setDay(page, '#to_date', '2020-03-31') // answered last
  await setDay(page, '#from_date', '2020-04-01')
  await setDay(page, '#to_date', '2099-03-31')
  await new Promise(done => setTimeout(done, 600))
  expect(await journals()).toBeGreaterThan(0)
})

test('a file that is asked for before the list is read waits for the list', async () => {
  const { page, cloud } = await openScreen('invoiceReport')
  await until(page, 'Showing 1 to 20')
  await answerLate(page, 'getInvoiceReport')
  const [last] = await cloud
    .books()
    .query<{ inv_date: string; bills: number }>(
      'SELECT inv_date, COUNT(*) AS bills FROM bill_mas WHERE est_stat = 0 GROUP BY inv_date ORDER BY inv_date DESC LIMIT 1',
    )
  await setDay(page, '#fromDate', last!.inv_date)
  await page.click('[data-file=xlsx]')
  await until(page, `Exported ${last!.bills} row`)
})

test('what is typed right after Ctrl+F waits for the dialog, also while the list is still being read', async () => {
  const { page, cloud, origin } = await openScreen('login')
  cloud.misbehave('getInvoiceReport_desk', 'slow', 1)
  await page.goto(`${origin}/invoiceReport`)
  await page.waitForSelector('#fromDate:focus')
  const from = await page.$eval('#fromDate', box => (box as HTMLInputElement).value)
  await press(page, 'Control', 'f')
  await page.keyboard.type('1204')
  await press(page, 'Enter')
  await until(page, 'Any field contains "1204"')
  expect(await page.$eval('#fromDate', box => (box as HTMLInputElement).value)).toBe(from)
})

test("a column's head sorts up, then down, and then brings the first order back", async () => {
  const { page } = await openScreen('invoiceReport')
  await until(page, 'Showing 1 to 20')
  const amounts = () => page.$$eval('#invoiceTableBody .main', cells => cells.slice(0, 20).map(cell => Number(cell.textContent!.replace(/[₹,]/g, ''))))
  const before = await amounts()
  const sorted = async () => {
    await page.click('th[data-column=grand_tot_amt]')
    return amounts()
  }
  const up = await sorted()
  expect(up).toEqual(up.toSorted((one, other) => one - other))
  const down = await sorted()
  expect(down).toEqual(down.toSorted((one, other) => other - one))
  expect(await sorted()).toEqual(before)
})

test('the bar that says why a list is filtered goes with the tab of that list, and comes back with it', async () => {
  const { page } = await openScreen('beat')
  await page.waitForSelector('#beatList tr[data-rk]')
  await press(page, 'Control', 'f')
  await page.waitForSelector('.tf-dialog')
  await page.keyboard.type('nowhere')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.tf-bar ::-p-text(0 of 3)')
  await page.locator('#scheduleTab').click()
  await page.waitForFunction(() => !document.querySelector('.tf-bar'))
  await page.locator('#listTab').click()
  await page.waitForSelector('.tf-bar ::-p-text(0 of 3)')
})

test('a dash is no amount for the filter, which counts only the records that the search has left', async () => {
  const { page } = await openScreen('invoiceReport')
  await until(page, 'Showing 1 to 20')
  await page.type('.list-search', 'hotel')
  await until(page, 'Showing 1 to 4 of 4')
  await press(page, 'Control', 'f')
  await page.waitForSelector('.tf-dialog')
  await page.keyboard.type('above 3000')
  await page.keyboard.press('Enter')
  await until(page, ' of 4 entries match')

  await page.goto(page.url().replace('invoiceReport', 'daybook'))
  await page.waitForSelector('[data-rk]')
  await press(page, 'Alt', 'F12')
  await page.waitForSelector('.tf-dialog')
  await page.select('.tf-row [data-does=field]', 'cash')
  await page.select('.tf-row [data-does=op]', 'lt')
  await page.type('.tf-row [data-does=v1]', '100')
  await press(page, 'Control', 'Enter')
  await until(page, 'No entries match this filter')
})

test('in a day book, the details of each kind of entry are named by the request that reads them, not by one more', async () => {
  const { page, cloud } = await openScreen('daybook')
  await page.waitForSelector('[data-rk]')
  await setDay(page, '#fromDate', '2020-04-01')
  await page.waitForFunction(() => Number.parseFloat(document.querySelector('.page-head .figure')!.textContent!) > 100)
  cloud.log.length = 0
  await press(page, 'Alt', 'F12')
  await page.waitForSelector('.tf-dialog option[value="details items"]')
  const asked = cloud.log.flatMap(({ endpoint, request }) => (endpoint === 'getDeepFilterData_desk' ? [request] : [])) as { module: string; ids: string[] }[]
  expect(asked.length).toBeGreaterThan(1)
  expect(asked.filter(({ ids }) => ids.length === 0)).toEqual([])
})
