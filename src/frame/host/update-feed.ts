// The maker's feed: which version there is, and its installer. Only a file runs whose hash the maker has signed.
import { createHash, verify } from 'node:crypto'
import { open } from 'node:fs/promises'
import { parse } from 'yaml'
import { safeAddress } from '../../core/host/cloud.ts'
import { type Offer, plainNotes } from '../rules/update.ts'

/** What an installed Nivra knows of itself; it stands in `release.json` beside the program. */
export interface Release {
  version: string
  /** Where `latest.yml` is. */
  feed: string
  /** The maker's public key. */
  key: string
}

export interface Entry extends Offer {
  address: string
  /** Of the file, as base64. */
  sha512: string
  /** The maker's word for version and hash. Notes and `mandatory` may change after a release. */
  signature: string
}

const WAIT_MS = 15_000

export async function readFeed({ feed }: Release): Promise<Entry> {
  const response = await fetch(new URL('latest.yml', feed), { signal: AbortSignal.timeout(WAIT_MS) })
  if (!response.ok) throw new Error(`The feed answered ${response.status}`)
  const { version, path, sha512, signature, releaseNotes, mandatory } = (parse(await response.text()) ?? {}) as Record<string, unknown>
  const address = safeAddress(new URL(String(path), feed).href)
  if (!address) throw new Error(`Not a safe address: ${path}`)
  return {
    version: String(version ?? 'new'),
    mandatory: String(mandatory).trim().toLowerCase() === 'true',
    notes: plainNotes(releaseNotes),
    address,
    sha512: String(sha512),
    signature: String(signature ?? ''),
  }
}

export const signedText = (version: string, sha512: string) => Buffer.from(`${version}\n${sha512}`)
export const isSigned = ({ version, sha512, signature }: Entry, { key }: Release) =>
  verify(null, signedText(version, sha512), key, Buffer.from(signature, 'base64'))

/** Writes the file that the feed names; answers whether it is the one that was hashed. So many milliseconds without a byte are a failure; one that is too large isn't read to its end. */
export async function fetchFile(
  { address, sha512 }: Entry,
  file: string,
  { patience, largest }: { patience: number; largest: number },
  told: (percent: number) => void,
) {
  const silence = new AbortController()
  const giveUp = () => silence.abort(new Error('The download has stopped'))
  let timer = setTimeout(giveUp, patience)
  const out = await open(file, 'w', 0o700)
  try {
    const response = await fetch(address, { signal: silence.signal })
    if (!response.ok || !response.body) throw new Error(`The feed answered ${response.status}`)
    const size = Number(response.headers.get('content-length')) || Number.POSITIVE_INFINITY
    const hash = createHash('sha512')
    let read = 0
    for await (const part of response.body) {
      clearTimeout(timer)
      timer = setTimeout(giveUp, patience)
      hash.update(part)
      await out.write(part)
      told(((read += part.length) / size) * 100)
      if (read > largest) return false
    }
    await out.sync()
    return hash.digest('base64') === sha512
  } finally {
    clearTimeout(timer)
    await out.close()
  }
}
