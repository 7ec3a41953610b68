// Saves files from the server in the user's Downloads folder.
import { mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileName, replaceFile } from '../../print/host/files.ts'
import type { Desktop } from '../../shell/desktop/desktop.ts'
import { isWebAddress } from '../../shell/desktop/desktop.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'

/** So many milliseconds without a byte are a failure. */
const PATIENCE_MS = 60_000
const MOST_MOVES = 20

/** Returns the file at a web address, or where the server says that it has moved to. `moves`: how often it has moved already. */
async function fetched(url: string, moves = 0): Promise<Uint8Array> {
  if (!isWebAddress(url)) throw new Refusal('This is no web address')
  if (moves > MOST_MOVES) throw new Refusal('The file has moved too often')
  const silence = new AbortController()
  const timer = setTimeout(() => silence.abort(new Error('The download has stopped')), PATIENCE_MS)
  try {
    const { status, ok, headers, body } = await fetch(url, { redirect: 'manual', signal: silence.signal })
    const moved = status >= 300 && status < 400 && headers.get('location')
    if (moved) {
      void body?.cancel().catch(() => {}) // nobody reads it
      const address = Buffer.from(moved, 'latin1').toString() // as which headers are read, though names in it may be in any script
      return await fetched(new URL(address, url).href, moves + 1)
    }
    const parts: Uint8Array[] = []
    for await (const part of body ?? []) {
      timer.refresh()
      parts.push(part)
    }
    const bytes = Buffer.concat(parts)
    if (!ok) throw new Refusal(`HTTP ${status}: ${bytes.toString().slice(0, 300)}`)
    return bytes
  } catch (error) {
    if (error instanceof Refusal) throw error
    const { cause, message } = error as Error
    throw new Refusal((cause as Error | undefined)?.message || message)
  } finally {
    clearTimeout(timer)
  }
}

/** True for the name of a PDF. No other file is opened: it could be a program. */
const isPdf = (name: string) => /\.pdf$/i.test(name)

/**
 * Returns a function that saves the file at `url` in the Downloads folder, and returns its `filepath`. A file of the same name is replaced. `open`: true to
 * open a PDF, too; then `opened` in the answer says whether that worked. Throws when the file can't be fetched.
 */
export const downloadTo =
  ({ open }: Pick<Desktop, 'open'>, downloads = () => join(homedir(), 'Downloads')) =>
  async ({ url, filename, open: isOpened }: { url: string; filename: string; open?: boolean }) => {
    const name = fileName(
      String(filename ?? '')
        .split(/[\\/]/)
        .at(-1)!,
    )
    if (!/[^. ]/.test(name)) throw new Refusal('The file has no name')
    await mkdir(downloads(), { recursive: true })
    const filepath = join(downloads(), name)
    const bytes = await fetched(url)
    await replaceFile(filepath, part => writeFile(part, bytes))
    return { success: true as const, filepath, ...(isOpened && { opened: isPdf(name) && (await open(filepath)) }) }
  }
