import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

const until = (page: Page, says: string) => page.waitForFunction(text => document.body.textContent!.includes(text), {}, says)

test('production fills whole bags and keeps the rest for the next; a deleted entry gives its bags back; the report can be saved as a workbook', async () => {
  const { page, cloud, host, windows, folder, origin } = await openScreen('bagentry')
  const db = cloud.books()
  const [good] = await db.query<{ id: number; prod_name: string }>("SELECT id, prod_name FROM prod_mas WHERE prod_name LIKE 'Toor Dal%'")
  const { id, prod_name } = good!
  const pick = async () => {
    await page.waitForSelector('#product')
    await page.type('#product', prod_name)
    await page.keyboard.press('Enter')
  }
  await page.waitForSelector('#b_name')
  await page.type('#b_name', 'Jute')
  await page.type('#t_plate', '10')
  await page.type('#n_bag', '3')
  await page.click('#saveBtn')
  await until(page, 'Please fill all fields!')
  await page.click('.swal2-confirm')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await pick()
  await page.click('#saveBtn')
  await until(page, 'Bag added successfully!')

  const kept = async () => ({
    bags: (await db.query<{ t_bag: number }>('SELECT t_bag FROM bag_mas WHERE del_flag = 0')).map(({ t_bag }) => t_bag),
    carry: (await db.query<{ rem_amt: number }>('SELECT rem_amt FROM production_entry WHERE del_flag = 0 ORDER BY id')).map(({ rem_amt }) => rem_amt),
  })
  await page.goto(`${origin}/productionentry`)
  await pick()
  await page.type('#plate_count', '25.5')
  await page.click('#saveBtn')
  await until(page, 'Production added!')
  expect(await kept()).toEqual({ bags: [1], carry: [5] })
  const make = (plates: number) =>
    host.ask('insertProductionEntry', { id: null, prod_id: id, plate_count: plates, p_date: '2026-12-01', tot_prd: plates }, windows.main)
  await make(7)
  expect(await kept()).toEqual({ bags: [0], carry: [0, 2] })
  await make(30)
  expect(await kept()).toEqual({ bags: [0], carry: [0, 0, 32] })
  expect(String(await host.ask('insertProductionEntry', { prod_id: id }, windows.main))).toContain('Invalid input')

  // Of 62 plates 25 go: the 37 that stay would have filled three bags.
  await page.reload()
  await page.waitForSelector('[data-pane=entryList]')
  await page.click('[data-pane=entryList]')
  await page.click(`#entryBody [data-does=entries]`)
  await page.waitForSelector('#entriesModal [data-action=delete]')
  expect(await page.$eval('#entriesModal h2', head => head.textContent)).toBe(`Production Details - ${prod_name}`)
  await page.click('#entriesModal [data-rk="entry:1"] [data-action=delete]')
  await until(page, 'This production entry will be removed.')
  await page.click('.swal2-confirm')
  await until(page, 'Entry removed successfully.')
  expect(await kept()).toEqual({ bags: [0], carry: [0, 7] })
  await host.ask('deleteProductionEntryWithBagAdjust', { id: 3, prod_id: id, plate_count: 30 }, windows.main)
  expect(await kept()).toEqual({ bags: [3], carry: [7] })

  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('HOME', folder)
  vi.stubEnv('USERPROFILE', folder)
  await page.goto(`${origin}/productionreport`)
  await page.waitForSelector('#downloadExcel')
  await page.click('#downloadExcel')
  await until(page, 'File saved to Desktop:')
  const [file] = readdirSync(join(folder, 'Desktop'))
  expect(file).toMatch(/^Production_Report_[\dT-]+Z\.xlsx$/)
})

test("from a report's search, the down arrow leads to the first row of the page on show", async () => {
  const { page } = await openScreen('productionreport')
  await page.locator('[aria-label="Page 3"]').click()
  await until(page, 'Showing 41 to')
  await page.focus('#productionSearch')
  await page.keyboard.press('ArrowDown')
  expect(await page.waitForSelector('tr.current').then(row => row!.evaluate(({ cells }) => cells[0]!.textContent))).toBe('41')
})
