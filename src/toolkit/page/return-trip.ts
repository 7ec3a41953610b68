// The way back from a record to the ledger or day book that opened it, with Alt+B. Only the last one is kept, for half an hour.
import { type Address, recordScreens } from '../rules/records.ts'
import { type ScreenName, screenAt, screens } from '../rules/screens.ts'
import { go } from './go.ts'
import { addKeys } from './keys.ts'

const key = 'bsVoucherReturn'
const lasts = 30 * 60_000

interface Trip {
  page: ScreenName
  savedAt: number
}

function waiting<State>(): (Trip & State) | undefined {
  const kept = localStorage.getItem(key)
  if (kept === null) return
  try {
    const trip = JSON.parse(kept)
    if (screenAt(trip.page) && Date.now() - trip.savedAt <= lasts) return trip
  } catch {
    // it is of no use
  }
  localStorage.removeItem(key)
}

/** Keeps the `state` of the screen `page` for half an hour. When the screen opens again, it gets its `state` from `takeReturn`. */
export function keepReturn<State extends object>(page: ScreenName, state: State) {
  try {
    localStorage.setItem(key, JSON.stringify({ ...state, page, savedAt: Date.now() }))
  } catch (error) {
    console.error(error) // the browser's storage is full: the record opens all the same
  }
}

/** Leaves the screen `page` for a record, and keeps the screen's `state` until Alt+B leads back. */
export function goFrom<State extends object>(page: ScreenName, state: State, { screen, query }: Address) {
  keepReturn(page, state)
  go(screen, query)
}

/** Returns the `state` that `page` gave to `goFrom`, and deletes it. Undefined when there is none, or after half an hour. */
export function takeReturn<State>(page: ScreenName): State | undefined {
  const trip = waiting<State>()
  if (trip?.page !== page) return
  localStorage.removeItem(key)
  document.body.dataset.kbdNofocus = '' // the keys go on from the row that was opened
  return trip
}

/** Deletes the way back from a record to the page that opened it, with the `state` of that page. */
export const forgetReturn = () => localStorage.removeItem(key)

/** True while a message is open that has only to be read, such as the one that says why the record can't be changed. */
function isTold() {
  const buttons = [...document.querySelectorAll('.swal2-popup:not([data-loading]) button')]
  return buttons.filter(button => button.checkVisibility()).length === 1
}

/** Adds Alt+B, which leads back to the ledger or day book that has opened this record. Does nothing when the record was opened in another way. */
export function installReturnTrip() {
  const trip = waiting()
  if (!trip || !recordScreens.has(document.body.dataset.screen as ScreenName)) return
  const act = () => {
    const { page } = waiting() ?? {}
    return page !== undefined && go(page) // that page takes the rest: one that fails to load leaves the way open
  }
  addKeys([
    { key: 'Alt+B', label: `Back to ${screens[trip.page].title}`, group: 'Go to', when: () => waiting() !== undefined, act },
    { key: 'Alt+B', layer: 'popup', when: isTold, act }, // a message keeps all keys from the screen
  ])
}
