// The windows of the desktop: one main window that every screen loads into, the pop-ups that pages open, and outside sites in windows of their own.
import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import type { Browser, CDPSession, Page as Tab } from 'puppeteer-core'
import { argsIn } from '../toolkit/rules/travel.ts'
import { type Answered, type Asked, allowLoopback, atHomeInIndia, type From, home, intercept, type Served } from './browser.ts'
import { reviveDead } from './dying.ts'
import { guardLeaving, mayLeave } from './leaving.ts'
import { mediaPath } from './media.ts'
import { run } from './run.ts'
import { outsideSites } from './sites.ts'
import { openTaking } from './taking.ts'
import { bringForward, newWindow, type Page, type Window } from './window.ts'

export type { Page }

export interface Answers {
  file(path: string): Served | undefined
  /** What leaves for a path: the file that Nivra ships, with what holds now put into a page, or one of the user's own. A window that loads a page leaves its former one. */
  serve(path: string, shipped: Served | undefined, window: Page | undefined): Promise<Served | number> | Served | undefined
  /** Where a photo or video of the server's is, by its path here. */
  media(path: string): From | undefined
  /** Where a frame may lead that one of Nivra's own windows holds; undefined when this is nobody's business. */
  framed?(url: URL, isRedirect: boolean, holds: (window: Page) => Promise<boolean>): Promise<Answered | undefined>
  /** Ends when no save is under way, or takes too long. */
  saved(): Promise<unknown>
  /** Where whoever is logged in begins. */
  first(): string
  /** The answer as it travels to the page: a text, or one that was squeezed. */
  ask(name: string, args: unknown, from: Page): Promise<string | Buffer>
  /** Opens an address that isn't Nivra's in the default browser. */
  browse(address: string): unknown
  /** The user has downloaded something at an outside site, which lies in this file under no name of its own. */
  arrived?(file: string, name: string): unknown
}

export type Windows = Awaited<ReturnType<typeof openWindows>>

