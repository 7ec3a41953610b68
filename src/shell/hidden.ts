// Lays out documents where nobody sees them: in a second browser, which starts when it is first needed and closes when idle.
import { existsSync, mkdirSync, mkdtempSync, readdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page as Tab } from 'puppeteer-core'
import { allowLoopback, home, intercept, openBrowser, type Served, useIndianDates } from './browser.ts'
import { openDots } from './dots.ts'
import { deleteQuietly } from './files.ts'
import { mediaAt, mediaPath } from './media.ts'

/** Long enough for the next customer: starting the browser takes longer than a document. */
const IDLE_MS = 5 * 60_000
/** How long a document may take; each 20 characters add a millisecond. */
const PATIENCE_MS = 30_000

/** Documents may use styles, pictures and fonts of their own and of Nivra's; their scripts don't run. */
const policy = "default-src 'none'; style-src 'self' 'unsafe-inline'; img-src 'self' data:; font-src 'self' data:"

export interface How {
  /** The address of the server that has the document's photos. */
  media?: string
  /** Leaves the page that is ready to the next bill, and opens another one. */
  aside?: boolean
}

export type Hidden = ReturnType<typeof openHidden>

/** The browser has ended the page. */
class Died extends Error {}

/**
 * Returns functions that lay out documents in a hidden browser. `pdf` makes a PDF of a document. `use` gives the document's page to your function. `file`:
 * reads the styles, pictures and fonts that Nivra ships. `folder`: for the browser's own files. It is emptied at each start.
 */
export function openHidden(file: (path: string) => Served | undefined, folder = mkdtempSync(join(tmpdir(), 'nivra-'))) {
  let running: ReturnType<typeof start> | undefined
  /** An empty page, ready for the next document: opening one takes as long as printing it. */
  let spare: ReturnType<typeof openPage> | undefined
  let idle: NodeJS.Timeout | undefined
  let inUse = 0
  /** The servers of documents with photos, by the frames that show them. */
  const servers = new Map<string, string>()

  async function start() {
    if (existsSync(folder)) for (const left of readdirSync(folder)) void deleteQuietly(join(folder, left)) // left by a browser that still held its files on Windows
    mkdirSync(folder, { recursive: true })
    const profile = mkdtempSync(join(folder, 'browser-'))
    const started = await openBrowser({ headless: true, profile })
    await intercept(started, [{ urlPattern: 'http*://*' }], async ({ url, frame }) => {
      if (url.origin !== home) return 'nothing'
      if (url.pathname.startsWith(mediaPath)) return mediaAt(servers.get(frame) ?? '', url.pathname + url.search) ?? 404
      return url.pathname === '/document'
        ? { body: '', type: 'text/html; charset=utf-8', headers: { 'content-security-policy': policy } }
        : (file(url.pathname) ?? 404)
    })
    await allowLoopback(await started.target().createCDPSession(), home)
    return { browser: started, profile }
  }

  function begin() {
    const begun = start()
    const forget = () => {
      if (running === begun) running = spare = undefined // else it was closed, and there may be another one
    }
    begun.then(({ browser }) => browser.on('disconnected', forget), forget)
    return begun
  }

  /** Ends the browser. The next document starts another. */
  async function close() {
    clearTimeout(idle)
    const begun = running
    running = spare = undefined
    const open = await begun?.catch(() => undefined)
    if (!open) return
    await open.browser.close().catch(console.error)
    await deleteQuietly(open.profile)
  }

  async function openPage() {
    clearTimeout(idle)
    const { browser } = await (running ??= begin())
    const page = await browser.newPage()
    const died = new Promise<never>((_, fail) => page.once('error', ({ message }) => fail(new Died(message))))
    died.catch(() => {}) // a page that dies while nobody uses it is no fault
    const prepare = async () => {
      await useIndianDates(await page.createCDPSession())
      await page.goto(`${home}/document`)
    }
    await Promise.race([prepare(), died]) // a dead page answers nothing, for minutes
    return { page, died }
  }

  /** Opens a page for the next document, and closes the browser when none comes for five minutes. */
  function warm() {
    spare ??= openPage()
    spare.catch(() => (spare = undefined))
    clearTimeout(idle)
    idle = setTimeout(() => inUse === 0 && close(), IDLE_MS).unref()
  }

  /** Lays out a document and hands its page to `work`. The page closes when that ends, however it ends. */
  async function layOut<T>(html: string, work: (page: Tab) => Promise<T>, { media, aside }: How): Promise<T> {
    const ready = aside ? undefined : spare
    if (!aside) spare = undefined
    inUse++
    let page: Tab | undefined
    let frame = ''
    async function fill(page: Tab) {
      if (media) {
        frame = (await (await page.createCDPSession()).send('Target.getTargetInfo')).targetInfo.targetId
        servers.set(frame, media)
      }
      page.setDefaultTimeout(PATIENCE_MS + html.length / 20)
      await page.setContent(html, media ? { waitUntil: 'domcontentloaded' } : undefined) // a photo may take its time
      return work(page)
    }
    try {
      const opened = await (ready?.catch(openPage) ?? openPage())
      page = opened.page
      return await Promise.race([fill(page), opened.died])
    } finally {
      servers.delete(frame)
      void page?.close().catch(() => {}) // nobody waits for it
      if (--inUse === 0 && running) warm()
    }
  }

  /** Lays out a document, hands its page to `work` and returns what that returns. If the page dies, all is done once more in a fresh one. */
  const use = <T>(html: string, work: (page: Tab) => Promise<T>, how: How = {}) =>
    layOut(html, work, how).catch(error => {
      if (!(error instanceof Died)) throw error
      return layOut(html, work, { ...how, aside: true })
    })

  return {
    use,
    warm,
    /** Returns a script that Nivra ships, to run in a document's page. */
    script: (name: string) => String(file(`/${name}.js`)?.body),
    /** Returns the document as a PDF: on A4, unless it has a page rule of its own. */
    pdf: (html: string) => use(html, page => page.pdf({ format: 'A4', printBackground: true, preferCSSPageSize: true, tagged: false })),
    /** Draws for printers. */
    dots: openDots(use, () => String(file('/dots.js')?.body)),
    close,
  }
}
