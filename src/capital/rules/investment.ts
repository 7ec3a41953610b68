import type { Investment } from '../operations.ts'

/** Returns the amount that an investment has brought in, whatever was withdrawn since. */
export const broughtIn = ({ orig_amt, in_cash, in_bank, invest_amt }: Pick<Investment, 'orig_amt' | 'in_cash' | 'in_bank' | 'invest_amt'>) =>
  orig_amt ?? (in_cash + in_bank || invest_amt)
