// The return that is open on the page: whose goods these are, the lines of the bills, and how much of each comes back.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { lineRate } from '../../trade/rules/trade-math.ts'
import type { ForReturn, ReturnSaved, SavedReturn } from '../operations.ts'
import { returnNumberOf } from '../rules/return-copy.ts'
import { type ReturnLine, returnLines, withSaved } from '../rules/return-lines.ts'
import type { ReturnProfile } from './profile.ts'

/** What is read to open a return. */
export interface Loaded {
  /** The party and the lines of its bills. */
  loaded?: ForReturn
  /** The saved return that is corrected. */
  saved?: SavedReturn
  /** The same return as it was before new goods were added to it. */
  joins?: SavedReturn
}

export type OpenReturn = ReturnType<typeof openReturn>

/**
 * Returns a return to work on. It is empty when nothing was `loaded`. `setQuantity` changes how much of a line comes back. `chosen()` returns the lines that
 * come back. `day`: the date on the page.
 */
export function openReturn({ kind, figures, taxNeedsGstin }: ReturnProfile, { loaded, saved, joins }: Loaded, day: Day) {
  const header = saved?.mas[0]
  const customer = loaded?.customer
  const isRegistered = Boolean(customer?.gst_num.trim())
  const isTaxed = customer?.est_stat === 1 ? () => false : taxNeedsGstin && (() => isRegistered) // goods that a supplier gave free keep their rate
  const billed = returnLines(loaded?.items ?? [], isTaxed)
  const isOfSeveral = billed.some(({ of }) => of.bill_id !== billed[0]!.of.bill_id)
  const ownBill = kind === 'purchaseReturn' || (kind === 'salesReturn' && isOfSeveral) // goods under warranty go back by product
  const lines = withSaved(billed, saved?.sub ?? [], figures, ownBill)
  /** The lines with a quantity, kept apart so that a long list isn't searched at every key. */
  const going = new Set(lines.filter(({ return_qty }) => return_qty > 0))
  let hasQuantities = going.size > 0
  return {
    customer,
    lines,
    saved,
    header,
    /** The saved return that new goods join, as it was before, and the day on which these come back. */
    joined: joins && { saved: joins, on: day },
    /** The numbers of bills that have their only possible return already. */
    returned: loaded?.returned ?? [],
    hasTax: lines.some(({ of }) => lineRate(of) > 0),
    id: header?.id,
    /** The answer to the last save, with the return's taxes before it. */
    taxBefore: undefined as Pick<ReturnSaved, 'old_cgst' | 'old_sgst'> | undefined,
    number: header ? returnNumberOf(header) : '',
    draft: crypto.randomUUID(),
    /** Changes how much of a line comes back. */
    setQuantity(line: ReturnLine, quantity: number) {
      hasQuantities = true
      Object.assign(line, figures.amountsOf(line, quantity))
      if (quantity > 0) going.add(line)
      else going.delete(line)
    },
    /** True once a quantity was typed or saved, be it 0. */
    hasQuantities: () => hasQuantities,
    /** Returns the lines of which something comes back, in the order of the bills. */
    chosen: () => lines.filter(line => going.has(line)),
    /** Adds up the chosen lines. */
    totals: () => figures.totals(going),
  }
}
