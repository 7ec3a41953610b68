// Saves files from the server in the user's Downloads folder.
import { mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileName, replaceFile } from '../../print/host/files.ts'
import type { Desktop } from '../../shell/desktop/desktop.ts'
import { isWebAddress } from '../../shell/desktop/desktop.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'

const PATIENCE_MS = 60_000

async function fetched(url: string) {
  if (!isWebAddress(url)) throw new Refusal('This is no web address')
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(PATIENCE_MS) })
    if (!response.ok) throw new Refusal(`HTTP ${response.status}: ${(await response.text()).slice(0, 300)}`)
    return new Uint8Array(await response.arrayBuffer())
  } catch (error) {
    if (error instanceof Refusal) throw error
    const { cause, message } = error as Error
    throw new Refusal((cause as Error | undefined)?.message || message)
  }
}

/** True for a PDF by its name and by its content. No other file is opened. */
const isPdf = (name: string, bytes: Uint8Array) => /\.pdf$/i.test(name) && Buffer.from(bytes.subarray(0, 5)).toString() === '%PDF-'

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
    return { success: true as const, filepath, ...(isOpened && { opened: isPdf(name, bytes) && (await open(filepath)) }) }
  }
