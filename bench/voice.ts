// Measures billing by voice in a shop with 100,000 products.
import type { Row } from './bench.ts'
import { pickCustomer } from './counter.ts'
import type { Trial } from './trial.ts'

type Spoken = Window & { hear(text: string): Promise<void>; __voiceBillingLoaded?: true }

/** Runs in the page: acts on a sentence, and returns the milliseconds until its line is on the bill. */
async function hear(said: string) {
  const lines = () => document.querySelectorAll('#billingTableBody [data-field=qty]').length
  const before = lines()
  const from = performance.now()
  void (window as unknown as Spoken).hear(said)
  while (lines() === before) await new Promise(done => setTimeout(done))
  document.body.getBoundingClientRect() // makes the browser lay out the page
  return performance.now() - from
}

/** Runs in the page: acts on a sentence, and returns the longest time for which the page couldn't take a key meanwhile. */
async function deaf(said: string) {
  let longest = 0
  let isDone = false
  void (window as unknown as Spoken).hear(said).then(() => void (isDone = true))
  const { port1, port2 } = new MessageChannel()
  while (!isDone) {
    const from = performance.now()
    await new Promise(done => {
      port1.onmessage = done
      port2.postMessage(0)
    })
    longest = Math.max(longest, performance.now() - from)
  }
  return longest
}

export function billsByVoice({ page, origin, stocked }: Trial, usual: Trial): Row[] {
  async function open() {
    if (page.url().endsWith('/spoken')) return
    await page.goto(`${origin}/spoken`)
    await stocked()
    await page.evaluate(pickCustomer)
    await page.$eval('#voiceBillingBtn', button => (button as HTMLElement).click())
    await page.waitForFunction(() => document.querySelector('#vbStatus')?.textContent === 'Listening…')
    await page.evaluate(hear, 'mtr rava idli mix 2') // by then the names of the products are read
  }
  const goods = [
    'tata salt 3',
    'bru instant coffee 1',
    'maggi noodles 2',
    'vim dishwash bar 4',
    'harpic power plus 1',
    'colgate strong teeth 2',
    'surf excel easy wash 1',
  ]
  /** Runs in the page: acts on a sentence, and returns the milliseconds until the boxes of the open form are filled. */
  async function fill(said: string) {
    const from = performance.now()
    await (window as unknown as Spoken).hear(said)
    document.body.getBoundingClientRect()
    return performance.now() - from
  }
  const others = [...'abcdefghijklmnopqrstuvwxyz']
  const opening = (isOffered: boolean) => async () => {
    const { identifier } = await usual.page.evaluateOnNewDocument(isOffered ? '' : 'window.__voiceBillingLoaded = true')
    await usual.page.bringToFront()
    await usual.page.goto(`${usual.origin}/billing`)
    const time = await usual.page.evaluate(pickCustomer)
    await usual.page.removeScriptToEvaluateOnNewDocument(identifier)
    return time
  }
  return [
    {
      what: 'Opening billing until a customer is picked, voice never started',
      go: opening(true),
      against: { what: 'without voice', go: opening(false) },
      limit: 1.1,
      goes: 25,
    },
    {
      what: 'A product that is said until its line stands, of 100,000',
      async go() {
        await open()
        return page.evaluate(hear, goods.shift()!)
      },
      limit: 300,
      goes: goods.length - 1,
    },
    {
      what: 'A key while voice looks for a product, of 100,000',
      async go() {
        await open()
        return page.evaluate(deaf, `lotus ${others.shift()}oha gold ${others.length}`)
      },
      limit: 16,
      goes: 12,
    },
    {
      what: 'Three boxes of a product form, filled by a sentence',
      async go() {
        await open()
        if (!(await page.$('#productQuickModal.show'))) await page.evaluate(fill, 'new product amla candy')
        return page.evaluate(fill, `unit kg, hsn 2008, price ${20 + Math.round(Math.random() * 50)}`)
      },
      limit: 50,
      goes: 12,
    },
  ]
}
