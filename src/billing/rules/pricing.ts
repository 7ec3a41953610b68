// How a sales bill prices its lines, on its page and where a server makes an order for it.
import type { BillState } from '../../trade/rules/bill-state.ts'
import type { Pricing } from '../../trade/rules/line.ts'

type Sold = Pick<BillState, 'inclusive'> & Partial<Pick<BillState, 'customerType' | 'party' | 'wasTaxed' | 'orderPrices'> & { estimate: boolean }>

/** How the bill reads and works out its prices. `taxed`: the company charges GST. `mrpEnabled`: its prices start from the MRP. */
export function salePricing(
  { inclusive, estimate = false, customerType, party, wasTaxed = false, orderPrices }: Sold,
  { taxed, mrpEnabled }: { taxed: boolean; mrpEnabled: boolean },
): Pricing {
  const added = orderPrices?.inclusive === inclusive ? orderPrices.added : inclusive // until the user switches the price mode of the bill
  return {
    inclusive,
    mrpPricing: inclusive && added && mrpEnabled,
    ...(added !== inclusive && { own: { inclusive: added, mrpPricing: added && mrpEnabled } }),
    customerType: customerType ?? party?.cus_pr_type ?? 0,
    taxFree: estimate || (inclusive && !taxed && !wasTaxed),
    untaxed: !taxed && !wasTaxed,
  }
}

/**
 * What changes in a bill that takes over an order's price mode (`inclusive`: prices include GST). Lines that are added later keep the mode that the bill had.
 */
export const inOrderMode = ({ inclusive: added, orderPrices }: Pick<BillState, 'inclusive' | 'orderPrices'>, inclusive: boolean) => ({
  inclusive,
  orderPrices: { inclusive, added: orderPrices?.added ?? added },
})
