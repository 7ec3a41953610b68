import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import type { billing } from '../operations.ts'
import { savePayment } from './save-payment.ts'
import { saveSale } from './save-sale.ts'

export const billingWork = ({ cloud }: Host): WorkOf<typeof billing> => ({
  saveSale: sale => saveSale(cloud, sale),
  saveSalePayment: payment => savePayment(cloud, payment),
})
