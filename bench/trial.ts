// Opens a whole Nivra to measure in: a practice cloud, a logged-in user and one window.
import { fork } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import type { HTTPRequest, KeyInput, Page } from 'puppeteer-core'
import type { PracticeCloud } from '../practice-cloud/cloud.ts'
import type { Database } from '../src/books/database.ts'
import type { Road } from '../src/core/host/cloud.ts'
import { pageFiles } from '../src/frame/host/pages.ts'
import { openBrowser } from '../src/shell/browser.ts'
import { openHidden } from '../src/shell/hidden.ts'
import type { ShopPlace } from '../src/shop-network/host/config.ts'
import { openNivra } from '../src/test/nivra.ts'
import type { Call } from './cloud.ts'

export type Trial = Awaited<ReturnType<typeof openTrial>>

const blank = { type: 'text/html', body: '<!doctype html><title>Blank</title><input id="box"><script>box.focus()</script>' }

declare global {
  interface Window {
    readyAt?: number
  }
}

export type Cloud = Pick<PracticeCloud, 'base' | 'misbehave' | 'behave' | 'shopServer' | 'close'> & {
  road?: Road
  books: () => Database
  customers: (count: number) => Promise<void>
  lessons: (count: number) => Promise<void>
}

/** Starts the practice cloud in a process of its own. `busy`: the shop with 100,000 products. */
async function openCloud(busy: boolean, company: string): Promise<Cloud> {
  const server = fork('build/cloud.mjs', [busy ? 'busy' : '', company], { serialization: 'advanced', execArgv: [] })
  const waiting: ((answer: never) => void)[] = []
  const opened = new Promise<string>(done => waiting.push(done))
  server.on('message', ({ id, answer }: { id: number; answer: never }) => waiting[id]!(answer))
  const call =
    (name: Call['name']) =>
    (...given: unknown[]) =>
      new Promise<never>(done => server.send({ id: waiting.push(done) - 1, name, given }))
  const books: Database = {
    query: call('query'),
    find: call('find'),
    insert: call('insert'),
    insertAll: call('insertAll'),
    update: call('update'),
    updateAmong: call('updateAmong'),
    add: call('add'),
    remove: call('remove'),
    transaction: work => work(books), // no transaction is needed, for nobody else writes
  }
  return {
    base: await opened,
    books: () => books,
    misbehave: (...given) => void call('misbehave')(...given),
    behave: () => void call('behave')(),
    shopServer: connected => void call('shopServer')(connected),
    customers: call('customers'),
    lessons: call('lessons'),
    close: async () => void server.kill(),
  }
}

const opened = new Set<Trial>()
/** The window that a row used last, and when. */
let inUse: Page | undefined
let usedAt = 0

/** Returns the window in a wrapper that notes each use, so that a stuck row is noticed. */
const usedByRows = (page: Page) =>
  new Proxy(page, {
    get(_, name) {
      inUse = page
      usedAt = Date.now()
      const its = Reflect.get(page, name, page)
      return typeof its === 'function' ? its.bind(page) : its
    },
  })

/** Saves a picture of the window after a row was stuck, and reloads the page for the next row. Returns the path of the picture. */
export async function startAfresh(what: string) {
  const page = inUse
  const picture = `build/bench/${what.replace(/\W+/g, '-')}.png` as const
  mkdirSync('build/bench', { recursive: true })
  const isTaken = await inTime(10_000, page?.screenshot({ path: picture })).then(Boolean, () => false)
  for (const trial of opened) trial.behaves()
  await inTime(30_000, page?.reload()).catch(() => {}) // ends what still waits in the page
  return isTaken ? picture : 'no picture'
}

/** Rows call this during long work without the window, so that they don't count as stuck. */
export const stillAtWork = () => void (usedAt = Date.now())

/** Waits for `found` and returns it. Throws when no window has been used for `ms` milliseconds meanwhile: then the row is stuck. */
export async function inTime<Found>(ms: number, found: Found) {
  usedAt = Date.now()
  const ended = new AbortController()
  async function stopped(): Promise<never> {
    while (Date.now() - usedAt < ms) await setTimeout(500, undefined, ended)
    throw new Error(`Nothing came for ${ms / 1000} s`)
  }
  try {
    return await Promise.race([found, stopped()])
  } finally {
    ended.abort()
  }
}

export const closeTrials = () => Promise.all([...opened].map(trial => trial.close()))

