// A new bill may begin before the server has answered, with this PC's copy of the catalogue and of the company's settings. When the answers come, the lines that
// are there already cost what they would cost if they were added now.
import { ui } from '../../toolkit/page/ui.ts'
import type { Catalogue } from '../operations.ts'
import { atOwnPrice } from '../rules/area-price.ts'
import { asAddedNow, type BillingItem, type Pricing } from '../rules/line.ts'
import type { Bill } from './bill.ts'
import { finderOf } from './product-finder.ts'

/** What the lines of a bill are priced by. */
interface Source {
  catalogue: Catalogue
  pricing: Pricing
}

/**
 * Returns the lines of a bill at the prices and GST of `now`. `then`: those at which they were added. Prices that the user has typed stay. Purchases, saved
 * bills and bills that were filled from another document keep their lines as they are.
 */
export function repricedLines({ side, isFilled, now: { lines, savedId } }: Bill, then: Source, now: Source): BillingItem[] {
  if (side.buys || isFilled || savedId !== null) return lines
  const listed = ({ catalogue, pricing }: Source) =>
    lines.map(({ id, batch_id }) => {
      const product = finderOf(catalogue).listed(id, batch_id)
      return product && { product, pricing }
    })
  const [before, after] = [listed(then), listed(now)]
  return lines.map((line, place) => {
    const [was, is] = [before[place], after[place]]
    return was && is && !line.block_id ? atOwnPrice(line, now.pricing, own => asAddedNow(own, was, is)) : line
  })
}

/** Puts the server's catalogue on the bill, in place of this PC's copy, which may be of yesterday. */
export function takeLateCatalogue(bill: Bill, fresh: Catalogue) {
  const { catalogue } = bill
  const { lines } = bill.now
  const pricing = bill.pricing()
  const now = fresh.products === catalogue.products ? lines : repricedLines(bill, { catalogue, pricing }, { catalogue: fresh, pricing })
  bill.setCatalogue(fresh)
  const changed = now.filter((line, place) => line !== lines[place])
  if (changed.length === 0) return
  bill.change({ lines: now })
  ui.toast('Prices or GST have changed', 'info', changed.map(({ prod_name }) => prod_name).join(', '), 6000)
}
