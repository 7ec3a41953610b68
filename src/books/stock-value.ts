// What the stock is worth: the oldest goods leave first, and what is left is valued at what it cost. Every screen's figure comes from here.
import type { Day } from '../toolkit/rules/calendar.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { among, type Database } from './database.ts'
import { endOf, movedAt, movesGoods, stockMoves } from './stock.ts'
import { type Layered, layersOf } from './stock-layers.ts'

/** What is left of a product or batch, and apart from it what went out beyond all that came in: 0 or below. Amounts aren't rounded. */
export interface Left {
  id: number
  closing_qty: number
  closing_amt: number
  overflow_qty: number
  overflow_amt: number
}

export interface Where {
  /** Without it: the whole company. */
  place?: number
  by?: 'prod_id' | 'batch_id'
  /** Only what is available: without the goods that orders have reserved. */
  available?: boolean
  /** Of these products alone. */
  of?: readonly number[]
}

interface Move extends Layered {
  id: number
}

/**
 * Returns SQL for the movements up to a day's end, and for the products or batches that need a closer look: something went back, or more went out than came in.
 */
function counted({ place, by = 'prod_id', available, of }: Where) {
  const which = [movedAt(place), ...(available ? [] : [movesGoods]), ...(of ? [`prod_id IN ${among(of)}`] : [])].join(' AND ')
  const moves = `(SELECT ${by} AS id, id AS row_id, flow, qty, cost, pur_id, moment FROM ${stockMoves} m WHERE ${which} AND moment < ?)`
  return { moves, odd: `(SELECT id FROM ${moves} m GROUP BY id HAVING MIN(qty) < 0 OR SUM(flow * qty) < 0)` }
}

/** Returns SQL for what is left of all others, which the database works out itself: `id`, `closing_qty`, `closing_amt`. A day's end is bound three times. */
function plain(where: Where) {
  const { moves, odd } = counted(where)
  return `(SELECT id, SUM(rest) AS closing_qty, SUM(rest * cost) AS closing_amt FROM (
    SELECT l.id, cost, CASE WHEN so_far <= COALESCE(used, 0) THEN 0 WHEN so_far - COALESCE(used, 0) < qty THEN so_far - COALESCE(used, 0) ELSE qty END AS rest
    FROM (SELECT id, qty, cost, SUM(qty) OVER (PARTITION BY id ORDER BY moment, row_id) AS so_far FROM ${moves} m WHERE flow = 1) l
    LEFT JOIN (SELECT id, SUM(qty) AS used FROM ${moves} m WHERE flow = -1 GROUP BY id) u ON u.id = l.id
  ) layers WHERE id NOT IN ${odd} GROUP BY id)`
}

async function oddOnes(db: Database, day: Day, where: Where) {
  const { moves, odd } = counted(where)
  const rows = await db.query<Move>(`SELECT * FROM ${moves} m WHERE id IN ${odd} ORDER BY id, moment, row_id`, endOf(day), endOf(day))
  const left: Left[] = []
  for (let from = 0, to = 0; from < rows.length; from = to) {
    const { id } = rows[from]!
    while (rows[to]?.id === id) to++
    left.push({ id, ...stockAfter(rows.slice(from, to)) })
  }
  return left
}

/**
 * Returns the quantity and value of a product after its movements, never below 0. `overflow_qty` and `overflow_amt`: what went out beyond all that came in.
 * Both are 0 or below. `moves`: the oldest first.
 */
export function stockAfter(moves: readonly Layered[]) {
  const { layers, missing, newest } = layersOf(moves)
  const overflow_qty = missing > 1e-6 ? -missing : 0
  return {
    closing_qty: layers.reduce((sum, { qty }) => sum + qty, 0),
    closing_amt: layers.reduce((sum, { qty, cost }) => sum + qty * cost, 0),
    /** What went out beyond all that came in, and its value: 0 or below. */
    overflow_qty,
    overflow_amt: overflow_qty * newest,
  }
}

/**
 * Returns the quantity and value of each product in stock at the end of a day. `where`: only a place or some products, or a row for each batch. Products that
 * never moved have no row.
 */
export async function stockLeft(db: Database, day: Day, where: Where = {}): Promise<Left[]> {
  const end = endOf(day)
  const left = await db.query<Left>(`SELECT *, 0 AS overflow_qty, 0 AS overflow_amt FROM ${plain(where)} l`, end, end, end)
  return [...left, ...(await oddOnes(db, day, where))]
}

