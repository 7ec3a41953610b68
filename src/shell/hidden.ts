// Documents are laid out where nobody sees them: in a second browser, started when first needed and closed when idle.
import type { Browser, PDFOptions, Page as Tab } from 'puppeteer-core'
import { atHomeInIndia, home, intercept, openBrowser, type Served } from './browser.ts'

const IDLE_MS = 60_000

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

  /** Lays out a document and hands its page over; the page is gone when the work ends, however it ends. */
  async function use<T>(html: string, work: (page: Tab) => Promise<T>): Promise<T> {
    clearTimeout(idle)
    const address = `/document/${++numbered}`
    documents.set(address, html)
    let page: Tab | undefined
    try {
      browser ??= start()
      browser.catch(() => (browser = undefined))
      page = await (await browser).newPage()
      await atHomeInIndia(await page.createCDPSession())
      await page.goto(home + address)
      return await work(page)
    } finally {
      documents.delete(address)
      await page?.close().catch(() => {})
      clearTimeout(idle)
      if (documents.size === 0) idle = setTimeout(close, IDLE_MS).unref()
    }
  }

  return {
    use,
    /** On A4 with its backgrounds, unless the document or the options say otherwise. */
    pdf: (html: string, options: PDFOptions = {}) => use(html, page => page.pdf({ format: 'A4', printBackground: true, preferCSSPageSize: true, ...options })),
    close,
  }
}
