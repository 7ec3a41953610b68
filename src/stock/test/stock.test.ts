import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { bookStock, stockOf } from '../../books/stock.ts'
import { movingClock } from '../../test/moving-clock.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { correctedByOthers } from '../rules/entries.ts'
import { productsToTransfer } from '../rules/transfer.ts'

const day = today(new Date())
const until = (page: Page, says: string) => page.waitForFunction(text => document.body.textContent!.includes(text), {}, says)
const box = (id: number, name = 'qty') => `[data-rk="product:${id}"] [data-box=${name}]`

test('goods can be entered anywhere in the list; a row that the server refuses keeps its texts, and a second press saves only that row', async () => {
  const { page, cloud } = await openScreen('stock')
  const db = cloud.books()
  const entries = () => db.query("SELECT prod_id, qty, stock_amt FROM stock_mas WHERE kind = 'entry' AND stock_date >= ? ORDER BY id", day)
  await page.waitForSelector(box(8))
  await page.type(box(8), '12')
  const [dal] = await db.query<{ id: number }>("SELECT id FROM prod_mas WHERE prod_name LIKE 'Toor Dal%'")
  await page.focus('#stock_date')
  await page.keyboard.press('Enter')
  await page.keyboard.type('toor')
  await page.keyboard.press('Enter') // ahead of the search
  await page.waitForFunction(box => document.activeElement?.matches(box), {}, box(dal!.id))
  await page.keyboard.type('5')
  cloud.misbehave('saveStockRow_desk', 'refuse', 1)
  await page.click('#saveBtn')
  await until(page, 'Not all of it is saved')
  expect(await entries()).toMatchObject([{ prod_id: dal!.id, qty: 5 }])
  await page.click('.swal2-confirm')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.click('#saveBtn')
  await until(page, 'Stock saved successfully')
  expect(await entries()).toMatchObject([
    { prod_id: dal!.id, qty: 5 },
    { prod_id: 8, qty: 12 },
  ])

  await page.$eval('#stockSearch', search => (search as HTMLInputElement).select())
  await page.keyboard.press('Backspace')
  await page.waitForFunction(() => document.querySelectorAll('#stockGrid tr[data-rk]').length > 20)
  await page.click('#editBtn')
  await page.waitForFunction(box => (document.querySelector(box) as HTMLInputElement)?.value === '12', {}, box(8))
  await page.click(box(8))
  await page.keyboard.type('7')
  await page.click('#saveBtn')
  await expect.poll(entries).toMatchObject([
    { prod_id: dal!.id, qty: 5 },
    { prod_id: 8, qty: 7 },
  ])
  const left = await stockOf(db, 8, day, { place: 0 })
  await page.click('[data-tab=use]')
  await page.waitForFunction((row, left) => document.querySelector(row)!.textContent!.endsWith(left), {}, '#stockUseGrid [data-rk="product:8"]', `${left}`)
  expect(await disagreements(db)).toEqual([])
})

test.each([
  ['entry', '#stockGrid', 'An entry under Stock Used evens it out.'],
  ['use', '#stockUseGrid', 'An entry under Stock Manufactured evens it out.'],
])('a saved quantity that is typed over with 0 stays, and the page says so (%s)', async (tab, grid, way) => {
  const { page, cloud } = await openScreen(`stock?tab=${tab}`)
  await cloud.books().update('stock_use_mas', { kind: 'use' }, { del_flag: 1 })
  const [salt, other] = [`${grid} ${box(8)}`, `${grid} ${box(1)}`]
  const save = async (typed: Record<string, number>, says: string) => {
    for (const [at, qty] of Object.entries(typed)) {
      await page.click(at)
      await page.keyboard.type(String(qty))
    }
    await page.click('#saveBtn')
    await until(page, says)
  }
  await page.waitForSelector(salt)
  const shows = (qty: string) => page.waitForFunction((box, qty) => (document.querySelector(box) as HTMLInputElement)?.value === qty, {}, salt, qty)
  await save({ [salt]: 5, [other]: 3 }, 'saved successfully')
  await page.click('#editBtn')
  await shows('5')
  await page.click('#saveBtn') // nothing was changed
  await shows('')
  await page.click('#editBtn')
  await shows('5')
  await save({ [salt]: 0 }, `successfullyTata Salt 1 kg: still 5${way}`) // the other product is saved again
  await page.click('.swal2-confirm')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.click('#editBtn')
  await shows('5')
  await save({ [salt]: 0, [other]: 0 }, 'Please enter quantity')
})

