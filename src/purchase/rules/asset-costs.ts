import { lineCosts } from '../../books/line-costs.ts'
import { blockAmounts } from '../../trade/rules/balance-deltas.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import type { PurchaseRecord } from './purchase-record.ts'

/**
 * Returns what a purchase adds to each block of fixed assets: what the assets have cost after all discounts. `lines`: those from which the record was made.
 * `bearsTax`: the company can't claim back the GST, so that it is part of the cost.
 */
export function blockCosts(lines: readonly Pick<BillingItem, 'block_id'>[], { items, totals }: Pick<PurchaseRecord, 'items' | 'totals'>, bearsTax: boolean) {
  const { subtotal, cgst, sgst, discount, grandTotal } = totals
  const billed = items.map(({ totalPrice, p_tot_cgst, p_tot_sgst, taxPercent, groupDiscount }) => ({
    tot_price: totalPrice,
    tot_cgst: p_tot_cgst,
    tot_sgst: p_tot_sgst,
    rate: taxPercent,
    shared: groupDiscount,
  }))
  const costs = lineCosts(billed, { taxable: subtotal, tax: cgst + sgst, discount, total: grandTotal, bearsTax })
  return blockAmounts(lines.map(({ block_id }, place) => ({ block_id, amount: costs[place]! })))
}
