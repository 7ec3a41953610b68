import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Browser } from 'puppeteer-core'
import type { PracticeCloud } from '../../practice-cloud/cloud.ts'
import type { Database } from '../books/database.ts'
import type { Road } from '../core/host/cloud.ts'
import { type OpenHost, openHost } from '../host.ts'
import { openApart } from '../shell/apart.ts'
import { recordedDesktop, recordedPrinters } from '../shell/desktop/recorded.ts'
import type { Hidden } from '../shell/hidden.ts'
import { type Answers, openWindows } from '../shell/windows.ts'
import type { ShopPlace } from '../shop-network/host/config.ts'
import type { SpeechPlace } from '../voice/host/offline.ts'

type Cloud = Pick<PracticeCloud, 'base' | 'close'> & {
  /** How requests reach the cloud, when not by the network. */
  road?: Road
  books: (company?: string) => Pick<Database, 'query' | 'update'>
}

interface Wanted<Its extends Cloud> extends Pick<Answers, 'file'> {
  browser: Browser
  hidden: Hidden
  origin: string
  /** The id of the user who is logged in. */
  as: number | null
  company?: string
  cloud: Its
  /** The ports and folders of a shop's network that only this Nivra uses. */
  shopPlace?: ShopPlace
  /** The program that turns speech into text without the internet. */
  speechPlace?: Partial<SpeechPlace>
}

/** Opens a whole Nivra: a host, a user-data folder, and a window in a browser that others may share. `close` also closes the cloud. */
export async function openNivra<Its extends Cloud>({ browser, hidden, file, origin, as, company = 'NIVRA1', cloud, shopPlace, speechPlace }: Wanted<Its>) {
  const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
  const desktop = recordedDesktop(folder)
  const printers = recordedPrinters()
  /** The files that the user has downloaded at outside sites. */
  const arrived: [name: string, text: string][] = []
  const page = await browser.newPage()
  /** The answers to the pages' requests. */
  const answers: Answers = {
    file,
    ask: (...asked) => host.ask(...asked),
    serve: (...asked) => host.serve(...asked),
    media: path => host.media(path),
    framed: (...asked) => host.framed(...asked),
    saved: () => host.saved(),
    first: () => host.first(),
    browse: desktop.browse,
    arrived: (file, name) => void arrived.push([name, readFileSync(file, 'utf8')]),
  }
  const windows = await openWindows(browser, page, answers, origin)
  const host: OpenHost = openHost({
    folder,
    server: cloud.road ?? cloud.base,
    hidden,
    apart: openApart(file),
    windows,
    desktop,
    printers,
    help: 'assets/zevra-knowledge.md',
    shopPlace,
    speechPlace,
  })
  if (as !== null) {
    const books = cloud.books(company)
    const [user] = await books.query<{ id: number; user_type: number }>('SELECT id, user_type FROM user_mas WHERE id = ?', as)
    const desk_auth_key = `key-${as}`
    await books.update('user_mas', { id: as }, { desk_auth_key })
    host.session.setSecureCode(company)
    host.session.login({ user_id: user!.id, user_type: user!.user_type, desk_auth_key })
  }
  await page.setViewport({ width: 1366, height: 768 })
  async function close() {
    await page.close().catch(() => {}) // without asking about unsaved entries
    await windows.close()
    await host.close()
    await cloud.close()
    rmSync(folder, { recursive: true, force: true })
  }
  return { page, cloud, host, answers, hidden, windows, desktop, printers, arrived, folder, origin, close }
}
