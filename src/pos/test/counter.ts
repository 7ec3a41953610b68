// A cashier at the counter of a restaurant, who taps, types and presses keys as cashiers do.
import type { ElementHandle } from 'puppeteer-core'
import type { PracticeCloud } from '../../../practice-cloud/cloud.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

/** `tables`: the restaurant has tables. "shared": several parties can share one. */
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
  /** Tiles that are out of sight are drawn only after scrolling to them. */
  async function tap(name: string) {
    const look = (tile: string) => document.querySelector(tile) ?? void document.querySelector('.dishes')!.scrollBy(0, 20)
    const tile = await page.waitForFunction(look, {}, `.dish-pick[title="${name}"]`)
    await (tile as ElementHandle<HTMLElement>).evaluate(tile => tile.click())
  }
  const lines = () =>
    page.$$eval('.order tbody tr', rows =>
      rows.map(row => `${row.querySelector<HTMLInputElement>('[data-cell=qty]')!.value} ${row.querySelector<HTMLElement>('.wide')!.title}`),
    )
  /** Waits for a question, and presses the button with this text. */
  async function answer(button: string) {
    const found = await page.waitForFunction(
      text => [...document.querySelectorAll<HTMLElement>('.swal2-actions button')].find(button => button.checkVisibility() && button.textContent === text),
      {},
      button,
    )
    await (found as ElementHandle<HTMLElement>).click()
  }
  /** Waits until the order is held or billed, and the next one can begin. */
  const next = () => page.waitForFunction(() => document.querySelector('#posCount')?.textContent === '0 items' && document.activeElement?.id === 'posSearch')
  const db = screen.cloud.books('NIVRA3')
  return {
    ...screen,
    db,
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
    /** The values of all boxes on the page, without the bill's number. */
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
    /** Puts the order aside without a ticket for the kitchen. */
    async putAside() {
      await page.keyboard.press('F6')
      await answer('Hold Only')
      await next()
    },
    /** Notes something on the only held order, as another counter would that has read none of its versions. */
    async noteElsewhere(note: string) {
      const [held] = await db.find('pos_hold_mas', {})
      const entry = JSON.parse(held!.entry)
      await db.update('pos_hold_mas', { id: held!.id }, { entry: JSON.stringify({ ...entry, id: entry.id + 1, past: [], note }) })
    },
    /** Opens the latest held order. */
    resume: () => page.locator('.held-strip .pos-held-row').click(),
    /** The numbers of the kitchen's tickets, which open as PDFs where there is no printer. */
    tickets: () => screen.desktop.asked.map(([, file]) => /KOT_(.*)_\d+\.pdf$/.exec(String(file))?.[1]),
    async held() {
      await page.waitForSelector('.held-strip .pos-held-row')
      return page.$$eval('.held-strip .pos-held-row', rows => rows.map(row => row.textContent!))
    },
  }
}
