// Checks what screens show of books that other programs have kept, where these have more than a cloud's.
import { expect, test } from 'vitest'
import { aPayment, day } from '../../billing/test/a-sale.ts'
import { openSaves } from '../../billing/test/saves.ts'
import { openScreen } from '../../test/open-screen.ts'
import { aCompany, asCloud } from './own.ts'

test('the day book’s total counts a bill once, and opens each of its receipts; a bill that was returned in part is named in the list of returns', async () => {
  const own = await aCompany({ on: '' })
  const { ask, cloud, party, db, sale } = own
  await db.update('cus_mas', { id: party }, { cus_name: 'Kaveri Stores' })
  const { saveSale, savePayment } = openSaves()
  const sold = sale(24, 'COMP/26-27/1', 0)
  const saved = (await saveSale(cloud, sold)) as { invoiceId: number; number: string }
  await savePayment(cloud, { ...aPayment(sold.bill, { split: { in_cash: 0, in_bank: 0, in_credit: 2400 } }), ...saved })
  for (const in_cash of [900, 600]) await ask('saveDebtorPayment', { acc_id: 1, in_cash, in_bank: 0, entry_date: day })

  const items = [{ invoice_id: saved.invoiceId, prod_id: 1, qty: 1, price: 100, tot_price: 100, tot_cgst: 0, tot_sgst: 0 }]
  await cloud.userApi('saveSalesReturn_desk', { data: { salesrt_date: day, grand_tot_amt: 100, items } })

  const { page, origin } = await openScreen('daybook', { cloud: asCloud(own) })
  await page.waitForFunction(() => document.querySelectorAll('.report-list tbody tr').length === 3)
  expect(await page.$eval('.report-list tfoot', foot => foot.textContent)).toMatch(/0\.002,400\.00\+1,500\.00/)
  await page.click('.report-list tbody tr')
  await page.waitForFunction(() => Number((document.querySelector('#modal_cash') as HTMLInputElement | null)?.value) === 600)

  await page.goto(`${origin}/sales_return`)
  await page.waitForSelector('#customerSearch:focus')
  await page.type('#customerSearch', 'Kav')
  await page.waitForSelector('#customerDropdown [data-value]')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.querySelector('.report-list .nothing')?.textContent?.startsWith('COMP/26-27/1: returned in part'))
})

test('an owner who brought capital twice is offered once, and draws from all of it at once', async () => {
  const own = await aCompany({ on: '' })
  const ravi = { invest_date: day, invest_type: 1, investor_id: 1, investor_name: 'Ravi', invest_descr: '', in_bank: 0 }
  for (const in_cash of [600, 400]) await own.cloud.userApi('addInvestment_desk', { data: { ...ravi, invest_amt: in_cash, in_cash } })
  const { page } = await openScreen('withdrawal', { cloud: asCloud(own) })
  for (const [box, text] of [
    ['invest_withdrawal_id', 'Capital'],
    ['owner', 'Ravi'],
    ['asset', 'Cash In Hand'],
  ]) {
    await page.waitForFunction((id, text) => [...document.querySelectorAll(`#${id} option`)].some(option => option.textContent === text), {}, box!, text!)
    await page.$eval(
      `#${box}`,
      (select, text) => {
        const list = select as HTMLSelectElement
        list.value = [...list.options].find(option => option.text === text)!.value
        list.dispatchEvent(new Event('change', { bubbles: true }))
      },
      text!,
    )
  }
  await page.type('#amount', '1000')
  await page.click('#saveBtn')
  await page.waitForSelector('::-p-text(Withdrawal saved.)')
  expect(await own.db.query('SELECT owner_name, amt FROM withdrawal_mas')).toEqual([{ owner_name: 'Ravi', amt: 1000 }])
  expect(await own.db.query('SELECT invest_amt FROM invest_mas')).toEqual([{ invest_amt: 0 }, { invest_amt: 0 }])
})
