// A purchase of one product without GST, as the Purchase page sends it to be saved.
import { today } from '../../toolkit/rules/calendar.ts'
import type { PurchaseToSave } from '../operations.ts'

export function aPurchase(customerId: number, invNum: string, [prod_id, qty, price]: [prod_id: number, qty: number, price: number]): PurchaseToSave {
  const invDate = today(new Date())
  const amount = qty * price
  const line = { prod_id, qty, price, free_qty: 0, productDiscount: 0, discPercentage: 0, groupDiscount: 0, serial_num: '', taxPercent: 0 }
  return {
    bill: {
      invoiceId: null,
      customerId,
      invNum,
      invDate,
      purchaseType: 0,
      gstPriceMode: 0,
      autoInvNum: false,
      uploaded_invoice_base64: null,
      stock: [{ prod_id, qty, amt: price, date: invDate }],
      totals: { discount: 0, discountReason: '', spec_note: '', subtotal: amount, cgst: 0, sgst: 0, grandTotal: amount },
      items: [{ ...line, totalPrice: amount, p_tot_cgst: 0, p_tot_sgst: 0 }],
    },
    names: { [prod_id]: 'Rice' },
    party: 'Supplier',
    draft: 'draft',
  }
}
