import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openSecrets } from '../../shell/desktop/secrets.ts'
import { hold } from '../../test/held-files.ts'
import { fileName, jsonFile, sealedFields } from '../host/json-file.ts'

test('a file that was damaged, or holds something else, counts as missing until it is written again', () => {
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

test('a file that a virus scanner looks into is written a moment later; one that stays held keeps what it had', () => {
  const path = join(mkdtempSync(join(tmpdir(), 'nivra-')), 'orders.json')
  const file = jsonFile<number>(path)
  hold(path, 5)
  file.write(1)
  expect(file.read()).toBe(1)
  hold(path)
  expect(() => file.write(2)).toThrow('Another program holds it')
  expect(file.read()).toBe(1)
})

test('a file may begin with the mark for Unicode that an editor puts there', () => {
  const path = join(mkdtempSync(join(tmpdir(), 'nivra-')), 'database.json')
  writeFileSync(path, '\ufeff{"user":"अ"}')
  expect(jsonFile(path).read()).toEqual({ user: 'अ' })
})

test('a sealed field opens on this PC alone; where nothing can be sealed it is only wrapped', async () => {
  const keys = [Buffer.alloc(32, 1), Buffer.alloc(32, 2)].map(key => sealedFields(openSecrets(async () => key)))
  const without = sealedFields({ seal: async () => null, unseal: async () => null })
  const [sealed, wrapped] = [await keys[0]!.seal('₹ 5'), await without.seal('₹ 5')]
  expect([sealed.slice(0, 4), wrapped]).toEqual(['enc:', 'b64:4oK5IDU='])
  expect(await Promise.all([keys[0]!.open(sealed), keys[1]!.open(sealed), keys[1]!.open(wrapped), keys[0]!.open('₹ 5'), keys[0]!.open()])).toEqual([
    '₹ 5',
    '',
    '₹ 5',
    '',
    '',
  ])
})

test('names for files neither leave their folder nor meet on a disk that ignores capitals', () => {
  const names = ['getActiveFy:{}', 'getActiveFY:{}', '../NIVRA1', 'a/b', 'NIVRA1'].map(fileName)
  expect(new Set(names.map(name => name.toLowerCase())).size).toBe(5)
  for (const name of names) expect(name).toMatch(/^\w+$/)
})
