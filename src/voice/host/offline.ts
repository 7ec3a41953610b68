// Hears without the internet: finds out whether this PC can do that, keeps the speech model, and runs the program that hears with it.
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import type { KnownFile } from '../../core/host/fetch-file.ts'
import type { Host } from '../../core/host/host.ts'
import { openWorker } from '../../shell/desktop/worker.ts'
import type { HeardOffline, OfflineStatus } from '../operations.ts'
import { openModel, usualModel, usualSources } from './speech-model.ts'

/** What tests replace. */
export interface SpeechPlace {
  isSupported: boolean
  files: readonly KnownFile[]
  sources: readonly string[]
  /** The program that hears. */
  program: string
  free?: () => number
}

const READY_MS = 180_000
const HEARING_MS = 120_000
const IDLE_MS = 10 * 60_000
const shortest = 1600
const longest = 480_000
const bytesEach = 4

const unavailable = 'Offline voice is not available on this computer yet.'

const ownProgram = () => fileURLToPath(new URL('./speech.js', import.meta.url))
/** True when the speech recogniser is installed. A PC on which that failed does without. */
function canHear() {
  if (process.platform !== 'win32' || !existsSync(ownProgram())) return false
  try {
    const { resolve } = createRequire(import.meta.url)
    return Boolean(resolve('sherpa-onnx-node') && resolve(`sherpa-onnx-win-${process.arch}/package.json`))
  } catch {
    return false
  }
}

/** Returns the bytes of samples. Add-ons of other makers send the numbers themselves, as JSON has them. Undefined for what is no sound. */
function bytesOf(samples: unknown) {
  if (samples instanceof Uint8Array) return samples
  const numbers = Object.values(Object(samples))
  return numbers.every(number => typeof number === 'number') ? new Uint8Array(Float32Array.from(numbers).buffer) : undefined
}

/**
 * Returns `work`, the operations that hear speech on this PC without the internet. `close` stops a download of the speech model, and the program that hears.
 * `place`: only for tests, another model and program.
 */
export function openOffline({ folder, cloud, tell }: Pick<Host, 'folder' | 'cloud' | 'tell'>, place: Partial<SpeechPlace> = {}) {
  const supported = place.isSupported ?? canHear()
  const { files = usualModel, program = ownProgram(), free } = place
  const model = openModel({ folder, files, free, sources: () => place.sources ?? usualSources(cloud.base) }, tell)
  const threads = Math.max(1, Math.min(4, availableParallelism() - 1))
  const engine = openWorker(
    { program: process.execPath, args: [program, model.folder, String(threads)] },
    { idleMs: IDLE_MS, readyMs: READY_MS, lateMessage: 'Offline voice took too long', endedMessage: 'Offline voice engine stopped' },
  )
  const refused = (message: string) => ({ success: false as const, message })

  const work = {
    voiceOfflineStatus: (): OfflineStatus => ({ success: true, supported, ready: supported && model.isReady(), ...model.status(), lang: 'en' }),
    voiceOfflineDownload: async () => (supported ? model.download() : refused(unavailable)),
    voiceOfflineCancel() {
      model.cancel()
      return { success: true }
    },
    async voiceOfflineWarm() {
      if (!supported || !model.isReady()) return { success: false }
      return engine.ask({ do: 'ready' }, READY_MS).then(
        () => ({ success: true }),
        (error: Error) => refused(error.message),
      )
    },
    async voiceOfflineTranscribe({ samples }: { samples: Uint8Array }): Promise<HeardOffline> {
      if (!supported) return refused(unavailable)
      if (!model.isReady()) return refused('Offline voice is not downloaded — click 💻 in the voice bar.')
      const sound = bytesOf(samples)
      const count = (sound?.length ?? 0) / bytesEach
      if (count < shortest || !Number.isInteger(count)) return { success: true, text: '' }
      if (count > longest) return refused('That was too long — please speak in shorter sentences.')
      try {
        const { text, ms } = await engine.ask<{ text: string; ms: number }>({ do: 'hear' }, HEARING_MS, sound)
        return { success: true, text: text.trim(), ms }
      } catch (error) {
        console.error('voiceOfflineTranscribe', (error as Error).message)
        return refused('Offline voice could not understand that — please say it again.')
      }
    },
  }
  return {
    work,
    /** Ends a download and the program. What is downloaded of the model stays. */
    close() {
      model.cancel()
      engine.end()
    },
  }
}
