// Measures billing by voice where the PC itself recognises the words.
import { spawn } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { atOnce, lexicon } from '../src/voice/rules/names.ts'
import { understandOffline } from '../src/voice/rules/offline/commands.ts'
import { namesOf } from '../src/voice/rules/offline/shelf.ts'
import { openShelf, resolve } from '../src/voice/rules/shelf.ts'
import type { Row } from './bench.ts'
import { pickCustomer } from './counter.ts'
import type { Trial } from './trial.ts'

/**
 * Limits the query and appears in the row's title. With fewer products in the books, the shelf
 * would be smaller than the title says.
 */
const PRODUCTS = 10_000

/** A program that keeps the PC as busy as speech recognition does: with as many threads, of the same priority. It ends with this one. */
const busy = `const { Worker } = require('worker_threads')
require('os').setPriority(require('os').constants.priority.PRIORITY_BELOW_NORMAL)
for (let n = 0; n < ${Math.max(1, Math.min(4, availableParallelism() - 1))}; n++) new Worker('for (;;);', { eval: true })
process.stdin.on('end', () => process.exit()).resume()`

export function heardOnThisPc({ cloud }: Trial, usual: Trial): Row[] {
  const { page, origin } = usual
  // Filled by the first go and kept for the later ones. `known` is set just before `shop`, so a
  // shop that is there means that both are.
  let shop: Parameters<typeof understandOffline>[1] | undefined
  let known: Parameters<typeof understandOffline>[2]
  async function openShop() {
    const goods = await cloud.books().query<{ id: number; prod_name: string }>('SELECT id, prod_name FROM prod_mas ORDER BY id LIMIT ?', PRODUCTS)
    const items = goods.map(({ id, prod_name }) => ({ id: String(id), name: prod_name }))
    const shelf = atOnce(openShelf(items, lexicon()))
    const products = atOnce(namesOf(items))
    // Finds a product by resolving its name on the shelf, within this process. The same list of
    // names also serves as the customers.
    known = { lines: [], justAdded: false, product: async name => atOnce(resolve({ action: 'add_item', name }, shelf)) }
    shop = { products, customers: products }
  }
  // Both sides write the setting, so neither depends on which was measured before. It is written
  // on a blank page of the same origin because billing must find it when it loads.
  const opening = (isChosen: boolean) => async () => {
    await page.bringToFront()
    await page.goto(`${origin}/blank`)
    await page.evaluate(isChosen => localStorage.setItem('voiceBillingOffline', isChosen ? '1' : ''), isChosen)
    await page.goto(`${origin}/billing`)
    return page.evaluate(pickCustomer)
  }
  return [
    {
      what: `A sentence with two items, understood on the PC, ${PRODUCTS.toLocaleString('en-IN')} products`,
      async go() {
        // Building the shelf happens before the clock starts, and only once.
        if (!shop) await openShop()
        const from = performance.now()
        await understandOffline('two packets tata salt three packets maggi noodles', shop!, known)
        return performance.now() - from
      },
      limit: 250,
    },
    {
      what: 'A key on the bill while the PC hears a sentence',
      async go() {
        if (!page.url().endsWith('/billing')) await page.goto(`${origin}/billing`)
        await page.click('#productSearch')
        // The pipe to its input stays open as long as this process lives. When it closes, the
        // program's `end` handler stops it, even if the kill below is never reached. It runs one
        // thread fewer than the PC offers, but at least one and at most four: 2 offered give 1, 8
        // give 4.
        const hearing = spawn(process.execPath, ['-e', busy], { stdio: ['pipe', 'ignore', 'ignore'] })
        // Gives the program time to start its threads, or the key would be measured on an idle PC.
        await new Promise(done => setTimeout(done, 200))
        const time = await usual.presses('s')
        hearing.kill('SIGKILL')
        // Takes the letter out again, so that each go types into the box as the one before found
        // it.
        await page.keyboard.press('Backspace')
        return time
      },
      limit: 16,
      goes: 20,
    },
    {
      what: 'Opening billing until a customer is picked, heard on the PC',
      go: opening(true),
      against: { what: 'heard by the service', go: opening(false) },
      limit: 1.1,
      goes: 25,
    },
  ]
}
