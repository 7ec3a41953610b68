// Writes a file that a page has made to the disk. The browser itself does it, for the file may be large: a request that carries it takes ten times as long, and
// can end the page.
import { join } from 'node:path'
import type { CDPSession } from 'puppeteer-core'
import { inTurn } from '../toolkit/rules/in-turn.ts'
import { deleteQuietly } from './files.ts'

interface Coming {
  folder: string
  done(file: string): void
  fail(why: Error): void
}

const BEGINS_MS = 10_000

/**
 * Returns `take(window, blobUrl, folder)`: it saves a blob of the window's page as a file in the folder, and returns the file's path. `arrived`: gets the path
 * and name of each file that the user downloads meanwhile from other sites, and must move it.
 */
export function openTaking(root: CDPSession, arrived: (file: string, name: string) => unknown = () => {}) {
  /** The files that are awaited, by the address of their blob until they begin, then by the browser's id. */
  const coming = new Map<string, Coming>()
  let folderNow = ''
  root.on('Browser.downloadWillBegin', ({ url, guid, suggestedFilename }) => {
    const wanted = coming.get(url)
    coming.delete(url)
    if (wanted) coming.set(guid, wanted)
    else if (folderNow) coming.set(guid, { folder: folderNow, done: file => arrived(file, suggestedFilename), fail: () => {} })
  })
  root.on('Browser.downloadProgress', ({ guid, state }) => {
    const ended = state !== 'inProgress' && coming.get(guid)
    if (!ended) return
    coming.delete(guid)
    const file = join(ended.folder, guid)
    if (state === 'completed') return ended.done(file)
    void deleteQuietly(file)
    ended.fail(new Error('The file could not be written'))
  })

  // The browser has one such setting for all its windows, so it changes only while a file is taken.
  const oneByOne = inTurn()
  return (window: CDPSession, blobUrl: string, folder: string) =>
    oneByOne(async () => {
      folderNow = folder
      await root.send('Browser.setDownloadBehavior', { behavior: 'allowAndName', downloadPath: folder, eventsEnabled: true })
      try {
        return await new Promise<string>((done, fail) => {
          coming.set(blobUrl, { folder, done, fail })
          setTimeout(() => coming.delete(blobUrl) && fail(new Error('The page gave no file')), BEGINS_MS).unref()
          const expression = `void Object.assign(document.createElement('a'), { href: ${JSON.stringify(blobUrl)}, download: 'file' }).click()`
          window.send('Runtime.evaluate', { expression, userGesture: true }).catch(fail)
        })
      } finally {
        coming.delete(blobUrl)
        folderNow = ''
        await root.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }).catch(() => {}) // the browser has gone
      }
    })
}
