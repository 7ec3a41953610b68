// What a fixed asset stands for in the books: what was paid for it, without what its sales took out of its block. Pieces that were never bought here are
// worth what its card says. When its amount is typed anew, that is what each piece there is worth from then on.
import type { Day } from '../toolkit/rules/calendar.ts'
import { compareMoney, toPaise } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { moveAssets } from './balances.ts'
import { among, type Database } from './database.ts'
import { documents, type Trade, trades } from './documents.ts'
import { lockOn } from './years.ts'

export interface AssetWorth {
  id: number
  /** What its card says of one piece. */
  card: number
  /** What the books hold for the pieces that were bought, and what parts of others took out. */
  held: number
  /** Below 0: more were sold than were bought here. */
  pieces: number
}

/** What so many pieces stand for. */
export function worthOf({ card, held, pieces }: Omit<AssetWorth, 'id'>, qty = 1) {
  const bought = pieces > 0 && qty <= pieces
  return Math.max(toPaise(bought ? (held * qty) / pieces : held + card * (qty - pieces)), 0)
}

/** What is held though no piece of it is there. */
const leftOver = ({ card, held, pieces }: AssetWorth) => (pieces > 0 ? 0 : held - card * pieces)

/** Few bills are about assets: CROSS makes SQLite begin with these, and not with all lines of all bills. */
const linesOf = (trade: Trade, pieces: string, worth: string) => {
  const { bill, lines, type } = trades[trade]
  return `SELECT '${trade}' AS trade, b.id AS doc, b.inv_date AS day, l.id AS line, l.prod_id, ${pieces} AS pieces, ${worth} AS worth
    FROM ${bill} b CROSS JOIN ${lines} l ON l.bill_mas_id = b.id AND l.del_flag = 0 WHERE b.${type} = 1 AND b.del_flag = 0`
}
const sold = ['CASE l.part WHEN 1 THEN 0 ELSE -l.qty END', '-l.qty * l.book_value'] as const
/** What has come to assets and gone from them, line by line. */
export const assetMoves = `(${[linesOf('purchase', 'l.qty + COALESCE(l.free_qty, 0)', 'l.tot_price'), linesOf('sale', ...sold), linesOf('feeBill', ...sold)].join(' UNION ALL ')})`

/** All assets, or some of them. */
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
  /** 1: only a part of it, which stands for `part_wdv`. */
  part?: number
  part_wdv?: number
  /** What it takes out of the block for each piece. */
  book_value?: number
}

/** Lines with what they take out. Those that were saved before keep it, whatever their assets are said to be worth by now. */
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

/** What `revalued` becomes when an amount is typed on its card. Without one, its pieces stand for what was paid. */
export const revaluedTo = (card: number, revalued: number, { held, pieces }: AssetWorth) =>
  card > 0 || pieces <= 0 ? toPaise(revalued + card * pieces - held) : 0

interface Changed {
  trade: Trade
  id: number
  /** From when on it counts. */
  day: Day
  assets: readonly number[]
}

/**
 * Corrects what was bought or sold of assets. Who has sold the last piece since then has sold what was left: that sale takes the difference, unless its
 * year is closed.
 */
export async function followAssets(db: Database, { trade, id, day, assets }: Changed, work: () => Promise<unknown>) {
  const before = new Map((await assetWorths(db, assets)).map(asset => [asset.id, leftOver(asset)]))
  await work()
  const own = await db.query<{ prod_id: number }>(`SELECT m.prod_id FROM ${assetMoves} m WHERE m.trade = ? AND m.doc = ? AND m.pieces < 0`, trade, id)
  const soldNow = new Set(own.map(({ prod_id }) => prod_id)) // it has taken what is left already
  for (const asset of await assetWorths(db, assets))
    if (!soldNow.has(asset.id)) await addToLastSale(db, asset.id, compareMoney(leftOver(asset), before.get(asset.id) ?? 0), day)
}

/** What is left of an asset in its block though all of it was sold goes with its last sale, when there is one from that day on. */
export async function addToLastSale(db: Database, asset: number, more: number, from: Day = '') {
  if (more === 0) return
  const [last] = await db.query<{ trade: 'sale' | 'feeBill'; doc: number; day: Day; line: number; pieces: number }>(
    `SELECT m.trade, m.doc, m.day, m.line, m.pieces FROM ${assetMoves} m WHERE m.prod_id = ? AND m.pieces < 0 AND m.day >= ?
     ORDER BY m.day DESC, m.doc DESC, m.line DESC LIMIT 1`,
    asset,
    from,
  )
  if (!last || (await lockOn(db, last.day))) return
  const add = () => db.add(trades[last.trade].lines, { id: last.line }, { book_value: more / -last.pieces })
  const [accounts] = await db.find<{ id: number }>(documents[last.trade].header, { inv_id: last.doc, del_flag: 0 })
  await (accounts ? moveAssets(db, accounts.id, add, last.trade) : add())
}
