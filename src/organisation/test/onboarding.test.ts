import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openTill } from '../../billing/test/till.ts'
import { openOwn } from '../../direct/test/own.ts'
import { registered } from '../../test/registered.ts'
import type { OrgBank } from '../operations.ts'
import { bankFault, isEntered, organisationFault, prefixOf } from '../rules/onboarding.ts'

const tea = {
  org_name: 'Blue Lotus Tea & Co',
  org_addr: '4, Mall Road',
  org_city: 'Ooty',
  org_pin: '643001',
  org_phone: '9845012345',
  org_email: 'tea@lotus.test',
  comp_inv: 'BLTC',
  ownership_type: '1',
  org_type: 2,
}

test('the first letters of a company’s name are proposed as its prefix', () => {
  expect(['Blue Lotus Tea & Co', 'acme', ' The  Old Mill & Stores of Ooty '].map(prefixOf)).toEqual(['BLTC', 'A', 'TOMS'])
})

test.each([
  [{ org_city: '', org_phone: '1' }, 'Please enter City'],
  [{ org_pin: '64300' }, 'Pincode must be 6 digits'],
  [{ org_phone: '984501234' }, 'Phone must be 10 digits'],
  [{ org_email: 'tea@lotus.t' }, 'Enter a valid email'],
  [{ org_gst: '0' }, 'GST Number must be 15 characters'],
  [{ org_pan: 'ABCD1234F' }, 'Enter a valid PAN (e.g. ABCDE1234F)'],
  [{}, undefined],
])('an organisation with %o gets the message %s', (wrong, text) => {
  expect(organisationFault({ ...tea, ...wrong })?.text).toBe(text)
})

test('a bank account must be complete as soon as something is entered', () => {
  const blank = { org_account_name: 'Blue Lotus', bank_active: 1 } as OrgBank
  const whole = { ...blank, org_acc_type: 3, org_bank_name: 'SBI', org_acc_no: '1', org_bank_branch_name: 'Ooty', org_bank_ifsc: 'ABCD0000123' }
  expect([isEntered(blank), isEntered({ ...blank, upi_id_bank: 'a@b' })]).toEqual([false, true])
  expect([whole, { ...whole, org_bank_ifsc: '' }, { ...whole, org_bank_ifsc: 'ABCD1000123' }].map(bankFault)).toEqual([
    undefined,
    'Please fill all required bank fields (or remove that bank)',
    'Enter a valid 11-character IFSC code',
  ])
})

const says = (page: Page, text: string) => page.waitForFunction(text => document.querySelector('#obMsg')!.textContent!.startsWith(text), {}, text)

/** Puts a transparent picture of this size into the form, as if the user had chosen it. */
const choosePicture = (page: Page, width: number, height: number) =>
  page.evaluate(
    async size => {
      const canvas = new OffscreenCanvas(size.width, size.height)
      canvas.getContext('2d')
      const files = new DataTransfer()
      files.items.add(new File([await canvas.convertToBlob()], 'logo.png', { type: 'image/png' }))
      const picker = document.querySelector<HTMLInputElement>('.picture-box [type=file]')!
      picker.files = files.files
      picker.dispatchEvent(new Event('change', { bubbles: true }))
    },
    { width, height },
  )

