// The stock of a purchase: one row for each product, in the units that the stock counts, with the cost of a unit.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { roundHalfUp, roundMoney } from '../../toolkit/rules/inr.ts'
import { type BillingItem, piecesInUnit } from '../../trade/rules/line.ts'

/** What a purchase adds to the stock of a product. */
export interface StockRow {
  prod_id: number
  qty: number
  /** The cost of a unit. GST is part of it where the purchase's prices include it, or the company can't claim it back. */
  amt: number
  date: Day
}

type Line = Pick<
  BillingItem,
  'id' | 'qty' | 'free_qty' | 'prod_price' | 'productDiscount' | 'amount' | 'cgstAmount' | 'sgstAmount' | 'loose_stat' | 'loose_count'
>

/** The pieces of a line and their cost. Free goods count too: where prices include GST they cost their full price, elsewhere they lower the cost of a piece. */
function stockOf(line: Line, inclusive: boolean, bearsTax: boolean) {
  const { qty, free_qty, prod_price, productDiscount, amount } = line
  const total = qty + free_qty
  const paid = amount + (bearsTax ? line.cgstAmount + line.sgstAmount : 0)
  const value = inclusive ? Math.max(roundHalfUp(total * prod_price) - productDiscount, 0) : paid
  const pieces = total * piecesInUnit(line)
  return { qty: pieces, amt: pieces > 0 ? roundHalfUp(value / pieces) : prod_price }
}

/**
 * Returns what a purchase adds to the stock: a row for each product, with its pieces and the cost of one. `bearsTax`: the company can't claim back the GST, so
 * that it is part of the cost.
 */
export function stockRows(lines: readonly Line[], inclusive: boolean, date: string, bearsTax = false): StockRow[] {
  const rows = new Map<number, StockRow>()
  for (const line of lines) {
    const { qty, amt } = stockOf(line, inclusive, bearsTax)
    const before = rows.get(line.id)
    const sum = (before?.qty ?? 0) + qty
    const cost = before && sum > 0 ? roundHalfUp((before.qty * before.amt + qty * amt) / sum) : amt
    rows.set(line.id, { prod_id: line.id, qty: Number(sum.toFixed(4)), amt: cost, date })
  }
  return [...rows.values()]
}

/** The stock of a purchase before it is saved again. */
export interface OldRow {
  prod_id: number
  qty: number
  free_qty?: number
  stock_amt: number
  stock_date?: Day
}

/**
 * Returns how the stock of a saved purchase changes: in `written` the rows to write, in `gone` the ids of products whose rows must be deleted. Rows that stay
 * the same are left out.
 */
export function stockChanges(rows: readonly StockRow[], old: readonly OldRow[]) {
  const before = new Map(old.map(row => [row.prod_id, row]))
  const held = ({ qty, free_qty = 0 }: OldRow) => qty + free_qty
  const stays = (was: OldRow) => rows.some(({ prod_id, qty }) => prod_id === was.prod_id && (qty > 0 || held(was) === 0)) // a line may have no quantity yet
  const gone = [...before.values()].filter(was => !stays(was)).map(({ prod_id }) => prod_id)
  return {
    written: rows.filter(({ prod_id, qty, amt, date }) => {
      const was = before.get(prod_id)
      if (!was) return qty > 0 || amt > 0
      return !gone.includes(prod_id) && (held(was) !== qty || roundMoney(was.stock_amt) !== amt || (was.stock_date ?? date) !== date)
    }),
    gone,
  }
}

/**
 * Returns the steps that bring the stock of a saved purchase from `old` to `rows`, in their order: first the products that the purchase had before. A step
 * without a `row` deletes that of its product.
 */
export function stockSteps(rows: readonly StockRow[], old: readonly OldRow[]): { prod_id: number; row?: StockRow }[] {
  const { written, gone } = stockChanges(rows, old)
  const isNew = ({ prod_id }: { prod_id: number }) => !old.some(row => row.prod_id === prod_id)
  const steps = [...written.map(row => ({ prod_id: row.prod_id, row })), ...gone.map(prod_id => ({ prod_id }))]
  return steps.sort((a, b) => Number(isNew(a)) - Number(isNew(b)) || a.prod_id - b.prod_id)
}
