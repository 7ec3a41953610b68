// Measures billing by touch in a restaurant with 2,000 dishes.
import { press } from '../src/test/press.ts'
import type { Measure, Row } from './bench.ts'
import { openTrial, type Trial } from './trial.ts'

const DISHES = 2000
const ANSWER_MS = 50

let opened: Promise<Trial> | undefined
/** Opens the restaurant when its first row is measured. */
const restaurant = () => (opened ??= open())
async function open() {
  const trial = await openTrial()
  const db = trial.cloud.books()
  for (let dish = 0; dish < DISHES; dish++) {
    const prod_id = await db.insert('prod_mas', {
      prod_name: `Dish ${dish} of the House`,
      category: `Course ${dish % 14}`,
      tax_id: 3,
      cgst: 2.5,
      sgst: 2.5,
      uom: 'Nos',
    })
    await db.insert('prod_batch', { prod_id, prod_code: String(dish + 1), mrp: 90, prod_price: 90, ret_sel_price: 90, barcode_type: 'none' })
  }
  await trial.host.ask('saveSettings', { stock_check_enabled: '0' }, trial.windows.main)
  await trial.page.goto(`${trial.origin}/billing`)
  await trial.stocked() // this PC has a copy of the products
  return trial
}

/** Drops the order on the page. */
async function leave({ page }: Trial) {
  await page.evaluate(() => {
    const { PosMode, __unsavedGuardClear } = window as { PosMode?: { itemCount(): number; discardBill(): void }; __unsavedGuardClear?(): void }
    __unsavedGuardClear?.()
    if (PosMode?.itemCount()) PosMode.discardBill()
  })
  await page.waitForFunction(() => !document.querySelector('.order tbody tr'))
}
/** Switches between billing by touch and by keys, from the next opening on. */
const inView = (trial: Trial, isTouch: boolean) =>
  trial.page.evaluate(isTouch => (isTouch ? localStorage.setItem('nivra_pos_mode', '1') : localStorage.removeItem('nivra_pos_mode')), isTouch)

/** Runs in the page: taps the first dish until it is on the order, and returns the milliseconds since the page began to open. */
async function tapFirst() {
  let lineAt = 0
  // An observer is more exact than the loop below, whose next turn waits until the browser has drawn.
  new MutationObserver(() => {
    if (document.querySelector('.order tbody tr')) lineAt ||= performance.now()
  }).observe(document, { childList: true, subtree: true })
  for (;;) {
    if (lineAt) return lineAt
    document.querySelector<HTMLElement>('.dish-pick')?.click()
    await new Promise(done => setTimeout(done, 5))
  }
}
/** Runs in the page: picks the first customer, and returns the milliseconds since the page began to open. */
async function pickFirst() {
  for (;;) {
    document.querySelector('#customerSearch:focus')?.dispatchEvent(new InputEvent('input', { bubbles: true }))
    const option = document.querySelector<HTMLElement>('#customerDropdown [role=option]')
    option?.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
    if (document.querySelector<HTMLInputElement>('#customerSearch')?.value) return performance.now()
    await new Promise(done => setTimeout(done, 5))
  }
}

/** Runs in the page: taps a dish that isn't on the order yet, and returns the milliseconds until its line is there. */
async function tap() {
  const count = () => document.querySelectorAll('.order tbody tr').length
  const before = count()
  const dish = () => document.querySelector<HTMLElement>('.dish:not(.on-bill) .dish-pick')
  while (!dish()) {
    document.querySelector('.dishes')!.scrollBy(0, 100) // further dishes are drawn when the user scrolls
    await new Promise(done => setTimeout(done, 20))
  }
  const from = performance.now()
  dish()!.click()
  while (count() === before) await new Promise(done => setTimeout(done))
  document.body.getBoundingClientRect() // makes the browser lay out the page
  return performance.now() - from
}

/** Opens Sales with an empty order, by touch or by keys. */
async function at(isTouch: boolean) {
  const trial = await restaurant()
  await inView(trial, isTouch)
  await leave(trial)
  await trial.page.goto(`${trial.origin}/billing`)
  await trial.page.bringToFront()
  return trial
}

const oneAnswer: Measure = { what: 'one answer', go: async () => ANSWER_MS }

export const byTouch = (large: Trial): Row[] => [
  {
    what: `Opening billing in POS until a tile takes a tap, ${DISHES} dishes`,
    go: async () => (await at(true)).page.evaluate(tapFirst),
    against: { what: 'until a customer can be picked', go: async () => (await at(false)).page.evaluate(pickFirst) },
    limit: 1.4, // it also draws the tiles and the order
  },
  {
    what: 'A tap until its line stands in the order of 30',
    async go() {
      const { page } = await restaurant()
      const lines = await page.$$eval('.order tbody tr', rows => rows.length)
      if (lines < 28 || lines > 40) {
        await at(true)
        await page.waitForSelector('.dish')
        for (let line = 0; line < 29; line++) await page.evaluate(tap)
      }
      return page.evaluate(tap)
    },
    limit: 16,
    goes: 20,
  },
  {
    what: 'Holding an order with a ticket until the next can begin',
    async go() {
      const { page, cloud } = await at(true)
      await page.waitForSelector('.dish')
      await page.evaluate(tap)
      cloud.misbehave('*', 'far')
      await press(page, 'F6')
      await page.waitForSelector('.swal2-confirm')
      const time = await page.evaluate(async () => {
        document.querySelector<HTMLElement>('.swal2-confirm')!.click()
        const from = performance.now()
        while (document.querySelector('.order tbody tr') || document.activeElement?.id !== 'posSearch') await new Promise(done => setTimeout(done))
        return performance.now() - from
      })
      cloud.behave()
      return time
    },
    against: oneAnswer,
    limit: 3,
  },
  {
    what: "A key in the tiles' search, 100,000 products",
    async go() {
      if (!(await large.page.$('.pos #posSearch'))) {
        await large.page.goto(`${large.origin}/billing`)
        await inView(large, true)
        await large.page.reload()
        await large.stocked()
        await inView(large, false)
        await large.page.click('#posSearch')
      }
      return large.presses((typed.shift() ?? 'Backspace') as never)
    },
    limit: 16,
    goes: 20,
  },
]
const typed = [...'basmati rice']
