// Billing at the counter of a shop with 100,000 products.
import type { Row } from './bench.ts'
import type { Trial } from './trial.ts'

/** Runs in the page: a barcode scanner types into the product box. Answers how long the bill took to have the line on the screen. */
async function scan(code: string) {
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
  document.body.getBoundingClientRect() // laid out
  return performance.now() - from
}

/** Runs in the page: picks the first customer. Answers when that was done, counted from the opening of the page. */
async function pickCustomer() {
  const until = async <Found>(look: () => Found) => {
    for (;;) {
      const found = look()
      if (found) return found
      await new Promise(done => setTimeout(done, 5))
    }
  }
  const box = await until(() => document.querySelector<HTMLInputElement>('#customerSearch:focus'))
  const option = await until(() => {
    box.dispatchEvent(new InputEvent('input', { bubbles: true }))
    return document.querySelector<HTMLElement>('#customerDropdown [role=option]')
  })
  option.click()
  for (const type of ['mousedown', 'mouseup', 'click']) option.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }))
  await until(() => document.querySelector('#customerDetails')?.textContent)
  return performance.now()
}

export async function atTheCounter({ page, origin, cloud, host }: Trial): Promise<Row[]> {
  const { ask } = host
  const codes = await cloud.books().query<{ barcode: string }>("SELECT barcode FROM prod_batch WHERE barcode <> '' ORDER BY id LIMIT 400")
  let next = 0
  const scanned = () => page.evaluate(scan, codes[next++]!.barcode)
  const open = async () => {
    await page.evaluate(() => (window as { __unsavedGuardClear?(): void }).__unsavedGuardClear?.())
    await page.goto(`${origin}/billing`)
    await page.bringToFront()
  }
  return [
    {
      what: 'Opening billing until a scan is a line, of 100,000 products',
      async go() {
        await open()
        const picked = await page.evaluate(pickCustomer)
        host.ask = (name, ...asked) => (name === 'readAndKeep' ? new Promise(() => {}) : ask(name, ...asked)) // from now on the copy on this PC must do
        return picked + (await scanned())
      },
      limit: 1500,
      goes: 5,
    },
    {
      what: 'A scan onto a bill of 200 lines',
      async go() {
        while ((await page.$$eval('#billingTableBody tr', rows => rows.length)) < 200) await scanned()
        return scanned()
      },
      limit: 50,
    },
  ]
}
