import { expect, test } from 'vitest'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { openScreen } from '../../test/open-screen.ts'
import { otherCloud } from '../../test/system.ts'
import { sendFrom } from './two-companies.ts'

test('a bill that is accepted and left for later stays in the older inbox', async () => {
  const cloud = await practiceCloud()
  const item = { name: 'Soap', hsn: '3401', uom: 'PCS', qty: 2, rate: 100, amount: 200, tax_percent: 18 }
  await sendFrom(cloud, 'NIVRA1', 'SLT/7', [item as never])
  const { page } = await openScreen('inbox', { company: 'NIVRA2', cloud })
  await page.waitForSelector('#communityBadge:not([hidden])')
  await page.click('#communityBellBtn')
  const card = await page.waitForSelector('#communityInboxBody .feed-row::-p-text(SLT/7)')
  expect(await card!.evaluate(card => card.closest('.feed-row')!.textContent)).toMatch(/— new Purchase entry\s+SLT\/7 · \d\d\/\d\d\/\d{4} · ₹236\.00 · 1 item/)
  const accept = () =>
    page.$$eval('#communityInboxBody .feed-row', rows =>
      rows
        .find(row => row.textContent!.includes('SLT/7'))!
        .querySelector<HTMLElement>('[data-action=accept]')!
        .click(),
    )
  const press = (text: string) => page.locator(`::-p-text(${text})`).click()
  await accept()
  if (!otherCloud) {
    // others don't say in their lists what is booked: there it is opened from Home
    await press('Later')
    await page.waitForSelector('.swal2-popup', { hidden: true })
    await accept()
  }
  await press('Open Purchase entry')
  await page.waitForFunction(() => location.pathname === '/purchaseorder')
  await page.waitForSelector('::-p-text(Fill this entry)')
})
