import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openPrinters, type Sending, type Sent } from '../desktop/printers.ts'
import { cups, isOffice, printersFromLpstat, type Spooler, trialSpooler } from '../desktop/spoolers.ts'
import { printersFromPowerShell } from '../desktop/windows-spooler.ts'
import { openWorker, Unconfirmed } from '../desktop/worker.ts'

test('printers are read from what Windows and CUPS write about them', () => {
  expect(
    printersFromPowerShell('0\tOffline\tO\'Neil $x "HP"\r\n1\tNormal\tCounter\r\n0\tPaperOut\tBack\r\n0\tPaused\tOffice\r\n0\tTonerLow\tStore\r\n'),
  ).toEqual([
    { name: 'O\'Neil $x "HP"', isDefault: false, isReady: false, isOff: true },
    { name: 'Counter', isDefault: true, isReady: true },
    { name: 'Back', isDefault: false, isReady: false },
    { name: 'Office', isDefault: false, isReady: false },
    { name: 'Store', isDefault: false, isReady: true },
  ])
  const written = `printer Back disabled since Tue Dec 22 19:06:58 2026 -
\tout of paper
\tDescription:
\tAlerts: paused
printer Counter now printing Counter-3.  enabled since Tue Dec 22 19:06:58 2026
\tDescription: printer Hall
\tAlerts: none
\tInterface: /etc/cups/ppd/Counter.ppd
printer Store is idle.  enabled since Tue Dec 22 19:06:58 2026
\tAlerts: offline-report
system default destination: Counter
`
  expect(printersFromLpstat(written)).toEqual([
    { name: 'Back', displayName: 'Back', isDefault: false, isReady: false, isOff: true, takesOnlyStreams: true },
    { name: 'Counter', displayName: 'printer Hall', isDefault: true, isReady: true, takesOnlyStreams: false },
    { name: 'Store', displayName: 'Store', isDefault: false, isReady: false, isOff: true, takesOnlyStreams: true },
  ])
  expect(printersFromLpstat('no system default destination\n')).toEqual([])
})

test.each([
  ['HP LaserJet', 'A4 A5 EnvMonarch 69x95mm 76x127mm 216x356mm', true],
  ['Generic / Text Only', 'A4 Letter', false],
  ['EPSON TM-T82', 'A4 80x297mm', false],
  ['Zebra ZPL Label Printer', 'A4 w90h18 w288h432', false],
  ['Some label printer', '102x152mm', false],
])('%s with the papers %s is an office printer: %s', (name, papers, is) => {
  expect(isOffice({ name, papers: papers.split(' ') })).toBe(is)
})

/** Returns printers whose queue answers each look at a job with the next of these states; then the job has left it. */
function queueThatSays(...said: (string | Error)[]) {
  const jobs: string[] = []
  const spooler: Spooler = {
    list: async () => [],
    print: async () => {},
    driver: async () => ({ name: '', papers: [], paper: 'A4' }),
    queue: async (file, printer) => ({ printer, id: String(jobs.push(file)) }),
    async look() {
      const next = said.shift()
      if (next instanceof Error) throw next
      return next
    },
    stuck: status => `stuck: ${status}`,
    withdraw: async () => {},
  }
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  return { jobs, spooler, ...openPrinters(spooler) }
}

test.each<[string, string[], Sending, Sent['outcome']]>([
  ['gone at the second look', ['Printing'], {}, 'printed'],
  ['out of paper', ['Printing', 'Error, PaperOut'], {}, 'waits'],
  ['said to be offline', ['Offline'], {}, 'waits'],
  ['said to be offline, where that is not believed', ['Offline'], { isTrusted: true }, 'printed'],
  ['stuck for four seconds', Array(16).fill('Spooling'), {}, 'waits'],
  ['of labels, at work', ['Spooling', 'Printing'], { isLong: true }, 'printed'],
  ['of labels, at work without paper', ['Printing, PaperOut'], { isLong: true }, 'waits'],
  ['of labels, slow to begin', Array(39).fill('Spooling'), { isLong: true }, 'printed'],
])('what becomes of a job that is %s', async (_name, said, how, outcome) => {
  const { send } = queueThatSays(...said)
  const sent = send('receipt.bin', 'Counter', how)
  await vi.runAllTimersAsync()
  expect(await sent).toMatchObject({ outcome, ...(outcome === 'waits' && { why: expect.stringMatching(said.at(-1)!), job: { printer: 'Counter', id: '1' } }) })
})

