// Bills are typed and scanned here as at a counter: a person needs more than 80 ms for a key, a scanner less.
import { expect, test } from 'vitest'
import type { SettingName } from '../../core/rules/settings.ts'
import type { Product } from '../../masters/operations.ts'
import { scan } from '../../test/scan.ts'
import type { BatchRow } from '../../trade/operations.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { openTill } from './till.ts'

/**
 * Opens the bill as each test needs it. The settings are written while the home page is open, so
 * that the bill page loads with them. It returns once the cursor is in the customer box or, if a
 * customer was given, in the product box.
 */
async function openCounter({ address = 'billing', settings = {} as Partial<Record<SettingName, string>>, customer = '' } = {}) {
  const till = await openTill('home')
  const { page, db, origin } = till
  for (const [name, value] of Object.entries(settings) as [SettingName, string][]) await till.setting(name, value)
  await page.goto(`${origin}/${address}`)
  // At 100 ms a key this stays above the 80 ms of a scanner, so the page takes it as typing. Use
  // scan for anything that has to come faster.
  const type = (text: string) => page.keyboard.type(text, { delay: 100 })
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key as 'Enter')
  }
  const at = (place: string) => page.waitForFunction(place => document.activeElement?.matches(place), {}, place)
  // The members below come after those of the till, so they win where a name is in both.
  const counter = {
    ...till,
    type,
    press,
    /** Waits until the cursor is there. */
    at,
    async alt(key: string) {
      await page.keyboard.down('Alt')
      await press(key)
      await page.keyboard.up('Alt')
    },
    scan: (code: string, end?: string) => scan(page, code, end),
    /** The lines as "2 × Tata Salt 1 kg", once they are so many and so much. */
    async bill(lines: number, quantity: number) {
      // Waits for the number of lines and for the sum of their quantities. If the bill already
      // looks like that, it returns at once, so it can't show by itself that something did not
      // happen.
      await page.waitForFunction(
        (lines, quantity) => {
          const { billingItems } = window as unknown as { billingItems: BillingItem[] }
          return billingItems.length === lines && billingItems.reduce((sum, { qty }) => sum + qty, 0) === quantity
        },
        {},
        lines,
        quantity,
      )
      // What comes back is a copy. Changing it in a test changes nothing on the page.
      return page.evaluate(() => (window as unknown as { billingItems: BillingItem[] }).billingItems)
    },
    // Gives the batches of the products whose name begins with this text, newest first. The tests
    // rely on that order when they take the first as the current batch and the second as an older
    // one.
    async code(product: string) {
      const codes = await db.query<{ barcode: string; id: number; mrp: number }>(
        'SELECT b.barcode, b.id, b.mrp FROM prod_batch b JOIN prod_mas p ON p.id = b.prod_id WHERE p.prod_name LIKE ? ORDER BY b.id DESC',
        `${product}%`,
      )
      return codes
    },
  }
  await at('#customerSearch')
  if (customer) {
    await type(customer)
    await press('Enter')
    await at('#productSearch')
  }
  return counter
}

test('a bill is typed without a mouse, from the customer to Generate', async () => {
  const { page, type, press, at, bill, text } = await openCounter()
  // A low window, so that four lines don't fit and the newest one has to be scrolled into view
  // above the total.
  await page.setViewport({ width: 1366, height: 560 })
  await type('gps') // Ganesh Provision Stores
  await press('Enter')
  // An empty text means that Enter is pressed on what the box offers: the quantity is then 1, and
  // the price is that of the product.
  for (const [product, quantity, price] of [
    ['tata salt', '12', ''],
    ['maggi', '', '50'],
    ['vim', '3', ''],
  ]) {
    await at('#productSearch')
    await type(product!)
    await press('Enter') // pressed before the list has opened
    await at('#quantityInput')
    await type(quantity!)
    await press('Enter')
    await at('[data-field=prod_price]')
    await type(price!)
    await press('Enter')
  }
  await at('#productSearch')
  await type('gift packing') // a service: it has no quantity, but often another price
  await press('Enter')
  await at('[data-field=prod_price]')
  await type('75')
  await press('Enter')
  // 12 + 1 + 3 goods and one service make 17. Two prices were typed, 50 and 75, and the other two
  // come from the products.
  expect((await bill(4, 17)).map(({ prod_name, qty, prod_price }) => `${qty} × ${prod_name} at ${prod_price}`)).toEqual([
    '12 × Tata Salt 1 kg at 28.8',
    '1 × Maggi 2-Minute Noodles 280 g at 50',
    '3 × Vim Dishwash Bar 300 g at 24.41',
    '1 × Gift Packing at 75',
  ])
  const edge = (place: string, side: 'top' | 'bottom') => page.$eval(place, (element, side) => Math.floor(element.getBoundingClientRect()[side]), side)
  expect(await edge('.current', 'bottom')).toBeLessThanOrEqual(await edge('.billing-table tfoot td', 'top')) // the newest line isn't hidden by the total
  await page.setViewport({ width: 1366, height: 768 })
  await press('ArrowUp')
  await press('Enter') // no more lines
  await at('#overallDiscountInput')
  await press('Enter')
  await at('#generateInvoiceBtn')
  expect(await text('#roundedGrandTotal')).toBe('580.00')

  await press('Tab')
  await at('#salesTypeToggle') // the cursor goes round to the first control, and not to the menu
  // ArrowUp climbs the column of quantities line by line, and from the first line it leads to the
  // product box.
  await page.click('[data-index="1"][data-field=qty]')
  await press('ArrowUp')
  await at('[data-index="0"][data-field=qty]')
  await press('ArrowUp')
  await at('#productSearch')
})

