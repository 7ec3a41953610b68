// Opens the page of a school's desk, where parents pay, and works there by keys.
import type { KeyInput } from 'puppeteer-core'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

export async function openDesk(address = 'educationbill') {
  const screen = await openScreen(address, { company: 'NIVRA4' })
  const { page, cloud } = screen
  const db = cloud.books('NIVRA4')
  const count = (selector: string) => page.$$eval(selector, found => found.length)

  return {
    ...screen,
    db,
    press: (keys: string) => press(page, keys),
    text: (selector: string) => page.$eval(selector, element => (element as HTMLInputElement).value || element.textContent),
    /** Chooses a student. `down`: the place in the list, where several have the same name. */
    async student(name: string, down = 1) {
      await page.focus('#customerSearch')
      await page.keyboard.sendCharacter(name)
      await page.waitForSelector('#customerDropdown [role=option]')
      for (let row = 0; row < down; row++) await page.keyboard.press('ArrowDown')
      await page.keyboard.press('Enter')
      await page.waitForFunction(() => document.querySelector('#customerDetails')?.textContent?.includes('Roll No'))
    },
    /** Picks a fee with Enter and adds it with the next. Types its price, if one is given. */
    async fee(name: string, price?: number) {
      const lines = await count('#billingTableBody tr')
      await page.focus('#productSearch')
      await page.keyboard.sendCharacter(name)
      await page.waitForSelector('#productDropdown [role=option]')
      await page.keyboard.press('Enter')
      await page.waitForFunction(() => !(document.querySelector('#addItemBtn') as HTMLButtonElement).disabled)
      await page.keyboard.press('Enter')
      await page.waitForFunction(
        before => document.querySelectorAll('#billingTableBody tr').length > before && (document.activeElement as HTMLElement).dataset.field === 'prod_price',
        {},
        lines,
      )
      if (price === undefined) return
      await page.keyboard.type(String(price))
      await page.keyboard.press('Enter')
    },
    /** Saves the bill and pays it whole: "d" in cash, "f" by bank, "j" later. */
    async pay(way: KeyInput) {
      await press(page, 'Alt+S')
      await page.waitForSelector('#accountingModal.show')
      await press(page, `Control+${way}`)
      await press(page, 'Control+s')
      await page.waitForSelector('#accountingModal', { hidden: true })
    },
    last: async () => (await db.query('SELECT * FROM edu_bill_mas ORDER BY id DESC LIMIT 1'))[0]!,
    wrong: () => disagreements(db),
  }
}
