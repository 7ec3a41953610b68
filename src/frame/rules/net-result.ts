// Works out the result of a period. Home, the statements, the ledgers and the ratios share it.

export interface ResultParts {
  stockData: { opening: number; closing: number }
  /** `stat` 0 is an amount on the debit side, 1 on the credit side. */
  rows: { per_amt: number; stat: number }[]
  otherIncome: { total_amt: number }[]
  blockPL: { total_profit: number; total_loss: number }[]
}

/** At most one of the two is above 0. */
export interface NetResult {
  profit: number
  loss: number
}

/** Returns the `profit` and the `loss` of a period. At least one of them is 0. */
export function netResult({ stockData, rows, otherIncome, blockPL }: ResultParts): NetResult {
  const sum = <Row>(list: Row[], amount: (row: Row) => unknown) => list.reduce((total, row) => total + (Number(amount(row)) || 0), 0)
  const side = (stat: number) => sum(rows, row => (row.stat === stat ? row.per_amt : 0))
  const debit = side(0) + (stockData.opening || 0) + sum(blockPL, row => row.total_loss)
  const credit = side(1) + (stockData.closing || 0) + sum(otherIncome, row => row.total_amt) + sum(blockPL, row => row.total_profit)
  return { profit: Math.max(credit - debit, 0), loss: Math.max(debit - credit, 0) }
}
