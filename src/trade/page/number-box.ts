// The number box of a document whose number the user may give: until then it shows the one that the server would give.
import { latest } from '../../toolkit/page/latest.ts'
import { atEnd } from '../../toolkit/page/lifetime.ts'
import type { Bill } from './bill.ts'

export interface Offered {
  /** What the server would call a new one; empty while that isn't known. */
  offered: string
}

/** Whether the server is to number it: the user has left what was offered. */
export const isOffered = ({ savedId, number, offered }: Bill<Offered>['now']) => savedId === null && number !== '' && number.trim() === offered

export function offerNumber(bill: Bill<Offered>, next: (day: string) => Promise<string>) {
  const isFree = () => bill.now.savedId === null && (bill.now.number.trim() === '' || isOffered(bill.now))
  const show = latest(
    () => next(bill.now.date),
    offered => isFree() && bill.change({ offered, number: offered }),
  )
  bill.whenChanged((now, before) => now.date !== before.date && isFree() && void show())
  void show()
}

/** Where only the server numbers, a bill waits for its number: what got no answer is asked again until there is one. */
export function askAgain(show: () => unknown) {
  let soon: ReturnType<typeof setTimeout> | undefined
  atEnd(() => clearTimeout(soon))
  return () => {
    clearTimeout(soon)
    soon = setTimeout(show, 1500)
  }
}
