// A saved purchase back on the screen.
import { hasGst } from '../../toolkit/rules/fields.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { Catalogue } from '../../trade/operations.ts'
import { billFromSaved } from '../../trade/rules/saved-bill.ts'
import { rateGroup } from '../../trade/rules/trade-math.ts'
import type { SavedPurchase } from '../operations.ts'

/** As saved bills are opened and printed. */
export const asBill = (saved: SavedPurchase) => ({
  ...saved,
  salesType: saved.purchase_type,
  est_stat: 0,
  cus_pr_type: null,
  items: saved.items.map(line => ({ ...line, productDiscount: line.productDiscount || line.discount_prod || 0 })),
})

/** Without a catalogue it is the purchase as it was made. */
export function purchaseFromSaved(saved: ReturnType<typeof asBill>, catalogue?: Catalogue) {
  const party = catalogue?.customers.find(({ id }) => Number(id) === Number(saved.customer_id)) ?? saved.customer
  const bill = billFromSaved(saved, catalogue, !hasGst(party?.gst_num))
  // The goods are in a batch already: picked again, a product joins its line.
  const lines = bill.lines.map((line, place) => ({
    ...line,
    batch_id: null,
    cp: line.prod_price,
    groupDiscount: Number(saved.items[place]!.groupDiscount) || 0,
  }))
  const onGroups = new Map(lines.map(line => [rateGroup(line), line.groupDiscount]))
  const given = [...onGroups.values()].reduce((sum, discount) => sum + discount, 0)
  return {
    ...bill,
    lines,
    gone: saved.salesType === 1 ? [] : bill.gone, // assets aren't among the products
    overallDiscount: Math.max(toPaise(bill.overallDiscount - given), 0),
    held: new Map<number, number>(),
    paper: saved.uploaded_invoice_base64 || '',
    offered: '',
  }
}
