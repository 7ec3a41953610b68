// Opens the company's database, and checks what can go wrong on the way.
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openCloud } from '../../core/host/cloud.ts'
import type { Session } from '../../core/host/session.ts'
import { openSecrets } from '../../shell/desktop/secrets.ts'
import { whyTooOld } from '../server/open.ts'
import { ownServer } from '../server/own-server.ts'
import { databaseSettings } from '../server/settings.ts'

test('the password in database.json is sealed from the first start on, and opens on this PC alone', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const path = join(folder, 'database.json')
  const settings = (key: number) =>
    databaseSettings(
      folder,
      openSecrets(async () => Buffer.alloc(32, key)),
    ).onlyCompany
  await expect(settings(1)()).rejects.toThrow(`enter server, database, user and password in ${path}`)
  writeFileSync(path, JSON.stringify({ server: ' books.local:3307', database: 'ravi', user: 'nivra', password: 'Monsoon 26' }))
  const at = { host: 'books.local', port: 3307, database: 'ravi', user: 'nivra', password: 'Monsoon 26', profile: 'first' }
  expect(await settings(1)()).toEqual(at)
  expect(readFileSync(path, 'utf8')).not.toContain('Monsoon')
  expect(await settings(1)()).toEqual(at)
  await expect(settings(2)()).rejects.toThrow('Enter it there again')
})

test('with a mail password that was sealed on another PC letters can’t be sent, but the books open', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const at = { server: 'books.local', database: 'ravi', user: 'nivra', password: 'Monsoon 26' }
  const mail = { server: 'mail.local', user: 'books@nivra.test', password: { sealed: 'b2Y=' }, from: '' }
  writeFileSync(join(folder, 'database.json'), JSON.stringify({ ...at, mail }))
  const settings = databaseSettings(
    folder,
    openSecrets(async () => Buffer.alloc(32, 1)),
  )
  expect([(await settings.onlyCompany()).password, settings.sender()]).toEqual([at.password, mail.user])
  await expect(settings.mail()).rejects.toThrow('Enter it there again')
})

test('letters leave by a mail server that needs no login', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const at = { server: 'books.local', database: 'ravi', user: 'nivra', password: 'Monsoon 26' }
  writeFileSync(join(folder, 'database.json'), JSON.stringify({ ...at, mail: { server: 'mail.local:25', from: 'books@nivra.test' } }))
  const settings = databaseSettings(
    folder,
    openSecrets(async () => Buffer.alloc(32, 1)),
  )
  expect(await settings.mail()).toEqual({ host: 'mail.local', port: 25, user: '', password: '', from: 'books@nivra.test' })
})

test('a save while the database is away says that the database can’t be reached', async () => {
  const gone = Object.assign(new Error('connect'), { code: 'ECONNREFUSED' })
  const { commonApi } = openCloud(
    ownServer(() => Promise.reject(gone)),
    {} as Session,
  )
  expect(await commonApi('generateInvoice_desk')).toEqual({ success: false, message: 'The company’s database can’t be reached. Is its server switched on?' })
})

test.each([
  ['5.7.44', 'MySQL 5.7'],
  ['8.0.36', null],
  ['5.5.5-10.1.48-MariaDB', 'MariaDB 10.1'],
  ['10.11.6-MariaDB-0+deb12u1', null],
])('a database server of version %s is refused with: %s', (version, said) => expect(whyTooOld(version)).toEqual(said && expect.stringContaining(said)))
