// Orders to suppliers: the request that saves one, and how a saved order opens again or becomes a purchase.
import type { Product } from '../../masters/operations.ts'
import { hasGst } from '../../toolkit/rules/fields.ts'
import { roundHalfUp, roundMoney } from '../../toolkit/rules/inr.ts'
import type { Catalogue, SavedBill } from '../../trade/operations.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import { type BillingItem, newLine, type Pricing, withFigures } from '../../trade/rules/line.ts'
import { billFromSaved } from '../../trade/rules/saved-bill.ts'
import { type BillTotals, lineRate } from '../../trade/rules/trade-math.ts'
import type { OrderedItem, SavedPurchaseOrder } from '../operations.ts'

/** What only an order has, beyond the other documents. */
export interface OrderState {
  /** When the goods are expected; empty while nobody knows. */
  expected: string
  /** 0 open, 1 completed, 2 cancelled: the place in `statusWords`. */
  status: number
  /** 1: raised for products that run low. */
  source: 0 | 1
  /** The purchase that the order has become. */
  purchaseId: number | null
  offered: string
}
export const newOrder: OrderState = { expected: '', status: 0, source: 0, purchaseId: null, offered: '' }

export const statusWords = ['Open', 'Completed', 'Cancelled']
/** The colour of each status: an open order waits, a completed one is settled. */
export const statusLooks = ['warn', 'good', 'muted']

export type OrderRecord = ReturnType<typeof orderRecord>
/** Returns the record that is sent to save an order to a supplier. `autoNum`: the server gives the order's number. */
export const orderRecord = (now: BillState & OrderState, { inclusive, untaxed }: Pricing, totals: BillTotals, autoNum: boolean) => ({
  poId: now.savedId,
  customerId: now.party!.id,
  poNum: now.number.trim(),
  autoNum,
  poDate: now.date,
  expDate: now.expected || null,
  remarks: now.note.trim(),
  taxType: now.party!.tax_type === 1 ? (1 as const) : (0 as const),
  gstPriceMode: inclusive ? (1 as const) : (0 as const),
  discountAmt: now.overallDiscount,
  discountReason: now.discountReason.trim(),
  src: now.source,
  totals: { subtotal: roundMoney(totals.subtotal), cgst: roundMoney(totals.cgst), sgst: roundMoney(totals.sgst), grandTotal: totals.rounded },
  items: now.lines.map(line => ({
    prod_id: line.id,
    qty: line.qty,
    price: line.prod_price,
    productDiscount: line.productDiscount,
    discPercentage: line.discPercentage,
    totalPrice: line.amount,
    cgstAmount: line.cgstAmount,
    sgstAmount: line.sgstAmount,
    taxPercent: untaxed ? 0 : lineRate(line),
  })),
})

/** Returns a saved order to a supplier in the form of a saved bill. The lines have no GST rates, so that they get today's rates of their products. */
export const orderAsBill = (saved: SavedPurchaseOrder): SavedBill => ({
  id: saved.id,
  inv_num: saved.po_num,
  inv_date: saved.po_date_str,
  customer_id: saved.cus_id,
  customer: { ...saved, id: saved.cus_id } as unknown as SavedBill['customer'],
  salesType: 0,
  est_stat: 0,
  gst_price_mode: saved.gst_price_mode === 1 ? 1 : 0,
  cus_pr_type: null,
  discount_amt: saved.discount_amt,
  discount_reason: saved.discount_reason,
  spec_note: saved.remarks,
  items: saved.items.map(
    item =>
      ({ ...item, productDiscount: item.discount_prod, tax_percent: null, mas_cgst: item.cgst, mas_sgst: item.sgst }) as unknown as SavedBill['items'][number],
  ),
})

/** Returns a saved order to a supplier as fields of its page. `bill`: the order in the form of a saved bill. */
export function orderFromSaved(saved: SavedPurchaseOrder, bill: SavedBill, catalogue: Catalogue) {
  const party = catalogue.customers.find(({ id }) => id === saved.cus_id) ?? bill.customer!
  const untaxed = !hasGst(party.gst_num)
  const opened = billFromSaved(bill, catalogue, untaxed, roundHalfUp)
  return {
    ...opened,
    lines: opened.lines.map((line, place) => ({
      ...line,
      discPercentage: saved.items[place]!.disc_percentage, // 0 where only the rupees were agreed
    })),
    party: { ...party, tax_type: saved.tax_type },
    expected: saved.exp_date_str ?? '',
    status: saved.po_status,
    source: saved.src === 1 ? (1 as const) : (0 as const),
    purchaseId: saved.pur_id || null,
    offered: '',
    held: new Map<number, number>(),
  }
}

function bought({ qty, price, discount_prod, disc_percentage }: OrderedItem, product: Product, pricing: Pricing): BillingItem {
  const [count, rate, productDiscount] = [qty, price, roundMoney(discount_prod)]
  const gross = count * rate
  const discPercentage = roundMoney(disc_percentage || (gross > 0 ? (productDiscount / gross) * 100 : 0))
  return withFigures({ ...newLine(product, count, null, pricing), prod_price: rate, cp: rate, productDiscount, discPercentage }, pricing)
}

/** Returns the `lines` of a purchase that is made from an order, at the ordered prices. `gone`: the names of products that aren't listed any more. */
export function purchaseLines(items: readonly OrderedItem[], products: readonly Product[], pricing: Pricing) {
  const known = new Map(products.map(product => [product.id, product]))
  const lines: BillingItem[] = []
  const gone: string[] = []
  for (const item of items) {
    const product = known.get(item.prod_id)
    if (product) lines.push(bought(item, product, pricing))
    else gone.push(item.prod_name || `#${item.prod_id}`)
  }
  return { lines, gone }
}
