import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { openTill } from '../../billing/test/till.ts'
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
  cloud.misbehave('getpurchaseInvoiceById_desk', 'drop')
  await buyer.click('[data-act=update]')
  await buyer.waitForSelector('.swal2-popup ::-p-text(Purchase Not Opened)')
  cloud.behave()
  await buyer.reload() // the correction still waits for its purchase
  await expect.poll(purchases).toEqual([{ ...booked, total: 2360, credit: 1944 }])
  await arrived('communityTxnSetTargetRef_desk', 2)

  const outbox = await seller.host.ask('communityOutbox', undefined, seller.windows.main)
  expect(JSON.stringify(outbox)).toContain('accepted')
  await expect.poll(() => disagreements(db)).toEqual([]) // the list of purchases may show the correction while it is being booked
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

test('soap that is sold by the piece is bought by the box; once its seller cancels the bill, nobody books it any more', async () => {
  const cloud = await practiceCloud()
  const soap = await cloud.books('NIVRA2').insert('prod_mas', { prod_name: 'Neem Soap', uom: 'Box', loose_stat: 1, loose_count: 12, sales_uom_name: 'Pcs' })
  await cloud.books('NIVRA2').insert('prod_batch', { prod_id: soap, cp: 178 })
  const { page, origin, ...buyer } = await openTill('home', { company: 'NIVRA2', cloud })
  const number = 'SLT/77'
  const send = (qty: number, name = 'Neem Soap') => {
    const amount = qty * 15
    return sendFrom(cloud, 'NIVRA1', number, [{ name, qty, rate: 15, amount, tax_percent: 0 }], { payment: { cash: 0, bank: 0, credit: amount } })
  }
  const open = async () => {
    await page.bringToFront()
    await page.goto(`${origin}/home`)
    await openShared(page, number)
  }
  async function enter(act: string, ...expected: string[]) {
    await open()
    await page.click(`[data-act=${act}]`)
    await page.locator('#sharedBillModal .btn-primary').click()
    await page.waitForSelector('#sharedBillModal', { hidden: true })
    expect(await page.$$eval('.shared-points li', points => points.map(point => point.textContent))).toEqual(expected)
    await buyer.generate()
    await buyer.pay()
    return buyer.db.query('SELECT qty, price, grand_tot_amt AS total FROM pur_order_det d JOIN pur_order_mas b ON b.id = d.bill_mas_id WHERE d.del_flag = 0')
  }
  await send(36)
  expect(await enter('accept', 'Neem Soap: 36 Pcs at ₹ 15.00 are entered as 3 Box at ₹ 180.00')).toEqual([{ qty: 3, price: 180, total: 540 }])
  await send(48)
  const asBoxes = 'Neem Soap: 48 Pcs at ₹ 15.00 are entered as 4 Box at ₹ 180.00'
  expect(await enter('update', asBoxes)).toEqual([{ qty: 4, price: 180, total: 720 }])
  await send(48, 'Neem') // other goods, maybe: nobody has agreed to this name yet
  expect(await enter('update', '“Neem” is taken as Neem Soap', asBoxes)).toHaveLength(1)

  const [party] = await cloud.books().find('cus_mas', { community_code: 'NIVRA2' })
  await cloud.books().insert('bill_mas', { id: 9077, inv_num: number, inv_date: today(new Date()), cus_id: party!.id, grand_tot_amt: 720 })
  const seller = await openScreen('invoiceReport', { cloud })
  await seller.page.waitForSelector(`#invoiceTableBody tr[data-rk]:first-child ::-p-text(${number})`)
  await seller.page.focus('#invoiceSearch')
  for (const key of ['Enter', 'ArrowRight', 'Enter'] as const) await seller.page.keyboard.press(key)
  await seller.page.locator('.row-menu ::-p-text(Cancel)').click()
  await seller.page.waitForSelector('.swal2-popup ::-p-text(Are you sure?)')
  await seller.page.keyboard.press('y')
  const says = (selector: string) => page.$eval(selector, part => part.textContent!.replace(/\s+/g, ' ').trim())
  await expect.poll(() => cloud.log.filter(({ endpoint, success }) => endpoint === 'communityPush_desk' && success).length).toBe(4)
  await open()
  expect(await says('.bill-update')).toMatch(/Cancelled by the seller New total ₹0.00 \(was ₹720.00\) .* Purchase Report. I'll update it myself$/)
  await page.click('[data-act=acknowledge]')
  await page.waitForSelector('.say-toast ::-p-text(remember to cancel your purchase)')
  await buyer.db.update('pur_order_mas', { inv_num: number }, { del_flag: 1 })
  await open()
  expect([await says('#communityBill header'), await says('#communityActions')]).toEqual([expect.stringContaining('Cancelled by the seller'), 'Close'])
})

test('an invoice that was typed from its paper is tied to the partner’s bill when the user says so, and nothing is booked', async () => {
  const buyer = await openTill('home', { company: 'NIVRA2' })
  const { page, cloud, db } = buyer
  const item = { name: 'Surf Excel Easy Wash 1.5 kg', qty: 2, rate: 200, amount: 400, tax_percent: 18 }
  await sendFrom(cloud, 'NIVRA1', 'SLT/77', [item])
  const [party] = await db.find('cus_mas', { community_code: 'NIVRA1' })
  const typed = await db.insert('pur_order_mas', { cus_id: party!.id, inv_num: 'SLT/77', inv_date: '2026-12-12', grand_tot_amt: 470 })
  await openShared(page, 'SLT/77')
  await page.click('[data-act=accept]')
  const asked = 'SLT/77 of 12 Dec 2026, ₹ 470.00, is in your books already. What your partner sent comes to ₹ 472.00. Is it this invoice?'
  expect(await buyer.told()).toBe(`Duplicate Invoice!: ${asked}`)
  await page.waitForFunction(() => document.querySelector<HTMLInputElement>('#invoiceNo')?.value === '')
  expect(await db.query('SELECT id FROM pur_order_mas')).toEqual([{ id: typed }])
  await page.goto(`${buyer.origin}/home`)
  await openShared(page, 'SLT/77')
  expect(await page.$eval('#communityActions', actions => actions.textContent!.trim())).toBe('Close')
})
