import type { KeyInput } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { press } from '../../test/press.ts'
import { scan } from '../../test/scan.ts'
import { openTill } from './till.ts'

type Till = Awaited<ReturnType<typeof openTill>>

async function twoLines(till: Till) {
  await till.party('Ganesh')
  await till.add('Tata Salt', 3)
  await till.add('Toor Dal', 5)
}
const linesOf = (till: Till) =>
  till.db.query('SELECT prod_id, qty, free_qty FROM bill_det WHERE bill_mas_id = (SELECT MAX(id) FROM bill_mas) AND del_flag = 0 ORDER BY id')

test('a bill is saved and corrected; the stock moves by exactly the difference', async () => {
  const till = await openTill()
  await till.setting('free_qty_enabled', '1')
  await till.page.reload()
  const [salt, dal] = [await till.stock('Tata Salt'), await till.stock('Toor Dal')]
  await expect.poll(() => till.text('#invoiceNo')).toMatch(/\d/)
  const expected = await till.text('#invoiceNo')
  await twoLines(till)
  await till.page.$eval('#generateInvoiceBtn', button => (button as HTMLButtonElement).click()) // and again, in a hurry
  await till.save()
  expect(till.cloud.log.filter(({ endpoint }) => endpoint === 'generateInvoice_desk')).toHaveLength(1)
  expect(await till.text('#invoiceNo')).toBe(expected)
  expect(await till.text('#generateInvoiceBtn span')).toBe('Update Invoice')
  expect([await till.stock('Tata Salt'), await till.stock('Toor Dal')]).toEqual([salt - 3, dal - 5])
  expect(await till.wrong()).toEqual([])

  await till.setCell(1, 'qty', 7)
  await till.setCell(1, 'free_qty', 1)
  expect(await till.page.evaluate(() => (document.activeElement as HTMLElement).dataset.field)).toBe('prod_price') // Tab leads on
  const second = await till.save()
  expect(second.filter(({ endpoint }) => endpoint === 'saveStockSales_desk').map(({ request }) => request.data.qty)).toEqual([5])
  expect(await till.wrong()).toEqual([])

  await till.page.click('#billingTableBody tr:nth-child(2) [data-does=remove]')
  await till.save()
  expect([await till.stock('Tata Salt'), await till.stock('Toor Dal')]).toEqual([salt - 8, dal])
  expect(await linesOf(till)).toMatchObject([{ qty: 7, free_qty: 1 }])
  expect(await till.wrong()).toEqual([])
})

test('goods that are scanned before the save are on the bill, though their stock is still being checked; goods that are scanned during the save aren’t', async () => {
  const till = await openTill()
  await till.setting('stock_check_enabled', '1')
  await till.page.reload()
  await till.party('Ganesh')
  await till.add('Tata Salt', 2)
  const { ask } = till.host
  till.host.ask = async (name, args, from) => {
    const answer = await ask(name, args, from)
    if (name === 'getTotalPlateByProduct' || name === 'saveSale') await new Promise(done => setTimeout(done, 500))
    return answer
  }
  await till.page.focus('#productSearch')
  await till.scan('8900010331441')
  await till.page.click('#generateInvoiceBtn')
  await till.page.waitForSelector('.swal2-popup ::-p-text(Saving)')
  await till.scan('8900010329592')
  await till.page.waitForSelector('.say-toast ::-p-text(Finish what is open first: Tata Salt 1 kg)')
  await till.page.waitForSelector('#accountingModal.show')
  const [bill] = await till.db.query('SELECT grand_tot_amt FROM bill_mas ORDER BY id DESC LIMIT 1')
  expect([bill!.grand_tot_amt, await till.text('#payTotal')]).toEqual([379, '379.00'])
})

test('all scanned goods are on the bill when the customer is chosen last, and Alt+S follows at once', async () => {
  const till = await openTill()
  const { page } = till
  await till.setting('stock_check_enabled', '1')
  await page.reload()
  const { ask } = till.host
  till.host.ask = async (name, args, from) => {
    if (name === 'getTotalPlateByProduct') await new Promise(done => setTimeout(done, 300))
    return ask(name, args, from)
  }
  for (const [place, code] of ['8900010331441', '8900010329592', '8900010334039'].entries()) {
    await page.focus('#customerSearch')
    await page.keyboard.press(code[0] as KeyInput)
    if (place === 0) await new Promise(done => setTimeout(done, 150)) // a busy PC lets a code stop in its midst
    await till.scan(code.slice(1))
    await page.waitForSelector(`::-p-text(${place + 1} scanned, waiting for the customer)`)
  }
  await till.party('Ganesh')
  await page.keyboard.down('Alt')
  await page.keyboard.press('s')
  await page.keyboard.up('Alt')
  await page.waitForSelector('#accountingModal.show')
  expect(await linesOf(till)).toHaveLength(3)
})

