// Products and customers that are entered and corrected without leaving the bill.
import { expect, test } from 'vitest'
import { press } from '../../test/press.ts'
import { openTill } from './till.ts'

// The setting is written before /billing is opened, so that the page loads with it. With it on, a
// saved new product leaves the pop-up open for another batch.
test('a product can be entered, sold and corrected on the bill; entered again it becomes a new batch', async () => {
  const till = await openTill('home')
  const { page, db, origin, told } = till
  await till.setting('multi_batch_enabled', '1')
  await page.goto(`${origin}/billing`)
  await till.party('Ganesh')
  const value = (id: string) => page.$eval(`#${id}`, box => (box as HTMLInputElement).value)
  const fill = async (boxes: Record<string, string>) => {
    for (const [id, text] of Object.entries(boxes)) {
      await page.waitForSelector(`#${id}`, { visible: true })
      // The triple click selects what the box holds, so that the typed text replaces it instead of
      // being added to it.
      await page.click(`#${id}`, { clickCount: 3 })
      await page.keyboard.type(text, { delay: 10 })
    }
  }
  const choose = (id: string, text: string) =>
    page.$eval(
      `#${id}`,
      (box, text) => {
        const list = box as HTMLSelectElement
        // The option is found by a part of its text, so no ids of units or taxes are needed here.
        // If no text matches, the step fails at once.
        list.value = [...list.options].find(option => option.text.includes(text))!.value
        // Setting the value from a script fires no event, so the page would not notice the choice
        // without this one.
        list.dispatchEvent(new Event('change', { bubbles: true }))
      },
      text,
    )
  // requestSubmit runs the form's own checks and its submit handler, as a click on the button
  // would; submit() would skip both.
  const save = () => page.$eval('#quickProductForm', form => (form as HTMLFormElement).requestSubmit())
  const closed = () => page.waitForSelector('#productQuickModal', { hidden: true })

  await page.keyboard.press('F4')
  await fill({ q_prod_name: 'Amul Butter 500 g', q_hsn_code: '0405' })
  await choose('q_uom_id', 'Pkt')
  await choose('q_tax_id', '12')
  await page.click('[data-step-next]')
  await fill({ q_cost_price: '200', q_prod_price: '250' })
  // If the key stepped the price up from 250 to 251, the total checked below would be 281.12 and
  // not 280.00.
  await page.keyboard.press('ArrowUp') // leads to the box before, and changes no price
  await save()
  await page.waitForFunction(() => document.querySelector('#productQuickModalLabel')!.textContent === 'Add Another Batch')
  expect(await value('q_cost_price')).toBe('')
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('q_prod_code') // on the first step, which names the product
  await page.keyboard.press('Escape')
  await closed()
  expect(await value('productSearch')).toBe('Amul Butter 500 g')
  await page.click('#addItemBtn')
  await page.waitForSelector('#billingTableBody tr')
  // 250 and 12% tax are 280. The footer on the next line runs its cells together: quantity 1,
  // amount 250.00, then the amount with tax.
  expect(await till.text('#roundedGrandTotal')).toBe('280.00')
  expect(await till.text('.billing-table tfoot')).toBe('Total (1 item)1250.00Incl: ₹280.00')

  await page.hover('#billingTableBody tr') // narrow windows show the button then
  await page.click('.icon-row.edit')
  await page.waitForFunction(() => document.querySelector('#productQuickModalLabel')!.textContent === 'Edit Product')
  await page.click('[data-step-next]')
  await fill({ q_prod_price: '300' })
  await save()
  await closed()
  await page.waitForFunction(() => document.activeElement!.id === 'productSearch')
  // The line takes over the corrected price without being entered again: 300 and 12% are 336.
  await page.waitForFunction(() => document.querySelector('#roundedGrandTotal')!.textContent === '336.00')
  // Reads the table anew at each call, oldest batch first, so the same function shows the state
  // after the correction and after the second entry.
  const batches = () =>
    db.query('SELECT cp, b.prod_price FROM prod_batch b JOIN prod_mas p ON p.id = b.prod_id WHERE prod_name = ? ORDER BY b.id', 'Amul Butter 500 g')
  // One row means that the correction changed the batch in place. A second row here would mean
  // that it had made a new one.
  expect(await batches()).toEqual([{ cp: 200, prod_price: 300 }])

  await page.focus('#productSearch')
  // The name is in small letters, unlike the saved one. It must still be recognised as the same
  // product, or the last query, which asks for the old spelling, would not have to find the new
  // batch.
  await page.keyboard.sendCharacter('amul butter 500 g') // the text of the search is the new product's name
  await page.keyboard.press('F4')
  await fill({ q_prod_code: 'BUTTER', q_hsn_code: '0405' })
  await choose('q_uom_id', 'Pkt')
  await choose('q_tax_id', '12')
  await page.click('[data-step-next]')
  await fill({ q_cost_price: '210', q_prod_price: '310' })
  await save()
  // The first save is refused, but the form stays open and turns to a new batch. The prices 210
  // and 310 are not typed again; the second save has to find them still in their boxes.
  expect(await told()).toContain('Product already exists')
  await page.waitForFunction(() => (document.querySelector('#q_prod_name') as HTMLInputElement).disabled)
  // The typed code BUTTER is replaced, and the new one arrives some time after the name is locked,
  // hence the polling. Saving before that could store the wrong code.
  await expect.poll(() => value('q_prod_code')).toMatch(/^AB/) // each batch has a code of its own
  await save()
  await closed()
  expect(await batches()).toEqual([
    { cp: 200, prod_price: 300 },
    { cp: 210, prod_price: 310 },
  ])
})

