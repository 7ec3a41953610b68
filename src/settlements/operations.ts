// What is owed to the company and by it, and the receipts and payments that settle it later.
import { type ApiReply, read, whyUnsaved, write } from '../toolkit/rules/operations.ts'
import type { Received } from '../toolkit/rules/received.ts'

/** What a customer holds from goods that came back after their bill was paid. */
export interface ReturnCredit {
  cus_id: number
  cus_name: string
  credit: number
  /** The bills of these goods. */
  inv_nums?: string | null
}

/** What every receipt and payment tells of itself. */
interface Entered {
  entry_date: string
  org_bank_id: number | string
  /** Absent keeps the reference that the server has. */
  bank_ref_no?: string | null
  remarks?: string | null
}

export interface DebtorPayment extends Received, Entered {
  acc_id: number
  cus_id: number
  discount: number
  /** The saved receipt that it replaces. */
  group_id: number | null
}

/** A saved receipt for one bill; `original_credit` is what the bill would owe without it. */
export interface GroupPaymentData extends Received, Entered {
  original_credit: number
  discount?: number
  cus_id: number
}

interface GroupPart {
  acc_id: number
  amount: number
  inv_num?: string
}

/** A saved receipt for several bills. */
export interface SettlementGroupData extends Partial<Received>, Entered {
  mode?: 'cash' | 'bank'
  cus_id: number
  total_amount: number
  discount_total?: number
  payments: GroupPart[]
  discounts?: GroupPart[]
}

export interface Group<Data> {
  success: boolean
  data?: Data
}
const group = <Data, Asked>(endpoint: string) =>
  read<Group<Data>, Asked>(endpoint, {
    done: ({ success }) => success === true,
    answer: reply => reply as unknown as Group<Data>,
    otherwise: { success: false },
  })

export interface PaymentSaved {
  success: boolean
  error?: string
}
const unpaid = (message: string, reply: ApiReply): PaymentSaved => ({ success: false, error: whyUnsaved(message, reply) })
const amount = (value: unknown) => Number(value) || 0

export const settlements = {
  getDebtorsReturnCredits: read<ReturnCredit[], { fd?: string | null; td?: string | null; cus_id?: number | null }>('getDebtorsReturnCredits_desk', {
    send: ({ fd, td, cus_id }) => ({ fd: fd || null, td: td || null, cus_id: cus_id || null }),
    otherwise: [],
  }),
  /** Customers and suppliers whose name contains a text. */
  getDebtorCustomers: read<{ id: number; cus_name: string }[], string>('getDebtorCustomers_desk', { send: q => ({ q }), otherwise: [] }),

  saveDebtorPayment: write<PaymentSaved, DebtorPayment>('saveDebtorPayment_desk', {
    send: ({ acc_id, cus_id, in_cash, in_bank, org_bank_id, bank_ref_no, entry_date, group_id, remarks, discount }) => ({
      ...{ acc_id, cus_id, in_cash: in_cash || 0, in_bank: in_bank || 0, org_bank_id: org_bank_id || 0, bank_ref_no, entry_date },
      ...{ group_id: group_id || null, remarks: remarks || null, discount: amount(discount) },
    }),
    answer: () => ({ success: true }),
    otherwise: unpaid,
  }),
  getGroupPaymentData: group<GroupPaymentData, { group_id: number | string; acc_id: number | string }>('getGroupPaymentData_desk'),
  getFullSettlementGroupData: group<SettlementGroupData, { group_id: number | string }>('getFullSettlementGroupData_desk'),
}
