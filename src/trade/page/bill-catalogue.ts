// The catalogue of a bill: the products, batches and parties that can be put on it.
import { latest } from '../../toolkit/page/latest.ts'
import type { Catalogue } from '../operations.ts'
import type { BillState } from '../rules/bill-state.ts'
import { catalogueOfAssets } from './bill-head.ts'
import type { Side } from './side.ts'

/**
 * Returns a bill's catalogue, empty at first: `set` puts another in its place, and `renew` reads the server's. `now` returns the bill's state, whose day and kind
 * of goods decide what is read; `changed` runs whenever there is another catalogue.
 */
export function billCatalogue(source: Side<object, unknown>['catalogue'], now: () => Pick<BillState, 'salesType' | 'date'>, changed: () => void) {
  let catalogue: Catalogue = { products: [], batches: [], customers: [] }
  let isThere = false
  let arrive = () => {}
  const arrived = new Promise<void>(done => void (arrive = done))

  function set(fresh: Catalogue) {
    catalogue = fresh
    isThere = true
    arrive()
    changed()
  }
  const read = latest(
    async () => {
      const { salesType, date } = now()
      return { salesType, fresh: salesType === 1 ? await catalogueOfAssets(source, date, catalogue) : await source.fresh(date) }
    },
    ({ salesType, fresh }) => salesType === now().salesType && set(fresh),
  )

  return {
    get now() {
      return catalogue
    },
    set,
    /** Takes the server's catalogue, where this PC's copy lacks something. False when it doesn't come: then the copy stays. */
    renew: () =>
      read().then(
        () => true,
        error => {
          console.error(error)
          return false
        },
      ),
    /** Returns what `look` finds in the catalogue: at once, or as soon as there is one. */
    lookUp: <Found>(look: () => Found): Found | Promise<Found> => (isThere ? look() : arrived.then(look)),
  }
}
