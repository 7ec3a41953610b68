// Fetches a large file to the disk, part by part.
import type { Hash } from 'node:crypto'
import { open } from 'node:fs/promises'

export interface Fetching {
  /** So many milliseconds without a byte are a failure. */
  patience: number
  /** One that is larger isn't read to its end. */
  largest?: number
  /** Sees every byte: whoever fetches the file knows what it must come to. */
  hash: Hash
  /** Gives it up. */
  signal?: AbortSignal
}

/** Answers whether the file was read to its end. `told` hears how many bytes are there, and how many there will be. */
export async function fetchFile(
  address: string,
  file: string,
  { patience, largest = Number.POSITIVE_INFINITY, hash, signal }: Fetching,
  told: (read: number, size: number) => void,
) {
  const silence = new AbortController()
  const giveUp = () => silence.abort(new Error('The download has stopped'))
  let timer = setTimeout(giveUp, patience)
  const out = await open(file, 'w', 0o700)
  try {
    const response = await fetch(address, { signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal })
    if (!response.ok || !response.body)
      throw new Error(`Download failed (${response.status}) for ${decodeURIComponent(new URL(address).pathname.split('/').at(-1)!)}`)
    const size = Number(response.headers.get('content-length')) || Number.POSITIVE_INFINITY
    let read = 0
    for await (const part of response.body) {
      clearTimeout(timer)
      timer = setTimeout(giveUp, patience)
      hash.update(part)
      await out.write(part)
      told((read += part.length), size)
      if (read > largest) return false
    }
    await out.sync()
    return true
  } finally {
    clearTimeout(timer)
    await out.close()
  }
}
