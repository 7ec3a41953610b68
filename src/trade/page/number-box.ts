// The number box of a document whose number the user may give: until then it shows the one that the server would give.
import { the } from '../../toolkit/page/dom.ts'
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
 * Writes the server's next number into the box of a new document, and again after a change of date. `next`: reads the number for a day; undefined leaves the box as
 * it is. What the user has typed stays. A box that he has emptied stays empty until the date changes.
 */
export function offerNumber(bill: Bill<Offered>, next: (day: string) => Promise<string | undefined>) {
  const isFree = () => bill.now.savedId === null && (bill.now.number.trim() === '' || isOffered(bill.now))
  const show = latest(
    () => next(bill.now.date),
    offered => {
      if (offered === undefined || !isFree()) return
      bill.change({ offered, number: offered })
      the('#invoiceNo').dispatchEvent(new Event('input', { bubbles: true })) // for add-ons
    },
  )
  // The date is empty while the user types another one.
  bill.whenChanged((now, before) => now.date !== '' && now.date !== before.date && isFree() && void show())
  void show()
}

/** Returns a function that runs `retry` after 1.5 seconds. Another call begins the wait again. After the bill has ended, `retry` doesn't run. */
export function retryLater(retry: () => unknown) {
  let soon: ReturnType<typeof setTimeout> | undefined
  atEnd(() => clearTimeout(soon))
  return () => {
    clearTimeout(soon)
    soon = setTimeout(retry, 1500)
  }
}
