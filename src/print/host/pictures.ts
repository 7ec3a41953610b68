// Puts the company's pictures into documents, which can't load them from a web address themselves.
import { createHash } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { jsonFile, writeWhole } from '../../core/host/json-file.ts'

const stored = /\bsrc="(https?:\/\/[^"]+)"/g
/** An empty picture, in place of one that can't be loaded. */
export const nothing = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw=='
/** How long a document waits for a picture, and how long a picture may take to be there for the next document. */
const [LIMIT_MS, SLOW_MS] = [3000, 15_000]
/** How long a picture is kept, so that the next bill doesn't wait for the same logo. A missing one is soon looked for again. */
const [KEPT_MS, MISSING_MS] = [10 * 60_000, 60_000]
const known = new Map<string, Promise<string>>()

let copies: string | undefined
/** Sets the folder in which pictures from the web are kept for use without the internet; undefined keeps none. */
export const keepCopies = (folder: string | undefined) => void (copies = folder)

function copyOf(address: string) {
  const path = copies && join(copies, createHash('sha1').update(address).digest('hex'))
  return path ? { bytes: `${path}.bin`, about: jsonFile<{ url: string; ctype: string; at: string }>(`${path}.json`) } : undefined
}
const asText = (type: string, bytes: Buffer) => `data:${type};base64,${bytes.toString('base64')}`

function readCopy(address: string) {
  const copy = copyOf(address)
  const about = copy?.about.read()
  return about && existsSync(copy!.bytes) ? asText(about.ctype, readFileSync(copy!.bytes)) : undefined
}
function writeCopy(url: string, ctype: string, bytes: Buffer) {
  const copy = copyOf(url)
  if (!copy) return
  try {
    writeWhole(copy.bytes, bytes)
    copy.about.write({ url, ctype, at: new Date().toISOString() })
  } catch (error) {
    console.error(copy.bytes, error) // this document has its picture all the same
  }
}

/** Returns the document's HTML with the pictures themselves in place of their web addresses. A picture that can't be loaded becomes an empty one. */
export async function withPictures(document: string) {
  if (!document.includes('src="http')) return document // which is known at once, even of a long list
  const addresses = [...new Set([...document.matchAll(stored)].map(([, address]) => address!))]
  const pictures = new Map(await Promise.all(addresses.map(async address => [address, await pictureAt(address)] as const)))
  return document.replace(stored, (_, address: string) => `src="${pictures.get(address)}"`)
}

/**
 * Returns the picture at a web address as a data URL, which a document can hold. A picture that can't be loaded becomes an empty one. Any other text is
 * returned unchanged.
 */
export function pictureAt(address: string) {
  if (!/^https?:/.test(address)) return Promise.resolve(address)
  const picture = known.get(address)
  if (picture) return picture
  const url = address.replaceAll('&amp;', '&')
  const copy = readCopy(url)
  const loading = fetched(url, SLOW_MS)
  const tooLate = new Promise<string>(done => void setTimeout(done, LIMIT_MS, nothing).unref())
  const first = copy ? Promise.resolve(copy) : Promise.race([loading, tooLate])
  known.set(address, first)
  void loading.then(found => {
    if (found !== nothing) known.set(address, loading) // the next document has it
    setTimeout(() => known.delete(address), found === nothing ? MISSING_MS : KEPT_MS).unref()
  })
  return first
}

/**
 * Loads the picture, in at most `patience` milliseconds. Returns an empty one when that fails, for a document without its picture is better than none.
 */
export async function fetched(address: string, patience: number) {
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(patience) })
    // Storage servers often don't know that a file is a picture. Whatever kind it is, browsers show it as a PNG.
    const named = response.headers.get('content-type')?.replace(/^\w+\/octet-stream\b/, 'image/png') ?? 'image/png'
    const type = /^image\/[\w.+-]+/.exec(named)?.[0]
    if (!response.ok || !type) throw new Error(`answered ${response.status}, ${type}`)
    const bytes = Buffer.from(await response.arrayBuffer())
    writeCopy(address, type, bytes)
    return asText(type, bytes)
  } catch (error) {
    console.error(address, error)
    return nothing
  }
}
