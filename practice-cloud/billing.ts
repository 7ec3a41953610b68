// Sales: the bill, its lines, and how it was settled.
import { columns, type Subsystem } from './answers.ts'

export const billing: Subsystem = {
  tables: {
    bill_mas: columns({
      whole: 'cus_id sales_type est_stat pos_stat gst_price_mode cus_pr_type stock_skip trans_type existingPerformaId created_usr',
      money: 'discount_amt tot_amt tot_cgst tot_sgst grand_tot_amt',
      text: `inv_num resp_num inv_date created_at discount_reason spec_note walkin_name walkin_phone walkin_addr driver_name vehicle_no distance vehicleType
        transactionType ewayDocType ewaySupplyType ewaySubSupplyType shippingName shippingGst shippingNumber shippingCity shippingState shippingStateCode
        shippingAddress shippingPin dispatchName dispatchNumber dispatchGst dispatchAddr dispatchPin dispatchCity dispatchState dispatchStateCode
        irn ack_no ack_date einvoice_pdf_url einvoice_qr ewb_no ewb_date ewb_pdf_url`,
    }),
    bill_det: columns({
      whole: 'bill_mas_id prod_id batch_id part ledg_stat',
      money: 'qty free_qty mrp price disc_percentage productDiscount tot_price tot_cgst tot_sgst tax_percent part_wdv',
      text: 'serial_num',
    }),
    acc_mas: columns({
      whole: 'inv_id cus_id adv_id sales_type tax_type settlement_group_id',
      money: 'inv_amt adv_inv_amt tot_cgst tot_sgst',
      text: 'date',
    }),
    acc_det: columns({
      whole: 'acc_id per_id org_bank_id entry_stat group_id created_usr',
      money: 'in_cash in_bank in_credit discount',
      text: 'bank_ref_no entry_date remarks',
    }),
  },
  indexes: { bill_mas: ['inv_num', 'cus_id'], bill_det: ['bill_mas_id'], acc_mas: ['inv_id', 'cus_id'], acc_det: ['acc_id', 'group_id'] },
  async seed() {},
  answers: {},
}
