import type { KeyInput } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { openTill } from '../../billing/test/till.ts'
import { openScreen } from '../../test/open-screen.ts'
import { adjacent } from '../rules/adjacent.ts'

const rows = [
  { id: 1, inv_date: '2026-11-12' },
  { id: 2, inv_date: '2026-11-10' },
  { id: 3, inv_date: '2026-11-11', del_flag: 1 },
  { id: 4, inv_date: '2026-11-10 09:00' },
]
test.each([
  [{ invoiceId: null, direction: 'prev' }, 4],
  [{ invoiceId: 4, direction: 'prev' }, 2],
  [{ invoiceId: 1, direction: 'prev' }, undefined],
  [{ invoiceId: 4, direction: 'next' }, undefined],
  [{ invoiceId: null, direction: 'prev', order: 'date', baseDate: '2026-11-11' }, 4],
  [{ invoiceId: null, direction: 'next', order: 'date', baseDate: '2026-11-10' }, 1],
  [{ invoiceId: 2, direction: 'next', order: 'date' }, 4],
  [{ invoiceId: 2, direction: 'prev', order: 'date' }, undefined],
] as const)('%o leads to %s', (step, id) => expect(adjacent(rows, step)?.id).toBe(id))

test('with a server that can’t name the next bill, it is found in the list of bills', async () => {
  const { host, cloud, windows } = await openScreen('login')
  await cloud.books().update('bill_mas', {}, { inv_date: '2026-12-01' })
  await cloud.books().update('bill_mas', { id: 2 }, { inv_date: '2026-12-03' })
  cloud.misbehave('getAdjacentInvoice_desk', { status: 500, success: false })
  const step = { invoiceId: null, direction: 'next', kind: 'sale', order: 'date', baseDate: '2026-12-02' }
  expect(JSON.parse(String(await host.ask('getAdjacentInvoice', step, windows.main))).answer).toMatchObject({ id: 2 })
  expect(JSON.parse(String(await host.ask('getAdjacentInvoice', { ...step, baseDate: '2026-12-03' }, windows.main))).answer).toBe(null)
})

test('Page Up opens the latest bill, Alt+J copies it, and the user is asked once about unsaved changes', async () => {
  const { page, db, cloud, text } = await openTill()
  const press = async (key: KeyInput, held?: KeyInput) => {
    if (held) await page.keyboard.down(held)
    await page.keyboard.press(key)
    if (held) await page.keyboard.up(held)
  }
  const [last] = await db.query<{ id: number; inv_num: string }>('SELECT id, inv_num FROM bill_mas WHERE del_flag = 0 ORDER BY id DESC LIMIT 1')
  await db.update('bill_mas', { id: last!.id }, { existingPerformaId: 1 })
  await page.waitForSelector('.sc-row[data-key=PageUp]')
  await press('PageDown')
  await page.waitForSelector(".say-toast ::-p-text(You're on a new bill)")
  await page.waitForSelector('.say-toast', { hidden: true }) // until then the keys do nothing
  cloud.misbehave('getAdjacentInvoice_desk', 'drop')
  cloud.misbehave('getInvoiceList_desk', 'drop')
  await press('PageUp')
  await page.waitForSelector('.say-toast.error')
  cloud.behave()
  await press('PageUp')
  await page.waitForSelector('#billingTableBody tr')
  expect([new URL(page.url()).searchParams.get('edit'), await text('#invoiceNo')]).toEqual([String(last!.id), last!.inv_num])

  await press('3', 'Alt') // other prices are a change, too
  await press('j', 'Alt')
  await page.waitForSelector('.swal2-popup ::-p-text(Duplicate this invoice?)')
  await press('y')
  await page.waitForSelector(`.say-toast ::-p-text(Duplicated from ${last!.inv_num})`)
  await page.waitForSelector('#billingTableBody tr')
  expect(await text('#generateInvoiceBtn')).toContain('Generate Invoice')
  expect(await text('#addQuataion')).not.toContain('Update') // the copy is not the proforma's bill
})
