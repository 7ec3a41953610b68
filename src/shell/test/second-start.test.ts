/*
 * Several starts of Nivra meet in one temporary folder here, through `comeFirst`, which yields an
 * object to the start that holds the place and undefined to one that found it taken. The first
 * test follows the place from its holder, through closing, to the next start; the second leaves a
 * stale file there and lets three starts race for it. Each test has a folder of its own, so the
 * tests can't meet one another.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { onWindows, underWine } from '../../test/system.ts'
import { comeFirst } from '../second-start.ts'

const newFolder = () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

/** Under Wine two programs can listen at the same place. */
test.skipIf(underWine)('a second start brings the first Nivra forward and ends; while the first is closing, the next one waits, and then starts', async () => {
  const folder = newFolder()
  const told = vi.fn()
  const first = await comeFirst(folder, told)
  expect(first).toBeDefined()
  expect(await comeFirst(folder, () => {})).toBeUndefined()
  await expect.poll(() => told).toHaveBeenCalledOnce()
  first!.closing()
  let isOpen = false
  const next = comeFirst(folder, () => {}).then(next => {
    isOpen = true
    return next
  })
  // Gives the waiting start time to come through too early; checked at once, `isOpen` would be
  // false in any case.
  await new Promise(done => setTimeout(done, 50))
  expect(isOpen).toBe(false)
  await first!.close()
  expect(await next).toBeDefined()
  // Still once: the start that came during the closing did not call `told`.
  expect(told).toHaveBeenCalledOnce()
  await (await next)!.close()
})

test.skipIf(onWindows)('a meeting place left behind by a Nivra that was cut off is taken over, by one Nivra alone', async () => {
  const folder = newFolder()
  writeFileSync(join(folder, 'running.sock'), '')
  const started = await Promise.all([1, 2, 3].map(() => comeFirst(folder, () => {})))
  const [first, ...others] = started.filter(nivra => nivra !== undefined)
  expect([first !== undefined, others.length]).toEqual([true, 0])
  await first!.close()
})
