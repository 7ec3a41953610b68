import { expect, onTestFinished, test, vi } from 'vitest'
import { aiService } from '../../../practice-cloud/ai-service.ts'
import { scan } from '../host/scan.ts'
import { assistantWork } from '../host/work.ts'
import type { Paper } from '../operations.ts'
import { billScan } from '../rules/scans.ts'

const file = (type: string, begins: string, length = 100) => ({ type, bytes: Buffer.concat([Buffer.from(begins, 'hex'), Buffer.alloc(length)]) })
const jpeg = file('image/jpeg', 'ffd8ff')
const pdf = file('application/pdf', '25504446')

async function connected() {
  const service = await aiService()
  onTestFinished(service.close)
  vi.stubEnv('NIVRA_AI', service.base)
  vi.stubEnv('OPENAI_API_KEY', service.key)
  return service
}

test('a bill is read as text and figures, whatever the service makes of them', async () => {
  const service = await connected()
  service.says({
    supplier: { name: ' Deccan ', gstin: '29aagfd 5540b1zx', pincode: '560 0012', city: null },
    invoice_no: 812,
    invoice_date: '05/04/2026',
    items: [{ name: ' Salt ', hsn: '25 01', qty: '2', rate: 30, unit: null }, { name: ' ' }, null],
  })
  const answer = await scan(billScan, { ...pdf, filename: `${'x'.repeat(90)} #12/2026.PDF` })
  expect(answer).toEqual({
    success: true,
    data: {
      is_invoice: true,
      supplier: { name: 'Deccan', gstin: '29AAGFD5540B1ZX', phone: '', email: '', address: '', city: '', pincode: '560001' },
      invoice_no: '812',
      invoice_date: '',
      items: [{ name: 'Salt', hsn: '2501', qty: null, unit: '', rate: 30, gst_percent: null, amount: null }],
      totals: { taxable: null, cgst: null, sgst: null, igst: null, grand_total: null },
    },
  })
  const [, { content }] = service.log[0]!.sent.messages
  expect(content[1].file.filename).toMatch(/^x{67} _12_2026\.PDF$/)
})

test('each failure has its own message, and a refused key is not quoted', async () => {
  const service = await connected()
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const says = async (paper = jpeg) => {
    const answer = await scan(billScan, paper)
    return answer.success || answer.message
  }
  expect([
    await says(file('image/gif', '47494638')),
    await says(file('image/jpeg', 'ffd8ff', 12e6)),
    await says(file('application/pdf', '25504446', 22.1e6)),
  ]).toEqual(['Please upload the invoice as a JPG image or PDF.', 'The invoice image is too large to scan.', 'The invoice PDF is too large to scan.'])
  expect(service.log).toEqual([])
  service.says("I can't help with that.")
  expect([await says(), await says({ ...pdf, filename: 'Menu.pdf' } as typeof pdf)]).toEqual([
    'The AI could not read this invoice.',
    'This file does not look like an invoice.',
  ])
  service.writes('{"is_inv', 'length')
  service.writes('Here it is:')
  service.writes(null)
  expect([await says(), await says(), await says()]).toEqual([
    'This invoice has too many lines to read in one scan.',
    'The AI returned an unreadable answer — please try again.',
    true, // a bill on which nothing was legible
  ])
  service.goesWrong(401, 500, 'html', 'drop')
  expect([await says(), await says(), await says(), await says()]).toEqual([
    'Incorrect API key provided: …',
    'OpenAI request failed (500)',
    'The AI returned an unreadable answer — please try again.',
    'Could not reach the AI service. Check the internet connection.',
  ])
  expect(log.mock.calls.flat().join()).not.toContain('sk-')
  vi.stubEnv('OPENAI_API_KEY', '')
  const off = 'AI is not configured — add OPENAI_API_KEY to the .env file next to main and restart the app.'
  expect([await says(), await says(file('image/gif', ''))]).toEqual([off, off])
})

test('add-ons send a bill as a data URL', async () => {
  const service = await connected()
  const [photo, capitals] = ['data:image/jpeg;base64,/9j/', 'data:APPLICATION/PDF;BASE64,JVBERi0x']
  const says = async (sent: object) => {
    service.writes(null)
    const answer = await scan(billScan, sent as Paper)
    return answer.success || answer.message
  }
  expect([await says({ pdf: capitals, image: photo, filename: '###' }), await says({ pdf: '', image: photo })]).toEqual([true, true])
  expect(service.log.map(({ sent }) => sent.messages[1].content[1])).toEqual([
    { type: 'file', file: { filename: '_.pdf', file_data: 'data:application/pdf;base64,JVBERi0x' } },
    { type: 'image_url', image_url: { url: photo, detail: 'high' } },
  ])
  const refused = 'Please upload the invoice as a JPG image or PDF.'
  expect([await says({ pdf: photo }), await says({ image: capitals }), await says({ image: 'AAAA' }), await says({})]).toEqual(Array(4).fill(refused))
  expect(await says({ image: photo.padEnd(15 * 1024 * 1024, 'A') })).toBe(true)
  expect(await says({ image: photo.padEnd(15 * 1024 * 1024 + 1, 'A') })).toBe('The invoice image is too large to scan.')
})

test('two menus with the same file name are both read, not one of them twice', async () => {
  await connected()
  const windows = { dropped: async () => ['/lunch/menu.pdf', '/dinner/menu.pdf'] }
  const { scanMenuFile } = assistantWork({ windows, cloud: {} } as never)
  expect(await scanMenuFile({ type: 'application/pdf', filename: 'menu.pdf' }, {} as never)).toMatchObject({ unseen: true })
})
