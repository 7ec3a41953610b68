// Purchases: what suppliers billed, and how it was paid.
import { columns, type Subsystem } from './answers.ts'

export const purchase: Subsystem = {
  tables: {
    pur_order_mas: columns({
      whole: 'cus_id purchase_type gst_price_mode created_usr',
      money: 'discount_amt tot_amt tot_cgst tot_sgst grand_tot_amt',
      text: 'inv_num resp_num inv_date created_at',
    }),
    pur_order_det: columns({ whole: 'bill_mas_id prod_id batch_id', money: 'qty free_qty price tot_price tot_cgst tot_sgst tax_percent' }),
    pur_acc_mas: columns({
      whole: 'inv_id cus_id adv_id purchase_type tax_type settlement_group_id',
      money: 'inv_amt adv_inv_amt tot_cgst tot_sgst',
      text: 'date',
    }),
    pur_acc_det: columns({
      whole: 'acc_id per_id org_bank_id entry_stat group_id created_usr',
      money: 'in_cash in_bank in_credit discount',
      text: 'bank_ref_no entry_date remarks',
    }),
  },
  indexes: { pur_order_det: ['bill_mas_id'], pur_acc_mas: ['inv_id'], pur_acc_det: ['acc_id'] },
  async seed() {},
  answers: {},
}
