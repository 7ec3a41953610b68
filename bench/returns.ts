// Measures a sales return by a customer with 20,000 sold lines.
import type { Row } from './bench.ts'
import { atCloud } from './road.ts'
import type { Trial } from './trial.ts'

/** So many of the walk-in customer's bills have 20,000 lines together. */
const BILLS = 6_470

/** Runs in the page: picks the customer, and returns the milliseconds until the first line has taken a quantity. */
async function pickUntilTyped() {
  const from = performance.now()
  document.querySelector<HTMLElement>('#customerDropdown .suggest-row')!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
  while (!document.querySelector('#returnTableBody input.cell')) await new Promise(done => setTimeout(done))
  const box = document.querySelector<HTMLInputElement>('#returnTableBody input.cell')!
  box.focus()
  box.value = '1'
  box.dispatchEvent(new InputEvent('input', { bubbles: true }))
  await new Promise(done => requestAnimationFrame(() => setTimeout(done)))
  if (document.querySelector('#grandTotal')!.textContent === '0.00') throw new Error('The line took no quantity')
  const time = performance.now() - from
  box.value = ''
  box.dispatchEvent(new InputEvent('input', { bubbles: true })) // otherwise the page asks about unsaved entries
  return time
}

export async function goodsThatComeBack(large: Trial): Promise<Row[]> {
  const { cloud, page, origin } = large
  const db = cloud.books()
  const [walkIn] = await db.query<{ id: number }>('SELECT * FROM cus_mas WHERE id = 1000')
  const { id: _, ...like } = walkIn!
  const customerId = await db.insert('cus_mas', { ...like, cus_name: 'Zenith of Twenty Thousand' })
  await db.query(
    'UPDATE bill_mas SET cus_id = ? WHERE id IN (SELECT id FROM bill_mas WHERE cus_id = 1000 AND id > 10000 ORDER BY id LIMIT ?) RETURNING 1',
    customerId,
    BILLS,
  )

  async function picked() {
    await page.bringToFront()
    await page.goto(`${origin}/sales_return`)
    await large.stocked() // otherwise the host is still busy
    await page.type('#customerSearch', 'zenith of')
    await page.waitForSelector('#customerDropdown .suggest-row')
    return page.evaluate(pickUntilTyped)
  }
  const invoice = [...'b/1116'] as ('b' | '/' | '1' | '6')[]
  return [
    {
      what: 'A customer picked until the first of 20,000 sold lines takes a quantity',
      go: picked,
      against: {
        what: "the cloud's answer alone",
        go: async () => (await atCloud(large, 'getInvoiceForSalesReturn_desk', { invoiceId: 0, customerId })).took,
      },
      limit: 3, // the cloud's search is more than half of the time, and the page must keep all 20,000 lines
      goes: 3,
    },
    {
      what: 'A quantity typed among 20,000 sold lines',
      async go() {
        if (!(await page.$('#returnTableBody input.cell'))) await picked()
        await page.focus('#returnTableBody input.cell')
        const time = await large.presses('1')
        await page.keyboard.press('Backspace')
        return time
      },
      limit: 16,
      goes: 10,
    },
    {
      what: 'A key in the invoice box of a return, 150,000 bills',
      async go() {
        if (!(await page.$('#returnTableBody'))) await picked()
        await page.focus('#invoiceSearch')
        return large.presses(invoice.shift() ?? 'Backspace')
      },
      limit: 16,
      goes: 10,
    },
  ]
}
