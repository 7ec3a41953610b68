import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('an advance is entered, corrected and deleted, and the ledgers follow each time', async () => {
  const { page, cloud } = await openScreen('advance')
  const db = cloud.books()
  await page.waitForSelector('#cus_id option[value="1001"]')
  const isShown = (text: string) => page.waitForFunction(wanted => document.querySelector('#list')!.textContent!.includes(wanted), {}, text)
  const saved = async () =>
    (
      await db.query(
        'SELECT a.adv_amt, d.in_cash, d.in_bank FROM adv_pay a JOIN adv_det d ON d.adv_id = a.id AND d.del_flag = 0 WHERE a.del_flag = 0 ORDER BY a.id DESC LIMIT 1',
      )
    )[0]

  await page.waitForFunction(() => document.activeElement?.id === 'adv_date')
  await page.keyboard.press('Enter') // to the customer
  await page.keyboard.type('gane')
  await page.keyboard.press('Enter') // and on to the amount
  await page.keyboard.type('1500')
  await page.locator('#adv_cash').fill('1000')
  await page.locator('#saveBtn').click()
  await isShown('₹1,500.00')
  expect(await saved()).toEqual({ adv_amt: 1500, in_cash: 1000, in_bank: 500 })
  expect(await disagreements(db)).toEqual([])

  await page.locator('#list [data-fold]').click()
  await page.locator('#list [data-action=edit]').click()
  await page.waitForFunction(() => document.querySelector('#saveBtn')!.textContent === 'Update Advance')
  await page.locator('#adv_amt').fill('1200')
  await press(page, 'Control+s')
  await isShown('₹1,200.00')
  expect(await saved()).toEqual({ adv_amt: 1200, in_cash: 0, in_bank: 1200 })
  expect(await disagreements(db)).toEqual([])

  await page.locator('#list [data-action=delete]').click() // the group of its day is still open
  await page.locator('.swal2-confirm').click()
  await page.waitForFunction(() => !document.querySelector('#list')!.textContent!.includes('₹1,200.00'))
  expect(await disagreements(db)).toEqual([])
})
