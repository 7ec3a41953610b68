/*
 * Checks retries and error marks without a server: `fetch` is replaced by one that takes the next
 * outcome off a list.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { must, mustPatiently, type Unanswered, unlessRefused } from '../page/ask.ts'

test('a lost answer is asked for once more; a server that says no is believed at once', async () => {
  // The first read uses up two outcomes, the lost one and its repeat; the second read uses one.
  // The list ending up empty shows that the refusal wasn't asked about again.
  const outcomes = [{ failed: 'Network error' }, { answer: [] }, { failed: 'No such request', saysNo: true }]
  vi.stubGlobal('window', {})
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(outcomes.shift())))
  onTestFinished(() => void vi.unstubAllGlobals())
  const read = () => unlessRefused(mustPatiently('getCustomerAdvancesForBilling', 7))
  expect([await read(), await read(), outcomes]).toEqual([[], undefined, []])
})

test('a page knows whether a change got no reply, in whatever words the server is silent', async () => {
  // Only the mark `isLost` decides, not the wording of the failure.
  const outcomes = [{ failed: 'The database doesn’t answer', isLost: true }, { failed: 'In use' }]
  vi.stubGlobal('window', {})
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(outcomes.shift())))
  onTestFinished(() => void vi.unstubAllGlobals())
  const isLost = () => must('deleteOrg', 7).catch((error: Unanswered) => error.isLost)
  expect([await isLost(), await isLost()]).toEqual([true, false])
})
