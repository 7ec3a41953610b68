import { expect, test } from 'vitest'
import { openTill } from './till.ts'

test('bills that are entered after all data was deleted take their goods from the web shop, too', async () => {
  const { db, must } = await openTill()
  const variant_id = await db.insert('ecom_variant', { prod_id: 1, name: 'Single', stock: 20 })
  const take = () => must('ecomDeductStock_desk', { deductions: [{ invoice_id: '1', nivra_product_id: 1, nivra_batch_id: null, variant_id, quantity: 2 }] })
  await take()
  await must('deleteDemoData')
  await take() // the first bill has the same number again
  expect((await db.find('ecom_variant', { id: variant_id }))[0]!.stock).toBe(16)
})
