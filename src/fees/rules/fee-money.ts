// How fee bills are paid. They post to the accounts of a sale, except that a school's income has an account of its own.
import { saleHeads, saleMoney } from '../../billing/rules/sale-money.ts'
import { heads } from '../../books/heads.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Money } from '../../trade/rules/money.ts'
import { fees } from '../operations.ts'

const { older: _clearsNothing, claimReturns: _nothingComesBack, balance: _notAsked, ...accounts } = saleMoney.accounts

export const feeMoney: Money = {
  ...saleMoney,
  advanceBoxes: 'each',
  fillsRest: true,
  opensOnCredit: true,
  looseKeys: '',
  heads: saleHeads.map(row => (row.head === heads.sales ? { ...row, head: heads.feeCollection, name: 'Fee collection' } : row)),
  accounts: {
    ...accounts,
    settled: fees.getOldInvoiceDetails_edu,
    header: fees.getAccMasById_edu,
    insertHeader: fees.insertAccMas_edu,
    updateHeader: fees.updateAccMas_edu,
    insertSplit: fees.insertAccDet_edu,
    updateSplit: fees.updateAccDet_edu,
  },
  words: {
    ...saleMoney.words,
    isMeant: (_cleared, kept) => ({ text: html`₹ <b>${kept.toFixed(2)}</b> will be kept as the student's advance.`, yes: 'Save it so', no: 'Change' }),
    advance: number => `Excess from Receipt ${number}`,
    notKept: why => `The bill is saved, but the student's advance couldn't be updated (${why}). Please check and save it again.`,
  },
}