test('scanned goods are on the bill: twice the same, from an older batch, from a scanner without Enter, and wherever the cursor is', async () => {
  const { page, press, at, bill, scan, code, told, type, alt, text } = await openCounter()
  const [now, older] = await code('Sona Masoori')
  // The cursor is moved away from the customer box first. The refusal has to bring it back there,
  // and this scan must not turn up on the bill later.
  await page.click('#productSearch')
  await scan(now!.barcode)
  expect(await told()).toBe('Select Customer: Please select a customer before scanning products.')
  await at('#customerSearch')
  await type('kaveri')
  await press('Enter')
  await at('#productSearch')

  // A quantity that was left in its box doesn't count for a scan. Each scan adds one, and the box
  // is back at 1 afterwards.
  await page.type('#quantityInput', '5')
  await page.click('#productSearch')
  await scan(now!.barcode, '')
  await press('Tab') // some scanners end their codes with another key than Enter
  await at('#productSearch')
  await type(now!.barcode.slice(0, 3))
  await new Promise(done => setTimeout(done, 100)) // longer than between the characters of one code
  // The box now has the whole code, though just its last part came at the speed of a scanner. It
  // has to be looked up as a whole, and not by the part behind the pause.
  await scan(now!.barcode.slice(3))
  await scan(older!.barcode, '')
  await press('End')
  // The current batch was scanned twice and the older one once, which makes 3 on two lines.
  // Batches of one product don't share a line.
  const lines = await bill(2, 3)
  expect(lines.map(({ qty, batch_id, mrp, barcode }) => [qty, batch_id, mrp, barcode])).toEqual([
    [2, now!.id, now!.mrp, now!.barcode],
    [1, older!.id, older!.mrp, older!.barcode],
  ])
  expect(await text('#quantityInput')).toBe('1')

  // The digits of the code arrive in the price box. They must be taken out again, and the price
  // must be what it was, while the quantity goes up by one.
  await page.click('[data-index="0"][data-field=prod_price]')
  await scan(now!.barcode)
  expect((await bill(2, 4))[0]!.prod_price).toBe(lines[0]!.prod_price)
  await at('#productSearch')
  // The note ends in a digit. After the pause the 6 must neither become part of the code nor be
  // removed along with it.
  await page.type('#specialNote', 'by 6')
  await new Promise(done => setTimeout(done, 100))
  await scan(now!.barcode)
  await bill(2, 5)
  expect(await text('#specialNote')).toBe('by 6')
  await scan('8909999999999')
  expect(await told()).toBe('Product Not Found: No product found for barcode: 8909999999999')

  // Once the payment is open the bill is fixed. The code may not get into the cash box as an
  // amount, nor onto the bill, and the user has to be told.
  await alt('s')
  await at('#cashInput')
  await scan(now!.barcode) // goods of the next customer, scanned too early
  await page.waitForFunction(() => document.querySelector('.say-toast.warning')?.textContent?.includes('Not scanned'))
  expect([await text('#cashInput'), (await bill(2, 5)).length]).toEqual(['', 2])
})

