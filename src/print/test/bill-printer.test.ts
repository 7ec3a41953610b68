/*
 * Runs openBillPrinter against recorded printers and checks where a bill ends up and what the user
 * is asked on the way. In most cases print sets up a temporary folder, prints one bill and gives
 * back the printer's name, the questions and a reader for the saved choice. The last test goes
 * through openPrinters instead. Where waiting matters, the clock is faked and the test moves it.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Host } from '../../core/host/host.ts'
import { openPrinters, type Printer } from '../../shell/desktop/printers.ts'
import { recordedPrinters } from '../../shell/desktop/recorded.ts'
import type { Spooler } from '../../shell/desktop/spoolers.ts'
import { openBillPrinter } from '../host/bill-printer.ts'

const printer = (name: string, { isDefault = false, isReady = true } = {}): Printer => ({ name, isDefault, isReady })

interface Counter {
  printers: Printer[]
  saved?: string
  refuses?: string[]
  /** The system doesn't say which printers there are. */
  isSilent?: true
  /** The user's answers, question by question; after these they open the PDF. */
  answers?: { printerName: string; remember?: boolean }[]
}

async function print({ printers: installed, saved, refuses = [], isSilent, answers = [] }: Counter) {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const config = join(folder, 'bill-printer-config.json')
  // Without a saved name there is no config file at all, so kept can only read one that the
  // printing itself has written.
  if (saved) writeFileSync(config, JSON.stringify({ printerName: saved }))
  writeFileSync(join(folder, 'bill.pdf'), '%PDF')
  const printers = recordedPrinters()
  printers.installed.push(...installed)
  for (const name of refuses) printers.refuses.add(name)
  // Null is not the same answer as an empty list. Just the list is replaced, so printing and
  // refusing still work as recorded.
  if (isSilent) Object.assign(printers, { list: async () => null })
  const consult = vi.fn(async (_name: string, _question: object) => answers.shift() ?? null)
  const { printDirectWithFallback } = openBillPrinter({ folder, printers, windows: { consult } as unknown as Host['windows'] })
  const printedOn = await printDirectWithFallback(name => printers.print(join(folder, 'bill.pdf'), name))
  return {
    at: printedOn ?? false,
    asked: consult.mock.calls.map(([, question]) => question),
    kept: () => JSON.parse(readFileSync(config, 'utf8')),
  }
}

const [counter, store] = [printer('Counter'), printer('Store')]
const pdf = printer('Microsoft Print to PDF', { isDefault: true })
/**
 * The PDF printer is left out of the question even where it is installed and the default, and
 * failed stays empty because no printer has refused.
 */
const question = { printers: ['Counter', 'Store'], failed: '', preselect: 'Counter' }

// Each row holds the name, the given counter, the expected printer or false, and the expected
// questions. In the last one Store refuses, the user picks Store again and it refuses again; the
// second answer, Counter, is left unused, so the result is false after one question.
test.each<[string, Counter, string | false, object[]]>([
  [
    'a printer that was chosen for good is trusted, also when it reports an error',
    { printers: [counter, printer('Store', { isReady: false })], saved: 'Store' },
    'Store',
    [],
  ],
  ['when the chosen one is gone, the default printer is used', { printers: [counter, printer('Store', { isDefault: true })], saved: 'Old' }, 'Store', []],
  ['a printer that was chosen for good is used while the system names none', { printers: [], isSilent: true, saved: 'Counter' }, 'Counter', []],
  ['if it is gone by then, the PDF opens', { printers: [], isSilent: true, saved: 'Old', refuses: ['Old'] }, false, []],
  ['the only real printer is used', { printers: [pdf, counter] }, 'Counter', []],
  ['a printer that makes files is never used', { printers: [pdf, printer('XPS Writer')] }, false, []],
  ['of several without a default the user chooses', { printers: [pdf, counter, store], answers: [{ printerName: 'Store' }] }, 'Store', [question]],
  ['without a choice the PDF opens', { printers: [counter, store] }, false, [question]],
  [
    'a printer that refuses is named, and tried once more at most',
    { printers: [counter, store], saved: 'Store', refuses: ['Store'], answers: [{ printerName: 'Store' }, { printerName: 'Counter' }] },
    false,
    [{ printers: ['Counter', 'Store'], failed: 'Store', preselect: 'Store' }],
  ],
])('where a bill is printed: %s', async (_name, given, at, asked) => {
  const printed = await print(given)
  expect([printed.at, printed.asked]).toEqual([at, asked])
})

test('a printer that wakes up in time is used without a question; if it does not, the user is asked, and the choice is kept', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const sleeping = printer('Counter', { isDefault: true, isReady: false })
  const waking = { ...sleeping }
  setTimeout(() => (waking.isReady = true), 600)
  // Both bills start before the clock moves. Awaiting one here could hang, as nothing would
  // advance its timers.
  const [woke, slept] = [print({ printers: [waking, store] }), print({ printers: [sleeping, store], answers: [{ printerName: 'Store', remember: true }] })]
  await vi.advanceTimersByTimeAsync(700)
  expect(await woke).toMatchObject({ at: 'Counter', asked: [] })
  // By now 4,200 ms have passed in all, enough for the wait to end and the question to be put and
  // answered.
  await vi.advanceTimersByTimeAsync(3500)
  const { at, asked, kept } = await slept
  expect([at, asked]).toEqual(['Store', [{ printers: ['Counter', 'Store'], failed: 'Counter', preselect: 'Counter' }]])
  expect(kept()).toEqual({ printerName: 'Store' })
})

test('the next bill goes to the new default printer, a moment after it was changed in the system', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const [one, other] = [printer('Counter', { isDefault: true }), printer('Store')]
  // Each call copies the two printers as they are then, so a later change is seen only by asking
  // again.
  const printers = openPrinters({ list: async () => [{ ...one }, { ...other }] } as Spooler)
  // There is no consult to call here: both bills must find their printer without a question.
  const { printDirectWithFallback } = openBillPrinter({ folder: join(tmpdir(), 'none'), printers, windows: {} as Host['windows'] })
  expect(await printDirectWithFallback(async () => true)).toBe('Counter')
  one.isDefault = false
  other.isDefault = true
  vi.advanceTimersByTime(20_000)
  expect(await printDirectWithFallback(async () => true)).toBe('Store')
})
