// Advances, expenses, other income, contra and journal vouchers.
import { accepted, refused, write } from '../toolkit/rules/operations.ts'

/** What a voucher adds to a ledger head, in the financial year that holds its day. */
export interface BalanceDelta {
  per_id: number
  delta: number
  date_d: string
}

export const vouchers = {
  changePerMasAmount: write('changePerMasAmount_desk', { send: (data: BalanceDelta) => ({ data }), answer: accepted, otherwise: refused }),
}
