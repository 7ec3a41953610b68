// A new bill may begin before the server has answered, with this PC's copy of the catalogue and of the company's settings. When the answers come, the lines that
// are there already cost what they would cost if they were added now.
import type { Party } from '../../masters/operations.ts'
import { isOld } from '../../toolkit/page/old.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { Catalogue } from '../operations.ts'
import { atOwnPrice } from '../rules/area-price.ts'
import { asAddedNow, type BillingItem, type Pricing, withGstOfNow } from '../rules/line.ts'
import type { Bill } from './bill.ts'
import { finderOf } from './product-finder.ts'

/** What the lines of a bill are priced by. */
interface Source {
  catalogue: Catalogue
  pricing: Pricing
}

/**
 * Returns the lines of a bill at the prices and GST of `now`. `then`: those at which they were added. Prices that the user has typed stay. On purchases, and on
 * bills that were filled from another document, all prices stay. Saved bills, and purchases that were filled, keep their lines as they are.
 */
export function repricedLines({ side, isFilled, now: { lines, savedId } }: Bill, then: Source, now: Source): BillingItem[] {
  if (savedId !== null || (side.buys && isFilled)) return lines
  const renewed = side.buys || isFilled ? withGstOfNow : asAddedNow
  const listed = ({ catalogue, pricing }: Source) =>
    lines.map(({ id, batch_id }) => {
      const product = finderOf(catalogue).listed(id, batch_id)
      return product && { product, pricing }
    })
  const [before, after] = [listed(then), listed(now)]
  return lines.map((line, place) => {
    const [was, is] = [before[place], after[place]]
    return was && is && !line.block_id ? atOwnPrice(line, now.pricing, own => renewed(own, was, is)) : line
  })
}

/** True when two records of a party differ in a field that both have. */
const differ = (one: Party, other: Party) => Object.entries(one).some(([field, value]) => (other[field as keyof Party] ?? value) !== value)

/** Gives a new bill's party what another counter has changed in the customer's record. */
function renewParty(bill: Bill, { customers }: Catalogue) {
  const { party, savedId } = bill.now
  const corrected = savedId === null && party && customers.find(one => one.id === party.id && differ(one, party))
  if (corrected) void bill.setParty(corrected)
}

/** Puts the server's catalogue on the bill, in place of an older one. Lines and party follow it. */
export function takeLateCatalogue(bill: Bill, fresh: Catalogue) {
  const { catalogue } = bill
  const { lines } = bill.now
  const pricing = bill.pricing()
  const now = fresh.products === catalogue.products ? lines : repricedLines(bill, { catalogue, pricing }, { catalogue: fresh, pricing })
  bill.setCatalogue(fresh)
  renewParty(bill, fresh)
  const changed = now.filter((line, place) => line !== lines[place])
  if (changed.length === 0) return
  bill.change({ lines: now })
  ui.toast('Prices or GST have changed', 'info', changed.map(({ prod_name }) => prod_name).join(', '), 6000)
}

/** Calls `renew` when a new bill begins, and the page has read its prices, parties and settings a while ago. */
export function whenBegunLate(bill: Bill, renew: () => void) {
  let renewedAt = Date.now()
  bill.whenChanged((now, before) => {
    const isBegun = now.savedId === null && before.lines.length === 0 && (now.lines.length > 0 || now.party !== before.party)
    if (!isBegun || !isOld(renewedAt)) return
    renewedAt = Date.now()
    renew()
  })
}