test('a service can be corrected on the bill, and stays a service', async () => {
  const till = await openTill()
  const { page, db } = till
  await till.party('Ganesh')
  // The delay of 90 ms keeps the text slower than a scanner, so that it is taken as typing and
  // opens the list.
  await page.type('#productSearch', 'gift packing', { delay: 90 })
  await page.waitForSelector('#productDropdown [role=option]')
  await page.keyboard.press('Enter') // a service is added at once
  await page.waitForSelector('#billingTableBody tr')
  await page.hover('#billingTableBody tr') // narrow windows show the button then
  await page.click('.icon-row.edit-service')
  await page.waitForSelector('#s_service_amount', { visible: true })
  await page.click('#s_service_amount', { clickCount: 3 })
  await page.keyboard.type('60')
  // Must come before the save. It slows one fetch of the billing data, so that the next Alt+S
  // arrives while the line may still have its old price.
  till.cloud.misbehave('getBillingData_desk', 'slow', 1)
  await press(page, 'Alt+S')
  await page.waitForSelector('#serviceQuickModal', { hidden: true })
  await press(page, 'Alt+S') // the bill waits for the new price
  await page.waitForSelector('#accountingModal.show')
  // The newest row of the bill has to carry 60. The old price here would mean that the bill was
  // saved before the correction had reached its line.
  expect(await db.query('SELECT price FROM bill_det ORDER BY id DESC LIMIT 1')).toEqual([{ price: 60 }])
  expect(await db.query('SELECT ledg_stat FROM prod_mas WHERE prod_name = ?', 'Gift Packing')).toEqual([{ ledg_stat: 1 }])
})

