import { expect, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { pending } from '../../books/pending.ts'
import { openScreen } from '../../test/open-screen.ts'

test('other income is received, and an amount beyond its entries is refused', async () => {
  const { page, cloud, origin, host } = await openScreen('other_receivables')
  const db = cloud.books()
  await page.waitForSelector('.pending-list tr.current')
  await page.keyboard.press('f')
  await page.waitForFunction(() => document.activeElement?.id === 'fs_amount')
  await page.keyboard.type('1501')
  const save = () => page.locator('#fullSettlementModal [data-kbd=save]').click()
  await save()
  await page.waitForSelector('.swal2-popup ::-p-text(Amount Mismatch)')
  await page.keyboard.press('Enter')
  await page.locator('#fs_amount').fill('400')
  await save()
  await page.waitForFunction(() => !document.querySelector('.modal.show'))
  const [income] = await pending(db, 'otherIncome')
  expect(income!.final_credit).toBe(1100)
  expect(await disagreements(db)).toEqual([])

  const [group] = await db.query<{ id: number }>('SELECT group_id AS id FROM other_income_det WHERE entry_stat = 1')
  await page.goto(`${origin}/other_receivables?edit=${income!.acc_id}&group_id=${group!.id}`)
  await page.waitForFunction(() => document.activeElement?.id === 'modal_cash')
  expect(await page.$eval('#modal_credit', credit => credit.textContent)).toBe('1500')
  await page.goto(`${origin}/other_receivables?fs_group_id=${group!.id}`)
  await page.waitForFunction(() => document.activeElement?.id === 'fs_amount')
  expect(await page.$eval('#fs_invoice_body td.amount', due => due.textContent)).toBe('1500.00')

  // A server may list an amount without an entry of its own, and then divides what is received.
  const { ask } = host
  host.ask = async (name, ...asked) => {
    const reply = await ask(name, ...asked)
    return name === 'getOtherReceivablesList' ? String(reply).replace(/"oi_id":\d+/, '"oi_id":0') : reply
  }
  await page.goto(`${origin}/other_receivables`)
  await page.waitForSelector('.pending-list tr.current')
  for (const key of ['Enter', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key)
  await page.waitForFunction(() => document.activeElement?.id === 'modal_cash')
  await page.keyboard.type('300')
  await page.locator('#paymentModal [data-kbd=save]').click()
  await page.waitForFunction(() => !document.querySelector('.modal.show'))
  expect((await pending(db, 'otherIncome'))[0]!.final_credit).toBe(800)
})
