import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('other income is entered with a new type, and needs a customer when part of it stays on credit', async () => {
  const { page, cloud } = await openScreen('other_income')
  const db = cloud.books()
  await page.waitForFunction(() => document.activeElement?.id === 'other_date' && document.querySelectorAll('#bankDropdown option').length > 1)

  await page.locator('#inc_autocomplete').click()
  await page.keyboard.type('Parking fees')
  await page.locator('#incomeSuggestions ::-p-text(Add "Parking fees")').click()
  await page.waitForFunction(() => document.activeElement?.closest('#namesModal'))
  await page.keyboard.press('Enter')
  await page.waitForSelector('#namesModal .fresh')
  await page.keyboard.press('Escape')
  await page.locator('#other_amt').fill('1000.50')
  await page.locator('#in_cash').fill('400')
  await page.locator('#saveBtn').click()
  await page.waitForSelector('.swal2-popup ::-p-text(Customer Required)')
  await page.locator('.swal2-confirm').click()
  await page.locator('#cus_autocomplete').click()
  await page.keyboard.type('gane')
  await page.locator('#cusSuggestions [data-value="1001"]').click()
  await page.locator('#saveBtn').click()
  await page.waitForFunction(() => document.querySelector('[data-pane=listIncome]')!.textContent!.includes('3 records'))

  const [income] = await db.query(
    'SELECT t.income_name, d.in_cash, d.in_credit, o.cus_id FROM other_income o JOIN other_income_det d ON d.other_id = o.id JOIN income_mas t ON t.id = o.inc_id ORDER BY o.id DESC LIMIT 1',
  )
  expect(income).toEqual({ income_name: 'Parking fees', in_cash: 400, in_credit: 600.5, cus_id: 1001 })

  // Income without a type is in the statements, too.
  await page.locator('#other_amt').fill('70')
  await page.locator('#in_cash').fill('70')
  await page.locator('#saveBtn').click()
  await page.waitForFunction(() => document.querySelector('[data-pane=listIncome]')!.textContent!.includes('4 records'))
  await expect.poll(() => disagreements(db)).toEqual([]) // the list of the save before may show it while it is being booked
})

test('Enter takes the only income type that fits; a type that does not exist stops the save', async () => {
  const { page, cloud } = await openScreen('other_income')
  const db = cloud.books()
  await page.waitForFunction(() => document.activeElement?.id === 'other_date' && document.querySelectorAll('#bankDropdown option').length > 1)
  await page.locator('#other_amt').fill('90')
  await page.locator('#in_cash').fill('90')
  await page.focus('#inc_autocomplete')
  await page.keyboard.type('Parking')
  await press(page, 'Alt+s')
  await page.waitForSelector('.swal2-popup ::-p-text(There is no income type "Parking")')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement?.id === 'inc_autocomplete' && !document.querySelector('.swal2-container'))
  await page.focus('#inc_autocomplete')
  await page.$eval('#inc_autocomplete', name => (name as HTMLInputElement).select())
  await page.keyboard.type('comm')
  await page.keyboard.press('Enter')
  await press(page, 'Alt+s')
  await page.waitForFunction(() => document.querySelector('[data-pane=listIncome]')!.textContent!.includes('4 records'))
  const [income] = await db.query('SELECT t.income_name FROM other_income o JOIN income_mas t ON t.id = o.inc_id ORDER BY o.id DESC LIMIT 1')
  expect(income).toEqual({ income_name: 'Commission' })
})

test('keys pressed in impatience while an income is being saved don’t save an empty one after it, but an income without an amount can be saved', async () => {
  const { page, cloud } = await openScreen('other_income')
  await page.waitForFunction(() => document.activeElement?.id === 'other_date' && document.querySelectorAll('#bankDropdown option').length > 1)
  await page.locator('#other_amt').fill('90')
  await page.locator('#in_cash').fill('90')
  cloud.misbehave('addOtherIncome_desk', 'slow', 1)
  for (const key of ['Alt+s', 'Enter', 'Alt+s', 'Escape', 'Alt+s']) await press(page, key)
  await page.waitForFunction(() => document.querySelector('[data-pane=listIncome]')!.textContent!.includes('4 records'))
  await page.focus('#inc_descr') // which ends the repetition
  expect(await page.$('.swal2-confirm')).toBeNull()
  for (const place of ['inc_autocomplete', 'other_date', 'saveBtn']) {
    await press(page, 'Shift+Enter') // leads back, and saves nothing
    expect(await page.evaluate(() => document.activeElement!.id)).toBe(place)
  }
  await page.focus('#inc_descr')
  await page.keyboard.type('x')
  await press(page, 'Alt+s')
  await page.waitForFunction(() => document.querySelector('[data-pane=listIncome]')!.textContent!.includes('5 records'))
  await page.focus('#other_amt')
  await page.keyboard.type('-500')
  await press(page, 'Alt+s')
  await page.waitForSelector('.swal2-popup ::-p-text(Enter valid amount.)')
})

