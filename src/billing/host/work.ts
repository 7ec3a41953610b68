import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import type { billing, SaleToSave } from '../operations.ts'
import { completeSale } from './complete-sale.ts'
import { madeBill } from './made-bill.ts'
import { moveSale } from './move-sale.ts'
import { paySale, type SaleKept, saveSale } from './save-sale.ts'

export const billingWork = (unfinished: Unfinished): WorkOf<typeof billing> => {
  const save = unfinished.kind<SaleKept, SaleToSave>('sale', { screen: 'billing', made: madeBill, complete: completeSale })
  return {
    saveSale: (sale, from) => save({ id: sale.bill.invoiceId, draft: sale.draft, asked: sale }, from, (cloud, record) => saveSale(cloud, record, sale)),
    saveSalePayment: (payment, from) => save({ id: payment.invoiceId, draft: '' }, from, (cloud, record) => paySale(cloud, record, payment)),
    reassignWalkinInvoice: (move, from) => save({ id: move.inv_id, draft: '' }, from, (cloud, record) => moveSale(cloud, record, move)),
  }
}
