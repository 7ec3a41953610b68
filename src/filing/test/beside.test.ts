import { expect, test } from 'vitest'
import { besideReturns } from '../page/beside.ts'
import type { Portal } from '../page/portal.ts'
import type { Visit } from '../page/profile.ts'

test.each([
  ['can be read', { success: true, row: { detail: '{"payload":{"b2b":[]}}' } }, 'November 2026'],
  ['can’t be read', { success: false, message: 'No response' }, undefined],
])('a filed return is compared with the books when what was sent %s', async (_when, entry, says) => {
  const history = ['FILE', 'SAVE'].map((step, id) => ({ id, step, ok: 1 }))
  const call = (async (_action: string, asked: object) => ('id' in asked ? entry : { success: true, history })) as unknown as Portal
  const profile = { name: 'GSTR1' as const, amends: '', changed: async () => ['SLT/26-27/1'] }
  const visit = { period: '112026', from: '2026-11-01', to: '2026-11-30' } as Visit<unknown>
  await besideReturns({ profile, gstin: '', call, redraw: () => {} }).filed(visit)
  expect(visit.since?.text.match(/November 2026/)?.[0]).toBe(says)
})