/** `tab` becomes the main window. */
export async function openWindows(browser: Browser, tab: Tab, answers: Answers, origin = home) {
  /** By the id of the window's own frame. */
  const windows = new Map<string, Window>()
  const root = await browser.target().createCDPSession()
  const mainId = (await (await tab.createCDPSession()).send('Target.getTargetInfo')).targetInfo.targetId
  const everyWindow = `(() => {${answers.file('/every-window.js')?.body}\n})()`

  /** Every new window stands still until it wears what all of them wear. */
  root.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, openerId } }) => {
    const control = root.connection()!.session(sessionId)!
    const opener = windows.get(openerId ?? '')
    if (targetId === mainId || opener) {
      const window = newWindow(root, control, opener)
      windows.set(targetId, window)
      void window.closed.then(() => {
        windows.delete(targetId)
        window.page.closed = true
      })
      reviveDead(control, targetId === mainId ? [openAgain(control), openAgain(control, answers.first)] : [openAgain(control)])
      void atHomeInIndia(control)
      control.send('Page.addScriptToEvaluateOnNewDocument', { source: everyWindow, runImmediately: true }).catch(() => {}) // closed at once
    }
    control.send('Runtime.runIfWaitingForDebugger').catch(() => {})
  })
  await root.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] })

  const main = windows.get(mainId)!
  await guardLeaving(main.control, mainId, answers.saved)
  const sites = outsideSites(main, answers.browse)
  /** PDFs that have a window of their own, by their addresses there. */
  const papers = new Map<string, string>()

  async function windowOf(frame: string): Promise<Window | undefined> {
    const own = windows.get(frame)
    if (own) return own
    type Tree = { frame: { id: string }; childFrames?: Tree[] }
    const holds = (tree: Tree): boolean => tree.frame.id === frame || (tree.childFrames?.some(holds) ?? false)
    for (const window of windows.values()) if (holds((await window.control.send('Page.getFrameTree')).frameTree)) return window
  }

  /** A frame right in the page of a window, whatever process draws it. */
  async function isHeldBy(page: Page, frameId: string) {
    const window = [...windows.values()].find(window => window.page === page)
    return (await window?.control.send('DOM.getFrameOwner', { frameId }).catch(() => undefined)) !== undefined
  }

  async function answer({ url, frame, origin: from, isDocument, isRead, isRedirect, body: sent }: Asked): Promise<Answered> {
    const shown = isDocument ? windows.get(frame) : undefined
    const framed = isDocument && !shown && (await answers.framed?.(url, isRedirect, page => isHeldBy(page, frame)))
    if (framed) return framed
    if (url.origin !== origin) return shown ? sites.leads(url, shown) : 'pass' // frames inside a page may show what they like
    if (shown?.site || shown?.opener?.site) return 'nothing' // an outside site has no business with Nivra's pages
    if (url.pathname.startsWith(mediaPath)) return (isRead && !isDocument && answers.media(url.pathname + url.search)) || 404
    const path = decodeURIComponent(url.pathname)
    if (!path.startsWith('/host/')) {
      if (shown) shown.used = true
      const paper = papers.get(path)
      if (paper) return { type: 'application/pdf', body: readFileSync(paper) }
      return answers.serve(path, answers.file(path), shown?.page) ?? 404
    }
    // Only Nivra's own pages reach the host; a foreign page in a frame shows its own origin here.
    const window = from === origin ? await windowOf(frame) : undefined
    if (!window) return 403
    const body = await answers.ask(path.slice('/host/'.length), argsIn(sent()), window.page)
    return { type: typeof body === 'string' ? 'application/json' : 'application/gzip', body }
  }

  // Nivra's own pages use the camera, the microphone, the clipboard and the PC's place without being asked about each.
  await browser
    .defaultBrowserContext()
    .overridePermissions(origin, ['camera', 'microphone', 'geolocation', 'clipboard-read', 'clipboard-write', 'clipboard-sanitized-write', 'notifications'])
  await allowLoopback(root, origin) // a frame may show a page of this PC where its `allow` says so
  const requests = await intercept(browser, [{ urlPattern: `${origin}/*` }, { urlPattern: 'http*://*', resourceType: 'Document' }], answer)

  const take = openTaking(root, answers.arrived)

  const mainMayBeLeft = () => mayLeave(main.control).catch(() => true) // the page that was asked has gone

  /** The window that the user is working in. */
  async function inFront() {
    const open = [...windows.values()]
    const focused = await Promise.all(open.map(({ control }) => run(control, 'document.hasFocus() && !!window.nivraWarn').catch(() => false)))
    return open[focused.indexOf(true)] ?? main
  }

  /** Shows a warning in the page that the user is looking at, and in the next one when that page is left before it was read. */
  async function warn(title: string, message: string, detail = '') {
    const texts = JSON.stringify([title, message, detail])
    while (windows.size > 0) {
      if (await run((await inFront()).control, `window.nivraWarn?.(...${texts})`).catch(() => false)) return
      await new Promise(done => setTimeout(done, 200))
    }
  }

  let isTelling = false
  /** Loads a dead page again, or another one in its place, and says so. What it was saving comes first. */
  function openAgain(control: CDPSession, instead?: () => string) {
    return async () => {
      await answers.saved()
      await (instead ? control.send('Page.navigate', { url: `${origin}/${instead()}` }) : control.send('Page.reload'))
      if (isTelling) return
      isTelling = true
      await warn('The page had stopped working', 'Nivra has opened a fresh one. What was not saved yet must be entered again.')
      isTelling = false
    }
  }

  return {
    main: main.page,

    /** Asks whether the page in the main window may be left; entries that the user gives up no longer hold it. */
    mayLeave: mainMayBeLeft,

    /** Loads one of Nivra's own pages into the main window; false when the user chose to stay. From there no way leads back, neither to the first picture nor to another user's pages. */
    async show(address: string) {
      if (!(await mainMayBeLeft())) return false
      await tab.goto(`${origin}/${address}`)
      await main.control.send('Page.resetNavigationHistory')
      return true
    },

    bringForward: () => bringForward(main),

    /** Another company's books open: the windows beside the main one close, and the logins at outside sites end. */
    async alone() {
      const others = [...windows].filter(([, window]) => window !== main)
      for (const [targetId] of others) root.send('Target.closeTarget', { targetId }).catch(() => {})
      await Promise.all([...others.map(([, { closed }]) => closed), root.send('Storage.clearCookies'), sites.forget()])
    },

    warn,

    /** Asks the user something in the page that they are looking at, by a name that the page has published; null when it is left unanswered. */
    async consult<T>(name: string, question: object) {
      const asked = `window[${JSON.stringify(name)}]?.(${JSON.stringify(question)})`
      return ((await run<T | undefined>((await inFront()).control, asked).catch(() => null)) ?? null) as T | null
    },

    visit: sites.visit,

    /** Takes over what a page has made, by its blob's address, into a folder; answers the file. Fails when the page has gone. */
    async take(blob: string, folder: string, from: Page) {
      const window = [...windows.values()].find(({ page }) => page === from)
      if (!window) throw new Error('The page has gone')
      return take(window.control, blob, folder)
    },

    /** Where the files are that the user has dropped on a page, which has published them as `nivraDropped`. No page is told that by the browser. */
    async dropped(from: Page) {
      const window = [...windows.values()].find(({ page }) => page === from)
      const count = window ? await run<number>(window.control, 'window.nivraDropped?.length ?? 0') : 0
      const paths: string[] = []
      for (let place = 0; place < count; place++) {
        const { result } = await window!.control.send('Runtime.evaluate', { expression: `nivraDropped[${place}]` })
        if (result.objectId) paths.push((await window!.control.send('DOM.getFileInfo', { objectId: result.objectId })).path)
      }
      return paths.filter(Boolean)
    },

    /** One of Nivra's own pages in a window beside the others; there is one of each. `from` opens it. */
    async beside(address: string, { width, height }: { width: number; height: number }, from: Page) {
      const shows = ({ control }: Window) => run(control, `location.pathname === '/${address}'`).catch(() => false)
      const others = [...windows.values()].filter(window => window !== main)
      const open = others[(await Promise.all(others.map(shows))).indexOf(true)]
      if (open) return bringForward(open)
      const opener = [...windows.values()].find(({ page }) => page === from) ?? main
      await run(opener.control, `void open('/${address}', '', 'popup,width=${width},height=${height}')`)
    },

    /** Shows a PDF in a window of its own, from where it can be printed. */
    async showPdf(file: string) {
      const address = `/${basename(file)}`
      papers.set(address, file)
      await run(main.control, `void open(${JSON.stringify(encodeURI(address))}, '', 'popup,width=900,height=700')`)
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
