// A saved purchase back on the screen.
import { sharedParts } from '../../books/shared-discount.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { Catalogue } from '../../trade/operations.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { billFromSaved, wasTaxed } from '../../trade/rules/saved-bill.ts'
import { rateGroup } from '../../trade/rules/trade-math.ts'
import type { CopiedPurchase, OpenedPurchase, SavedPurchase } from '../operations.ts'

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

/** What each line was given of the discounts that lines of one rate share. */
const sharedIn = ({ items, tot_amt, tot_cgst, tot_sgst, discount_amt }: ReturnType<typeof asBill>, lines: readonly BillingItem[]) =>
  sharedParts(
    items.map(({ tax_percent, tot_price, groupDiscount }, place) => ({
      rate: tax_percent ?? 0,
      amount: tot_price ?? lines[place]!.amount,
      shared: groupDiscount,
    })),
    { taxable: Number(tot_amt), tax: Number(tot_cgst) + Number(tot_sgst), discount: Number(discount_amt) || 0 },
  )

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
    gone: saved.salesType === 1 ? [] : bill.gone, // assets aren't among the products
    overallDiscount: Math.max(toPaise(bill.overallDiscount - given), 0),
    held: new Map<number, number>(),
    paper: saved.uploaded_invoice_base64 || '',
    offered: '',
    taxedBy: bill.wasTaxed ? saved.customer_id : 0,
    isNot: 0,
  }
}
