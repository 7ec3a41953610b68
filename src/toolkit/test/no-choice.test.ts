// A text that is typed into a select and is no choice: no way to save takes the former choice instead.
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openTill } from '../../billing/test/till.ts'
import { press } from '../../test/press.ts'

type Till = Awaited<ReturnType<typeof openTill>>
const box = (select: string) => `[data-for=${select}]`
async function type(page: Page, texts: Record<string, string>) {
  for (const [selector, text] of Object.entries(texts)) {
    await page.locator(selector).click()
    await page.$eval(selector, box => (box as HTMLInputElement).select())
    await page.keyboard.type(text)
  }
}
const listed = (page: Page, select: string) => page.waitForSelector(`#${select} option:nth-child(3)`)
const step = (page: Page, number: number) => page.click(`.q-stepper li:nth-child(${number}) button`)
const keys = (name: string) => (page: Page) => press(page, name)
const click = (button: string) => (page: Page) => page.click(button)

interface Way {
  address: string
  /** Fills in all that the form needs, except for the choice. */
  fill: (till: Till) => Promise<unknown>
  select: string
  choice: string
  /** Two ways to save: with the cursor in the box, and after it has left. */
  save: [(page: Page) => unknown, (page: Page) => unknown]
  sends: string
}
const ways: Record<string, Way> = {
  'a form': {
    address: 'customer',
    async fill({ page }) {
      await listed(page, 'state_id')
      await type(page, { '#cus_name': 'Sharada Stores', '#cus_phone': '9845012345' })
    },
    select: 'state_id',
    choice: 'kerala',
    save: [keys('Alt+S'), click('#saveCustomerBtn')],
    sends: 'addCustomer_desk',
  },
  'a form without the browser’s checks': {
    address: 'services',
    async fill({ page }) {
      await listed(page, 'tax_id')
      await type(page, { '#prod_name': 'Knife sharpening', '#hsn_code': '998729', '#service_amount': '50', [box('kind')]: 'Special Product Income' })
    },
    select: 'tax_id',
    choice: '18%',
    save: [keys('Alt+S'), page => page.$eval('#serviceForm', form => (form as HTMLFormElement).requestSubmit())],
    sends: 'checkProductExist_desk', // its first question
  },
  'a pop-up': {
    address: 'billing',
    async fill({ page }) {
      await page.waitForSelector('.sc-row[data-key=F3]')
      await page.keyboard.press('F3')
      await page.waitForSelector('#customerQuickModal.show')
      await type(page, { '#q_cus_name': 'Sharada Stores', '#q_cus_phone': '9845012345' })
    },
    select: 'q_state_id',
    choice: ' TAMIL nadu ',
    save: [keys('Alt+S'), click('#saveCustomerBtn')],
    sends: 'addCustomer_desk',
  },
  'a payment': {
    address: 'billing',
    async fill(till) {
      await till.party('Ganesh')
      await till.add('Tata Salt', 2)
      await till.generate()
      await till.press('f') // by bank
    },
    select: 'bankDropdown',
    choice: 'canara bank - 1146201012345',
    save: [keys('Control+s'), keys('Control+s')],
    sends: 'insertAccMas_desk',
  },
  'a voucher': {
    address: 'contra',
    async fill({ page }) {
      await listed(page, 'contra_bank')
      await type(page, { '#contra_amt': '500' })
    },
    select: 'contra_bank',
    choice: 'canara bank - 1146201012345',
    save: [keys('Control+s'), click('#saveBtn')],
    sends: 'addContra_desk',
  },
  'the last step of a form': {
    address: 'product',
    async fill({ page }) {
      await listed(page, 'tax_id')
      await type(page, { '#prod_name': 'Mysore Sandal Soap', '#hsn_code': '3401' })
      await step(page, 2)
      await type(page, { [box('tax_id')]: '5%', '#cost_price': '80', '#prod_price': '100' })
      await step(page, 1)
    },
    select: 'uom_id',
    choice: 'kg',
    save: [
      async page => {
        await step(page, 3)
        await press(page, 'Alt+S')
      },
      async page => {
        await step(page, 3)
        await page.click('#saveBtn')
      },
    ],
    sends: 'addProduct_desk',
  },
}

for (const [name, { address, fill, select, choice, save, sends }] of Object.entries(ways))
  test(`${name} isn't saved with a text that is no choice`, async () => {
    const till = await openTill(address)
    const { page, cloud } = till
    await fill(till)
    const sent = () => cloud.log.filter(({ endpoint }) => endpoint === sends).length
    const before = sent()
    const held = await page.$eval(`#${select}`, list => (list as HTMLSelectElement).value)
    for (const [at, does] of save.entries()) {
      await type(page, { [box(select)]: 'qqq' })
      if (at === 1) await page.keyboard.press('Tab')
      await does(page)
      await page.waitForSelector(`${box(select)}:focus`)
      await page.waitForSelector('.pg-msg ::-p-text(Choose from the list)')
      expect([await page.$eval(`#${select}`, list => (list as HTMLSelectElement).value), sent()]).toEqual([held, before])
    }
    await type(page, { [box(select)]: choice })
    await save[0](page)
    await expect.poll(sent, { timeout: 10_000 }).toBe(before + 1)
  })

test("a wrong bank doesn't stop a payment that is made in cash after all", async () => {
  const till = await openTill()
  const { page } = till
  await till.party('Ganesh')
  await till.add('Tata Salt', 2)
  await till.generate()
  await till.press('f')
  await type(page, { [box('bankDropdown')]: 'canara' })
  await till.press('d')
  await till.pay()
  expect(await till.wrong()).toEqual([])
})

test('when a typed choice opens another box, that is the next one for the cursor, and the choice can be changed back', async () => {
  const { page } = await openTill('expense')
  await page.waitForSelector('#taxTypeBlock:not([hidden])')
  const choose = async (text: string) => {
    await type(page, { [box('tax_type')]: text })
    await page.keyboard.press('Tab')
  }
  await choose('Intra State - CGST/SGST')
  await page.waitForSelector(`${box('tax_id')}:focus`)
  await choose('No GST')
  await page.waitForSelector('#taxRateBlock', { hidden: true })
  expect(await page.$eval('#tax_type', list => (list as HTMLSelectElement).value)).toBe('')
})
