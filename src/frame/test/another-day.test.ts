import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openTill } from '../../billing/test/till.ts'
import type { Database } from '../../books/database.ts'
import { openCounter } from '../../pos/test/counter.ts'
import { movingClock } from '../../test/moving-clock.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { today } from '../../toolkit/rules/calendar.ts'

interface Entry extends Pick<Awaited<ReturnType<typeof openScreen>>, 'page' | 'cloud'> {
  db: Database
  company?: string
  date: string
  /** What a user enters until it could be saved. */
  begin: () => Promise<unknown>
  save: () => Promise<unknown>
  /** What the user does after the save. */
  pay?: () => Promise<unknown>
  /** The days of what was entered on this page, newest first. */
  days: string
}

let numbers = 0
async function bill(address: string, party: string, isBought = false): Promise<Entry> {
  const till = await openTill(address)
  return {
    ...till,
    date: '#invoiceDate',
    async begin() {
      await till.party(party)
      if (isBought) await till.page.type('#invoiceNo', `DCD/${++numbers}`, { delay: 100 })
      await till.add('Tata Salt', 1)
    },
    save: () => till.page.click('#generateInvoiceBtn'),
    async pay() {
      await till.page.waitForSelector('#accountingModal.show')
      await till.pay()
    },
    days: `SELECT inv_date AS day FROM ${isBought ? 'pur_order_mas' : 'bill_mas'} ORDER BY id DESC`,
  }
}

const entries: Record<string, () => Promise<Entry>> = {
  Sales: () => bill('billing', 'Ganesh'),
  Purchase: () => bill('purchaseorder', 'Deccan', true),
  async 'The touch counter'() {
    const counter = await openCounter()
    return {
      ...counter,
      company: 'NIVRA3',
      date: '#invoiceDate',
      begin: () => counter.tap('Masala Dosa'),
      save: () => counter.page.keyboard.press('F8'),
      pay: counter.pay,
      days: 'SELECT inv_date AS day FROM bill_mas ORDER BY id DESC',
    }
  },
  async 'A receipt'() {
    const screen = await openScreen('debtors')
    const { page, cloud } = screen
    return {
      ...screen,
      db: cloud.books(),
      date: '#fs_date',
      async begin() {
        await page.waitForSelector('.pending-list tr.current')
        await page.keyboard.press('f')
        await page.waitForFunction(() => document.activeElement?.id === 'fs_amount')
        await page.keyboard.type('10')
      },
      save: () => press(page, 'Alt+s'),
      days: 'SELECT entry_date AS day FROM money_group ORDER BY id DESC',
    }
  },
  async 'Stock Entry'() {
    const screen = await openScreen('stock')
    const { page, cloud } = screen
    const box = '[data-rk="product:8"] [data-box=qty]'
    return {
      ...screen,
      db: cloud.books(),
      date: '#stock_date',
      async begin() {
        await page.waitForSelector(box)
        await page.type(box, '12')
      },
      save: () => page.click('#saveBtn'),
      days: "SELECT stock_date AS day FROM stock_mas WHERE kind = 'entry' ORDER BY id DESC",
    }
  },
}

/** With the setting `TODAY` the shop may already be past these days. */
const beforeThat = test.runIf(today(new Date()) < '2026-12-31')

beforeThat.each(Object.keys(entries))(
  '%s goes on over midnight, New Year and 31 March, and in a year that is opened on another PC',
  async name => {
    const { page, cloud, company, db, date, begin, save, pay, days } = await entries[name]!()
    const office = await openScreen('home', { cloud, company, as: 2 })
    const clock = movingClock(page)
    const itIs = async (time: string) => {
      await clock(`${time}+05:30`)
      await page.mouse.move(300, Math.random() * 9) // somebody comes to the PC
    }
    const comesOn = async (time: string) => {
      await page.waitForFunction(() => !(window as unknown as { nivraIsStopped(): boolean }).nivraIsStopped())
      await clock(`${time}+05:30`)
      await page.reload()
    }
    const isDated = (day: string, says = '') =>
      expect
        .poll(() =>
          page.evaluate(date => [document.querySelector<HTMLInputElement>(date)!.value, document.querySelector('.date-kept')?.textContent ?? ''], date),
        )
        .toEqual([day, says])
    const isSaved = (...saved: string[]) =>
      expect.poll(async () => (await db.query<{ day: string }>(days)).slice(0, saved.length).map(({ day }) => day.slice(0, 10))).toEqual(saved)
    await page.bringToFront()
    await comesOn('2026-12-31T23:59')
    await page.waitForFunction(date => document.querySelector<HTMLInputElement>(date)?.value || document.querySelector(`.modal ${date}`), {}, date)
    await itIs('2027-01-01T00:01')
    await begin()
    await isDated('2027-01-01')
    await itIs('2027-01-02T00:01')
    await isDated('2027-01-01', 'Keeps its date: today is 02/01/2027.')
    await save()
    await itIs('2027-01-03T00:01')
    await pay?.()
    await isSaved('2027-01-01')

    await comesOn('2027-03-31T23:58')
    await begin()
    await isDated('2027-03-31')
    await itIs('2027-04-01T10:00')
    await page.waitForSelector('.year-hint ::-p-text(which is not added yet)')
    await office.host.ask('addFy', { start_year: 2027, make_active: true }, office.windows.main)
    await save()
    await isDated('2027-04-01', 'Was 31/03/2027: FY 2027-28 takes the entries now.')
    await page.waitForSelector('.swal2-title ::-p-text(Financial year locked)')
    await page.keyboard.press('Enter')
    await page.waitForSelector('.swal2-popup', { hidden: true })
    await save()
    await pay?.()
    await isSaved('2027-04-01', '2027-01-01')
    expect(await disagreements(db)).toEqual([])
  },
  60_000,
)

test('the first keys of the morning are typed into the box with the cursor', async () => {
  const { page } = await openScreen('billing', { now: '2026-12-28T20:00+05:30' })
  await page.waitForFunction(() => document.activeElement?.id === 'customerSearch')
  await movingClock(page)('2026-12-29T09:00+05:30')
  await page.keyboard.type('ganesh', { delay: 100 })
  expect(await page.$eval('#customerSearch', box => (box as HTMLInputElement).value)).toBe('ganesh')
})
