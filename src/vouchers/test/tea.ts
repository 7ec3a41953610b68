// An expense as the page sends it.
import { today } from '../../toolkit/rules/calendar.ts'
import type { Expense } from '../operations.ts'

export const tea: Expense = {
  id: null,
  exp_date: today(new Date()),
  exp_descr: 'Tea',
  exp_amt: 0,
  cgst: 0,
  sgst: 0,
  tax_type: 0,
  tax_id: 0,
  per_sub_id: 115,
  cus_id: 0,
  in_cash: 0,
  in_bank: 0,
  in_credit: 0,
  in_provision: 0,
  org_bank_id: 0,
  bank_ref_no: '',
  adv_id: 0,
  adv_inv_amt: 0,
  party_name: '',
  exp_cus_name: '',
}