test('a queue gets one job after the other, and other queues do not wait for it; a job that was not confirmed may still be printed', async () => {
  const { send, withdraw, spooler, jobs } = queueThatSays('Printing', 'Printing')
  const sent = [send('1', 'Counter'), send('2', 'Counter'), send('3', 'Kitchen')]
  await vi.advanceTimersByTimeAsync(0)
  expect(jobs).toEqual(['1', '3'])
  await vi.runAllTimersAsync()
  expect((await Promise.all(sent)).map(({ outcome }) => outcome)).toEqual(['printed', 'printed', 'printed'])
  expect(jobs).toEqual(['1', '3', '2'])

  spooler.queue = async () => Promise.reject(new Unconfirmed('Raw print timed out'))
  const unknown = await send('4', 'Counter')
  expect([unknown, await withdraw(unknown)]).toEqual([{ outcome: 'waits', why: 'Raw print timed out' }, 'waits'])
  expect(await send('labels', 'Counter', { isLong: true })).toEqual({ outcome: 'waits', why: expect.stringContaining('did not confirm in time') })
  spooler.queue = async () => Promise.reject(new Error('no such printer'))
  expect(await send('5', 'Counter')).toEqual({ outcome: 'refused', why: 'no such printer' })
})

test('a job that leaves the queue while it is taken back counts as printed', async () => {
  const { withdraw, spooler } = queueThatSays()
  spooler.withdraw = async () => Promise.reject(new Error('too late'))
  const waiting: Sent = { outcome: 'waits', why: '', job: { printer: 'Counter', id: '1' } }
  expect(await withdraw(waiting)).toBe('printed')
  spooler.look = async () => 'Printing'
  expect(await withdraw(waiting)).toBe('waits')
})

test('requests at the same time share one answer; without an answer of the system the printers are unknown', async () => {
  const { spooler } = queueThatSays()
  vi.useRealTimers()
  const list = vi.spyOn(spooler, 'list').mockImplementation(async () => [{ name: String(Math.random()), isDefault: true, isReady: true }])
  const printers = openPrinters(spooler)
  const [one, other] = await Promise.all([printers.list(), printers.list()])
  expect(one).toBe(other)
  expect(await printers.list(0)).not.toEqual(one)
  expect(list).toHaveBeenCalledTimes(2)
  list.mockRejectedValue(new Error('no such program'))
  expect(await openPrinters(spooler).list()).toBe(null)
})

test('a file that a queue never confirms counts as not printed', async () => {
  const { spooler } = queueThatSays()
  spooler.print = () => new Promise(() => {})
  const printed = openPrinters(spooler).print('bill.pdf', 'Counter')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await printed).toBe(false)
})

/** A program that answers as that of Windows does; "die" ends it without a word, "warn" is answered by a warning. */
const worker = `let asked = 0
require('readline').createInterface({ input: process.stdin }).on('line', line => {
  const { do: what } = JSON.parse(line)
  if (what === 'die') process.exit(1)
  if (what === 'warn') return console.log('WARNING: no paper')
  console.log(JSON.stringify(what === 'fail' ? { error: 'no paper' } : { value: what + ' ' + asked++ }))
})`

test('one program answers all questions in turn; when it dies, its question stays unconfirmed, and a new program answers the next', async () => {
  const manners = { idleMs: 200, lateMessage: 'late', endedMessage: 'stopped', unclearMessage: 'unclear' }
  const { ask } = openWorker({ program: process.execPath, args: ['-e', worker] }, manners)
  expect(await Promise.all(['नमक', '2'].map(what => ask({ do: what }, 5000)))).toEqual(['नमक 1', '2 2'])
  await expect(ask({ do: 'fail' }, 5000)).rejects.toThrow('no paper')
  await expect(ask({ do: 'die' }, 5000)).rejects.toThrow(Unconfirmed)
  await expect(ask({ do: 'warn' }, 5000)).rejects.toThrow(new Unconfirmed('unclear'))
  expect(await ask({ do: 'again' }, 5000)).toBe('again 1')
  await new Promise(done => setTimeout(done, 400))
  expect(await ask({ do: 'after a rest' }, 5000)).toBe('after a rest 1')
  await expect(openWorker({ program: 'no-such-program', args: [] }, { idleMs: 1, lateMessage: '', endedMessage: '' }).ask({}, 5000)).rejects.not.toThrow(
    Unconfirmed,
  )
})

const admin = '/usr/sbin' // not on everybody's path

