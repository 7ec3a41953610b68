// What a record holds, kind by kind, under the names that people have for it. The list filter asks for it; the audit trail tells changes by it.
import { among, type Database, inOneText, type Value } from '../src/books/database.ts'
import type { DetailField } from '../src/toolkit/operations.ts'

interface Particular extends DetailField {
  /** In SQL, of the row `r`; several texts are parted by line feeds. */
  value: string
}
export interface Kind {
  table: string
  /** The column with the day that a record of former years keeps. */
  made: string
  particulars: Particular[]
}

const text = (value: string, label: string): Particular => ({ key: value, label, type: 'text', value: `r.${value}` })
const sum = (value: string, label: string): Particular => ({ key: value, label, type: 'number', value: `r.${value}` })
/** `assets`: the column that says that the lines are fixed assets. */
const goods = (table: string, head: string, assets?: string): Particular => ({
  key: 'items',
  label: 'Items',
  type: 'text',
  multi: true,
  value: assets
    ? `(SELECT ${inOneText('COALESCE(i.item_name, p.prod_name)', '\n')} FROM ${table} d LEFT JOIN block_sub i ON i.id = d.prod_id AND r.${assets} = 1
        LEFT JOIN prod_mas p ON p.id = d.prod_id WHERE d.${head} = r.id AND d.del_flag = 0)`
    : `(SELECT ${inOneText('p.prod_name', '\n')} FROM ${table} d JOIN prod_mas p ON p.id = d.prod_id WHERE d.${head} = r.id AND d.del_flag = 0)`,
})

const paper = (table: string) => [
  goods(table, 'bill_mas_id'),
  text('spec_note', 'Special note'),
  sum('discount_amt', 'Discount'),
  text('vehicle_no', 'Vehicle'),
]

export const kinds: Record<string, Kind> = {
  sales: {
    table: 'bill_mas',
    made: 'created_at',
    particulars: [
      goods('bill_det', 'bill_mas_id', 'sales_type'),
      text('spec_note', 'Special note'),
      text('discount_reason', 'Discount reason'),
      sum('discount_amt', 'Discount'),
      text('driver_name', 'Driver'),
      text('vehicle_no', 'Vehicle'),
      text('shippingName', 'Shipped to'),
      text('shippingCity', 'Shipping city'),
    ],
  },
  party: {
    table: 'cus_mas',
    made: 'create_date',
    particulars: [text('cus_city', 'City'), text('cus_pin', 'PIN'), text('cus_email', 'E-mail'), text('cus_pan', 'PAN'), text('state_name', 'State')],
  },
  product: {
    table: 'prod_mas',
    made: 'create_date',
    particulars: [text('brand_name', 'Brand'), text('category', 'Category'), text('model_name', 'Model'), text('variant', 'Variant')],
  },
  employee: { table: 'emp_mas', made: 'create_date', particulars: [text('phone', 'Phone'), text('address', 'Address')] },
  dc: { table: 'dc_mas', made: 'created_at', particulars: paper('dc_det') },
  proforma: { table: 'performa_mas', made: 'created_at', particulars: paper('performa_det') },
  'sales-order': {
    table: 'so_mas',
    made: 'created_at',
    particulars: [goods('so_det', 'bill_mas_id'), text('spec_note', 'Note'), sum('discount_amt', 'Discount')],
  },
  jobsheet: { table: 'job_sheet', made: 'created_at', particulars: [text('mobile_name', 'Device'), text('IMEI_no', 'IMEI'), text('compliant', 'Complaint')] },
  'purchase-order': {
    table: 'po_mas',
    made: 'created_at',
    particulars: [goods('po_det', 'bill_mas_id'), text('spec_note', 'Remarks'), sum('discount_amt', 'Discount')],
  },
  purchase: { table: 'pur_order_mas', made: 'created_at', particulars: [] },
  'sales-return': { table: 'sales_return_mas', made: 'created_at', particulars: [goods('sales_return_sub', 'sales_rt_id')] },
  'purchase-return': { table: 'purchase_return_mas', made: 'created_at', particulars: [goods('purchase_return_sub', 'sales_rt_id')] },
  expense: { table: 'exp_mas', made: 'exp_date', particulars: [] },
  investment: { table: 'invest_mas', made: 'invest_date', particulars: [text('invest_descr', 'Description')] },
  advance: { table: 'adv_pay', made: 'adv_date', particulars: [] },
  journal: { table: 'jv_mas', made: 'jv_date', particulars: [] },
  contra: { table: 'contra_mas', made: 'contra_date', particulars: [] },
  'other-income': { table: 'other_income', made: 'other_date', particulars: [] },
  stock_transfer: { table: 'stk_transfer_mas', made: 'created_at', particulars: [] },
}

export const fieldsOf = ({ particulars }: Kind): DetailField[] => particulars.map(({ value, ...field }) => field)

/** By the record's id. */
export async function readParticulars(db: Database, { table, particulars }: Kind, ids: unknown[]) {
  if (ids.length === 0 || particulars.length === 0) return {}
  const found = await db.query<Record<string, Value>>(
    `SELECT r.id AS "record id", ${particulars.map(({ key, value }) => `${value} AS "${key}"`).join(', ')} FROM ${table} r WHERE r.id IN ${among(ids)}`,
  )
  return Object.fromEntries(
    found.map(({ 'record id': id, ...row }) => {
      for (const { key, multi } of particulars) if (multi) row[key] = (row[key] ? String(row[key]).split('\n') : []) as never
      return [id, row]
    }),
  )
}
