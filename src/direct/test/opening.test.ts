// What stands between a PC and the company's database.
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openSecrets } from '../../shell/desktop/secrets.ts'
import { tooOld } from '../server/open.ts'
import { databaseSettings } from '../server/settings.ts'

test('the password in database.json is sealed from the first start on, and opens on this PC alone', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const path = join(folder, 'database.json')
  const settings = (key: number) =>
    databaseSettings(
      folder,
      openSecrets(async () => Buffer.alloc(32, key)),
    ).own
  await expect(settings(1)()).rejects.toThrow(`enter server, database, user and password in ${path}`)
  writeFileSync(path, JSON.stringify({ server: ' books.local:3307', database: 'ravi', user: 'nivra', password: 'Monsoon 26' }))
  const at = { host: 'books.local', port: 3307, database: 'ravi', user: 'nivra', password: 'Monsoon 26', profile: 'first' }
  expect(await settings(1)()).toEqual(at)
  expect(readFileSync(path, 'utf8')).not.toContain('Monsoon')
  expect(await settings(1)()).toEqual(at)
  await expect(settings(2)()).rejects.toThrow('Enter it there again')
})

test.each([
  ['5.7.44', 'MySQL 5.7'],
  ['8.0.36', null],
  ['5.5.5-10.1.48-MariaDB', 'MariaDB 10.1'],
  ['10.11.6-MariaDB-0+deb12u1', null],
])('a server of version %s: too old is %s', (version, said) => expect(tooOld(version)).toEqual(said && expect.stringContaining(said)))
