import { expect, onTestFinished, test, vi } from 'vitest'
import { mustPatiently, unlessRefused } from '../page/ask.ts'

test('a lost answer is asked for once more; a server that says no is believed at once', async () => {
  const outcomes = [{ failed: 'Network error' }, { answer: [] }, { failed: 'No such request', saysNo: true }]
  vi.stubGlobal('window', {})
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(outcomes.shift())))
  onTestFinished(() => void vi.unstubAllGlobals())
  const read = () => unlessRefused(mustPatiently('getCustomerAdvancesForBilling', 7))
  expect([await read(), await read(), outcomes]).toEqual([[], undefined, []])
})
