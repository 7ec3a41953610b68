// Advances, expenses, other income, contra and journal vouchers.
import type { Day } from '../toolkit/rules/calendar.ts'
import { type Accepted, type ApiReply, accepted, local, read, refused, whyUnsaved, write } from '../toolkit/rules/operations.ts'

/** What a voucher adds to a ledger head, in the financial year that holds its day. */
export interface BalanceDelta {
  per_id: number
  delta: number
  date_d: string
}

/** How a voucher was paid. An absent bank reference keeps the stored one; an empty one clears it. */
export interface MoneySplit {
  in_cash: number
  in_bank: number
  org_bank_id: number | string
  bank_ref_no?: string
}

/** Money given or taken before there is a bill. */
export interface Advance extends MoneySplit {
  id: number | null
  adv_date: Day
  adv_amt: number
  description: string
  /** 13: from a customer; 12: to a supplier or towards an expense; 32: to an employee. */
  per_sub_id: number
  /** The customer, supplier, expense head or employee. */
  cus_id: number
  emp_id?: number
  adv_name?: string
  /** 1: towards an expense. */
  adv_stat: number
  /** What nothing has used yet. */
  rem_adv_amt?: number | null
}
export interface AdvanceRow extends Pick<Advance, 'adv_date' | 'description' | 'adv_amt' | 'rem_adv_amt'> {
  id: number
  name: string | null
}

/** Who or what an advance can be paid to. */
export interface Payee {
  id: number
  name: string
  type: 'customer' | 'mas' | 'sub'
  /** The head of a further name. */
  per_id?: number
}

export interface Employee {
  id: number
  emp_name: string
}

/** Vouchers that are saved with the ledger heads that they move. */
export interface Vouchers {
  advance: Advance
}
export type VoucherKind = keyof Vouchers
export type VoucherToSave = { [Kind in VoucherKind]: { kind: Kind; voucher: Vouchers[Kind]; party: string; draft: string } }[VoucherKind]
/** `isThere`: the voucher stands, but not all that follows from it. */
export type VoucherAnswer = { success: true; id: number } | { success: false; message: string; title?: string; isThere?: boolean }

const told = (message: string, reply: ApiReply) => refused(whyUnsaved(message, reply))

export const vouchers = {
  changePerMasAmount: write('changePerMasAmount_desk', { send: (data: BalanceDelta) => ({ data }), answer: accepted, otherwise: refused }),
  saveVoucher: local<VoucherAnswer, VoucherToSave>('write', message => ({ success: false, message })),

  getCustomersadvance: read<{ id: number; cus_name: string }[]>('getCustomersadvance_desk', { otherwise: [] }),
  getEmployees_master: read<Employee[]>('getEmployees', { otherwise: [] }),
  searchParticularadv: read<Payee[], string>('searchParticularadv_desk', { send: text => ({ text }), otherwise: [] }),
  getAdvances: read<AdvanceRow[], number>('getAdvances_desk', { send: per_sub_id => ({ per_sub_id }), otherwise: [] }),
  getAdvanceById: read<Advance | null, number>('getAdvanceById_desk', { send: id => ({ id }), otherwise: null }),
  addAdvanceFull: write<Accepted & { insertId?: number }, Advance>('addAdvanceFull_desk', {
    send: data => ({ data }),
    answer: ({ insertId }) => ({ success: true, insertId: Number(insertId) }),
    otherwise: told,
  }),
  updateAdvanceFull: write<Accepted, Advance>('updateAdvanceFull_desk', { send: data => ({ data }), answer: accepted, otherwise: told }),
  deleteAdvance: write<Accepted, number>('deleteAdvance_desk', { send: id => ({ id }), answer: accepted, otherwise: told }),
}
