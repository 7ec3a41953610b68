// The ledger heads that the system itself books to. Companies add heads of their own; these keep their numbers.

export const heads = {
  cash: 1,
  bank: 2,
  debtors: 3,
  sales: 4,
  expenseCreditors: 6,
  unmapped: 7,
  purchaseCreditors: 9,
  purchases: 10,
  advancePaid: 12,
  advanceReceived: 13,
  inputCgst: 19,
  inputSgst: 20,
  inputIgst: 21,
  cgst: 22,
  sgst: 23,
  igst: 24,
  grossSalary: 25,
  loanInterest: 30,
  employeeAdvance: 32,
  netSalary: 33,
  pf: 34,
  esi: 35,
  professionalTax: 36,
  labourWelfare: 47,
  discountAllowed: 48,
  discountReceived: 49,
  /** What a GST return asks to be paid. */
  gstDue: 50,
  otherReceivables: 101,
  feeCollection: 103,
} as const

/** The groups of the chart of accounts. Those of the balance sheet carry their balances from year to year. */
export const groups = {
  liabilities: 1,
  assets: 2,
  sales: 3,
  purchases: 4,
  directExpenses: 5,
  indirectExpenses: 6,
  indirectIncomes: 7,
  capital: 8,
  loans: 9,
  fixedAssets: 10,
} as const
