import { expect, test } from 'vitest'
import { openTill } from './till.ts'

type Till = Awaited<ReturnType<typeof openTill>>

async function twoLines(till: Till) {
  await till.party('Ganesh')
  await till.add('Tata Salt', 3)
  await till.add('Toor Dal', 5)
}
const linesOf = (till: Till) =>
  till.db.query('SELECT prod_id, qty, free_qty FROM bill_det WHERE bill_mas_id = (SELECT MAX(id) FROM bill_mas) AND del_flag = 0 ORDER BY id')

test('a bill is saved, corrected three times and opened again; the stock moves by exactly the difference', async () => {
  const till = await openTill()
  const [salt, dal] = [await till.stock('Tata Salt'), await till.stock('Toor Dal')]
  const expected = await till.text('#invoiceNo')
  await twoLines(till)
  await till.save()
  expect(await till.text('#invoiceNo')).toBe(expected)
  expect(await till.text('#generateInvoiceBtn')).toBe('Update bill')
  expect([await till.stock('Tata Salt'), await till.stock('Toor Dal')]).toEqual([salt - 3, dal - 5])
  expect(await till.wrong()).toEqual([])

  await till.setCell(1, 'qty', 7)
  await till.setCell(1, 'free_qty', 1)
  const asked = await till.save()
  expect(asked.filter(({ endpoint }) => endpoint === 'saveStockSales_desk').map(({ request }) => request.data.qty)).toEqual([5])
  expect(await till.wrong()).toEqual([])

  await till.page.click('#billingTableBody tr:nth-child(2) [data-remove]')
  await till.save()
  expect([await till.stock('Tata Salt'), await till.stock('Toor Dal')]).toEqual([salt - 8, dal])
  expect(await linesOf(till)).toMatchObject([{ qty: 7, free_qty: 1 }])
  expect(await till.wrong()).toEqual([])

  const [{ id }] = (await till.db.query('SELECT MAX(id) AS id FROM bill_mas')) as [{ id: number }]
  await till.page.goto(`${till.origin}/billing?edit=${id}`)
  await till.page.waitForSelector('#billingTableBody tr')
  expect(await till.text('#invoiceNo')).toBe(expected)
  await till.add('Toor Dal', 2)
  await till.save()
  expect([await till.stock('Tata Salt'), await till.stock('Toor Dal')]).toEqual([salt - 8, dal - 2])
  expect(await till.wrong()).toEqual([])
})