test('Alt+S right after the only product waits for it, also on a busy page that hasn’t noticed the end of its code', async () => {
  const till = await openTill()
  const { page, host } = till
  await till.setting('stock_check_enabled', '1')
  await page.reload()
  const { ask } = host
  host.ask = async (name, args, from) => {
    if (name === 'getTotalPlateByProduct') await new Promise(done => setTimeout(done, 300))
    return ask(name, args, from)
  }
  await till.party('Ganesh')
  await page.waitForSelector('#productSearch:focus')
  await scan(page, '8900010331441', '')
  const busy = page.evaluate(() => {
    for (const end = performance.now() + 250; performance.now() < end; );
  })
  await new Promise(done => setTimeout(done, 120))
  await press(page, 'Alt+s')
  await busy
  await page.waitForSelector('#accountingModal.show')
  expect(await linesOf(till)).toHaveLength(1)
})

test('a refused bill gives its stock back; a bill without an answer is searched for, and made only if it isn’t found', async () => {
  const till = await openTill()
  const salt = await till.stock('Tata Salt')
  await twoLines(till)
  const bills = async () => (await till.db.query('SELECT id FROM bill_mas')).length
  const before = await bills()

  till.cloud.misbehave('generateInvoice_desk', 'refuse')
  await till.page.click('#generateInvoiceBtn')
  expect(await till.told()).toBe('Not Saved: The bill was not saved: The server refused this request')
  expect(await till.wrong()).toEqual([])
  expect(await till.stock('Tata Salt')).toBe(salt)

  till.cloud.behave()
  for (const fault of ['drop', 'lost'] as const) {
    till.cloud.misbehave('generateInvoice_desk', fault, 1)
    await till.page.click('#generateInvoiceBtn')
    expect(await till.told()).toBe('No Answer: The server did not answer. The bill may have been saved.')
    expect(await till.stock('Tata Salt')).toBe(salt - 3)
  }

  await till.page.click('#generateInvoiceBtn')
  await till.page.waitForSelector('.say-toast.success')
  expect(await till.stock('Tata Salt')).toBe(salt - 3)
  expect(await till.wrong()).toEqual([])
  expect(await bills()).toBe(before + 1)
})

test('a correction books nothing twice, though the old bill couldn’t be read or the answer was lost', async () => {
  const till = await openTill()
  await twoLines(till)
  await till.save()
  await till.setCell(1, 'qty', 10)
  for (const endpoint of ['getInvoiceProducts_desk', 'getOldInvoiceDetails_desk', 'getSettings']) {
    till.cloud.misbehave(endpoint, 'refuse')
    await till.page.click('#generateInvoiceBtn')
    expect(await till.told()).toBe('Not Saved: The server refused this request')
    till.cloud.behave()
    expect(await till.wrong()).toEqual([])
  }

  till.cloud.misbehave('generateInvoice_desk', 'lost', 1)
  await till.page.click('#generateInvoiceBtn')
  expect(await till.told()).toContain('may have been saved')
  await till.save()
  expect(await till.wrong()).toEqual([])
})

test('with Stock Check a bill takes no more than there is; a saved bill can use the goods that it has taken already', async () => {
  const till = await openTill()
  await till.page.waitForNetworkIdle() // the page doesn't read the stock again: from now on it uses these figures
  await till.setting('stock_check_enabled', '1')
  await till.party('Ganesh')
  await till.add('Syska LED Bulb', 2)
  const left = await till.stock('Syska LED Bulb')
  await till.setCell(1, 'qty', left + 1)
  await till.page.click('#generateInvoiceBtn')
  const [{ id }] = (await till.db.query("SELECT id FROM prod_mas WHERE prod_name LIKE 'Syska LED Bulb%'")) as [{ id: number }]
  expect(await till.told()).toContain(`Out of Stock: Product ${id} only ${left} available`)
  expect(await till.wrong()).toEqual([])

  await till.setCell(1, 'qty', left)
  await till.save()
  await till.setCell(1, 'qty', left - 1)
  await till.save()
  await till.setCell(1, 'qty', left)
  await till.save()
  expect(await till.stock('Syska LED Bulb')).toBe(0)
  expect(await till.wrong()).toEqual([])
})

test("with Don't Allow Negative Stock a bill leaves the stock alone, and takes it once the setting is off", async () => {
  const till = await openTill()
  const salt = await till.stock('Tata Salt')
  await twoLines(till)
  await till.save()
  for (const [setting, taken] of [
    ['1', 0], // what it held goes back
    ['1', 0],
    ['0', 3],
  ] as const) {
    await till.setting('block_negative_stock_enabled', setting)
    await till.save()
    expect(await till.stock('Tata Salt')).toBe(salt - taken)
    expect(await till.wrong()).toEqual([])
  }
})

test('the stock is right after the same bill was saved in two windows at once', async () => {
  const till = await openTill()
  await twoLines(till)
  await till.save()
  const invoiceId = Number(new URL(till.page.url()).searchParams.get('edit'))
  const { data } = till.cloud.log.findLast(({ endpoint }) => endpoint === 'generateInvoice_desk')!.request
  const save = (qty: number) => {
    const bill = { ...data, invoiceId, items: [{ ...data.items[0], qty }] }
    return till.host.ask('saveSale', { bill, names: {} }, till.windows.main)
  }
  await Promise.all([save(5), save(9)])
  expect(await linesOf(till)).toMatchObject([{ qty: 9 }])
  expect(await till.wrong()).toEqual([])
})
