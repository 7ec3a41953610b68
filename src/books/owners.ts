// The owners of the business: how they share the profit, from which year on, and what each of them has in it.
import { addDays, type Day } from '../toolkit/rules/calendar.ts'
import { roundMoney } from '../toolkit/rules/inr.ts'
import { type Database, dayPart } from './database.ts'
import { besideHeads, CAPITAL, invested } from './documents.ts'
import { rescaled } from './shares.ts'
import type { Span } from './statements.ts'
import { endOf, stockMoves } from './stock.ts'
import { activeYear, type Year } from './years.ts'

/** Per cent of the profit, by the ids of the active owners. */
export type Shares = ReadonlyMap<number, number>

/** How the profit was shared up to a day, since the day of the division before. */
interface Division {
  before: Day
  shares: Shares
}
const STILL = '9999-12-31'

/** Returns how the profit was shared, the oldest division first. The present one is kept with the owners themselves. */
async function divisions(db: Database): Promise<Division[]> {
  const rows = await db.query<{ before_day: Day; owner: number; invest_perc: number }>(
    `SELECT before_day, investor_id AS owner, invest_perc FROM investor_share WHERE del_flag = 0
     UNION ALL SELECT '${STILL}', id, invest_perc FROM investor_mas WHERE del_flag = 0 AND inactive = 0 ORDER BY before_day, owner`,
  )
  const days = new Set([...rows.map(({ before_day }) => before_day), STILL])
  return [...days].map(before => ({
    before,
    shares: new Map(rows.flatMap(({ before_day, owner, invest_perc }) => (before_day === before ? [[owner, invest_perc]] : []))),
  }))
}

/** The division of the active year, and those of later ones. */
async function divisionsNow(db: Database) {
  const { from_dt } = await activeYear(db)
  return (await divisions(db)).filter(({ before }) => before > from_dt) as [Division, ...Division[]]
}
/** Returns the shares of the active year's profit, in per cent, by the ids of the owners. */
export const sharesNow = async (db: Database) => (await divisionsNow(db))[0].shares

/** Returns the ids and names of the owners who share the profit of the active year. */
export async function activeOwners(db: Database) {
  const shares = await sharesNow(db)
  const owners = await db.query<{ id: number; investor_name: string }>('SELECT id, investor_name FROM investor_mas WHERE del_flag = 0 ORDER BY id')
  return owners.filter(({ id }) => shares.has(id))
}

/** True when an owner has a share of the profit in a year after the active one. There are such years when an earlier one was made active again. */
export const hasLaterShare = async (db: Database, owner: number) => (await divisionsNow(db)).slice(1).some(({ shares }) => Number(shares.get(owner)) > 0)

/** Returns the financial years in which anything was entered, the oldest first. */
export const begunYears = (db: Database): Promise<Year[]> =>
  db.query<Year>(
    `SELECT y.* FROM fy_mas y WHERE y.del_flag = 0 AND (y.id IN (SELECT fy FROM per_mas_trans WHERE del_flag = 0)
       OR EXISTS (SELECT 1 FROM ${stockMoves} m WHERE m.moment >= y.from_dt AND m.moment <= y.to_dt)) ORDER BY y.from_dt`,
  )

/** Saves how the owners share the profit from the active year on. Earlier years keep their shares. Later years keep them if they already have entries. */
export async function saveShares(db: Database, shares: Shares) {
  const { from_dt } = await activeYear(db)
  const all = await divisions(db)
  const now = all.find(({ before }) => before > from_dt)!
  if (now.shares.size === shares.size && [...shares].every(([owner, share]) => now.shares.get(owner) === share)) return
  const keep = async (before_day: Day, kept: Shares) => {
    await db.remove('investor_share', { before_day })
    for (const [investor_id, invest_perc] of kept) await db.insert('investor_share', { before_day, investor_id, invest_perc })
  }
  const begun = await begunYears(db)
  const next = begun.find(year => year.from_dt > from_dt)?.from_dt ?? STILL
  if (next < now.before) await keep(next, shares)
  else if (now.before < STILL) await keep(now.before, shares)
  else await keepStill(db, shares)
  // Before there were owners nobody had the profit: it is theirs too.
  const isKept = all.some(({ before }) => before === from_dt)
  if (!isKept && now.shares.size > 0 && begun.some(year => year.from_dt < from_dt)) await keep(from_dt, now.shares)
}

async function keepStill(db: Database, shares: Shares) {
  for (const { id, invest_perc, inactive } of await db.find('investor_mas', { del_flag: 0 })) {
    const held = { invest_perc: shares.get(id) ?? 0, inactive: shares.has(id) ? 0 : 1 }
    if (held.invest_perc !== invest_perc || held.inactive !== inactive) await db.update('investor_mas', { id }, held)
  }
}

/** Returns the value of the opening stock that was entered in a period. */
export async function openingStockValue(db: Database, { from = '', to }: Span) {
  const [sum] = await db.query<{ value: number }>(
    `SELECT COALESCE(SUM(qty * cost), 0) AS value FROM ${stockMoves} m WHERE kind = 'opening' AND moment >= ? AND moment < ?`,
    from,
    endOf(to),
  )
  return roundMoney(sum!.value)
}

/** Returns what owners have brought into their capital in a period, less what they took out. Goods and profits don't count. */
export const capitalPutIn = (db: Database, span: Span) => capitalPosted(db, span)

