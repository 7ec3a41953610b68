// The paper of a purchase: the company's own copy of its supplier's bill.
import { lessParts } from '../../books/shared-discount.ts'
import type { Party } from '../../masters/operations.ts'
import type { InvoiceData } from '../../print/rules/document.ts'
import { commonPayload } from '../../print/rules/print-payload.ts'
import { numberToWords } from '../../toolkit/rules/amount-words.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import { discountParts } from '../../trade/rules/group-discounts.ts'
import { type BillingItem, percentOf } from '../../trade/rules/line.ts'
import { savedTotals } from '../../trade/rules/saved-bill.ts'
import type { BillTotals } from '../../trade/rules/trade-math.ts'
import type { CopiedPurchase, PurchaseReportRow, SavedPurchase } from '../operations.ts'
import { purchaseAsBill, purchaseFromSaved, withSums } from './saved-purchase.ts'

type Content = Pick<BillState, 'savedId' | 'number' | 'date' | 'inclusive' | 'lines' | 'discountReason' | 'note'> & { party: Party }

/**
 * Returns the lines, each with its part of the discount that all lines of one GST rate share. So the tax and all sums on paper are those that were booked.
 * `inclusive`: prices include GST, and so do the discounts beside them.
 */
function withShares(lines: readonly BillingItem[], inclusive: boolean): BillingItem[] {
  const worth = ({ amount, cgstAmount, sgstAmount }: BillingItem) => (inclusive ? amount + cgstAmount + sgstAmount : amount)
  return lessParts(lines, discountParts(lines), 'amount', 'cgstAmount', 'sgstAmount').map((line, place) => ({
    ...line,
    productDiscount: roundMoney(line.productDiscount + worth(lines[place]!) - worth(line)),
    discPercentage: line.discPercentage || percentOf(line.productDiscount, line.qty * line.prod_price), // one template prints the price by it
  }))
}

/** Returns what is printed of a purchase: the company's own copy of its supplier's bill. */
export function purchaseCopy(bill: Content, createdBy: number, totals: BillTotals): InvoiceData {
  const lines = withShares(bill.lines, bill.inclusive)
  const shared = bill.lines.reduce((sum, { amount }, place) => sum + amount - lines[place]!.amount, 0)
  return {
    ...commonPayload({ ...bill, lines }, createdBy, { ...totals, discount: totals.discount - shared }),
    docType: 'PURCHASE',
    purInvoiceId: bill.savedId ?? 0,
    gst_price_mode: bill.inclusive ? 1 : 0,
    terms_rtf: '',
  }
}

/** True when the prices of these lines include GST: then quantity and price come to more than the taxable amount. */
const includesGst = (items: CopiedPurchase['items']) =>
  items.some(({ qty, price, discount_prod, tot_price, tot_cgst }) => tot_price !== null && qty * price - discount_prod - tot_price > (tot_cgst || 0.01))

/** Writes the whole rupees of an amount in words, without its sign. From 1,000 to 1,999 crore the hundreds are counted: "Twelve Hundred Thirty Four Crore". */
function copyWords(amount: number) {
  const rupees = Math.abs(amount)
  const crores = Math.floor(rupees / 1e7)
  if (crores < 1000 || crores >= 2000) return numberToWords(rupees) || 'Zero'
  return [numberToWords(Math.floor(crores / 100)), 'Hundred', numberToWords(crores % 100), 'Crore', numberToWords(rupees % 1e7)].filter(Boolean).join(' ')
}

/**
 * Returns what is printed of a saved purchase. `row`: the purchase in the list of purchases. Some servers send its taxes only there, and its price mode
 * nowhere.
 */
export function savedCopy(saved: CopiedPurchase, row: PurchaseReportRow): InvoiceData {
  const told = { purchase_type: 0, gst_price_mode: Number(includesGst(saved.items)), ...saved } as SavedPurchase
  const whole = purchaseAsBill(told.tot_amt === undefined ? withSums(told, row) : told)
  const bill = purchaseFromSaved(whole)
  // The shared discounts are taken off the lines already: only the rest is left for the sum.
  const totals = { ...savedTotals({ ...whole, discount_amt: bill.overallDiscount }, bill.lines), discount: saved.discount_amt }
  const copy = purchaseCopy({ ...bill, party: saved.customer ?? ({} as Party) }, saved.created_usr, totals)
  const amountInWords = `Total Amount in Words: ${copyWords(totals.rounded)} Rupees Only`
  return { ...copy, totals: { ...copy.totals, amountInWords } }
}
