// A cashier who types and scans bill after bill and never waits for the screen. Only a message makes them look up: they read it, and save again.
import type { CDPSession } from 'puppeteer-core'
import { expect } from 'vitest'
import { chances } from '../../../practice-cloud/test/chances.ts'
import { atLastPrice, type LastPrice } from '../../billing-addons/rules/last-price.ts'
import type { Party, Product } from '../../masters/operations.ts'
import { isWalkIn } from '../../masters/rules/party.ts'
import { isService } from '../../masters/rules/product.ts'
import { arrived } from '../../test/arrived.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import { nameMatch } from '../../toolkit/rules/names.ts'
import type { Catalogue } from '../../trade/operations.ts'
import { productFinder } from '../../trade/rules/find-product.ts'
import { editLine, newLine, type Pricing } from '../../trade/rules/line.ts'
import { billTotals, lineRate } from '../../trade/rules/trade-math.ts'
import { openTill } from './till.ts'

type Till = Awaited<ReturnType<typeof openTill>>
type Chances = ReturnType<typeof chances>

const pause = (ms: number) => new Promise(done => setTimeout(done, ms))

// ---- what is to be billed

interface Item {
  product: Product
  qty: number
  /** A number: the product is scanned so many times. A text: it is typed by this part of its name. */
  typed?: string
  price?: number
}
interface Meant {
  party: Party
  typed: string
  items: Item[]
  /** So many products are scanned before the customer is typed. */
  early: number
  discount: number
  cash?: number
}

/** The shortest beginning of a name that finds nothing else. */
function shortFor<T>(name: string, found: (typed: string) => readonly T[]) {
  const plain = name.toLowerCase()
  for (let letters = 3; letters <= plain.length; letters++) {
    const typed = plain.slice(0, letters)
    if (typed.trim() === typed && found(typed).length === 1) return typed
  }
}

function listOf(bills: number, { whole, once, of }: Chances, { products, batches, customers }: Catalogue): Meant[] {
  const finder = productFinder({ products, batches })
  const goods = products.flatMap(product => {
    const typed = shortFor(product.prod_name, finder.search)
    return typed && !isService(product) && /^\d{13}$/.test(product.barcode) && finder.scanned(product.barcode)?.prod_price === product.prod_price
      ? [{ product, typed }]
      : []
  })
  const parties = customers.flatMap(party => {
    const typed = shortFor(party.cus_name, text => customers.filter(({ cus_name, cus_phone }) => nameMatch(cus_name, text) || cus_phone?.includes(text)))
    return typed ? [{ party, typed }] : []
  })
  return Array.from({ length: bills }, () => {
    const items = new Map<number, Item>()
    for (let more = whole(1, 5); more > 0; more--) {
      const { product, typed } = of(goods)
      items.set(
        product.id,
        once(0.6) ? { product, qty: whole(1, 2) } : { product, qty: whole(1, 12), typed, ...(once(0.5) && { price: whole(200, 90_000) / 100 }) },
      )
    }
    const all = [...items.values()]
    const early = once(0.5) ? all.findIndex(({ typed }) => typed) : 0
    const { party, typed } = of(parties)
    return {
      party,
      typed,
      items: all,
      early: early < 0 ? all.length : early,
      discount: once(0.2) ? whole(1, 9) : 0,
      ...(!isWalkIn(party) && once(0.7) && { cash: whole(1, 100) / 100 }),
    }
  })
}

const pricing: Pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false }

/** What the books must have of a bill: lines, total and payment. `paid` has each customer's last prices. */
function figures({ party, items, discount, cash }: Meant, paid: Map<number, Record<string, LastPrice>>) {
  const prices = paid.get(Number(party.id))!
  const lines = items.map(({ product, qty, price }) => {
    const line = atLastPrice(newLine(product, qty, null, pricing), isWalkIn(party) ? undefined : prices[product.id], lineRate(product), pricing)
    return price === undefined ? line : editLine(line, 'prod_price', price, pricing).line
  })
  for (const { id, prod_price, discPercentage, productDiscount, qty } of lines)
    prices[id] = {
      price: prod_price,
      gst_price_mode: 0,
      disc_per_unit: productDiscount / qty,
      disc_percentage: discPercentage,
      mrp: null,
      inv_num: '',
      inv_date: '',
    }
  const total = billTotals(lines, { taxed: true, overallDiscount: discount }).rounded
  return { lines, total, cash: isWalkIn(party) ? total : cash === undefined ? 0 : Math.round(total * cash) }
}

// ---- the hand

class LookedUp extends Error {}

