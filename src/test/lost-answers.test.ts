import { expect, test } from 'vitest'
import { hr } from '../hr/operations.ts'
import { organisation } from '../organisation/operations.ts'
import type { Operation } from '../toolkit/rules/operations.ts'

test('in HR and in what a company says of itself, a save without an answer isn’t called undone: the user reads that it may have been done', () => {
  const lost = { success: false, message: 'Network error' }
  const saves: [string, Operation][] = Object.entries({ ...hr, ...organisation })
  const silent = saves.filter(
    ([, { at, effect, otherwise }]) =>
      at === 'cloud' &&
      effect === 'write' &&
      !JSON.stringify(typeof otherwise === 'function' ? otherwise(lost.message, lost) : otherwise).includes('may have been done'),
  )
  // A second OTP does no harm, nor does a second try of what replaces the values from before.
  const repeatable = ['harloSettingsSave', 'saveGstPortalCreds', 'sendEditDeletePasswordOtp', 'setEditDeletePassword']
  expect(silent.map(([name]) => name).sort()).toEqual(['deleteOrg', ...repeatable]) // the page for organisations says it itself
})