test("own use is added to what the day has used already, is never more than the stock, and doesn't change the sales", async () => {
  const { page, cloud, host, windows } = await openScreen('stock?tab=use')
  const db = cloud.books()
  const used = async () => (await db.query("SELECT SUM(qty) AS qty FROM stock_use_mas WHERE kind = 'use' AND prod_id = 8 AND use_date >= ?", day))[0]!.qty
  const before = Number(await used())
  await page.waitForSelector(box(8))
  await page.type(box(8), '2')
  cloud.misbehave('saveStockUseRow_desk', 'lost', 1)
  await page.click('#saveBtn')
  await until(page, 'Not all of it is saved')
  await page.click('.swal2-confirm')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.click('#saveBtn')
  await until(page, 'Stock used saved successfully')
  expect(await used()).toBe(before + 2)
  await page.waitForFunction(box => (document.querySelector(box) as HTMLInputElement).value === '', {}, box(8))
  await page.type(box(8), '99999')
  await page.click('#saveBtn')
  await until(page, 'Insufficient Stock')
  expect(await used()).toBe(before + 2)

  await page.click('.swal2-confirm')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.type(box(1), '3')
  await page.click('#editBtn')
  await page.waitForFunction((box, qty) => (document.querySelector(box) as HTMLInputElement).value === qty, {}, box(8), String(before + 2))
  expect(await page.$eval(box(1), qty => (qty as HTMLInputElement).value)).toBe('3') // it has no saved use that would take its place
  await bookStock(db, 'use', { prod_id: 8, qty: 3, day }) // by another PC
  await page.click(box(8), { clickCount: 3 })
  await page.type(box(8), '1')
  await page.click('#saveBtn')
  await until(page, 'it was changed on another PC')
  expect(await used()).toBe(before + 5)
  expect(await host.ask('getUsedQtyByDateProduct', [8, day], windows.main)).toContain(`"answer":${before + 5}`) // as add-ons ask
  expect(await disagreements(db)).toEqual([])
})

test('goods can be moved to another place by keys alone, and no more than the stock; a product that was erased from the box isn’t moved', async () => {
  const { page, cloud } = await openScreen('stocktransfer')
  const db = cloud.books()
  const left = async (godown_id?: number) => stockOf(db, 8, day, { place: godown_id })
  const [shop, godown] = [await left(0), await left(1)]
  const type = (text: string) => page.keyboard.type(text, { delay: 90 }) // a scanner is faster
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key as 'Enter')
  }
  await page.waitForSelector('#toLoc option:nth-child(2)')
  await page.focus('#transDate')
  await press('Enter', 'ArrowDown', 'Enter')
  await page.keyboard.type('salt', { delay: 60 }) // as fast as a scanner, but it is a name
  await press('Enter')
  await page.focus('#productSearchTransfer')
  await press('Enter') // keeps the chosen product
  await type('3')
  cloud.misbehave('getTotalPlateByProduct_desk', 'refuse', 1)
  await press('Enter')
  await until(page, 'The server refused this request') // and not that nothing is available
  cloud.misbehave('getTotalPlateByProduct_desk', 'slow', 1)
  await press('Enter')
  await type('salt') // while the stock of the first line is still being read
  await page.waitForSelector('#transferCartBody tr[data-rk]')
  await press('Enter')
  await type('9,999')
  await press('Enter')
  await until(page, `has only ${shop} available at Shree Lakshmi Traders.`)
  await press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.click('#generateTransferBtn')
  await until(page, 'is not on the transfer')
  await page.click('#productSearchTransfer', { clickCount: 3 })
  await press('Backspace', 'Tab', 'Tab', 'Enter')
  await until(page, 'Please select a product from the list')
  await press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.focus('#generateTransferBtn')
  await press('ArrowUp', 'Enter') // from the button into the cart: this Enter is for the line
  expect(await page.evaluate(() => document.activeElement!.textContent)).toBe('Remove')
  await page.focus('#qtyInputTransfer')
  await press('Delete') // for the text of the box, not for the marked line
  await page.click('#generateTransferBtn')
  await until(page, 'Transfer 1 product(s)')
  await press('Enter')
  await until(page, 'Stock transfer generated')
  expect([await left(0), await left(1)]).toEqual([shop - 3, godown + 3])
  expect(await disagreements(db)).toEqual([])
})

test('Delete held down takes one line out of a transfer, not all', async () => {
  const { page } = await openScreen('stocktransfer')
  for (const [place, name] of ['salt', 'colgate'].entries()) {
    await page.focus('#productSearchTransfer')
    await page.keyboard.type(name, { delay: 60 })
    await page.keyboard.press('Enter')
    await page.waitForSelector('#qtyInputTransfer:focus')
    await page.keyboard.type('1')
    await page.keyboard.press('Enter')
    await page.waitForSelector(`#transferCartBody tr[data-rk]:nth-child(${place + 1})`)
  }
  await page.focus('#addTransferItemBtn')
  await page.keyboard.press('ArrowDown')
  for (let held = 0; held < 3; held++) await page.keyboard.down('Delete')
  await page.keyboard.up('Delete')
  expect(await page.$$eval('#transferCartBody tr[data-rk]', lines => lines.length)).toBe(1)
})