/** Returns the value of all stock at the end of a day. It is kept in `stock_worth` until Nivra moves goods. */
export async function stockValue(db: Database, day: Day) {
  const [kept] = await db.query<{ value: number }>('SELECT value FROM stock_worth WHERE day = ?', day)
  if (kept) return kept.value
  const end = endOf(day)
  const [sum] = await db.query<{ value: number }>(`SELECT COALESCE(SUM(closing_amt), 0) AS value FROM ${plain({})} l`, end, end, end)
  const value = roundMoney((await oddOnes(db, day, {})).reduce((total, { closing_amt }) => total + closing_amt, sum!.value))
  await db.insert('stock_worth', { day, value })
  return value
}

/** Returns the value of all stock at the end of each day. `days`: the oldest first. */
export async function stockValues(db: Database, days: Day[]): Promise<number[]> {
  const ends = days.map(endOf)
  /** By how much the value changed until each day. */
  const changes = days.map(() => 0)
  const rows = await db.query<Move>(
    `SELECT prod_id AS id, flow, qty, cost, pur_id, moment FROM ${stockMoves} m WHERE ${movedAt()} AND ${movesGoods} AND moment < ? ORDER BY prod_id, moment, m.id`,
    ends.at(-1) ?? '',
  )
  for (let from = 0, to = 0; from < rows.length; from = to) {
    while (rows[to]?.id === rows[from]!.id) to++
    const moves = rows.slice(from, to)
    const valueAfter = valuesOf(moves)
    let value = 0
    for (let at = 0, done = 0; at < days.length && done < moves.length; at++) {
      const before = done
      while (done < moves.length && moves[done]!.moment < ends[at]!) done++
      if (done === before) continue
      const now = valueAfter(done)
      changes[at]! += now - value
      value = now
    }
  }
  let sum = 0
  return changes.map(change => roundMoney((sum += change)))
}

/** Returns a function that gives a product's value after its first `count` movements. Ask for ever more of them. `moves`: the oldest first. */
export const valuesOf = (moves: readonly Layered[]) => (moves.some(({ qty }) => qty < 0) ? whenGoodsComeBack(moves) : oldestFirst(moves))

/** Does the work of `valuesOf` for a product of which something came back. The value is that of `stockAfter`, which counts all movements anew each time. */
function whenGoodsComeBack(moves: readonly Layered[]) {
  const ins: { qty: number; cost: number; pur_id: number }[] = []
  let [done, used, sentBackAt] = [0, 0, '']
  /** True once `stockAfter` must tell: customers have brought back more than they had bought, or goods came at the moment at which others went back. */
  let isOdd = false
  /** Takes goods that go back to their supplier off what came in: first off their own purchase, then off the latest. Returns what is missing. */
  function takeBack(need: number, pur_id: number) {
    const latest = ins.toReversed()
    for (const row of [...latest.filter(row => pur_id > 0 && row.pur_id === pur_id), ...latest]) {
      const part = Math.min(row.qty, need)
      row.qty -= part
      need -= part
    }
    return need
  }
  return (count: number) => {
    for (; done < count; done++) {
      const { flow, qty, cost, pur_id, moment } = moves[done]!
      if (flow === -1) used += qty
      else if (qty < 0) [used, sentBackAt] = [used + takeBack(-qty, pur_id), moment]
      else ins.push({ qty, cost, pur_id })
      isOdd ||= used < 0 || (flow === 1 && qty > 0 && moment === sentBackAt)
    }
    if (isOdd) return stockAfter(moves.slice(0, count)).closing_amt
    let gone = used
    return ins.reduce((value, { qty, cost }) => {
      const taken = Math.min(qty, gone)
      gone -= taken
      return value + (qty - taken) * cost
    }, 0)
  }
}

/** Does the work of `valuesOf` for a product of which nothing came back. */
function oldestFirst(moves: readonly Layered[]) {
  let [done, oldest, missing, value] = [0, 0, 0, 0]
  const rests: { qty: number; cost: number }[] = []
  return (count: number) => {
    for (; done < count; done++) {
      const { flow, qty, cost } = moves[done]!
      if (flow === 1) {
        const taken = Math.min(missing, qty)
        missing -= taken
        value += (qty - taken) * cost
        rests.push({ qty: qty - taken, cost })
        continue
      }
      missing += qty
      while (missing > 0 && oldest < rests.length) {
        const rest = rests[oldest]!
        const taken = Math.min(missing, rest.qty)
        missing -= taken
        rest.qty -= taken
        value -= taken * rest.cost
        if (rest.qty <= 0) oldest++
      }
    }
    return value
  }
}
