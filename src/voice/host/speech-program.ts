// Hears English on this PC: a program of its own, for the model takes 500 MB and several cores. The folder of the model and the threads are its arguments.
import { createRequire } from 'node:module'
import { constants, setPriority } from 'node:os'
import { join } from 'node:path'

interface Stream {
  acceptWaveform(sound: { sampleRate: number; samples: Float32Array }): void
}
interface Recogniser {
  createStream(): Stream
  decode(stream: Stream): void
  getResult(stream: Stream): { text?: string }
}
type Maker = { OfflineRecognizer: new (settings: object) => Recogniser }

process.title = 'NIVRA Offline Voice'
setPriority(constants.priority.PRIORITY_BELOW_NORMAL) // whoever types comes first
const sampleRate = 16_000
const [folder = '', threads = '2'] = process.argv.slice(2)
let recogniser: Recogniser | undefined

function ready() {
  const { OfflineRecognizer } = createRequire(import.meta.url)('sherpa-onnx-node') as Maker
  recogniser ??= new OfflineRecognizer({
    featConfig: { sampleRate, featureDim: 80 },
    modelConfig: {
      whisper: { encoder: join(folder, 'small-encoder.int8.onnx'), decoder: join(folder, 'small-decoder.int8.onnx'), language: 'en', task: 'transcribe' },
      tokens: join(folder, 'small-tokens.txt'),
      numThreads: Number(threads),
      provider: 'cpu',
      debug: 0,
    },
  })
}

function hear(sound: Buffer) {
  if (!recogniser) throw new Error('Model not loaded')
  const samples = new Float32Array(new Uint8Array(sound).buffer)
  const began = performance.now()
  const stream = recogniser.createStream()
  stream.acceptWaveform({ sampleRate, samples })
  recogniser.decode(stream)
  return { text: recogniser.getResult(stream).text ?? '', ms: Math.round(performance.now() - began) }
}

function answer(question: { do: string }, sound: Buffer) {
  try {
    if (question.do === 'ready') {
      ready()
      return { value: true }
    }
    if (question.do === 'hear') return { value: hear(sound) }
    return { error: 'Unknown request' }
  } catch (error) {
    return { error: (error as Error).message || 'Offline voice error' }
  }
}

// A question is a line of JSON; `bytes` says how many follow it.
let held = Buffer.alloc(0)
let asked: { do: string; bytes?: number } | undefined
process.stdout.on('error', () => process.exit()) // Nivra has gone
for await (const part of process.stdin as AsyncIterable<Buffer>) {
  held = Buffer.concat([held, part])
  for (;;) {
    const line = asked ? -1 : held.indexOf('\n')
    if (line >= 0) {
      asked = JSON.parse(held.toString('utf8', 0, line))
      held = held.subarray(line + 1)
    }
    const size = asked?.bytes ?? 0
    if (!asked || held.length < size) break
    process.stdout.write(`${JSON.stringify(answer(asked, held.subarray(0, size)))}\n`)
    held = held.subarray(size)
    asked = undefined
  }
}
