import { execFileSync, spawn } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { cups, openPrinters, windows } from '../desktop/printers.ts'

test('what Windows and CUPS write of their printers is read whole', () => {
  expect(windows.read('0\tOffline\tO\'Neil $x "HP"\r\n1\tNormal\tCounter\r\n0\tError, PaperOut\tBack\r\n0\tTonerLow\tStore\r\n')).toEqual([
    { name: 'O\'Neil $x "HP"', isDefault: false, isReady: false },
    { name: 'Counter', isDefault: true, isReady: true },
    { name: 'Back', isDefault: false, isReady: false },
    { name: 'Store', isDefault: false, isReady: true },
  ])
  const written = `printer Back disabled since Tue Dec 22 19:06:58 2026 -
\tout of paper
\tAlerts: paused
printer Counter now printing Counter-3.  enabled since Tue Dec 22 19:06:58 2026
\tDescription: printer Hall
\tAlerts: none
printer Store is idle.  enabled since Tue Dec 22 19:06:58 2026
\tAlerts: offline-report
system default destination: Counter
`
  expect(cups.read(written)).toEqual([
    { name: 'Back', isDefault: false, isReady: false },
    { name: 'Counter', isDefault: true, isReady: true },
    { name: 'Store', isDefault: false, isReady: false },
  ])
  expect(cups.read('no system default destination\n')).toEqual([])
})

test('those who ask at once share one question; a system that does not answer tells nothing', async () => {
  const asked = { program: process.execPath, args: ['-e', 'console.log(process.hrtime.bigint())'] }
  const read = vi.fn((name: string) => [{ name, isDefault: true, isReady: true }])
  const printers = openPrinters({ list: asked, read, print: async () => {} })
  const [one, other] = await Promise.all([printers.list(), printers.list()])
  expect(one).toBe(other)
  expect(await printers.list(0)).not.toEqual(one)
  expect(read).toHaveBeenCalledTimes(2)
  expect(await openPrinters({ list: { program: 'no-such-program', args: [] }, read, print: async () => {} }).list()).toBe(null)
})

test('a queue that never answers has not printed', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const printed = openPrinters({ ...cups, print: () => new Promise(() => {}) }).print('bill.pdf', 'Counter')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await printed).toBe(false)
})

const admin = '/usr/sbin' // not on everybody's path

/** A print server of the test's own. */
async function cupsServer() {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-cups-'))
  const at = (name: string) => join(folder, name)
  for (const name of ['root', 'state', 'cache', 'spool', 'tmp']) mkdirSync(at(name))
  writeFileSync(
    at('files'),
    `ServerRoot ${at('root')}\nStateDir ${at('state')}\nCacheDir ${at('cache')}\nRequestRoot ${at('spool')}\nTempDir ${at('tmp')}
ErrorLog stderr\nAccessLog ${at('access')}\nPageLog ${at('page')}\nFileDevice Yes\n`,
  )
  writeFileSync(
    at('conf'),
    `Listen ${at('socket')}\nBrowsing No\n<Location />\nAllow all\n</Location>\n<Policy default>\n<Limit All>\nAllow all\n</Limit>\n</Policy>\n`,
  )
  const server = spawn(`${admin}/cupsd`, ['-f', '-c', at('conf'), '-s', at('files')], { stdio: 'ignore' })
  const ended = new Promise(done => server.once('exit', done))
  vi.stubEnv('CUPS_SERVER', at('socket'))
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    server.kill()
    await ended
    rmSync(folder, { recursive: true, force: true })
  })
  await vi.waitUntil(() => existsSync(at('socket')), 10_000)
  return at('spool')
}

const mayServe = existsSync(`${admin}/cupsd`) && existsSync('/usr/bin/lp') && process.getuid?.() === 0

test.skipIf(!mayServe)('a real CUPS queue takes a PDF as it is', async () => {
  const spool = await cupsServer()
  const lpadmin = (...args: string[]) => execFileSync(`${admin}/lpadmin`, args, { stdio: 'ignore' })
  lpadmin('-p', 'Counter', '-E', '-v', 'file:///dev/null', '-m', 'raw')
  lpadmin('-d', 'Counter')
  const printers = openPrinters(cups)
  expect(await printers.list()).toEqual([{ name: 'Counter', isDefault: true, isReady: true }])
  const file = join(spool, '..', '-bill.pdf')
  writeFileSync(file, '%PDF-1.4 bill')
  expect(await printers.print(file, 'Counter')).toBe(true)
  const taken = readdirSync(spool).filter(name => name.startsWith('d'))
  expect(taken.map(name => readFileSync(join(spool, name), 'utf8'))).toEqual(['%PDF-1.4 bill'])
  expect(await printers.print(file, 'Hall')).toBe(false)
})
