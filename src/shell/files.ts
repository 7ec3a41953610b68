// Files that another program holds. On Windows a virus scanner or the search index looks into whatever is new, and meanwhile nobody renames or deletes it.
import { renameSync, rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'

const isHeld = ({ code = '' }: NodeJS.ErrnoException) => ['EPERM', 'EACCES', 'EBUSY'].includes(code)

const still = new Int32Array(new SharedArrayBuffer(4))

/** For a small file, which is held for a moment: the program stands still until then. */
export function whenFree<T>(work: () => T): T {
  for (const wait of [5, 10, 20, 40, 80])
    try {
      return work()
    } catch (error) {
      if (!isHeld(error as Error)) throw error
      Atomics.wait(still, 0, 0, wait)
    }
  return work()
}

/** Renames a whole folder or a large file, which may be held for seconds: the program works on meanwhile. */
export async function moveWhole(from: string, to: string) {
  for (let wait = 50; ; wait *= 2)
    try {
      return renameSync(from, to)
    } catch (error) {
      if (!isHeld(error as Error) || wait > 3200) throw error
      await pause(wait)
    }
}

/**
 * Deletes what nobody needs any more: a file at once, a folder piece by piece. What is held is tried again for a moment and then stays, which is nobody's
 * trouble: this never fails.
 */
export async function tidy(path: string) {
  try {
    rmSync(path, { force: true })
  } catch {
    await rm(path, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }).catch(({ message }) => console.error(message))
  }
}
