import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fileMaker, type Progress, type Wanted } from '../page/making.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function desk() {
  const begun: string[] = []
  const ended: Record<string, () => void> = {}
  let shown: Progress | undefined
  const wanted = (key: string): Wanted<string> => ({
    key,
    make: (report, givenUp) => {
      begun.push(key)
      report({ title: key })
      return new Promise(done => {
        ended[key] = () => done(`${key}.png`)
        givenUp.addEventListener('abort', () => done(undefined))
      })
    },
  })
  return { begun, ended, wanted, shown: () => shown?.title, making: fileMaker<string>(progress => (shown = progress)) }
}

test('a file is made while the user looks, and once; nobody sees it until he waits for it', async () => {
  const { making, wanted, begun, ended, shown } = desk()
  making.makeAhead(wanted('a'))
  await vi.advanceTimersByTimeAsync(1000)
  expect([begun, shown()]).toEqual([['a'], undefined])
  const file = making.makeNow(wanted('a'))
  expect(shown()).toBe('a')
  ended.a!()
  expect(await file).toBe('a.png')
  expect([await making.makeNow(wanted('a')), begun, shown()]).toEqual(['a.png', ['a'], undefined])
})

test('looking at another greeting ends a file that nobody waits for, but no other file', async () => {
  const { making, wanted, begun, ended } = desk()
  making.makeAhead(wanted('a'))
  await vi.advanceTimersByTimeAsync(1000)
  making.makeAhead(wanted('b'))
  await vi.advanceTimersByTimeAsync(1000)
  expect(begun).toEqual(['a', 'b'])
  const file = making.makeNow(wanted('b'))
  for (const next of [undefined, wanted('c'), wanted('b')]) making.makeAhead(next)
  ended.b!()
  await vi.advanceTimersByTimeAsync(1000)
  expect([await file, begun]).toEqual(['b.png', ['a', 'b']])
})
