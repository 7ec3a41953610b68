// A disk fills up while Nivra runs: users hear why something fails, and a small reserve keeps what must not get lost.
import { randomBytes } from 'node:crypto'
import { appendFileSync, existsSync, statfsSync, statSync, truncateSync } from 'node:fs'
import { tmpdir } from 'node:os'

export const isFull = ({ code = '' }: NodeJS.ErrnoException) => code === 'ENOSPC' || code === 'EDQUOT'

export const fullDisk = (folder: string) => `The disk of this PC is full. Nivra needs some room in ${folder}: delete what you don't need`

/** In bytes: with less the browser can't lay out a document, and says only that it failed. */
const LITTLE = 1_000_000

function hasLittle(folder: string) {
  try {
    const { bavail, bsize } = statfsSync(folder)
    return bavail * bsize < LITTLE
  } catch {
    return false // it tells nothing
  }
}

/** What to say of a failure that nobody expected, when the disk is behind it. */
export const diskBehind = (error: Error) =>
  isFull(error) || hasLittle(tmpdir()) ? "The disk of this PC is full. Delete what you don't need, and try again." : undefined

const SIZE = 2 ** 20
const PIECE = 2 ** 14

export type Reserve = ReturnType<typeof openReserve>

/** A file that takes up room until it is needed. `tell` hears of each write that had no other. */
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
    /** Takes back what was given up, as far as there is room again. */
    fill,
    /** Does a write of so many bytes; it may be begun several times. */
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
