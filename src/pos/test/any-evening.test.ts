// Random evenings in a restaurant: several counters serve the same guests, while lines are cut and answers get lost.
import { expect, onTestFinished, test } from 'vitest'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { chances } from '../../../practice-cloud/test/chances.ts'
import { billing } from '../../billing/operations.ts'
import { newSale } from '../../billing/rules/sales-invoice.ts'
import { answering } from '../../test/answering.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import { emptyBill } from '../../trade/rules/bill-state.ts'
import { editLine, newLine, type Pricing } from '../../trade/rules/line.ts'
import { CHANGED, GONE, type HeldOrder, heldContent, heldLines, heldOrder, type OnBill, TAKEN } from '../rules/held-order.ts'
import { type HeldRow, heldRows } from '../rules/held-rows.ts'
import { allSent, type Cooking, cancelTicket, forKitchen, newTicket, nothingCooked, withoutCancelled } from '../rules/kitchen.ts'
import { asOpened, changesIn, newOrder, type OpenOrder, openedOrder, orderTold } from '../rules/open-order.ts'
import { type Changes, pastOf, withAdded, withChanges, withTold } from '../rules/order-changes.ts'
import { openHost, page } from './open-host.ts'

const day = today(new Date())
const pricing: Pricing = { inclusive: false, mrpPricing: false, customerType: 0, taxFree: false }
const faults = [
  'posHoldSave_desk',
  'posHoldClaim_desk',
  'posHoldDiscard_desk',
  'posHoldBilled_desk',
  'posHoldRelease_desk',
  'generateInvoice_desk',
  'saveStockSales_desk',
]

type Dishes = Map<number, number>
const add = (dishes: Dishes, id: number, qty: number) => dishes.set(id, roundQuantity((dishes.get(id) ?? 0) + qty))

/** What the guests of one party want, and what they have got. */
interface Guests {
  wanted: Dishes
  billed: Dishes
  /** They have left without a bill. */
  isGone: boolean
  /** Dishes that they have cancelled at one counter, once each. */
  cancelled: Set<number>
  /** Cancelled when another counter had billed them already. */
  tooLate: Set<number>
}

