// Makes the request that saves a purchase from what is on the screen.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { roundMoney } from '../../toolkit/rules/inr.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import { groupDiscounts } from '../../trade/rules/group-discounts.ts'
import { type Pricing, piecesInUnit } from '../../trade/rules/line.ts'
import { type BillTotals, lineRate, rateGroup } from '../../trade/rules/trade-math.ts'

export interface PurchaseLine {
  prod_id: number
  qty: number
  free_qty: number
  /** How many units each bought one brings into the stock: 12 for a box that is sold by the piece. Missing in saves of an earlier Nivra that were cut off. */
  pieces?: number
  /** The supplier's price: with GST where the purchase's prices include it. */
  price: number
  productDiscount: number
  discPercentage: number
  groupDiscount: number
  serial_num: string
  totalPrice: number
  p_tot_cgst: number
  p_tot_sgst: number
  taxPercent: number
}

/** The record that is sent to save a purchase. */
export interface PurchaseRecord {
  invoiceId: number | null
  customerId: number
  invNum: string
  invDate: Day
  totals: { discount: number; discountReason: string; spec_note: string; subtotal: number; cgst: number; sgst: number; grandTotal: number }
  items: PurchaseLine[]
  /** 1: fixed assets. */
  purchaseType: 0 | 1
  gstPriceMode: 0 | 1
  /** True when the user has left the offered number: the server gives the next free one then. */
  autoInvNum: boolean
  /** The supplier's paper, as a data URL. */
  uploaded_invoice_base64: string | null
}

/** What only a purchase has, beyond the other documents. */
export interface PurchaseState {
  /** The supplier's invoice, as a data URL. */
  paper: string
  offered: string
  /** The id of the supplier on the saved purchase; 0 for none. With this supplier, the purchase has GST or not as it was saved (`chargesGst`). */
  savedSupplier: number
  /** A purchase of another year with the same number and total, after the user has said that this is another invoice; 0 for none. */
  isNot: number
}
export const newPurchase: PurchaseState = { paper: '', offered: '', savedSupplier: 0, isNot: 0 }

type Beside = Pick<PurchaseRecord, 'autoInvNum' | 'uploaded_invoice_base64'>

/** Returns the record that is sent to save a purchase. The supplier must be chosen. `beside`: the fields of the record that aren't in `now`. */
export function purchaseRecord(now: BillState, { inclusive, untaxed }: Pricing, totals: BillTotals, beside: Beside): PurchaseRecord {
  const shared = groupDiscounts(now.lines)
  return {
    invoiceId: now.savedId,
    customerId: now.party!.id,
    invNum: now.number.trim(),
    invDate: now.date,
    totals: {
      discount: roundMoney(totals.discount),
      discountReason: now.discountReason,
      spec_note: now.note,
      subtotal: roundMoney(totals.subtotal),
      cgst: roundMoney(totals.cgst),
      sgst: roundMoney(totals.sgst),
      grandTotal: totals.rounded,
    },
    items: now.lines.map(line => ({
      prod_id: line.id,
      qty: line.qty,
      free_qty: line.free_qty,
      pieces: piecesInUnit(line),
      price: line.prod_price,
      productDiscount: line.productDiscount,
      discPercentage: line.discPercentage,
      groupDiscount: shared.get(rateGroup(line))!,
      serial_num: line.serial_num,
      totalPrice: line.amount,
      p_tot_cgst: line.cgstAmount,
      p_tot_sgst: line.sgstAmount,
      taxPercent: inclusive && untaxed ? 0 : lineRate(line), // with a rate, the purchase would have GST when it is opened again
    })),
    purchaseType: now.salesType,
    gstPriceMode: inclusive ? 1 : 0,
    ...beside,
  }
}

/** Returns the record that is sent to save a purchase's lines as a delivery challan. */
export const purchaseChallan = ({ invoiceId, items }: Pick<PurchaseRecord, 'invoiceId' | 'items'>) => ({
  invoiceId: 1,
  dup_id: invoiceId,
  items: items.map(({ prod_id, qty, price, productDiscount, totalPrice, taxPercent }) => ({
    prod_id,
    qty,
    price,
    productDiscount,
    totalPrice,
    taxPercent,
  })),
})
export type PurchaseChallan = ReturnType<typeof purchaseChallan>
