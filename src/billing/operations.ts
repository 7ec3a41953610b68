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

/** What of a product is in stock on a day; an order being billed keeps its reserved goods. */
export interface StockOnHand {
  success: boolean
  total_plate: number
}

export interface PartyCard {
  cus_phone: string | null
  cus_address: string | null
  gst_number: string | null
}

export const billing = {
  getBillingData: read<Catalogue, { inv_date: string }>('getBillingData_desk', { otherwise: { products: [], batches: [], customers: [] } }),
  getCustomerDetails: read<PartyCard | null, { customerId: number | string }>('getCustomerDetails_desk', { otherwise: null }),
  getTotalPlateByProduct: read<StockOnHand, { prod_id: number; inv_date: string; exclude_so_id?: number }>('getTotalPlateByProduct_desk', {
    answer: ({ total_plate }) => ({ success: true, total_plate: Number(total_plate) || 0 }),
    otherwise: { success: false, total_plate: 0 },
  }),
}
