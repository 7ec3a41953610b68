import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('taxes are added, renamed, switched off and deleted by keys and mouse, and a refusal changes nothing', async () => {
  const { page, cloud } = await openScreen('tax_master')
  const rates = () => cloud.books().query('SELECT tax_name, tax_val, active FROM tax_mas WHERE del_flag = 0 AND tax_val IN (3, 7) ORDER BY tax_name')
  const told = (text: string) => page.waitForSelector(`.swal2-popup ::-p-text(${text})`)
  const closed = () => page.waitForSelector('.swal2-container', { hidden: true })
  const row = async (name: string) =>
    (
      await page.waitForFunction(wanted => [...document.querySelectorAll('#taxRows tr')].find(row => row.firstElementChild!.textContent === wanted), {}, name)
    ).asElement()!

  await page.waitForSelector('#taxName:focus')
  await page.type('#taxValue', '0x07')
  expect(await page.$eval('#taxName', box => (box as HTMLInputElement).value)).toBe('7%')
  await page.keyboard.press('Enter')
  await row('7%')
  await closed()
  await page.type('#taxValue', '8')
  await page.click('#taxName', { count: 3 })
  await page.keyboard.type('7%')
  await page.keyboard.press('Enter')
  await told('Could not add')
  await page.keyboard.press('Enter')
  await closed()

  await (await row('7%')).focus()
  await page.keyboard.press('Enter')
  await page.keyboard.type('Luxury')
  await page.keyboard.press('Enter')
  await row('Luxury')
  await closed()
  expect(await rates()).toEqual([
    { tax_name: '3%', tax_val: 3, active: 1 },
    { tax_name: 'Luxury', tax_val: 7, active: 1 },
  ])

  const turn = async () => (await (await row('Luxury')).$('[role=switch]'))!.click()
  await turn()
  await told('Make "Luxury" inactive?')
  await page.keyboard.press('Escape')
  await closed()
  expect(await (await row('Luxury')).$eval('[role=switch]', box => (box as HTMLInputElement).checked)).toBe(true)
  expect(await (await row('Luxury')).evaluate(row => row === document.activeElement)).toBe(true) // it has the keys
  await turn()
  await told('Make "Luxury" inactive?')
  await page.keyboard.press('y')
  await page.waitForSelector('#taxRows tr.inactive')
  await closed()
  await (await (await row('Luxury')).$('[data-action=delete]'))!.focus()
  await page.keyboard.press('Enter')
  await told('Delete "Luxury"?')
  await page.keyboard.press('Enter') // pressed twice, before anybody can have read the question
  await told('Delete "Luxury"?')
  await press(page, 'Enter')
  await expect.poll(rates).toEqual([{ tax_name: '3%', tax_val: 3, active: 1 }])
  await closed()

  await (await row('5%')).focus() // on many products
  await page.keyboard.press('Delete')
  await told("Can't delete")
})

test('what is typed while a tax is being saved becomes the next one, and Alt+S pressed again does nothing', async () => {
  const { page, cloud } = await openScreen('tax_master')
  const added = () => cloud.books().query('SELECT tax_name, tax_val FROM tax_mas WHERE tax_val IN (7, 11) ORDER BY id')
  cloud.misbehave('saveTax_desk', 'far')
  await page.waitForSelector('#taxName:focus')
  await page.type('#taxValue', '7')
  await press(page, 'Enter')
  await page.keyboard.type('Luxury')
  await press(page, 'Tab')
  await page.keyboard.type('11')
  for (let times = 0; times < 8; times++) await press(page, 'Alt+s') // the last ones after the save
  await expect.poll(added).toEqual([
    { tax_name: '7%', tax_val: 7 },
    { tax_name: 'Luxury', tax_val: 11 },
  ])
  await page.waitForFunction(() => document.activeElement!.id === 'taxName')
  expect(await page.$('.swal2-popup ::-p-text(Enter the tax value)')).toBeNull()
})

test('a double click opens a tax to be changed, and when a filter hides the tax that is being changed, the form adds a new one', async () => {
  const { page, cloud } = await openScreen('tax_master')
  await (await page.waitForSelector('#taxRows [data-action=edit]'))!.click({ count: 2 })
  expect(await page.$('#taxRows [data-edit=name]')).not.toBeNull()
  await press(page, 'Alt+F12')
  await page.waitForSelector('.tf-dialog')
  await page.type('.tf-row [data-does=v1]', '28%')
  await press(page, 'Control+Enter')
  await page.waitForSelector('#taxRows [data-edit]', { hidden: true })
  await page.type('#taxValue', '7')
  await press(page, 'Alt+s')
  await expect.poll(() => cloud.books().find('tax_mas', { tax_val: 7, del_flag: 0 })).toHaveLength(1)
})

test('a user who may not manage taxes can only read them', async () => {
  const { page } = await openScreen('tax_master', { as: 3 })
  await page.waitForSelector('#taxRows [role=switch]:disabled')
  expect(await page.$$('#taxRows button')).toEqual([])
  expect(await page.$eval('#taxForm', form => (form as HTMLElement).hidden)).toBe(true)
})
