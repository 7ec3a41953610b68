// Products with their batches, prices, codes and barcodes, and the stock that came in and went out.
import { columns, type Subsystem } from './answers.ts'

const prices = 'cp prod_price mrp disc_ret disc_dis disc_wh ret_sel_price dis_sel_price wh_sel_price'

export const products: Subsystem = {
  tables: {
    prod_mas: columns({
      whole: 'uom_id tax_id prod_cat ledg_stat spec_stat manufacture_stat ecom_stat loose_stat sales_uom_id',
      money: 'cgst sgst loose_count',
      text: 'prod_name brand_name category model_name variant prod_img hsn_code uom sales_uom_name create_date',
    }),
    prod_batch: columns({ whole: 'prod_id', money: prices, text: 'barcode barcode_type batch_no expire prod_code create_date' }),
    stock_mas: columns({ whole: 'prod_id batch_id pur_id created_godown_id created_usr', money: 'qty stock_amt', text: 'stock_date' }),
    stock_use_mas: columns({ whole: 'prod_id created_godown_id created_usr', money: 'qty', text: 'use_date' }),
    stock_batch_use: columns({ whole: 'bill_mas_id prod_id batch_id created_usr', money: 'qty', text: 'use_date' }),
  },
  indexes: {
    prod_batch: ['prod_id', 'barcode', 'prod_code'],
    stock_mas: ['prod_id', 'batch_id'],
    stock_use_mas: ['prod_id'],
    stock_batch_use: ['bill_mas_id', 'batch_id'],
  },
  async seed() {},
  answers: {},
}
