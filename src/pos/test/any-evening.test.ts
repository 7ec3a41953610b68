// Random evenings in a restaurant: several counters serve the same guests, who also order by phone and may pay later, while lines are cut and answers get lost.
import { expect, onTestFinished, test } from 'vitest'
import { disagreements } from '../../../practice-cloud/agree/disagreements.ts'
import { practiceCloud } from '../../../practice-cloud/cloud.ts'
import { chances } from '../../../practice-cloud/test/chances.ts'
import { billing } from '../../billing/operations.ts'
import { priceModeOfOrder, salePricing } from '../../billing/rules/pricing.ts'
import { newSale } from '../../billing/rules/sales-invoice.ts'
import { aPayment, aSale } from '../../billing/test/a-sale.ts'
import { orders } from '../../orders/operations.ts'
import { billLines } from '../../orders/rules/order.ts'
import { orderAtTable } from '../../server/visits.ts'
import { answering } from '../../test/answering.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { roundQuantity } from '../../toolkit/rules/inr.ts'
import { answerOf, type Forwarded, Refusal } from '../../toolkit/rules/operations.ts'
import { inArea, movedToArea } from '../../trade/rules/area-price.ts'
import { emptyBill } from '../../trade/rules/bill-state.ts'
import { type BillingItem, editLine, newLine, withFigures } from '../../trade/rules/line.ts'
import type { Split } from '../../trade/rules/money-split.ts'
import { type GuestItem, pos } from '../operations.ts'
import { floorRows, noFloor, partyAt, seatAt, type TableVisit, type UnpaidBill, withWaiting } from '../rules/floor.ts'
import { withGuests } from '../rules/guests.ts'
import { CHANGED, GONE, type HeldOrder, heldContent, heldLines, heldOrder, keyOfVisit, type OnBill, TAKEN } from '../rules/held-order.ts'
import { type HeldRow, heldRows } from '../rules/held-rows.ts'
import { allSent, type Cooking, cancelTicket, forKitchen, newTicket, nothingCooked, withoutCancelled } from '../rules/kitchen.ts'
import { asOpened, changesIn, newOrder, type OpenOrder, openedOrder, orderTold } from '../rules/open-order.ts'
import { type Changes, pastOf, versionOf, withAdded, withChanges, withTold } from '../rules/order-changes.ts'
import { termsOf, termsSince, withTerms } from '../rules/order-terms.ts'
import { openHost, page } from './open-host.ts'

const day = today(new Date())
/** Every other table is in a hall where each dish costs ₹10 more. */
const extraAt = (seat: OnBill['seat']) => (seat && seat.tableId % 2 === 0 ? 10 : 0)
const pricingOf = (bill: OnBill) => salePricing(bill, { taxed: true, mrpEnabled: false })

/** What a cashier can enter on an order once: its note, discount, price mode, or the price of a dish, such as "price 3". Returns what is on the bill now. */
function onBill(what: string, { note, overallDiscount, inclusive, lines }: OnBill) {
  const [, dish] = what.split(' ')
  return dish ? lines.find(({ id }) => id === Number(dish))?.prod_price : { note, discount: overallDiscount, inclusive }[what]
}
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
  /** What cashiers have entered on their order, and whether the server has it. */
  entered: Map<string, { value: unknown; isSaved: boolean }>
  /** A part of their order has become another one. */
  isParted?: true
  /** The place that only these guests have. Guests without one sit down anywhere, also where others sit. */
  place?: { tableId: number; partyNo: number }
  /** With this PIN they order by phone. */
  pin?: string
}

