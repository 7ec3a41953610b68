// Reads and writes the small files in the user-data folder. They are written whole: a crash leaves the former file, never half of a new one.
import { createHash } from 'node:crypto'
import { closeSync, existsSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { Secrets } from '../../shell/desktop/secrets.ts'
import { whenFree } from '../../shell/files.ts'

/** Writes a file so that a crash leaves the old file or the new one, never a part. */
export function writeWhole(path: string, content: string | Uint8Array) {
  mkdirSync(dirname(path), { recursive: true })
  whenFree(() => writeFileSync(`${path}.tmp`, content, { flush: true }))
  whenFree(() => renameSync(`${path}.tmp`, path))
}

/** Makes sure that a power cut can't undo the creation or deletion of files in this folder. Does nothing on Windows. */
export function flushFolder(folder: string) {
  if (process.platform === 'win32') return
  const handle = openSync(folder, 'r')
  fsyncSync(handle)
  closeSync(handle)
}

export interface JsonFile<T> {
  /** What was written last; null when nothing was, or it can't be read any more. */
  read(): T | null
  write(value: T): void
  remove(): void
  /** Renames a file that can't be read, so that nothing overwrites it. Returns its new path; undefined when it can be read or isn't there. */
  setAside(): string | undefined
}

/**
 * Returns functions that read, write and remove a JSON file. `read` returns null when the file is missing or damaged, or when `isWhole` returns false for its
 * content. `indent`: spaces for each level, in files that people read.
 */
export function jsonFile<T>(path: string, isWhole: (found: T) => boolean = () => true, indent?: number): JsonFile<T> {
  function read() {
    try {
      const text = whenFree(() => readFileSync(path, 'utf8'))
      const found = JSON.parse(text.replace(/^\ufeff/, '')) as T | null // Windows' editor begins a text with this mark
      return found !== null && isWhole(found) ? found : null
    } catch {
      return null
    }
  }
  return {
    read,
    setAside() {
      if (!existsSync(path) || read() !== null) return
      const aside = `${path}.${Date.now()}.unreadable`
      whenFree(() => renameSync(path, aside))
      return aside
    },
    write: value => writeWhole(path, JSON.stringify(value, null, indent)),
    remove: () => whenFree(() => rmSync(path, { force: true })),
  }
}

/**
 * Returns `seal`, which makes a text readable only for this user on this PC, and `open`, which returns the original text. `open` returns an empty text when the
 * text was sealed elsewhere or is damaged. Where the PC can't keep a secret, the text is only encoded.
 */
export const sealedFields = ({ seal, unseal }: Secrets) => ({
  async seal(text: string) {
    if (!text) return ''
    const sealed = await seal(text)
    return sealed ? `enc:${sealed.toString('base64')}` : `b64:${Buffer.from(text).toString('base64')}`
  },
  async open(kept = '') {
    const [, way, held] = /^(enc|b64):(.*)$/s.exec(kept) ?? []
    const bytes = Buffer.from(held ?? '', 'base64')
    return way === 'enc' ? ((await unseal(bytes)) ?? '') : bytes.toString()
  },
})

/** A file or folder name for any text: company codes stay readable, everything else is hashed, for it may hold slashes or differ only in capitals. */
export const fileName = (text: string) => (/^[A-Z0-9]{6}$/.test(text) ? text : createHash('sha256').update(text).digest('hex'))
