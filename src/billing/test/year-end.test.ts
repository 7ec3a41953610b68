import { expect, test } from 'vitest'
import { movingClock } from '../../test/moving-clock.ts'
import { openScreen } from '../../test/open-screen.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { openTill } from './till.ts'

/** When `TODAY` is set, these days may be past already. */
const beforeThat = test.runIf(today(new Date()) < '2027-03-31')

beforeThat('a till bills on over the midnight of 31 March, and goes on in the new year once that is opened on another PC', async () => {
  const till = await openTill()
  const { page } = till
  const office = await openScreen('home', { cloud: till.cloud, as: 2 })
  const setClock = movingClock(page)
  await setClock('2027-03-31T23:58+05:30')
  await page.bringToFront()
  await page.reload()
  const bill = async () => {
    await till.party('Ganesh')
    await till.add('Tata Salt', 1)
  }
  const isSaid = (text: string) => page.waitForSelector(`.head-boxes .date-sign ::-p-text(${text})`)
  await bill()
  await till.generate()
  await setClock('2027-04-01T00:01+05:30')
  await till.pay()
  for (const way of ['is paid', 'is interrupted']) {
    await isSaid('Today falls in FY 27-28, which is not added yet.')
    await bill()
    if (way === 'is paid') await till.generate().then(() => till.pay())
  }

  await office.host.ask('addFy', { start_year: 2027, make_active: true }, office.windows.main)
  await page.click('#generateInvoiceBtn')
  await page.waitForSelector('.swal2-title ::-p-text(Financial year locked)')
  await till.told()
  await isSaid('Was 31/03/2027: FY 2027-28 takes the entries now.')
  await page.waitForFunction(() => (document.querySelector('#invoiceNo') as HTMLInputElement).value === 'SLT/27-28/1')
  await till.generate()
  await till.pay()
  const bills = await till.db.query('SELECT inv_num, inv_date, grand_tot_amt FROM bill_mas ORDER BY id DESC LIMIT 3')
  expect(bills).toEqual([
    { inv_num: 'SLT/27-28/1', inv_date: '2027-04-01', grand_tot_amt: 29 },
    { inv_num: 'SLT/26-27/123', inv_date: '2027-03-31', grand_tot_amt: 29 },
    { inv_num: 'SLT/26-27/122', inv_date: '2027-03-31', grand_tot_amt: 29 },
  ])
  expect(await till.wrong()).toEqual([])
})

beforeThat('a bill whose year was closed before it was paid keeps its date; the payment is left, and completed once its year is open again', async () => {
  const till = await openTill()
  const { page, origin, db } = till
  const office = await openScreen('home', { cloud: till.cloud, as: 2 })
  const setClock = movingClock(page)
  await setClock('2027-03-31T23:58+05:30')
  await page.bringToFront()
  await page.reload()
  await till.party('Ganesh')
  await till.add('Tata Salt', 10)
  await till.generate()
  await setClock('2027-04-01T00:01+05:30')
  const [old] = await db.query<{ id: number }>('SELECT id FROM fy_mas WHERE active = 1')
  await office.host.ask('addFy', { start_year: 2027, make_active: true }, office.windows.main)
  await till.press('s')
  await page.waitForSelector('.swal2-title ::-p-text(Financial year locked)')
  await till.told()
  await page.waitForSelector('#fyReadOnlyBar ::-p-text(this entry is dated 31/03/2027)')
  void page.goto(`${origin}/home`).catch(() => {})
  expect(await till.told()).toContain('Leave without saving?')

  const complete = async () => {
    await page.waitForFunction(() => {
      document.querySelector<HTMLElement>('.swal2-confirm')?.click() // a while later the locked year is told again, before or after the other
      return document.activeElement?.matches('#unfinishedModal [data-complete]')
    })
    await page.keyboard.press('Enter')
  }
  await complete()
  expect(await till.told()).toMatch(/^(Not Completed|Financial year locked): .*accounts was not saved/)
  await office.host.ask('setActiveFy', { id: old!.id }, office.windows.main)
  await complete()
  await page.waitForSelector('#unfinishedModal', { hidden: true })
  expect(await db.query('SELECT inv_date, inv_num FROM bill_mas ORDER BY id DESC LIMIT 1')).toEqual([{ inv_date: '2027-03-31', inv_num: 'SLT/26-27/122' }])
  expect(await till.wrong()).toEqual([])
})