test.each([1, 2, 3, 18])('after a random evening each dish is cooked once and billed once, or cancelled (%i)', async seed => {
  const cloud = await practiceCloud()
  onTestFinished(() => cloud.close())
  const { whole, once, of } = chances(seed * 7919)
  const parties = new Map<string, Guests>()
  const log: string[] = []
  let [tickets, parted, drafts, last] = [0, 100, 0, 0]
  const sales = new Map<number, ReturnType<typeof aSale>['bill']>()
  const clock = () => new Date((last = Math.max(Date.now(), last + 1)))

  /** A counter with its page. */
  async function openCounter(user: number) {
    const host = await openHost(cloud, user)
    const ask = async <Args, Answer, Other>(row: Forwarded<Args, Answer>, args: Args, otherwise: Other) =>
      answerOf(row, await host.cloud.send(row, args), otherwise)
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
    let entered: string[] = []
    const pricing = () => pricingOf(bill)
    let isCut = false
    /** The bill that is being paid here, and how it was paid when that began. */
    let due: { id: number; found: Split | null } | undefined

    const say = (...words: unknown[]) => void log.push([`${user}${isCut ? ' (cut)' : ''}`, bill.contact.name, ...words].join(' '))
    const guests = () => parties.get(bill.contact.name)!
    const key = () => bill.origins.heldOrder?.key
    const printed = (ticket: Parameters<typeof host.tickets.push>[0]['request']) => void host.tickets.push({ request: ticket })
    function next() {
      bill = empty()
      order = newOrder
      draft = `bill ${++drafts}`
      typed.clear()
      entered = []
    }
    next()

    const change = (id: number, qty: number) => [guests().wanted, typed].map(dishes => add(dishes, id, qty))
    function tap() {
      const product = of(menu)
      const qty = whole(1, 2)
      say('adds', qty, product.prod_name)
      bill = { ...bill, lines: withAdded(bill.lines, [inArea(newLine(product, qty, null, pricing()), extraAt(bill.seat), pricing())], pricing()) }
      change(product.id, qty)
    }
    function takeOff() {
      const line = of(bill.lines.filter(({ id }) => !guests().cancelled.has(id)))
      if (!line) return
      guests().cancelled.add(line.id)
      change(line.id, -1)
      say('takes off 1', line.prod_name)
      bill = { ...bill, lines: bill.lines.flatMap(one => (one !== line ? one : one.qty > 1 ? editLine(one, 'qty', one.qty - 1, pricing()).line : [])) }
    }

    /** Enters a note, a discount, the other price mode or the price of a dish, unless somebody has done so before. */
    function enter() {
      const line: BillingItem | undefined = of(bill.lines.filter(({ id }) => !guests().cancelled.has(id)))
      const what = of(['note', 'discount', 'inclusive', ...(line ? [`price ${line.id}`, `price ${line.id}`] : [])])
      if (guests().entered.has(what)) return
      if (what === 'note') bill = { ...bill, note: `Note ${whole(1, 99)}` }
      else if (what === 'discount') bill = { ...bill, overallDiscount: whole(1, 9) }
      else if (what === 'inclusive') {
        bill = { ...bill, inclusive: !bill.inclusive }
        bill = { ...bill, lines: bill.lines.map(line => withFigures(line, pricing())) }
      } else {
        guests().cancelled.add(line!.id) // it stays on the order
        const price = whole(1, 30)
        bill = { ...bill, lines: bill.lines.map(one => (one === line ? editLine(one, 'prod_price', price, pricing()).line : one)) }
      }
      const value = onBill(what, bill)
      guests().entered.set(what, { value, isSaved: false })
      entered.push(what)
      say('enters', what, value)
    }
    const isOn = (what: string) => onBill(what, bill) === guests().entered.get(what)?.value
    /** Notes what is on the order that the server has just got. */
    const noteSaved = () => {
      for (const [what, one] of guests().entered) if (isOn(what)) one.isSaved = true
    }
    /** Each dish costs what it usually does or what was entered, and nothing is missing that was entered and saved. */
    function checkBill() {
      const { entered, isParted } = guests()
      for (const line of bill.lines) {
        const price = products.find(({ id }) => id === line.id)!.prod_price
        if (!entered.has('inclusive') && !isOn(`price ${line.id}`))
          expect(Math.abs(line.totalAmount / line.qty - (price + extraAt(bill.seat)) * 1.05), log.join('\n')).toBeLessThan(0.02)
      }
      if (isParted) return
      const lost = [...entered].filter(([what, { isSaved }]) => isSaved && !isOn(what) && onBill(what, bill) !== undefined)
      expect(lost, [...log, bill.contact.name].join('\n')).toEqual([])
    }

    function fill(entry: HeldOrder, isHere: boolean, changes?: Changes) {
      bill = { ...bill, inclusive: entry.gstMode === 1, orderPrices: entry.orderPrices }
      const { lines, lost } = heldLines(entry, catalogue, pricing())
      expect(lost).toEqual([])
      const origins = { ...entry.origins, heldOrder: { key: entry.key, from: entry.id, ...(isHere && { isHere }) } }
      bill = { ...bill, ...heldContent(entry, day), lines, held: new Map(entry.kept), origins }
      order = openedOrder(entry, bill)
      if (!changes) return
      order = { ...order, cooking: withTold(order.cooking, changes.told) }
      const atItsTable = (lines: readonly BillingItem[]) => movedToArea(lines, extraAt(bill.seat), pricing())
      const here = { ...changes, added: atItsTable(changes.added), repriced: atItsTable(changes.repriced) }
      bill = { ...bill, lines: withChanges(bill, here, pricing()) }
    }
    // ---- guests who order by phone

    const floorNow = async () => {
      const { here, gone } = await host.work.getHeldOrders(undefined, page)
      const known = (await ask(pos.loadDiningFloor, undefined as never, null)) ?? noFloor
      return withWaiting(
        known,
        here.map(({ entry }) => entry),
        gone,
        Date.now(),
      )
    }
    const linked = () => bill.seat?.soSync
    const link = (visitId: number, soMasId: number, synced: Record<string, number>) =>
      void (bill = {
        ...bill,
        seat: { ...bill.seat!, soSync: { visitId, soMasId, synced } },
        origins: { ...bill.origins, salesOrder: soMasId, tableVisit: visitId },
      })
    async function serve({ visit_id, so_mas_id, table_id, party_no }: TableVisit) {
      const [name] = [...parties].find(([, { place }]) => place?.tableId === table_id && place.partyNo === party_no)!
      const { so_mas, items } = (await ask(orders.getSalesOrderForBilling, so_mas_id!, null)) ?? { so_mas: null, items: [] }
      if (!so_mas) return
      bill = { ...bill, ...priceModeOfOrder(bill, so_mas.gst_price_mode === 1) }
      const { lines, held } = billLines({ items }, catalogue.products, pricing())
      const floor = await floorNow()
      const rows = floorRows(floor).find(({ table }) => table.id === table_id)
      if (!rows) return
      bill = { ...bill, contact: { ...bill.contact, name }, lines, held, seat: seatAt(partyAt(floor, rows, party_no), null) }
      link(visit_id, so_mas_id!, Object.fromEntries(held))
      order = { ...order, versions: [{ ...versionOf(0, bill, order.cooking), terms: termsOf(bill) }] }
      say('serves', JSON.stringify([...held]))
    }
    async function joinGuests() {
      const { seat, origins } = bill
      if (!seat || seat.soSync || origins.salesOrder) return
      const visit = (await floorNow()).visits.find(({ table_id, party_no }) => table_id === seat.tableId && party_no === seat.partyNo)
      if (!visit?.so_mas_id) return
      const { data } = await ask(pos.findQrVisitOfOrder, { so_mas_id: visit.so_mas_id }, { data: null })
      if (data?.visit_id !== visit.visit_id) return
      link(visit.visit_id, visit.so_mas_id, {})
      bill = { ...bill, orderPrices: bill.orderPrices ?? { inclusive: true, added: bill.inclusive } }
    }
    function take(items: readonly GuestItem[]) {
      const { added, lines, synced } = withGuests(bill.lines, items, linked()!.synced, {
        products: catalogue.products,
        pricing: pricing(),
        orderPrices: bill.orderPrices,
      })
      if (added === 0) return false
      say('gets by phone', JSON.stringify(items.map(({ prod_id, qty }) => [prod_id, qty])))
      const held = new Map([...bill.held, ...items.map(({ prod_id, qty }): [number, number] => [prod_id, qty])])
      bill = { ...bill, lines, held, seat: { ...bill.seat!, soSync: { ...linked()!, synced } } }
      return true
    }
    async function look() {
      const asked = linked()
      if (!asked) return
      const { data } = await ask(pos.readQrVisitOrder, { table_id: bill.seat!.tableId, visit_id: asked.visitId }, { data: undefined })
      if (!data) return
      if (data.visit_id === asked.visitId) return void take(data.items)
      const changes = changesIn(order, bill, { pricing: pricing(), products: catalogue.products })
      say('reads that the order of these guests is over. Added here:', JSON.stringify(changes.ordered))
      const { soSync: _over, ...seat } = bill.seat!
      const { salesOrder: _order, tableVisit: _visit, ...origins } = bill.origins
      if (key()) return void (bill = { ...bill, seat, origins })
      bill = { ...bill, seat, origins, held: new Map() }
      if (bill.lines.length === 0) return
      if (changes.added.length === 0) return leave()
      noteTooLate(changes)
      keepOnly(changes)
    }
    async function openIfHeldElsewhere() {
      if (!linked() || key()) return false
      const { success, data } = await ask(pos.findQrVisitOfOrder, { so_mas_id: linked()!.soMasId }, { success: false, data: null })
      if (!data?.hold_key) return !success
      await openNewer(data.hold_key)
      return true
    }
    /** Stops the guests from ordering. False when the cashier must look at the bill before it is made. */
    async function isReady() {
      if (!linked()) return true
      if (await openIfHeldElsewhere()) return false
      const visit_id = linked()!.visitId
      const { data } = await ask(pos.pauseQrVisit, { visit_id, pause: 1 }, { data: undefined })
      if (data && !take(data.items)) return true
      if (data) await ask(pos.pauseQrVisit, { visit_id, pause: 0 }, null)
      else await look()
      return false
    }

    // ---- bills that are paid later

    async function keepTable(bill_id: number, { tableId: table_id, partyNo: party_no }: NonNullable<OnBill['seat']>) {
      const fields = { inv_no: '', table_name: '', waiter_id: null, cus_id: 1000, cus_name: '', total: 1, item_count: 1 }
      const { success, message } = await host.work.posHoldUnpaid({ bill_id, table_id, party_no, ...fields }, page)
      say('keeps the table for bill', bill_id, success || message)
      return success
    }
    async function collect({ bill_id }: UnpaidBill) {
      const old = await ask(billing.getOldInvoiceDetails, bill_id, null)
      say('opens the payment of bill', bill_id, old?.acc_id)
      if (old && !old.acc_id) due = { id: bill_id, found: null }
    }
    async function pay(): Promise<void> {
      const { id, found } = due!
      const paid = async () => host.pay({ ...aPayment(sales.get(id)!, {}), invoiceId: id, number: String(id), found })
      const answer = await paid().catch((error: Error) => ({ success: false, message: error.message }))
      say('is paid for bill', id, 'message' in answer ? answer.message : '')
      if (answer.success || 'isOver' in answer || 'now' in answer) {
        due = undefined
        await ask(pos.posHoldPaid, { bill_id: id }, null)
      } else if (isCut) {
        isCut = false
        cloud.behave()
        return pay()
      }
    }

    async function openNewer(key: string) {
      const answer = await host.work.openHeldOrder({ key, force: true, newest: true }, page)
      say('opens the newer version', answer?.claimed)
      if (!answer?.claimed || !answer.entry) return
      const wasHere = bill.origins.heldOrder?.isHere
      const changes = changesIn(order, bill, { pricing: pricing(), products: catalogue.products }, answer.entry)
      const again = termsSince(changes.before.terms, termsOf(bill))
      const own = [...guests().entered.keys()].filter(isOn)
      fill(answer.entry, false, changes)
      if (again.gstMode !== undefined) bill = { ...bill, inclusive: again.gstMode === 1 }
      bill = { ...bill, ...withTerms(bill, again), lines: bill.lines.map(line => (again.gstMode === undefined ? line : withFigures(line, pricing()))) }
      expect(bill.lines, log.join('\n')).toEqual(bill.lines.map(line => withFigures(line, pricing())))
      const lost = own.filter(what => !isOn(what) && onBill(what, bill) !== undefined)
      expect(lost, [...log, bill.contact.name].join('\n')).toEqual([])
      await joinGuests()
      if (!wasHere) return
      const entry = entryWith(order.cooking)
      const { success, waits } = await host.hold(entry, answer.entry.id, null)
      if (!success) return
      await host.work.openHeldOrder({ key, force: true }, page)
      bill = { ...bill, origins: { ...bill.origins, heldOrder: { key, from: entry.id, ...(waits && { isHere: true }) } } }
      order = openedOrder(entry, bill)
      typed.clear()
      entered = []
    }
    const entryWith = (cooking: Cooking): HeldOrder => ({
      ...heldOrder(bill, { key: key() ?? (linked() ? keyOfVisit(linked()!.visitId) : crypto.randomUUID()), cooking, total: 0, now: clock(), today: day }),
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
      if (success && !answer.waits) noteSaved()
      if (success) next()
      else if (status === TAKEN) {
        if (await openIfHeldElsewhere()) return false
        guests().isParted = true
        bill = { ...bill, seat: { ...bill.seat!, partyNo: ++parted } }
        return hold()
      } else if (status === GONE) return keepAdded(there)
      else if (status === CHANGED) await openNewer(entry.key)
      return success
    }
    function noteTooLate({ ordered, told }: Pick<Changes, 'ordered' | 'told'>) {
      for (const [id, more] of [...Object.entries(ordered), ...Object.entries(told.sent)]) if (more < 0) guests().tooLate.add(Number(id))
    }
    function keepOnly({ added, told }: Pick<Changes, 'added' | 'told'>) {
      guests().isParted = true
      bill = { ...bill, lines: added, origins: {}, held: new Map(), seat: bill.seat && { ...bill.seat, soSync: undefined } }
      order = orderTold(told)
    }
    async function keepAdded(there: HeldOrder | null | undefined) {
      const { heldOrder } = bill.origins
      if (guests().isGone) return heldOrder ? giveUp() : leave()
      const drop = () => heldOrder?.isHere && host.work.discardHeldOrder(heldOrder, page)
      const changes =
        there === null
          ? { added: bill.lines, told: nothingCooked, ordered: {} }
          : changesIn(order, bill, { pricing: pricing(), products: catalogue.products }, there)
      noteTooLate(changes)
      if (changes.added.length === 0) {
        for (const [id, more] of Object.entries(changes.told.sent)) if (more > 0) guests().tooLate.add(Number(id)) // both have cooked it while the line was cut
        await drop()
        next()
        return true
      }
      keepOnly(changes)
      const isHeld = await hold()
      if (isHeld) await drop()
      return isHeld
    }

    /** The guests leave without a bill. */
    async function giveUp() {
      guests().isGone = true
      const dishes = allSent(order.cooking)
      const ticket = dishes.length > 0 ? cancelTicket(order.cooking.numbers, bill.contact.name, dishes) : undefined
      if (!key() && linked()) return bill.lines.length > 0 ? hold() : leave() // the order of guests who order by phone is cancelled once it is held
      if (!key()) {
        if (ticket) printed(ticket)
        next()
        return true
      }
      const { key: ended, from } = bill.origins.heldOrder!
      const { success, status } = await host.work.discardHeldOrder({ key: ended, from, ticket, guests: linked() }, page)
      say('gives up', status ?? success)
      if (status === CHANGED) await openNewer(ended)
      if (success || status === GONE) next()
      return success
    }

    async function generate(): Promise<boolean> {
      if (!(await isReady()) || bill.lines.length === 0) return false
      if (forKitchen(bill.lines, order.cooking).fresh.length > 0) return hold()
      tellCancelled()
      const lines = bill.lines.map(({ id, qty }): [number, number, number] => [id, qty, 40]) // GST on it comes to whole rupees
      const says = ({ title }: { title: string }) => {
        say('is asked', title)
        if (title === 'Billed already') throw new Error(title)
        return 'here'
      }
      const answer = await answering(host.unfinished, says, () => host.bill(bill.origins.heldOrder, lines, draft, bill.origins)).catch((error: Error) => {
        return { success: false as const, title: '', message: error.message === 'Billed already' ? 'Press KOT' : error.message }
      })
      if (!answer.success && answer.title === 'No Answer') {
        isCut = false
        cloud.behave()
        return generate()
      }
      say('bills', JSON.stringify(lines), answer.success || answer.message)
      if (answer.success) {
        checkBill()
        for (const [id, qty] of lines) add(guests().billed, id, qty)
        sales.set(answer.invoiceId, aSale(1000, lines).bill)
        const { seat } = bill
        next()
        if (!seat || once(0.4) || !(await keepTable(answer.invoiceId, seat))) due = { id: answer.invoiceId, found: null }
        return true
      }
      if (linked()) await ask(pos.pauseQrVisit, { visit_id: linked()!.visitId, pause: 0 }, null)
      if (answer.message.includes('sales order')) await look()
      else if (answer.message.includes('KOT')) return hold()
      return answer.success
    }

    /** Leaves the order as it was saved. What was ordered here since is forgotten by all. */
    async function leave() {
      for (const [id, qty] of typed) add(guests().wanted, id, -qty)
      for (const what of entered) guests().entered.delete(what)
      const entry = asOpened(order, clock())
      const isSaved = entry && (await host.hold(entry, bill.origins.heldOrder?.from ?? null, null)).success
      if (key() && !isSaved) host.work.closeHeldOrder(key()!, page)
      say('leaves the order')
      next()
      return true
    }

    const rows = async () => heldRows(await host.work.getHeldOrders(undefined, page), key())
    async function resume({ key, isHere, openedBy }: HeldRow) {
      const force = openedBy !== undefined
      const answer = await host.work.openHeldOrder({ key, force }, page)
      if (answer?.claimed && answer.entry) {
        fill(answer.entry, isHere)
        await joinGuests()
      }
      say('opens', key.slice(0, 4), JSON.stringify(answer?.entry?.lines.map(({ name, qty }) => `${qty} ${name}`)))
    }
    /** Seats the guests at their own place, or at any table, where another party may be. */
    function sit() {
      const place = guests().place ?? { tableId: whole(1, 3), partyNo: whole(1, 2) }
      const seat = { ...bill.seat, ...place, tableName: 'T', waiterId: null, waiterName: '' }
      bill = { ...bill, seat, lines: movedToArea(bill.lines, extraAt(seat), pricing()) }
    }
    function greet() {
      const number = parties.size + 1
      const name = `Guests ${number}`
      const place = once(0.6) ? { tableId: 4 + (number % 6), partyNo: Math.ceil(number / 6) } : undefined
      parties.set(name, { wanted: new Map(), billed: new Map(), isGone: false, cancelled: new Set(), tooLate: new Set(), entered: new Map(), place })
      if (place && once(0.5)) return openForPhones(name)
      bill = { ...bill, contact: { ...bill.contact, name } }
      sit()
      for (let dishes = whole(1, 3); dishes > 0; dishes--) tap()
    }

    async function openForPhones(name: string) {
      const { place, isGone } = parties.get(name)!
      if (!place || isGone) return
      const { data } = await ask(pos.openQrVisit, { table_id: place.tableId, party_no: place.partyNo }, { data: undefined })
      if (data) parties.get(name)!.pin = data.pin
      log.push(`${user} ${name} open for phones ${data?.pin}`)
    }
    async function chooseNext() {
      const { visits, unpaid } = await floorNow()
      const held = await rows()
      const waiting = visits.filter(
        ({ so_mas_id, table_id, party_no }) => so_mas_id && !held.some(({ entry }) => entry.tableId === table_id && entry.partyNo === party_no),
      )
      const ways = [...held.map(row => () => resume(row)), ...waiting.map(visit => () => serve(visit)), ...unpaid.map(bill => () => collect(bill))]
      if (ways.length > 0 && once(0.75)) await of(ways)()
      else if (once(0.2) && parties.size > 0) await openForPhones(of([...parties.keys()]))
      else await greet()
    }

    const steps: (() => unknown)[] = [
      tap,
      tap,
      tap,
      tap,
      tap,
      tap,
      tap,
      takeOff,
      takeOff,
      enter,
      enter,
      enter,
      sit,
      sit,
      sit,
      hold,
      hold,
      hold,
      generate,
      leave,
      giveUp,
      look,
      look,
    ]

    return {
      host,
      async step() {
        if (once(0.15)) isCut = !isCut
        if (isCut) cloud.misbehave('*', 'drop')
        else if (once(0.2)) cloud.misbehave(of(faults), 'lost', 1)
        if (due) await pay()
        else if (bill.lines.length === 0 && !key()) {
          if (linked()) await leave()
          else {
            next() // what was entered for guests without dishes isn't for these
            await chooseNext()
          }
        } else if (guests().isGone) await giveUp()
        else await of(steps)()
        await rows()
        cloud.behave()
      },
      /** Ends all that this counter has or sees. True when nothing was left. */
      async finish() {
        isCut = false
        if (due) {
          await pay()
          return false
        }
        if (key() || bill.lines.length > 0) {
          if (bill.lines.length === 0 || guests().isGone) await giveUp()
          else await generate()
          return false
        }
        const [row] = await rows()
        const { visits, unpaid } = await floorNow()
        const visit = visits.find(({ so_mas_id }) => so_mas_id)
        if (row) await resume(row)
        else if (visit) await serve(visit)
        else if (unpaid[0]) await collect(unpaid[0])
        else return true
        return false
      },
    }
  }

  const counters = [await openCounter(1), await openCounter(2), await openCounter(3)]
  const db = cloud.books('NIVRA3')
  for (const id of [2, 4, 6, 8]) await db.update('dining_table_mas', { id }, { area: 'AC Hall' })
  const { products } = await counters[0]!.host.cloud.must(billing.getBillingData, { inv_date: day })
  /** Guests choose a dish on their phone. It is refused while their bill is made, and afterwards. */
  async function orderByPhone() {
    const [name, { place, pin, wanted }] = of([...parties].filter(([, { pin, isGone }]) => pin && !isGone)) ?? ['', {} as Guests]
    if (!pin) return
    const { id: prod_id } = of(products.slice(0, 5))
    const isOrdered = await db
      .transaction(db => orderAtTable(db, { table_id: place!.tableId, pin }, [{ prod_id, qty: 1 }]))
      .catch((error: Error) => {
        if (!(error instanceof Refusal)) throw error
      })
    log.push(`phone ${name} 1 of ${prod_id} ${isOrdered !== undefined}`)
    if (isOrdered) add(wanted, prod_id, 1)
  }
  for (let step = 0; step < 100; step++) {
    await of(counters).step()
    if (once(0.3)) await orderByPhone()
  }
  log.push('closing time')
  for (let tries = 0; tries < 60; tries++) {
    let isOver = true
    for (const counter of counters) isOver = (await counter.finish()) && isOver
    if (isOver) break
    expect(tries, log.join('\n')).toBeLessThan(59)
  }

  const cooked = new Map<string, number>()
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

  const paid = 'SELECT b.id, b.grand_tot_amt, SUM(d.in_cash) AS paid FROM bill_mas b LEFT JOIN acc_mas a ON a.inv_id = b.id AND a.del_flag = 0'
  const unpaid = await db.query(
    `${paid} LEFT JOIN acc_det d ON d.acc_id = a.id WHERE b.del_flag = 0 GROUP BY b.id HAVING paid IS NULL OR ABS(paid - b.grand_tot_amt) > 0.01`,
  )
  expect([unpaid, await disagreements(db)], log.join('\n')).toEqual([[], []])
})