test('what an add-on scans while the user enters a new customer is on the bill', async () => {
  const { page, bill, code } = await openCounter({ customer: 'gps' })
  const [salt] = await code('Tata Salt')
  await page.click('#addQuickCustomerBtn')
  // The cursor has to be in the new customer's name before the add-on calls, and to be there still
  // after the line is added. Otherwise the user's next letters would go elsewhere.
  await page.waitForSelector('#q_cus_name:focus')
  await page.evaluate(`processBarcodeScan('${salt!.barcode}')`)
  await bill(1, 1)
  expect(await page.$('#q_cus_name:focus')).not.toBeNull()
})

test('the customer of the next bill can be typed while this one is being closed', async () => {
  const { page, scan, bill, code, alt, at, pay } = await openCounter({ customer: 'gps' })
  await scan((await code('Tata Salt'))[0]!.barcode)
  await bill(1, 1)
  await alt('s')
  await at('#cashInput')
  // The next name is sent right after the payment, without waiting for an empty bill. The letters
  // must outlast the change to the next bill and still find the customer.
  await pay()
  await scan('kaveri') // as fast as a scan, but no code
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#customerSearch')?.value === 'Kaveri Super Market')
  await at('#productSearch')
})

test('a typed customer, Alt+Q and scanned goods are on the bill, though the page wasn’t ready for them yet', async () => {
  const { page, origin, host, scan, bill, code, press, alt, text } = await openCounter()
  // Maggi first, then salt. The lines have to come out in this order, although both codes wait for
  // the same answer.
  const codes = [(await code('Maggi'))[0]!.barcode, (await code('Tata Salt'))[0]!.barcode]
  await page.goto(`${origin}/home`)
  await page.evaluate(() => localStorage.clear()) // so that the page must ask for the company
  const { ask } = host
  let answer = () => {}
  // Takes the resolver out of the promise. Its function runs at once, so answer is already the
  // real one when the page asks.
  const busy = new Promise<void>(done => void (answer = done))
  // Holds back the answer about the company and lets every other question through. The page can
  // take keys meanwhile, but can't work out lines yet.
  host.ask = async (name, ...given) => {
    if (name === 'getOrganisation') await busy
    return ask(name, ...given)
  }
  await page.goto(`${origin}/billing`)
  await page.waitForSelector('#customerSearch:focus')
  await page.keyboard.type('kaveri')
  await press('Enter')
  await alt('q')
  for (const code of codes) await scan(code)
  // The customer, the switch and both scans were made before this. They must have been kept, and
  // are now carried out in their order.
  answer()
  await page.waitForSelector('h1 ::-p-text(Estimate)')
  // No CGST on either line shows that Alt+Q counted for the goods too, though they were scanned
  // before the page could switch.
  expect((await bill(2, 2)).map(({ barcode, cgst }) => [barcode, cgst])).toEqual(codes.map(code => [code, 0]))
  expect(await text('#customerSearch')).toBe('Kaveri Super Market')
})

test('Alt+S leads to what is missing, and to a product that isn’t on the bill yet; a name that is typed as fast as a scan is searched for', async () => {
  const { page, alt, at, told, press, scan, type, bill } = await openCounter()
  await page.waitForSelector('#shortcutPanel ::-p-text(Generate)')
  // The bill, and the DC.
  expect(await page.$$eval('#shortcutPanel [data-key]', rows => rows.filter(row => row.textContent!.startsWith('Generate')).length)).toBe(2)
  await alt('s')
  expect(await told()).toBe('This bill can’t be saved yet: Please fill:CustomerAt least one item')
  await at('#customerSearch')
  await type('gps')
  await press('Enter')
  await at('#productSearch')
  // The first word comes at the pace of a person and the second at that of a scanner. Together
  // they are a product name, so the list has to open instead of a search for a barcode.
  await type('tata ')
  await scan('salt')
  await at('#quantityInput')
  // The product is chosen but not added yet. Saving now would leave it off the bill without a
  // word, so the save is held up and the cursor stays on the quantity.
  await alt('s')
  await page.waitForSelector('.say-toast ::-p-text(“Tata Salt 1 kg” is not on the bill)')
  await at('#quantityInput')
  await press('Enter')
  await bill(1, 1)
  await press('Enter')
  await at('#productSearch')
  // Nothing is chosen here, so the message can name just the typed text, where the one before
  // named the product.
  await type('toor')
  await page.click('#generateInvoiceBtn') // by mouse it is the same
  await page.waitForSelector('.say-toast ::-p-text(“toor” is not on the bill)')
  // The box has to be emptied, or the word in it would stop the next save before the missing date
  // is noticed.
  await page.click('#productSearch', { clickCount: 3 })
  await press('Backspace')
  await page.focus('#invoiceDate')
  await press('Delete')
  await alt('s')
  expect(await told()).toBe('This bill can’t be saved yet: Please fill:Date')
  await at('#invoiceDate')
  // Day, month and year, as the box is filled from left to right; 24 could be no month.
  await type('24122026')
  await alt('s')
  await at('#cashInput')
})

