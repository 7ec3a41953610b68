// What a saved purchase holds, as a text to compare: the next try tells by it whether a save that got no answer has arrived.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { SaveRecord } from '../../toolkit/host/unfinished.ts'
import { type PurchaseToSave, purchase, type SavedPurchase } from '../operations.ts'
import type { PurchaseKept } from './save-purchase.ts'

const text = (supplier: unknown, number: string, day: string, type: number, discount: unknown, lines: unknown[][]) =>
  JSON.stringify([
    Number(supplier),
    number,
    day.slice(0, 10),
    Number(discount) || 0,
    ...lines.map(line => line.map(figure => Number(figure) || 0)),
    ...(type === 1 ? ['assets'] : []),
  ])

export const contentOf = ({ customerId, invNum, autoInvNum, invDate, purchaseType, totals, items }: PurchaseToSave['bill']) =>
  text(
    customerId,
    autoInvNum ? '' : invNum,
    invDate,
    purchaseType,
    totals.discount,
    items.map(({ prod_id, qty, free_qty, price, productDiscount }) => [prod_id, qty, free_qty, price, productDiscount]),
  )

/** Nothing for a purchase that is there no more. `isNumbered`: by the server, which may have given another number than the page showed. */
export const contentOfSaved = (saved: SavedPurchase | null, isNumbered = false) =>
  saved
    ? text(
        saved.customer_id,
        isNumbered ? '' : saved.inv_num,
        saved.inv_date,
        Number(saved.purchase_type),
        saved.discount_amt,
        saved.items.map(({ prod_id, qty, free_qty, price, productDiscount }) => [prod_id, qty, free_qty, price, productDiscount]),
      )
    : ''

/** Whether the purchase with this id is the new one that a save without an answer has made. */
export async function isMade(cloud: UserCloud, record: SaveRecord<PurchaseKept>, invoiceId: number) {
  const sent = record.last('bill')
  if (sent?.fate !== 'sent' || sent.was !== '') return false
  const saved = await cloud.must(purchase.getpurchaseInvoiceById, { invoiceId })
  return record.told('bill', contentOfSaved(saved, record.now.own.asked?.bill.autoInvNum)) === 'stands'
}

/** The purchase that an earlier try has made; null when there is none. A supplier gives a number once. */
export async function findMade(cloud: UserCloud, record: SaveRecord<PurchaseKept>) {
  const { id, own } = record.now
  if (id || record.last('bill')?.fate !== 'sent') return id
  const { customerId, invDate, invNum, autoInvNum } = own.asked!.bill
  const listed = await cloud.must(purchase.getpurchaseReport, { fromDate: invDate, toDate: invDate, customerId })
  for (const { id, inv_num, del_flag } of listed) {
    if (del_flag || (inv_num !== invNum && !autoInvNum) || !record.isFree(id) || !(await isMade(cloud, record, id))) continue
    record.change({ id })
    return id
  }
  record.told('bill', '')
  return null
}
