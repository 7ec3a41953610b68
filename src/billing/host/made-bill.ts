// What a saved bill holds, as a text to compare: the next try tells by it whether a save that got no answer has arrived.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import { compareMoney } from '../../toolkit/rules/inr.ts'
import { billing, type SavedInvoice } from '../operations.ts'
import type { SalesInvoice } from '../rules/sales-invoice.ts'
import type { SaleKept } from './save-sale.ts'

const text = (customer: unknown, day: string, discount: unknown, lines: unknown[][]) =>
  JSON.stringify([Number(customer), day.slice(0, 10), Number(discount) || 0, ...lines.map(line => line.map(figure => Number(figure) || 0))])

export const contentOf = ({ customerId, invDate, totals, items }: SalesInvoice) =>
  text(
    customerId,
    invDate,
    totals.discount,
    items.map(({ prod_id, batch_id, qty, free_qty, price, productDiscount }) => [prod_id, batch_id, qty, free_qty, price, productDiscount]),
  )

/** Nothing for a bill that is there no more. */
export const contentOfSaved = (bill: SavedInvoice | null) =>
  bill
    ? text(
        bill.customer_id,
        bill.inv_date,
        bill.discount_amt,
        bill.items.map(({ prod_id, batch_id, qty, free_qty, price, productDiscount }) => [prod_id, batch_id, qty, free_qty, price, productDiscount]),
      )
    : ''

/** Whether the bill with this id is the new one that a save without an answer has made: it has these lines, and nobody has paid it. */
export async function isMade(cloud: UserCloud, record: SaveRecord<SaleKept>, invoiceId: number) {
  const sent = record.last('bill')
  if (sent?.fate !== 'sent' || sent.was !== '') return false
  const [saved, { acc_id }] = await Promise.all([cloud.must(billing.getInvoiceById, { invoiceId }), cloud.must(billing.getOldInvoiceDetails, invoiceId)])
  return !acc_id && contentOfSaved(saved) === sent.is && record.told('bill', sent.is) === 'stands'
}

/** The bill that an earlier try has made; null when there is none. */
export async function findMade(cloud: UserCloud, record: SaveRecord<SaleKept>) {
  const { id, own } = record.now
  if (id || record.last('bill')?.fate !== 'sent') return id
  const { customerId, invDate, totals } = own.sale!.bill
  const listed = await cloud.must(billing.getInvoiceReport, { fromDate: invDate, toDate: invDate, customerId, estStat: 'all' })
  for (const { id, grand_tot_amt, del_flag } of listed) {
    if (del_flag || compareMoney(Number(grand_tot_amt), totals.grandTotal) !== 0 || !record.isFree(id) || !(await isMade(cloud, record, id))) continue
    record.change({ id })
    return id
  }
  record.told('bill', '')
  return null
}
