// Plays a full disk: files can only be written into the room that other files give up.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { onTestFinished } from 'vitest'

/** Fills the disk, and returns what empties it again. */
export function fillDisk() {
  const { writeFileSync, truncateSync } = fs
  let room = 0
  const patch = (by: object) => {
    Object.assign(fs, by)
    syncBuiltinESMExports()
  }
  patch({
    writeFileSync(file: number | string, content: string | Uint8Array, how?: fs.WriteFileOptions) {
      if (content.length > room) throw Object.assign(new Error('No space left on device'), { code: 'ENOSPC' })
      room -= content.length
      writeFileSync(file, content, how)
    },
    truncateSync(file: string, length: number) {
      room += fs.statSync(file).size - length
      truncateSync(file, length)
    },
  })
  const empty = () => patch({ writeFileSync, truncateSync })
  onTestFinished(empty)
  return empty
}
