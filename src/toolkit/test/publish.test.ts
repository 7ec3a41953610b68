import { expect, test } from 'vitest'
import { byAnyId, byId } from '../page/publish.ts'

test('an add-on can use a row of a list that is still being read', async () => {
  let rows: { id: number }[] = []
  async function ready() {
    await null
    rows = [{ id: 12 }]
    return true
  }
  expect(await byId({ ready, rows: () => rows, whyOff: () => false }, ({ id }) => id)('12')).toBe(12)
})

test('an add-on reaches documents that the list doesn’t show, but none that the list shows as cancelled', async () => {
  const rows = [{ id: 12, cus_name: 'Asha' }]
  const act = byAnyId({ ready: async () => true, rows: () => rows, whyOff: () => 'Cancelled' }, ({ id }) => id)
  expect([await act('13'), await act(12)]).toEqual([13, undefined])
})
