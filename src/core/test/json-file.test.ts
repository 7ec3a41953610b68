import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fileName, jsonFile } from '../host/json-file.ts'

test('a file that was damaged, or holds something else, is absent until it is written again', () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const path = join(folder, 'printers', 'bill.json')
  const file = jsonFile<{ printer: string }>(path, found => typeof found.printer === 'string')
  expect(file.read()).toBeNull()
  file.write({ printer: 'Counter 1' })
  expect(file.read()).toEqual({ printer: 'Counter 1' })
  for (const damage of ['{"printer":"Cou', '', 'null', '{"printer":7}']) {
    writeFileSync(path, damage)
    expect(file.read()).toBeNull()
  }
  file.write({ printer: 'Counter 2' })
  expect(file.read()).toEqual({ printer: 'Counter 2' })
  expect(readdirSync(join(folder, 'printers'))).toEqual(['bill.json'])
})

test('names for files neither leave their folder nor meet on a disk that ignores capitals', () => {
  const names = ['getActiveFy:{}', 'getActiveFY:{}', '../NIVRA1', 'a/b', 'NIVRA1'].map(fileName)
  expect(new Set(names.map(name => name.toLowerCase())).size).toBe(5)
  for (const name of names) expect(name).toMatch(/^\w+$/)
})