test.each([1, 2, 3, 4])('after a random evening each dish is cooked once and billed once, or cancelled (%i)', async seed => {
  const cloud = await practiceCloud()
  onTestFinished(() => cloud.close())
  const { whole, once, of } = chances(seed * 7919)
  const parties = new Map<string, Guests>()
  const log: string[] = []
  let [tickets, parted, drafts, last] = [0, 2, 0, 0]
  const clock = () => new Date((last = Math.max(Date.now(), last + 1)))

  /** A counter with its page. */
  async function openCounter(user: number) {
    const host = await openHost(cloud, user)
    const catalogue = await host.cloud.must(billing.getBillingData, { inv_date: day })
    const menu = catalogue.products.slice(0, 5)
    const empty = (): OnBill => ({
      ...emptyBill({ date: day, inclusive: false }),
      ...newSale,
      party: catalogue.customers.find(({ id }) => Number(id) === 1000)!,
    })
    let [bill, order, draft]: [OnBill, OpenOrder, string] = [empty(), newOrder, '']
    /** What was typed since the order was saved. */
    const typed: Dishes = new Map()
    let isCut = false

    const say = (...words: unknown[]) => void log.push([`${user}${isCut ? ' (cut)' : ''}`, bill.contact.name, ...words].join(' '))
    const guests = () => parties.get(bill.contact.name)!
    const key = () => bill.origins.heldOrder?.key
    const printed = (ticket: Parameters<typeof host.tickets.push>[0]['request']) => void host.tickets.push({ request: ticket })
    function next() {
      bill = empty()
      order = newOrder
      draft = `bill ${++drafts}`
      typed.clear()
    }
    next()

    const change = (id: number, qty: number) => [guests().wanted, typed].map(dishes => add(dishes, id, qty))
    function tap() {
      const product = of(menu)
      const qty = whole(1, 2)
      say('adds', qty, product.prod_name)
      bill = { ...bill, lines: withAdded(bill.lines, [newLine(product, qty, null, pricing)], pricing) }
      change(product.id, qty)
    }
    function takeOff() {
      const line = of(bill.lines.filter(({ id }) => !guests().cancelled.has(id)))
      if (!line) return
      guests().cancelled.add(line.id)
      change(line.id, -1)
      say('takes off 1', line.prod_name)
      bill = { ...bill, lines: bill.lines.flatMap(one => (one !== line ? one : one.qty > 1 ? editLine(one, 'qty', one.qty - 1, pricing).line : [])) }
    }

    function fill(entry: HeldOrder, isHere: boolean, changes?: Changes) {
      const { lines, lost } = heldLines(entry, catalogue, pricing)
      expect(lost).toEqual([])
      const origins = { ...entry.origins, heldOrder: { key: entry.key, from: entry.id, ...(isHere && { isHere }) } }
      bill = { ...bill, ...heldContent(entry, day), lines, held: new Map(entry.kept), origins }
      order = openedOrder(entry, bill)
      if (!changes) return
      order = { ...order, cooking: withTold(order.cooking, changes.told) }
      bill = { ...bill, lines: withChanges(bill, changes, pricing) }
    }
    async function openNewer(key: string) {
      const answer = await host.work.openHeldOrder({ key, force: true, newest: true }, page)
      say('opens the newer version', answer?.claimed)
      if (!answer?.claimed || !answer.entry) return
      const wasHere = bill.origins.heldOrder?.isHere
      fill(answer.entry, false, changesIn(order, bill, pricing, answer.entry))
      if (!wasHere) return
      const entry = entryWith(order.cooking)
      const { success, waits } = await host.hold(entry, answer.entry.id, null)
      if (!success) return
      await host.work.openHeldOrder({ key, force: true }, page)
      bill = { ...bill, origins: { heldOrder: { key, from: entry.id, ...(waits && { isHere: true }) } } }
      order = openedOrder(entry, bill)
      typed.clear()
    }
    const entryWith = (cooking: Cooking): HeldOrder => ({
      ...heldOrder(bill, { key: key() ?? crypto.randomUUID(), cooking, total: 0, now: clock(), today: day }),
      ...pastOf(order.versions),
    })

    function tellCancelled() {
      const { cancelled } = forKitchen(bill.lines, order.cooking)
      if (cancelled.length === 0) return
      printed(cancelTicket(order.cooking.numbers, bill.contact.name, cancelled))
      order = { ...order, cooking: withoutCancelled(order.cooking, cancelled) }
    }
    async function hold(): Promise<boolean> {
      if (bill.lines.length === 0) return false
      tellCancelled()
      const { fresh, sent } = forKitchen(bill.lines, order.cooking)
      const number = fresh.length > 0 ? ++tickets : undefined
      const { cooking } = order
      const entry = entryWith(number === undefined ? cooking : { ...cooking, sent, numbers: [...cooking.numbers, number] })
      const ticket = number === undefined ? null : newTicket(number, bill.contact.name, fresh)
      const answer = await host.hold(entry, bill.origins.heldOrder?.from ?? null, ticket)
      say('puts aside', entry.key.slice(0, 4), JSON.stringify(entry.lines.map(({ name, qty }) => `${qty} ${name}`)), answer.status ?? answer.waits ?? '')
      const { success, status, there } = answer
      if (success) next()
      else if (status === TAKEN) {
        bill = { ...bill, seat: { ...bill.seat!, partyNo: ++parted } }
        return hold()
      } else if (status === GONE) return keepAdded(there)
      else if (status === CHANGED) await openNewer(entry.key)
      return success
    }
    async function keepAdded(there: HeldOrder | null | undefined) {
      if (guests().isGone) return giveUp()
      const { key, from, isHere } = bill.origins.heldOrder!
      const drop = () => isHere && host.work.discardHeldOrder({ key, from }, page)
      const changes = there === null ? { added: bill.lines, told: nothingCooked, ordered: {} } : changesIn(order, bill, pricing, there)
      for (const [id, more] of [...Object.entries(changes.ordered), ...Object.entries(changes.told.sent)]) if (more < 0) guests().tooLate.add(Number(id))
      if (changes.added.length === 0) {
        await drop()
        next()
        return true
      }
      bill = { ...bill, lines: changes.added, origins: {}, held: new Map() }
      order = orderTold(changes.told)
      const isHeld = await hold()
      if (isHeld) await drop()
      return isHeld
    }

    /** The guests leave without a bill. */
    async function giveUp() {
      guests().isGone = true
      const dishes = allSent(order.cooking)
      const ticket = dishes.length > 0 ? cancelTicket(order.cooking.numbers, bill.contact.name, dishes) : undefined
      if (!key()) {
        if (ticket) printed(ticket)
        next()
        return true
      }
      const { key: ended, from } = bill.origins.heldOrder!
      const { success, status } = await host.work.discardHeldOrder({ key: ended, from, ticket }, page)
      say('gives up', status ?? success)
      if (status === CHANGED) await openNewer(ended)
      if (success || status === GONE) next()
      return success
    }

    async function generate(): Promise<boolean> {
      if (forKitchen(bill.lines, order.cooking).fresh.length > 0) return hold()
      if (bill.lines.length === 0) return false
      tellCancelled()
      const lines = bill.lines.map(({ id, qty, prod_price }): [number, number, number] => [id, qty, prod_price])
      const says = ({ title }: { title: string }) => {
        say('is asked', title)
        if (title === 'Billed already') throw new Error(title)
        return 'here'
      }
      const answer = await answering(host.unfinished, says, () => host.bill(bill.origins.heldOrder, lines, draft)).catch((error: Error) => {
        return { success: false as const, title: '', message: error.message === 'Billed already' ? 'Press KOT' : error.message }
      })
      if (!answer.success && answer.title === 'No Answer') {
        isCut = false
        cloud.behave()
        return generate()
      }
      say('bills', JSON.stringify(lines), answer.success || answer.message)
      if (answer.success) {
        for (const [id, qty] of lines) add(guests().billed, id, qty)
        next()
      } else if (answer.message.includes('KOT')) return hold()
      return answer.success
    }

    /** Leaves the order as it was saved. What was ordered here since is forgotten by all. */
    async function leave() {
      for (const [id, qty] of typed) add(guests().wanted, id, -qty)
      const entry = asOpened(order, clock())
      const isSaved = entry && (await host.hold(entry, bill.origins.heldOrder?.from ?? null, null)).success
      if (key() && !isSaved) host.work.closeHeldOrder(key()!, page)
      say('leaves the order')
      next()
    }

    const rows = async () => heldRows(await host.work.getHeldOrders(undefined, page), key())
    async function resume({ key, isHere, openedBy }: HeldRow) {
      const force = openedBy !== undefined
      const answer = await host.work.openHeldOrder({ key, force }, page)
      if (answer?.claimed && answer.entry) fill(answer.entry, isHere)
      say('opens', key.slice(0, 4), JSON.stringify(answer?.entry?.lines.map(({ name, qty }) => `${qty} ${name}`)))
    }
    /** Seats the guests at any table. Another party may have that place. */
    const sit = () => void (bill = { ...bill, seat: { tableId: whole(1, 3), tableName: 'T', partyNo: whole(1, 2), waiterId: null, waiterName: '' } })
    function greet() {
      const name = `Guests ${parties.size + 1}`
      parties.set(name, { wanted: new Map(), billed: new Map(), isGone: false, cancelled: new Set(), tooLate: new Set() })
      bill = { ...bill, contact: { ...bill.contact, name } }
      sit()
      for (let dishes = whole(1, 3); dishes > 0; dishes--) tap()
    }

    const steps: (() => unknown)[] = [tap, tap, tap, tap, tap, tap, tap, takeOff, takeOff, sit, hold, hold, hold, generate, leave, giveUp]

    return {
      host,
      async step() {
        if (once(0.15)) isCut = !isCut
        if (isCut) cloud.misbehave('*', 'drop')
        else if (once(0.2)) cloud.misbehave(of(faults), 'lost', 1)
        if (bill.lines.length === 0 && !key()) {
          const held = await rows()
          if (held.length > 0 && once(0.75)) await resume(of(held))
          else greet()
        } else if (guests().isGone) await giveUp()
        else await of(steps)()
        await rows()
        cloud.behave()
      },
      /** Ends all that this counter has or sees. True when nothing was left. */
      async finish() {
        isCut = false
        if (key() || bill.lines.length > 0) {
          if (bill.lines.length === 0 || guests().isGone) await giveUp()
          else await generate()
          return false
        }
        const [row] = await rows()
        if (row) await resume(row)
        return !row
      },
    }
  }

  const counters = [await openCounter(1), await openCounter(2), await openCounter(3)]
  for (let step = 0; step < 80; step++) await of(counters).step()
  log.push('closing time')
  for (let tries = 0; tries < 60; tries++) {
    let isOver = true
    for (const counter of counters) isOver = (await counter.finish()) && isOver
    if (isOver) break
    expect(tries, log.join('\n')).toBeLessThan(59)
  }

  const cooked = new Map<string, number>()
  const { products } = await counters[0]!.host.cloud.must(billing.getBillingData, { inv_date: day })
  for (const { host } of counters)
    for (const { request } of host.tickets)
      for (const { name, qty } of request.items) {
        const dish = `${request.customerName}: ${name}`
        cooked.set(dish, (cooked.get(dish) ?? 0) + (request.kotNo === 'CANCEL' ? -1 : 1) * Number(qty))
      }
  const wrong = [...parties].flatMap(([name, { wanted, billed, isGone, tooLate }]) =>
    products.slice(0, 5).flatMap(({ id, prod_name }) => {
      const [want, made, paid] = [isGone ? 0 : (wanted.get(id) ?? 0), cooked.get(`${name}: ${prod_name}`) ?? 0, billed.get(id) ?? 0]
      const isRight = isGone ? made <= paid : made === want && paid === want
      return isRight || tooLate.has(id) ? [] : [`${name}, ${prod_name}: ${want} ordered, ${made} cooked, ${paid} billed`]
    }),
  )
  const about = wrong.map(one => one.split(',')[0]!)
  expect(wrong, log.filter(line => about.some(name => line.includes(`${name} `))).join('\n')).toEqual([])
})
