// Parties, taxes and products.
import { type ApiReply, local, read, write } from '../toolkit/rules/operations.ts'

/** A customer, a supplier (`cus_cat` 1) or a student (3). Party 1000 is the walk-in customer. */
export interface Party {
  id: number | string
  cus_name: string
  cus_phone: string
  cus_addr: string
  cus_pin: string
  cus_city: string
  gst_num: string
  cus_email: string
  cus_pan: string
  /** The state's row in the state master, and that row's GST code and name. */
  st_id: number
  state_code: string
  state_name: string
  cus_cat: number
  /** 0 within the state (CGST and SGST), 1 between states (IGST). */
  tax_type: number
  /** 0 retailer, 1 distributor, 2 wholesaler: whose prices the party pays. */
  cus_pr_type: number
  p_class?: string
  roll_no?: string
  class_id?: number
  father_name?: string
  class_name?: string
}

/** A product with the fields of its newest batch, as lists and searches show it. */
export interface Product {
  id: number
  prod_name: string
  brand_name?: string | null
  category?: string | null
  model_name?: string | null
  variant?: string | null
  prod_img?: string | null
  hsn_code: string
  uom_id: number
  uom: string
  tax_id: number
  tax_name?: string
  /** Halves of the GST rate. */
  cgst: number
  sgst: number
  /** 0 sold, 1 bought; only manufacturers keep them apart. */
  prod_cat: number
  /** 1 a service: no stock. */
  ledg_stat: number
  spec_stat?: number
  manufacture_stat?: number
  ecom_stat?: number
  /** Sold in smaller units too: `loose_count` of them in one unit. Prices are for the whole unit. */
  loose_stat: number
  sales_uom_id: number
  sales_uom_name: string
  loose_count: number
  batch_id: number | null
  cp: number
  prod_price: number
  /** With GST. */
  mrp: number
  disc_ret: number
  disc_dis: number
  disc_wh: number
  ret_sel_price: number
  dis_sel_price: number
  wh_sel_price: number
  barcode: string
  barcode_type?: BarcodeType
  batch_no?: string
  expire?: string
  prod_code?: string
  available_stock?: number
}
export type BarcodeType = 'auto' | 'manual' | 'none'

const done = ({ status }: ApiReply) => status === 200
const party = (customer: object) => ({ customer })

export const masters = {
  getCustomers: read<Party[]>('getCustomers_desk', { otherwise: [] }),
  getPartyList: read<Party[], number>('getPartyList_desk', { send: cus_cat => ({ cus_cat }), otherwise: [] }),
  addCustomer: local<boolean, Omit<Party, 'id'> & { id?: number | string }>('write', false),
  updateCustomer: local<boolean, Party>('write', false),
  deleteCustomer: write<boolean, number | string>('deleteCustomer_desk', { send: id => ({ id }), answer: done, otherwise: false }),
  deletecusval: read<{ delete_val: boolean }, number | string>('deleteCusValidation', {
    send: id => ({ id }),
    done: ({ success }) => success === true,
    otherwise: { delete_val: true },
  }),
  checkCustomerDuplicate: read<boolean, Pick<Party, 'id' | 'cus_name' | 'cus_phone' | 'gst_num' | 'cus_email' | 'cus_cat'>>('checkCustomerDuplicate', {
    send: party,
    done: ({ success }) => success === true,
    answer: ({ data }) => data === true,
    otherwise: true,
  }),
  getLastCustomerSaveMessage: local<string>('read', ''),
}
