// Works out the value of fixed assets in the books: what was paid for them, less what their sales took out of their block. Pieces that were never bought here
// have the value on the asset's card. When that is typed anew, each piece that is there has the new value from then on.
import type { Day } from '../toolkit/rules/calendar.ts'
import { compareMoney, roundMoney } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { moveAssets } from './balances.ts'
import { among, type Database, dayPart } from './database.ts'
import { documents, type Trade, trades } from './documents.ts'
import { lockOn } from './years.ts'

export interface AssetWorth {
  id: number
  /** The value of one piece on the asset's card. */
  card: number
  /** The value of all pieces that were bought, less what sales have taken out. */
  held: number
  /** How many pieces are there. Below 0: more were sold than were bought here. */
  pieces: number
}

/** Returns the value of `qty` pieces of an asset in the books. Pieces that were never bought here count with the value on the asset's card. */
export function worthOf({ card, held, pieces }: Omit<AssetWorth, 'id'>, qty = 1) {
  const bought = pieces > 0 && qty <= pieces
  return Math.max(roundMoney(bought ? (held * qty) / pieces : held + card * (qty - pieces)), 0)
}

/** The value that is left in the books though no piece is there. */
const leftOver = ({ card, held, pieces }: AssetWorth) => (pieces > 0 ? 0 : held - card * pieces)

/** Few bills are about assets: CROSS makes SQLite begin with these, and not with all lines of all bills. */
const linesOf = (trade: Trade, pieces: string, worth: string) => {
  const { bill, lines, type } = trades[trade]
  return `SELECT '${trade}' AS trade, b.id AS doc, ${dayPart('b.inv_date')} AS day, l.id AS line, l.prod_id, ${pieces} AS pieces, ${worth} AS worth
    FROM ${bill} b CROSS JOIN ${lines} l ON l.bill_mas_id = b.id AND l.del_flag = 0 WHERE b.${type} = 1 AND b.del_flag = 0`
}
const sold = ['CASE l.part WHEN 1 THEN 0 ELSE -l.qty END', '-l.qty * l.book_value'] as const
/** SQL for all that was bought and sold of assets, line by line. */
export const assetMoves = `(${[linesOf('purchase', 'l.qty + COALESCE(l.free_qty, 0)', 'l.cost'), linesOf('sale', ...sold), linesOf('feeBill', ...sold)].join(' UNION ALL ')})`

/** Returns the figures from which `worthOf` works out the value of each asset. `ids`: only these assets. */
export const assetWorths = (db: Database, ids?: readonly unknown[]) =>
  db.query<AssetWorth>(
    `SELECT i.id, i.prod_price AS card, i.revalued + COALESCE(SUM(m.worth), 0) AS held, COALESCE(SUM(m.pieces), 0) AS pieces
     FROM block_sub i LEFT JOIN ${assetMoves} m ON m.prod_id = i.id
     WHERE i.del_flag = 0 ${ids ? `AND i.id IN ${among(ids)}` : ''} GROUP BY i.id, i.prod_price, i.revalued`,
  )

/** A line of a sale. */
export interface AssetLine {
  prod_id: number
  qty: number
  /** 1: only a part of the piece is sold, with the value `part_wdv`. */
  part?: number
  part_wdv?: number
  /** The value that the line takes out of the block for each piece. */
  book_value?: number
}

/**
 * Returns the lines of a sale of assets with their `book_value`, the value of one piece in the books. Lines with the same asset and quantity as in `before`
 * keep their value. `before`: the bill's old lines. Delete these from the database before you call this. Throws a `Refusal` for deleted assets.
 */
export async function withBookValues<Line extends AssetLine>(db: Database, lines: readonly Line[], before: readonly AssetLine[]) {
  const ids = lines.map(({ prod_id }) => prod_id)
  const assets = new Map((await assetWorths(db, ids)).map(asset => [asset.id, asset]))
  return lines.map(line => {
    const asset = assets.get(line.prod_id)
    if (!asset) throw new Refusal('One of these assets no longer exists')
    const qty = line.qty
    const isPart = Number(line.part) === 1
    const kept = before.find(saved => saved.prod_id === asset.id && saved.part !== 1 && saved.qty === qty)?.book_value
    const worth = isPart ? qty * (Number(line.part_wdv) || 0) : kept ? qty * kept : worthOf(asset, qty)
    asset.held -= worth
    if (!isPart) asset.pieces -= qty
    return { ...line, book_value: qty > 0 ? worth / qty : 0 }
  })
}

/**
 * Returns the correction, to be saved as an asset's `revalued`, by which each piece has the value `card` that was typed on the asset's card. With 0 typed,
 * pieces have the value that was paid. `revalued`: the correction until now.
 */
export const revaluedTo = (card: number, revalued: number, { held, pieces }: AssetWorth) =>
  card > 0 || pieces <= 0 ? roundMoney(revalued + card * pieces - held) : 0

interface Changed {
  trade: Trade
  /** The bill's id. */
  id: number
  /** The first day on which the change counts. */
  day: Day
  /** The ids of the assets on the bill, before and after the change. */
  assets: readonly number[]
}

/**
 * Runs `work`, which saves or deletes a bill of fixed assets. This may change the value of assets that are all sold already. Then the last sale of the asset
 * gets the difference, unless its year is closed.
 */
export async function followAssets(db: Database, { trade, id, day, assets }: Changed, work: () => Promise<unknown>) {
  const before = new Map((await assetWorths(db, assets)).map(asset => [asset.id, asset]))
  await work()
  const own = await db.query<{ prod_id: number }>(`SELECT m.prod_id FROM ${assetMoves} m WHERE m.trade = ? AND m.doc = ? AND m.pieces < 0`, trade, id)
  const soldNow = new Set(own.map(({ prod_id }) => prod_id)) // it has taken what is left already
  const bought = await db.query<{ prod_id: number }>(`SELECT m.prod_id FROM ${assetMoves} m WHERE m.trade = 'purchase' AND m.prod_id IN ${among(assets)}`)
  for (const asset of await assetWorths(db, assets)) {
    const was = before.get(asset.id)
    // A piece that was brought along comes back with the value that it had, whatever the card says by now.
    const isBack = was && asset.pieces > was.pieces && !bought.some(({ prod_id }) => prod_id === asset.id)
    if (!soldNow.has(asset.id) && !isBack) await addToLastSale(db, asset.id, compareMoney(leftOver(asset), was ? leftOver(was) : 0), day)
  }
}

/** Adds `more` to the book value in the last sale of an asset. Does nothing when that sale was before the day `from`, or in a closed year. */
export async function addToLastSale(db: Database, asset: number, more: number, from: Day = '') {
  if (more === 0) return
  const [last] = await db.query<{ trade: 'sale' | 'feeBill'; doc: number; day: Day; line: number; pieces: number }>(
    `SELECT m.trade, m.doc, m.day, m.line, m.pieces FROM ${assetMoves} m WHERE m.prod_id = ? AND m.pieces < 0 AND m.day >= ?
     ORDER BY m.day DESC, m.doc DESC, m.line DESC LIMIT 1`,
    asset,
    from.slice(0, 10),
  )
  if (!last || (await lockOn(db, last.day))) return
  const add = () => db.add(trades[last.trade].lines, { id: last.line }, { book_value: more / -last.pieces })
  const [accounts] = await db.find<{ id: number }>(documents[last.trade].header, { inv_id: last.doc, del_flag: 0 })
  await (accounts ? moveAssets(db, accounts.id, add, last.trade) : add())
}
