import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, inject, onTestFinished, test } from 'vitest'
import type { Notices } from '../../toolkit/rules/notices.ts'
import { openOffline, type SpeechPlace } from '../host/offline.ts'
import { files, modelServer, place, tone } from './a-model.ts'

function openPc(given: Partial<SpeechPlace>) {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-speech-'))
  const told: Notices['voiceOfflineProgress'][] = []
  const open = () =>
    openOffline({ folder, cloud: { base: '' } as never, tell: (_name, fact) => void told.push(fact as Notices['voiceOfflineProgress']) }, given)
  const { work, close } = open()
  onTestFinished(() => {
    close()
    rmSync(folder, { recursive: true, force: true })
  })
  return { ...work, close, told, again: () => open().work, at: (name: string) => join(folder, 'voice-models/whisper-small-v1', name) }
}
const total = files.reduce((sum, { size }) => sum + size, 0)

test('The speech model comes whole, whatever happens on its way, and goes on where it stopped', async () => {
  const [near, far] = [await modelServer(), await modelServer()]
  const pc = openPc(place(near.source, far.source))
  near.goesWrong('cut', 404)
  far.goesWrong('other', 'more', 'cut', 'whole', 500)
  expect(await pc.voiceOfflineDownload()).toEqual({ success: false, message: 'Download is larger than expected' })
  expect([near.asked, far.asked]).toEqual([
    ['dec cut', 'dec bytes=100- 404'],
    ['dec bytes=100- other', 'dec more'],
  ])
  expect(pc.voiceOfflineStatus()).toMatchObject({ ready: false, downloading: false, done: 0, total })
  rmSync(pc.at('small-decoder.int8.onnx.part'), { force: true })

  near.goesWrong(404)
  const both = await Promise.all([pc.voiceOfflineDownload(), pc.voiceOfflineDownload()]) // two windows, one download
  expect(both).toEqual([{ success: true }, { success: true }])
  expect(far.asked.slice(2)).toEqual(['dec cut', 'dec bytes=100- whole'])
  expect(pc.told.at(-1)).toEqual({ ended: 'ready' })
  expect(pc.again().voiceOfflineStatus().ready).toBe(true)

  truncateSync(pc.at('small-tokens.txt'), 100)
  expect(pc.voiceOfflineStatus().ready).toBe(false)
  near.goesWrong('hang')
  const stopped = pc.voiceOfflineDownload()
  await expect.poll(() => statSync(pc.at('small-tokens.txt.part'), { throwIfNoEntry: false })?.size).toBe(100)
  pc.voiceOfflineCancel()
  expect(await stopped).toEqual({ success: false, message: 'Download cancelled' })
  const verified = total - files.find(({ name }) => name === 'small-tokens.txt')!.size
  const before = pc.told.length
  expect(await pc.voiceOfflineDownload()).toEqual({ success: true })
  expect(pc.told[before]).toEqual({ done: verified + 100, total }) // it goes on from there
})

test('A disk that is too full is said before anything is fetched; what is there already needs no room', async () => {
  const real = [112_442_483, 262_226_114, 816_730].map((size, at) => ({ name: `${at}`, size, digest: '' }))
  const pc = openPc({ isSupported: true, files: real, sources: [], free: () => 400 * 1_048_576 })
  expect(await pc.voiceOfflineDownload()).toMatchObject({ message: 'Not enough disk space — about 409 MB free space is needed.' })
  writeFileSync(pc.at('0.part'), '')
  truncateSync(pc.at('0.part'), 100_000_000)
  expect(await pc.voiceOfflineDownload()).toMatchObject({ message: 'Download failed' }) // there is room, and no source
})

test('Speech is heard on this PC; a program that dies is started again', async () => {
  const { source } = await modelServer()
  const pc = openPc(place(source))
  const hear = (samples: Uint8Array) => pc.voiceOfflineTranscribe({ samples })
  expect(await hear(tone(100))).toMatchObject({ message: 'Offline voice is not downloaded — click 💻 in the voice bar.' })
  expect(await pc.voiceOfflineWarm()).toEqual({ success: false })
  await pc.voiceOfflineDownload()
  expect(await pc.voiceOfflineWarm()).toEqual({ success: true })
  const heard = await Promise.all([100, 800, 1500, 3000].map(pitch => hear(tone(pitch))))
  expect(heard).toMatchObject(['walk-in customer', 'tata salt three', 'sugar two kg', 'discount 15'].map(text => ({ success: true, text })))
  expect(await hear(new Uint8Array(3000))).toEqual({ success: true, text: '' })
  expect(await hear([...new Float32Array(tone(1500).buffer)] as never)).toMatchObject({ text: 'sugar two kg' }) // as an add-on sends them
  expect(await hear(new Uint8Array(31 * 64_000))).toMatchObject({ message: 'That was too long — please speak in shorter sentences.' })

  const during = hear(new Uint8Array(29 * 64_000))
  pc.close()
  expect(await during).toMatchObject({ message: 'Offline voice could not understand that — please say it again.' })
  expect(await hear(tone(1500))).toMatchObject({ text: 'sugar two kg' })
  expect(openPc({ ...place(source), isSupported: false }).voiceOfflineStatus()).toMatchObject({ supported: false })
})

const real = process.env.NIVRA_SPEECH_MODEL ?? ''
test.skipIf(!real)(
  'The real model hears speech: NIVRA_SPEECH_MODEL is its folder, with a speech.wav of 16,000 samples a second that says "customer"',
  async () => {
    const program = spawn(process.execPath, [inject('speechProgram'), real, '4'], { stdio: ['pipe', 'pipe', 'inherit'] })
    const samples = new Int16Array(new Uint8Array(readFileSync(join(real, 'speech.wav')).subarray(44)).buffer)
    const bytes = new Uint8Array(Float32Array.from(samples, sample => sample / 32_768).buffer)
    program.stdin.write('{"do":"ready"}\n')
    program.stdin.write(`${JSON.stringify({ do: 'hear', bytes: bytes.length })}\n`)
    program.stdin.end(bytes)
    expect((await text(program.stdout)).toLowerCase()).toContain('customer')
  },
  120_000,
)
