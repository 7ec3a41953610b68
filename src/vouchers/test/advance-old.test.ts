import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openScreen } from '../../test/open-screen.ts'

test('the early page enters an advance to a supplier, without a bank account, and deletes it without a question', async () => {
  const { page, cloud, origin } = await openScreen('advance_old')
  const db = cloud.books()
  const save = () => page.locator('#saveBtn').click()
  const told = async (text: string) => {
    await page.waitForFunction(wanted => document.querySelector('.swal2-popup')?.textContent?.includes(wanted), {}, text)
    await page.locator('.swal2-confirm').click()
    await page.waitForFunction(() => !document.querySelector('.swal2-popup'))
  }
  await page.waitForSelector('#cus_id option[value="1001"]')
  await page.locator('#btnSupplier').click()
  const offered = async () => {
    await page.locator('#adv_name').fill('a') // typed anew each time: the suggestions close while the list is being read
    return page.waitForSelector('#advSuggestionsBox > *', { timeout: 1000 }).catch(() => null)
  }
  await expect.poll(offered).not.toBeNull()
  await page.locator('#advSuggestionsBox > *').click()
  await page.locator('#adv_amt').fill('500')
  await save()
  await told('Select cash or bank.')
  await page.locator('#adv_cash').fill('0.00')
  await save()
  await told('Split must equal amount.')
  await page.locator('#adv_cash').fill('200')
  await page.locator('#adv_bank').fill('300')
  await save()
  await page.waitForFunction(() => document.querySelector('#list')!.textContent!.includes('₹ 500.00'))
  const [saved] = await db.query(
    'SELECT a.id, a.per_sub_id, d.in_cash, d.in_bank FROM adv_pay a JOIN adv_det d ON d.adv_id = a.id AND d.del_flag = 0 ORDER BY a.id DESC LIMIT 1',
  )
  expect(saved).toMatchObject({ per_sub_id: 12, in_cash: 200, in_bank: 300 })
  expect(await disagreements(db)).toEqual([])

  await page.goto(`${origin}/advance?type=12&edit=${saved!.id}`)
  await page.waitForFunction(() => (document.querySelector('#adv_cash') as HTMLInputElement | null)?.value === '200.00')
  await page.goto(`${origin}/advance_old?edit=${saved!.id}`)
  await page.waitForFunction(() => (document.querySelector('#adv_cash') as HTMLInputElement | null)?.value === '200.00')
  await page.locator('#bankRadio').click()
  await save()
  await page.waitForSelector('#list', { visible: true })
  expect(await db.find('adv_det', { adv_id: Number(saved!.id), del_flag: 0 })).toMatchObject([{ in_cash: 0, in_bank: 500 }])
  await page.goto(`${origin}/advance_old?edit=${saved!.id}`)
  await page.waitForFunction(() => (document.querySelector('#adv_bank') as HTMLInputElement | null)?.value === '500.00')
  await page.locator('#cancelEditBtn').click()
  await page.locator('[aria-controls=list], [role=tab]:last-child').click()
  await page.waitForFunction(() => document.querySelector('#list')!.textContent!.includes('₹ 500.00')) // advances to suppliers are read after the others
  await page.locator('#list [data-fold]').click()
  await page.locator('#list [data-action=delete]').click()
  await page.waitForFunction(() => !document.querySelector('#list')!.textContent!.includes('₹ 500.00'))
  expect(await disagreements(db)).toEqual([])

  // Some servers refuse to read an advance that doesn't exist.
  const isGone = () => cloud.misbehave('getAdvanceById_desk', { status: 404, message: 'No record' })
  await page.goto(`${origin}/advance_old?edit=1`)
  await page.waitForFunction(() => (document.querySelector('#adv_amt') as HTMLInputElement | null)?.value === '5000')
  isGone()
  await save()
  await told('Old advance missing.')
  await page.goto(`${origin}/advance_old?edit=1`)
  await told('Advance missing.')
})
