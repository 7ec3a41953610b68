import { expect, test, vi } from 'vitest'
import { discover, health, pair, postJson } from '../host/link.ts'
import { tokenHeader } from '../host/pair-server.ts'
import { aShopServer } from './a-shop-server.ts'

test('a PC finds the Shop Server and joins it with a code, which then no other PC can use', async () => {
  const { config, pairing, state } = await aShopServer()
  expect(await discover(config, 200)).toEqual([expect.objectContaining({ ip: '127.0.0.1', secure_code: 'NIVRA1' })])

  const { code } = pairing.pairCode()
  expect(await pair(config, '127.0.0.1', ` ${code} `, 'NIVRA2')).toEqual({
    success: false,
    message: 'This Shop Server belongs to company NIVRA1, but this PC is logged in to NIVRA2.',
  })
  expect(config.role().mode).toBe('standalone')
  expect(await pair(config, '127.0.0.1', code, 'NIVRA1')).toEqual({ success: false, message: 'Wrong pairing code.' })
  expect(await pair(config, '127.0.0.1', pairing.pairCode().code, 'nivra1')).toMatchObject({ success: true, secure_code: 'NIVRA1' })

  const role = config.role()
  if (role.mode !== 'sub' || !role.sub) throw new Error('Not paired')
  expect(role.sub.token).toMatch(/^enc:/)
  const token = await config.sealed.open(role.sub.token)
  const found = await health(role.sub, token)
  expect(found).toMatchObject({ ok: true, status: { phase: 'live' } })
  expect(JSON.stringify(found)).not.toContain('123456') // one-time passwords stay on the Shop Server
  state.status = { phase: 'reset' }
  expect(await health(role.sub, token)).toMatchObject({ ok: false, lastError: 'no longer the Shop Server' })
  state.status = null
  expect(await health(role.sub, token)).toMatchObject({ ok: false, lastError: 'Shop Server program not running' })
  for (const { id } of pairing.devices()) pairing.removeDevice(id)
  expect(await health(role.sub, token)).toMatchObject({ ok: false, lastError: 'not paired' })
})

test('after five wrong codes no PC can be paired for five minutes; web pages and unknown tokens get no answer', async () => {
  const { config, pairing } = await aShopServer()
  const at = `http://127.0.0.1:${config.ports.pair}`
  const tried = () => pair(config, '127.0.0.1', pairing.pairCode().code, null)
  for (let wrong = 0; wrong < 5; wrong++) await pair(config, '127.0.0.1', '000000', null)
  expect(await tried()).toEqual({ success: false, message: 'Too many wrong codes. Try again in a few minutes.' })
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 60_000 })
  expect(await tried()).toMatchObject({ success: true })
  vi.useRealTimers()
  const statuses = [
    fetch(`${at}/ping`),
    fetch(`${at}/ping?a`),
    fetch(`${at}/pair`),
    fetch(`${at}/ping`, { headers: { origin: 'https://shop.example' } }),
    fetch(`${at}/status`, { method: 'POST', headers: { [tokenHeader]: 'constructor' } }),
  ]
  expect((await Promise.all(statuses)).map(({ status }) => status)).toEqual([200, 404, 404, 403, 401])
  await expect(postJson(`http://127.0.0.1:${config.ports.api}/api/missing`, {}, {}, 500)).resolves.toEqual({})
})