test.runIf(today(new Date()) < '2027-03-31')(
  'a transfer refused because a new year has begun keeps its goods, and can be saved under the new date',
  async () => {
    const { page, cloud } = await openScreen('stocktransfer')
    const office = await openScreen('home', { cloud, as: 2 })
    const setClock = movingClock(page)
    await setClock('2027-03-31T23:50+05:30')
    await page.bringToFront()
    await page.reload()
    await page.waitForSelector('#toLoc option:nth-child(2)')
    await page.focus('#transDate')
    for (const key of ['Enter', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key)
    for (const typed of ['salt', '3']) {
      await page.keyboard.type(typed, { delay: 90 })
      await page.keyboard.press('Enter')
    }
    await page.waitForSelector('#transferCartBody tr[data-rk]')
    await setClock('2027-04-01T00:10+05:30')
    await until(page, 'which is not added yet')
    await office.host.ask('addFy', { start_year: 2027, make_active: true }, office.windows.main)
    const generate = async () => {
      await page.click('#generateTransferBtn')
      await until(page, 'Transfer 1 product(s)')
      await page.keyboard.press('Enter')
    }
    await generate()
    await until(page, 'Financial year locked')
    await page.keyboard.press('Enter')
    await until(page, 'Was 31/03/2027')
    await generate()
    await until(page, 'Stock transfer generated')
    expect(await cloud.books().query('SELECT stk_trans_date FROM stk_transfer_mas ORDER BY id DESC LIMIT 1')).toEqual([{ stk_trans_date: '2027-04-01' }])
  },
)

test('while the list is read for another day, the cursor stays in the box that is typed into', async () => {
  const { page } = await openScreen('stock')
  await page.waitForSelector(box(8))
  await page.type(box(8), '1')
  await page.$eval('#stock_date', date => date.dispatchEvent(new Event('change')))
  await page.keyboard.type('2')
  expect(await page.$eval(box(8), qty => (qty as HTMLInputElement).value)).toBe('12')
})

test('what is typed while saved entries are corrected moves along to another day, but for the corrections', async () => {
  const { page, cloud } = await openScreen('stock')
  await bookStock(cloud.books(), 'entry', { prod_id: 8, qty: 5, cost: 20, day, place: 0, created_usr: 1 })
  await page.waitForSelector(box(8))
  await page.click('#editBtn')
  await page.waitForFunction(box => (document.querySelector(box) as HTMLInputElement)?.value === '5', {}, box(8))
  await page.type(box(8), '7')
  await page.type(box(1), '3')
  await page.$eval('input#stock_date', date => {
    date.value = date.min
    date.dispatchEvent(new Event('change'))
  })
  await page.waitForFunction(box => (document.querySelector(box) as HTMLInputElement)?.value === '', {}, box(8))
  expect(await page.$eval(box(1), qty => (qty as HTMLInputElement).value)).toBe('3')
})

test('when the stock of another day can’t be read, that of the day before doesn’t stay below the new date', async () => {
  const { page, cloud } = await openScreen('stock?tab=use')
  await page.waitForSelector(`#stockUseGrid ${box(8)}`)
  cloud.misbehave('getAllProductsForUse_desk', 'refuse')
  await page.$eval('input#use_date', date => {
    date.value = date.min
    date.dispatchEvent(new Event('change'))
  })
  await page.waitForFunction(() => document.querySelector('#stockUseGrid')!.textContent!.includes('could not be read'))
  expect(await page.$(`#stockUseGrid ${box(8)}`)).toBeNull()
})

test('after a save without a quantity the cursor is in the first box for one', async () => {
  const { page } = await openScreen('stock')
  await page.waitForSelector(box(8))
  await press(page, 'Alt+S')
  await page.waitForSelector('.swal2-confirm')
  await press(page, 'Enter')
  await page.waitForFunction(() => document.activeElement?.matches('[data-box=qty]'))
})

test('a correction asks only when another PC has corrected the same entry to something else', () => {
  const entry = { id: 4, prod_id: 8, prod_name: 'Salt', qty: 12, stock_amt: 20, stock_date: day }
  const mine = { qty: 7, stock_amt: 20 }
  const asks = (qty: number) => correctedByOthers(entry, mine, [{ ...entry, qty }])
  expect([asks(12), asks(7), asks(9)]).toEqual([false, false, true])
  expect(correctedByOthers(undefined, mine, [entry])).toBe(false) // a new entry
})

test('a product to transfer is found by the code of a batch also when other names contain that code', () => {
  const product = (id: number, prod_name: string, prod_codes = '') => ({ id, prod_name, prod_codes, available_stock: 1 })
  const products = [product(1, 'Tata Salt', 'A7 25'), product(2, 'Rice 25 kg'), product(3, 'Toor Dal 1 kg', '251')]
  const found = (typed: string) => productsToTransfer(products, typed).map(({ id }) => id)
  expect([found('25'), found('a7'), found('A'), found('td'), found('')]).toEqual([[1, 2], [1], [1, 3], [3], [1, 2, 3]])
})