/** Presses keys at their times, without waiting for the page. */
function openHand(keyboard: CDPSession, { whole, once }: Chances) {
  const now = () => performance.timeOrigin + performance.now()
  let next = now()
  let scanning = Promise.resolve()
  let isStopped = false

  function send(key: string, held: { modifiers?: number } = {}) {
    const text = key === 'Enter' ? '\r' : key
    const which = { key, timestamp: next / 1000, ...held, ...(key === 'Enter' && { windowsVirtualKeyCode: 13 }) }
    void keyboard
      .send('Input.dispatchKeyEvent', { type: held.modifiers ? 'rawKeyDown' : 'keyDown', ...which, ...(!held.modifiers && { text }) })
      .catch(() => {})
    void keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...which }).catch(() => {})
  }
  async function press(key: string, gap: number, held = {}) {
    next = Math.max(next + gap, gap < 40 ? 0 : now() - 30) // a scanner and a bounce keep their pace, however busy this PC is
    await pause(next - now())
    if (isStopped) throw new LookedUp()
    send(key, held)
  }
  /** Presses a key that leads on, which may bounce: it counts twice then. */
  async function step(key: string, held = {}) {
    await press(key, whole(40, 150), held)
    if (once(0.1)) await press(key, whole(4, 25), held)
  }
  async function write(text: string) {
    for (const key of text) await press(key, whole(40, 150))
  }
  return {
    step,
    /** Resolves when no code is being scanned: the cloud runs in the same process, and would cut a code in two. */
    rests: () => scanning,
    write,
    async type(text: string) {
      await write(text)
      await step('Enter')
    },
    async scan(code: string) {
      await pause(whole(100, 400))
      next = now()
      const pace = whole(1, 15)
      let end = () => {}
      scanning = new Promise(done => void (end = done))
      try {
        for (const key of code) await press(key, pace)
        await press('Enter', pace)
        next += 100 // the cashier waits for the beep
      } finally {
        end()
      }
    },
    /** Waits for so many milliseconds. */
    async rest(ms: number) {
      await pause(ms)
      if (isStopped) throw new LookedUp()
    },
    ctrlS: () => step('s', { modifiers: 2 }),
    altS: () => step('s', { modifiers: 1 }),
    stop: () => void (isStopped = true),
    goOn() {
      isStopped = false
      next = now()
    },
  }
}

// ---- bill after bill

export interface Blind {
  seed: number
  bills: number
  /** Runs before each bill, numbered from 0, to let something go wrong. */
  trouble?: (till: Till, bill: number) => unknown
  /** The messages that the cashier reads before saving again. */
  expects?: RegExp
  open?: Parameters<typeof openTill>[1]
}

/** Requests that this PC answers itself, so that they are never late. */
const atHand = ['get-cached-data', 'getLocalUser']

/** Delays the answers of the host: mostly for a moment, a few for seconds. */
function delayAnswers({ host }: Till, { whole, once }: Chances, rests: () => Promise<void>) {
  const { ask } = host
  host.ask = async (name, ...given) => {
    await rests()
    const answer = await ask(name, ...given)
    if (!atHand.includes(name)) await pause(once(0.03) ? 3000 : whole(0, 300))
    return answer
  }
}

const billed = (party: number, lines: [id: number, qty: number, price: number][], total: number, cash: number) => ({
  party,
  lines: lines.map(([id, qty, price]) => `${qty} × ${id} at ${price}`),
  total,
  cash,
  credit: roundMoney(total - cash),
})

