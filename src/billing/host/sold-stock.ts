// Books what a sales bill takes from the stock, and gives it back.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { Noted, SaveRecord } from '../../toolkit/host/unfinished.ts'
import { bookOwed, noteOnly, type Write } from '../../toolkit/host/write-steps.ts'
import { billing, type SaleToSave } from '../operations.ts'
import type { SaleKept } from './save-sale.ts'

/**
 * Takes `qty` of a product from the stock on the server, as a step of the bill's save. A negative `qty` gives goods back. `checked`: the server refuses more
 * than is available.
 */
export function moveStock({ now: { own } }: SaveRecord<SaleKept>, write: Write, prod_id: number, qty: number, checked = false) {
  const { bill, names } = own.asked!
  const taken = { prod_id, qty, date: bill.invDate, created_usr: own.after?.created_usr, ...(checked && { checked }), ...ownGoods(bill) }
  const moved = qty < 0 ? `${-qty} more` : `${qty} less`
  return write(`The stock of ${names[prod_id] ?? `product ${prod_id}`} (${moved})`, billing.saveStockSales, taken, { mark: `stock ${prod_id}`, by: qty })
}

/** Returns what a question about the stock says of the bill: its goods may be reserved by a sales order, and a saved bill takes them from where it was made. */
export const ownGoods = ({ origins, invoiceId }: SaleToSave['bill']) => ({
  ...(origins?.salesOrder && { exclude_so_id: origins.salesOrder }),
  ...(invoiceId && { bill_mas_id: invoiceId }),
})

/** Corrects the stock so that it matches the saved bill. A bill that was refused gives back all that it took. */
export const returnStock = (cloud: UserCloud, record: SaveRecord<SaleKept>) =>
  bookOwed(cloud, record, 'stock', (write, prod_id, qty) => moveStock(record, write, prod_id, qty))

/** Notes the changes of stock that may or may not belong to the saved bill, because its save got no answer. The user has to check this stock. */
export async function doubtStock(record: SaveRecord<SaleKept>, { says = {} }: Noted) {
  for (const [mark, qty] of Object.entries(says)) if (qty !== 0) await moveStock(record, noteOnly(record), Number(mark.split(' ')[1]), -qty)
}
