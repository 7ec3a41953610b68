/*
 * Runs the host's voice work from end to end against an AI service whose answers and faults each
 * test sets before the call that is to meet them. What the part sends is read back from
 * `service.log`, what it tells the window lands in `told`, and what it reports as cost lands in
 * `reports`. Live events come in their own time, so the tests poll for them.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { aiService } from '../../../practice-cloud/ai-service.ts'
import type { Host } from '../../core/host/host.ts'
import type { Page } from '../../shell/windows.ts'
import { openVoice } from '../host/work.ts'
import type { LiveEvent, ParseAsked } from '../operations.ts'

/** The host's part with its service, a cloud that takes reports or not, and a window. */
async function connected() {
  const service = await aiService()
  vi.stubEnv('NIVRA_AI', service.base)
  vi.stubEnv('OPENAI_API_KEY', service.key)
  const reports: object[] = []
  // Shared with the test, which flips `isThere` to have a report refused. A refused report still
  // shows up in `reports`, because it is pushed before the answer is made.
  const cloud = { isThere: true }
  const userApi = async (_endpoint: string, report: object) => {
    reports.push(report)
    return { success: cloud.isThere }
  }
  const voice = openVoice({ folder: '', cloud: { userApi }, desktop: {} } as unknown as Host)
  const told: LiveEvent[] = []
  const page: Page = { tell: (_name, event) => void told.push(event as LiveEvent) }
  onTestFinished(async () => {
    voice.close()
    await service.close()
  })
  const hears = (type: LiveEvent['type'], times = 1) => expect.poll(() => told.filter(event => event.type === type)).toHaveLength(times)
  return { service, reports, cloud, ...voice, told, page, hears }
}

/**
 * Starts with the four bytes that open a WebM file; `bytes` counts them too, so it can't be below
 * 4.
 */
const webm = (bytes: number) => Buffer.concat([Buffer.from('1a45dfa3', 'hex'), Buffer.alloc(bytes - 4)])
/** 24,000 samples a second. */
const sound = (seconds: number, loudness = 0) => {
  const samples = Int16Array.from({ length: seconds * 24_000 }, (_, at) => Math.sin(at / 10) * loudness * 32_767)
  return { bytes: new Uint8Array(samples.buffer) }
}
/**
 * A tone, then 0.6 seconds of silence, which is longer than the 450 ms of quiet a live line falls
 * back to.
 */
const sentence = () => Buffer.concat([sound(0.5, 0.3).bytes, sound(0.6).bytes])

/**
 * The customer's name holds a `|` and a line break, the very characters that part fields and lines
 * in the catalogue sent. It has to arrive as `7|Kaveri Super`.
 */
const asked: ParseAsked = {
  text: 'sakkare eradu',
  catalog: { customers: [{ id: '7', name: 'Kaveri|\nSuper' }], products: [] },
  context: {
    customer: '',
    openForm: 'none',
    lastRow: 0,
    pending: '',
    formFields: '',
    today: '2026-12-24',
    timeOfDay: 'morning',
    mode: 'standard',
    rows: [{ no: 1, name: 'Tata Salt', qty: '3', price: '28', disc: '0' }],
  },
}

