// The number box of a document whose number the user may give: until then it shows the one that the server would give.
import { latest } from '../../toolkit/page/latest.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import type { Bill } from './bill.ts'

export interface Offered {
  /** The number that the server would give a new document; empty while that isn't known. */
  offered: string
}

/** True when a new document still has the number that the page has offered. Then the server gives the number. */
export const isOffered = ({ savedId, number, offered }: Bill<Offered>['now']) => savedId === null && number !== '' && number.trim() === offered

/**
 * Puts the number that the server would give into a new document, also after a change of its date. `next` reads that number for a day. What the user has typed
 * stays.
 */
export function offerNumber(bill: Bill<Offered>, next: (day: string) => Promise<string>) {
  const isFree = () => bill.now.savedId === null && (bill.now.number.trim() === '' || isOffered(bill.now))
  const show = latest(
    () => next(bill.now.date),
    offered => isFree() && bill.change({ offered, number: offered }),
  )
  bill.whenChanged((now, before) => now.date !== before.date && isFree() && void show())
  void show()
}

/** Returns a function that calls `retry` 1.5 seconds after its own last call, unless the bill has ended by then. */
export function retryLater(retry: () => unknown) {
  let soon: ReturnType<typeof setTimeout> | undefined
  atEnd(() => clearTimeout(soon))
  return () => {
    clearTimeout(soon)
    soon = setTimeout(retry, 1500)
  }
}
