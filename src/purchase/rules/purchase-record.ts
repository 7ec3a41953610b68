// The record of a purchase as it is sent to be saved, made from the document on the screen.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { toPaise } from '../../toolkit/rules/inr.ts'
import type { BillState } from '../../trade/rules/bill-state.ts'
import type { Pricing } from '../../trade/rules/line.ts'
import { type BillTotals, lineRate, rateGroup } from '../../trade/rules/trade-math.ts'
import { groupDiscounts } from './group-discounts.ts'

export interface PurchaseLine {
  prod_id: number
  qty: number
  free_qty: number
  /** As the supplier bills it: with GST where the purchase's prices include it. */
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
  /** The number is the previewed one, and the server gives the next that is free. */
  autoInvNum: boolean
  /** The supplier's paper, as a data URL. */
  uploaded_invoice_base64: string | null
}

/** What a purchase knows beyond every document. */
export interface PurchaseState {
  /** The supplier's paper as it was saved. */
  paper: string
  offered: string
  /** The supplier who charged tax on it as it was saved, whatever GSTIN is known of him now; 0 for none. */
  taxedBy: number
  /** A purchase of another year with the same number and total, which it isn't, says the user; 0 for none. */
  isNot: number
}
export const newPurchase: PurchaseState = { paper: '', offered: '', taxedBy: 0, isNot: 0 }

type Beside = Pick<PurchaseRecord, 'autoInvNum' | 'uploaded_invoice_base64'>

export function purchaseRecord(now: BillState, { inclusive, untaxed }: Pricing, totals: BillTotals, beside: Beside): PurchaseRecord {
  const shared = groupDiscounts(now.lines)
  return {
    invoiceId: now.savedId,
    customerId: now.party!.id,
    invNum: now.number.trim(),
    invDate: now.date,
    totals: {
      discount: toPaise(totals.discount),
      discountReason: now.discountReason,
      spec_note: now.note,
      subtotal: toPaise(totals.subtotal),
      cgst: toPaise(totals.cgst),
      sgst: toPaise(totals.sgst),
      grandTotal: totals.rounded,
    },
    items: now.lines.map(line => ({
      prod_id: line.id,
      qty: line.qty,
      free_qty: line.free_qty,
      price: line.prod_price,
      productDiscount: line.productDiscount,
      discPercentage: line.discPercentage,
      groupDiscount: shared.get(rateGroup(line))!,
      serial_num: line.serial_num,
      totalPrice: line.amount,
      p_tot_cgst: line.cgstAmount,
      p_tot_sgst: line.sgstAmount,
      taxPercent: inclusive && untaxed ? 0 : lineRate(line), // opened again, such a rate holds no tax
    })),
    purchaseType: now.salesType,
    gstPriceMode: inclusive ? 1 : 0,
    ...beside,
  }
}

/** The lines of a purchase as a delivery challan takes them over. */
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
