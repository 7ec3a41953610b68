// One Nivra for a user: its windows, and the host behind them.
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { copyFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { loadEnvFile } from './core/host/ai.ts'
import type { Road } from './core/host/cloud.ts'
import { pageFiles } from './frame/host/pages.ts'
import { type OpenHost, openHost } from './host.ts'
import { openApart } from './shell/apart.ts'
import { openBrowser } from './shell/browser.ts'
import { leaveRunning } from './shell/desktop/command.ts'
import { type Desktop, openDesktop } from './shell/desktop/desktop.ts'
import { openPrinters } from './shell/desktop/printers.ts'
import { deleteQuietly } from './shell/files.ts'
import { openFolder } from './shell/folder.ts'
import { openHidden } from './shell/hidden.ts'
import { plainPage } from './shell/plain-page.ts'
import { comeFirst } from './shell/second-start.ts'
import { openWindows, type Windows } from './shell/windows.ts'
import type { ShopPlace } from './shop-network/host/config.ts'

const noScreen =
  'Nivra needs a screen to open its windows on, and this session has none. Start it from the desktop, or on a PC without one: apt-get install xvfb, then xvfb-run -a npm start'

const noWindow =
  'Nivra can’t open its window: the browser that draws it has ended at once. Restart this PC and start Nivra again. If you start it as administrator, try it without that.'

/** What the browser itself would offer in Nivra's windows: keeping passwords, filling in forms, saving files unasked. */
const preferences = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  download: { prompt_for_download: true },
}

async function openMainWindow(folder: string) {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY) throw new Error(noScreen)
  const profile = join(folder, 'browser')
  const isNew = !existsSync(profile)
  if (isNew) {
    mkdirSync(join(profile, 'Default'), { recursive: true })
    writeFileSync(join(profile, 'Default', 'Preferences'), JSON.stringify(preferences))
  }
  const browser = await openBrowser({ headless: false, profile, args: [plainPage('Nivra', 40)] }).catch(error => {
    console.error(error)
    throw new Error(/DISPLAY|X server/.test(error.message) ? noScreen : noWindow)
  })
  const [tab] = await browser.pages()
  if (isNew) {
    // Later it opens as the user left it.
    const control = await tab!.createCDPSession()
    const { windowId } = await control.send('Browser.getWindowForTarget')
    await control.send('Browser.setWindowBounds', { windowId, bounds: { width: 900, height: 600 } })
  }
  return { browser, tab: tab! }
}

interface Program {
  /** Where this user's data is. */
  folder: string
  /** The address of the server, or what leads to one on this desktop. */
  server: string | ((desktop: Desktop) => Road)
  /** The page that opens in place of the usual login. */
  login?: string
  shopPlace?: ShopPlace
}

/** Opens Nivra, and resolves after its main window is closed and all is saved. If Nivra is open already, brings its window forward and resolves at once. */
export async function runProgram({ folder: place, server, login = 'login', shopPlace }: Program) {
  // What fails where nobody waits for it is noted. It must not end Nivra in the middle of a bill.
  process.on('uncaughtException', error => console.error(error))
  const folder = await openFolder(place)
  let windows: Windows | undefined
  let isAgain = false
  const first = await comeFirst(folder, () => void windows?.bringForward().catch(console.error))
  if (!first) return console.log('Nivra is open already: its window is in front now.')

  const { browser, tab } = await openMainWindow(folder)
  const here = dirname(fileURLToPath(import.meta.url))
  const pages = pageFiles(join(here, 'page'))
  const file = (path: string) => pages(path === '/login' ? `/${login}` : path)
  const hidden = openHidden(file, join(folder, 'hidden'))
  const desktop = openDesktop(folder)
  windows = await openWindows(browser, tab, {
    file,
    ask: (...asked) => host.ask(...asked),
    serve: (...asked) => host.serve(...asked),
    media: path => host.media(path),
    framed: (...asked) => host.framed(...asked),
    saved: () => host.saved(),
    first: () => host.first(),
    browse: desktop.browse,
    async arrived(file, name) {
      const place = await desktop.saveAs({ name, kind: 'File' })
      if (place) await copyFile(file, place).catch(({ message }) => windows!.warn('Not saved', `“${name}” could not be saved there.`, message))
      await deleteQuietly(file)
    },
  })
  loadEnvFile(join(here, '.env'))
  const host: OpenHost = openHost({
    folder,
    server: typeof server === 'string' ? server : server(desktop),
    hidden,
    apart: openApart(file),
    windows,
    desktop,
    printers: openPrinters(),
    release: join(here, 'release.json'),
    help: join(here, 'zevra-knowledge.md'),
    shopPlace,
    restart() {
      isAgain = true
      void windows!.close()
    },
  })
  await windows.show(await host.restore())
  process.send?.('open')
  host.updates.start()

  await Promise.race([windows.closed, new Promise(done => browser.once('disconnected', done))])
  first.closing()
  // Whatever fails from here on, the rest is done.
  await Promise.all([hidden.close(), browser.close().catch(() => {}), host.saved().catch(console.error)])
  await host.close().catch(console.error)
  await first.close()
  const goesOn = await host.updates.install()
  if (isAgain || goesOn) await leaveRunning({ program: process.execPath, args: process.argv.slice(1) })
}
