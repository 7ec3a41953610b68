// Every small file that Nivra keeps in the user-data folder. Written whole: a crash leaves the former file, never half of a new one.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

export function writeWhole(path: string, content: string | Uint8Array) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(`${path}.new`, content, { flush: true })
  renameSync(`${path}.new`, path)
}

export interface JsonFile<T> {
  /** What was written last; null when nothing was, or it can't be read any more. */
  read(): T | null
  write(value: T): void
  remove(): void
  /** Puts a file that can't be read beside its place, where nothing overwrites it. Answers whether there was one. */
  setAside(): boolean
}

/** `isWhole` is asked of what the file holds, which people and crashes may have changed: a file that fails it counts as absent. */
export function jsonFile<T>(path: string, isWhole: (found: T) => boolean = () => true): JsonFile<T> {
  function read() {
    try {
      const found = JSON.parse(readFileSync(path, 'utf8')) as T | null
      return found !== null && isWhole(found) ? found : null
    } catch {
      return null
    }
  }
  return {
    read,
    setAside() {
      if (!existsSync(path) || read() !== null) return false
      renameSync(path, `${path}.${Date.now()}.unreadable`)
      return true
    },
    write: value => writeWhole(path, JSON.stringify(value)),
    remove: () => rmSync(path, { force: true }),
  }
}

/** A file or folder name for any text: company codes stay readable, everything else is hashed, for it may hold slashes or differ only in capitals. */
export const fileName = (text: string) => (/^[A-Z0-9]{6}$/.test(text) ? text : createHash('sha256').update(text).digest('hex'))