test('an add-on that fills in a product lets the pop-up work out prices and discounts, and turns it to a new batch', async () => {
  const { page } = await openTill()
  // A string is run as a script in the page, and the value of its last expression comes back. The
  // names such as q_mrp are elements, which browsers offer as globals under their ids.
  const run = (code: string) => page.evaluate(code)
  await page.waitForSelector('.sc-row[data-key=F4]')
  await run('loadQuickProductMasters()') // builds the pop-up, too
  await page.click('#addQuickItemBtn')
  await page.waitForSelector('#productQuickModal.show')
  // The wholesale preview is worked out from the MRP: 118 less 10% is 106.20.
  await run(`q_tax_id.value = [...q_tax_id.options].find(({ text }) => text === '18%').value; q_mrp.value = 118; q_disc_wh.value = 10; calcQuickMrpPreviews()`)
  // The same sum backwards: 118 − 106.2 = 11.8, which is 10% of 118. The discount is kept with six
  // decimals, so that a price that gives no round percentage can be found again from it.
  await run(`q_previewDis.value = 106.2; calcQuickDiscFromPrice('q_disc_dis', 'q_previewDis')`)
  expect(await run('[q_previewWh.value, q_disc_dis.value]')).toEqual(['106.20', '10.000000'])
  // The argument tells whether the user took the tick away. If a script did, the count of 12 stays
  // in its box; if the user did, it is emptied.
  const untick = (byUser: boolean) => run(`q_is_loose.checked = false; toggleQuickLooseSale(${byUser}); q_loose_count.value`)
  await run(`q_loose_count.value = 12; q_is_loose.checked = q_lock_sales_uom.checked = true; applyQuickUomLock()`)
  expect([await run('q_sales_uom_id.disabled'), await untick(false), await untick(true)]).toEqual([true, '12', ''])
  const codes = (type: string) => run(`q_mode${type}.checked = true; toggleQuickBarcodeMode(true); [q_barcode_input.value, q_barcode_input.readOnly]`)
  await run('generateQuickBarcode()')
  // Generating a code switches to the automatic mode and leaves a code that ends in four digits.
  // Changing to manual then empties the box and lets the user write in it. The order matters, as
  // the second reading changes what the first one looks at.
  expect([await run('q_modeAuto.checked && /\\d{4}$/.test(q_barcode_input.value)'), await codes('Manual')]).toEqual([true, ['', false]])
  const state = '[productQuickModalLabel.textContent, q_prod_name.disabled, q_opening_qty.disabled, q_mrp.value, q_batch_id.value]'
  // In batch mode the name and the opening quantity are locked, the MRP of 118 stays, and no batch
  // id is left. Going back to a new product unlocks both boxes and keeps the MRP as well.
  expect(await run(`enterQuickBatchModeKeepForm(9); ${state}`)).toEqual(['Add Another Batch', true, true, '118', ''])
  expect(await run(`afterQuickCreateKeepForm(); ${state}`)).toEqual(['Create Product', false, false, '118', ''])
})

test('an add-on opens the product of a line, goes on in the pop-up, and still reads which product it is while a batch is added', async () => {
  const { page, setting, origin } = await openTill()
  await setting('multi_batch_enabled', '1')
  await page.goto(`${origin}/billing`)
  await page.waitForSelector('.sc-row[data-key=F4]')
  // The line is in the list just while editBillingItem starts, and is taken out before its promise
  // is done. So that function must read the line before it first waits. The line has nothing but
  // an id, and that as a text.
  const opened = (id: number) =>
    page.evaluate(`billingItems.push({ id: '${id}' }); { const opens = editBillingItem(0); billingItems.pop(); opens.then(() => q_prod_name.value) }`)
  expect(await opened(44)).toMatch(/Syska/)
  expect(await opened(1)).toMatch(/Atta/) // the pop-up is still open
  await page.click('#addQuickBatchBtn')
  // Add-ons read these two globals. The id of the product must not be cleared when the pop-up goes
  // over to adding a batch.
  expect(await page.evaluate('[quickBatchMode, editingProductId]')).toEqual([true, 1])
})

test('an add-on opens the bill’s customer, and goes on in the pop-up', async () => {
  const { page, party } = await openTill()
  await party('Ganesh')
  // The promise must not resolve before the boxes are filled, as the add-on reads the name right
  // after it.
  expect(await page.evaluate('editSelectedCustomer().then(() => q_cus_name.value)')).toBe('Ganesh Provision Stores')
})

