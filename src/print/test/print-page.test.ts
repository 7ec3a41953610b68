import { expect, onTestFinished, test, vi } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { enter, press } from '../../test/press.ts'
import { addDays, today } from '../../toolkit/rules/calendar.ts'

declare global {
  interface Window {
    printed?: string
  }
}

test('a report’s own page and a printed screen both say who printed them', async () => {
  const { page, origin } = await openScreen('login')
  await page.evaluateOnNewDocument(() => {
    window.print = () => void (window.top!.printed = `${window.top!.document.title}: ${document.documentElement.outerHTML}`)
  })
  await page.goto(`${origin}/invoiceReport`)
  await page.waitForSelector('#invoiceTableBody tr[data-rk]')
  await page.keyboard.down('Alt')
  await page.keyboard.press('d')
  await page.keyboard.up('Alt')
  const printed = await (await page.waitForFunction(() => window.printed)).jsonValue()
  expect(printed).toContain('Grand Total')
  expect(printed).toMatch(/^(.+): .*<title>\1</s) // the browser names a saved PDF after the window
  expect(printed).toMatch(/Printed on: [^|]+ \| Printed by: Asha Rao/)
  expect(await page.$('iframe.printed')).toBeNull()

  const lines = () =>
    page.$$eval('[data-nivra-stamp="print"]', all => all.map(line => [getComputedStyle(line).display, line.textContent!.includes('Asha Rao')]))
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  expect(await lines()).toEqual([['none', true]])
  await page.evaluate(() => dispatchEvent(new Event('afterprint')))
  expect(await lines()).toEqual([])

  const kept = await page.evaluate(() => {
    const { DocStamp } = window as unknown as { DocStamp: { stamp: (page: Document, text: string, printOnly: boolean) => HTMLElement } }
    const own = DocStamp.stamp(document, 'Copy for the bank', true)
    for (const moment of ['beforeprint', 'afterprint']) dispatchEvent(new Event(moment))
    return own.isConnected
  })
  expect(kept).toBe(true) // an add-on's own line is there for the next print, too
})

test('a pop-up that an add-on writes and prints twice says once who printed it', async () => {
  const { page } = await openScreen('home')
  const printed = await page.evaluate(() => {
    const popup = window.open('', '_blank')!
    popup.document.write('<body>Report</body>')
    popup.print()
    popup.print()
    return popup.document.body.textContent
  })
  expect(printed).toMatch(/^ReportPrinted on: [^|]+ \| Printed by: [^|]+$/)
})

test('when a saved bill can’t be laid out, the user reads that it was not printed', async () => {
  const { page, hidden } = await openScreen('invoiceReport')
  const layingOut = vi.spyOn(hidden, 'pdf').mockRejectedValue(new Error('The browser is gone'))
  onTestFinished(() => layingOut.mockRestore())
  await page.locator('#invoiceTableBody tr[data-rk]').click()
  await press(page, 'Alt+P')
  await page.waitForFunction(() => document.querySelector('.swal2-html-container')?.textContent === 'Failed to print invoice')
})

test('a list that grows as it is scrolled is printed whole', async () => {
  const { page } = await openScreen('daily_sales_report')
  await page.waitForSelector('.list .more')
  const rows = () => page.$$eval('.list tr[data-rk]', rows => rows.length)
  expect(await rows()).toBe(50)
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  expect(await rows()).toBeGreaterThan(50)
  expect(await page.$('.list .more')).toBeNull()
})

test('a list with pages is printed without them, and then shows the page where it was', async () => {
  const { page, cloud, origin } = await openScreen('home')
  await cloud.books().insertAll(
    'cus_mas',
    Array.from({ length: 50 }, (_, place) => ({ cus_name: `Guest ${place}`, cus_cat: 0 })),
  )
  await page.goto(`${origin}/customer`)
  await press(page, 'Alt+L')
  const shown = () => page.$$eval('.list tr[data-rk]', rows => rows.map(row => row.cells[0]!.textContent))
  await page.locator('[aria-label="Page 2"]').click()
  await page.waitForSelector('.current[aria-label="Page 2"]')
  const before = await shown()
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  const printed = await shown()
  expect([printed[0], printed.length > 20, await page.$('.list .pager')]).toEqual(['1', true, null])
  await page.emulateMediaType('print') // as wide as the window: paper that lies across
  const [list, paper] = await page.$eval('.list', list => [list.scrollHeight, document.documentElement.scrollHeight])
  expect(paper).toBeGreaterThan(list!)
  await page.emulateMediaType('screen')
  await page.evaluate(() => dispatchEvent(new Event('afterprint')))
  expect(await shown()).toEqual(before)
})

test('of more than 5,000 rows in pages, only the page on show is printed', async () => {
  const { page, cloud, origin } = await openScreen('home')
  await cloud.books().insertAll(
    'cus_mas',
    Array.from({ length: 5001 }, (_, place) => ({ cus_name: `Guest ${place}`, cus_cat: 0 })),
  )
  await page.goto(`${origin}/customer`)
  await press(page, 'Alt+L')
  await page.waitForSelector('.list .pager')
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  expect(await page.$$eval('.list tr[data-rk]', rows => rows.length)).toBe(20)
})

test('on paper the balance of a ledger is right below its last entry', async () => {
  const { page } = await openScreen('trail_balance')
  await page.waitForSelector('#trialList tr[data-rk]')
  await page.$$eval('#trialList tr[data-rk]', rows => (rows.find(row => row.textContent!.includes('Sales')) as HTMLElement).click())
  await page.waitForSelector('#sectionBsVoucherRegister .more')
  await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
  await page.emulateMediaType('print')
  const [last, balance, list, end] = await page.$eval('#sectionBsVoucherRegister .list', table => [
    table.querySelector('tbody tr:last-child')!.getBoundingClientRect().bottom,
    table.querySelector('tfoot')!.getBoundingClientRect().top,
    table.getBoundingClientRect().bottom,
    document.querySelector('.page')!.getBoundingClientRect().bottom,
  ])
  expect(balance).toBeGreaterThanOrEqual(Math.floor(last!))
  expect(end).toBeGreaterThanOrEqual(Math.floor(list!))
})

test.each([
  [30, 'A4 landscape', 1062], // the width in pixels that such a page has between its margins
  [60, '552mm 390mm', 2025],
])('sales by day are printed whole, over %i days too', async (days, size, width) => {
  const { page } = await openScreen('login')
  await page.evaluateOnNewDocument(() => {
    window.print = () => void (window.top!.printed = `${window.top!.document.title}: ${document.documentElement.outerHTML}`)
  })
  await page.goto(page.url().replace('login', 'daily_sales_report'))
  await page.waitForSelector('.list tr[data-rk]')
  const from = addDays(today(new Date()), -days)
  await enter(page, '#fromDate', from)
  await page.waitForSelector(`.list [data-column="${from}"]`)
  await press(page, 'Alt+d')
  const paper = (await (await page.waitForFunction(() => window.printed)).jsonValue())!
  expect(paper).toContain(size)
  await page.setViewport({ width, height: 700 })
  await page.emulateMediaType('print')
  await page.setContent(`<!doctype html>${paper}`)
  expect(await page.$eval('table', table => table.getBoundingClientRect().right <= innerWidth)).toBe(true)
})
