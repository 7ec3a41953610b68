import type { Cloud } from '../../core/host/cloud.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Host } from '../../core/host/host.ts'
import { inTurn } from '../../toolkit/rules/in-turn.ts'
import { savePayment } from '../../trade/host/save-payment.ts'
import type { SalePayment } from '../../trade/operations.ts'
import type { billing } from '../operations.ts'
import { saleMoney } from '../rules/sale-money.ts'
import { saveSale } from './save-sale.ts'

export const saveSalePayment = (cloud: Cloud, payment: SalePayment) => savePayment(cloud, { ...payment, ...saleMoney })

export const billingWork = ({ cloud }: Host): WorkOf<typeof billing> => {
  // The same bill may be open in two windows: each save begins with what the other has written.
  const saving = inTurn()
  return {
    saveSale: sale => saving(() => saveSale(cloud, sale)),
    saveSalePayment: payment => saving(() => saveSalePayment(cloud, payment)),
  }
}
