// What a saved bill holds, as a text to compare: the next try tells by it whether a save that got no answer has arrived.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import { isMadeBefore } from '../../toolkit/rules/calendar.ts'
import { compareMoney } from '../../toolkit/rules/inr.ts'
import { billing, type SavedInvoice } from '../operations.ts'
import type { SalesInvoice } from '../rules/sales-invoice.ts'
import type { SaleKept } from './save-sale.ts'
import { doubtStock } from './sold-stock.ts'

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

/** A server's clock and this PC's may differ. */
const SKEW_MS = 10 * 60_000

/** The bill that an earlier try has made; null when there is none. */
export async function findMade(cloud: UserCloud, record: SaveRecord<SaleKept>) {
  const { id, own } = record.now
  const sent = record.last('bill')
  if (id || sent?.fate !== 'sent') return id
  const { customerId, invDate, totals } = own.asked!.bill
  const listed = await cloud.must(billing.getInvoiceReport, { fromDate: invDate, toDate: invDate, customerId, estStat: 'all' })
  const like = listed.filter(
    ({ id, grand_tot_amt, del_flag }) => !del_flag && compareMoney(Number(grand_tot_amt), totals.grandTotal) === 0 && record.isFree(id),
  )
  for (const { id } of like) {
    if (!(await isMade(cloud, record, id))) continue
    record.change({ id })
    return id
  }
  // One that is paid may be this one, paid on another PC meanwhile, or another till's.
  for (const { id, created_at } of like) {
    if (isMadeBefore(created_at ?? '', own.since! - SKEW_MS)) continue
    if (contentOfSaved(await cloud.must(billing.getInvoiceById, { invoiceId: id })) !== sent.is) continue
    record.told('bill', sent.is)
    await doubtStock(record, sent)
    record.change({ id })
    return id
  }
  record.told('bill', '')
  return null
}

/** Whether an earlier try that got no answer has changed the bill. Where another PC has changed it since, only the stock can tell. */
export async function tellBill(record: SaveRecord<SaleKept>, now: string) {
  const sent = record.last('bill')
  if (record.told('bill', now) || sent?.fate !== 'sent') return
  record.told('bill', sent.is!)
  await doubtStock(record, sent)
}
