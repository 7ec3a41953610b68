import { expect, test, vi } from 'vitest'
import { buildJobSheetHtml } from '../../print/rules/service-slip.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('a repair job can be entered for a new customer, found again, and printed as a slip', async () => {
  const { page, cloud, desktop } = await openScreen('jobsheet')
  const job = async () => (await cloud.books().query('SELECT j.*, c.cus_name FROM job_sheet j JOIN cus_mas c ON c.id = j.cus_id ORDER BY j.id DESC LIMIT 1'))[0]
  const at = () => page.evaluate(() => document.activeElement!.id)
  await page.waitForSelector('#jobTableBody tr[data-rk]')
  await page.waitForSelector('#job_date:focus')
  for (const key of ['Escape', 'ArrowDown'] as const) await page.keyboard.press(key)
  await page.waitForSelector('#jobTableBody tr.current:first-child') // in the date, the arrow would change the day
  await page.click('#newCustomerBtn')
  await page.waitForSelector('#q_cus_name', { visible: true })
  await page.type('#q_cus_name', 'Meera Joseph')
  await page.type('#q_cus_phone', '9845012345') // another customer has the same number
  await page.click('#saveCustomerBtn')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#mobile_no:focus')?.value === '9845012345')
  await page.type('#compliant', 'No sound')
  await page.type('#amt', '450')
  await press(page, 'Alt+2')
  expect(await at()).toBe('finished_date') // the box in the form, and not that of the list
  await press(page, 'Alt+C')
  for (const key of ['ArrowDown', 'Escape'] as const) await page.keyboard.press(key)
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true) // one Esc closes the list and leaves the box
  await page.focus('#naration')
  await page.keyboard.press('Tab')
  expect(await at()).toBe('saveBtn')
  await page.keyboard.press('End')
  expect(await page.$('#jobTableBody tr.current:last-child')).toBeNull()
  await page.keyboard.press('Enter')
  await page.waitForSelector('#jobTableBody ::-p-text(Meera Joseph)')
  expect(await job()).toMatchObject({
    cus_name: 'Meera Joseph',
    mobile_no: '9845012345',
    compliant: 'No sound',
    amt: 450,
    job_num: expect.stringMatching(/^JOB\//),
  })

  await page.click('#printBtn')
  await vi.waitUntil(() => desktop.asked.some(([what]) => what === 'open'), 20_000)
  expect(JSON.stringify(desktop.asked)).toContain('JobSheet_')
  await page.type('#jobSearch', 'redmi')
  for (const _twice of [1, 2]) await page.keyboard.press('Enter') // the second Enter is pressed before the list is read for the typed text
  await page.waitForFunction(() => document.querySelector('#jobTableBody tr[data-rk].current:only-child'))
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#mobile_name')!.value === 'Redmi Note 12')

  await page.type('#naration', 'Called')
  await press(page, 'Alt+N')
  await page.waitForSelector('.swal2-popup ::-p-text(Discard changes?)')
  await page.keyboard.press('Escape')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.click('#jobTableBody tr[data-rk]')
  await page.waitForSelector('.swal2-popup ::-p-text(Discard changes?)')
  await page.keyboard.press('y')
  await page.waitForFunction(() => !document.querySelector<HTMLInputElement>('#naration')!.value.includes('Called'))
})

test('what is typed while the customers are read stays', async () => {
  const { page, cloud } = await openScreen('contra')
  cloud.misbehave('getCustomers_desk', 'slow', 1)
  await page.goto(new URL('jobsheet', page.url()).href)
  await page.type('#compliant', 'No sound')
  await page.waitForSelector('#jobTableBody tr[data-rk]')
  expect(await page.$eval('#compliant', box => (box as HTMLInputElement).value)).toBe('No sound')
})

test('a slip is as high with empty fields as with filled ones', () => {
  const job = { job_num: 'JOB/1', job_date: '2026-08-22', finished_date: '', customer: { cus_name: 'A & B' }, mobile_no: '', IMEI_no: '', mobile_name: '' }
  const { text } = buildJobSheetHtml({ ...job, compliant: '', naration: '', amt: 1234.5, created_usr: null }, { org: { org_name: 'Shop' } })
  for (const part of ['Name : A &amp; B', 'Finished Date: &nbsp;', 'Job Date: 22 Aug 2026', '1,234.50', 'Received By: Admin']) expect(text).toContain(part)
})
