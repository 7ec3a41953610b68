import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'

test('a screen whose list boxes can’t be filled says so, and opens without these choices', async () => {
  const { page, cloud, origin } = await openScreen('login')
  for (const [address, ...lists] of [
    ['contra', 'getOrgBanksnew_desk', 'getOrgBanks_desk'],
    ['expense', 'getTaxes_desk'],
    ['advance', 'getCustomersadvance_desk'],
    ['particular', 'getAccMappings_desk'],
    ['investment', 'getInvestors_desk'],
    ['withdrawal', 'getInvestTypes_desk'],
    ['deposit', 'getDepositTypes_desk'],
    ['deposit_withdrawal', 'getDepositTypes_desk'],
    ['reserve_fund', 'getReserveFundMasters_desk'],
    ['jobsheet', 'getCustomers_desk'],
  ] as const) {
    for (const list of lists) cloud.misbehave(list, 'refuse')
    await page.goto(`${origin}/${address}`)
    await page.waitForSelector('.swal2-popup ::-p-text(could not be loaded)')
    cloud.behave()
  }
  await page.click('.swal2-cancel')
  await page.waitForSelector('.swal2-container', { hidden: true })
  expect(await page.$('#jobNumber')).not.toBeNull()

  cloud.misbehave('getEmployees', 'refuse') // only one kind of advance needs them
  await page.goto(`${origin}/advance`)
  await page.waitForSelector('#cus_id option:nth-child(2)')
})
