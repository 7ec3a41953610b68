// The windows of the desktop: one main window that every screen loads into, and pop-ups beside it.
import type { Browser, CDPSession, Page as Tab } from 'puppeteer-core'
import { type Answered, type Asked, atHomeInIndia, home, intercept, type Served } from './browser.ts'

/** The page of a window, as the host sees it. Frames inside a page count as their window; the same window is always the same object. */
export interface Page {
  /** Sends the page the event `nivra:NAME`. */
  tell(event: string, detail?: unknown): void
}

interface Window {
  control: CDPSession
  page: Page
}

export interface Answers {
  file(path: string): Served | undefined
  ask(name: string, args: unknown, from: Page): Promise<unknown>
}

export type Windows = Awaited<ReturnType<typeof openWindows>>

/** `tab` becomes the main window. */
export async function openWindows(browser: Browser, tab: Tab, answers: Answers, origin = home) {
  /** By the id of the window's own frame. */
  const windows = new Map<string, Window>()
  const root = await browser.target().createCDPSession()
  const mainId = (await (await tab.createCDPSession()).send('Target.getTargetInfo')).targetInfo.targetId

  /** Every new window stands still until it wears what all of them wear. */
  root.on('Target.attachedToTarget', async ({ sessionId, targetInfo: { targetId, openerId } }) => {
    const control = root.connection()!.session(sessionId)!
    if (targetId === mainId || (openerId && windows.has(openerId))) {
      windows.set(targetId, { control, page: pageOf(control) })
      await atHomeInIndia(control)
    }
    await control.send('Runtime.runIfWaitingForDebugger').catch(() => {})
  })
  root.on('Target.detachedFromTarget', ({ sessionId }) => {
    for (const [id, { control }] of windows) if (control.id() === sessionId) windows.delete(id)
  })
  await root.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] })

  const main = windows.get(mainId)!

  async function windowOf(frame: string): Promise<Window | undefined> {
    const own = windows.get(frame)
    if (own) return own
    type Tree = { frame: { id: string }; childFrames?: Tree[] }
    const holds = (tree: Tree): boolean => tree.frame.id === frame || (tree.childFrames?.some(holds) ?? false)
    for (const window of windows.values()) if (holds((await window.control.send('Page.getFrameTree')).frameTree)) return window
  }

  async function answer({ url, frame, origin: from, text }: Asked): Promise<Answered> {
    const path = decodeURIComponent(url.pathname)
    if (!path.startsWith('/host/')) return answers.file(path) ?? 404
    // Only Nivra's own pages reach the host; a foreign page in a frame shows its own origin here.
    const window = from === origin ? await windowOf(frame) : undefined
    if (!window) return 403
    return {
      type: 'application/json',
      body: JSON.stringify(await answers.ask(path.slice('/host/'.length), JSON.parse(text() || 'null') ?? undefined, window.page)),
    }
  }
  await intercept(browser, [{ urlPattern: `${origin}/*` }], answer)

  return {
    main: main.page,
    /** Loads one of Nivra's own pages into the main window; false when the user chose to stay. */
    async show(address: string) {
      await tab.goto(`${origin}/${address}`)
      return true
    },
  }
}

const pageOf = (control: CDPSession): Page => ({
  tell: (event, detail = null) =>
    void control
      .send('Runtime.evaluate', { expression: `dispatchEvent(new CustomEvent(${JSON.stringify(`nivra:${event}`)}, { detail: ${JSON.stringify(detail)} }))` })
      .catch(() => {}), // the page has gone
})
