import { expect, test } from 'vitest'
import { onceForEach } from '../page/once.ts'

test('who asks for a record that is being worked on gets the same answer, and other records don’t wait for it', async () => {
  const begun: number[] = []
  const work = onceForEach(
    (id: number) => id,
    async id => begun.push(id),
  )
  expect(await Promise.all([work(7), work(7), work(8)])).toEqual([1, 1, 2])
  expect(await work(7)).toBe(3)
})