/** Returns what the openings of other ledgers, such as banks and loans, have put on the owners' capital in a period. */
const capitalByOpenings = (db: Database, span: Span) =>
  capitalPosted(db, span, `AND kind <> 'withdrawal' AND NOT (kind = 'investment' AND doc IN (SELECT id FROM invest_mas WHERE invest_type = ${CAPITAL}))`)

async function capitalPosted(db: Database, { from = '', to }: Span, which = '') {
  const [sum] = await db.query<{ amount: number }>(
    `SELECT COALESCE(SUM(amount), 0) AS amount FROM ${besideHeads} p WHERE ledger = 'investment' AND ledger_id = ${CAPITAL} AND day BETWEEN ? AND ? ${which}`,
    from,
    to,
  )
  return roundMoney(sum!.amount)
}

/** The opening capital of a year in which owners have entered what each had. Their names divide it then, and not the shares. */
export interface OpenedCapital {
  from: Day
  to: Day
  owners: { investor_name: string; invest_date: Day; opening_amt: number }[]
  /** The value of the opening stock. */
  goods: number
  /** What all openings together have beyond what the owners have entered. */
  difference: number
}
/** Returns the opening capital that owners have entered, in a row for each financial year. Years without such capital have no row. */
export async function openedCapital(db: Database, { from = '', to }: Span): Promise<OpenedCapital[]> {
  const rows = await db.query<OpenedCapital['owners'][number]>(
    `SELECT investor_name, invest_date, opening_amt FROM invest_mas WHERE invest_type = ${CAPITAL} AND opening_amt > 0 AND del_flag = 0 ORDER BY id`,
  )
  if (rows.length === 0) return []
  const found = []
  for (const { from_dt, to_dt } of await db.query<Year>('SELECT * FROM fy_mas WHERE del_flag = 0 AND from_dt <= ? AND to_dt >= ? ORDER BY from_dt', to, from)) {
    if (!rows.some(({ invest_date }) => invest_date >= from_dt && invest_date <= to_dt)) continue
    const part = { from: from_dt > from ? from_dt : from, to: to_dt < to ? to_dt : to }
    const owners = rows.filter(({ invest_date }) => invest_date >= part.from && invest_date <= part.to)
    const goods = await openingStockValue(db, part)
    const named = owners.reduce((sum, { opening_amt }) => sum + opening_amt, 0)
    found.push({ ...part, owners, goods, difference: roundMoney((await capitalByOpenings(db, part)) + goods - named) })
  }
  return found
}

/** SQL for what owners have brought and taken out. A withdrawal is that of the owner whose capital it came from, or whom it names. */
const named = `(SELECT m.investor_id AS owner, ${dayPart('m.invest_date')} AS day, ${invested('m')} AS amount FROM invest_mas m WHERE m.invest_type = ${CAPITAL} AND m.del_flag = 0
  UNION ALL SELECT COALESCE(m.investor_id, i.id), ${dayPart('w.withdraw_date')}, -w.amt FROM withdrawal_mas w LEFT JOIN invest_mas m ON m.id = w.invest_own_id
  LEFT JOIN investor_mas i ON w.invest_own_id = 0 AND LOWER(i.investor_name) = LOWER(TRIM(w.owner_name)) AND i.del_flag = 0
  WHERE w.invest_withdrawal_id = ${CAPITAL} AND w.del_flag = 0)`

export const DIFFERENCE = 'Difference in opening balances'

/**
 * Divides the `capital` at the end of the day `to` among the owners. Each has what he brought in, less what he took out, and his share of the profits. A last
 * row may have the difference in opening balances. `capitalOn`: returns the whole capital at the end of an earlier day.
 */
export async function ownersParts(db: Database, capital: number, to: Day, capitalOn: (day: Day) => Promise<number>): Promise<[name: string, amount: number][]> {
  const owners = await db.query<{ id: number; investor_name: string }>('SELECT id, investor_name FROM investor_mas ORDER BY id')
  const own = await db.query<{ owner: number; day: Day; amount: number }>(
    `SELECT owner, day, SUM(amount) AS amount FROM ${named} n WHERE owner IN (SELECT id FROM investor_mas) AND day <= ? GROUP BY owner, day`,
    to,
  )
  const opened = await openedCapital(db, { to })
  const parts = new Map<number, number>()
  const give = (owner: number, amount: number) => parts.set(owner, roundMoney((parts.get(owner) ?? 0) + amount))
  for (const { owner, amount } of own) give(owner, amount)
  let [from, before, active]: [Day, number, Shares] = ['', 0, new Map()]
  for (const { before: end, shares } of await divisions(db)) {
    const until = end > to ? capital : await capitalOn(addDays(end, -1))
    const isIn = (day: Day) => day >= from && day < end
    const withName = own.reduce((sum, { day, amount }) => sum + (isIn(day) ? amount : 0), 0)
    const undivided = opened.reduce((sum, year) => sum + (isIn(year.from) ? year.difference : 0), 0)
    const divided = rescaled([...shares.values()], roundMoney(until - before - withName - undivided))
    for (const [place, owner] of [...shares.keys()].entries()) give(owner, divided[place]!)
    active = shares
    if (end > to) break
    ;[from, before] = [end, until]
  }
  const difference = roundMoney(opened.reduce((sum, year) => sum + year.difference, 0))
  const told = owners.flatMap(({ id, investor_name }): [string, number][] => (active.has(id) || parts.get(id) ? [[investor_name, parts.get(id) ?? 0]] : []))
  return difference ? [...told, [DIFFERENCE, difference]] : told
}
