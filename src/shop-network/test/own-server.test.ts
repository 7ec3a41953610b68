import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { expect, inject, onTestFinished, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { openTill } from '../../../practice-cloud/test/till.ts'
import { aServerPc } from './a-shop.ts'

const sale = { party: 1001, lines: [[1, 1, 100, 18]] as [number, number, number, number][], cash: 118 }

test('a shop goes on without the internet, and afterwards it and the cloud have the same books', async () => {
  const { cloud, server, config, shopPlace, setUp, openCounter, faults, open } = await aServerPc()
  expect(await setUp()).toMatchObject({ pct: 100, error: '' })
  const counter = await openCounter()
  const inCloud = async (number: string) => (await cloud.books().query('SELECT id FROM bill_mas WHERE inv_num = ?', number)).length

  const first = await counter.sell(sale)
  await expect.poll(() => inCloud(first.number)).toBe(1)

  cloud.shops.internet(false)
  const second = await counter.sell(sale)
  expect([second.id, await inCloud(second.number)]).toEqual([first.id + 1, 0])
  await counter.ask('login_desk', { email_id: 'asha@nivra.test', password: 'nivra123' })
  expect(await server.localStatus()).toMatchObject({ phase: 'live', online: false, offline_otps: [{ to: 'asha@nivra.test' }] })

  cloud.shops.internet(true)
  await expect.poll(() => server.localStatus()).toMatchObject({ online: true, pending_up: 0 })
  expect(await inCloud(second.number)).toBe(1)
  expect([await disagreements(cloud.books()), await faults()]).toEqual([[], []])

  const atHome = await openTill({ near: { cloud, base: cloud.base, headers: {} } })
  expect(await atHome.ask('shopStatus_desk')).not.toHaveProperty('data.token') // with it any user could pass for the Shop Server
  await atHome.sell(sale) // passed on to the Shop Server, whose numbers go on
  expect(await counter.sell(sale)).toMatchObject({ id: second.id + 2 })

  // The cloud takes over although the Shop Server is on, so both go on saving. The cloud's books hold, and the user is told what they lack.
  cloud.shops.internet(false)
  const lost = await counter.sell(sale)
  expect(await atHome.ask('saveStockSales_desk', { data: { prod_id: 1, qty: 1, date: '2026-12-01' } })).toMatchObject({ status: 423 })
  expect(await atHome.ask('shopTakeover_desk')).toMatchObject({ success: true })
  await atHome.sell({ ...sale, cash: 0 })
  cloud.shops.internet(true)
  await expect.poll(() => server.localStatus()).toMatchObject({ phase: 'live', online: true, pending_up: 0 })
  const { failures } = (await server.localStatus())!
  expect(failures).toMatchObject([{ where: 'cloud', table: 'bill_mas', pk: lost.id, error: expect.stringContaining(lost.number) }])
  expect([await disagreements(cloud.books()), await faults()]).toEqual([[], []])

  expect(existsSync(await server.backup())).toBe(true)
  config.become({ mode: 'server', since: '', auto_handover: true })
  await server.end()
  expect(cloud.shops.stateOf('NIVRA1')).toMatchObject({ status: 3, connected: false })
  const late = await atHome.sell(sale)

  cloud.shops.internet(false)
  const next = open()
  // Database and program both end at their first start.
  const others = [config.ports.db, config.ports.api].map(port => createServer(caller => caller.destroy()).listen(port))
  const started = next.server.start()
  const failedStarts = () => readFileSync(join(shopPlace.serverFolder, 'logs', 'setup.log'), 'utf8').split('start failed').length - 1
  for (const [at, other] of others.entries()) {
    await expect.poll(failedStarts).toBe(at + 1)
    other.close()
  }
  await started
  expect(next.server.progress()).toMatchObject({ running: false, step: 'pack', pct: 0, msg: 'Checking the Shop Server pack…' })
  expect(await counter.ask('login_desk', { email_id: 'asha@nivra.test', password: 'nivra123' })).toMatchObject({ success: true })
  expect(await counter.ask('saveStockSales_desk', { data: { prod_id: 1, qty: 1, date: '2026-12-01' } })).toMatchObject({ status: 423 })
  cloud.shops.internet(true)
  await expect.poll(() => next.server.localStatus()).toMatchObject({ phase: 'live', pending_up: 0 })
  expect(await counter.sell(sale)).toMatchObject({ id: late.id + 1 })
  expect(await next.server.retire()).toEqual({ lost: 0 })
  expect([next.config.role(), next.server.isRunning(), cloud.shops.stateOf('NIVRA1').status]).toEqual([{ mode: 'standalone' }, false, 0])
  expect([await disagreements(cloud.books()), await faults()]).toEqual([[], []])
})

test('a PC to which only the user’s files were moved can stop being the Shop Server', async () => {
  const { config, server } = await aServerPc()
  config.become({ mode: 'server', since: '' })
  await server.start()
  expect([await server.retire(), config.role()]).toEqual([{ lost: 0 }, { mode: 'standalone' }])
})

test('a setup whose program dies during the copy ends with an error, and the next one works', async () => {
  const { server, shopPlace, setUp } = await aServerPc()
  const setup = setUp()
  await expect.poll(() => server.progress().step, { interval: 20, timeout: 20_000 }).toBe('copy')
  process.kill(Number(readFileSync(join(shopPlace.serverFolder, 'program.pid'), 'utf8')), 'SIGKILL')
  expect(await setup).toMatchObject({ step: 'copy', error: expect.stringContaining('does not answer') })
  expect(await setUp()).toMatchObject({ pct: 100, error: '' })
})

test('a database of another program that has the port keeps its own passwords', async () => {
  const { folder, config, setUp } = await aServerPc()
  const [data, options] = [join(folder, 'other'), join(folder, 'other.ini')]
  mkdirSync(join(data, 'mysql'), { recursive: true })
  writeFileSync(options, `datadir=${data}\nport=${config.ports.db}\n`)
  const other = spawn(process.execPath, [inject('shopProgram'), 'server', `--defaults-file=${options}`])
  onTestFinished(() => void other.kill())
  expect((await setUp()).error).toContain('The local database did not start')
  expect(existsSync(join(data, 'mysql', 'users.json'))).toBe(false)
})
