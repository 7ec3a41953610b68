// Documents are laid out where nobody sees them: in a second browser, started when first needed and closed when idle.
import type { Browser, PDFOptions, Page as Tab } from 'puppeteer-core'
import { atHomeInIndia, home, intercept, openBrowser, type Served } from './browser.ts'

/** Long enough for the next customer: starting the browser takes longer than a document. */
const IDLE_MS = 5 * 60_000

/** Documents may use styles, pictures and fonts of their own and of Nivra's; their scripts don't run. */
const policy = "default-src 'none'; style-src 'self' 'unsafe-inline'; img-src 'self' data:; font-src 'self' data:"

export type Hidden = ReturnType<typeof openHidden>

/** `file` gives the styles, pictures and fonts that Nivra ships. */
export function openHidden(file: (path: string) => Served | undefined) {
  const documents = new Map<string, string>()
  let browser: Promise<Browser> | undefined
  let idle: NodeJS.Timeout | undefined
  let numbered = 0

  async function start() {
    const started = await openBrowser({ headless: true })
    started.on('disconnected', () => (browser = undefined))
    await intercept(started, [{ urlPattern: 'http*://*' }], async ({ url }) => {
      if (url.origin !== home) return 'nothing'
      const document = documents.get(url.pathname)
      return document === undefined
        ? (file(url.pathname) ?? 404)
        : { body: document, type: 'text/html; charset=utf-8', headers: { 'content-security-policy': policy } }
    })
    return started
  }

  async function close() {
    clearTimeout(idle)
    const open = browser
    browser = undefined
    await (await open?.catch(() => undefined))?.close()
  }

  function ready() {
    clearTimeout(idle)
    browser ??= start()
    browser.catch(() => (browser = undefined))
    return browser
  }
  function rest() {
    clearTimeout(idle)
    if (documents.size === 0) idle = setTimeout(close, IDLE_MS).unref()
  }

  /** Lays out a document and hands its page over; the page goes when the work ends, however it ends. */
  async function use<T>(html: string, work: (page: Tab) => Promise<T>): Promise<T> {
    const address = `/document/${++numbered}`
    documents.set(address, html)
    let page: Tab | undefined
    try {
      page = await (await ready()).newPage()
      await atHomeInIndia(await page.createCDPSession())
      await page.goto(home + address)
      return await work(page)
    } finally {
      documents.delete(address)
      void page?.close().catch(() => {}) // nobody waits for it
      rest()
    }
  }

  return {
    use,
    /** Starts the browser for a document that is about to come. */
    warm: () => void ready().then(rest, () => {}),
    /** On A4 with its backgrounds, unless the document or the options say otherwise. */
    pdf: (html: string, options: PDFOptions = {}) => use(html, page => page.pdf({ format: 'A4', printBackground: true, preferCSSPageSize: true, ...options })),
    close,
  }
}