test('a customer can be entered and corrected on the bill, and becomes its customer', async () => {
  const till = await openTill()
  const { page, db, told, text } = till
  await page.waitForSelector('.sc-row[data-key=F3]')
  await page.keyboard.press('F3')
  await page.waitForSelector('#q_cus_name', { visible: true })
  // The lists are loaded after the pop-up opens. The form is sent once the preset state is there,
  // so the missing name is what gets reported.
  await page.waitForFunction(() => (document.querySelector('#q_state_id') as HTMLSelectElement).selectedOptions[0]?.text === 'Karnataka')
  await page.$eval('#quickCustomerForm', form => (form as HTMLFormElement).requestSubmit())
  expect(await told()).toBe('Required: Customer name is required')
  await page.type('#q_cus_name', 'Ravi Stores', { delay: 10 })
  await page.type('#q_gst_num', '33AABCS1429B1A5', { delay: 10 })
  // Leaving the box is what checks the number; nothing is sent yet.
  await page.keyboard.press('Tab')
  expect(await told()).toBe('Invalid GST: Please enter a valid GST number')
  // Nothing is cleared before this, so the refused number has to make way for the new one by
  // itself. The 33 at its start is the GST code of Tamil Nadu, which overrides the preset
  // Karnataka and brings IGST onto the bill.
  await page.type('#q_gst_num', '33AABCS1429B1Z5', { delay: 10 })
  await page.click('[data-for=q_cus_pr_type]')
  await page.locator('[role=option] ::-p-text(Wholesaler)').click()
  await page.waitForSelector('#saveCustomerBtn:focus') // past the opening balance
  // One call to add the customer goes wrong, and the pop-up must still close with him chosen. The
  // query at the end expects exactly one Ravi Stores, so he may not be entered twice either.
  till.cloud.misbehave('addCustomer_desk', 'lost', 1)
  await page.$eval('#quickCustomerForm', form => (form as HTMLFormElement).requestSubmit())
  await page.waitForSelector('#customerQuickModal', { hidden: true })
  await page.waitForSelector('[data-edit-party]')
  expect(await text('#customerSearch')).toBe('Ravi Stores')
  expect(await page.evaluate(() => document.activeElement!.id)).toBe('productSearch')
  await till.add('Madhur Pure Sugar', 1)
  expect(await page.$eval('#igstChip', chip => (chip as HTMLElement).hidden)).toBe(false)

  // Imported customers have capitals as their class, and may have a GSTIN without a state.
  await db.update('cus_mas', { cus_name: 'Ravi Stores' }, { p_class: 'A', st_id: 0, state_code: '', state_name: '' })
  await page.click('[data-edit-party]')
  await page.waitForSelector('#customerQuickModal', { visible: true }) // its boxes still have the texts of the new customer
  await page.waitForFunction(() => (document.querySelector('#q_cus_name') as HTMLInputElement).value === 'Ravi Stores')
  // The cursor goes into the GST box and out again without a change. The state, emptied in the
  // table above, is Tamil Nadu again after the save, while the class stays the capital A.
  await page.focus('#q_gst_num')
  await page.type('#q_cus_phone', '9845012345', { delay: 10 })
  await page.$eval('#quickCustomerForm', form => (form as HTMLFormElement).requestSubmit())
  await page.waitForSelector('#customerQuickModal', { hidden: true })
  await page.waitForFunction(() => document.querySelector('#customerDetails')!.textContent!.includes('9845012345'))
  expect(await db.query('SELECT cus_phone, state_name, cus_cat, p_class FROM cus_mas WHERE cus_name = ?', 'Ravi Stores')).toEqual([
    { cus_phone: '9845012345', state_name: 'Tamil Nadu', cus_cat: 0, p_class: 'A' },
  ])
})

