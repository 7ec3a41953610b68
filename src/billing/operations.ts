// Sales bills: the catalogue they are made from, saving, numbering and paying them.
import type { Party, Product } from '../masters/operations.ts'
import { read } from '../toolkit/rules/operations.ts'

/** A batch of any product, for finding what a barcode belongs to. */
export type BatchRow = Pick<
  Product,
  'cp' | 'prod_price' | 'mrp' | 'disc_ret' | 'disc_dis' | 'disc_wh' | 'ret_sel_price' | 'dis_sel_price' | 'wh_sel_price' | 'barcode' | 'prod_code'
> & { batch_id: number; prod_id: number }

/** Everything a bill is made from, with the stock of one day. */
export interface Catalogue {
  products: Product[]
  batches: BatchRow[]
  customers: Party[]
}

export const billing = {
  getBillingData: read<Catalogue, { inv_date: string }>('getBillingData_desk', { otherwise: { products: [], batches: [], customers: [] } }),
}
