// Finds and prepares the user-data folder, and says why when the program can't start.
import { chmodSync, mkdirSync, statfsSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { openBrowser } from './browser.ts'
import { sayInBox } from './desktop/desktop.ts'
import { deleteQuietly } from './files.ts'
import { fullDisk, isFull } from './full-disk.ts'
import { plainPage } from './plain-page.ts'

/** Returns the folder where Nivra keeps what belongs to this user on this PC. */
export function userFolder({ env, platform } = process) {
  if (env.NIVRA_FOLDER) return env.NIVRA_FOLDER
  if (platform === 'win32') return join(env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'), 'Nivra')
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Nivra')
  return join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'nivra')
}

/** In bytes. With less free space the browser can't open a window, or a bill can't be noted down. */
const ROOM = 100_000_000

/**
 * Makes the folder, and lets only this user read it. Throws, with a text for the user, when nothing can be written there, or less than `room` bytes are free.
 */
export function prepareFolder(folder: string, room = ROOM) {
  const trial = join(folder, 'trial')
  try {
    mkdirSync(folder, { recursive: true })
    writeFileSync(trial, Buffer.alloc(1_000_000), { flush: true })
    const { bavail, bsize } = statfsSync(folder)
    if (bavail * bsize < room) throw Object.assign(new Error('Nearly full'), { code: 'ENOSPC' })
  } catch (error) {
    const { message } = error as Error
    throw new Error(
      isFull(error as Error) ? `${fullDisk(folder)}, and start Nivra again.` : `Nivra can't work, for nothing can be kept in ${folder}: ${message}.`,
    )
  } finally {
    void deleteQuietly(trial)
  }
  try {
    chmodSync(folder, 0o700)
  } catch (error) {
    console.error(error) // a disk that knows no owners
  }
}

/** Shows the user the error's message, in a window or the system's own message box. Ends the program after the user has closed it. */
export async function endWith({ message }: Error): Promise<never> {
  console.error(message)
  try {
    const browser = await openBrowser({ headless: false, args: [plainPage(message, 18)] }) // with a profile of its own, which is deleted afterwards
    const [tab] = await browser.pages()
    await new Promise(closed => tab!.once('close', closed))
    await browser.close().catch(console.error)
  } catch {
    await sayInBox(message)
  }
  return process.exit(1)
}

/** Prepares the user-data folder and returns it. When it can't be used, the user reads why, and the program ends. */
export async function openFolder(folder: string) {
  try {
    prepareFolder(folder)
    return folder
  } catch (error) {
    return endWith(error as Error)
  }
}
