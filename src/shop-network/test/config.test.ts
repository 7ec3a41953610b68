import { once } from 'node:events'
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openSession } from '../../core/host/session.ts'
import { recordedDesktop } from '../../shell/desktop/recorded.ts'
import { isPrivate } from '../../test/system.ts'
import { openConfig } from '../host/config.ts'
import { openStanding } from '../host/standing.ts'

function aFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

test('a PC whose role is damaged or unknown in its file is standalone', () => {
  const folder = aFolder()
  for (const [text, mode] of [
    ['{"mode":"sub"}', 'sub'],
    ['{"mode":"standalone","sub":{}}', 'standalone'],
    ['{"mode":"ser', 'standalone'],
    ['{}', 'standalone'],
  ]) {
    writeFileSync(join(folder, 'shop-network.json'), text!)
    expect(openConfig({ folder, desktop: recordedDesktop(folder) }).role().mode).toBe(mode)
  }
})

test('a PC whose saved connection has lost its token and company works with the cloud', () => {
  const folder = aFolder()
  writeFileSync(join(folder, 'shop-network.json'), '{ "mode": "sub", "sub": { "ip": "127.0.0.1", "api_port": null } }')
  const config = openConfig({ folder, desktop: recordedDesktop(folder) })
  expect(config.role(), 'and the usual ports').toMatchObject({ sub: { api_port: 47821, pair_port: 47822 } })
  const session = openSession(folder)
  onTestFinished(session.close)
  expect(openStanding({ session, tell() {} }, 'https://cloud.test/', config).ways.to('NIVRA1').base).toBe('https://cloud.test/')
})

test('the Shop Server’s files are in a folder where nobody else can read or replace them', async () => {
  const folder = aFolder()
  const baseIn = async (place: string, mode: number) => {
    mkdirSync(join(folder, place))
    chmodSync(join(folder, place), mode)
    const { base } = await openConfig({ folder, desktop: recordedDesktop(folder) }, { serverFolder: join(folder, place, 'server') }).serverFiles()
    expect(isPrivate(base)).toBe(true)
    return base
  }
  expect(await baseIn('own', 0o755)).toBe(join(folder, 'own', 'server'))
  expect(await baseIn('all', 0o777)).toBe(join(folder, 'ShopServer'))
})

test('a bill is printed with its logo while the internet is down', async () => {
  const site = createServer((_, response) => response.writeHead(200, { 'content-type': 'image/png' }).end('logo'))
  await new Promise<void>(done => site.listen(0, '127.0.0.1', done))
  const address = `http://127.0.0.1:${(site.address() as AddressInfo).port}/logo.png`
  const folder = aFolder()
  /** Nivra, as it starts. */
  async function logo(copies = folder) {
    vi.resetModules()
    const { keepCopies, pictureAt } = await import('../../print/host/pictures.ts')
    keepCopies(copies)
    return pictureAt(address)
  }
  const unkept = await logo('/dev/null/full')
  const first = await logo()
  site.closeAllConnections()
  await new Promise(done => site.close(done))
  expect([unkept, first, await logo()], 'also where no copy can be kept').toEqual(Array(3).fill('data:image/png;base64,bG9nbw=='))
})

test('a bill doesn’t wait long for a logo on a slow line, and the next bill has it', async () => {
  let arrives = () => {}
  const site = createServer((_, response) => void (arrives = () => void response.writeHead(200, { 'content-type': 'image/png' }).end('logo')))
  const asked = once(site, 'request')
  await new Promise<void>(done => site.listen(0, '127.0.0.1', done))
  onTestFinished(() => void site.close().closeAllConnections())
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.resetModules()
  const { nothing, pictureAt } = await import('../../print/host/pictures.ts')
  const logo = () => pictureAt(`http://127.0.0.1:${(site.address() as AddressInfo).port}/logo.png`)
  const first = logo()
  await asked
  vi.advanceTimersByTime(3000)
  expect(await first).toBe(nothing)
  arrives()
  await expect.poll(logo).toBe('data:image/png;base64,bG9nbw==')
})
