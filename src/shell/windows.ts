// Opens and closes the windows of the desktop: one main window that every screen loads into, the pop-ups that pages open, and outside sites in windows of their
// own.
import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import type { Browser, CDPSession, Page as Tab } from 'puppeteer-core'
import { argsIn } from '../toolkit/rules/travel.ts'
import { type Answered, type Asked, allowLoopback, type From, home, intercept, type Served, useIndianDates } from './browser.ts'
import { closableTools } from './dev-tools.ts'
import { reviveDead } from './dying.ts'
import { guardLeaving, mayLeave } from './leaving.ts'
import { mediaPath } from './media.ts'
import { runInPage, untilAnswered } from './run.ts'
import { outsideSites } from './sites.ts'
import { openTaking } from './taking.ts'
import { bringForward, newWindow, type Page, turnFullScreen, type Window } from './window.ts'

export type { Page }

/** What the host answers to the windows. */
export interface Answers {
  /** Returns a file that Nivra ships. */
  file(path: string): Served | undefined
  /**
   * Returns the reply for a path: the file that Nivra ships, with today's data put into a page, or a file of the user's own. A `window` is given when it loads
   * a page, and so leaves its former one.
   */
  serve(path: string, shipped: Served | undefined, window: Page | undefined): Promise<Served | number> | Served | undefined
  /** Returns the server's address of a photo or video, by its path here. */
  media(path: string): From | undefined
  /** Decides whether a frame may load an address; undefined when no rule is about this one. `holds` says whether the frame is in the given window. */
  framed?(url: URL, isRedirect: boolean, holds: (window: Page) => Promise<boolean>): Promise<Answered | undefined>
  /** Ends when no save is under way, or the save takes too long. */
  saved(): Promise<unknown>
  /** Returns the address of the first screen for the user who is logged in. */
  first(): string
  /** Returns an operation's answer as it travels to the page: a text, or gzip. */
  ask(name: string, args: unknown, from: Page): Promise<string | Buffer>
  /** Opens an address that isn't Nivra's in the default browser. */
  browse(address: string): unknown
  /** Gets a file that the user has downloaded at an outside site: where it lies, and the name that it should have. */
  arrived?(file: string, name: string): unknown
}

export type Windows = Awaited<ReturnType<typeof openWindows>>

/**
 * Makes `tab` the main window. Returns functions that open, show and close windows, warn the user or ask a question there, and take files from pages.
 * `answers`: the functions that answer the pages' requests.
 */