test('what a quick hand types is no code: a name behind other words, and an amount with a point', async () => {
  const { page, type, scan, press, at, bill, text } = await openCounter({ customer: 'gps' })
  await type('vi')
  // Four or more quick characters could look like a scan. As there is no code in them, they must
  // stay behind the slow letters, so that the box reads "vim dish".
  await scan('m dish', '')
  await page.waitForSelector('#productDropdown ::-p-text(Vim Dishwash)')
  expect(await text('#productSearch')).toBe('vim dish')
  await press('Enter')
  await at('#quantityInput')
  await press('Enter')
  await at('[data-field=prod_price]')
  // Digits at the speed of a scanner, but the point shows that they are an amount. They must stay
  // in the price box and not be looked up as goods.
  await scan('12500.00')
  expect((await bill(1, 1))[0]!.prod_price).toBe(12_500)
  await page.click('[data-field=prod_price]', { clickCount: 3 })
  // The letters, the point behind them and the comma are dropped, which leaves 1300.
  await page.keyboard.sendCharacter('Rs. 1,300') // pasted
  await press('Enter')
  expect((await bill(1, 1))[0]!.prod_price).toBe(1300)
})

test('Alt+3 reads prices anew: what is being typed counts, and the cursor stays', async () => {
  const { page, type, at, bill, scan, code } = await openCounter({ customer: 'gps' })
  await scan((await code('Maggi'))[0]!.barcode)
  await bill(1, 1)
  await page.click('[data-field=prod_price]')
  await type('59')
  // The second press without a release is what a held key sends. If it counted, the prices would
  // be switched again.
  for (const key of ['Alt', '3', '3'] as const) await page.keyboard.down(key) // held, it switches once
  for (const key of ['3', 'Alt'] as const) await page.keyboard.up(key)
  await at('[data-field=prod_price]')
  // The box was never left, so the 59 has to be taken from it before the switch. The number stays,
  // and just its meaning changes.
  expect((await bill(1, 1))[0]).toMatchObject({ prod_price: 59 })
  expect(await page.evaluate(() => (window as unknown as { GstPriceMode: { get(): number } }).GstPriceMode.get())).toBe(1)
})

test('when a line is removed by voice or an add-on, what is half typed there or in another line counts for no other product', async () => {
  const { page, party, add, at } = await openCounter()
  await party('Ganesh')
  for (const name of ['Maggi', 'Colgate', 'Tata Salt']) await add(name, 1)
  /** Begins to type a quantity into a line. Then the first line is removed. */
  const typeAndRemove = async (index: number) => {
    // The old quantity is selected, so the 7 replaces it. The line doesn't have it yet, as the box
    // has not been left.
    await page.$eval(`[data-index="${index}"][data-field=qty]`, box => (box as HTMLInputElement).select())
    await page.keyboard.sendCharacter('7')
    await page.evaluate(() => (window as unknown as { removeItem(index: number): void }).removeItem(0))
  }
  const quantities = () => page.evaluate(() => (window as unknown as { billingItems: BillingItem[] }).billingItems.map(({ qty }) => qty))
  await typeAndRemove(0)
  await at('#productSearch')
  // The 7 was typed into the line that went. The next line moves up into its place and must keep
  // its own quantity of 1.
  expect(await quantities()).toEqual([1, 1])
  await page.evaluate('renderBillingTable()') // as add-ons do after each change
  // This time the 7 is in the second line, which becomes the first. The cursor has to move up with
  // it, and on leaving the box the 7 goes to that same line.
  await typeAndRemove(1)
  await at('[data-index="0"][data-field=qty]')
  await page.focus('#productSearch')
  expect(await quantities()).toEqual([7])
})

test('a bill without GST has no rates, and its amounts are the same with tax', async () => {
  const { page, db, origin, party, add, setting, text } = await openTill('home')
  await db.update('org_mas', {}, { org_gst: '' })
  await setting('gstPriceMode', '0')
  await page.goto(`${origin}/billing`)
  await party('Fathima')
  await add('Aashirvaad', 2)
  expect(await text('.billing-table')).not.toMatch(/GST|5%/)
  // The \1 stands for the same digits as the first amount, so the total with tax must equal the
  // one without.
  expect(await text('.billing-table tfoot td:last-child')).toMatch(/^(\d+\.\d\d)Incl: ₹\1$/)
  expect(await page.$('.price-mode')).toBeNull()
  await page.waitForSelector('.pbh-docked')
  await page.setViewport({ width: 900, height: 600 }) // the history beside the bill takes the room of a GST rate, but not of the discount
  expect(await page.$eval('[data-field=productDiscount]', box => box.checkVisibility())).toBe(true)
})

