import { expect, test } from 'vitest'
import { practicePassword } from '../../../practice-cloud/logins.ts'
import { openTill } from '../../billing/test/till.ts'

test('an e-way bill can be made after the payment of a purchase; with a stored login there is no pop-up', async () => {
  const { page, cloud, db, setting, party, add, generate, press, text, told } = await openTill('login')
  await db.insert('portal_login', { org_id: 1, ewb_username: 'shree_api', ewb_password: practicePassword })
  await setting('e_way_bill_enabled', '1')
  await page.goto(page.url().replace('login', 'purchaseorder'))
  await page.locator('.pe-ewb-btn').click()
  expect(await told()).toContain('Generate Purchase First')
  await party('Bombay')
  await page.click('#invoiceNo')
  await page.keyboard.sendCharacter('BDF/771')
  await add('Tata Salt', 2)
  await page.focus('#overallDiscountInput')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#generateInvoiceBtn:focus') // and not the button for the e-way bill
  await generate()
  await press('j')
  await press('w')
  await page.waitForSelector('#peVehicleModal.show')
  await page.keyboard.type(' ka 09 b 1207')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Road')
  await page.waitForSelector('[role=option] ::-p-text(Road)')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter') // the distance is missing
  expect(await told()).toContain('Missing Details')
  await page.keyboard.type('0')
  await page.keyboard.press('Enter')
  const said = await told()
  const [made] = await db.query<Record<string, string>>("SELECT * FROM pur_order_mas WHERE inv_num = 'BDF/771'")
  expect(said).toContain(`EWB No : ${made!.eway_bill_no}`)
  expect(made).toMatchObject({ vehicle_no: 'KA09B1207', distance: '0', ewb_supply_type: 'I' })
  expect(cloud.log.filter(({ endpoint }) => endpoint.startsWith('einvoice/')).length).toBe(1)
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#customerSearch')?.value === '') // the next purchase

  await page.goto(`${page.url()}?edit=${made!.id}`)
  await page.waitForSelector('.ewb-status')
  expect(await text('.ewb-val')).toBe(made!.eway_bill_no)
  await page.click('.pe-ewb-cancel')
  await page.waitForSelector('#peCancelEwayModal.show')
  expect([await text('#peCancelEwbUsername'), await text('#peCancelEwbPassword')]).toEqual(['shree_api', '__NIVRA_SAVED__'])
  await page.$eval('#peCancelEwbUsername', box => void ((box as HTMLInputElement).value = ''))
  await page.click('#peCancelEwayFinalBtn') // the boxes are asked for from the top
  expect(await told()).toContain('Please enter a remark')
  await page.waitForSelector('#peCancelRmrk:focus')
  await page.keyboard.type('Other vehicle')
  await page.$eval('#peCancelEwbUsername', box => void ((box as HTMLInputElement).value = 'shree_api'))
  await page.click('#peCancelEwayFinalBtn')
  await page.waitForSelector('.pe-ewb-btn')
  expect(await db.query('SELECT eway_bill_no, vehicle_no FROM pur_order_mas WHERE id = ?', made!.id!)).toEqual([{ eway_bill_no: '', vehicle_no: 'KA09B1207' }])

  // An add-on downloads two papers at once, while the user looks at the transport. What can't be saved opens in the browser.
  await page.click('.pe-veh-btn')
  await page.waitForSelector('#peVehicleModal.show')
  const opened = await page.evaluate(`(async () => {
    const opened = []
    window.open = url => void opened.push(url)
    await Promise.all(['a', 'b'].map(name => PurchaseEway.download('http://127.0.0.1:1/' + name, name)))
    return opened.sort()
  })()`)
  expect(opened).toEqual(['http://127.0.0.1:1/a', 'http://127.0.0.1:1/b'])
})
