// Tests the pages of fixed assets and reserve funds.
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('an asset takes rate and tax of its sub-block, and is deleted only when the server says that it is not in use', async () => {
  const { page, cloud, origin } = await openScreen('block_assets')
  const db = cloud.books()
  const said = (text: string) => page.waitForSelector(`::-p-text(${text})`)
  const choose = async (id: string, text: string) => {
    const value = await page.waitForFunction(
      (id, text) => [...document.querySelectorAll<HTMLOptionElement>(`#${id} option`)].find(option => option.text === text)?.value,
      {},
      id,
      text,
    )
    await page.select(`#${id}`, (await value.jsonValue())!)
  }
  const [part] = await db.query<{ block_name: string; block_sub_name: string; block_sub_dep_rate: number }>(
    'SELECT * FROM block_sub_mas s JOIN block_mas b ON b.id = s.block_id WHERE s.block_sub_tax_id > 0 ORDER BY s.id LIMIT 1',
  )
  await choose('q_block_id', part!.block_name)
  await choose('block_sub_mas_id', part!.block_sub_name)
  await page.type('#q_item_name', 'Counter Scale')
  await page.type('#q_item_amount', '-175300.5')
  // Saved again while the list is read: the form is empty by then, which is no mistake.
  await page.$eval('#blockForm', form => form.addEventListener('reset', () => setTimeout(() => (form as HTMLFormElement).requestSubmit()), { once: true }))
  await press(page, 'Alt+s')
  await said('Block item added successfully')
  await page.waitForSelector('#listBlock:not([hidden])')
  expect(await page.$('.swal2-popup ::-p-text(Please fill all fields)')).toBeNull()
  const saved = () => db.query("SELECT dep_rate, prod_price, cgst > 0 AS taxed, del_flag FROM block_sub WHERE item_name = 'Counter Scale'")
  const asset = { dep_rate: part!.block_sub_dep_rate, prod_price: 175300.5, taxed: 1, del_flag: 0 }
  expect(await saved()).toEqual([asset])

  const remove = () => page.locator('::-p-xpath(//tr[contains(., "Counter Scale")]//*[@data-action="delete"])').click()
  const closed = async () => {
    await page.keyboard.press('Enter')
    await page.waitForSelector('.swal2-container', { hidden: true })
  }
  cloud.misbehave('checkBlockForDel', 'refuse', 1)
  await remove()
  await said('It could not be checked whether this is still in use.')
  await closed()
  cloud.misbehave('deleteBlockSub_desk', 'refuse', 1)
  await remove()
  await said('This will be marked as deleted')
  await page.keyboard.press('y')
  await said('Delete Failed')
  await closed()
  expect(await saved()).toEqual([asset])
  await remove()
  await said('This will be marked as deleted')
  await page.keyboard.press('y')
  await said('Item deleted successfully')
  expect(await saved()).toEqual([{ ...asset, del_flag: 1 }])

  await page.goto(`${origin}/block_assets?edit=1`) // one without a tax, but with its rates
  await page.waitForSelector('#saveBtn::-p-text(Update)')
  expect(await page.$eval('.tab.active', tab => tab.textContent)).toBe('Edit asset')
  await page.waitForFunction(() => document.querySelector<HTMLSelectElement>('#h_tax_id')!.selectedOptions[0]?.text === '18%')
  await press(page, 'Alt+n') // it leaves the asset in the form
  await press(page, 'Alt+s')
  await said('Block item updated successfully')
  await said('New asset')
  expect(await db.query('SELECT cgst, sgst FROM block_sub WHERE id = 1')).toEqual([{ cgst: 9, sgst: 9 }])
})

test('an asset keeps its sub-block when the list of sub-blocks can’t be read', async () => {
  const { page, cloud, origin } = await openScreen('login')
  const db = cloud.books()
  const [part] = await db.find('block_sub_mas', { del_flag: 0 })
  const black_sub_mas_id = part!.id
  await db.update('block_sub', { id: 1 }, { block_id: part!.block_id, black_sub_mas_id })
  cloud.misbehave('getBlockSubMasByBlock_desk', 'refuse')
  await page.goto(`${origin}/block_assets?edit=1`)
  await page.waitForFunction(id => document.querySelector<HTMLSelectElement>('#block_sub_mas_id')!.value === id, {}, String(black_sub_mas_id))
  await press(page, 'Alt+s')
  await page.waitForSelector('::-p-text(Block item updated successfully)')
  expect(await db.find('block_sub', { id: 1 })).toMatchObject([{ black_sub_mas_id }])
})

test('two reserve funds cannot have one name, and amounts are set aside into a fund', async () => {
  const { page, cloud, origin } = await openScreen('reserve_fund_master')
  const said = (text: string) => page.waitForSelector(`::-p-text(${text})`)
  await page.type('#fund_name', 'New Shop')
  await page.keyboard.press('Enter')
  await said('Saved successfully!')
  await page.type('#fund_name', ' new shop ')
  await press(page, 'Alt+s')
  await said('A Reserve Fund with this name already exists.')
  await press(page, 'Escape')
  await page.waitForSelector('.swal2-container', { hidden: true })
  await press(page, 'Escape') // which empties the form, so that nothing is asked
  for (const key of ['Alt+f', 'ArrowDown', 'Enter']) await press(page, key)
  await said('Update')
  await press(page, 'Alt+n')
  expect(await page.$eval('#saveBtn', button => button.textContent)).toContain('Update') // here it leaves the fund in the form
  await press(page, 'Escape')
  await said('Save')
  page.on('dialog', dialog => void dialog.accept()) // it isn't kept

  await page.goto(`${origin}/reserve_fund`)
  const fund = await page.waitForFunction(() => document.querySelectorAll<HTMLOptionElement>('#fund_id option')[1]?.value)
  await page.select('#fund_id', (await fund.jsonValue())!)
  await page.type('#fund_amt', '5000')
  await page.keyboard.press('Enter')
  await said('Saved successfully!')
  const saved = () => cloud.books().query('SELECT fund_amt, fund_date FROM reserve_fund WHERE del_flag = 0')
  const [entry] = await saved()
  expect(entry).toMatchObject({ fund_amt: 5000 })

  await page.goto(`${origin}/reserve_fund?edit=1`)
  await said('Update')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#fund_amt')!.value === '5000')
  await page.type('#fund_amt', '-.50.')
  await press(page, 'Alt+s')
  await said('Saved successfully!')
  expect(await saved()).toEqual([{ ...entry, fund_amt: 5000.5 }])
})
