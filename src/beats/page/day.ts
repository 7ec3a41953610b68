// The state of Today's Beat: the day, its salesman, the beat on show and the marked shop. An action applies to the shop that was marked when its key was
// pressed.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { freshCopy } from '../../toolkit/page/cached-first.ts'
import { latest } from '../../toolkit/page/latest.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { CustomerInfo, DayMeta, RunCustomer, TodaysRun, VisitMark, VisitRecord } from '../operations.ts'
import { stateOf } from '../rules/day.ts'
import { notDone } from './not-done.ts'

/** What is known of the marked shop beyond its row in the list: the open visit, or the customer's record. */
export interface Known {
  visit?: VisitRecord
  info?: CustomerInfo
  /** Why the record can't be read now. */
  failed?: string
}
/** A shop, and the run to which it belongs. */
export interface Call {
  run: TodaysRun
  shop: RunCustomer
}

interface Start {
  date: string
  salesman: number
  beat: number
}

/** The state of the page Today's Beat. */
export type DayState = ReturnType<typeof openDay>

/** Takes the cursor off the pressed button, so that Enter starts a visit and doesn't press the button again. Does nothing while a pop-up is open. */
export function leaveButton() {
  if (!topModal()) document.querySelector<HTMLElement>('#page button:focus')?.blur()
}

/** Reads the open visit of a shop, or else the customer's record. */
async function readShop({ cus_id, visit }: RunCustomer): Promise<Known> {
  try {
    return visit ? { visit: (await must('beatVisitGet', { visit_id: visit.id }))! } : { info: (await must('beatCustomerInfo', { cus_id }))! }
  } catch (error) {
    if (!(error instanceof Unanswered)) throw error
    return { failed: error.reason }
  }
}

/** Returns the day's beats with the news of a visit to this shop. */
function withNews(runs: readonly TodaysRun[], { run, shop }: Call, news: Partial<VisitMark>) {
  const none = { check_out: null, orders: 0, order_amt: 0, collected: 0 }
  const changed = (customer: RunCustomer) =>
    customer.cus_id === shop.cus_id ? { ...customer, visit: { ...none, ...customer.visit, ...news } as VisitMark } : customer
  return runs.map(one => (one.beat_id === run.beat_id ? { ...one, customers: one.customers.map(changed) } : one))
}

/**
 * Returns the state of the page Today's Beat, with the functions that read and change it. Call `open` first. `start`: the date, salesman and beat to show at
 * first. Beat 0 is the first beat of the day. `draw.day` must draw the beats and their shops, `draw.shop` the marked shop.
 */
export function openDay(meta: DayMeta, start: Start, draw: Record<'day' | 'shop', () => void>) {
  let asked = start
  let runs: TodaysRun[] | undefined
  let marked: number | undefined
  let known: Known | undefined
  /** Counts how often the day was read, which is done after each change: a record from an earlier round lacks the change. */
  let round = 0
  let knownIn = 0
  let reading: Promise<void> | undefined
  let failed = ''
  /** The day on this PC's clock, which may differ from the server's. */
  const openedOn = today(new Date())

  /** The key under which this PC keeps the day as it was last read. */
  const copy = () => `beatToday:${meta.me.id}:${asked.salesman}`
  let opened: Promise<unknown> | undefined

  /** Keeps the same beat on show, even if the office adds others to the day. */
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
  const know = latest(
    async (shop: RunCustomer) => ({ begun: round, found: await readShop(shop) }),
    ({ begun, found }) => {
      known = found
      knownIn = begun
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
    /** The beats of the day; undefined until they have been read. */
    get runs() {
      return runs
    },
    /** Why they could not be read; empty when they could. */
    get failed() {
      return failed
    },
    /** The beat on show. */
    get run(): TodaysRun | undefined {
      return runs?.find(({ beat_id }) => beat_id === asked.beat) ?? runs?.[0]
    },
    /** The marked shop. */
    get shop(): RunCustomer | undefined {
      return day.run?.customers.find(({ cus_id }) => cus_id === marked)
    },
    get known() {
      return known
    },
    /** The marked shop with its run, for an action to work on. */
    get call(): Call | undefined {
      const { run, shop } = day
      return run && shop && { run, shop }
    },
    isToday: () => asked.date === meta.today,
    /** True when something can be entered: only today, and by users who work in the field. */
    isOpen: () => asked.date === meta.today && meta.me.field,

    /**
     * Shows the day at once as this PC last saw it, then reads it. `holds`: resolves when the facts about user and company are confirmed; `isOwn`: true when
     * the copy was this user's.
     */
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
    /** Returns the same shop as the server has it; undefined when its visit has gone further than the page showed. */
    async sure({ run, shop }: Call): Promise<Call | undefined> {
      await opened
      const now = runs?.find(({ beat_id }) => beat_id === run.beat_id)
      const there = now?.customers.find(({ cus_id }) => cus_id === shop.cus_id)
      return there && stateOf(there) === stateOf(shop) ? { run: now!, shop: there } : undefined
    },
    /** Reads the day again. If the server doesn't answer, the page stays as it is. `quietly`: without a message, for the user has just had one. */
    async load(quietly = false) {
      round++
      try {
        await read()
      } catch (error) {
        if (!(error instanceof Unanswered)) throw error
        failed = error.reason
        if (runs && !quietly) await notDone(failed)
      }
      draw.day()
      day.mark(day.shop?.cus_id)
      leaveButton()
    },
    /** Writes the news of a visit into the list before the server has them: on a slow line nobody waits for that. */
    visited(call: Call, news: Partial<VisitMark>) {
      runs = runs && withNews(runs, call, news)
      draw.day()
      draw.shop()
    },
    /** Shows another date, salesman or beat. What `wanted` leaves out stays as it is. */
    async show(wanted: Partial<Start>) {
      const before = asked
      asked = { ...asked, ...wanted }
      const isOther = asked.date !== before.date || asked.salesman !== before.salesman
      if (!isOther) {
        draw.day()
        return day.mark(day.shop?.cus_id)
      }
      runs = known = marked = undefined
      failed = ''
      draw.day()
      draw.shop()
      await day.load()
    },
    /** Marks a shop, or none, and reads what the page shows of it. */
    mark(cus_id: number | undefined) {
      if (cus_id !== marked) known = undefined
      marked = cus_id
      draw.shop()
      if (day.shop) reading = know(day.shop)
    },
    /** Returns the record of a visit, with all that was saved until now. Throws when it can't be read. */
    async visitOf({ shop }: Call) {
      if (shop.cus_id === marked) await reading
      if (shop.cus_id === marked && knownIn === round && known?.visit) return known.visit
      return must('beatVisitGet', { visit_id: shop.visit!.id })
    },
    /** Returns false on a page that was left open over night, and opens the new day instead. */
    async isStillToday() {
      if (today(new Date()) === openedOn) return true
      await ui.alert('A new day has begun', 'This page still shows the day before. It opens again with today’s beat.', 'info')
      location.assign(location.pathname)
      return false
    },
  }
  return day
}