export async function openWindows(browser: Browser, tab: Tab, answers: Answers, origin = home) {
  /** All windows, by the id of their own frame. */
  const windows = new Map<string, Window>()
  const root = await browser.target().createCDPSession()
  const mainId = (await (await tab.createCDPSession()).send('Target.getTargetInfo')).targetInfo.targetId
  const everyWindow = `(() => {${answers.file('/every-window.js')?.body}\n})()`

  /** A new window waits until it has what every window needs: dates as in India, and Nivra's script. */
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
      void useIndianDates(control)
      control.send('Page.addScriptToEvaluateOnNewDocument', { source: everyWindow, runImmediately: true }).catch(() => {}) // closed at once
    }
    control.send('Runtime.runIfWaitingForDebugger').catch(() => {})
  })
  await root.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] })

  const main = windows.get(mainId)!
  await guardLeaving(main.control, mainId, answers.saved)
  const sites = outsideSites(main, answers.browse)
  const closeTools = await closableTools(root)
  /** The PDF files that windows show, by their paths there. */
  const papers = new Map<string, string>()

  async function windowOf(frame: string): Promise<Window | undefined> {
    const own = windows.get(frame)
    if (own) return own
    type Tree = { frame: { id: string }; childFrames?: Tree[] }
    const holds = (tree: Tree): boolean => tree.frame.id === frame || (tree.childFrames?.some(holds) ?? false)
    const asked = [...windows.values()].map(async window => {
      if (holds((await window.control.send('Page.getFrameTree')).frameTree)) return window
      throw new Error('The frame is in another window')
    })
    return Promise.any(asked).catch(() => undefined) // the first answer counts: the other windows may be busy
  }

  /** Resolves with the first of these windows that has the frame right in its page, not in another frame, whatever process draws it; others may be busy. */
  const holderOf = (frameId: string, among = [...windows.values()]): Promise<Window | undefined> =>
    Promise.any(among.map(window => window.control.send('DOM.getFrameOwner', { frameId }).then(() => window))).catch(() => undefined)

  async function answer({ url, frame, origin: from, isDocument, isRead, isRedirect, body: sent }: Asked): Promise<Answered> {
    const shown = isDocument ? windows.get(frame) : undefined
    const own = (page: Page) => [...windows.values()].filter(window => window.page === page)
    const framed = isDocument && !shown && (await answers.framed?.(url, isRedirect, async page => Boolean(await holderOf(frame, own(page)))))
    if (framed) return framed
    if (url.origin !== origin) {
      if (shown) return sites.decide(url, shown)
      // Nivra's own pages show every site in their frames, outside sites only what lets them.
      const holder = isDocument ? await holderOf(frame) : undefined
      return holder && !holder.site && !holder.opener?.site ? 'framed' : 'pass'
    }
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
    if (path === '/host/reloadAnew') {
      window.control.send('Page.reload', { ignoreCache: true }).catch(() => {}) // closed meanwhile
      return 204
    }
    if (path === '/host/developerTools') {
      await closeTools()
      return 204
    }
    if (path === '/host/fullScreen') {
      await turnFullScreen(window)
      return 204
    }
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

  /** Returns the window beside the main one that shows this page of Nivra's. */
  async function besideWith(address: string) {
    const others = [...windows.values()].filter(window => window !== main)
    const shows = ({ control }: Window) => runInPage(control, `location.pathname === '/${address}'`).catch(() => false)
    return others[(await Promise.all(others.map(shows))).indexOf(true)]
  }

  const mainMayBeLeft = () => mayLeave(main.control).catch(() => true) // the page that was asked has gone

  /** Returns the window that the user is working in. */
  async function inFront() {
    const open = [...windows.values()]
    const focused = await Promise.all(open.map(({ control }) => runInPage(control, 'document.hasFocus() && !!window.nivraWarn').catch(() => false)))
    return open[focused.indexOf(true)] ?? main
  }

  /** Shows a warning in the page that the user is looking at. When that page is left before it was read, the next one shows it. */
  async function warn(title: string, message: string, detail = '', icon: 'warning' | 'error' = 'warning') {
    const texts = JSON.stringify([title, message, detail, icon])
    while (windows.size > 0) {
      if (await runInPage((await inFront()).control, `window.nivraWarn?.(...${texts})`, untilAnswered).catch(() => false)) return
      await new Promise(done => setTimeout(done, 200))
    }
  }

  let isTelling = false
  /** Returns the function that loads a dead page again, or the page that `instead` names, and tells the user. It first waits for a save that is under way. */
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

    /** Asks the user whether the page in the main window may be left, if it has unsaved entries. After a yes these no longer hold it. */
    mayLeave: mainMayBeLeft,

    /**
     * Loads one of Nivra's own pages into the main window; false when the user chose to stay. "Back" doesn't lead from there to the first picture or to another
     * user's pages.
     */
    async show(address: string) {
      if (!(await mainMayBeLeft())) return false
      await tab.goto(`${origin}/${address}`)
      await main.control.send('Page.resetNavigationHistory').catch(() => {}) // the window may have been closed meanwhile
      return true
    },

    bringForward: () => bringForward(main),

    /** Closes the windows beside the main one and ends the logins at outside sites, when another company's books open. */
    async alone() {
      const others = [...windows].filter(([, window]) => window !== main)
      for (const [targetId] of others) root.send('Target.closeTarget', { targetId }).catch(() => {})
      await Promise.all([...others.map(([, { closed }]) => closed), root.send('Storage.clearCookies'), sites.forget()])
    },

    warn,

    /**
     * Asks the user a question in the page that they are looking at, through the function that the page has published as `name`. When that page is left before
     * the answer, the next one asks. Null when nobody answers.
     */
    async consult<T>(name: string, question: object) {
      const asks = `window[${JSON.stringify(name)}]`
      const asked = `${asks} && (async () => [await ${asks}(${JSON.stringify(question)})])().catch(() => [])`
      for (let tries = 100; tries > 0 && windows.size > 0; tries--) {
        const answered = await runInPage<[T?] | undefined>((await inFront()).control, asked, untilAnswered).catch(() => undefined)
        if (answered) return answered[0] ?? null
        await new Promise(done => setTimeout(done, 100)) // the next page is still opening
      }
      return null
    },

    visit: sites.visit,

    /** Writes a blob of the page into a folder, and returns the file's path. Fails when the page has gone. */
    async take(blob: string, folder: string, from: Page) {
      const window = [...windows.values()].find(({ page }) => page === from)
      if (!window) throw new Error('The page has gone')
      return take(window.control, blob, folder)
    },

    /**
     * Returns the paths of the files that the user has dropped on a page. The page has published them as `nivraDropped`: the browser doesn't tell it their
     * paths.
     */
    async dropped(from: Page) {
      const window = [...windows.values()].find(({ page }) => page === from)
      const count = window ? await runInPage<number>(window.control, 'window.nivraDropped?.length ?? 0') : 0
      const paths: string[] = []
      for (let place = 0; place < count; place++) {
        const { result } = await window!.control.send('Runtime.evaluate', { expression: `nivraDropped[${place}]` })
        if (result.objectId) paths.push((await window!.control.send('DOM.getFileInfo', { objectId: result.objectId })).path)
      }
      return paths.filter(Boolean)
    },

    /** Opens one of Nivra's own pages in a window beside the others, or brings it to the front if it is open. `from` is the page that asks. */
    async beside(address: string, { width, height }: { width: number; height: number }, from: Page) {
      const open = await besideWith(address)
      if (open) return bringForward(open)
      const opener = [...windows.values()].find(({ page }) => page === from) ?? main
      await runInPage(opener.control, `void open('/${address}', '', 'popup,width=${width},height=${height}')`)
    },

    /** Returns the page that `beside` has opened at this address; undefined when its window isn't open. */
    pageBeside: async (address: string) => (await besideWith(address))?.page,

    /** Shows a PDF in a window of its own, where the user can print it. */
    async showPdf(file: string) {
      const address = `/${basename(file)}`
      papers.set(address, file)
      await runInPage(main.control, `void open(${JSON.stringify(encodeURI(address))}, '', 'popup,width=900,height=700')`)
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
