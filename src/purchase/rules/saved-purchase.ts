// A saved purchase back on the screen.
import { sharedParts } from '../../books/shared-discount.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { sumOf, toPaise } from '../../toolkit/rules/inr.ts'
import type { Catalogue } from '../../trade/operations.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { billFromSaved, wasTaxed } from '../../trade/rules/saved-bill.ts'
import { rateGroup } from '../../trade/rules/trade-math.ts'
import type { CopiedPurchase, OpenedPurchase, PurchaseReportRow, SavedPurchase } from '../operations.ts'

/** A purchase that opens, with what only its copy tells. */
export async function wholePurchase(id: number, opened: OpenedPurchase | null, copy: () => Promise<CopiedPurchase | null>): Promise<SavedPurchase | null> {
  const isWhole = opened && opened.customer_id !== undefined && opened.discount_amt !== undefined && opened.grand_tot_amt !== undefined
  if (!opened || isWhole) return opened && ({ ...opened, id } as SavedPurchase)
  const copied = await copy()
  if (!copied) return null
  const items = opened.items.map((line, place) => ({
    ...copied.items[place],
    ...line,
    productDiscount: line.productDiscount || copied.items[place]?.discount_prod,
  }))
  return { ...copied, ...opened, id, customer_id: copied.customer.id, items } as SavedPurchase
}

/** As saved bills are opened and printed. */
export const asBill = <Saved extends SavedPurchase>(saved: Saved) => ({
  ...saved,
  salesType: saved.purchase_type,
  est_stat: 0,
  cus_pr_type: null,
  items: saved.items.map(line => ({ ...line, productDiscount: line.productDiscount || line.discount_prod || 0 })),
})

/**
 * With what it came to, which some servers tell in their list of purchases alone. Some lists take every discount off what is taxable, but only one that lines
 * share lowers the tax, unless they have none.
 */
export function withSums(saved: SavedPurchase, { av_amt, cgst_amt, sgst_amt, igst_amt }: PurchaseReportRow): SavedPurchase {
  const [tot_cgst, tot_sgst] = [cgst_amt, sgst_amt].map(half => half + igst_amt / 2) as [number, number]
  const usual = saved.items.reduce((sum, { tot_price, tax_percent }) => sum + ((tot_price ?? 0) * (tax_percent ?? 0)) / 100, 0)
  const mayShare = usual - tot_cgst - tot_sgst > 0.02 || saved.items.some(({ tax_percent }) => !tax_percent)
  return { ...saved, tot_cgst, tot_sgst, ...(mayShare && { tot_amt: av_amt }) }
}

/** What each line was given of the discounts that lines of one rate share. */
function sharedIn({ items, tot_amt, tot_cgst = 0, tot_sgst = 0, discount_amt: discount }: ReturnType<typeof asBill>, lines: readonly BillingItem[]) {
  const sharing = items.map(({ tax_percent, tot_price, groupDiscount }, place) => ({
    rate: tax_percent ?? 0,
    amount: tot_price ?? lines[place]!.amount,
    shared: groupDiscount,
  }))
  return sharedParts(sharing, { taxable: tot_amt ?? sumOf(sharing.map(({ amount }) => amount)), tax: tot_cgst + tot_sgst, discount })
}

/** Without a catalogue it is the purchase as it was made. */
export function purchaseFromSaved(saved: ReturnType<typeof asBill>, catalogue?: Catalogue) {
  const party = catalogue?.customers.find(({ id }) => id === saved.customer_id) ?? saved.customer
  const bill = billFromSaved(saved, catalogue, !wasTaxed(saved) && !hasGst(party?.gst_num))
  const parts = sharedIn(saved, bill.lines)
  // A product may have another rate by now: what its lines were given goes with them.
  const onGroups = new Map<string, number>()
  for (const [place, line] of bill.lines.entries()) onGroups.set(rateGroup(line), toPaise((onGroups.get(rateGroup(line)) ?? 0) + parts[place]!))
  const given = parts.reduce((sum, part) => sum + part, 0)
  // The goods are in a batch already: picked again, a product joins its line.
  const lines = bill.lines.map(line => ({ ...line, batch_id: null, cp: line.prod_price, groupDiscount: onGroups.get(rateGroup(line))! }))
  return {
    ...bill,
    lines,
    overallDiscount: Math.max(toPaise(bill.overallDiscount - given), 0),
    held: new Map<number, number>(),
    paper: saved.uploaded_invoice_base64 || '',
    offered: '',
    taxedBy: bill.wasTaxed ? saved.customer_id : 0,
    isNot: 0,
  }
}
