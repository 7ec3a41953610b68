// Writes the files that documents become.
import { accessSync, constants, existsSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { deleteQuietly, whenFree } from '../../shell/files.ts'
import { isFull } from '../../shell/full-disk.ts'
import { Refusal } from '../../toolkit/rules/operations.ts'

/** A file in the temporary folder, which may be everybody's, is this user's alone, and never replaces one that is there already. */
const own = { flag: 'wx', mode: 0o600 }

/** Returns a function that writes `content` into a new file at the path that it gets. */
export const write = (content: string | Uint8Array) => (file: string) => writeFileSync(file, content, own)

/** How many files have been begun. */
let begun = 0
/**
 * Creates or replaces a file. `make` gets a temporary path and must write the content there. When writing fails, the old file stays. The error that is thrown
 * has words for the user.
 */
export async function replaceFile(file: string, make: (part: string) => unknown) {
  const part = `${file}.${process.pid}-${++begun}.part` // the same file may be saved twice at once
  try {
    await make(part)
    whenFree(() => renameSync(part, file))
  } catch (error) {
    void deleteQuietly(part)
    const { code = '', errno } = error as NodeJS.ErrnoException
    if (isFull(error as Error)) throw new Refusal('The disk is full.')
    if (!['EBUSY', 'EPERM', 'EACCES', 'EROFS', 'ENOENT'].includes(code)) throw errno ? new Refusal('Could not save the file') : error
    throw new Refusal(
      existsSync(file) && code !== 'EROFS'
        ? `“${basename(file)}” can't be replaced. If it is open in another program, close it there, or choose another name.`
        : `Files can't be saved in “${dirname(file)}”. Choose another folder.`,
    )
  }
}

/** Returns the name with "_" for each character that file names can't have. */
export const fileName = (name: string) => name.replace(/[\\/:*?"<>|\p{Cc}]/gu, '_')

/**
 * Returns a free path for a file `name` in the temporary folder, or in its subfolder `folder`. Deletes an older file with that name. If the file can't be
 * deleted, the path is in a new folder.
 */
export function placeInTemp(name: string, folder = '') {
  const usual = join(tmpdir(), folder, name)
  try {
    if (folder) mkdirSync(dirname(usual), { recursive: true, mode: 0o700 })
    if (folder) accessSync(dirname(usual), constants.W_OK)
    rmSync(usual, { force: true })
    return usual
  } catch {
    return join(mkdtempSync(join(tmpdir(), 'nivra-')), name)
  }
}

/** Writes a new file into the temporary folder, and returns its path. `name`: the beginning of the file's name. */
export function writeNew(name: string, extension: string, bytes: Uint8Array) {
  for (let stamp = Date.now(); ; stamp++) {
    const file = join(tmpdir(), `${fileName(name)}_${stamp}.${extension}`)
    try {
      writeFileSync(file, bytes, own)
      return file
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}

/** Writes a temporary file, runs `work` with its path, deletes the file, and returns what `work` returned. `name` is the beginning of the file's name. */
export async function withFile<T>(name: string, extension: string, bytes: Uint8Array, work: (file: string) => Promise<T>) {
  const file = writeNew(name, extension, bytes)
  try {
    return await work(file)
  } finally {
    void deleteQuietly(file)
  }
}
