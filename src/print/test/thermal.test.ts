import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Sent } from '../../shell/desktop/printers.ts'
import { openScreen } from '../../test/open-screen.ts'
import type { KotReply, PrintReply } from '../operations.ts'
import { aBill, aLine } from './a-bill.ts'
import { linesOf, sheetsOf } from './paper.ts'
import { withPrinter } from './with-printer.ts'

const job = { printer: 'Counter', id: '7' }
const [refused, waits]: Sent[] = [
  { outcome: 'refused', why: 'no paper' },
  { outcome: 'waits', why: 'no paper', job },
]
const order = { kotNo: '1:2', customerName: 'Table 4', items: [{ name: 'Lassi', qty: 2 }] }

/** Returns a counter whose receipt printer speaks this language; `sent` is what becomes of a stream there. */
async function counter(mode?: string, sent?: Sent, withdrawn?: Sent['outcome']) {
  const nivra = await withPrinter()
  const { ask, printers, desktop } = nivra
  if (mode) await ask('set-invoice-thermal-printer-mode', mode)
  if (sent) printers.fate.sent = sent
  if (withdrawn) printers.fate.withdrawn = withdrawn
  onTestFinished(() => {
    for (const [, file] of desktop.asked) rmSync(file as string)
  })
  const roads = () => [printers.sent.length && 'stream', printers.printed.length && 'driver', desktop.asked.length && 'PDF'].filter(Boolean).join()
  return { ...nivra, roads }
}

test.each<[string, string | undefined, Sent | undefined, Sent['outcome'] | undefined, string, boolean]>([
  ['in its language', 'escpos', undefined, undefined, 'stream', true],
  ['through the driver until a language is chosen', undefined, undefined, undefined, 'driver', true],
  ['through the driver when the stream is refused', 'tspl', refused, 'refused', 'stream,driver', true],
  ['through the driver when it waited and was taken back', 'tspl', waits, 'refused', 'stream,driver', true],
  ['once, when it left while it was taken back', 'tspl', waits, 'printed', 'stream', true],
  ['never twice: what still waits is told of', 'tspl', waits, 'waits', 'stream', false],
])('a receipt and a ticket are printed %s', async (_name, mode, sent, withdrawn, road, success) => {
  const { ask, roads, printers } = await counter(mode, sent, withdrawn)
  const failed = { success: false, error: expect.stringContaining('waits in the queue of Counter') }
  expect(await ask<PrintReply>('print-invoice-thermal', aBill({ directPrint: true }))).toMatchObject(success ? { success, direct: true } : failed)
  expect(roads()).toBe(road)
  for (const list of [printers.sent, printers.printed]) list.length = 0
  const reply = await ask<KotReply>('print-kot', order)
  expect(reply).toMatchObject(
    success ? { success, printer: 'Counter', method: road.endsWith('driver') ? 'driver' : `${mode}-text` } : { ...failed, mayCome: true },
  )
  expect(roads()).toBe(road)
})

test('with a preview a receipt and a ticket open as PDFs of their own size; a ticket without dishes is refused', async () => {
  const { ask, desktop, printers } = await counter('escpos')
  printers.installed.length = 0
  await ask('set-invoice-thermal-paper-size', 58)
  expect(await ask('print-invoice-thermal', aBill())).toEqual({ success: true })
  expect(await ask('print-kot', order)).toEqual({ success: true, method: 'pdf', filePath: expect.stringMatching(/KOT_1-2_\d+\.pdf$/) })
  const widths = desktop.asked.map(([, file]) => Math.round((Number(/MediaBox ?\[0 0 ([\d.]+)/.exec(readFileSync(file as string, 'latin1'))![1]) / 72) * 25.4))
  expect(widths).toEqual([58, 58])
  expect(await ask('print-kot', { ...order, items: [] })).toMatchObject({ success: false, error: 'No items' })
})

test('letters that the printer lacks are drawn; with the modern font all are, and when that fails, the classic one is used', async () => {
  const { ask, printers, hidden } = await counter('escpos')
  const bill = aBill({ directPrint: true, items: [aLine({ prod_name: 'टाटा नमक' }), aLine()] })
  const texts = async () => {
    await ask('print-invoice-thermal', bill)
    return linesOf(printers.sent.at(-1)!.stream)
  }
  const classic = await texts()
  expect(classic).toContain('2  Tata Salt 1 kg          10   25.00   250.00')
  expect(classic.some(line => line.startsWith('1 '))).toBe(false)
  const [{ marks }] = sheetsOf(printers.sent[0]!.stream) as [ReturnType<typeof sheetsOf>[number]]
  expect(marks.filter(({ dots, code }) => dots && !code)).toHaveLength(1)

  await ask('set-invoice-thermal-font', 'modern')
  expect(await texts()).toEqual([])
  const draw = vi.spyOn(hidden.dots, 'texts').mockRejectedValueOnce(new Error('no canvas'))
  onTestFinished(() => draw.mockRestore())
  expect(await texts()).toEqual(classic)
  draw.mockRejectedValue(new Error('no canvas'))
  expect(await texts()).toEqual(expect.arrayContaining([expect.stringMatching(/^1 +10 +25.00 +250.00$/), ...classic]))
})

test('this PC keeps how it prints, and a value that is not offered becomes the usual one', async () => {
  const { ask, folder } = await counter()
  expect(await ask('get-print-settings', undefined)).toEqual({ preview: false, printerMode: 'gdi', paperSize: '80', font: 'classic' })
  expect(await ask('set-invoice-print-preview', 'true')).toEqual({ success: true, preview: false })
  expect(await ask('set-invoice-thermal-printer-mode', 'ESCPOS')).toEqual({ success: true, printerMode: 'tspl' })
  expect(await ask('set-invoice-thermal-paper-size', 70)).toEqual({ success: true, paperSize: '80' })
  expect(await ask('set-invoice-thermal-font', undefined)).toEqual({ success: true, font: 'modern' })
  expect(JSON.parse(readFileSync(`${folder}/invoice-thermal-printer-mode.json`, 'utf8'))).toEqual({ printerMode: 'tspl' })
})

test('the receipt printer is chosen in Settings; a choice that this PC can’t save stays as it was', async () => {
  const { page, folder } = await openScreen('settings')
  const chosen = () => page.$eval('#thermalPrinterMode', select => (select as HTMLSelectElement).value)
  await page.waitForSelector('#settingsBody:not([hidden])')
  expect(await chosen()).toBe('gdi')
  const file = `${folder}/invoice-thermal-printer-mode.json`
  await page.select('#thermalPrinterMode', 'escpos')
  await expect.poll(() => existsSync(file)).toBe(true)
  mkdirSync(`${file}.tmp`) // nothing can be written
  await page.select('#thermalPrinterMode', 'tspl')
  await page.locator('.swal2-confirm').click()
  await page.waitForSelector('.swal2-popup', { hidden: true })
  expect([await chosen(), JSON.parse(readFileSync(file, 'utf8'))]).toEqual(['escpos', { printerMode: 'escpos' }])
})
