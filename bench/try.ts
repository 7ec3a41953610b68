// `npm run try` opens a Nivra to try things in, and keeps it open, so that each trial is fast. From another terminal, `node scripts/try.mjs CODE` runs code in
// it, and prints what the code returns. The code can use all that `tried` has.
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { inspect } from 'node:util'
import { type PracticeCloud, practiceCloud } from '../practice-cloud/cloud.ts'
import { databaseIn, startMariaDb } from '../practice-cloud/mariadb.ts'
// @ts-expect-error a plain script
import { place } from '../scripts/try-place.mjs'
import { setPassword } from '../src/direct/server/login.ts'
import { ownServer } from '../src/direct/server/own-server.ts'
import { fillOld } from '../src/direct/test/old-database.ts'
import { pageFiles } from '../src/frame/host/pages.ts'
import { openDatabase } from '../src/server/mysql.ts'
import { openBrowser } from '../src/shell/browser.ts'
import { openHidden } from '../src/shell/hidden.ts'
import { openNivra } from '../src/test/nivra.ts'
import { press, wait } from '../src/test/press.ts'

const file = pageFiles('build/page')
const hidden = openHidden(file)
const browser = await openBrowser({ headless: true, watched: true, args: ['--app=data:text/html,<title>Nivra</title>'] })

type Nivra = Awaited<ReturnType<typeof openNivra<PracticeCloud>>>
let nivra: Nivra | undefined
let opened = 0
/** What the page has reported since the code began. */
let reported: string[] = []

/** What the code can use: these functions, `db` (the company's books), and all that `openNivra` returns, such as `page`, `desktop` and `printers`. */
const tried = {
  wait,
  /** Opens a screen in a new Nivra with fresh data, or, with the `cloud` of the open one, as its second counter. `as`: the id of the user who is logged in. */
  async start(screen: string, { company = 'NIVRA1', as = 1, cloud }: { company?: string; as?: number; cloud?: PracticeCloud } = {}) {
    if (!cloud) await nivra?.close()
    nivra = await openNivra({
      browser,
      hidden,
      file,
      origin: `https://t${++opened}.nivra.localhost`,
      as,
      company,
      cloud: cloud ? { ...cloud, close: async () => {} } : await practiceCloud(),
    })
    Object.assign(tried, nivra, { db: nivra.cloud.books(company) })
    await nivra.page.emulateFocusedPage(true)
    nivra.page
      .on('pageerror', error => void reported.push(String((error as Error).stack)))
      .on('console', said => void (/^(error|warn)$/.test(said.type()) && reported.push(said.text())))
      .on('dialog', dialog => void dialog.accept().catch(() => {}))
    await tried.open(screen)
  },
  /**
   * Opens a company without a cloud, for the `cloud` of `start`. Its MariaDB database is empty, or with `old` as other programs have left it after years.
   */
  async own({ old = false } = {}) {
    const folder = mkdtempSync(join(tmpdir(), 'nivra-'))
    startMariaDb(folder)
    const at = await databaseIn(folder, 'own')
    if (old) await fillOld(at)
    const books = await openDatabase(at)
    const road = ownServer(async () => ({ books, code: 'OWN' }))
    const fault = await road.fault()
    if (fault) throw new Error(fault)
    if (!old) await setPassword(books.db, 'meena', 'Monsoon 26')
    return { base: '', road, books: () => books.db }
  },
  async open(screen: string) {
    await nivra!.page.goto(`${nivra!.origin}/${screen}`)
    await tried.idle()
  },
  idle: () => nivra!.page.waitForNetworkIdle({ idleTime: 200, timeout: 8000 }).catch(() => {}),
  /** Presses keys one after the other: press('Alt+S', 'Enter'). */
  async press(...keys: string[]) {
    for (const key of keys) {
      await press(nivra!.page, key)
      await wait(70) // the same key pressed sooner counts as its bounce
    }
  },
  type: (text: string) => nivra!.page.keyboard.type(text, { delay: 5 }),
  click: (what: string) => nivra!.page.click(what),
  /** Replaces what a box has, as a user does. */
  async fill(box: string, text: string) {
    await nivra!.page.click(box, { count: 3 })
    await nivra!.page.keyboard.press('Backspace')
    await tried.type(text)
  },
  /** Returns the texts that a user sees in all elements of this kind. */
  text: (of = '#page') =>
    nivra!.page.$$eval(of, all =>
      all
        .filter(one => one.checkVisibility())
        // biome-ignore lint/performance/useDomNodeTextContent: only what is seen, line by line
        .map(one => (one as HTMLElement).innerText.trim())
        .join('\n'),
    ),
  value: (box: string) => nivra!.page.$eval(box, one => (one as HTMLInputElement).value),
  /** Returns the control with the cursor. */
  cursor: () => nivra!.page.evaluate(() => document.activeElement?.outerHTML.slice(0, 200)),
  /** Saves a picture of the window, and returns its path. */
  async picture(name: string, width = 1366, height = 768) {
    await nivra!.page.setViewport({ width, height })
    const path = `build/${name}.png` as const
    await nivra!.page.screenshot({ path })
    return path
  },
}

/** Runs code that may use the names of `tried`. The last line needs a `return`, unless it is the only one. */
async function run(code: string): Promise<unknown> {
  const lines = /\breturn\b|\n/.test(code) ? code : `return ${code}`
  return new Function('tried', `with (tried) return (async () => { ${lines} })()`)(tried)
}

rmSync(place, { force: true })
createServer(async (asked, reply) => {
  const parts: Buffer[] = []
  for await (const part of asked) parts.push(part)
  reported = []
  const result = await run(String(Buffer.concat(parts)).trim()).catch(error => error)
  reply.end([typeof result === 'string' ? result : inspect(result, { depth: 6, breakLength: 160 }), ...reported, ''].join('\n'))
}).listen(place)
await tried.start('home')
console.log('Nivra is open. Try it from another terminal: node scripts/try.mjs "text()"')
