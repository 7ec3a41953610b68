// A shop to measure in, with a user who is logged in and one window.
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

/** The practice cloud in its own process. */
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
    transaction: work => work(books), // nobody else writes meanwhile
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
/** The window that a row has used last. */
let inUse: Page | undefined
let usedAt = 0

/** What a row does with its window goes through this. */
const usedByRows = (page: Page) =>
  new Proxy(page, {
    get(_, name) {
      inUse = page
      usedAt = Date.now()
      const its = Reflect.get(page, name, page)
      return typeof its === 'function' ? its.bind(page) : its
    },
  })

/** After a row that has stopped: a picture of its window, and a fresh start for the next one. Answers where the picture lies. */
export async function startAfresh(what: string) {
  const page = inUse
  const picture = `build/bench/${what.replace(/\W+/g, '-')}.png` as const
  mkdirSync('build/bench', { recursive: true })
  const isTaken = await inTime(10_000, page?.screenshot({ path: picture })).then(Boolean, () => false)
  for (const trial of opened) trial.behaves()
  await inTime(30_000, page?.reload()).catch(() => {}) // ends what still waits in the page
  return isTaken ? picture : 'no picture'
}

/** For work of a row beside its window. */
export const stillAtWork = () => void (usedAt = Date.now())

/** Fails when a row has done nothing with any window for so long: what it waits for won't come. */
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

/** `cloud`: another one than the practice cloud; `pages`: others than usual. */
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
  await page.evaluateOnNewDocument(() => addEventListener('beforeunload', event => event.stopImmediatePropagation())) // what rows have typed may go
  /** What the page on show waits for. Puppeteer's own count keeps what a page asked that was left meanwhile, and is never idle again. */
  const waiting = new Set<HTTPRequest>()
  nivra.page.on('request', request => void waiting.add(request))
  nivra.page.on('response', response => void waiting.delete(response.request()))
  nivra.page.on('requestfailed', request => void waiting.delete(request))
  nivra.page.on('framenavigated', frame => frame === nivra.page.mainFrame() && waiting.clear())

  const trial = {
    ...nivra,
    page,
    browser,
    /** Milliseconds from the start of opening a page until an element is there. */
    async opens(address: string, ready: string) {
      await page.bringToFront()
      const { identifier } = await page.evaluateOnNewDocument(noteWhenReady, ready)
      await page.goto(`${origin}/${address}`)
      const at = await page.waitForFunction(() => window.readyAt)
      await page.removeScriptToEvaluateOnNewDocument(identifier)
      return at.jsonValue() as Promise<number>
    },
    /** Milliseconds from a key until an element of the page that it leads to is there. */
    async leads(key: KeyInput, ready: string) {
      const { identifier } = await page.evaluateOnNewDocument(noteWhenReady, ready)
      // The window's name goes with it from page to page.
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
    /** The page has its heavy list, fresh from the server, and has come to rest. */
    async stocked() {
      await page.waitForFunction(() => performance.getEntriesByType('resource').some(({ name }) => name.endsWith('/host/readAndKeep')), { timeout: 60_000 })
      await setTimeout(500)
    },
    /** The page has got all that it has asked for. */
    async quiet() {
      for (let since = Date.now(); Date.now() - since < 500; await setTimeout(20)) if (waiting.size) since = Date.now()
    },
    /** Milliseconds for which a key keeps the page at work, and the user waiting. */
    presses: (key: KeyInput) => keepsAtWork(() => page.keyboard.press(key)),
    keepsAtWork,
    /** As it was opened, whatever a row has put in the way of its requests. */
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
    await setTimeout(300) // boxes wait for a pause in typing
    return (await worked()) - before
  }
}

/** Runs in the page, before its scripts. */
function noteWhenReady(ready: string) {
  const look = () => {
    if (window.readyAt === undefined && document.querySelector(ready)) window.readyAt = performance.now()
  }
  new MutationObserver(look).observe(document, { childList: true, subtree: true })
  addEventListener('focusin', look, true)
}
