import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { recordedDesktop } from '../../shell/desktop/recorded.ts'
import type { ConsoleKind } from '../../toolkit/rules/consoles.ts'
import { openCloud } from '../host/cloud.ts'
import { openConsoles } from '../host/consoles.ts'
import { openSession } from '../host/session.ts'

const people = { support: 'support@nivra.test', auditor: 'farid@nivra.test', owner: 'dev@nivra.test' }
const openings = { support: 'support_openTenant', auditor: 'auditor_openClient', owner: 'owner_openClient' }

/** A PC that can be started again and again. */
async function pc() {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const server = await practiceCloud()
  const desktop = recordedDesktop(folder)
  const shown: string[] = []
  const windows = { alone: async () => {}, mayLeave: async () => true, show: async (page: string) => shown.push(page) > 0 } as never
  onTestFinished(async () => {
    await server.close()
    rmSync(folder, { recursive: true, force: true })
  })
  const asked = (endpoint: string) => server.log.filter(entry => entry.endpoint === endpoint).length
  return {
    server,
    desktop,
    shown,
    asked,
    file: join(folder, 'consoles.sealed'),
    async start() {
      const session = openSession(folder)
      const cloud = openCloud(server.base, session)
      const consoles = openConsoles({ folder, session, cloud, desktop, windows })
      await consoles.restore()
      const signIn = async (mode: ConsoleKind) => {
        const { challenge } = await cloud.commonApi(`${mode}_login`, { email_id: people[mode], password: 'nivra123' })
        return consoles.verify(mode, { challenge: challenge as string, otp: '123456' })
      }
      const open = (mode: ConsoleKind, code: string) => consoles.open(mode, openings[mode], code)
      return { session, consoles, signIn, open }
    },
  }
}

test('a session and its client outlive a restart, in a file that nobody else reads', async () => {
  const { start, file, server, shown } = await pc()
  const before = await start()
  expect([await before.signIn('auditor'), before.consoles.page()]).toMatchObject([{ success: true, name: 'Farid Khan' }, 'auditor'])
  expect(await before.open('auditor', 'NIVRA2')).toEqual({ success: true })
  const { token } = before.consoles.sessionOf('auditor')!
  await before.consoles.saved()
  before.session.close()
  expect(readFileSync(file).includes(token)).toBe(false)

  const after = await start()
  expect(after.session.getClient()).toEqual({ secure_code: 'NIVRA2', org_name: 'Green Valley Stores', mode: 'auditor' })
  const key = 'SELECT desk_auth_key FROM user_mas WHERE id = 6'
  const then = await server.books('NIVRA2').query(key)
  expect(await after.consoles.leave()).toEqual({ success: true, console: true })
  expect([after.session.checkLocalLogin(), after.session.getClient(), shown]).toEqual([false, null, ['auditor']])
  expect(await server.books('NIVRA2').query(key)).toEqual(then) // whoever else works there with this login stays
  after.session.close()
})

test.each([
  ['is silent', 'silent', true],
  ['refuses the session', 401, false],
] as const)('a client stays closed when the server %s at the start', async (_, fault, survives) => {
  const { start, server, file } = await pc()
  const before = await start()
  await before.signIn('owner')
  await before.open('owner', 'NIVRA1')
  await before.consoles.saved()
  before.session.close()
  server.misbehave('owner_me', fault)
  const begun = Date.now()
  const { session, consoles } = await start()
  expect(Date.now() - begun).toBeLessThan(3000)
  expect([session.checkLocalLogin(), session.getClient(), session.getSecureCode()]).toEqual([false, null, 'NIVRA1'])
  expect([consoles.page(), existsSync(file)]).toEqual([survives ? 'owner' : undefined, survives])
  session.close()
})

test('where the PC keeps no secrets, a session ends with Nivra', async () => {
  const { start, desktop, file } = await pc()
  desktop.secrets.seal = desktop.secrets.unseal = async () => null
  const before = await start()
  await before.signIn('support')
  before.session.close()
  expect(existsSync(file)).toBe(false)
  const { session, consoles } = await start()
  expect(consoles.page()).toBeUndefined()
  session.close()
})

test('without a session nothing is sent, a refused one ends, and the next user sees nothing of the former one’s clients', async () => {
  const { start, server, asked } = await pc()
  const { session, consoles, signIn, open } = await start()
  expect(await open('support', 'NIVRA1')).toMatchObject({ success: false, message: 'Session expired' })
  expect(asked('support_openTenant')).toBe(0)

  await signIn('auditor')
  const clients = (refresh: boolean) => consoles.clients('auditor', 'auditor_listClients', refresh)
  await clients(false)
  await clients(false)
  expect(asked('auditor_listClients')).toBe(1)
  await signIn('auditor')
  await clients(false)
  expect(asked('auditor_listClients')).toBe(2)

  // The list is nothing to go by: the server decides at each opening.
  await server.books('NIVRA2').update('user_mas', { id: 6 }, { user_type: 3 })
  expect(await open('auditor', 'NIVRA2')).toMatchObject({ success: false, message: 'You have no access to this company' })
  await server.books('NIVRA1').update('user_type_mas', { id: 10 }, { locked: 1 })
  expect(await open('auditor', 'NIVRA1')).toEqual({ success: false, message: 'Login has been locked by your customer', locked: true })

  server.misbehave('auditor_openClient', { status: 200, success: true, data: {} })
  expect(await open('auditor', 'NIVRA2')).toMatchObject({ success: false, message: 'Could not open client' })

  // A token of one console is worth nothing at another, nor is a one-time password for another purpose.
  const { token } = consoles.sessionOf('auditor')!
  const ask = async (endpoint: string, fields: object) => (await fetch(server.base + endpoint, { method: 'POST', body: JSON.stringify(fields) })).json()
  expect(await ask('support_listTenants', { support_token: token, auditor_token: token })).toMatchObject({ status: 401 })
  const { challenge } = await ask('auditor_forgotSendOtp', { email_id: people.auditor })
  expect(await consoles.verify('auditor', { challenge, otp: '123456' })).toMatchObject({ success: false })

  server.misbehave('auditor_listClients', { status: 401, success: false, message: 'Logged in elsewhere' })
  expect([await clients(true), consoles.sessionOf('auditor'), session.getClient()]).toMatchObject([{ status: 401, message: 'Logged in elsewhere' }, null, null])
  session.close()
})

test('an ordinary login over an open client is the user’s own', async () => {
  const { start } = await pc()
  const { session, signIn, open, consoles } = await start()
  await signIn('support')
  await open('support', 'NIVRA1')
  session.login({ user_id: 2, user_type: 2, desk_auth_key: 'own' })
  expect([session.getClient(), await consoles.leave()]).toEqual([null, { success: false }])
  session.leaveClient()
  expect(session.getUserDetails()?.desk_auth_key).toBe('own')
  session.close()
})

test('what the server says of a login is written for that login only', async () => {
  const { start } = await pc()
  const { session } = await start()
  session.setSecureCode('NIVRA1')
  const [asha, dev] = [1, 4].map(user_id => ({ user_id, user_type: user_id, desk_auth_key: `key-${user_id}` })) as [never, never]
  session.login(dev)
  session.refresh({ ...(asha as object), secure_code: 'NIVRA1' } as never, { ...(asha as object), stat: 1 } as never)
  expect(session.getUserDetails()).toEqual(dev)
  session.refresh({ ...(dev as object), secure_code: 'NIVRA1' } as never, { ...(dev as object), stat: 0 } as never)
  expect(session.checkLocalLogin()).toBe(false)
  session.close()
})
