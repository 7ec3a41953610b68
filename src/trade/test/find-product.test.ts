import { expect, test } from 'vitest'
import { productFinder } from '../rules/find-product.ts'

test('a product code finds its batch, which keeps its own barcode', () => {
  const batch = { prod_id: 4, batch_id: 9, barcode: '8901' }
  const products = [{ id: 4, prod_name: 'Apple iPhone', barcode: '8902', batch_id: 10 }]
  const find = productFinder({ products, batches: [batch, { ...batch, barcode: 'AI01' }] })
  expect([find.scanned('ai01'), ...find.search('ai01')]).toMatchObject([
    { fromBatch: 9, barcode: '8901' },
    { fromBatch: 9, barcode: '8901' },
  ])
})
