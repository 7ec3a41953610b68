// Fetches a large file to the disk, part by part.
import { createHash, type Hash } from 'node:crypto'
import { createReadStream, rmSync, statSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { moveWhole } from '../../shell/files.ts'
import { isFull } from '../../shell/full-disk.ts'

export interface Fetching {
  /** So many milliseconds without a byte are a failure. */
  patience: number
  /** The most bytes to read. A larger file isn't read to its end. */
  largest?: number
  /** Gets every byte, so that whoever fetches the file can check it. */
  hash?: Hash
  /** Ends the download. */
  signal?: AbortSignal
  /** Keeps what is there of the file and fetches only the rest. */
  resumes?: boolean
}

export class Refused extends Error {
  constructor(
    readonly status: number,
    address: string,
  ) {
    super(`Download failed (${status}) for ${decodeURIComponent(new URL(address).pathname.split('/').at(-1)!)}`)
  }
}

/** Returns the size of a file in bytes; 0 when there is no such file. */
export const sizeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.size ?? 0

/**
 * Downloads the file at `address` to the path `file`. Returns false when the file is larger than `largest`. Throws when the download fails. `onProgress` gets
 * the bytes read so far and the whole size, which is infinite when the server doesn't say it.
 */
export async function fetchFile(
  address: string,
  file: string,
  { patience, largest = Number.POSITIVE_INFINITY, hash, signal, resumes }: Fetching,
  onProgress: (read: number, size: number) => void,
) {
  const silence = new AbortController()
  const giveUp = () => silence.abort(new Error('The download has stopped'))
  let timer = setTimeout(giveUp, patience)
  let read = resumes ? sizeOf(file) : 0
  const out = await open(file, read ? 'a' : 'w', 0o700)
  try {
    const response = await fetch(address, {
      headers: read ? { range: `bytes=${read}-` } : {},
      signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal,
    })
    if (!response.ok || !response.body) throw new Refused(response.status, address)
    if (read && response.status !== 206) {
      await out.truncate(0) // it sends the whole file
      read = 0
    }
    const rest = Number(response.headers.get('content-length')) || Number.POSITIVE_INFINITY
    const size = read + rest
    for await (const part of response.body) {
      clearTimeout(timer)
      timer = setTimeout(giveUp, patience)
      if (read + part.length > largest) return false
      hash?.update(part)
      await out.writeFile(part)
      onProgress((read += part.length), size)
    }
    await out.sync()
    return true
  } finally {
    clearTimeout(timer)
    await out.close()
  }
}

// ---- files whose bytes are known

export interface KnownFile {
  name: string
  size: number
  /** SHA-256, in hexadecimal. */
  digest: string
}

/** Returns the SHA-256 of a file, in hexadecimal. */
export async function digestOf(path: string, signal?: AbortSignal) {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash, { signal })
  return hash.digest('hex')
}
/** True when the file at `path` has the size and digest of the known one. */
export const isFile = async (path: string, { size, digest }: KnownFile, signal?: AbortSignal) =>
  sizeOf(path) === size && (await digestOf(path, signal)) === digest
/** The path where a file lies until all of it has arrived. */
export const partOf = (path: string) => `${path}.part`

const tries = 2

/** Returns the error in words that users understand, unlike the network's own. */
function plainly(error: Error) {
  if (error instanceof Refused) return new Error(`Download failed (${error.status})`)
  if (error instanceof TypeError) return new Error(error.message === 'terminated' ? 'Download was cut off' : 'Download failed')
  return error
}

/**
 * Downloads `file` to `path`, and checks its size and digest. `sources`: addresses of folders, which are tried one after the other. Throws when no folder
 * delivers the file. The next call then continues where this one has stopped.
 */
export async function fetchKnown(
  sources: readonly string[],
  path: string,
  file: KnownFile,
  { patience, signal }: { patience: number; signal: AbortSignal },
  onProgress: (read: number) => void,
) {
  const part = partOf(path)
  async function attempt(source: string) {
    if (sizeOf(part) > file.size) rmSync(part)
    if (sizeOf(part) < file.size) {
      const address = `${source.replace(/\/?$/, '/')}${encodeURIComponent(file.name)}`
      const isWhole = await fetchFile(address, part, { patience, signal, largest: file.size, resumes: true }, onProgress)
      if (!isWhole) throw new Error('Download is larger than expected')
      if (sizeOf(part) < file.size) throw new Error('Download was cut off')
    }
    if (!(await isFile(part, file, signal))) {
      rmSync(part)
      throw new Error('File check failed')
    }
    await moveWhole(part, path)
  }

  let failure = new Error('Download failed')
  for (const source of sources)
    for (let count = 0; count < tries; count++) {
      try {
        signal.throwIfAborted()
        return await attempt(source)
      } catch (error) {
        if (signal.aborted) throw new Error('Download cancelled')
        if (isFull(error as Error)) throw new Error('The disk is full')
        failure = plainly(error as Error)
        if (error instanceof Refused && error.status >= 400 && error.status < 500) break
      }
    }
  throw failure
}
