// For a disk that fills up while Nivra runs: tells users why something fails, and keeps a small reserve for what must not get lost.
import { randomBytes } from 'node:crypto'
import { appendFileSync, existsSync, statfsSync, statSync, truncateSync } from 'node:fs'
import { tmpdir } from 'node:os'

/** True when an error says that the disk, or the user's share of it, is full. */
export const isFull = ({ code = '' }: NodeJS.ErrnoException) => code === 'ENOSPC' || code === 'EDQUOT'

/** Returns the beginning of a message to the user; the caller says what to do afterwards. */
export const fullDisk = (folder: string) => `The disk of this PC is full. Nivra needs some room in ${folder}: delete what you don't need`

/** In bytes. With less free space the browser can't lay out a document, and says only that it failed. */
const LITTLE = 1_000_000

function hasLittle(folder: string) {
  try {
    const { bavail, bsize } = statfsSync(folder)
    return bavail * bsize < LITTLE
  } catch {
    return false // the system doesn't say
  }
}

/** Returns what to tell the user of an unexpected failure when a full disk is the reason, else undefined. */
export const diskBehind = (error: Error) =>
  isFull(error) || hasLittle(tmpdir()) ? "The disk of this PC is full. Delete what you don't need, and try again." : undefined

const SIZE = 2 ** 20
const PIECE = 2 ** 14

export type Reserve = ReturnType<typeof openReserve>

/**
 * Reserves 1 MB of the disk in `file`, for writes that mustn't fail when the disk is full. `write(bytes, work)`: runs `work`, which mustn't be async. If the
 * disk is full, frees a part of the reserve and runs `work` again. Throws when nothing is left to free. `fill()`: restores the reserve. `tell`: called each
 * time that a write finds the disk full.
 */
export function openReserve(file: string, tell: () => void) {
  const size = () => (existsSync(file) ? statSync(file).size : 0)
  let isWhole = false
  function fill() {
    if (isWhole) return
    try {
      for (let has = size(); has < SIZE; has += PIECE) appendFileSync(file, randomBytes(PIECE)) // zeros would take up none on some disks
      isWhole = true
    } catch (error) {
      if (!isFull(error as Error)) console.error(file, error)
    }
  }
  fill()
  return {
    /** Makes the reserve whole again, as far as there is space. */
    fill,
    /** Does a write of so many bytes. `work` runs again after each try that found the disk full. */
    write(bytes: number, work: () => void) {
      for (;;)
        try {
          return work()
        } catch (error) {
          if (!isFull(error as Error)) throw error
          tell()
          const has = size()
          if (has === 0) throw error
          isWhole = false
          truncateSync(file, Math.max(0, has - bytes - PIECE))
        }
    },
  }
}
