// Measures billing at the counter of a shop with 100,000 products.
import { press } from '../src/test/press.ts'
import { scan as scanKeys } from '../src/test/scan.ts'
import type { Measure, Row } from './bench.ts'
import { calculator } from './tools.ts'
import type { Trial } from './trial.ts'

/** Runs in the page: types a barcode into the product box as a scanner does, and returns the milliseconds until the line is on the bill. */
export async function scan(code: string) {
  const box = document.querySelector<HTMLInputElement>('#productSearch')!
  const rows = () => document.querySelectorAll('#billingTableBody tr').length
  const before = rows()
  box.focus()
  const key = (key: string) => box.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  for (const character of code) {
    key(character)
    box.value += character
    box.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  const from = performance.now()
  key('Enter')
  while (rows() === before) await new Promise(done => setTimeout(done))
  document.body.getBoundingClientRect() // makes the browser lay out the page
  return performance.now() - from
}

/** Runs in the page: picks the first customer, and returns the milliseconds from the opening of the page until then. */
export async function pickCustomer() {
  const until = async <Found>(look: () => Found) => {
    for (;;) {
      const found = look()
      if (found) return found
      await new Promise(done => setTimeout(done, 5))
    }
  }
  const box = () => document.querySelector('#customerSearch:focus') // the page replaces the box when the settings arrive
  await until(box)
  const option = await until(() => {
    box()?.dispatchEvent(new InputEvent('input', { bubbles: true }))
    return document.querySelector<HTMLElement>('#customerDropdown [role=option]')
  })
  option.click()
  for (const type of ['mousedown', 'mouseup', 'click']) option.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }))
  await until(() => (window as { selectedCustomer?: unknown }).selectedCustomer)
  return performance.now()
}

/** Runs in the page: returns the milliseconds until the next bill has taken a scanned code, which waits for a customer. */
async function codeTaken() {
  const from = performance.now()
  while (!document.querySelector('#chosenProduct')?.textContent?.includes('waiting')) await new Promise(done => setTimeout(done))
  return performance.now() - from
}

/** Runs in the page: opens the pop-up for a new product, and returns the milliseconds until its first box has the cursor. */
async function enterProduct() {
  const from = performance.now()
  document.querySelector<HTMLElement>('#addQuickItemBtn')!.click()
  while (!document.activeElement!.matches('#quickProductForm input')) await new Promise(done => setTimeout(done))
  document.body.getBoundingClientRect() // makes the browser lay out the page
  const time = performance.now() - from
  document.querySelector<HTMLElement>('#productQuickModal .btn-close')!.click()
  return time
}

export async function atTheCounter(trial: Trial): Promise<Row[]> {
  const { page, origin, cloud, host, windows, opens, stocked } = trial
  const { ask } = host
  await host.ask('saveSettings', { party_last_price_enabled: '1' }, windows.main)
  const bills = await cloud.books().query<{ id: number }>('SELECT id FROM bill_mas WHERE del_flag = 0 ORDER BY id DESC LIMIT 2')
  const lineIsThere = '#billingTableBody tr'
  const codes = await cloud.books().query<{ barcode: string }>("SELECT barcode FROM prod_batch WHERE barcode <> '' ORDER BY id LIMIT 400")
  let next = 0
  const scanned = () => page.evaluate(scan, codes[next++]!.barcode)
  const open = async (address: string) => {
    await page.goto(`${origin}/${address}`)
    await page.bringToFront()
  }
  let hasCopy = false
  const opening = (address: string): Measure => ({
    what: `Opening ${address} until a scan is a line, of 100,000 products`,
    async go() {
      if (!hasCopy) {
        await open('billing')
        await stocked()
        hasCopy = true
      }
      host.ask = (name, ...asked) => (name === 'readAndKeep' ? new Promise(() => {}) : ask(name, ...asked)) // only the PC's copy is left
      await open(address)
      const time = (await page.evaluate(pickCustomer)) + (await scanned())
      host.ask = ask
      return time
    },
  })
  let isSelling = false
  /** Pays a bill and scans for the next customer at once. Returns the milliseconds until the code is taken, without the server's share. */
  async function payAndScan() {
    if (!isSelling) {
      await open('billing')
      await stocked() // the server has finished the requests of other rows
    }
    isSelling = true
    await page.evaluate(pickCustomer)
    await scanned()
    await page.waitForSelector('#generateInvoiceBtn:enabled') // the bill has its number
    await press(page, 'Alt+S')
    await page.waitForSelector('#accountingModal.show')
    let servers = 0
    host.ask = async (name, ...asked) => {
      const from = performance.now()
      const answer = await ask(name, ...asked)
      if (name === 'saveSalePayment') servers = performance.now() - from
      return answer
    }
    const taken = page.evaluate(codeTaken)
    await press(page, 'Control+s')
    await scanKeys(page, codes[0]!.barcode)
    const time = await taken
    host.ask = ask
    return time - servers
  }
  async function openLongBill() {
    const lines = () => page.$$eval('#billingTableBody tr', rows => rows.length)
    if ((await lines()) < 200) {
      await open('billing')
      await page.evaluate(pickCustomer)
    }
    while ((await lines()) < 200) await scanned()
  }
  return [
    { ...opening('billing'), limit: 1500, goes: 5 },
    {
      what: 'Opening billing until a scan is a line, 100,000 products, while the server takes 3 s for each answer',
      async go() {
        cloud.misbehave('*', 'slow')
        await open('billing')
        const picked = await page.evaluate(pickCustomer)
        const time = picked + (await scanned())
        cloud.behave()
        return time
      },
      limit: 800,
      goes: 5,
    },
    {
      what: 'From the press that saves the payment until the next bill takes a scan, without the server’s time',
      go: payAndScan,
      limit: 100,
      goes: 5,
    },
    {
      what: 'A scan onto a bill of 200 lines, with the customer’s history and last prices',
      async go() {
        await openLongBill()
        return scanned()
      },
      limit: 50,
    },
    calculator(trial, openLongBill),
    {
      what: 'The empty pop-up of a product, 100,000 products',
      async go() {
        if (!(await page.$('#addQuickItemBtn'))) await opens('billing', 'input:focus')
        return page.evaluate(enterProduct)
      },
      limit: 100,
    },
    {
      what: 'Page Up until the lines of the earlier bill are there',
      async go() {
        await opens(`billing?edit=${bills[0]!.id}`, lineIsThere)
        const from = performance.now()
        await page.keyboard.press('PageUp')
        await page.waitForFunction(id => location.search.includes(`edit=${id}`) && document.querySelector('#billingTableBody tr'), {}, bills[1]!.id)
        return performance.now() - from
      },
      against: {
        what: 'opening it by its address',
        async go() {
          await opens(`billing?edit=${bills[0]!.id}`, lineIsThere)
          const from = performance.now()
          await page.goto(`${origin}/billing?edit=${bills[1]!.id}`)
          await page.waitForFunction(() => document.querySelector('#billingTableBody tr'))
          return performance.now() - from
        },
      },
      limit: 1.3,
      goes: 5,
    },
    { ...opening('so_order'), against: opening('billing'), limit: 1.2 },
  ]
}
