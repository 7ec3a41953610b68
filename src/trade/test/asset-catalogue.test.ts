import { expect, test } from 'vitest'
import type { Catalogue } from '../operations.ts'
import type { Bill } from '../page/bill.ts'
import { billCatalogue } from '../page/bill-catalogue.ts'
import { fetchCatalogue } from '../page/bill-head.ts'
import { changingState } from '../rules/bill-changes.ts'
import { emptyBill } from '../rules/bill-state.ts'

test('fixed assets stay on offer when the goods arrive after the switch was turned, and new parties join them; turned back, it offers these goods; a saved bill of assets offers them at once', async () => {
  const day = '2026-12-24'
  const goods = { products: [{ id: 1, prod_name: 'Salt' }], batches: [], customers: [{ id: 7 }] } as unknown as Catalogue
  let arrive = (_goods: Catalogue) => {}
  let renew = (_fresh: Catalogue) => {}
  const source = {
    first(_day: string, fresh: typeof renew) {
      renew = fresh
      return new Promise<Catalogue>(done => void (arrive = done))
    },
    fresh: async () => goods,
    assets: async () => [{ id: 1, block_id: 3, prod_name: 'Van' }],
    hasStock: true,
  } as unknown as Bill['side']['catalogue']
  const state = changingState(emptyBill({ date: day, inclusive: false }), () => false)
  const catalogue = billCatalogue(
    source,
    () => state.now,
    () => {},
  )
  const bill = {
    whenChanged: state.whenChanged,
    setCatalogue: catalogue.set,
    get now() {
      return state.now
    },
    get catalogue() {
      return catalogue.now
    },
  } as unknown as Bill
  const offered = () => [catalogue.now.products.map(({ prod_name }) => prod_name), catalogue.now.customers.length]

  const given = fetchCatalogue({ catalogue: source }, day, Promise.resolve()).giveTo(bill)
  state.change({ salesType: 1 })
  await expect.poll(offered).toEqual([['Van'], 0])
  arrive(goods)
  await given
  expect(offered()).toEqual([['Van'], 1])
  renew({ ...goods, customers: [...goods.customers, { id: 8 }] } as Catalogue)
  await expect.poll(offered).toEqual([['Van'], 2])
  for (const salesType of [0, 1, 0] as const) state.change({ salesType }) // faster than the goods come back
  await expect.poll(offered).toEqual([['Salt'], 2])
  state.change({ savedId: 5, salesType: 1 })
  await expect.poll(offered, { timeout: 500 }).toEqual([['Van'], 2])
})
