// A party's opening balance is saved with the party, and can be deleted while nothing uses it.
import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { otherCloud } from '../../test/system.ts'

test('a new customer is saved with an opening balance, which the form then shows and deletes', async () => {
  const { page, cloud, origin } = await openScreen('customer')
  const db = cloud.books()
  const said = (text: string) => page.waitForSelector(`::-p-text(${text})`)
  await page.waitForSelector('#opening .since:not(:empty)')
  await page.type('#cus_name', 'Sharada Stores')
  await page.type('#opening_debit', '-1500.456')
  expect(await page.$eval('#opening_credit', box => (box as HTMLInputElement).disabled)).toBe(true)
  await press(page, 'Alt+s')
  await page.waitForSelector('#salesCustomerTableBody ::-p-text(Sharada Stores)')
  const [party] = await db.query<{ id: number }>("SELECT id FROM cus_mas WHERE cus_name = 'Sharada Stores'")
  expect(await db.query('SELECT cus_id, inv_amt FROM acc_mas WHERE inv_id = 0 AND del_flag = 0')).toEqual([{ cus_id: party!.id, inv_amt: 1500.46 }])
  expect(await disagreements(db)).toEqual([])

  await page.goto(`${origin}/customer?edit=${party!.id}`)
  await said('Debit ₹1,500.46 (has to pay you)')
  await page.type('#cus_city', 'Hassan')
  await page.click('#opening [data-delete]')
  await said('This removes the sales-side opening of this party:')
  await page.keyboard.press('y')
  await page.waitForSelector('#opening_debit:focus')
  expect(await page.evaluate('__unsavedGuardIsDirty()')).toBe(true) // the city isn't saved with it
  expect(await disagreements(db)).toEqual([])
})

test('a refusal without a reason still says that the opening balance is the matter', async () => {
  const { page, cloud } = await openScreen('customer')
  cloud.misbehave('addCustomer_desk', { status: 400 })
  await page.waitForSelector('#opening .since:not(:empty)')
  await page.type('#cus_name', 'Sharada Stores')
  await page.type('#opening_debit', '1500')
  await press(page, 'Alt+s')
  await page.waitForSelector('.swal2-popup ::-p-text(Could not save the party with its opening balance.)')
})

test('when a saved opening balance can’t be read, the form says so and still takes a new one', async () => {
  const { page, cloud, origin } = await openScreen('customer')
  cloud.misbehave('getPartyOpening_desk', 'drop')
  await page.goto(`${origin}/customer?edit=1003`)
  await page.waitForSelector('#opening ::-p-text(could not be read)')
  expect(await page.$('#opening_debit')).not.toBeNull()
})

// Other servers only refuse the balance when the party is saved.
test.skipIf(otherCloud)('a user who may not enter opening balances sees no boxes for them', async () => {
  const { page } = await openScreen('customer', { as: 5 })
  await page.waitForSelector('#opening[hidden]')
})
