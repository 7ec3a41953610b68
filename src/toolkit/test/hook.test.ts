import { expect, test } from 'vitest'
import { hook } from '../page/hook.ts'

test('where one "no" is enough, nobody is asked after it', async () => {
  const wanted = hook<boolean>(false)
  wanted.on(() => {})
  wanted.on(() => false)
  wanted.on(() => true)
  expect(await wanted.run(true)).toBe(false)
})