test('a line takes its discount, its serial numbers and its end', async () => {
  const { page, press, type, bill, scan, code, alt, at, text, told } = await openCounter({ customer: 'gps' })
  const [salt] = await code('Tata Salt')
  await scan(salt!.barcode)
  await bill(1, 1)
  await page.click('[data-field=qty]', { clickCount: 2 })
  await type('3')
  await press('Tab', 'Tab')
  await at('[data-field=discPercentage]')
  // More than 100% is cut down to 100, so the amount is 0 and doesn't fall below it.
  await type('150')
  await press('Enter')
  await at('[data-field=productDiscount]')
  expect((await bill(1, 3))[0]).toMatchObject({ discPercentage: 100, amount: 0 })
  // This box takes the discount for one piece: 1.80 of 28.80 is 6.25%. For three pieces it is
  // 5.40, and 86.40 − 5.40 = 81.
  await type('1.80')
  await press('Enter')
  await at('#productSearch')
  expect((await bill(1, 3))[0]).toMatchObject({ discPercentage: 6.25, productDiscount: 5.4, amount: 81 })

  await page.click('[data-field=qty]', { clickCount: 2 })
  await type('4')
  await page.click('[data-does=serial-num-expand]')
  await page.waitForSelector('#serialText')
  await type('A1')
  await told()
  await at('[data-field=qty]')
  // The quantity of 4 was typed but not left, and counts all the same. The scan opens a second
  // line, so the sum is 5 and A1 stays with its own four pieces.
  await scan(salt!.barcode) // a line with serial numbers stays as it is
  expect((await bill(2, 5)).map(({ serial_num }) => serial_num)).toEqual(['A1', ''])

  await page.click('[data-index="0"][data-field=qty]')
  await alt('r')
  expect(await told()).toBe('Remove item?: Tata Salt 1 kg')
  await bill(1, 1)
  await at('#productSearch')
  // One salt at 28.80 is left, which is rounded to whole rupees.
  expect(await text('#roundedGrandTotal')).toBe('29.00')
  // The 5 is still in its box when × is clicked. Leaving the box must not draw the table anew in
  // such a way that the click misses its button.
  await page.click('[data-field=qty]', { clickCount: 2 })
  await type('5')
  await page.click('[data-does=remove]')
  await bill(0, 0)
  await at('#productSearch')
})

test('a tap beside the name of a product doesn’t remove the line, though × shows there once the finger is in the row', async () => {
  const { page, bill, scan, code } = await openCounter({ customer: 'gps' })
  const [salt] = await code('Tata Salt')
  await scan(salt!.barcode)
  await bill(1, 1)
  // The place of × can be measured while the row shows it. The mouse is then moved away, so that
  // the finger meets a row without it.
  await page.hover('#billingTableBody tr')
  const { x, y } = await (await page.$('[data-does=remove]'))!.clickablePoint()
  await page.mouse.move(0, 0)
  // Starts listening before the tap. The timeout lets the page's own click handlers finish first.
  // Without this wait, the check for one line would pass before the tap had done anything.
  const clicked = page.evaluate(() => new Promise(done => addEventListener('click', () => setTimeout(done), { once: true, capture: true })))
  await page.touchscreen.tap(x, y)
  await clicked
  await bill(1, 1)
  await page.touchscreen.tap(x, y) // now it is seen
  await bill(0, 0)
})

test('the customer decides the kind of tax; a walk-in customer is named on the bill', async () => {
  const { page, type, press, at, scan, code, bill, text } = await openCounter({ customer: 'malabar' })
  const [maggi] = await code('Maggi')
  await scan(maggi!.barcode)
  await bill(1, 1)
  const taxes = () => page.$$eval('.tax-chip:not([hidden])', chips => chips.map(chip => chip.id))
  // The state of this customer brings IGST. The walk-in customer turns it into CGST and SGST for
  // the line that is already there.
  expect(await taxes()).toEqual(['igstChip'])
  await page.click('#customerSearch')
  await type('wc')
  await press('Enter')
  await at('#productSearch')
  await page.type('#walkinName', 'Ravi')
  expect(await taxes()).toEqual(['cgstChip', 'sgstChip'])
  await page.click('#customerSearch')
  await type('98451') // a phone number
  await press('Enter')
  // With a known customer the boxes for a walk-in are hidden, and the name Ravi is emptied so that
  // it can't be saved on his bill.
  await page.waitForSelector('#walkinContactFields', { hidden: true })
  expect([await text('#customerSearch'), await text('#walkinName')]).toEqual(['Ganesh Provision Stores', ''])
  await page.waitForFunction(() => document.querySelector('#partyMoney')!.textContent!.includes('Owes'))
})

