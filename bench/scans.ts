// Measures the assistant: photographed bills, a question on Home, and how much it slows the screens.
import { type AiService, aiService } from '../practice-cloud/ai-service.ts'
// @ts-expect-error a plain script
import { buildPages } from '../scripts/build.mjs'
import { pageFiles } from '../src/frame/host/pages.ts'
import type { Row } from './bench.ts'
import { openTrial, type Trial } from './trial.ts'

/**
 * This only tells the compiler about `matchBill`. The page at `/scanned` has to define it, because
 * `matched` calls it inside that page.
 */
declare global {
  interface Window {
    matchBill: () => Promise<{ time: number; pause: number }>
  }
}

/**
 * `service` answers for the photographed bill and `answering` for the question on Home. Each
 * starts when its row first needs it, so both can still be undefined at the end.
 */
let service: AiService | undefined
let answering: AiService | undefined
/** A restaurant whose pages can also be opened without the assistant (`isBare`), in the same window, from files built without it. */
let restaurant: Promise<Trial> | undefined
/**
 * `pages` reads this at every request, and `opening` sets it just before it opens a screen. Two
 * openings at the same time would get each other's files.
 */
let isBare = false
/**
 * Works also when none of these rows ran: what was never started is undefined, and `?.` passes
 * over it.
 */
export const closeScans = async () => Promise.all([service, answering, await restaurant].map(one => one?.close()))

/**
 * Reads the usual pages from `build/page`, which must be there already, and builds only the ones
 * without the assistant.
 */
async function openRestaurant() {
  const [usual, bare] = [pageFiles('build/page'), pageFiles(await buildPages('build/page-bare', ['page', 'test'], 'assistant'))]
  const pages: typeof usual = path => {
    // A script of a bare page is asked for as `/bare/home.js`, and is looked up as `/home.js`
    // among the bare files.
    if (path.startsWith('/bare/')) return bare(path.slice('/bare'.length))
    // A path without a dot counts as the address of a page. Files with an ending never follow
    // `isBare`, only their `/bare/` prefix, and a page that the bare files lack comes from the
    // usual ones.
    const page = isBare && !path.includes('.') ? bare(path) : undefined
    // Turns `src="/home.js"` into `src="/bare/home.js"`. Otherwise the bare page would load the
    // usual scripts, and both measurements would run the same code.
    return page ? { ...page, body: String(page.body).replace(/(?<=(?:href|src)="\/)(?=[\w-]+\.(?:js|css|woff2)")/g, 'bare/') } : usual(path)
  }
  return openTrial({ company: 'NIVRA3', pages })
}
export const besideTheAssistant: Row[] = [
  ['purchaseorder', 'input:focus'],
  ['product', 'input:focus'],
  ['home', '.tile'],
].map(([address, ready]) => {
  // The restaurant is awaited first and the switch set after it, with nothing in between that
  // could change it before the screen opens.
  const opening = (without: boolean) => async () => {
    const trial = await (restaurant ??= openRestaurant())
    isBare = without
    return trial.opens(address!, ready!)
  }
  return { what: `Opening ${address} with the assistant`, go: opening(false), against: { what: 'without', go: opening(true) }, limit: 1.1, goes: 25 }
})

/** Measures Nivra's own share of a question's time: the AI service answers at once. */
export function questionOnHome({ host, windows }: Trial): Row {
  // These are asked together, so the comparison lasts as long as the slowest of them, not as long
  // as their sum.
  const figures = ['getDashboardStats', 'getDailyCashBank', 'getClosingStock']
  const timed = async (work: () => Promise<unknown>) => {
    const from = performance.now()
    await work()
    return performance.now() - from
  }
  return {
    what: "A question about today's figures, a year of bills",
    async go() {
      answering ??= await aiService()
      // Keeps the two variables as they were, also when they were not set, because other rows run
      // in the same process.
      const before = { NIVRA_AI: process.env.NIVRA_AI, OPENAI_API_KEY: process.env.OPENAI_API_KEY }
      Object.assign(process.env, { NIVRA_AI: answering.base, OPENAI_API_KEY: answering.key })
      // Both replies are laid ready before the clock starts: first the wish for the summary, then
      // the closing text.
      answering.wants(['get_business_summary', {}])
      answering.writes('Done.')
      const time = await timed(() => host.ask('askAI', { message: 'What was sold today?', history: [] }, windows.main))
      restore(before)
      return time
    },
    against: { what: 'the figures alone', go: () => timed(() => Promise.all(figures.map(name => host.ask(name, undefined, windows.main)))) },
    limit: 1.2,
  }
}
function restore(before: Record<string, string | undefined>) {
  // A variable that was not set must be deleted: assigning undefined to `process.env` would store
  // the text "undefined".
  for (const [name, value] of Object.entries(before))
    if (value === undefined) delete process.env[name]
    else process.env[name] = value
}

export function photographedBills(small: Trial, large: Trial): Row[] {
  const { page, origin } = small
  // Two rows use this, and each call matches the bill again. The time and the pause in the table
  // therefore come from different runs.
  const matched = async () => {
    if (!page.url().endsWith('/scanned')) await page.goto(`${origin}/scanned`)
    return page.evaluate(() => window.matchBill())
  }

  async function review() {
    service = await aiService()
    const before = { NIVRA_AI: process.env.NIVRA_AI, OPENAI_API_KEY: process.env.OPENAI_API_KEY }
    Object.assign(process.env, { NIVRA_AI: service.base, OPENAI_API_KEY: service.key })
    service.says({ items: [{ name: 'Something new', qty: 1, rate: 10 }] })
    await large.page.goto(`${large.origin}/purchaseorder`)
    await large.stocked()
    // Runs in the page. A script can fill a file box only with a list of files, which
    // `DataTransfer` provides, and the browser sends no `change` event for that, so it is sent by
    // hand.
    await large.page.evaluate(() => {
      const chosen = new DataTransfer()
      chosen.items.add(new File(['%PDF-1.4'], 'bill.pdf'))
      const picker = document.querySelector<HTMLInputElement>('#invoiceUpload')!
      picker.files = chosen.files
      picker.dispatchEvent(new Event('change', { bubbles: true }))
    })
    // The variables may be restored only now, since the bill is read between the `change` event
    // and this moment.
    await large.page.waitForSelector('#scanReview.show')
    restore(before)
    // Puts the focus into a product box, where `presses` then types.
    await large.page.click('#scanReview [data-field=product]')
  }
  const typed = [...'basmati rice'] as ('a' | 'b')[]
  return [
    { what: '30 lines of a photographed bill among 100,000 products', go: async () => (await matched()).time, limit: 500, goes: 8 },
    { what: 'The longest pause of the page meanwhile, names prepared and lines found', go: async () => (await matched()).pause, limit: 50, goes: 8 },
    {
      what: 'A key in a product box of a photographed bill, 100,000 products',
      // The review is opened once and stays open for the later keys. The cast of `typed` above
      // only satisfies the compiler: the list holds the other letters and the space too.
      async go() {
        if (!(await large.page.$('#scanReview.show'))) await review()
        return large.presses(typed.shift() ?? 'Backspace')
      },
      limit: 16,
      goes: 20,
    },
  ]
}
