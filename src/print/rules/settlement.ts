// What a customer owed, paid and still owes, as the end of a bill tells it.
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { InvoiceData, PrintMeta } from './document.ts'

export function settlementOf({ totals, pending_amount }: InvoiceData, { payment, sales_return_amt }: PrintMeta) {
  const paid = (field: keyof NonNullable<PrintMeta['payment']>) => Number(payment?.[field]) || 0
  const billTotal = (totals?.roundedGrandTotal ?? totals?.grandTotal) || 0
  const [older, own, allowed] = [paid('settlement_amount'), paid('setoff_amount'), paid('discount_amount')]
  const setoff = paid('setoff_group_amount') || own
  /** What isn't owed, set off or let go, and what of the payment went to older bills or stays as an advance. */
  const received = payment ? Math.max(0, billTotal - paid('in_credit') - own - allowed) + older + paid('linked_advance_amount') : 0
  const salesReturn = sales_return_amt || 0
  /** What this payment has cleared of it and the return are off it already, and stand in rows of their own. */
  const oldBalance = toPaise((pending_amount || 0) + older + salesReturn)
  return { billTotal, oldBalance, salesReturn, received, setoff, allowed, netBalance: billTotal + oldBalance - received - salesReturn - setoff - allowed }
}
