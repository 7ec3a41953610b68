// The ledger heads that each kind of voucher moves, in the order in which they follow it.
import { heads } from '../../books/heads.ts'
import type { HeadRow } from '../../trade/rules/balance-deltas.ts'
import type { Advance } from '../operations.ts'

const [cashInHand, cashAtBank] = ['Cash In Hand', 'Cash At Bank']

/** Money comes in from customers and goes out to the others. */
const signOf = ({ per_sub_id }: Advance) => (per_sub_id === heads.advanceReceived ? 1 : -1)
/** Money towards an expense raises no head: it stands with whoever has it. */
const keptOn = ({ per_sub_id, adv_stat }: Advance) => (adv_stat ? undefined : per_sub_id)

export const advanceHeads: HeadRow<Advance>[] = [
  { head: heads.cash, name: cashInHand, amount: advance => signOf(advance) * advance.in_cash },
  { head: keptOn, name: 'The advance in cash', amount: ({ in_cash }) => in_cash },
  { head: heads.bank, name: cashAtBank, amount: advance => signOf(advance) * advance.in_bank },
  { head: keptOn, name: 'The advance by bank', amount: ({ in_bank }) => in_bank },
]
