// Tests the owners' shares: what a new owner leaves the others, and shares that are typed together.
import { expect, test } from 'vitest'
import { cleanShare, rescaled } from '../../books/shares.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('the difference from rounding goes to the largest share, and a share has two decimals at most', () => {
  expect([rescaled([50, 30, 20], 90), rescaled([33.33, 33.33, 33.34], 90), rescaled([0, 0, 0], 100), rescaled([], 100)]).toEqual([
    [45, 27, 18],
    [30, 30, 30],
    [33.34, 33.33, 33.33],
    [],
  ])
  expect(['12.345', '1.2.3', '50%', '-5', '1234567'].map(cleanShare)).toEqual(['12.34', '1.23', '50', '5', '123456'])
})

test('a new owner’s share comes from the others, typed shares must add up to 100 %, and an owner who leaves gives his share back', async () => {
  const { page, cloud } = await openScreen('investor_master')
  const shares = async () =>
    (await cloud.books().query<{ invest_perc: number }>('SELECT invest_perc FROM investor_mas WHERE del_flag = 0 ORDER BY id')).map(row => row.invest_perc)
  const said = (text: string) => page.waitForSelector(`::-p-text(${text})`)
  await page.waitForSelector('#investorName:focus')
  await page.keyboard.type('Bina')
  await page.type('#investorValue', '20')
  await said('After adding, the shares will be:')
  await press(page, 'Alt+s')
  await said('Investor added — shares adjusted')
  expect(await shares()).toEqual([80, 20])

  await page.click('[data-box=perc]')
  await page.keyboard.type('7')
  await page.keyboard.press('Escape')
  await page.keyboard.type('80.5') // without the 5 it is the saved share, and more may follow
  await page.keyboard.press('Backspace')
  expect(await page.$eval('[data-box=perc]', box => (box as HTMLInputElement).value)).toBe('80.')
  for (const _digit of '80.') await page.keyboard.press('Backspace')
  await page.keyboard.type('70')
  await page.waitForSelector('#saveShares[title="Total is 90% — it must be 100%"]:disabled')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.type('30')
  await page.keyboard.press('Enter')
  await said('Shares saved')
  expect(await shares()).toEqual([70, 30])

  await page.click('tbody tr:last-child [role=switch]')
  await said('Its 30% share goes to the others: Asha Rao 100%.')
  await page.keyboard.press('Enter')
  await said('Bina is inactive')
  expect(await shares()).toEqual([100, 0])

  // The server takes only names of active owners: Enter on this one opens no box for another.
  await page.focus('tbody tr:last-child')
  for (const key of ['Enter', 'Delete'] as const) await page.keyboard.press(key)
  await said('Delete "Bina"?')
})

test('after a refusal the user sees the present list, which an earlier try or another PC has changed', async () => {
  const { page, cloud } = await openScreen('investor_master')
  const refused = async (text: string) => {
    await page.waitForSelector(`.swal2-popup ::-p-text(${text})`)
    await page.keyboard.press('Enter')
    await page.waitForSelector('.swal2-popup', { hidden: true })
  }
  await page.waitForSelector('#investorName:focus')
  await page.keyboard.type('Bina')
  await page.type('#investorValue', '20')
  cloud.misbehave('addInvestor_desk', 'lost', 1)
  await press(page, 'Alt+s')
  await refused('Could not add')
  await page.waitForSelector('.names tbody ::-p-text(Bina)')

  await cloud.books().insert('investor_mas', { investor_name: 'Chitra', invest_perc: 0 })
  await page.click('[data-box=perc]')
  await page.keyboard.type('70')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.type('30')
  await page.keyboard.press('Enter')
  await refused('Enter the shares again')
  await page.waitForSelector('.names tbody ::-p-text(Chitra)')
})
