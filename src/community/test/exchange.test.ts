import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openScreen } from '../../test/open-screen.ts'
import { press } from '../../test/press.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { openPair, openShared, sendFrom } from './two-companies.ts'

test('a partner’s bill is a purchase after one press, and its correction corrects that purchase', async () => {
  const { cloud, seller, buyer, db, arrived, purchases, sell } = await openPair()
  await seller.page.bringToFront()
  await seller.party('Green Valley')
  await sell(seller, 'Surf Excel', 3, 400)
  await seller.generate()
  await seller.pay({ cash: 416 })
  await arrived('communityTxnSetPayment_desk', 1)
  const [bill] = await seller.db.query<{ id: number; inv_num: string }>('SELECT id, inv_num FROM bill_mas ORDER BY id DESC LIMIT 1')

  await buyer.bringToFront()
  await buyer.reload()
  await buyer.waitForFunction(() => document.querySelector('#communityBadge')!.textContent === '1')
  await openShared(buyer, bill!.inv_num)
  await buyer.click('[data-act=accept]')
  const booked = { inv_num: bill!.inv_num, inv_date: today(new Date()), cash: 416 }
  await expect.poll(purchases).toEqual([{ ...booked, total: 1416, credit: 1000 }])
  await arrived('communityTxnSetTargetRef_desk', 1)

  await seller.page.bringToFront()
  await seller.reopen()
  await seller.setCell(1, 'qty', 5)
  await seller.generate()
  await seller.pay({ cash: 416, credit: 1944 })
  await arrived('communityTxnSetPayment_desk', 2)
  await buyer.bringToFront()
  await press(buyer, 'Alt+h')
  await openShared(buyer, bill!.inv_num)
  expect(await buyer.$eval('.bill-update p', says => says.textContent)).toContain('New total ₹2,360.00 (was ₹1,416.00)')
  await buyer.click('[data-act=update]')
  await expect.poll(purchases).toEqual([{ ...booked, total: 2360, credit: 1944 }])
  await arrived('communityTxnSetTargetRef_desk', 2)

  const outbox = await seller.host.ask('communityOutbox', undefined, seller.windows.main)
  expect(JSON.stringify(outbox)).toContain('accepted')
  expect(await disagreements(db)).toEqual([])
  expect(cloud.log.filter(({ endpoint, success }) => endpoint.startsWith('community') && !success)).toEqual([])
})

test('a bill whose acceptance or purchase got no answer is accepted again, and is one purchase', async () => {
  const { page, cloud, origin } = await openScreen('home', { company: 'NIVRA2' })
  const item = { name: 'Surf Excel Easy Wash 1.5 kg', qty: 2, rate: 200, amount: 400, tax_percent: 18 }
  await sendFrom(cloud, 'NIVRA1', 'SLT/1', [item], { payment: { cash: 0, bank: 0, credit: 472 } })
  await openShared(page, 'SLT/1')
  cloud.misbehave('communityRespondTxn_desk', 'lost', 1)
  await page.click('[data-act=accept]')
  await page.waitForSelector('#communityBill ::-p-text(Accepted)')
  cloud.misbehave('generatepurchase_invoice_desk', 'lost', 1)
  await page.click('[data-act=accept]')
  await page.waitForSelector('.swal2-popup ::-p-text(No Answer)')
  await page.evaluate(() => (window as unknown as { __unsavedGuardClear(): void }).__unsavedGuardClear())

  await page.goto(`${origin}/home`)
  await page.waitForSelector('.modal.show ::-p-text(Not finished yet)')
  await page.keyboard.press('Escape')
  await openShared(page, 'SLT/1')
  await page.click('[data-act=accept]')
  const booked = () => cloud.books('NIVRA2').query('SELECT inv_num, in_credit FROM pur_order_mas b, pur_acc_det d')
  await expect.poll(booked).toEqual([{ inv_num: 'SLT/1', in_credit: 472 }])
})
