// The windows of the desktop: one main window that every screen loads into, the pop-ups that pages open, and outside sites in windows of their own.
import type { Browser, CDPSession, Page as Tab } from 'puppeteer-core'
import { type Answered, type Asked, atHomeInIndia, home, intercept, type Served } from './browser.ts'
import { guardLeaving, mayLeave } from './leaving.ts'
import { run } from './run.ts'

/** The page of a window, as the host sees it. Frames inside a page count as their window; the same window is always the same object. */
export interface Page {
  /** Sends the page the event `nivra:NAME`. */
  tell(event: string, detail?: unknown): void
}

interface Window {
  control: CDPSession
  page: Page
  opener: Window | undefined
  /** It has shown one of Nivra's pages. */
  used?: boolean
  /** The outside host that it shows instead. */
  site?: string
  closed: Promise<void>
}

export interface Size {
  width: number
  height: number
}

export interface Answers {
  file(path: string): Served | undefined
  /** The answer as it travels to the page: a text, or one that was squeezed. */
  ask(name: string, args: unknown, from: Page): Promise<string | Buffer>
  /** Opens an address that isn't Nivra's in the default browser. */
  browse(address: string): unknown
}

export type Windows = Awaited<ReturnType<typeof openWindows>>

/** `tab` becomes the main window. */
export async function openWindows(browser: Browser, tab: Tab, answers: Answers, origin = home) {
  /** By the id of the window's own frame. */
  const windows = new Map<string, Window>()
  /** The windows of outside sites by their hosts, and those about to open by address. */
  const sites = new Map<string, Promise<Window>>()
  const awaited = new Map<string, (window: Window) => void>()
  const root = await browser.target().createCDPSession()
  const mainId = (await (await tab.createCDPSession()).send('Target.getTargetInfo')).targetInfo.targetId
  const everyWindow = `(() => {${answers.file('/every-window.js')?.body}\n})()`

  /** Every new window stands still until it wears what all of them wear. */
  root.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, openerId } }) => {
    const control = root.connection()!.session(sessionId)!
    const opener = windows.get(openerId ?? '')
    if (targetId === mainId || opener) {
      const closed = detached(root, sessionId)
      windows.set(targetId, { control, page: pageOf(control), opener, closed })
      void closed.then(() => windows.delete(targetId))
      void atHomeInIndia(control)
      control.send('Page.addScriptToEvaluateOnNewDocument', { source: everyWindow, runImmediately: true }).catch(() => {}) // closed at once
    }
    control.send('Runtime.runIfWaitingForDebugger').catch(() => {})
  })
  await root.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] })

  const main = windows.get(mainId)!
  await guardLeaving(main.control, mainId)

  async function windowOf(frame: string): Promise<Window | undefined> {
    const own = windows.get(frame)
    if (own) return own
    type Tree = { frame: { id: string }; childFrames?: Tree[] }
    const holds = (tree: Tree): boolean => tree.frame.id === frame || (tree.childFrames?.some(holds) ?? false)
    for (const window of windows.values()) if (holds((await window.control.send('Page.getFrameTree')).frameTree)) return window
  }

  async function answer({ url, frame, origin: from, isDocument, text }: Asked): Promise<Answered> {
    const shown = isDocument ? windows.get(frame) : undefined
    if (url.origin !== origin) return shown ? elsewhere(url, shown) : 'pass' // frames inside a page may show what they like
    const path = decodeURIComponent(url.pathname)
    if (!path.startsWith('/host/')) {
      if (shown) shown.used = true
      return answers.file(path) ?? 404
    }
    // Only Nivra's own pages reach the host; a foreign page in a frame shows its own origin here.
    const window = from === origin ? await windowOf(frame) : undefined
    if (!window) return 403
    const args = JSON.parse(text() || 'null') ?? undefined
    const body = await answers.ask(path.slice('/host/'.length), args, window.page)
    return { type: typeof body === 'string' ? 'application/json' : 'application/gzip', body }
  }

  /** A window shows Nivra's pages or the one site that it was opened for. */
  function elsewhere(url: URL, window: Window): Answered {
    const allowed = ({ site }: Window) => url.protocol === 'https:' && url.host === site
    const opened = awaited.get(url.href)
    if (opened) {
      window.site = url.host
      opened(window)
    }
    if (allowed(window)) return 'pass'
    if (window.site) return 'nothing'
    if (window.opener && !window.used) void window.control.send('Page.close').catch(() => {})
    if (!window.opener?.site) answers.browse(url.href)
    else if (allowed(window.opener)) void window.opener.control.send('Page.navigate', { url: url.href }).catch(() => {})
    return 'nothing'
  }

  // Nivra's own pages use the camera, the microphone, the clipboard and the PC's place without being asked about each.
  await browser
    .defaultBrowserContext()
    .overridePermissions(origin, ['camera', 'microphone', 'geolocation', 'clipboard-read', 'clipboard-write', 'notifications'])
  const requests = await intercept(browser, [{ urlPattern: `${origin}/*` }, { urlPattern: 'http*://*', resourceType: 'Document' }], answer)

  const bringForward = async (window: Window) => {
    const { windowId, bounds } = await window.control.send('Browser.getWindowForTarget')
    if (bounds.windowState === 'minimized') await window.control.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
    await window.control.send('Page.bringToFront')
  }

  async function openSite({ href, host }: URL, { width, height }: Size) {
    const opened = new Promise<Window>(done => awaited.set(href, done))
    await run(main.control, `void open(${JSON.stringify(href)}, '', 'popup,noopener,width=${width},height=${height}')`)
    const window = await opened
    awaited.delete(href)
    void window.closed.then(() => sites.delete(host))
    return window
  }

  const mainMayBeLeft = () => mayLeave(main.control).catch(() => true) // the page that was asked has gone

  return {
    main: main.page,

    /** Asks whether the page in the main window may be left; entries that the user gives up no longer hold it. */
    mayLeave: mainMayBeLeft,

    /** Loads one of Nivra's own pages into the main window; false when the user chose to stay. */
    async show(address: string) {
      if (!(await mainMayBeLeft())) return false
      await tab.goto(`${origin}/${address}`)
      return true
    },

    bringForward: () => bringForward(main),

    /** Shows a warning in the page that the user is looking at, and in the next one when that page is left before it was read. */
    async warn(title: string, message: string, detail = '') {
      const texts = JSON.stringify([title, message, detail])
      while (windows.size > 0) {
        const focused = await Promise.all(
          [...windows.values()].map(window => run(window.control, 'document.hasFocus() && !!window.nivraWarn').catch(() => false)),
        )
        const window = [...windows.values()][focused.indexOf(true)] ?? main
        if (await run(window.control, `window.nivraWarn?.(...${texts})`).catch(() => false)) return
        await new Promise(done => setTimeout(done, 200))
      }
    },

    /** Shows an outside site, https only and nothing but its exact host; ends when the user closes the window. There is one window for each site. */
    async visit(address: string, size: Size) {
      const site = new URL(address)
      if (site.protocol !== 'https:') throw new Error(`Not a safe address: ${address}`)
      const open = sites.get(site.host)
      if (open) await bringForward(await open)
      else sites.set(site.host, openSite(site, size))
      await (await sites.get(site.host))?.closed
    },

    /** Ends when the main window has been closed. */
    closed: main.closed,

    /** Closes every window without asking. */
    async close() {
      const open = [...windows]
      for (const [targetId] of open) root.send('Target.closeTarget', { targetId }).catch(() => {})
      await Promise.all(open.map(([, { closed }]) => closed))
      await Promise.all([root.detach(), requests.detach()]).catch(() => {})
    },
  }
}

const pageOf = (control: CDPSession): Page => ({
  tell: (event, detail = null) =>
    void run(control, `dispatchEvent(new CustomEvent(${JSON.stringify(`nivra:${event}`)}, { detail: ${JSON.stringify(detail)} })), 0`).catch(() => {}), // the page has gone
})

const detached = (root: CDPSession, sessionId: string) =>
  new Promise<void>(done => {
    const listen = (gone: { sessionId: string }) => {
      if (gone.sessionId !== sessionId) return
      root.off('Target.detachedFromTarget', listen)
      done()
    }
    root.on('Target.detachedFromTarget', listen)
  })
