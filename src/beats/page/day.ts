// The day that Today's Beat shows: whose it is, which of its beats, and which shop is marked. What the screen's tools do, they do to what stood here
// when their key was pressed.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { freshCopy } from '../../toolkit/page/cached-first.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { CustomerInfo, DayMeta, RunCustomer, TodaysRun, VisitMark, VisitRecord } from '../operations.ts'
import { stateOf } from '../rules/day.ts'

/** What is known of the marked shop beyond its row in the list. */
export interface Known {
  visit?: VisitRecord
  info?: CustomerInfo
  /** It can't be read now. */
  failed?: string
}
/** A run and one of its shops. */
export interface Call {
  run: TodaysRun
  shop: RunCustomer
}

interface Start {
  date: string
  salesman: number
  beat: number
}

export type Day = ReturnType<typeof openDay>

/** Of the button that was pressed: Enter would do again what was just done. */
export function letGo() {
  if (!topModal()) document.querySelector<HTMLElement>('#shop :focus')?.blur()
}

/** `draw.day` shows its beats and their shops, `draw.shop` the marked one. */
export function openDay(meta: DayMeta, start: Start, draw: Record<'day' | 'shop', () => void>) {
  let asked = start
  let runs: TodaysRun[] | undefined
  let marked: number | undefined
  let known: Known | undefined
  let reading: Promise<void> | undefined
  let failed = ''
  /** On this PC's clock, which may be another one than the server's. */
  const openedOn = today(new Date())

  /** What this PC keeps of the last look at the day. */
  const copy = () => `beatToday:${meta.me.id}:${asked.salesman}`
  let opened: Promise<unknown> | undefined

  /** The beat on show stays there, whichever others the office adds to the day meanwhile. */
  function stay() {
    if (!runs?.some(({ beat_id }) => beat_id === asked.beat)) asked = { ...asked, beat: runs?.[0]?.beat_id ?? 0 }
  }
  const read = latest(
    () => freshCopy('beatToday', { date: asked.date, salesman_id: asked.salesman }, copy()),
    ({ beats }) => {
      runs = beats
      failed = ''
      stay()
    },
  )
  const readShop = latest(
    async ({ cus_id, visit }: RunCustomer): Promise<Known> => {
      try {
        return visit ? { visit: (await must('beatVisitGet', { visit_id: visit.id }))! } : { info: (await must('beatCustomerInfo', { cus_id }))! }
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        return { failed: error.message }
      }
    },
    found => {
      known = found
      draw.shop()
    },
  )

  const day = {
    meta,
    get date() {
      return asked.date
    },
    get salesman() {
      return asked.salesman
    },
    /** Nothing until the day was read. */
    get runs() {
      return runs
    },
    /** Why it wasn't. */
    get failed() {
      return failed
    },
    get run(): TodaysRun | undefined {
      return runs?.find(({ beat_id }) => beat_id === asked.beat) ?? runs?.[0]
    },
    get shop(): RunCustomer | undefined {
      return day.run?.customers.find(({ cus_id }) => cus_id === marked)
    },
    get known() {
      return known
    },
    /** What a key acts on. */
    get call(): Call | undefined {
      const { run, shop } = day
      return run && shop && { run, shop }
    },
    isToday: () => asked.date === meta.today,
    /** Only then anything can be done. */
    isOpen: () => asked.date === meta.today && meta.me.field,

    /** Shows the day at once as it was last seen here. `holds`: whether the facts are still true; `isOwn`: whether it is this user who saw it. */
    async open(holds: Promise<boolean>, isOwn: Promise<boolean>) {
      const last = (await ask('get-cached-data', copy()).catch(() => null)) as { beats: TodaysRun[] } | null
      if ((await isOwn) && last && last.beats.length > 0 && last.beats.every(({ date }) => date === asked.date)) {
        runs = last.beats
        if (!asked.beat) stay()
        draw.day()
      }
      opened = Promise.all([holds, day.load()])
      await opened
    },
    /** The same shop as the server has it; nothing when it has come further than the page showed. */
    async sure({ run, shop }: Call): Promise<Call | undefined> {
      await opened
      const now = runs?.find(({ beat_id }) => beat_id === run.beat_id)
      const there = now?.customers.find(({ cus_id }) => cus_id === shop.cus_id)
      return there && stateOf(there) === stateOf(shop) ? { run: now!, shop: there } : undefined
    },
    /** What was there stays when the server doesn't answer. `quietly`: the user has just been told of the line. */
    async load(quietly = false) {
      try {
        await read()
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        failed = error.message
        if (runs && !quietly) await ui.alert("The day can't be read now", failed, 'error')
      }
      draw.day()
      day.mark(day.shop?.cus_id)
      letGo()
    },
    /** What a visit has come to, before the server lists it: nobody waits for that on a slow line. */
    visited({ run, shop }: Call, news: Partial<VisitMark>) {
      const none = { check_out: null, orders: 0, order_amt: 0, collected: 0 }
      const changed = (customer: RunCustomer) =>
        customer.cus_id === shop.cus_id ? { ...customer, visit: { ...none, ...customer.visit, ...news } as VisitMark } : customer
      runs = runs?.map(one => (one.beat_id === run.beat_id ? { ...one, customers: one.customers.map(changed) } : one))
      draw.day()
      draw.shop()
    },
    async show(wanted: Partial<Start>) {
      const before = asked
      asked = { ...asked, ...wanted }
      const isOther = asked.date !== before.date || asked.salesman !== before.salesman
      if (!isOther) {
        draw.day()
        return day.mark(day.shop?.cus_id)
      }
      runs = known = marked = undefined
      draw.day()
      draw.shop()
      await day.load()
    },
    mark(cus_id: number | undefined) {
      if (cus_id !== marked) known = undefined
      marked = cus_id
      draw.shop()
      if (day.shop) reading = readShop(day.shop)
    },
    /** What a visit holds now; nothing when it can't be read. */
    async visitOf({ shop }: Call) {
      if (shop.cus_id === marked) await reading
      if (shop.cus_id === marked && known?.visit) return known.visit
      return ask('beatVisitGet', { visit_id: shop.visit!.id })
    },
    /** False on a page that was left open over night: it shows the new day instead. */
    async isStillToday() {
      if (today(new Date()) === openedOn) return true
      await ui.alert('A new day has begun', 'This page still shows the day before. It opens again with today’s beat.', 'info')
      location.assign(location.pathname)
      return false
    },
  }
  return day
}
