import { expect, test } from 'vitest'
import { besideReturns } from '../page/beside.ts'
import type { Portal } from '../page/portal.ts'
import type { Visit } from '../page/profile.ts'

const entry = { success: true, row: { detail: '{"payload":{"b2b":[]}}' } }
test.each([
  ['was uploaded', ['FILE', 'PROCEED', 'SAVE'], entry, true],
  ['was uploaded, but the log can’t be read', ['FILE', 'PROCEED', 'SAVE'], { success: false, message: 'No response' }, false],
  ['was uploaded on the portal’s own pages', ['FILE', 'PROCEED'], entry, false],
  ['had its tables saved there', ['FILE', 'OFFSET'], entry, false],
  ['was a Nil return', ['FILE'], entry, true],
])('a filed return is compared with the books only when it is known what was sent: it %s', async (_how, steps, entry, isCompared) => {
  const history = steps.map((step, id) => ({ id, step, ok: 1 }))
  const call = (async (_action: string, asked: object) => ('id' in asked ? entry : { success: true, history })) as unknown as Portal
  const profile = { name: 'GSTR1' as const, amends: '', differences: async () => ['SLT/26-27/1'] }
  const visit = { period: '112026', from: '2026-11-01', to: '2026-11-30' } as Visit<unknown>
  await besideReturns({ profile, gstin: '', call, redraw: () => {} }).compareFiled(visit)
  expect(visit.since !== undefined).toBe(isCompared)
})

test('before a return is filed, the user reads that what it lacks could not be read; that isn’t “nothing”', () => {
  const page = besideReturns({ profile: { name: 'GSTR1', amends: '', differences: async () => [] }, gstin: '', call: undefined!, redraw: () => {} })
  const told = (beside: Visit<unknown>['beside']) => [page.count({ beside } as Visit<unknown>), page.firstFew({ beside } as Visit<unknown>)]
  expect(told(undefined)).toEqual([false, false])
  expect(told(null)).toEqual(['Not known', { text: expect.stringContaining('couldn’t look') }])
})
