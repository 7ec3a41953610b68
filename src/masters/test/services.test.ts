import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('a service has one price, and a change saves the service and its price together or not at all', async () => {
  const { page, cloud } = await openScreen('services')
  const told = (text: string) => page.waitForSelector(`.swal2-popup ::-p-text(${text})`)
  const closed = () => page.waitForSelector('.swal2-container', { hidden: true })
  const answer = async (text: string) => {
    await told(text)
    await page.keyboard.press('Enter')
    await closed()
  }
  const services = () =>
    cloud
      .books()
      .query(
        'SELECT prod_name, ledg_stat, spec_stat, p.cgst, cp, mrp, ret_sel_price FROM prod_mas p JOIN prod_batch b ON b.prod_id = p.id WHERE prod_name LIKE ? ORDER BY p.id',
        'Home delivery%',
      )
  const choose = (id: string, place: number) => page.$eval(id, (box, place) => void ((box as HTMLSelectElement).selectedIndex = place), place)
  await page.waitForSelector('#saveServiceBtn')
  await page.click('#saveServiceBtn')
  await answer('Service Name Required')
  await page.type('#prod_name', 'Home delivery')
  await page.type('#hsn_code', '9968')
  await page.type('#service_amount', '5')
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Tab')
  expect(await page.$eval('#service_amount', box => (box as HTMLInputElement).value)).toBe('') // 0 would be a price
  await page.type('#service_amount', '1250.5')
  await choose('#tax_id', 4)
  await choose('#kind', 2)
  await page.click('#saveServiceBtn')
  await answer('You are saving this service as Special Product Income.')
  await expect.poll(services).toMatchObject([{ ledg_stat: 1, spec_stat: 1, cp: 1250.5, mrp: 1250.5, ret_sel_price: 1250.5 }])
  await page.waitForFunction(() => (document.querySelector('#prod_name') as HTMLInputElement).value === '')

  await page.click('[data-pane=serviceList]')
  await page.waitForSelector('#serviceTableBody tr:first-child ::-p-text(Home delivery)')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => (document.querySelector('#prod_name') as HTMLInputElement).value === 'Home delivery')
  await page.type('#prod_name', ' in town')
  await page.click('#service_amount', { count: 3 })
  await page.keyboard.type('900')
  const before = await services()
  cloud.misbehave('updateProductBatch_desk', 'refuse', 1)
  await page.click('#saveServiceBtn')
  await told('Do you want to continue?')
  await page.keyboard.press('Enter')
  await answer('Save Failed')
  expect(await services()).toEqual(before)
  await page.click('#saveServiceBtn')
  await answer('Do you want to continue?')
  await expect.poll(services).toMatchObject([{ prod_name: 'Home delivery in town', cp: 900, mrp: 900, ret_sel_price: 900 }])
  await page.locator('#serviceSearch').fill('zzz')
  await page.waitForSelector('#serviceTableBody ::-p-text(No services found)')

  await page.locator('#serviceSearch').fill('in town')
  for (const key of ['ArrowDown', 'Enter']) await press(page, key)
  await page.waitForFunction(() => (document.querySelector('#prod_name') as HTMLInputElement).value === 'Home delivery in town')
  await page.click('[data-pane=serviceList]')
  await page.click('#serviceTableBody [data-action=delete]')
  await told('Are you sure')
  await page.click('.swal2-confirm')
  await page.waitForFunction(() => (document.querySelector('#prod_name') as HTMLInputElement).value === '') // it was open in the form
})

test('a service whose tax was made inactive gets an active one before it is saved again', async () => {
  const { page, cloud, origin } = await openScreen('home')
  await cloud.books().update('tax_mas', { tax_val: 18 }, { active: 0 })
  await page.goto(`${origin}/services`)
  await page.locator('[data-pane=serviceList]').click()
  const row = await page.waitForSelector('#serviceTableBody tr ::-p-text(Gift Packing)')
  await (await row!.evaluateHandle(cell => cell.closest('tr')!.querySelector<HTMLElement>('[data-action=edit]')!)).click()
  await page.waitForFunction(() => (document.querySelector('#prod_name') as HTMLInputElement).value === 'Gift Packing')
  await page.click('#saveServiceBtn')
  await page.waitForSelector('.swal2-popup ::-p-text(Please Select Tax)')
})