test('under MRP pricing the type of customer decides the discount', async () => {
  const settings = { gstPriceMode: '1', mrp_enabled: '1' }
  const { page, scan, code, bill, alt, party, setCell } = await openCounter({ settings, customer: 'gps' })
  const [soap] = await code('Mysore Sandal')
  await scan(soap!.barcode)
  // 7% of 210 is 14.70. The discount comes from the type of the customer.
  expect((await bill(1, 1))[0]).toMatchObject({ prod_price: 210, discPercentage: 7, productDiscount: 14.7 })
  await setCell(1, 'discPercentage', 12)
  for (const name of ['Kaveri Super', 'Ganesh']) await party(name)
  await page.waitForSelector('[data-edit-party]')
  expect((await bill(1, 1))[0]).toMatchObject({ discPercentage: 12 }) // they are of one type: what was typed stays
  // Another type brings its own discount, also over the 12 that was typed: 10% of 210 is 21.
  await page.select('#custTypeChip select', '1')
  expect((await bill(1, 1))[0]).toMatchObject({ discPercentage: 10, productDiscount: 21 })
  expect(await page.$eval('#custTypeChip', chip => (chip as HTMLElement).title)).toBe("Different from this customer's saved type")

  await page.click('[data-edit-party]')
  // The pop-up opens before its boxes are filled. Text typed earlier could be overwritten.
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#q_cus_name')?.value.startsWith('Ganesh'))
  await page.type('#q_cus_addr', 'Ward 7, ', { delay: 10 })
  await page.$eval('#quickCustomerForm', form => (form as HTMLFormElement).requestSubmit())
  await page.waitForSelector('#customerDetails ::-p-text(Ward 7)')
  expect((await bill(1, 1))[0]).toMatchObject({ discPercentage: 10, productDiscount: 21 }) // as agreed, also after the customer's card was corrected
  await alt('3') // prices without GST: the type changes nothing
  await page.waitForSelector('#custTypeChip', { hidden: true })
  // 210 is now the price without tax: less 21 it is 189, and 18% on top makes 223.02.
  expect((await bill(1, 1))[0]).toMatchObject({ amount: 189, totalAmount: 223.02 })
})

test('a bill takes no more than there is, and a reopened one what it has', async () => {
  const { page, db, cloud, origin, scan, code, bill, told, save, at } = await openCounter({ settings: { stock_check_enabled: '1' }, customer: 'gps' })
  const [[cooker], [salt]] = [await code('Prestige'), await code('Tata Salt')]
  const [{ prod_id } = { prod_id: 0 }] = await db.query<{ prod_id: number }>('SELECT prod_id FROM prod_batch WHERE id = ?', cooker!.id)
  // Empties all stock of the product first. What was sold before is then put back along with two
  // more, so exactly two are left whatever the sample data has.
  await db.update('stock_mas', { prod_id }, { qty: 0 })
  // A sum over no rows is NULL, which COALESCE turns into 0, so this also works for goods that
  // were never sold.
  const [{ sold } = { sold: 0 }] = await db.query<{ sold: number }>('SELECT COALESCE(SUM(qty), 0) AS sold FROM stock_use_mas WHERE prod_id = ?', prod_id)
  await db.insert('stock_mas', { prod_id, batch_id: cooker!.id, pur_id: 0, qty: sold + 2, stock_amt: 1, stock_date: '2020-01-01' })
  await scan(cooker!.barcode)
  await scan(cooker!.barcode)
  await bill(1, 2)
  await scan(cooker!.barcode)
  // Waits for the message without closing it, so the scan of the salt meets an open pop-up.
  await page.waitForSelector('.swal2-popup')
  await scan(salt!.barcode) // the next one is scanned before anybody looks up: it neither closes the message nor gets lost
  expect(await told()).toBe('Out of Stock: Prestige Pressure Cooker 3 L is out of stock. Available: 2')
  await bill(2, 3)
  await save()
  const [saved] = await db.query<{ id: number }>('SELECT MAX(id) AS id FROM bill_mas')
  // The saved bill took the last two, and now there is one more. The reopened bill may therefore
  // have three: its own two and the new one, which with the salt makes 4.
  await db.insert('stock_mas', { prod_id, batch_id: cooker!.id, pur_id: 0, qty: 1, stock_amt: 1, stock_date: '2020-01-01' })
  await page.goto(`${origin}/billing?edit=${saved!.id}`)
  await bill(2, 3)
  await page.click('#productSearch')
  await scan(cooker!.barcode)
  await bill(2, 4)
  await at('#productSearch')
  // The question about the stock gets no answer, so the fourth cooker is let onto the bill. The
  // check at the save is then the one that has to refuse it.
  cloud.misbehave('getTotalPlateByProduct_desk', 'drop', 1)
  await scan(cooker!.barcode)
  await bill(2, 5) // no answer doesn't mean that none is left: the save looks again
  await page.click('#generateInvoiceBtn')
  expect(await told()).toMatch(/^Out of Stock: Product \d+ only \d available/)
})

