// A purchase on paper: the company's own copy of what its supplier has billed.
import type { Party } from '../../masters/operations.ts'
import type { InvoiceData } from '../../print/rules/document.ts'
import { copyOf } from '../../print/rules/print-payload.ts'
import { numberWords } from '../../toolkit/rules/amount-words.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import { savedTotals } from '../../trade/rules/saved-bill.ts'
import type { BillTotals } from '../../trade/rules/trade-math.ts'
import type { SavedPurchase } from '../operations.ts'
import { asBill, purchaseFromSaved } from './saved-purchase.ts'

type Content = Pick<BillState, 'savedId' | 'number' | 'date' | 'lines' | 'discountReason' | 'note'> & { party: Party }

export const purchaseCopy = (bill: Content, userId: number, totals: BillTotals): InvoiceData => ({
  ...copyOf(bill, userId, totals),
  docType: 'PURCHASE',
  purInvoiceId: bill.savedId ?? 0,
  terms_rtf: '',
})

/** As it was saved. Its words have no "and". */
export function savedCopy(saved: SavedPurchase): InvoiceData {
  const bill = purchaseFromSaved(asBill(saved))
  const totals = savedTotals(asBill(saved), bill.lines)
  const copy = purchaseCopy({ ...bill, party: saved.customer! }, saved.created_usr ?? 0, totals)
  const amountInWords = `Total Amount in Words: ${numberWords(totals.rounded, { and: false }) || 'Zero'} Rupees Only`
  return { ...copy, totals: { ...copy.totals, amountInWords } }
}
