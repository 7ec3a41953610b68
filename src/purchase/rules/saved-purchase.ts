// Turns a saved purchase into what the page shows.
import { sharedParts } from '../../books/shared-discount.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { roundHalfUp, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import type { Catalogue } from '../../trade/operations.ts'
import { withDiscountParts } from '../../trade/rules/group-discounts.ts'
import type { BillingItem } from '../../trade/rules/line.ts'
import { billFromSaved, keptGst } from '../../trade/rules/saved-bill.ts'
import type { CopiedPurchase, OpenedPurchase, PurchaseLine, PurchaseReportRow, SavedPurchase } from '../operations.ts'

/**
 * Returns a saved purchase with all its fields, or null when there is none. `opened`: the purchase as the server sends it. `copy` reads the printed copy, from
 * which missing fields are taken.
 */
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

/** Returns a saved purchase in the form of a saved bill. */
export const purchaseAsBill = <Saved extends SavedPurchase>(saved: Saved) => ({
  ...saved,
  salesType: saved.purchase_type,
  est_stat: 0,
  cus_pr_type: null,
  items: saved.items.map(line => ({ ...line, productDiscount: line.productDiscount || line.discount_prod || 0 })),
})

/**
 * Returns a saved purchase with the taxes from its row in the list of purchases. Some servers send them only there. When lines may share a discount, the amount
 * before tax also comes from the row.
 */
export function withSums(saved: SavedPurchase, { av_amt, cgst_amt, sgst_amt, igst_amt }: PurchaseReportRow): SavedPurchase {
  const [tot_cgst, tot_sgst] = [cgst_amt, sgst_amt].map(half => half + igst_amt / 2) as [number, number]
  const usual = saved.items.reduce((sum, { tot_price, tax_percent }) => sum + ((tot_price ?? 0) * (tax_percent ?? 0)) / 100, 0)
  const mayShare = usual - tot_cgst - tot_sgst > 0.02 || saved.items.some(({ tax_percent }) => !tax_percent)
  return { ...saved, tot_cgst, tot_sgst, ...(mayShare && { tot_amt: av_amt }) }
}

/** Each line's part of the discounts that lines of one GST rate share. */
function sharedIn({ items, tot_amt, tot_cgst = 0, tot_sgst = 0, discount_amt: discount }: ReturnType<typeof purchaseAsBill>, lines: readonly BillingItem[]) {
  const sharing = items.map(({ tax_percent, tot_price, groupDiscount }, place) => ({
    rate: tax_percent ?? 0,
    amount: tot_price ?? lines[place]!.amount,
    shared: groupDiscount,
  }))
  return sharedParts(sharing, { taxable: tot_amt ?? sumOf(sharing.map(({ amount }) => amount)), tax: tot_cgst + tot_sgst, discount })
}

/** Returns a line's fields for the pieces per unit as they were when the goods came: the stock counts by them, though the product may have others today. */
const countedAs = ({ pieces }: PurchaseLine, { loose_stat }: BillingItem) => pieces && { loose_stat: pieces === 1 ? loose_stat : 1, loose_count: pieces }

/**
 * Returns a saved purchase as fields of its page. `gone`: the places of lines whose product is no longer listed. Without a catalogue, products have the saved
 * names and rates.
 */
export function purchaseFromSaved(saved: ReturnType<typeof purchaseAsBill>, catalogue?: Catalogue) {
  const party = catalogue?.customers.find(({ id }) => id === saved.customer_id) ?? saved.customer
  const chargesGst = keptGst(saved, catalogue?.products ?? [])
  const bill = billFromSaved(saved, catalogue, !(chargesGst ?? hasGst(party?.gst_num)), roundHalfUp)
  const parts = sharedIn(saved, bill.lines)
  const given = parts.reduce((sum, part) => sum + part, 0)
  // The line has the product's present batch, so that a scan of the goods raises its quantity.
  const lines = withDiscountParts(bill.lines, parts).map((line, place) => ({
    ...line,
    ...countedAs(saved.items[place]!, line),
    discPercentage: saved.items[place]!.disc_percentage || 0, // 0: the discount stays as it is in rupees, also for another quantity
    batch_id: line.ecom_batch_id,
    cp: line.prod_price,
  }))
  return {
    ...bill,
    lines,
    overallDiscount: Math.max(roundMoney(bill.overallDiscount - given), 0),
    held: new Map<number, number>(),
    paper: saved.uploaded_invoice_base64 || '',
    offered: '',
    chargesGst,
    savedSupplier: saved.customer_id,
    isNot: 0,
  }
}
