import { expect, test } from 'vitest'
import { pending } from '../../books/pending.ts'
import { movingClock } from '../../test/moving-clock.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { otherCloud } from '../../test/system.ts'
import { addDays, financialYear, monthStart, startYear, today } from '../../toolkit/rules/calendar.ts'
import { remarksOf, wrongShares } from '../rules/posting.ts'

/** ₹ 2,000 by UPI from a customer who owes 800 and, since later, 900. */
async function collected() {
  const nivra = await openScreen('beat?tab=coll')
  const { page, cloud } = nivra
  const db = cloud.books()
  const cus_id = await db.insert('cus_mas', { cus_name: 'Sharada Stores', cus_cat: 0 })
  const coll_date = monthStart(today(new Date())) // its list begins there
  for (const [date, inv_amt] of [
    [addDays(coll_date, -29), 800],
    [addDays(coll_date, -11), 900],
  ] as const)
    await db.insert('acc_det', { acc_id: await db.insert('acc_mas', { cus_id, date, inv_amt }), in_credit: inv_amt, entry_date: date })
  const [visit] = await db.query<{ id: number }>('SELECT MAX(id) AS id FROM beat_visit')
  const id = await db.insert('beat_collection', { visit_id: visit!.id, cus_id, coll_date, amount: 2000, pay_mode: 2, ref_no: 'UTR77' })
  const claim = async () => (await db.query<{ post_stat: number; group_id: number }>('SELECT post_stat, group_id FROM beat_collection WHERE id = ?', id))[0]!
  const row = `#collPane tr[data-rk="collection:${id}"]`
  const open = async () => {
    await page.waitForSelector('#collPane tr[data-rk]')
    await press(page, 'Alt+G')
    await page.locator(row).hover()
    await page.locator(`${row} [data-action=post]`).click()
    await page.waitForSelector('#fullSettlementModal.show')
  }
  const said = (text: string) => page.waitForSelector(`.swal2-popup ::-p-text(${text})`)
  const advances = () => db.query<{ rem_adv_amt: number }>('SELECT rem_adv_amt FROM adv_pay WHERE cus_id = ? AND del_flag = 0', cus_id)
  return { ...nivra, db, cus_id, id, row, claim, open, said, advances, owed: () => pending(db, 'sale', { party: cus_id }) }
}

test('collected money is posted only once when the answer got lost, and what no bill needs becomes an advance', async () => {
  const { page, cloud, row, claim, open, said, advances, owed } = await collected()
  await open()
  const shares = await page.$$eval('#fs_invoice_body input', boxes => boxes.map(box => (box as HTMLInputElement).value.replace(',', '')))
  expect([shares, await page.$eval('#fs_extra', extra => extra.textContent)]).toEqual([['800.00', '900.00'], '₹ 300.00'])
  expect(await page.$eval('#fs_amount', amount => getComputedStyle(amount).fontSize)).toBe('32px') // the amount is the largest text here
  await page.keyboard.press('Escape') // closes nothing

  // After a refusal, the collection is free again.
  cloud.misbehave('saveFullSettlement_desk', 'refuse', 1)
  await press(page, 'Alt+S')
  await said('Extra Amount Found')
  await page.keyboard.press('Enter')
  await said('Receipt not saved')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.locator('#fullSettlementModal .btn[data-bs-dismiss]').click()
  await expect.poll(claim).toMatchObject({ post_stat: 0 })
  await open()

  cloud.misbehave('saveFullSettlement_desk', 'lost', 1)
  await press(page, 'Alt+S')
  await said('₹300.00 more than the adjusted bills')
  await page.keyboard.press('Enter')
  await said('Nobody knows yet whether it is posted')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  cloud.misbehave('beatCollectionPosted_desk', 'refuse', 1)
  await press(page, 'Alt+S')
  await said('Extra Amount Found')
  await page.keyboard.press('Enter')
  await said('could not be marked posted')
  expect([await owed(), await advances(), (await claim()).post_stat]).toMatchObject([[], [{ rem_adv_amt: 300 }], 2])
  await page.keyboard.press('Enter')
  await page.waitForSelector('#fullSettlementModal', { hidden: true })

  // The mark that the user adds completes the receipt's save, which knows its group.
  await page.locator('#collState').fill('2')
  await page.locator(`${row} td`).hover()
  await page.locator(`${row} [data-action=posted]`).click()
  await said('Mark as posted?')
  await page.keyboard.press('Enter')
  await expect.poll(claim).toMatchObject({ post_stat: 1, group_id: expect.toSatisfy(Boolean) })
})

test('money that is collected on 1 April, before the new financial year is added, is posted on the last day that takes entries', async () => {
  const { page, origin, db, id, claim, open, said } = await collected()
  const { from: coll_date } = financialYear(startYear(today(new Date())) + 1)
  await db.update('beat_collection', { id }, { coll_date })
  await movingClock(page)(`${coll_date}T18:00+05:30`)
  await page.goto(`${origin}/beat?tab=coll`) // a reload could come before the browser has noted the tab
  await open()
  expect(await page.$eval('#fs_date', date => (date as HTMLInputElement).value)).toBe(addDays(coll_date, -1))
  await press(page, 'Alt+S')
  await said('Extra Amount Found')
  await page.keyboard.press('Enter')
  await expect.poll(claim).toMatchObject({ post_stat: 1 })
})

test.skipIf(otherCloud)('a collection that a colleague has taken is not posted a second time, and closing the window releases it', async () => {
  const { page, db, id, claim, open, said, owed } = await collected()
  await open()
  await page.locator('#fullSettlementModal .btn[data-bs-dismiss]').click()
  await expect.poll(claim).toMatchObject({ post_stat: 0 })

  await open()
  await db.update('beat_collection', { id }, { posting_usr: 2 })
  await press(page, 'Alt+S')
  await page.keyboard.press('y')
  await said('Somebody else has taken this collection')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.swal2-popup', { hidden: true })
  await page.locator('#fullSettlementModal .btn[data-bs-dismiss]').click()
  await page.waitForSelector('#fullSettlementModal', { hidden: true })
  expect([(await owed()).length, (await claim()).post_stat]).toEqual([2, 2])
})

test.each([
  [[700, 900], undefined],
  [[801, 0], "Adjust is more than a bill's pending amount"],
  [[800, 900], 'Adjusted more than the amount collected'],
  [[0, 0], 'No bill to adjust'],
])('collected money can be divided among bills as %j, or a message says why not', ([first, second], says) => {
  const shares = [
    { due: 800, amount: first! },
    { due: 900, amount: second! },
  ]
  expect(wrongShares(1600, shares)?.[0]).toBe(says)
  expect(remarksOf({ id: 7, salesman_name: 'Esha Naik', ref_no: 'UTR77' })).toBe('Beat collection #7 · Esha Naik · Ref UTR77')
})
