// A person at the Sales page: picks, types and presses as users do.
import type { KeyInput } from 'puppeteer-core'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import type { SettingName } from '../../core/rules/settings.ts'
import { openScreen } from '../../test/open-screen.ts'
import { scan } from '../../test/scan.ts'

const payBoxes = { cash: '#cashInput', bank: '#bankInput1', credit: '#creditInput', advance: '#advanceApply' }

export async function openTill(address = 'billing', given: Parameters<typeof openScreen>[1] = {}) {
  const screen = await openScreen(address, given)
  const { page, cloud } = screen
  const db = cloud.books(given.company)

  const text = (selector: string) => page.$eval(selector, element => (element as HTMLInputElement).value || element.textContent)
  const pick = async (box: string, list: string, typed: string) => {
    await page.click(box, { clickCount: 3 })
    await page.keyboard.sendCharacter(typed) // the keys of a test would be as fast as a scanner's
    await page.locator(`${list} [role=option]`).click()
  }
  const lines = () => page.$$eval('#billingTableBody tr', rows => rows.length)

  /** Presses Generate or Update, and waits for the payment popup. Returns the requests to the cloud. */
  async function generate() {
    const asked = cloud.log.length
    await page.locator('#generateInvoiceBtn').click() // the page may just be drawn anew
    await page.waitForSelector('#accountingModal.show')
    return cloud.log.slice(asked)
  }
  const press = async (letter: KeyInput) => {
    await page.keyboard.down('Control')
    await page.keyboard.press(letter)
    await page.keyboard.up('Control')
  }
  /** Types amounts into the payment popup. Amounts that aren't named stay as they are. */
  async function enter(amounts: Partial<Record<keyof typeof payBoxes, number>>) {
    for (const [way, amount] of Object.entries(amounts)) {
      await page.click(payBoxes[way as keyof typeof payBoxes], { clickCount: 3 })
      await page.keyboard.type(String(amount))
    }
  }
  /** Saves the payment, and waits until the books have it. */
  async function pay(amounts: Parameters<typeof enter>[0] = {}) {
    await enter(amounts)
    await press('s')
    await page.waitForSelector('#accountingModal', { hidden: true })
  }
  /** Opens the latest bill to correct it. */
  async function reopen() {
    const [{ id }] = (await db.query('SELECT MAX(id) AS id FROM bill_mas')) as [{ id: number }]
    const open = () => page.goto(`${screen.origin}/billing?edit=${id}`).catch(() => {})
    do
      await open() // the page may be opening the next bill, and show that instead
    while (!page.url().includes('edit='))
    await page.waitForSelector('#billingTableBody tr')
    return id
  }

  return {
    ...screen,
    db,
    text,
    lines,
    generate,
    press,
    enter,
    pay,
    reopen,
    /** Waits for what the page says in a dialog, and agrees to it. */
    async told() {
      await page.waitForSelector('.swal2-confirm', { visible: true })
      const said = await page.$eval(
        '.swal2-popup',
        popup => `${popup.querySelector('.swal2-title')!.textContent}: ${popup.querySelector('.swal2-html-container')!.textContent}`,
      )
      await page.click('.swal2-confirm')
      await page.waitForSelector('.swal2-popup', { hidden: true })
      return said
    },
    scan: (code: string) => scan(page, code),
    party: (name: string) => pick('#customerSearch', '#customerDropdown', name),
    async add(product: string, qty: number) {
      await pick('#productSearch', '#productDropdown', product)
      await page.click('#quantityInput', { clickCount: 3 })
      await page.type('#quantityInput', String(qty))
      const before = await lines()
      await page.keyboard.press('Enter')
      await page.waitForFunction(count => document.querySelectorAll('#billingTableBody tr').length > count, {}, before)
    },
    async setCell(row: number, field: string, value: number) {
      await page.click(`#billingTableBody tr:nth-child(${row}) [data-field=${field}]`)
      await page.keyboard.press('End')
      for (let digits = 0; digits < 8; digits++) await page.keyboard.press('Backspace')
      await page.keyboard.type(String(value))
      await page.keyboard.press('Tab')
    },
    /** Saves the bill on the customer's credit, a walk-in bill in cash, and opens it again. */
    async save() {
      const asked = await generate()
      await press('d')
      await press('j')
      await pay()
      await reopen()
      return asked
    },
    async stock(name: string) {
      const [row] = await db.query<{ qty: number }>(
        `SELECT (SELECT SUM(qty) FROM stock_mas WHERE prod_id = p.id) - (SELECT COALESCE(SUM(qty), 0) FROM stock_use_mas WHERE prod_id = p.id) AS qty
         FROM prod_mas p WHERE prod_name LIKE ?`,
        `${name}%`,
      )
      return row!.qty
    },
    /**
     * Changes a setting of the company. An open page keeps the old value. A new page waits for this one; with `isLate` it begins with the value that this PC
     * knew.
     */
    async setting(name: SettingName, value: string, { isLate = false } = {}) {
      if (!isLate) await page.evaluateOnNewDocument(() => localStorage.removeItem('known.company'))
      return screen.host.ask('saveSettings', { [name]: value }, screen.windows.main)
    },
    wrong: () => disagreements(db),
  }
}