test('what is typed after a new customer was saved is the amount, and doesn’t replace his name', async () => {
  const { page, cloud } = await openScreen('other_income')
  await page.waitForFunction(() => document.activeElement?.id === 'other_date' && document.querySelectorAll('#bankDropdown option').length > 1)
  await page.focus('#cus_autocomplete')
  await page.keyboard.type('Ravi')
  await press(page, 'Alt+a')
  await page.waitForSelector('#modal_cus_name:focus')
  await press(page, 'Alt+s')
  await page.keyboard.type('750')
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#other_amt')!.value === '750')
  await page.focus('#other_date') // the keys of the payment work there too
  await press(page, 'Control+j')
  await press(page, 'Alt+s')
  await page.waitForFunction(() => document.querySelector('[data-pane=listIncome]')!.textContent!.includes('4 records'))
  const [income] = await cloud.books().query('SELECT c.cus_name FROM other_income o JOIN cus_mas c ON c.id = o.cus_id ORDER BY o.id DESC LIMIT 1')
  expect(income).toEqual({ cus_name: 'Ravi' })
})

test('a receipt is printed also when the company can’t be read; an income that can’t be read isn’t called missing', async () => {
  const { page, cloud, host } = await openScreen('other_income')
  await page.evaluateOnNewDocument(() => {
    window.print = () => void (window.top!.name = document.body.textContent)
  })
  await page.reload()
  await page.locator('[data-pane=listIncome]').click()
  await page.waitForSelector('#listIncome [data-action=receipt]')
  const { ask } = host
  host.ask = async (name, ...asked) => (name === 'getOrganisation' ? JSON.stringify({ answer: {}, failed: 'No answer' }) : ask(name, ...asked))
  await page.locator('#listIncome [data-action=receipt]').click()
  await page.waitForFunction(() => window.name.includes('Receipt No'))
  for (const [fault, says] of [
    ['drop', 'Receipt Failed'],
    ['refuse', 'Income Not Found'],
  ] as const) {
    cloud.misbehave('getOtherIncomeById_desk', fault, 1)
    await page.locator('#listIncome [data-action=receipt]').click()
    await page.waitForSelector(`.swal2-popup ::-p-text(${says})`)
    await press(page, 'Enter')
    await page.waitForSelector('.swal2-popup', { hidden: true })
  }
})

test('unused income types are deleted one after another by key', async () => {
  const { page, cloud } = await openScreen('income_type_master')
  const left = () => cloud.books().query("SELECT income_name FROM income_mas WHERE income_name IN ('Incentives', 'Rent Received') AND del_flag = 0")
  await page.locator('#incomeTypeRows ::-p-text(Incentives)').wait()
  await page.waitForSelector('.head-tools [data-file=xlsx]')
  await page.focus('#incomeTypeName')
  for (const type of ['Incentives', 'Rent Received']) {
    while (!(await page.evaluate(() => document.activeElement!.textContent)).includes(type)) await page.keyboard.press('ArrowDown')
    await page.keyboard.press('Delete')
    await page.waitForSelector('.swal2-confirm')
    await page.focus('.swal2-confirm')
    cloud.misbehave('deleteIncomeType_desk', 'slow', 1)
    for (const _impatience of [1, 2]) await press(page, 'Enter') // the second doesn't rename the next one
    await page.waitForFunction(type => !document.querySelector('#incomeTypeRows')!.textContent!.includes(type), {}, type)
    await page.waitForSelector('#incomeTypeRows tr:focus')
  }
  expect(await left()).toEqual([])
})
