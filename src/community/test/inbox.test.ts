import { expect, test } from 'vitest'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { openScreen } from '../../test/open-screen.ts'
import { sendFrom } from './two-companies.ts'

const item = { name: 'Soap', hsn: '3401', uom: 'PCS', qty: 2, rate: 100, amount: 200, tax_percent: 18 } as never

test('a bill that is accepted and left for later leaves the older inbox, and waits on the Purchase page', async () => {
  const cloud = await practiceCloud()
  await sendFrom(cloud, 'NIVRA1', 'SLT/7', [item])
  const { page, origin } = await openScreen('inbox', { company: 'NIVRA2', cloud })
  await page.waitForSelector('#communityBadge:not([hidden])')
  await page.click('#communityBellBtn')
  const card = await page.waitForSelector('#communityInboxBody .feed-row::-p-text(SLT/7)')
  // Some servers don't tell the number of lines: it counts as 0.
  expect(await card!.evaluate(card => card.closest('.feed-row')!.textContent)).toMatch(/— new Purchase entry\s+SLT\/7 · \d\d\/\d\d\/\d{4} · ₹236\.00 · \d/)
  cloud.misbehave('communityTxnDetail_desk', 'refuse', 1) // the answer to the acceptance has the bill too
  await page.locator('#communityInboxBody [data-action=accept]').click({ count: 2 }) // looked for again: the list is drawn anew as answers come
  await page.locator('::-p-text(Later)').click()
  expect(cloud.log.filter(({ endpoint }) => endpoint === 'communityRespondTxn_desk')).toHaveLength(1) // a double click answers one bill
  await page.waitForFunction(() => !document.querySelector('#communityInboxBody')?.textContent?.includes('SLT/7'))
  await page.goto(`${origin}/purchaseorder`)
  await page.waitForSelector('::-p-text(Fill this entry)')
})

test('on a page without a menu, the older inbox lists bills too; another script may answer one by its id as a text', async () => {
  const { page, cloud } = await openScreen('inbox')
  await page.evaluate(() => document.querySelector('#sidebarMenu')!.remove())
  await page.click('#communityBellBtn')
  const accept = await page.waitForSelector('#communityInboxBody [data-action=accept]')
  const id = await accept!.evaluate(button => (button as HTMLElement).dataset.id!)
  cloud.misbehave('communityInbox_desk', 'refuse')
  cloud.misbehave('communityRespondTxn_desk', { status: 200, success: true }, 1)
  await page.evaluate(`__communityRespond('${id}', 'reject')`)
  expect(await page.$eval('#communityInboxBody', body => body.textContent)).toBe('No new shared entries.')
})

test('of two bills that are accepted at the same moment, the user is asked about each', async () => {
  const cloud = await practiceCloud()
  for (const number of ['SLT/7', 'SLT/8']) await sendFrom(cloud, 'NIVRA1', number, [item])
  const { page } = await openScreen('inbox', { company: 'NIVRA2', cloud })
  await page.click('#communityBellBtn')
  await page.waitForSelector('#communityInboxBody .feed-row::-p-text(SLT/7)')
  const ids = await page.$$eval('#communityInboxBody [data-action=accept]', buttons => buttons.map(button => Number((button as HTMLElement).dataset.id)))
  await page.evaluate(`${JSON.stringify(ids)}.forEach(id => void __communityRespond(id, 'accept'))`)
  await page.locator('::-p-text(Later)').click()
  await expect.poll(() => page.evaluate(() => JSON.parse(sessionStorage.nivra_community_prefill).txn_id)).toBe(ids[1])
  await page.waitForSelector('::-p-text(Open Purchase entry)')
})
