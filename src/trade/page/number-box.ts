// The number box of a document whose number the user may give: until then it shows the one that the server would give.
import { latest } from '../../toolkit/page/latest.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import type { Bill } from './bill.ts'

export interface Offered {
  /** The number that the server would give a new document; empty while that isn't known. */
  offered: string
}

/** True when the server gives the number: the user has left the one that was offered. */
export const isOffered = ({ savedId, number, offered }: Bill<Offered>['now']) => savedId === null && number !== '' && number.trim() === offered

/** Shows the number that the server would give, also after a change of the date. `next` reads it. A typed number stays. */
export function offerNumber(bill: Bill<Offered>, next: (day: string) => Promise<string>) {
  const isFree = () => bill.now.savedId === null && (bill.now.number.trim() === '' || isOffered(bill.now))
  const show = latest(
    () => next(bill.now.date),
    offered => isFree() && bill.change({ offered, number: offered }),
  )
  bill.whenChanged((now, before) => now.date !== before.date && isFree() && void show())
  void show()
}

/**
 * Returns a function that calls `show` a moment later. Where only the server gives numbers, the bill waits for its number, so a failed request is sent again
 * until there is one.
 */
export function askAgain(show: () => unknown) {
  let soon: ReturnType<typeof setTimeout> | undefined
  atEnd(() => clearTimeout(soon))
  return () => {
    clearTimeout(soon)
    soon = setTimeout(show, 1500)
  }
}
