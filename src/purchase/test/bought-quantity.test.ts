import { expect, test } from 'vitest'
import { openTill } from '../../billing/test/till.ts'

test.each([
  ['', '0'],
  [', when it is no new batch', '1'],
])('a product that is entered on the purchase is added with its quantity; entered again, its quantity grows%s', async (_, severalBatches) => {
  const till = await openTill('purchaseorder')
  const { page, origin } = till
  await till.setting('purchase_qty_enabled', '1')
  await till.setting('multi_batch_enabled', severalBatches)
  await page.goto(`${origin}/purchaseorder`)
  await page.waitForSelector('.sc-row[data-key=F4]')
  const enter = async (name: string) => {
    await page.keyboard.press('F4')
    await page.waitForSelector('#q_tax_id option:nth-child(2)')
    await page.evaluate(name => {
      const fill = (id: string, value: string) =>
        Object.assign(document.querySelector(`#${id}`)!, { value }).dispatchEvent(new Event('change', { bubbles: true }))
      for (const id of ['q_uom_id', 'q_tax_id']) fill(id, document.querySelector<HTMLSelectElement>(`#${id}`)!.options[1]!.value)
      for (const [id, value] of Object.entries({ q_prod_name: name, q_hsn_code: '0405', q_cost_price: '200', q_prod_price: '250', q_purchase_qty: '6' }))
        fill(id, value)
      document.querySelector<HTMLFormElement>('#quickProductForm')!.requestSubmit()
    }, name)
  }
  const line = () => page.$$eval('#billingTableBody tr', rows => rows.map(row => [...row.querySelectorAll('input')].slice(0, 2).map(({ value }) => value)))

  await page.focus('#productSearch')
  await page.keyboard.sendCharacter('Amul Butter') // looked for first
  await enter('Amul Butter 500 g')
  await page.waitForSelector('#billingTableBody tr')
  if (severalBatches === '0') {
    await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#q_prod_name')!.value === '') // for the next product
    await page.focus('#quickProductForm .form-foot [data-step-next]')
    await page.keyboard.press('Tab') // to the next step
    for (const key of ['down', 'press', 'up'] as const) await page.keyboard[key](key === 'press' ? 'Tab' : 'Shift') // back to the step before
    expect(await page.evaluate(() => document.activeElement!.getAttribute('data-for'))).toBe('q_uom_id')
    await page.click('#quickProductForm .q-stepper li:last-child button')
    await page.focus('#q_is_loose')
    await page.keyboard.press('Enter') // to the quantity, and not past it
    expect(await page.evaluate(() => document.activeElement!.id)).toBe('q_purchase_qty')
  }
  await page.keyboard.press('Escape')
  await page.waitForSelector('#productQuickModal', { hidden: true })
  expect([await line(), await till.text('#productSearch')]).toEqual([[['6', '200.00']], ''])
  await page.waitForSelector('.sc-row[data-key="Alt+S"] ::-p-text(Generate)') // the pop-up had this key

  await enter('amul butter 500 g')
  if (severalBatches === '1') await page.locator('.swal2-actions ::-p-text(Add Purchase Qty)').click()
  await page.waitForSelector('.swal2-popup ::-p-text(already in this purchase with qty 6)')
  await page.click('.swal2-confirm')
  await page.waitForSelector('#productQuickModal', { hidden: true })
  expect(await line()).toEqual([['12', '200.00']])

  await page.evaluate(() => (window as unknown as { __unsavedGuardClear(): void }).__unsavedGuardClear())
  await till.setting('purchase_qty_enabled', '0') // new products come without a quantity, but this one can still be bought
  await page.goto(`${origin}/purchaseorder`)
  await page.waitForSelector('.sc-row[data-key=F4]')
  await enter('Amul Butter 500 g')
  if (severalBatches === '1') await page.locator('.swal2-actions ::-p-text(Add Purchase Qty)').click()
  await page.waitForSelector('.swal2-popup ::-p-text(Do you want to add a purchase qty for this product?)')
})

test('a new product whose id the server doesn’t tell is on the purchase as the server lists it', async () => {
  const till = await openTill('purchaseorder')
  const { page, origin } = till
  await till.setting('purchase_qty_enabled', '1')
  await page.goto(`${origin}/purchaseorder`)
  await page.waitForSelector('.sc-row[data-key=F4]')
  await page.keyboard.press('F4')
  await page.waitForSelector('#q_tax_id option:nth-child(2)')
  await page.evaluate(() => {
    const send = window.fetch
    window.fetch = async (to, how) => {
      const reply = await send(to, how)
      if (!String(to).endsWith('/addProduct')) return reply
      const told = await reply.json()
      return Response.json({ ...told, answer: { ...told.answer, id: null, batch_id: null } })
    }
    for (const id of ['q_uom_id', 'q_tax_id']) document.querySelector<HTMLSelectElement>(`#${id}`)!.selectedIndex = 1
    for (const [id, value] of Object.entries({ q_prod_name: 'Amul Ghee', q_hsn_code: '0405', q_cost_price: '200', q_prod_price: '250', q_purchase_qty: '6' }))
      document.querySelector<HTMLInputElement>(`#${id}`)!.value = value
    document.querySelector<HTMLFormElement>('#quickProductForm')!.requestSubmit()
  })
  await page.waitForSelector('#billingTableBody tr')
  const ids = () => page.evaluate(() => (window as unknown as { billingItems: { id: number }[] }).billingItems.map(({ id }) => id))
  expect(await ids()).toEqual((await till.db.find('prod_mas', { prod_name: 'Amul Ghee' })).map(({ id }) => id))
})

test('a product that is corrected on a purchase keeps its selling price, also where bills start from the MRP', async () => {
  const till = await openTill('login')
  const { page, db, origin } = till
  await till.setting('mrp_enabled', '1')
  await till.setting('gstPriceMode', '1')
  await page.goto(`${origin}/purchaseorder`)
  await till.party('Deccan')
  await till.add('Colgate', 1)
  const price = async () => (await db.query<{ prod_price: number }>('SELECT prod_price FROM prod_batch WHERE prod_id = 38'))[0]!.prod_price
  const before = await price()
  await page.evaluate(() => (window as unknown as { editBillingItem(index: number): Promise<void> }).editBillingItem(0))
  await page.$eval('#quickProductForm', form => (form as HTMLFormElement).requestSubmit())
  await page.waitForSelector('#productQuickModal', { hidden: true })
  expect([before > 0, await price()]).toEqual([true, before])
})
