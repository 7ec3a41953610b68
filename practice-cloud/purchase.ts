// Purchases: what suppliers billed, and how it was paid.
import type { Subsystem } from './answers.ts'
import { columns } from './tables.ts'

export const purchase: Subsystem = {
  tables: {
    pur_order_mas: columns({
      entered: true,
      keeps: { cus_id: 'purchases' },
      whole: 'purchase_type gst_price_mode created_usr',
      money: 'discount_amt tot_amt tot_cgst tot_sgst grand_tot_amt',
      text: 'inv_num resp_num inv_date created_at',
    }),
    pur_order_det: columns({
      entered: true,
      keeps: { prod_id: 'purchases' },
      whole: 'bill_mas_id batch_id',
      money: 'qty free_qty price tot_price tot_cgst tot_sgst tax_percent',
    }),
    pur_acc_mas: columns({
      entered: true,
      keeps: { cus_id: 'opening balances' },
      whole: 'inv_id adv_id purchase_type tax_type settlement_group_id',
      money: 'inv_amt adv_inv_amt tot_cgst tot_sgst',
      text: 'date',
    }),
    pur_acc_det: columns({
      entered: true,
      keeps: { org_bank_id: 'purchases' },
      whole: 'acc_id per_id entry_stat group_id created_usr',
      money: 'in_cash in_bank in_credit discount',
      text: 'bank_ref_no entry_date remarks',
    }),
  },
  indexes: { pur_order_det: ['bill_mas_id'], pur_acc_mas: ['inv_id'], pur_acc_det: ['acc_id'] },
  async seed() {},
  answers: {},
}
