// A cashier at the counter of the restaurant: taps, types and presses as cashiers do.
import type { ElementHandle } from 'puppeteer-core'
import type { PracticeCloud } from '../../../practice-cloud/cloud.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

/** `tables`: guests are seated; "shared": several parties at one table. */
export async function openCounter({ cloud, as = 1, tables }: { cloud?: PracticeCloud; as?: number; tables?: true | 'shared' } = {}) {
  const screen = await openScreen('login', { company: 'NIVRA3', cloud, as })
  const { page, origin } = screen
  const switches = { dinein_enabled: tables ? '1' : '0', dinein_multi_party: tables === 'shared' ? '1' : '0' }
  for (const [name, value] of cloud ? [] : Object.entries(switches)) await screen.cloud.books('NIVRA3').insert('app_settings', { name, value })
  await page.evaluate(() => localStorage.setItem('nivra_pos_mode', '1'))
  await page.goto(`${origin}/billing`)
  await page.waitForSelector('.dish')
  await page.waitForFunction(() => document.querySelector('#posCustomerBtn')?.textContent?.includes('Walk-in'))

  const text = (selector: string) => page.$eval(selector, element => element.textContent!.trim())
  /** Tiles out of sight come when somebody scrolls to them. */
  async function tap(name: string) {
    const look = (tile: string) => document.querySelector(tile) ?? void document.querySelector('.dishes')!.scrollBy(0, 20)
    const tile = await page.waitForFunction(look, {}, `.dish-pick[title="${name}"]`)
    await (tile as ElementHandle<HTMLElement>).evaluate(tile => tile.click())
  }
  const lines = () =>
    page.$$eval('.order tbody tr', rows =>
      rows.map(row => `${row.querySelector<HTMLInputElement>('[data-cell=qty]')!.value} ${row.querySelector('.wide')!.textContent}`),
    )
  /** Waits for a question, and presses the button that is called so. */
  async function answer(button: string) {
    const found = await page.waitForFunction(
      text => [...document.querySelectorAll<HTMLElement>('.swal2-actions button')].find(button => button.checkVisibility() && button.textContent === text),
      {},
      button,
    )
    await (found as ElementHandle<HTMLElement>).click()
  }
  /** The order on the screen has been put aside, or billed, and the next one can begin. */
  const next = () => page.waitForFunction(() => document.querySelector('#posCount')?.textContent === '0 items' && document.activeElement?.id === 'posSearch')
  return {
    ...screen,
    db: screen.cloud.books('NIVRA3'),
    text,
    tap,
    lines,
    answer,
    async type(code: string) {
      await page.focus('#posSearch')
      await page.keyboard.sendCharacter(code)
      await page.keyboard.press('Enter')
    },
    next,
    /** What stands in the boxes of the page, but for the bill's number. */
    boxes: () =>
      page.$$eval('#page :is(input, select)', boxes =>
        boxes.flatMap(box => (box.id === 'invoiceNo' ? [] : [[box.id, (box as HTMLInputElement).value, (box as HTMLInputElement).checked]])),
      ),
    async pay() {
      await page.waitForSelector('#accountingModal.show')
      await press(page, 'Control+d')
      await press(page, 'Control+s')
      await next()
    },
    /** Opens the latest order that was put aside. */
    resume: () => page.locator('.held-strip .pos-held-row').click(),
    /** The numbers of the kitchen's tickets: without a printer they open as PDFs. */
    tickets: () => screen.desktop.asked.map(([, file]) => /KOT_(.*)_\d+\.pdf$/.exec(String(file))?.[1]),
    async held() {
      await page.waitForSelector('.held-strip .pos-held-row')
      return page.$$eval('.held-strip .pos-held-row', rows => rows.map(row => row.textContent!))
    },
  }
}
