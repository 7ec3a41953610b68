// A PC that enters purchases as the Purchase page does: with its figures and its requests.
import { chargesGst } from '../../src/books/gst.ts'
import type { Party } from '../../src/masters/operations.ts'
import { purchaseWork } from '../../src/purchase/host/work.ts'
import { purchaseRecord } from '../../src/purchase/rules/purchase-record.ts'
import { stockRows } from '../../src/purchase/rules/stock-rows.ts'
import { hasGst } from '../../src/toolkit/rules/fields.ts'
import { roundMoney } from '../../src/toolkit/rules/inr.ts'
import type { BillState } from '../../src/trade/rules/bill-state.ts'
import { type BillingItem, withFigures } from '../../src/trade/rules/line.ts'
import { billTotals } from '../../src/trade/rules/trade-math.ts'
import { day } from './on-credit.ts'
import type { openTill } from './till.ts'

export interface Bought {
  party: number
  lines: { prod_id: number; qty: number; free_qty?: number; price: number; productDiscount?: number }[]
  /** The prices contain GST. */
  inclusive?: boolean
  /** Discounts on all lines of one tax rate, and on the whole bill. */
  onRate?: number
  onBill?: number
  date?: string
}

/** Returns the function that saves a purchase as the Purchase page does, and returns its id. */
export function openBuyer({ db, openSaves }: Pick<Awaited<ReturnType<typeof openTill>>, 'db' | 'openSaves'>) {
  const { savePurchase, savePurchaseAccounts } = purchaseWork(openSaves('purchases'))
  const page = { tell: () => {} }
  let count = 0

  /** Also corrects the purchase with this id. Purchases stay on credit. */
  return async ({ party: id, lines: typed, inclusive = false, onRate = 0, onBill = 0, date = day }: Bought, savedId: number | null = null) => {
    const [party] = await db.query<Party & { id: number; tax_type: number }>('SELECT * FROM cus_mas WHERE id = ?', id)
    const pricing = { inclusive, untaxed: !hasGst(party!.gst_num), mrpPricing: false, customerType: 0, taxFree: false }
    const lines: BillingItem[] = []
    for (const { prod_id, price, ...line } of typed) {
      const [product] = await db.query<BillingItem>('SELECT * FROM prod_mas WHERE id = ?', prod_id)
      const priced = {
        ...product!,
        free_qty: 0,
        productDiscount: 0,
        discPercentage: 0,
        serial_num: '',
        ...line,
        prod_price: price,
        cp: price,
        groupDiscount: onRate,
      }
      lines.push(withFigures(priced, pricing))
    }
    const number = savedId ? (await db.find('pur_order_mas', { id: savedId }))[0]!.inv_num : `BUY/${++count}`
    const now = { savedId, party, number, date, lines, salesType: 0, discountReason: '', note: '' } as unknown as BillState
    const totals = billTotals(lines, { taxed: !pricing.untaxed, overallDiscount: onBill })
    const isClaimed = await chargesGst(db)
    const bill = {
      ...purchaseRecord(now, pricing, totals, { autoInvNum: false, uploaded_invoice_base64: null }),
      stock: stockRows(lines, inclusive, date, !isClaimed),
    }
    const saved = await savePurchase({ bill, names: {}, party: party!.cus_name, draft: number }, page)
    if (!saved.success || saved.left.length > 0) throw new Error(`The purchase was not saved: ${JSON.stringify(saved)}`)
    const { invoiceId } = saved
    const paid = await savePurchaseAccounts(
      {
        invoiceId,
        number,
        date,
        cus_id: id,
        taxType: party!.tax_type,
        salesType: 0,
        total: totals.rounded,
        cgst: isClaimed ? roundMoney(totals.cgst) : 0,
        sgst: isClaimed ? roundMoney(totals.sgst) : 0,
        split: { in_cash: 0, in_bank: 0, in_credit: totals.rounded },
        clears: { in_cash: 0, in_bank: 0 },
        keeps: { in_cash: 0, in_bank: 0 },
        applied: 0,
        advances: [],
        org_bank_id: 1,
      },
      page,
    )
    if (!paid.success) throw new Error(`${paid.title}: ${paid.message}`)
    return invoiceId
  }
}
