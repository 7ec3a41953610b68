// The catalogue of a bill: the products, batches and parties that can be put on it.
import { latest } from '../../toolkit/page/latest.ts'
import { sparingly } from '../../toolkit/page/old.ts'
import type { Catalogue } from '../operations.ts'
import type { BillState } from '../rules/bill-state.ts'
import { catalogueOfAssets } from './bill-head.ts'
import type { Side } from './side.ts'

/**
 * Returns an object that holds a bill's catalogue. `now`: the catalogue, empty until you call `set` or `renew`. `changed` is called after each new catalogue.
 */
export function billCatalogue(source: Side<object, unknown>['catalogue'], stateOf: () => Pick<BillState, 'salesType' | 'date'>, changed: () => void) {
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
      const { salesType, date } = stateOf()
      return { salesType, fresh: salesType === 1 ? await catalogueOfAssets(source, date, catalogue) : await source.fresh(date) }
    },
    ({ salesType, fresh }) => salesType === stateOf().salesType && set(fresh),
  )
  /** Reads the catalogue from the server, for the day and the kind of goods in `stateOf`. Resolves to false when that fails. */
  const renew = () =>
    read().then(
      () => true,
      error => {
        console.error(error)
        return false
      },
    )
  const renewSparingly = sparingly(renew)

  return {
    get now() {
      return catalogue
    },
    set,
    renew,
    /** Returns what `look` finds, as soon as the catalogue is there. */
    lookUp: <Found>(look: () => Found): Found | Promise<Found> => (isThere ? look() : arrived.then(look)),
    /** Looks again for goods that `lookUp` hasn't found, after it has read those that other counters have entered since. */
    async lookAgain<Found>(look: () => Found): Promise<Found> {
      await renewSparingly()
      return look()
    },
  }
}
