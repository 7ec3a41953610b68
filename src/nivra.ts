// The program: one Nivra for this user, its windows and the host behind them.
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { cloudAddress } from './core/host/cloud.ts'
import { pageFiles } from './frame/host/pages.ts'
import { type OpenHost, openHost } from './host.ts'
import { openApart } from './shell/apart.ts'
import { openBrowser } from './shell/browser.ts'
import { openDesktop } from './shell/desktop/desktop.ts'
import { openPrinters } from './shell/desktop/printers.ts'
import { endWith, openFolder, userFolder } from './shell/folder.ts'
import { openHidden } from './shell/hidden.ts'
import { plainPage } from './shell/plain-page.ts'
import { comeFirst } from './shell/second-start.ts'
import { openWindows, type Windows } from './shell/windows.ts'

const noScreen =
  'Nivra needs a screen to open its windows on, and this session has none. Start it from the desktop, or on a PC without one: apt-get install xvfb, then xvfb-run -a npm start'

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
    throw /DISPLAY|X server/.test(error.message) ? new Error(noScreen) : error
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

async function start() {
  const cloudBase = cloudAddress(process.env.NIVRA_CLOUD ?? '')
  const folder = await openFolder(userFolder())
  let windows: Windows | undefined
  const first = await comeFirst(folder, () => void windows?.bringForward())
  if (!first) return console.log('Nivra is open already: its window is in front now.')

  const { browser, tab } = await openMainWindow(folder)
  const here = dirname(fileURLToPath(import.meta.url))
  const file = pageFiles(join(here, 'page'))
  const hidden = openHidden(file)
  const desktop = openDesktop(folder)
  windows = await openWindows(browser, tab, {
    file,
    ask: (...asked) => host.ask(...asked),
    serve: (...asked) => host.serve(...asked),
    saved: () => host.saved(),
    browse: desktop.browse,
  })
  const host: OpenHost = openHost({
    folder,
    cloudBase,
    hidden,
    apart: openApart(file),
    windows,
    desktop,
    printers: openPrinters(),
    release: join(here, 'release.json'),
  })
  await windows.show(await host.restore())
  process.send?.('open')
  host.updates.start()

  await Promise.race([windows.closed, new Promise(done => browser.once('disconnected', done))])
  await Promise.all([hidden.close(), browser.close().catch(() => {}), host.saved()])
  host.close()
  first.close()
  host.updates.install()
}

start().then(() => process.exit(), endWith)