/** Opens a Nivra to measure in. `cloud`: instead of the practice cloud; `pages`: instead of the usual pages. */
export async function openTrial({
  busy = false,
  company = 'NIVRA1',
  shopPlace = undefined as ShopPlace | undefined,
  cloud = openCloud(busy, company),
  pages = pageFiles('build/page'),
} = {}) {
  const hidden = openHidden(pages)
  const browser = await openBrowser({ headless: true, watched: true })
  const file = (path: string) => (path === '/blank' ? blank : pages(path))
  const nivra = await openNivra({
    browser,
    hidden,
    file,
    origin: 'https://bench.nivra.localhost',
    as: 1,
    company,
    shopPlace,
    cloud: await cloud,
  })
  const { origin, host } = nivra
  const { ask } = host
  const page = usedByRows(nivra.page)
  await page.emulateFocusedPage(true)
  await page.evaluateOnNewDocument(() => addEventListener('beforeunload', event => event.stopImmediatePropagation())) // no question about unsaved entries
  /** The open requests of the page. Puppeteer's own count is of no use: it keeps requests of pages that were left. */
  const waiting = new Set<HTTPRequest>()
  nivra.page.on('request', request => void waiting.add(request))
  nivra.page.on('response', response => void waiting.delete(response.request()))
  nivra.page.on('requestfailed', request => void waiting.delete(request))
  nivra.page.on('framenavigated', frame => frame === nivra.page.mainFrame() && waiting.clear())

  const trial = {
    ...nivra,
    page,
    browser,
    /** Opens a page, and returns the milliseconds until the element `ready` is there. */
    async opens(address: string, ready: string) {
      await page.bringToFront()
      const { identifier } = await page.evaluateOnNewDocument(noteWhenReady, ready)
      await page.goto(`${origin}/${address}`)
      const at = await page.waitForFunction(() => window.readyAt)
      await page.removeScriptToEvaluateOnNewDocument(identifier)
      return at.jsonValue() as Promise<number>
    },
    /** Presses a key that leads to another page, and returns the milliseconds until that page's element `ready` is there. */
    async leads(key: KeyInput, ready: string) {
      const { identifier } = await page.evaluateOnNewDocument(noteWhenReady, ready)
      // The time of the key is kept in the window's name, which stays from page to page.
      await page.evaluate(() => {
        const note = () => void (window.name = String(performance.timeOrigin + performance.now()))
        addEventListener('keydown', note, { capture: true, once: true })
      })
      const led = page.waitForNavigation()
      await page.keyboard.press(key)
      await led
      const time = await page.waitForFunction(() => window.readyAt && performance.timeOrigin + window.readyAt - Number(window.name))
      await page.removeScriptToEvaluateOnNewDocument(identifier)
      return time.jsonValue() as Promise<number>
    },
    /** Waits until the page has its long list from the server, and half a second more. */
    async stocked() {
      await page.waitForFunction(() => performance.getEntriesByType('resource').some(({ name }) => name.endsWith('/host/readAndKeep')), { timeout: 60_000 })
      await setTimeout(500)
    },
    /** Waits until the page has had no open request for half a second. */
    async quiet() {
      for (let since = Date.now(); Date.now() - since < 500; await setTimeout(20)) if (waiting.size) since = Date.now()
    },
    /** Presses a key, and returns the milliseconds for which the page works on it, while the user waits. */
    presses: (key: KeyInput) => keepsAtWork(() => page.keyboard.press(key)),
    keepsAtWork,
    /** Takes back all that a row has changed about requests: delays, failures and replaced answers. */
    behaves() {
      nivra.cloud.behave()
      host.ask = ask
    },
    async close() {
      opened.delete(trial)
      await nivra.close()
      await Promise.all([browser.close(), hidden.close()])
    },
  }
  opened.add(trial)
  return trial

  async function keepsAtWork(act: () => Promise<unknown>) {
    const worked = async () => {
      const { ScriptDuration = 0, RecalcStyleDuration = 0, LayoutDuration = 0 } = await page.metrics()
      return (ScriptDuration + RecalcStyleDuration + LayoutDuration) * 1000
    }
    const before = await worked()
    await act()
    await setTimeout(300) // some boxes only act after a pause in typing
    return (await worked()) - before
  }
}

/** Runs in the page before its own scripts, and notes in `readyAt` when the element is there. */
function noteWhenReady(ready: string) {
  const look = () => {
    if (window.readyAt === undefined && document.querySelector(ready)) window.readyAt = performance.now()
  }
  new MutationObserver(look).observe(document, { childList: true, subtree: true })
  addEventListener('focusin', look, true)
}