test('one live sentence and one that is understood: what they cost is reported once, and again when the report got lost', async () => {
  const { service, work, page, told, hears, reports, cloud } = await connected()
  service.hears('ಸಕ್ಕರೆ ಎರಡು')
  expect(await work.rtStart({ prompt: 'Products: Sugar.' }, page)).toEqual({ success: true })
  work.voiceRtAudio({ bytes: sentence() }, page)
  // The audio is handed over without waiting for an answer. `completed` is the last event of a
  // sentence, so once it is there the whole list can be compared in order.
  await hears('completed')
  const id = expect.any(String)
  expect(told).toEqual([
    { type: 'speech_started', id },
    { type: 'speech_stopped', id },
    { type: 'delta', id, text: 'ಸಕ್ಕರೆ ' },
    { type: 'delta', id, text: 'ಎರಡು' },
    { type: 'completed', id, text: 'ಸಕ್ಕರೆ ಎರಡು' },
  ])

  // `args` come as pairs of text and end up as fields: `qty` with `2 kg` becomes the number 2. The
  // unknown action `fly` is dropped without spoiling the command beside it.
  service.says({
    commands: [{ action: 'add_item', name: 'sakkare', candidate_ids: ['3'], confident: true, args: [{ k: 'qty', v: '2 kg' }] }, { action: 'fly' }],
  })
  const understood = await work.voiceParse(asked, page)
  expect(understood).toMatchObject({ success: true, commands: [{ action: 'add_item', qty: 2 }] })
  const [, catalogue, spoken] = service.log.at(-1)!.sent.messages
  expect(catalogue.content).toBe('CUSTOMERS:\n7|Kaveri Super\n\nPRODUCTS: (empty)')
  expect(spoken.content).toMatch(/CURRENT BILL .*\n1 \| Tata Salt \| 3 \| 28 \| 0\nLAST ADDED ROW: #1\n\nSPOKEN: sakkare eradu$/)

  // The refused report leaves its 2 sentences and the counts waiting, so the next one carries 2 +
  // 1 = 3 with the same counts. Once that is accepted nothing is left, and 0 sentences send no
  // third report.
  cloud.isThere = false
  expect(await work.voiceUsageAdd({ sentences: 2 }, page)).toEqual({ success: false })
  cloud.isThere = true
  await work.voiceUsageAdd({ sentences: 1, bill_id: 9, invoice_no: 'SLT/9' }, page)
  const counts = { input_tokens: 320, cached_tokens: 800, output_tokens: 58, cost_usd: 0.00062, ai_calls: 1, stt_calls: 1, estimated: 0 }
  expect(reports).toEqual([
    { sentences: 2, ...counts },
    { sentences: 3, bill_id: 9, invoice_no: 'SLT/9', ...counts },
  ])
  await work.voiceUsageAdd({ sentences: 0 }, page)
  expect(reports).toHaveLength(2)
})

test('a recording is sent as what it is; without a count its cost is estimated', async () => {
  const { service, work, page, reports } = await connected()
  service.countsNothing()
  service.hears(' twenty letters here ')
  const prompt = 'x'.repeat(100)
  expect(await work.voiceTranscribe({ audio: webm(40_000), mime: 'audio/webm;codecs=opus', prompt }, page)).toEqual({
    success: true,
    text: 'twenty letters here',
  })
  expect(service.log[0]!.sent).toMatchObject({ file: { name: 'speech.webm', type: 'audio/webm' }, model: 'gpt-4o-transcribe', temperature: '0', prompt })
  await work.voiceUsageAdd({ sentences: 1 }, page)
  // The estimate fits four letters to a token: the prompt's 100 make 25, and the 19 of the trimmed
  // text make 4.75, rounded to 5.
  expect(reports).toMatchObject([{ input_tokens: 25, output_tokens: 5, cost_usd: expect.closeTo(0.0011125, 5), estimated: 1 }])

  const says = async (audio: Uint8Array) => (await work.voiceTranscribe({ audio, mime: '', prompt: '' }, page)) as object
  service.hears('as an add-on sends it')
  // JSON turns a `Uint8Array` into a plain object with the keys 0, 1, 2 and so on but no length,
  // and the bytes must be rebuilt from that.
  expect(await says(JSON.parse(JSON.stringify(new Uint8Array(webm(40)))))).toEqual({ success: true, text: 'as an add-on sends it' })
  expect(await says(Buffer.alloc(0))).toEqual({ success: false, message: 'No audio.' })
  expect(await says(Buffer.alloc(20 * 1024 * 1024 + 1))).toMatchObject({ message: 'That was too long — please speak in shorter sentences.' })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  for (const [fault, message] of [
    [500, 'Voice service failed (500)'],
    [401, 'Incorrect API key provided: …'],
    ['drop', 'Could not reach the voice service. Check the internet connection.'],
  ] as const) {
    service.goesWrong(fault)
    expect(await says(webm(2000))).toEqual({ success: false, message })
  }
  expect(JSON.stringify(vi.mocked(console.error).mock.calls)).not.toContain('sk-')
  // This takes effect though the part is already open, so the key can't be something remembered
  // from the start.
  vi.stubEnv('OPENAI_API_KEY', '')
  expect(await says(webm(2000))).toMatchObject({ message: expect.stringContaining('add OPENAI_API_KEY') })
})

test('what the service refuses to understand is no command', async () => {
  const { service, work, page } = await connected()
  service.says('I can’t help with that.')
  expect(await work.voiceParse(asked, page)).toEqual({ success: true, commands: [] })
  expect(await work.voiceParse({ ...asked, text: ' ' }, page)).toEqual({ success: true, commands: [] })
  expect(service.log).toHaveLength(1)
  for (const nothing of [{}, { text: null }]) expect(await work.voiceParse(nothing, page)).toEqual({ success: true, commands: [] })
  await work.voiceParse({ text: 'Undo', context: { rows: null, today: null }, catalog: null }, page) // an add-on needn't know the bill
  expect(service.log.at(-1)!.sent.messages.at(-1).content).toMatch(/^TODAY: \d{4}-\d\d-\d\d\n[\s\S]*CURRENT BILL: \(no items\)\n\nSPOKEN: Undo$/)
})

test('a live line: one for each window, told when it is cut, closed with its page', async () => {
  const { service, work, page, told, hears, leave } = await connected()
  const start = (asked = {}) => work.rtStart({ prompt: '', ...asked }, page)
  // Values out of range are brought back: 5000 ms to 1200, threshold 0 to 0.3. In the next start,
  // words in place of numbers give 450 and 0.3.
  await start({ silenceMs: 5000, threshold: 0 })
  expect(service.log[0]!.sent.audio.input.turn_detection).toMatchObject({ silence_duration_ms: 1200, threshold: 0.3 })
  await start({ silenceMs: 'short', threshold: 'low' })
  expect(service.log[1]!.sent.audio.input.turn_detection).toMatchObject({ silence_duration_ms: 450, threshold: 0.3 })
  // The second start replaced the first line, as a window holds one at a time. That closing is not
  // told, unlike the cut by the service that follows.
  await expect.poll(() => service.open()).toBe(1)
  expect(told).toEqual([])
  service.cut()
  await hears('closed')
  work.voiceRtAudio({ bytes: sentence() }, page) // there is nobody to hear it

  await start()
  leave(page)
  await expect.poll(() => service.open()).toBe(0)
  await start()
  // No `leave` this time: the part has to notice by itself that the page is closed.
  page.closed = true
  await expect.poll(() => service.open()).toBe(0)
  expect(told).toHaveLength(1)

  vi.spyOn(console, 'error').mockReturnValue()
  // The faults are used up in this order, one for each start below.
  service.goesWrong('key', 429, 'drop')
  expect(await start()).toEqual({ success: false, message: 'Incorrect API key provided: …' })
  expect(await start()).toEqual({ success: false, message: 'Live mode refused (429)' })
  expect(await start()).toEqual({ success: false, message: 'Could not reach the voice service. Check the internet connection.' })
  vi.stubEnv('OPENAI_API_KEY', '')
  expect(await start()).toMatchObject({ success: false, isOff: true })
})
