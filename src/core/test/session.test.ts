import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, onTestFinished, test } from 'vitest'
import { openSession } from '../host/session.ts'

function folder() {
  const made = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(made, { recursive: true, force: true }))
  return made
}
const asha = { user_id: 1, user_type: 1, desk_auth_key: 'a' }
const bharat = { user_id: 2, user_type: 2, desk_auth_key: 'b' }

test('a PC belongs to one company and one user at a time', () => {
  const place = folder()
  const session = openSession(place)
  expect([session.checkLocalLogin(), session.getSecureCode(), session.getUserDetails()]).toEqual([false, null, null])
  let changes = 0
  session.onChange(() => changes++)
  session.setSecureCode('SHOP01')
  session.setSecureCode('NIVRA1')
  session.login(asha)
  session.login(bharat)
  expect([session.getSecureCode(), session.getUserDetails(), changes]).toEqual(['NIVRA1', bharat, 4])
  session.logout()
  session.close()
  expect(session.checkLocalLogin()).toBe(false) // it can't be read now
  const store = new Database(join(place, 'database/local1.db'))
  expect(store.prepare('SELECT * FROM user_mas').all()).toEqual([{ ...bharat, db_name: 'NIVRA1', login_stat: 0 }])
  store.close()
})

test('once the server has told the login anew, a store with several users has only this one', () => {
  const place = folder()
  const session = openSession(place)
  session.setSecureCode('NIVRA1')
  session.login(asha)
  const store = new Database(join(place, 'database/local1.db'))
  store.exec("INSERT INTO user_mas VALUES (7, 1, 'old', 'NIVRA1', 0)")
  session.refresh({ ...asha, secure_code: 'NIVRA1' }, { ...asha, user_type: 3, stat: 1 })
  expect(store.prepare('SELECT * FROM user_mas').all()).toEqual([{ ...asha, user_type: 3, db_name: 'NIVRA1', login_stat: 1 }])
  store.close()
  session.close()
})

test('leaving a client that a console opened ends its login and keeps the company code', () => {
  const session = openSession(folder())
  session.enterClient(asha, { secure_code: 'CLIENT', org_name: 'Client', mode: 'auditor' })
  expect([session.getUserDetails(), session.getClient()?.secure_code]).toEqual([asha, 'CLIENT'])
  session.leaveClient()
  expect([session.checkLocalLogin(), session.getClient(), session.getSecureCode()]).toEqual([false, null, 'CLIENT'])
  session.setSecureCode('NIVRA1')
  session.login(bharat)
  session.leaveClient()
  expect(session.getUserDetails()).toEqual(bharat)
  session.close()
})

test('a damaged store is kept beside a new one', () => {
  const place = folder()
  mkdirSync(join(place, 'database'))
  writeFileSync(join(place, 'database/local1.db'), 'half of something'.repeat(400))
  const session = openSession(place)
  session.setSecureCode('NIVRA1')
  expect(session.getSecureCode()).toBe('NIVRA1')
  expect(readFileSync(session.keptAs!, 'utf8')).toMatch(/^half of something/)
  session.close()
  const again = openSession(place)
  expect([again.keptAs, again.getSecureCode()]).toEqual([null, 'NIVRA1'])
  again.close()
})

test('a store that only cannot be opened now is left alone, and the user can log in until Nivra closes', () => {
  const place = folder()
  mkdirSync(join(place, 'database/local1.db'), { recursive: true })
  const session = openSession(place)
  expect([session.checkLocalLogin(), session.getSecureCode()]).toEqual([false, null])
  session.setSecureCode('NIVRA1')
  session.login(asha)
  expect([session.getUserDetails(), session.getSecureCode()]).toEqual([asha, 'NIVRA1'])
  session.close()
  expect(readdirSync(join(place, 'database'))).toEqual(['local1.db'])
})
