// A shop to measure in, with a user who is logged in and one window.
import { fork } from 'node:child_process'
import type { KeyInput } from 'puppeteer-core'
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
  const server = fork('build/cloud.mjs', [busy ? 'busy' : '', company], { serialization: 'advanced' })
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
  const { page, origin } = nivra
  await page.emulateFocusedPage(true)

  return {
    ...nivra,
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
      await new Promise(done => setTimeout(done, 500))
    },
    /** Milliseconds for which a key keeps the page at work, and the user waiting. */
    presses: (key: KeyInput) => keepsAtWork(() => page.keyboard.press(key)),
    keepsAtWork,
    async close() {
      await nivra.close()
      await Promise.all([browser.close(), hidden.close()])
    },
  }

  async function keepsAtWork(act: () => Promise<unknown>) {
    const worked = async () => {
      const { ScriptDuration = 0, RecalcStyleDuration = 0, LayoutDuration = 0 } = await page.metrics()
      return (ScriptDuration + RecalcStyleDuration + LayoutDuration) * 1000
    }
    const before = await worked()
    await act()
    await new Promise(done => setTimeout(done, 300)) // boxes wait for a pause in typing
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
