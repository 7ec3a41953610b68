// Measures the floor plan of a restaurant with 120 tables, half of them taken.
import type { Row } from './bench.ts'
import { openTrial, type Trial } from './trial.ts'

/**
 * Measures two things on one restaurant that is opened at first use and shared by both rows: the
 * work of a refresh, and the way from a tap to a filled bill. The data is written to the books
 * before the billing page loads. Each go leaves the floor on the screen, which the next one needs.
 */
const TABLES = 120
const LINES = 20
const ANSWER_MS = 50

let opened: Promise<Trial> | undefined
/**
 * Keeps the promise, not the trial, so that a second call during the opening waits for the same
 * restaurant instead of filling another.
 */
const restaurant = () => (opened ??= open())

async function open() {
  const trial = await openTrial({ company: 'NIVRA3' })
  const db = trial.cloud.books()
  await db.insert('app_settings', { name: 'dinein_multi_party', value: '1' })
  const seated = await db.query('SELECT id FROM dining_table_mas')
  // Adds only what is missing: with 8 tables there already, it adds B8 to B119, which makes 120.
  for (let table = seated.length; table < TABLES; table++)
    await db.insert('dining_table_mas', { table_name: `B${table}`, area: 'Garden', seats: 4, kind: 'table', sort_order: table, stat: 1 })
  const dishes = await db.query<{ id: number; prod_name: string }>(`SELECT id, prod_name FROM prod_mas ORDER BY id LIMIT ${LINES}`)
  const lines = dishes.map(({ id, prod_name: name }) => ({ id, name, batch_id: null, qty: 1, price: 90, discPercentage: 0, productDiscount: 0, mrp: 90 }))
  // An hour ago in UTC, cut to the form of the database: 2025-04-01T10:00:00.000Z becomes
  // 2025-04-01 10:00:00.
  const created_at = new Date(Date.now() - 3_600_000).toISOString().slice(0, 19).replace('T', ' ')
  // Takes the odd ids 1 to 119, so 60 of the 120 tables. This relies on table ids that run from 1
  // without gaps.
  for (let table_id = 1; table_id <= TABLES; table_id += 2) {
    const key = `order ${table_id}`
    const entry = {
      key,
      id: 1,
      kotted: {},
      kotNos: [],
      customerId: 1000,
      total: 0,
      gstMode: 1,
      lines,
      tableId: table_id,
      tableName: `T${table_id}`,
      partyNo: 1,
    }
    // The total is 20 lines at 90 each, written out as 1800, so it must change together with LINES
    // or the price.
    const row = { hold_key: key, table_id, party_no: 1, item_count: LINES, total: 1800, entry: JSON.stringify(entry), created_at, updated_at: created_at }
    await db.insert('pos_hold_mas', row)
  }
  await trial.page.goto(`${trial.origin}/home`)
  // The browser keeps localStorage for each origin, so a page of this origin has to be open first.
  // Billing is loaded after it and finds the value there.
  await trial.page.evaluate(() => localStorage.setItem('nivra_pos_mode', '1'))
  await trial.page.goto(`${trial.origin}/billing`)
  await trial.stocked()
  await trial.page.waitForSelector('.table-card.taken')
  return trial
}

const table = '.floor .table-card[data-table="1"]'

export const tablesOfARestaurant: Row[] = [
  {
    what: `A refresh of ${TABLES} tables, half of them taken, that changes nothing`,
    async go() {
      const { page, keepsAtWork } = await restaurant()
      const click = (button: string) => keepsAtWork(() => page.$eval(button, element => (element as HTMLElement).click()))
      const anyway = await click('.floor h1') // the floor also works without a refresh, on its clock for example
      // A click on the heading costs what any click costs. If it takes 4 ms of work and the
      // refresh 6, the result is 2.
      return (await click('.floor [title=Refresh]')) - anyway
    },
    limit: 5,
    goes: 10,
  },
  {
    what: `A tap on "Add / Edit Items" until an order of ${LINES} lines is on the bill`,
    async go() {
      const { page, cloud } = await restaurant()
      await page.bringToFront()
      await page.waitForSelector(table)
      await page.$eval(table, card => (card as HTMLElement).click()) // not a real click: the page would ignore it as the second tap at the same place
      await page.waitForSelector('.option-card[value=add]')
      // Starts only when the options are on the screen, so that the steps before them aren't
      // affected, and ends before the bill is discarded.
      cloud.misbehave('*', 'far')
      const time = await page.evaluate(async lines => {
        const from = performance.now()
        document.querySelector<HTMLElement>('.option-card[value=add]')!.click()
        // Both must hold: all lines are on the bill and the floor is gone. Either alone could end
        // the time too early.
        while (document.querySelectorAll('.order tbody tr').length < lines || document.querySelector('.floor')) await new Promise(done => setTimeout(done))
        return performance.now() - from
      }, LINES)
      cloud.behave()
      // Brings the floor back, so that the next go finds table 1 there to tap.
      await page.evaluate(() => (window as unknown as { PosMode: { discardBill(): void } }).PosMode.discardBill())
      await page.waitForSelector(table)
      return time
    },
    against: { what: 'one answer', go: async () => ANSWER_MS },
    limit: 4,
  },
]
