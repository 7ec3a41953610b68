import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { isPrivate } from '../../test/system.ts'
import { prepareFolder } from '../folder.ts'
import { plainPage } from '../plain-page.ts'

test("the user's folder is closed to other users, also one that exists already; when nothing can be saved there, the user reads why", () => {
  const parent = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(parent, { recursive: true }))
  const folder = join(parent, 'nivra')
  mkdirSync(folder, { mode: 0o755 })
  prepareFolder(folder)
  expect([readdirSync(folder), isPrivate(folder)]).toEqual([[], true])

  writeFileSync(join(parent, 'file'), '')
  expect(() => prepareFolder(join(parent, 'file', 'nivra'))).toThrow(/^Nivra can't work, for nothing can be kept in .*nivra: ENOTDIR/)
  expect(() => prepareFolder(folder, Number.MAX_SAFE_INTEGER)).toThrow(/^The disk of this PC is full/)
})

test('the first picture has no dot in its address: the browser would forget where the user has left the window', () => {
  expect(plainPage('Nivra', 40)).not.toContain('.')
})
