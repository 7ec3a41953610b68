import type { UserCloud } from '../../core/host/cloud.ts'
import type { WorkOf } from '../../core/host/dispatcher.ts'
import type { Unfinished } from '../../toolkit/host/unfinished.ts'
import { compareMoney, sumOf } from '../../toolkit/rules/inr.ts'
import { type Advance, type VoucherKind, type Vouchers, vouchers } from '../operations.ts'
import { expenseTotal, signOn } from '../rules/expense.ts'
import { advanceHeads, expenseHeads, incomeHeads } from '../rules/voucher-heads.ts'
import { entriesWork } from './entries.ts'
import { headSums, ifThere, type SavedKind, type VoucherKept, voucherSaver } from './save-voucher.ts'

interface Split {
  in_cash: number
  in_bank: number
  in_credit: number
}
/** Returns the voucher with its first split when only later payments have changed that: they moved amounts from credit to cash and bank. */
function asEntered<V extends Split>(saved: V, { in_cash, in_bank, in_credit }: Split) {
  const paid = sumOf([saved.in_cash, saved.in_bank, -in_cash, -in_bank])
  return paid > 0 && compareMoney(saved.in_credit + paid, in_credit) === 0 ? { ...saved, in_cash, in_bank, in_credit } : saved
}

const kinds: { [Kind in VoucherKind]: SavedKind<Vouchers[Kind]> } = {
  advance: {
    word: 'advance',
    gone: { title: 'Not Found', message: 'Old advance missing.' },
    screen: 'advance',
    day: ({ adv_date }) => adv_date,
    amount: ({ adv_amt }) => adv_amt,
    read: (cloud, id) => ifThere(cloud.must(vouchers.getAdvanceById, id)),
    add: vouchers.addAdvanceFull,
    update: vouchers.updateAdvanceFull,
    idIn: 'insertId',
    sums: headSums(advanceHeads, ({ adv_date }) => adv_date),
    content: ({ per_sub_id, adv_stat, cus_id, in_cash, in_bank, description }) => [per_sub_id, adv_stat, cus_id, in_cash, in_bank, description],
    like: async (cloud: UserCloud, { per_sub_id, adv_amt }: Advance) =>
      (await cloud.must(vouchers.getAdvances, per_sub_id)).filter(row => compareMoney(row.adv_amt, adv_amt) === 0).map(({ id }) => id),
  },
  expense: {
    word: 'expense',
    screen: 'expense',
    day: ({ exp_date }) => exp_date,
    amount: expenseTotal,
    async read(cloud, id) {
      const expense = await ifThere(cloud.must(vouchers.getExpenseById, id))
      if (!expense || expense.exp_sign) return expense
      return { ...expense, exp_sign: signOn(await cloud.must(vouchers.getPerMasById, expense.per_sub_id)) }
    },
    add: vouchers.addExpenseFull,
    update: vouchers.updateExpenseFull,
    idIn: 'data',
    sums: headSums(expenseHeads, ({ exp_date }) => exp_date),
    content: ({ per_sub_id, cus_id, exp_descr, exp_amt, cgst, sgst, in_cash, in_bank, in_credit, in_provision, adv_inv_amt }) => [
      per_sub_id,
      cus_id,
      exp_descr,
      exp_amt,
      cgst,
      sgst,
      in_cash,
      in_bank,
      in_credit,
      in_provision,
      adv_inv_amt,
    ],
    asEntered,
    like: async (cloud, expense) => {
      const listed = await cloud.must(vouchers.getExpenses, { from_date: expense.exp_date, to_date: expense.exp_date })
      return listed.filter(row => compareMoney(expenseTotal(row), expenseTotal(expense)) === 0).map(({ id }) => id)
    },
  },
  otherIncome: {
    word: 'income',
    screen: 'other_income',
    day: ({ other_date }) => other_date,
    amount: ({ other_amt, cgst, sgst }) => other_amt + cgst + sgst,
    read: (cloud, id) => ifThere(cloud.must(vouchers.getOtherIncomeById, id)),
    add: vouchers.addOtherIncome,
    update: vouchers.updateOtherIncome,
    idIn: 'data',
    mayLackId: true,
    sums: headSums(incomeHeads, ({ other_date }) => other_date),
    content: ({ inc_id, cus_id, inc_descr, other_amt, cgst, sgst, in_cash, in_bank, in_credit }) => [
      inc_id,
      cus_id,
      inc_descr,
      other_amt,
      cgst,
      sgst,
      in_cash,
      in_bank,
      in_credit,
    ],
    asEntered,
    like: async (cloud, income) =>
      (await cloud.must(vouchers.getOtherIncome, undefined)).filter(row => compareMoney(row.other_amt, income.other_amt) === 0).map(({ id }) => id),
  },
}

/** Returns the operations that save advances, expenses, other income, contras and journals. */
export function vouchersWork(unfinished: Unfinished): WorkOf<typeof vouchers> {
  function saving<Kind extends VoucherKind>(name: Kind) {
    const { completion, save } = voucherSaver<Vouchers[Kind]>(kinds[name])
    const inRecord = unfinished.saverOf<VoucherKept<Vouchers[Kind]>, Vouchers[Kind]>(name, completion)
    return (voucher: Vouchers[Kind], party: string, draft: string, from: Parameters<typeof inRecord>[1]) =>
      inRecord({ id: voucher.id, draft, asked: voucher }, from, (cloud, record) => save(cloud, record, voucher, party))
  }
  const savers = { advance: saving('advance'), expense: saving('expense'), otherIncome: saving('otherIncome') }
  return { ...entriesWork(unfinished), saveVoucher: ({ kind, voucher, party, draft }, from) => savers[kind](voucher as never, party, draft, from) }
}