test('a new company is saved once although answers get lost, and its first bill has its own prefix', async () => {
  const { cloud, company } = await registered()
  const { page, origin, db, ...till } = await openTill('home', { cloud, company })
  await page.waitForSelector('#org_name:focus')
  expect(new URL(page.url()).pathname).toBe('/onboarding')
  await fill(page)
  await choosePicture(page, 4000, 3000)
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#org_logo')!.value !== '')
  const logo = await page.$eval('.picture-box img', async shown => {
    await (shown as HTMLImageElement).decode()
    const { src, naturalWidth, naturalHeight } = shown as HTMLImageElement
    return [src.slice(0, 15), naturalWidth, naturalHeight]
  })
  expect(logo).toEqual(['data:image/jpeg', 512, 384])
  await page.type('#org_gst', '0')
  await page.focus('#org_city')
  await page.keyboard.press('Enter')
  await says(page, 'GST Number must be 15 characters')
  await page.keyboard.press('Backspace')
  await page.focus('#org_city')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#paneBank:not(.q-step-hide)')
  expect(await page.$eval('#bank1_org_acc_type', list => (list as HTMLSelectElement).selectedOptions[0]!.text)).toBe('Select')

  cloud.misbehave('addOrganisation_desk', 'lost', 1)
  await page.keyboard.press('Enter') // the holder's name alone is no account
  await says(page, 'Network error')
  cloud.misbehave('selfRegCompleteOnboarding_desk', 'drop', 1)
  await page.keyboard.press('Enter')
  await says(page, 'Network error')
  const visible = () => page.$$eval('#skipBankBtn, #backBtn, #addBankBtn', buttons => buttons.map(button => button.checkVisibility()))
  await expect.poll(visible).toEqual([false, false, false]) // the message of the first try stands until the second has its own
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => location.pathname === '/home')

  expect(await db.query('SELECT org_name, comp_inv FROM org_mas')).toEqual([{ org_name: 'Blue Lotus Tea & Co', comp_inv: 'BLTC' }])
  expect(await db.query('SELECT investor_name, invest_perc FROM investor_mas')).toEqual([{ investor_name: 'Blue Lotus Tea & Co', invest_perc: 100 }])
  await db.insert('cus_mas', { cus_name: 'Hotel Savoy', cus_phone: '9845011111' })
  const prod_id = await db.insert('prod_mas', { prod_name: 'Tasting', ledg_stat: 1, spec_stat: 1 })
  await db.insert('prod_batch', { prod_id, prod_price: 120, mrp: 120, ret_sel_price: 120, dis_sel_price: 120, wh_sel_price: 120, barcode_type: 'none' })
  await page.goto(`${origin}/billing`)
  await till.party('Hotel')
  await page.click('#productSearch')
  await page.keyboard.sendCharacter('Tasting')
  await page.locator('#productDropdown [role=option]').click()
  await till.generate()
  await till.pay()
  expect(await db.query('SELECT inv_num, grand_tot_amt FROM bill_mas')).toEqual([{ inv_num: expect.stringMatching(/^BLTC.*1$/), grand_tot_amt: 120 }])
})

async function fill(page: Page) {
  await page.keyboard.type(tea.org_name)
  const { org_name: _, comp_inv: __, ...others } = tea
  for (const [name, value] of Object.entries(others)) {
    await page.$eval(
      `#${name}`,
      (box, value) => {
        ;(box as HTMLInputElement).focus()
        ;(box as HTMLInputElement).value = value
        for (const type of ['input', 'change']) box.dispatchEvent(new Event(type, { bubbles: true }))
      },
      String(value),
    )
  }
}

test.each([
  [2, ['barcode_enabled', 'opening_stock_enabled']],
  [1, ['opening_stock_enabled']],
  [4, []],
])('business type %i begins with %o switched on, but settings that exist already stay', async (org_type, on) => {
  const { db, login } = await openOwn()
  const { ask } = await login()
  const switches = () => db.query("SELECT name, value FROM app_settings WHERE name IN ('barcode_enabled', 'opening_stock_enabled') ORDER BY name")
  await db.insert('org_mas', { org_name: 'Meena Soaps', org_type })
  if (org_type === 1) await db.insert('app_settings', { name: 'barcode_enabled', value: '0' })
  const before = await switches()
  for (const _twice of [1, 2]) expect(await ask('completeSelfRegOnboarding')).toMatchObject({ success: true })
  expect(await switches()).toEqual([...before, ...on.map(name => ({ name, value: '1' }))])
})
