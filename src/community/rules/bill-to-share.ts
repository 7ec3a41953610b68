// What a partner gets of a saved bill.
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import type { BillingItem, Pricing } from '../../trade/rules/line.ts'
import { type BillTotals, lineRate } from '../../trade/rules/trade-math.ts'
import type { BillToShare } from '../operations.ts'
import type { SharedBillLine } from './shared-bill.ts'

type Shared = Pick<BillState, 'lines' | 'number' | 'date' | 'note'>

/** Returns a line as a partner gets it. Free goods are a line of their own that costs nothing: so they reach his stock, too. */
function linesToShare(line: BillingItem, untaxed: boolean | undefined): SharedBillLine[] {
  const goods = { name: line.prod_name, hsn: line.hsn_code || '', tax_percent: untaxed ? 0 : lineRate(line) }
  const { qty, free_qty, prod_price: rate, amount, productDiscount: discount_amount, discPercentage: discount_percent } = line
  const free = { ...goods, qty: free_qty, rate: 0, amount: 0, discount_amount: 0, discount_percent: 0 }
  return [{ ...goods, qty, rate, amount, discount_amount, discount_percent }, ...(free_qty > 0 ? [free] : [])]
}

/** Returns what a partner gets of a bill: number, date, total, note, and the lines with their discounts and GST rates. With `untaxed` all GST rates are 0. */
export function billToShare({ lines, number, date, note }: Shared, { untaxed }: Pick<Pricing, 'untaxed'>, totals: BillTotals) {
  return {
    source_inv_no: number,
    doc_type: 'invoice',
    txn_date: date || null,
    grand_total: totals.rounded,
    payload: {
      items: lines.flatMap(line => linesToShare(line, untaxed)),
      totals: {
        discount: roundMoney(totals.discount),
        subtotal: roundMoney(totals.subtotal),
        cgst: roundMoney(totals.cgst),
        sgst: roundMoney(totals.sgst),
        grandTotal: totals.rounded,
      },
      note,
    },
  } satisfies Partial<BillToShare>
}
