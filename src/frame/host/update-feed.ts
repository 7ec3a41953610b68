// Reads the maker's feed: the newest version and its installer. An installer runs only when the maker has signed its hash.
import { createHash, verify } from 'node:crypto'
import { parse } from 'yaml'
import { type Fetching, fetchFile } from '../../core/host/fetch-file.ts'
import { safeAddress } from '../../shell/safe-address.ts'
import { type Offer, plainNotes } from '../rules/update.ts'

/** What an installed Nivra knows of itself, from `release.json` beside the program. */
export interface Release {
  version: string
  /** The address of the folder with `latest.yml`. */
  feed: string
  /** The maker's public key. */
  key: string
}

export interface Entry extends Offer {
  address: string
  /** The hash of the installer, as base64. */
  sha512: string
  /** The maker's signature of version and hash. Notes and `mandatory` aren't signed: they may change after a release. */
  signature: string
}

const WAIT_MS = 15_000

/**
 * Returns the newest version in the maker's feed, with its notes and its installer's address, hash and signature. Throws when the feed can't be read, or has an
 * unsafe address.
 */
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

/** Returns the bytes that the maker signs for an installer: version and hash. */
export const signedText = (version: string, sha512: string) => Buffer.from(`${version}\n${sha512}`)
/** True when the maker has signed this version with the hash of its installer. */
export const isSigned = ({ version, sha512, signature }: Entry, { key }: Release) =>
  verify(null, signedText(version, sha512), key, Buffer.from(signature, 'base64'))

/**
 * Saves the installer as `file`. Calls `told` with the progress in %. Returns false when the file is too large, or doesn't have the feed's hash. Throws when
 * the download fails.
 */
export async function fetchInstaller({ address, sha512 }: Entry, file: string, limits: Omit<Fetching, 'hash'>, told: (percent: number) => void) {
  const hash = createHash('sha512')
  const isWhole = await fetchFile(address, file, { ...limits, hash }, (read, size) => told((read / size) * 100))
  return isWhole && hash.digest('base64') === sha512
}