test('lines that are typed without a look neither close "Out of Stock" nor land in its quantity', async () => {
  const { page, type, press, scan, code, bill, text, at } = await openCounter({ settings: { stock_check_enabled: '1' }, customer: 'gps' })
  const [salt] = await code('Tata Salt')
  await type('prestige')
  await press('Enter')
  await at('#quantityInput')
  await type('900')
  await press('Enter')
  await page.waitForSelector('.swal2-popup')
  await press('Enter')
  // The empty words are a bare Enter, as for a price that is left alone. None of these keys may
  // close the message, choose a product or reach the 900 behind it.
  for (const word of ['tata salt', '2', '', 'madhur', '1', '']) {
    await type(word)
    await press('Enter')
  }
  await scan(salt!.barcode) // a code isn't typed: it goes onto the bill once the message is read
  expect(await page.$eval('.swal2-title', title => title.textContent)).toBe('Out of Stock')
  expect(await text('#quantityInput')).toBe('900')
  // A rest without any key. The Enter after it counts as an answer to the message, unlike those
  // typed in haste before.
  await new Promise(done => setTimeout(done, 700))
  await press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  // The scanned salt is the one line: it waited for the message to be closed, while the typed salt
  // and madhur were dropped.
  expect((await bill(1, 1))[0]!.barcode).toBe(salt!.barcode)
})

test('old addresses lead to the Sales page in their price mode', async () => {
  const { page } = await openCounter({ address: 'hardwarebillincludegst?from=home' })
  // The old name gives the price mode, gpm=1, and what the address already carried, from=home, is
  // kept.
  expect(page.url()).toMatch(/\/billing\?from=home&gpm=1$/)
  expect(await page.$eval('#gstPriceModeMount [aria-pressed=true]', button => button.textContent)).toBe('Incl. GST')
})

test('an add-on adds goods of a batch that it names: the line has the barcode of that batch', async () => {
  const { page, bill } = await openCounter({ customer: 'Hotel Sagar' })
  const older = await page.evaluate(() => {
    const { productList, batchIndex } = window as unknown as { productList: Product[]; batchIndex: BatchRow[] }
    const current = new Set(productList.map(({ batch_id }) => batch_id))
    // productList has one batch for each entry, so a batch that is missing there is not the
    // current one. The page must go by the batch named below and not fall back on that of the
    // product.
    const { batch_id, barcode, prod_id } = batchIndex.find(batch => !current.has(batch.batch_id))!
    const product = productList.find(({ id }) => id === prod_id)
    Object.assign(window, { selectedProduct: { ...product, id: String(prod_id) }, scanResolvedBatchId: batch_id }) // as a box or an attribute has the id
    Object.assign(document.querySelector<HTMLInputElement>('#quantityInput')!, { value: '2' })
    ;(window as unknown as { validateAddButton(): void }).validateAddButton()
    document.querySelector<HTMLElement>('#addItemBtn')!.click()
    return { batch_id, barcode }
  })
  expect(await bill(1, 2)).toMatchObject([older])
})

