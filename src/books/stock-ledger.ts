// The stock as a ledger: each movement with what it changed in the value of the stock.
import { addDays, type Day, shownDay } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { roundMoney, roundQuantity } from '../toolkit/rules/inr.ts'
import type { Database } from './database.ts'
import type { Lines } from './ledgers.ts'
import { endOf, type Moved, movedAt, movesGoods, stockMoves } from './stock.ts'
import { valuesOf } from './stock-value.ts'

/**
 * Splits each movement that took goods of several lots, so that a line of the ledger has goods that came together. The oldest goods leave first. Goods that were
 * sold before they came leave when they come. `moves`: all of one product, the oldest first. They stay whole if anything came back.
 */
function byLot(moves: Moved[]): Moved[] {
  if (moves.some(({ qty }) => qty < 0)) return moves
  const there: { qty: number }[] = []
  let missing = 0
  return moves.flatMap(move => {
    if (move.flow === 1) {
      const late = Math.min(missing, move.qty)
      missing -= late
      there.push({ qty: move.qty - late })
      return late > 0 ? [move, { ...move, flow: -1, qty: late }] : move
    }
    const parts: Moved[] = []
    for (missing += move.qty; missing > 0 && there[0]; ) {
      const [goods] = there
      const qty = Math.min(goods.qty, missing)
      if (qty > 0) parts.push({ ...move, qty })
      missing -= qty
      if ((goods.qty -= qty) <= 0) there.shift()
    }
    return parts
  })
}

/**
 * Returns the ledger of the stock for a period. `lines`: movements that raised its value (debit) or lowered it (credit). `before`: the value before the period.
 */
export async function stockLines(db: Database, { from, to }: { from: Day; to: Day }): Promise<{ lines: Lines; before: number }> {
  const names = new Map((await db.query<{ id: number; prod_name: string }>('SELECT id, prod_name FROM prod_mas')).map(({ id, prod_name }) => [id, prod_name]))
  const moved = await db.query<Moved>(
    `SELECT * FROM ${stockMoves} m WHERE ${movedAt()} AND ${movesGoods} AND moment < ? ORDER BY prod_id, moment, id`,
    endOf(to),
  )
  // The opening stock of the first day is brought down in one sum, and not product by product.
  const moves = moved.map(move => (move.kind === 'opening' && move.moment === from ? { ...move, moment: addDays(from, -1) } : move))
  const changes: { move: Moved; change: number; isListed: boolean }[] = []
  let before = 0
  for (const whole of groupsOf(moves, ({ prod_id }) => prod_id).values()) {
    const own = byLot(whole)
    const valueAfter = valuesOf(own)
    const first = own.findLastIndex(({ moment }) => moment < from) + 1
    let value = valueAfter(first)
    before += value
    for (const [place, move] of own.slice(first).entries()) {
      const now = valueAfter(first + place + 1)
      // Goods that cost nothing are listed, too. Not where some came back: movements stay whole there, and a sale may have found no goods.
      changes.push({ move, change: now - value, isListed: own !== whole && move.qty > 0 })
      value = now
    }
  }
  const lines: Lines = { debit: [], credit: [] }
  let sum = before
  for (const { move, change, isListed } of changes.sort((one, other) => one.move.moment.localeCompare(other.move.moment))) {
    const amount = roundMoney(roundMoney(sum + change) - roundMoney(sum)) // so the balance is the value of the stock on every day, to the paisa
    sum += change
    if (amount === 0 && !isListed) continue
    const side = (amount || move.flow) > 0 ? 'debit' : 'credit'
    lines[side].push({
      date: shownDay(move.moment),
      sort_date: move.moment,
      particulars: `${side === 'debit' ? 'To' : 'By'} ${names.get(move.prod_id) || 'Unknown'}`,
      details: `Qty ${roundQuantity(Math.abs(move.qty))}`,
      ref: '',
      amount: Math.abs(amount),
      source: side === 'debit' ? 'stock_mas' : 'stock_use_mas',
      entry_stat: 0,
    })
  }
  return { lines, before: roundMoney(before) }
}
