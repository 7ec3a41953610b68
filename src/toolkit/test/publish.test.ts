import { expect, test } from 'vitest'
import { byId } from '../page/publish.ts'

test('an add-on can use a row of a list that is still being read', async () => {
  let rows: { id: number }[] = []
  async function ready() {
    await null
    rows = [{ id: 12 }]
    return true
  }
  expect(await byId({ ready, rows: () => rows, whyOff: () => false }, ({ id }) => id)('12')).toBe(12)
})
