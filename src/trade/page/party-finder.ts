// Finds a bill's customer or supplier, also one who was entered at another desk since the bill began.
import type { Party } from '../../masters/operations.ts'
import { must } from '../../toolkit/page/ask.ts'
import { sparingly } from '../../toolkit/page/old.ts'
import { nameMatch, nameSort } from '../../toolkit/rules/names.ts'
import type { Bill } from './bill.ts'

/** For names that this PC doesn't know, the server is asked at most once in so many milliseconds. */
const AGAIN_MS = 10_000
/** Begins like a name. Digits may be a code that is being scanned. */
const isName = /^\s*\p{L}.{2}/u

/**
 * Returns the function that finds parties by name, initials or phone. It returns them at once; only if this PC knows nobody of that name, it reads the server's
 * list, and returns a promise.
 */
export function partyFinder(bill: Pick<Bill, 'catalogue' | 'setCatalogue' | 'lookUp' | 'lookAgain' | 'side'>) {
  function find(typed: string) {
    const fits = ({ cus_name, cus_phone }: Party) => nameMatch(cus_name, typed) || (cus_phone ?? '').includes(typed)
    return nameSort(bill.catalogue.customers.filter(fits), party => party.cus_name, typed)
  }
  const renewParties = sparingly(async () => {
    const customers = await must('getPartyList', bill.side.buys ? 1 : 0)
    if (customers.length > 0) bill.setCatalogue({ ...bill.catalogue, customers })
  }, AGAIN_MS)

  return (typed: string): Party[] | Promise<Party[]> => {
    const found = bill.lookUp(() => find(typed))
    if (found instanceof Promise || found.length > 0 || !isName.test(typed)) return found
    if (bill.side.fees) return bill.lookAgain(() => find(typed)) // the list of parties has no classes
    return renewParties().then(() => find(typed))
  }
}
