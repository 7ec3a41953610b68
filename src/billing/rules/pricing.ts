// How a sales bill prices its lines, on its page and where a server makes an order for it.
import type { BillState } from '../../trade/rules/bill-state.ts'
import type { Pricing } from '../../trade/rules/line.ts'

type Sold = Pick<BillState, 'inclusive'> & Partial<Pick<BillState, 'customerType' | 'party' | 'wasTaxed' | 'orderPrices'> & { estimate: boolean }>

/**
 * Returns how a sales bill prices its lines. `taxed`: the company charges GST. `mrpEnabled`: its prices start from the MRP, which counts only on bills whose
 * prices include GST.
 */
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
 * Returns what changes in a bill when it takes over the lines of an order. `inclusive`: the order's prices include GST. The bill's prices are then read so,
 * too; only lines that are added later get their price as before.
 */
export const inOrderMode = ({ inclusive: added, orderPrices }: Pick<BillState, 'inclusive' | 'orderPrices'>, inclusive: boolean) => ({
  inclusive,
  orderPrices: { inclusive, added: orderPrices?.added ?? added },
})