test('an add-on puts the cursor into a line, and opens and closes a list of choices but not the pop-up around it', async () => {
  const { page, press, at, scan, bill, code } = await openCounter({ customer: 'Hotel Sagar' })
  const call = (name: string, ...given: number[]) =>
    page.evaluate((name, given) => (window as unknown as Record<string, (...given: number[]) => unknown>)[name]!(...given), name, given)
  await scan((await code('Tata Salt'))[0]!.barcode)
  await bill(1, 1)
  // Column 1 of the first line is the price, and the step back from there leads to the quantity.
  await call('focusCell', 0, 1)
  await at('[data-field=prod_price]')
  await page.evaluate("focusNavCellByElement(document.activeElement, 'prev')")
  await at('[data-field=qty]')
  await press('F9')
  await page.waitForSelector('#vehicleModal.show')
  // Adding 1 keeps the first option, index 0, apart from a callback that never ran. It must run
  // although the choice doesn't change.
  await page.evaluate("openCustomDropdown(document.querySelector('#transportType'), () => (window.took = transportType.selectedIndex + 1))")
  await press('Enter') // takes the option that is chosen already
  expect(await page.evaluate('window.took')).toBe(1)
  await page.evaluate("openCustomDropdown(document.querySelector('#transportType'))")
  await press('ArrowDown')
  // The second call finds no list open. It must do nothing then, and above all not close the
  // pop-up for the vehicle.
  for (const _ of ['open', 'closed']) await call('closeCustomDropdown')
  expect(await page.$$eval('.suggest, #vehicleModal.show', shown => shown.map(({ id }) => id))).toEqual(['vehicleModal'])
})

test('what an add-on writes into the boxes of a bill counts in its total, and is saved', async () => {
  const { page, db, scan, bill, code, text, generate } = await openCounter({ customer: 'Hotel Sagar' })
  await scan((await code('Tata Salt'))[0]!.barcode)
  await bill(1, 1)
  await page.evaluate(() => {
    const write = (box: string, value: string) => Object.assign(document.querySelector(box)!, { value })
    write('#overallDiscountInput', '8')
    ;(window as unknown as { updateTotals(): void }).updateTotals()
    write('#specialNote', 'Ring twice')
  })
  expect(await text('#discountInput')).toBe('8.00')
  await generate()
  expect(await db.query('SELECT discount_amt, spec_note FROM bill_mas ORDER BY id DESC LIMIT 1')).toEqual([{ discount_amt: 8, spec_note: 'Ring twice' }])
})

test('an add-on puts lines into the list itself, and works out their figures one after the other; without these the bill isn’t saved, and on an empty page it opens no payment, for the next bill would be saved over the paid one', async () => {
  const { page, scan, bill, code, told } = await openCounter({ customer: 'Hotel Sagar' })
  await scan((await code('Tata Salt'))[0]!.barcode)
  await bill(1, 1)
  const rows = await page.evaluate(() => {
    const { billingItems, updateRowCalculations } = window as unknown as { billingItems: BillingItem[]; updateRowCalculations(index: number): void }
    // Leaves the amount out of the copy, so that updateRowCalculations has to work it out.
    const { amount: _none, ...fresh } = billingItems[0]!
    const own = fresh as BillingItem
    billingItems.push(own)
    updateRowCalculations(1)
    // The add-on changes the object that it pushed itself. So the page must keep that very object
    // in the list; with a copy in its place, the 4 would be lost and the row would still show 1.
    own.qty = 4 // it goes on with the line and the list that it holds
    updateRowCalculations(1)
    billingItems.push({ ...fresh, qty: '3', amount: '60.00' } as unknown as BillingItem) // the texts of boxes
    updateRowCalculations(2)
    return [...document.querySelectorAll<HTMLInputElement>('#billingTableBody [data-field=qty]')].map(({ value }) => value)
  })
  // Sorted, since the order in which the page shows its rows is not what counts here.
  expect(rows.toSorted()).toEqual(['1', '3', '4'])
  await page.evaluate(() => {
    const { billingItems } = window as unknown as { billingItems: Partial<BillingItem>[] }
    // This line gets no call to work out its figures, so its amount stays undefined and the save
    // must refuse the whole bill.
    billingItems.push({ ...billingItems[0], amount: undefined })
  })
  await page.click('#generateInvoiceBtn')
  expect(await told()).toMatch(/^Invalid Amount/)

  // A second till with nothing on its bill. The call must answer false and leave existingInvoiceId
  // at null, as an id kept there would make the next save write over bill 1.
  const empty = await openCounter()
  const opened = await empty.page.evaluate(async () => {
    const sales = window as unknown as { existingInvoiceId: number | null; __openAccountingForSavedBill(id: number): Promise<boolean> }
    return [await sales.__openAccountingForSavedBill(1), sales.existingInvoiceId]
  })
  expect(opened).toEqual([false, null])
})
