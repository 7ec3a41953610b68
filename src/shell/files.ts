// Renames and deletes files that another program may hold. On Windows a virus scanner or the search index looks into each new file, and meanwhile nobody can.
import { renameSync, rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'

const isHeld = ({ code = '' }: NodeJS.ErrnoException) => ['EPERM', 'EACCES', 'EBUSY'].includes(code)

const still = new Int32Array(new SharedArrayBuffer(4))

/**
 * Runs `work`, which uses a small file, and returns its result. If another program holds the file, `work` runs again, up to six times within a moment. Nivra
 * does nothing else meanwhile.
 */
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

/** Renames a folder or a large file. If another program holds it, tries again for some seconds, and then throws. Nivra works on meanwhile. */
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
 * Deletes a file or folder that nobody needs any more. Never throws. If another program holds it, tries again for a moment, and then leaves it. A single file
 * that no program holds is deleted at once: then you needn't await the result.
 */
export async function deleteQuietly(path: string) {
  try {
    rmSync(path, { force: true })
  } catch {
    await rm(path, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 }).catch(({ message }) => console.error(message))
  }
}