/** Types the bills, and returns what was meant and what is in the books. */
export async function typedBlind({ seed, bills, trouble = () => {}, expects = /^Settings Changed/, open }: Blind) {
  const till = await openTill('home', open)
  const { page, host, db, windows, origin } = till
  const luck = chances(seed * 7919)
  await till.setting('party_last_price_enabled', '1')
  const asked = async <T>(name: string, args: object) => arrived(await host.ask(name, args, windows.main)).answer as T
  const catalogue = await asked<Catalogue>('getBillingData', { inv_date: today(new Date()) })
  // They would be asked for a set-off.
  const suppliers = new Set((await db.query<{ cus_id: number }>('SELECT cus_id FROM pur_order_mas')).map(({ cus_id }) => cus_id))
  const list = listOf(bills, luck, { ...catalogue, customers: catalogue.customers.filter(({ id }) => !suppliers.has(Number(id))) })
  const paid = new Map<number, Record<string, LastPrice>>()
  for (const { party } of list)
    paid.set(Number(party.id), (await asked<{ prices: Record<string, LastPrice> }>('getPartyLastPrices', { cus_id: party.id, exclude_bill_id: 0 })).prices)
  const meant = list.map(bill => ({ ...bill, ...figures(bill, paid) }))
  const [{ newest } = { newest: 0 }] = await db.query<{ newest: number }>('SELECT COALESCE(MAX(id), 0) AS newest FROM bill_mas')
  const done = () =>
    db.query<{ id: number; cus_id: number; grand_tot_amt: number; in_cash: number }>(
      `SELECT b.id, b.cus_id, b.grand_tot_amt, d.in_cash FROM bill_mas b JOIN acc_mas a ON a.inv_id = b.id AND a.del_flag = 0 JOIN acc_det d ON d.acc_id = a.id AND d.del_flag = 0 WHERE b.id > ? ORDER BY b.id`,
      newest,
    )

  const hand = openHand(await page.createCDPSession(), luck)
  delayAnswers(till, chances(seed), hand.rests)
  await page.goto(`${origin}/billing`)
  await page.waitForSelector('#customerSearch:focus')

  let isOver = false
  let isReading = false
  const looking = (async () => {
    while (!isOver) {
      if (!isReading && (await page.$('.swal2-container > :not([data-loading])').catch(() => null))) hand.stop()
      await pause(100)
    }
  })()

  async function enter({ typed: party, items, early, discount }: Meant) {
    const one = async ({ product, qty, typed, price }: Item) => {
      if (!typed) for (let times = 0; times < qty; times++) await hand.scan(product.barcode)
      else {
        await hand.type(typed)
        await hand.type(String(qty))
        await hand.type(price === undefined ? '' : String(price))
      }
    }
    for (const item of items.slice(0, early)) await one(item)
    await hand.type(party)
    for (const item of items.slice(early)) await one(item)
    if (discount === 0) return
    await hand.step('Enter')
    await hand.type(String(discount))
  }
  async function pay({ party, cash }: (typeof meant)[number]) {
    if (!isWalkIn(party)) await hand.write(String(cash))
    await hand.ctrlS()
    if (luck.once(0.3)) await hand.ctrlS()
  }
  /** Reads a message and closes it. True when the bill is saved, and only its payment is missing. */
  async function read() {
    isReading = true
    await pause(700)
    const said = await page.$eval(
      '.swal2-popup',
      popup => `${popup.querySelector('.swal2-title')!.textContent}: ${popup.querySelector('.swal2-html-container')!.textContent}`,
    )
    if (!expects.test(said)) throw new Error(said)
    hand.goOn()
    await hand.step('Enter')
    await page.waitForSelector('.swal2-container', { hidden: true })
    await pause(700)
    hand.goOn()
    isReading = false
    return (await page.$('#accountingModal.show')) !== null
  }

  for (let bill = 0; bill < bills; bill++) {
    await trouble(till, bill)
    for (let step: 'enter' | 'save' | 'pay' = 'enter'; ; ) {
      try {
        if (step === 'enter') await enter(meant[bill]!)
        if (step !== 'pay') await hand.altS()
        await pay(meant[bill]!)
        for (let waited = 0; bill === bills - 1 && waited < 15_000 && (await done()).length < bills; waited += 100) await hand.rest(100)
        break
      } catch (error) {
        if (!(error instanceof LookedUp)) throw error
        step = (await read()) ? 'pay' : 'save'
        bill = (await done()).length
      }
    }
  }
  const isCalm = () => page.evaluate(() => !document.querySelector('.modal.show, .swal2-container'))
  for (let waited = 0; waited < 15_000 && !((await isCalm()) && (await done()).length >= bills); waited += 100) await pause(100)
  isOver = true
  await looking
  expect(await page.$$eval('.swal2-popup, .modal.show', open => open.map(({ textContent }) => textContent))).toEqual([])
  const found = []
  for (const { id, cus_id, grand_tot_amt, in_cash } of await done()) {
    const lines = await db.query<{ prod_id: number; qty: number; price: number }>(
      'SELECT prod_id, qty, price FROM bill_det WHERE bill_mas_id = ? AND del_flag = 0 ORDER BY id',
      id,
    )
    found.push(
      billed(
        cus_id,
        lines.map(({ prod_id, qty, price }) => [prod_id, qty, price]),
        grand_tot_amt,
        in_cash,
      ),
    )
  }
  return {
    till,
    found,
    meant: meant.map(({ party, lines, total, cash }) =>
      billed(
        Number(party.id),
        lines.map(({ id, qty, prod_price }) => [id, qty, prod_price]),
        total,
        cash,
      ),
    ),
  }
}
