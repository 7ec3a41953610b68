// The speech model with which this PC hears by itself: fetched once, on the user's word, and used only when each of its files has the expected digest.
import { mkdirSync, rmSync, statfsSync } from 'node:fs'
import { join } from 'node:path'
import { fetchKnown, isFile, type KnownFile, partOf, sizeOf } from '../../core/host/fetch-file.ts'
import type { Host } from '../../core/host/host.ts'
import { flushFolder, jsonFile } from '../../core/host/json-file.ts'
import type { Accepted } from '../../toolkit/rules/operations.ts'

const id = 'whisper-small-v1'
export const usualModel: readonly KnownFile[] = [
  { name: 'small-encoder.int8.onnx', size: 112_442_483, digest: '4cbe7b22fa9026b843b60a68640c747de05bafb1a11b57edc0e66c232d9f33a9' },
  { name: 'small-decoder.int8.onnx', size: 262_226_114, digest: 'acad50b5c782696e91b55914cc5ab4f756f1532f76e22aa6fc615f39fb69a8ee' },
  { name: 'small-tokens.txt', size: 816_730, digest: 'b34b360dbb493e781e479794586d661700670d65564001f23024971d1f2fa126' },
]
const publicHome = 'https://huggingface.co/csukuangfj/sherpa-onnx-whisper-small/resolve/main/'
/**
 * Returns the addresses of the speech model, in the order in which they are tried. These are this PC's own setting, the server `cloud`, and a public address.
 */
export const usualSources = (cloud?: string) => [
  ...(process.env.VOICE_OFFLINE_MODEL_URL ? [process.env.VOICE_OFFLINE_MODEL_URL] : []),
  ...(cloud ? [`${cloud}/api/desktop-updates/voice-models/${id}/`] : []),
  publicHome,
]

const MB = 1_048_576
const spare = 50 * MB
const SILENCE_MS = 60_000
const TELL_MS = 300

function freeOn(folder: string) {
  try {
    const { bavail, bsize } = statfsSync(folder)
    return bavail * bsize
  } catch {
    return Number.POSITIVE_INFINITY
  }
}

interface Place {
  /** The data folder. */
  folder: string
  files: readonly KnownFile[]
  /** The addresses to fetch them from, the first one first. */
  sources(): readonly string[]
  /** Returns the free bytes of a folder's disk. */
  free?(folder: string): number
}

/**
 * Returns the functions for the speech model's files in the data folder. `download` fetches the files and tells all pages the progress. `cancel` stops the
 * download. `isReady` is true when all files are there and checked.
 */
export function openModel({ folder: data, files, sources, free = freeOn }: Place, tell: Host['tell']) {
  const folder = join(data, 'voice-models', id)
  const at = ({ name }: KnownFile) => join(folder, name)
  const marker = jsonFile<Record<string, string>>(join(folder, 'verified.json'))
  const total = files.reduce((sum, { size }) => sum + size, 0)
  let running: { answer: Promise<Accepted>; stop: AbortController; done: number; toldAt: number } | undefined

  const isReady = () => {
    const verified = marker.read()
    return verified !== null && files.every(file => verified[file.name] === file.digest && sizeOf(at(file)) === file.size)
  }
  function progress(done: number, isForced = true) {
    if (!running) return
    running.done = done
    if (!isForced && Date.now() - running.toldAt < TELL_MS) return
    running.toldAt = Date.now()
    tell('voiceOfflineProgress', { done, total })
  }

  async function fetchAll(signal: AbortSignal) {
    mkdirSync(folder, { recursive: true })
    marker.remove()
    const missing: KnownFile[] = []
    let done = 0
    for (const file of files) {
      if (await isFile(at(file), file, signal)) done += file.size
      else {
        rmSync(at(file), { force: true })
        missing.push(file)
      }
    }
    const held = (file: KnownFile) => Math.min(file.size, sizeOf(partOf(at(file))))
    const needed = missing.reduce((sum, file) => sum + file.size - held(file), spare)
    if (free(folder) < needed) throw new Error(`Not enough disk space — about ${Math.ceil(needed / MB)} MB free space is needed.`)
    progress(done + (missing[0] ? held(missing[0]) : 0))
    for (const file of missing) {
      await fetchKnown(sources(), at(file), file, { patience: SILENCE_MS, signal }, read => progress(done + read, false))
      progress((done += file.size))
    }
    flushFolder(folder)
    marker.write(Object.fromEntries(files.map(({ name, digest }) => [name, digest])))
  }

  async function download(stop: AbortController): Promise<Accepted> {
    try {
      await fetchAll(stop.signal)
      tell('voiceOfflineProgress', { ended: 'ready' })
      return { success: true }
    } catch (error) {
      const message = stop.signal.aborted ? 'Download cancelled' : (error as Error).message || 'Download failed'
      tell('voiceOfflineProgress', { ended: 'stopped', why: message })
      return { success: false, message }
    } finally {
      running = undefined
    }
  }

  return {
    folder,
    isReady,
    status: () => ({ downloading: running !== undefined, done: running?.done ?? 0, total }),
    /** Downloads the model, and ends with the download. All who ask meanwhile share one. */
    download(): Promise<Accepted> | Accepted {
      if (running) return running.answer
      if (isReady()) return { success: true }
      const stop = new AbortController()
      running = { stop, done: 0, toldAt: 0, answer: Promise.resolve().then(() => download(stop)) }
      return running.answer
    },
    cancel: () => running?.stop.abort(),
  }
}
