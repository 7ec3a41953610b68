import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { recordedDesktop } from '../../shell/desktop/recorded.ts'
import { macServer } from '../../shell/desktop/systems.ts'
import { hold } from '../../test/held-files.ts'
import { openConfig } from '../host/config.ts'
import { openPack } from '../host/pack.ts'

/** A Shop Server folder, and a cloud that publishes packs for it. */
async function aFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const published = new Map<string, Buffer | 'silent'>()
  const asked: string[] = []
  const cloud = createServer(({ url, headers: { range = '' } }, response) => {
    const name = url!.split('/').at(-1)!
    asked.push(name + range)
    const file = published.get(name)
    const from = Number(/\d+/.exec(range)?.[0] ?? 0)
    if (file !== 'silent') response.writeHead(!file ? 404 : from > 0 ? 206 : 200).end(file?.subarray(from))
  })
  await new Promise<void>(done => cloud.listen(0, '127.0.0.1', done))
  onTestFinished(() => {
    cloud.closeAllConnections()
    cloud.close()
    rmSync(folder, { recursive: true, force: true })
  })
  const files = await openConfig({ folder, desktop: recordedDesktop(folder) }, { serverFolder: join(folder, 'shop') }).serverFiles()
  const free = vi.fn(async () => {})
  const system = { ...macServer }
  const pack = openPack({ files, system, free })
  const origin = `http://127.0.0.1:${(cloud.address() as AddressInfo).port}`
  const publish = (version: string, listed: object[]) =>
    published.set(`manifest-${macServer.pack}.json`, Buffer.from(JSON.stringify({ version, files: listed })))
  function publishProgram(version: string) {
    const inner = join(folder, version, 'top')
    mkdirSync(join(inner, 'images'), { recursive: true })
    writeFileSync(join(inner, 'server.js'), version)
    execFileSync('tar', ['-czf', join(folder, 'api.tgz'), '-C', join(folder, version), 'top'])
    const bytes = readFileSync(join(folder, 'api.tgz'))
    published.set('api.tgz', bytes)
    publish(version, [{ name: 'api.tgz', sha256: createHash('sha256').update(bytes).digest('hex').toUpperCase(), extract: 'api', strip: 1 }])
  }
  const install = () => pack.install(origin, () => {})
  const there = () => ({ program: readFileSync(join(files.api, 'server.js'), 'utf8'), images: readdirSync(join(files.api, 'images')) })
  return { files, system, pack, origin, published, asked, free, publish, publishProgram, install, there }
}

test('a new program replaces the old one as a whole, and keeps the files that people have uploaded', async () => {
  const { files, pack, publishProgram, install, there, asked } = await aFolder()
  publishProgram('1')
  expect(await install()).toBe('1')
  writeFileSync(join(files.api, 'images', 'logo.png'), '')
  await install()
  expect(asked.filter(name => name === 'api.tgz')).toHaveLength(1) // it was there
  publishProgram('2')
  await install()
  expect(there()).toEqual({ program: '2', images: ['logo.png'] })

  // The PC was switched off before the new program was in its place, and then before the uploads had moved.
  renameSync(files.api, `${files.api}_old_1`)
  await pack.mend()
  expect(there()).toEqual({ program: '2', images: ['logo.png'] })
  renameSync(files.api, `${files.api}_old_1`)
  mkdirSync(files.api)
  writeFileSync(join(files.api, 'server.js'), '3')
  await pack.mend()
  expect(there()).toEqual({ program: '3', images: ['logo.png'] })
  expect(readdirSync(files.base).filter(name => name.startsWith('api'))).toEqual(['api'])
})

test('when Windows holds new files for a moment, the host works on until the new program is there; when that can’t be put in place, the old one stays', async () => {
  const { files, publishProgram, install, there } = await aFolder()
  publishProgram('1')
  await install()
  publishProgram('2')
  const letGo = hold('api_new', 3)
  let turns = 0
  const works = setInterval(() => turns++, 10)
  await install()
  clearInterval(works)
  expect([there().program, turns > 15]).toEqual(['2', true])
  letGo()
  publishProgram('3')
  hold('api_new', 1, 'ENOSPC')
  await expect(install()).rejects.toThrow()
  expect(there().program).toBe('2')
  await install()
  expect([there().program, readdirSync(files.base).filter(name => name.startsWith('api'))]).toEqual(['3', ['api']])
})

test('a download that was cut off continues where it stopped; for another version it starts again', async () => {
  const { files, published, publishProgram, install, there, asked } = await aFolder()
  mkdirSync(files.downloads, { recursive: true })
  const cutOff = (bytes: Uint8Array) => writeFileSync(join(files.downloads, 'api.tgz.part'), bytes)
  publishProgram('1')
  cutOff((published.get('api.tgz') as Buffer).subarray(0, 50))
  await install()
  publishProgram('2')
  cutOff(Buffer.from('other'))
  await install()
  expect([there().program, asked.filter(name => name.startsWith('api'))]).toEqual(['2', ['api.tgzbytes=50-', 'api.tgzbytes=5-', 'api.tgz']])
})

test('a file that is damaged, or leads out of the folder, is never installed', async () => {
  const { files, published, publish, install, free } = await aFolder()
  await expect(install()).rejects.toThrow(`The Mac Shop Server pack (${macServer.pack}) is not published on the cloud yet`)
  published.set('node', Buffer.from('other'))
  publish('1', [{ name: 'node', sha256: 'ab', dest: 'runtime/node' }])
  await expect(install()).rejects.toThrow('node is damaged (checksum mismatch). Please try again.')
  for (const place of [{ dest: '../node' }, { extract: '/tmp/x' }, { dest: '' }]) {
    publish('1', [{ name: 'node', sha256: 'ab', ...place }])
    await expect(install()).rejects.toThrow('The Shop Server pack is damaged')
  }
  expect([free.mock.calls.length, existsSync(join(files.base, 'runtime')), readdirSync(files.downloads)]).toEqual([0, false, []])
})

test('the runtime is the pack’s program, whatever other single files it has', async () => {
  const { pack, published, publish, install } = await aFolder()
  const sha256 = createHash('sha256').update('it').digest('hex')
  const listed = ['rt/node', 'read-me.txt'].map(dest => ({ name: basename(dest), sha256, dest }))
  for (const { name } of listed) published.set(name, Buffer.from('it'))
  publish('1', listed)
  await install()
  expect(basename(pack.runtime())).toBe('node')
})

test('when a pack doesn’t arrive or can’t be unpacked in time, the Shop Server starts with the one that is there', async () => {
  const { files, system, pack, origin, published, publishProgram, install, there } = await aFolder()
  publishProgram('1')
  await install()
  publishProgram('2')
  published.set('api.tgz', 'silent')
  expect(await pack.update(origin, 200, () => {})).toBeUndefined()
  expect(there().program).toBe('1')
  publishProgram('3')
  system.tar = join(files.base, 'tar')
  writeFileSync(system.tar, '#!/bin/sh\nexec sleep 60', { mode: 0o755 })
  await pack.update(origin, 500, () => {})
  expect(there().program).toBe('1')
  expect(readFileSync(join(files.logs, 'setup.log'), 'utf8').match(/pack update skipped: pack check timed out/g)).toHaveLength(2)
})
