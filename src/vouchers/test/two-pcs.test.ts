import { expect, test } from 'vitest'
import { twoMinutesLater } from '../../test/moving-clock.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test.each([
  ['expense', 'exp_mas', 'exp_descr'],
  ['other_income', 'other_income', 'inc_descr'],
  ['advance', 'adv_pay', 'description'],
  ['contra', 'contra_mas', 'contra_desc'],
  ['journal_entry', 'jv_mas', 'narration'],
])('a change from another PC is replaced only when the user wants that: %s', async (address, table, text) => {
  const { page, cloud } = await openScreen('login')
  const db = cloud.books()
  const free = table === 'adv_pay' ? 'AND rem_adv_amt = adv_amt AND adv_stat = 0 AND jv_id = 0 AND opening = 0 AND inv_id = 0' : ''
  const [entry] = await db.query<{ id: number }>(`SELECT * FROM ${table} WHERE del_flag = 0 ${free} ORDER BY id DESC LIMIT 1`)
  const { id } = entry!
  await page.goto(page.url().replace('login', `${address}?edit=${id}`))
  await page.waitForSelector('#saveBtn ::-p-text(Update)')
  await db.update(table, { id }, { [text]: 'Corrected elsewhere' })
  const save = async () => {
    await press(page, 'Alt+s')
    if (address === 'journal_entry') await page.locator('.swal2-confirm ::-p-text(Yes)').click()
    await page.waitForSelector('.swal2-popup ::-p-text(Changed Elsewhere)')
  }
  const now = async () => (await db.query(`SELECT ${text} AS text FROM ${table} WHERE id = ?`, id))[0]!.text
  await save()
  await page.locator('.swal2-popup ::-p-text(Not now)').click()
  await page.waitForSelector('.swal2-popup', { hidden: true })
  expect(await now()).toBe('Corrected elsewhere')
  await save()
  await page.locator('.swal2-popup ::-p-text(Save mine)').click()
  await expect.poll(now).not.toBe('Corrected elsewhere')
})

test('a journal that has stood open finds the customer whom another PC has entered since', async () => {
  const { page, cloud } = await openScreen('journal_entry')
  await page.waitForNetworkIdle()
  await cloud.books().insert('cus_mas', { cus_name: 'Zubin Traders', cus_cat: 0 })
  await twoMinutesLater(page)
  await page.click('.ledger')
  await page.keyboard.type('zubin')
  await page.waitForSelector('#ledgerList ::-p-text(Zubin Traders)')
})
