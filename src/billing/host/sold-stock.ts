// What a sales bill takes from the stock, as its save books it.
import type { UserCloud } from '../../core/host/cloud.ts'
import type { Noted, SaveRecord } from '../../toolkit/host/unfinished.ts'
import { bookOwed, leftOpen, type Write } from '../../toolkit/host/write-steps.ts'
import { billing } from '../operations.ts'
import type { SaleKept } from './save-sale.ts'

export function moveStock({ now: { own } }: SaveRecord<SaleKept>, write: Write, prod_id: number, qty: number) {
  const { bill, names } = own.asked!
  const taken = { prod_id, qty, date: bill.invDate, created_usr: own.after?.created_usr }
  const moved = qty < 0 ? `${-qty} more` : `${qty} less`
  return write(`The stock of ${names[prod_id] ?? `product ${prod_id}`} (${moved})`, billing.saveStockSales, taken, { mark: `stock ${prod_id}`, by: qty })
}

/** Brings the stock to what the bill says as it stands: one that was refused gives back what it took. */
export const returnStock = (cloud: UserCloud, record: SaveRecord<SaleKept>) =>
  bookOwed(cloud, record, 'stock', (write, prod_id, qty) => moveStock(record, write, prod_id, qty))

/** Nobody knows whether the bill was written so: the user looks at the stock. */
export async function doubtStock(record: SaveRecord<SaleKept>, { says = {} }: Noted) {
  for (const [mark, qty] of Object.entries(says)) if (qty !== 0) await moveStock(record, leftOpen(record), Number(mark.split(' ')[1]), -qty)
}
