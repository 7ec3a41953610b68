// The stock as a ledger: goods that came at what they cost, goods that left at what the oldest of them had cost.
import { addDays, type Day, shownDay } from '../toolkit/rules/calendar.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import type { Database } from './database.ts'
import type { LedgerLine, Lines } from './ledgers.ts'
import { normalizeStockMoves } from './normalize-stock.ts'
import { endOf, type Moved, movedAt, movesGoods, stockMoves } from './stock.ts'
import { stockAfter } from './stock-value.ts'

/**
 * Returns the ledger of the stock for a period. `lines`: goods that came in (debit) and went out (credit). `before`: the value before the period. Amounts
 * aren't rounded.
 */
export async function stockLines(db: Database, { from, to }: { from: Day; to: Day }): Promise<{ lines: Lines; before: number }> {
  const names = new Map((await db.query<{ id: number; prod_name: string }>('SELECT id, prod_name FROM prod_mas')).map(({ id, prod_name }) => [id, prod_name]))
  const moved = await db.query<Moved>(
    `SELECT * FROM ${stockMoves} m WHERE ${movedAt()} AND ${movesGoods} AND moment < ? ORDER BY prod_id, moment, id`,
    endOf(to),
  )
  // The opening stock of the first day is brought down in one sum, and not product by product.
  const moves = moved.map(move => (move.kind === 'opening' && move.moment === from ? { ...move, moment: addDays(from, -1) } : move))
  const lines: Lines = { debit: [], credit: [] }
  let before = 0
  let [earlier, sum] = [0, 0]
  const add = (side: keyof Lines, prod_id: number, moment: string, qty: number, cost: number, details = `Qty ${roundMoney(qty)}`) => {
    const amount = qty * cost // not rounded: one purchase can leave in many parts
    const change = side === 'debit' ? amount : -amount
    if (moment < from) earlier += change
    if (moment < from || amount === 0) return
    sum += change
    const line: LedgerLine = {
      date: shownDay(moment),
      sort_date: moment,
      particulars: `${side === 'debit' ? 'To' : 'By'} ${names.get(prod_id) ?? 'Unknown'}`,
      details,
      ref: '',
      amount,
      source: side === 'debit' ? 'stock_mas' : 'stock_use_mas',
      entry_stat: 0,
    }
    lines[side].push(line)
  }
  for (let start = 0, end = 0; start < moves.length; start = end) {
    const { prod_id } = moves[start]!
    while (moves[end]?.prod_id === prod_id) end++
    const own = moves.slice(start, end)
    earlier = sum = 0
    const { stocks, uses } = normalizeStockMoves(
      own.flatMap(({ flow, moment: stock_date, qty, cost, pur_id }) => (flow === 1 ? { stock_date, qty, cost, pur_id } : [])),
      own.flatMap(({ flow, moment: use_date, qty }) => (flow === -1 ? { use_date, qty } : [])),
      { boundaries: [from] },
    )
    for (const { stock_date, qty, cost } of stocks) add('debit', prod_id, stock_date, qty, cost)
    const left = stocks.map(stock => ({ ...stock }))
    for (const { use_date, qty } of uses)
      for (let need = qty; need > 1e-9 && left[0]; ) {
        const [oldest] = left
        const taken = Math.min(oldest.qty, need)
        // What was sold before it came in leaves on the day it comes.
        add('credit', prod_id, [use_date, oldest.stock_date].sort()[1]!, taken, oldest.cost)
        need -= taken
        oldest.qty -= taken
        if (oldest.qty < 1e-9) left.shift()
      }
    const back = own.findLast(({ qty, moment }) => qty < 0 && moment >= from)
    if (back) earlier = stockAfter(own.filter(({ moment }) => moment < from)).closing_amt
    before += earlier
    if (!back) continue
    // What had come before the span goes back at its own cost, not at that of the goods that it stands for above.
    const gained = stockAfter(own).closing_amt - earlier - sum
    if (roundMoney(gained) !== 0) add(gained > 0 ? 'debit' : 'credit', prod_id, back.moment, 1, Math.abs(gained), 'Returned at their own cost')
  }
  for (const side of [lines.debit, lines.credit]) side.sort((one, other) => one.sort_date.localeCompare(other.sort_date))
  return { lines, before }
}