/** Starts a print server for the test alone. */
async function cupsServer() {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-cups-'))
  chmodSync(folder, 0o755) // what prints is another user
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
  vi.stubEnv('CUPS_SERVERROOT', at('root'))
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

/** Stands for an office printer that takes PDFs as they are. */
const driver = `*PPD-Adobe: "4.3"
*FormatVersion: "4.3"
*FileVersion: "1.0"
*LanguageVersion: English
*LanguageEncoding: ISOLatin1
*PCFileName: "OFFICE.PPD"
*Manufacturer: "Office"
*Product: "(Office)"
*ModelName: "Office"
*ShortNickName: "Office"
*NickName: "Office"
*PSVersion: "(3010.000) 0"
*cupsFilter: "application/pdf 0 -"
*OpenUI *PageSize/Media Size: PickOne
*DefaultPageSize: A5
*PageSize A4/A4: "<</PageSize[595 842]>>setpagedevice"
*PageSize A5/A5: "<</PageSize[420 595]>>setpagedevice"
*CloseUI: *PageSize
`

test.skipIf(!mayServe)('on real CUPS queues a PDF and a stream arrive unchanged, and a job that no printer takes is withdrawn', async () => {
  const spool = await cupsServer()
  const received: string[] = []
  const printer = createServer({ allowHalfOpen: true }, job => job.on('data', bytes => received.push(String(bytes)))).listen(0, '127.0.0.1') // never hangs up
  onTestFinished(() => void printer.close())
  await once(printer, 'listening')
  const { port } = printer.address() as AddressInfo
  const lpadmin = (...args: string[]) => execFileSync(`${admin}/lpadmin`, args, { stdio: 'ignore' })
  lpadmin('-p', 'Counter', '-E', '-v', `socket://127.0.0.1:${port}`, '-m', 'raw')
  lpadmin('-p', 'Unplugged', '-E', '-v', 'socket://127.0.0.1:1', '-m', 'raw')
  writeFileSync(join(spool, '..', 'office.ppd'), driver)
  lpadmin('-p', 'Office', '-E', '-v', `socket://127.0.0.1:${port}`, '-P', join(spool, '..', 'office.ppd'))
  lpadmin('-d', 'Counter')
  const printers = openPrinters(cups)
  expect(await printers.list()).toMatchObject([
    { name: 'Counter', isDefault: true, isReady: true, takesOnlyStreams: true },
    { name: 'Office', takesOnlyStreams: false },
    { name: 'Unplugged', isDefault: false },
  ])
  const file = join(spool, '..', '-bill')
  writeFileSync(file, '\x1b@ bill')
  const [counter, unplugged] = await Promise.all(['Counter', 'Unplugged'].map(name => printers.send(file, name)))
  expect([counter, received]).toEqual([{ outcome: 'printed' }, ['\x1b@ bill']])
  expect(unplugged).toMatchObject({ outcome: 'waits', job: { id: expect.stringMatching(/^Unplugged-\d+$/) } })
  expect(await printers.withdraw(unplugged!)).toBe('refused')
  expect(await printers.print(file, 'Counter')).toBe(false) // it would print the file's code

  expect(await printers.send(file, 'Office')).toMatchObject({ outcome: 'refused' }) // it would print pages of text
  expect(await cups.driver('Office')).toEqual({ name: 'Office', papers: ['A4', 'A5'], paper: 'A5' })
  writeFileSync(file, '%PDF-1.4 bill')
  expect(await printers.print(file, 'Office')).toBe(true)
  await vi.waitUntil(() => received.length > 1, 5000)
  expect(received[1]).toBe('%PDF-1.4 bill')
})

test('a folder stands for three printers and keeps what each has printed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-jobs-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const printers = openPrinters(trialSpooler(join(folder, 'jobs')))
  writeFileSync(join(folder, 'bill.pdf'), '%PDF')
  const outcomes = await Promise.all(['Office', 'Receipt', 'Label'].map(async name => (await printers.send(join(folder, 'bill.pdf'), name)).outcome))
  expect(outcomes).toEqual(['refused', 'printed', 'printed'])
  expect(await printers.print(join(folder, 'bill.pdf'), 'Office')).toBe(true)
  expect(await printers.print(join(folder, 'bill.pdf'), '../../Office').catch(() => false)).toBe(false)
  expect(readdirSync(join(folder, 'jobs')).toSorted()).toEqual(['1 Receipt.bin', '2 Label.bin', '3 Office.pdf'])
})
