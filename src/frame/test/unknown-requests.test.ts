/*
 * Opens three pages while the cloud answers 404 for the endpoints named here, and checks that each
 * still loads. What can't be read is said inside the page, without a pop-up or a `.fault`; a write
 * that meets the same answer is said in a pop-up.
 */
import { expect, test } from 'vitest'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'

test('a page says once what the company’s server doesn’t know, and works on without it', async () => {
  const { page, cloud, origin } = await openScreen('home')
  const unknown = 'getLostAnswers_desk getDashboardPeriodReport_desk communityInbox_desk communityPartners_desk routeList_desk getIncomeTypeMaster_desk'
  // The write is refused as well, so that the form on the income type page can reach its pop-up.
  for (const endpoint of [...unknown.split(' '), 'saveIncomeType_desk']) cloud.misbehave(endpoint, 404)
  const offersNone = 'Your company’s server doesn’t offer this'
  const says = (at: string, text = offersNone) => page.waitForFunction((at, text) => document.querySelector(at)?.textContent?.includes(text), {}, at, text)
  const messages = () => page.$$eval('.swal2-popup, .fault', shown => shown.map(({ textContent }) => textContent))

  await page.goto(`${origin}/home`)
  await page.waitForFunction(() => document.querySelector('.tile:not([hidden])') && !document.querySelector('.skeleton'))
  // Empty means that no message came up by the time a tile was shown and the last skeleton had
  // gone.
  expect(await messages()).toEqual([])
  await press(page, 'Control+f')
  await page.waitForSelector('#hdfPeriod:focus')
  await press(page, 'Control+Enter')
  await says('#homeSummary')

  await page.goto(`${origin}/income_type_master`) // the page reads by `ask`, and writes
  await says('.names')
  expect(await messages()).toEqual([])
  await page.type('#incomeTypeName', 'Commission')
  await page.keyboard.press('Enter')
  await says('.swal2-popup')

  await page.goto(`${origin}/route_master`) // the page reads by `must`
  await says('#page')
  expect(await messages()).toEqual([])
})
