// How a sales bill prices its lines, on its page and where a server makes an order for it.
import type { BillState } from '../../trade/rules/bill-state.ts'
import type { Pricing } from '../../trade/rules/line.ts'

type Sold = Pick<BillState, 'inclusive'> & Partial<Pick<BillState, 'customerType' | 'party' | 'chargesGst' | 'orderPrices'> & { estimate: boolean }>

/**
 * Returns how a sales bill prices its lines, such as with or without GST. `taxed`: the company charges GST. `mrpEnabled`: the company prices from the MRP. It
 * does so only on bills whose prices include GST. `noSellingPrice`: its products have an MRP, and no selling price.
 */
export function salePricing(
  { inclusive, estimate = false, customerType, party, chargesGst, orderPrices }: Sold,
  { taxed, mrpEnabled, noSellingPrice = false }: { taxed: boolean; mrpEnabled: boolean; noSellingPrice?: boolean },
): Pricing {
  const untaxed = !(chargesGst ?? taxed)
  const added = orderPrices?.inclusive === inclusive ? orderPrices.added : inclusive // until the user switches the price mode of the bill
  return {
    inclusive,
    mrpPricing: inclusive && added && mrpEnabled,
    ...(added !== inclusive && { own: { inclusive: added, mrpPricing: added && mrpEnabled } }),
    ...(noSellingPrice && { ownOfMrp: { inclusive: true, mrpPricing: true } }),
    customerType: customerType ?? party?.cus_pr_type ?? 0,
    taxFree: estimate || (inclusive && untaxed),
    untaxed,
  }
}

/**
 * Returns the fields to change in a bill that gets the lines of an order. `isInclusive`: the order's prices include GST. Lines that are added later are still
 * priced in the bill's own way.
 */
export const priceModeOfOrder = (bill: Pick<BillState, 'inclusive' | 'orderPrices'>, isInclusive: boolean) => ({
  inclusive: isInclusive,
  orderPrices: { inclusive: isInclusive, added: bill.orderPrices?.added ?? bill.inclusive },
})
