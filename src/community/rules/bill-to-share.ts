// What a partner gets of a saved bill.
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import type { Pricing } from '../../trade/rules/line.ts'
import { type BillTotals, lineRate } from '../../trade/rules/trade-math.ts'
import type { BillToShare } from '../operations.ts'

type Shared = Pick<BillState, 'lines' | 'number' | 'date' | 'note'>

/** Returns what a partner gets of a bill: number, date, total, note, and the lines with their discounts and GST rates. With `untaxed` all GST rates are 0. */
export function billToShare({ lines, number, date, note }: Shared, { untaxed }: Pick<Pricing, 'untaxed'>, totals: BillTotals) {
  return {
    source_inv_no: number,
    doc_type: 'invoice',
    txn_date: date || null,
    grand_total: totals.rounded,
    payload: {
      items: lines.map(line => ({
        name: line.prod_name,
        hsn: line.hsn_code || '',
        qty: line.qty,
        rate: line.prod_price,
        amount: line.amount,
        tax_percent: untaxed ? 0 : lineRate(line),
        discount_amount: line.productDiscount,
        discount_percent: line.discPercentage,
      })),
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
