// Adds up what a customer owed, paid and still owes, for the end of a bill.
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { InvoiceData, PrintMeta } from './document.ts'

/** Returns what the customer owed before (`oldBalance`), pays now (`received`) and still owes (`netBalance`), in rupees. */
export function settlementOf({ totals, pending_amount }: InvoiceData, { payment, sales_return_amt }: PrintMeta) {
  const paid = (field: keyof NonNullable<PrintMeta['payment']>) => Number(payment?.[field]) || 0
  const billTotal = (totals?.roundedGrandTotal ?? totals?.grandTotal) || 0
  const [older, own, allowed] = [paid('settlement_amount'), paid('setoff_amount'), paid('discount_amount')]
  const setoff = paid('setoff_group_amount') || own
  /** The bill's total without what is on credit, set off or allowed as discount, plus what the payment cleared of older bills or left as an advance. */
  const received = payment ? Math.max(0, billTotal - paid('in_credit') - own - allowed) + older + paid('linked_advance_amount') : 0
  const salesReturn = sales_return_amt || 0
  /** `pending_amount` is already less by what this payment cleared and by the return. Both are printed in rows of their own, so they are added again. */
  const oldBalance = roundMoney((pending_amount || 0) + older + salesReturn)
  return {
    billTotal,
    /** What was owed before. */
    oldBalance,
    salesReturn,
    /** What is paid now. */
    received,
    /** What purchases cleared. */
    setoff,
    /** The discount on the payment. */
    allowed,
    /** What is still owed. */
    netBalance: billTotal + oldBalance - received - salesReturn - setoff - allowed,
  }
}
