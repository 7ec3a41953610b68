import type { Investment } from '../operations.ts'

/** What came in, whatever went out again since. */
export const broughtIn = ({ orig_amt, in_cash, in_bank, invest_amt }: Pick<Investment, 'orig_amt' | 'in_cash' | 'in_bank' | 'invest_amt'>) =>
  orig_amt ?? (in_cash + in_bank || invest_amt)
