// Today's date, and the financial year that takes entries. Shops leave Nivra open for weeks, and years are opened on other PCs: here a page learns when its
// day is over, and when another year takes the entries.
import { type Day, isDay, nearest, today } from '../rules/calendar.ts'
import { screenAt } from '../rules/screens.ts'
import { ask, watchSaves } from './ask.ts'
import { framedWindows } from './framed.ts'
import { renewed } from './lifetime.ts'
import { latestNotice } from './notices.ts'
import { isBusy, message } from './ui.ts'

/** The financial year that takes entries, with its first and last day. */
export interface EntryYear {
  fy: string
  from: Day
  to: Day
}
export interface Times {
  day: Day
  /** Known only on screens where entries are dated, and not at once. */
  year?: EntryYear
}

/** Returns `day`, or the nearest day of the financial year that takes entries if `day` lies outside. While that year isn't known, `day` stays as it is. */
export const inYear = (day: Day, { year } = now) => (year ? nearest(day, year.from, year.to) : day)
/**
 * The date with which a new entry begins: today or, if the financial year that takes entries doesn't include today, the nearest day of that year. Without an
 * argument: now.
 */
export const entryDay = (times = now) => inYear(times.day, times)

/** Today by the server's clock: this PC's may be wrong. */
export const rightDay = () => today(new Date(Date.now() + (latestNotice('clockLate') ?? 0)))

let now: Times = { day: rightDay() }
const followers: ((now: Times, before?: Times) => unknown)[] = []

/**
 * Calls `act(now, before)` at once, and after each change of the day or the financial year. `now` has today (`day`) and the financial year that takes entries
 * (`year`). `year` is undefined at first, and always on screens where no entries are dated. `before`: the values before the change; undefined in the first
 * call.
 */
export function whenAnotherDay(act: (typeof followers)[number]) {
  followers.push(act)
  act(now)
}

/** Calls `act` when another day begins while the element `shown` is on the page. */
export const whenDayEnds = (shown: Element, act: () => unknown) =>
  whenAnotherDay(({ day }, before) => void (before && before.day !== day && shown.isConnected && act()))

function learn(changes: Partial<Times>) {
  const before = now
  now = { ...now, ...changes }
  for (const tell of [...followers]) tell(now, before) // a page that is drawn again adds its own
}

async function readYear() {
  const active = await ask('getActiveFy')
  if (!isDay(active?.from_dt) || !isDay(active.to_dt)) return
  const { fy, from_dt, to_dt, open_from: from = from_dt, open_to: to = to_dt } = active
  if (fy !== now.year?.fy || from !== now.year.from || to !== now.year.to) learn({ year: { fy, from, to } })
}

/** Makes `whenAnotherDay` work. Watches for a new day and, on screens where entries are dated, for another financial year. */
export function installAnotherDay() {
  const readsYear = screenAt(document.body.dataset.screen ?? '')?.dates !== undefined
  const look = () => {
    const day = rightDay()
    if (day === now.day) return
    learn({ day })
    if (readsYear) void readYear()
  }
  setInterval(look, 1000)
  // The first press or move of the day finds it there, also on a PC that has just woken up.
  for (const event of ['focus', 'pointermove', 'pointerdown', 'keydown']) addEventListener(event, look, { capture: true, passive: true })
  addEventListener('nivra:yearLocked', () => {
    for (const inside of framedWindows()) inside.dispatchEvent(new Event('nivra:yearLocked')) // the host tells the window's own page
  })
  if (!readsYear) return

  void readYear()
  // A year is added when it has begun: as long as today's takes no entries, each document asks for it.
  const lookForYear = () => void (entryDay(now) !== now.day && readYear())
  renewed.on(lookForYear)
  watchSaves(() => lookForYear)
  addEventListener('nivra:yearLocked', async () => {
    // What is being saved keeps its date until the user hears how that has ended.
    while (isBusy() && !(await message.now())) await new Promise(done => setTimeout(done, 50))
    await readYear()
  })
}
