import { expect, test } from 'vitest'
import { hashed } from '../../core/host/password.ts'
import { openTill } from './till.ts'

/** Opens a page of a company that wants a password for edits. */
async function lockedTill(given: Parameters<typeof openTill>[1] = {}) {
  const till = await openTill('home', given)
  const { page, db, origin } = till
  await till.setting('edit_delete_pwd_enabled', '1')
  await db.update('org_mas', { del_flag: 0 }, { edit_password: hashed('sesame') })
  return {
    ...till,
    async open(address: string) {
      await page.goto(`${origin}/${address}`)
      if (address.includes('edit=')) await page.waitForSelector('#billingTableBody tr')
    },
    async earlier() {
      await page.waitForSelector('.sc-row[data-key=PageUp]')
      await page.keyboard.press('PageUp')
      await page.waitForFunction(() => location.search.includes('edit=') && document.querySelector('#billingTableBody tr'))
    },
    /** Changes the note, which all these documents have. The first click may only close the pop-up that names an unpaid bill. */
    async change() {
      const hasCursor = async () => {
        await page.click('#specialNote')
        return page.$eval('#specialNote', note => note === document.activeElement)
      }
      await expect.poll(hasCursor, { interval: 600, timeout: 10_000 }).toBe(true)
      await page.keyboard.type('x')
    },
    /** Presses Update, and returns what is shown then: the question for the password, or the payment. */
    async update() {
      await page.click('#generateInvoiceBtn')
      const comes = await page.waitForSelector('#accountingModal.show, .swal2-popup input[type=password]', { visible: true })
      return comes!.evaluate(element => (element.id === 'accountingModal' ? 'payment' : 'password'))
    },
  }
}

test.each([
  ['billing', {}, 'bill_mas'],
  ['purchaseorder', {}, 'pur_order_mas'],
  ['educationbill', { company: 'NIVRA4' }, 'edu_bill_mas'],
] as const)('%s: a paid document that Page Up opened is changed by who has the password', async (address, given, table) => {
  const { page, db, open, earlier, change, update } = await lockedTill(given)
  await open(address)
  await earlier()
  const id = Number(new URL(page.url()).searchParams.get('edit'))
  const noted = async () => (await db.find<{ spec_note: string }>(table, { id }))[0]!.spec_note
  const before = await noted()
  await change()
  expect(await update()).toBe('password')
  await page.keyboard.press('Escape')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  expect(await noted()).toBe(before)
})

test('a bill that was just made here can be changed without the password until it is paid; an unpaid bill can be paid, but not changed, without it', async () => {
  const { page, db, party, add, generate, open, change, update } = await lockedTill()
  /** As if the steps after the save had failed: the bill stays on the page, unpaid. */
  const leave = () =>
    page.$eval('#accountingModal', modal => {
      modal.insertAdjacentHTML('beforeend', '<button data-bs-dismiss="modal"></button>')
      ;(modal.lastElementChild as HTMLElement).click()
      modal.lastElementChild!.remove()
    })
  await open('billing')
  await party('Ganesh')
  await add('Tata Salt', 2)
  await generate()
  await leave()
  await change()
  expect(await update()).toBe('payment')
  await leave()

  const [{ id }] = (await db.query('SELECT MAX(id) AS id FROM bill_mas')) as [{ id: number }]
  await open(`billing?edit=${id}&unlocked=1`) // as the report leads here
  await change()
  expect(await update()).toBe('payment')
  await leave()
  await open(`billing?edit=${id}`)
  expect(await update()).toBe('payment')
  await leave()
  await change()
  expect(await update()).toBe('password')
  await page.keyboard.type('sesame')
  await page.keyboard.press('Enter')
  await page.waitForSelector('#accountingModal.show')
})