test('lines that are typed while a new customer is being saved are on his bill; if he is refused, they are dropped', async () => {
  const till = await openTill()
  const { page, cloud, told, text } = till
  await page.waitForSelector('.sc-row[data-key=F3]')
  // Types on without waiting for any answer. The second Alt+S must not save the customer again,
  // and the keys after it belong to the bill: find the product, quantity 4, and past the price.
  async function enter(name: string) {
    await page.keyboard.press('F3')
    await page.waitForSelector('#customerQuickModal.show')
    await page.keyboard.type(name)
    for (const _impatience of [1, 2]) await press(page, 'Alt+S')
    await page.keyboard.type('madhur')
    for (const key of ['Enter', '4', 'Enter', 'Enter'] as const) await page.keyboard.press(key)
  }
  cloud.misbehave('addCustomer_desk', 'slow', 1)
  await enter('Ravi Stores')
  await page.waitForSelector('#billingTableBody tr')
  expect([await text('#customerSearch'), await text('#billingTableBody [data-field=qty]')]).toEqual(['Ravi Stores', '4'])

  // Marks the end of the log, so that the calls made for Ravi Stores are not counted below.
  const before = cloud.log.length
  cloud.misbehave('getPartyList_desk', 'slow', 1)
  cloud.misbehave('addCustomer_desk', 'refuse', 1)
  await enter('Meena Stores')
  await press(page, 'Alt+S')
  // The s flag lets the dot match line breaks too, as the message may have several lines.
  expect(await told()).toMatch(/^Error: Failed to create customer.*refused/s)
  expect([await text('#q_cus_name'), await text('#customerSearch'), await till.lines()]).toEqual(['Meena Stores', 'Ravi Stores', 1])
  // Two hasty saves made one call for the customer, and the Alt+S for the bill sent no invoice.
  // The typed line is gone, while the bill still has Ravi Stores and his one line.
  expect(cloud.log.slice(before).filter(({ endpoint }) => /^(generateInvoice|addCustomer)/.test(endpoint))).toHaveLength(1)
})

test('the state of a customer, which decides his tax, can only be one of the list, or none', async () => {
  const till = await openTill()
  const { page, db, text } = till
  const saved = () => db.query('SELECT state_name FROM cus_mas WHERE cus_name = ?', 'Ravi Stores')
  await page.waitForSelector('.sc-row[data-key=F3]')
  await page.keyboard.press('F3')
  await page.waitForSelector('#customerQuickModal.show')
  await page.type('#q_cus_name', 'Ravi Stores', { delay: 10 })
  await page.keyboard.press('ArrowDown')
  await page.waitForSelector('#q_cus_phone:focus')
  for (const _press of [1, 2]) await page.keyboard.press('ArrowUp') // on the first box it stays
  await page.waitForSelector('#q_cus_name:focus')
  await page.click('[data-for=q_state_id]')
  for (const state of ['Orissa', 'tamilnadu', 'Tamil', 'tamil nadu']) {
    await page.keyboard.type(state) // what was refused is selected
    // Looks at the outcome of the round before: none of the refused texts may have saved the
    // customer, not even with an empty state.
    expect(await saved()).toEqual([])
    await press(page, 'Alt+S')
    // A part of a name and a name without its space are refused. Small letters are accepted, so
    // the last round shows no message and closes the pop-up.
    if (state !== 'tamil nadu') await page.waitForSelector('#customerQuickModal .pg-msg')
  }
  await page.waitForSelector('#customerQuickModal', { hidden: true })
  expect(await saved()).toEqual([{ state_name: 'Tamil Nadu' }])
  await till.add('Madhur Pure Sugar', 1)
  await till.setCell(1, 'prod_price', 1000)
  // 5% of 1000, all of it as IGST, since the chosen state is another one than that of the shop.
  expect(await text('#totalIGST')).toBe('50.00')
  await till.save()
  expect(await till.wrong()).toEqual([])
})
