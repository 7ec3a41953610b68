// Works out which lines of the statement and which entries of the books are matched, and suggests matches.
import { groupsOf } from '../../toolkit/rules/groups.ts'
import { compareMoney, roundMoney, sumOf } from '../../toolkit/rules/inr.ts'
import type { Entry } from './entries.ts'
import { type Allocation, referenceToSave, type State, type StatementLine, type Store, stateOf } from './store.ts'

export interface LineNow extends StatementLine {
  allocated: number
  remaining: number
  state: State
  /** How much of its matches is gone, because their vouchers were corrected or deleted. */
  lost: number
}

export type MatchProgress = ReturnType<typeof matchProgress>

const keyed = new WeakMap<readonly Entry[], ReadonlyMap<string, Entry>>()
/** Returns the entries by key. The map is made once for each list: a year of a busy shop has tens of thousands, and each match needs it. */
function byTheirKeys(entries: readonly Entry[]) {
  const known = keyed.get(entries) ?? new Map(entries.map(entry => [entry.key, entry]))
  keyed.set(entries, known)
  return known
}

/**
 * Returns the bank's `lines`, each with how much of it is matched. `matchedAmount` and `openAmount` return how much of an entry is matched or open. With
 * `entries`, the matches of an entry never count for more than the entry's amount.
 */
export function matchProgress({ lines, allocations }: Store, entries?: readonly Entry[]) {
  const known = entries && byTheirKeys(entries)
  const byLine = new Map<string, number>()
  const byKey = new Map<string, number>()
  const lost = new Map<string, number>()
  const counted = new Map<string, number>()
  const add = (sums: Map<string, number>, of: string, amount: number) => void sums.set(of, roundMoney((sums.get(of) ?? 0) + amount))
  for (const { id, lineId, key, amount } of allocations) {
    const room = known ? roundMoney((known.get(key)?.amount ?? 0) - (byKey.get(key) ?? 0)) : amount
    const counts = Math.max(Math.min(amount, room), 0)
    counted.set(id, counts)
    add(byLine, lineId, counts)
    add(byKey, key, counts)
    if (compareMoney(amount, counts) > 0) add(lost, lineId, amount - counts)
  }
  return {
    lines: lines.map((line): LineNow => {
      const allocated = byLine.get(line.id) ?? 0
      const remaining = Math.max(roundMoney(line.amount - allocated), 0)
      return { ...line, allocated, remaining, state: stateOf(line.amount, allocated), lost: lost.get(line.id) ?? 0 }
    }),
    /** Returns how much of a match still counts. */
    countedAmount: ({ id }: Allocation) => counted.get(id) ?? 0,
    /** Returns how much of an entry is matched. */
    matchedAmount: (key: string) => byKey.get(key) ?? 0,
    /** Returns how much of an entry is still open. */
    openAmount: ({ key, amount }: Entry) => Math.max(roundMoney(amount - (byKey.get(key) ?? 0)), 0),
    /** Undefined when no `entries` were given, or none has the key. */
    entryByKey: (key: string) => known?.get(key),
  }
}

/** Returns the entries that the server doesn't call matched: first those with a reference, then the others. */
const open = (entries: readonly Entry[]) =>
  (['partial', 'unmatched'] as const).flatMap(bucket => entries.filter(entry => entry.bucket === bucket && entry.amount > 0))

export interface Candidate {
  entry: Entry
  pending: number
  /** True when the entry is on the line's side of the account. */
  isSameSide: boolean
}

/**
 * Returns the entries that a bank line can be matched with, each with its open amount. Entries on the same side and with the same amount come first. A line that
 * an add-on has saved without a type takes both sides.
 */
export function candidatesFor({ type, remaining }: LineNow, entries: readonly Entry[], { openAmount }: MatchProgress): Candidate[] {
  const rank = ({ isSameSide, pending }: Candidate) => (isSameSide ? 0 : 2) + (compareMoney(pending, remaining) === 0 ? 0 : 1)
  return open(entries)
    .map(entry => ({ entry, pending: openAmount(entry), isSameSide: !type || entry.dir === type }))
    .filter(({ pending }) => pending > 0)
    .sort((one, other) => rank(one) - rank(other))
}

export interface Pick {
  entry: Entry
  amount: number
}

/** Returns how much of one more entry fits a bank line beside the `picks`: at most `pending`, which is still open on the entry, and never below 0. */
export const fitting = ({ remaining }: LineNow, pending: number, picks: readonly Pick[]) =>
  Math.max(Math.min(pending, roundMoney(remaining - sumOf(picks.map(({ amount }) => amount)))), 0)

/** Returns the id of a new match. */
export const matchId = (now: Date) => `A${now.getTime().toString(36)}${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`

/** A new match. `own` is the entry's own reference, which is sent to the server but not kept. */
export type Match = Allocation & { own?: string }

/**
 * Returns a new match of a bank line with an amount of an entry. The match isn't saved yet. `source` is "auto" only for a match that the server knows already.
 */
export const newMatch = (line: StatementLine, { entry, amount }: Pick, source: Allocation['source'], now: Date): Match => ({
  id: matchId(now),
  lineId: line.id,
  key: entry.key,
  type: entry.type,
  sysId: entry.id,
  parts: entry.parts,
  label: entry.label,
  sysAmount: entry.amount,
  sysDate: entry.date,
  dir: entry.dir,
  amount: roundMoney(amount),
  ref: line.ref,
  bankDate: line.date,
  lineType: line.type,
  lineAmount: line.amount,
  lineDesc: line.desc,
  source,
  synced: source === 'auto',
  createdAt: now.toISOString(),
  own: entry.ref,
})

/**
 * Changes `bucket` and `ref` of the entries with these keys, after a change of their matches. `store` must have the new matches. `matchProgress` must have been
 * called with `entries`.
 */
export function updateEntries(keys: Iterable<string>, store: Store, { entryByKey }: MatchProgress) {
  for (const key of keys) {
    const known = entryByKey(key)
    if (!known) continue
    const isTold = store.allocations.some(allocation => allocation.key === key && allocation.synced)
    if (isTold) known.ref = referenceToSave(store, key, known.ref)
    known.bucket = isTold ? 'matched' : known.ref ? 'partial' : 'unmatched'
  }
}

/** Returns the matches that the server knows and this PC lacks, as pairs: an open bank line, and the entry with the same reference and amount. */
export function matchesToRestore(entries: readonly Entry[], { lines, matchedAmount }: MatchProgress): [LineNow, Pick][] {
  const keyOf = ({ ref, amount }: { ref: string; amount: number }) => `${amount} ${ref.trim()}` // add-ons may have written the line
  const free: ReadonlyMap<string, Entry[]> = groupsOf(
    entries.filter(({ bucket, key }) => bucket === 'matched' && matchedAmount(key) <= 0),
    keyOf,
  )
  const found = new Map<LineNow, Pick>()
  // A payment that the bank has sent back is on two lines with one reference: the line on the entry's own side comes first.
  for (const isSameSide of [true, false])
    for (const line of lines) {
      const alike = line.state === 'open' && line.ref.trim() && !found.has(line) ? free.get(keyOf(line)) : undefined
      const place = alike?.findIndex(({ dir }) => (dir === line.type) === isSameSide) ?? -1
      if (place >= 0) found.set(line, { entry: alike!.splice(place, 1)[0]!, amount: line.amount })
    }
  return [...found]
}

/** A suggested match. `score` 3: reference and amount agree, 2: amount and date, 1: only the amount. */
export interface Suggestion {
  line: LineNow
  entry: Entry
  score: 1 | 2 | 3
}
const NEAR_DAYS = 3

const plain = (ref: string) => ref.trim().toLowerCase()
const isAgreed = (one: string, other: string) => one !== '' && other !== '' && (one.includes(other) || other.includes(one))
const timeOf = (day: string | null) => (day ? Date.parse(day.slice(0, 10)) : Number.POSITIVE_INFINITY)

/**
 * Returns suggested matches for open bank lines. Line and entry have the same amount and side. Where several entries fit, one must have the same reference, or
 * be the only one with a near date. Otherwise nothing is suggested.
 */
export function suggestionsFor(entries: readonly Entry[], { lines, openAmount }: MatchProgress): Suggestion[] {
  const byAmount = new Map<string, { entry: Entry; ref: string; time: number }[]>()
  const place = (dir: string, amount: number) => `${dir} ${amount.toFixed(2)}`
  for (const entry of open(entries)) {
    const left = openAmount(entry)
    if (left <= 0) continue
    const at = place(entry.dir, left)
    const fit = { entry, ref: plain(entry.ref), time: timeOf(entry.date) }
    const alike = byAmount.get(at)
    if (alike) alike.push(fit)
    else byAmount.set(at, [fit])
  }
  return lines.flatMap((line): Suggestion[] => {
    const fits = line.state === 'open' ? byAmount.get(place(line.type, line.amount)) : undefined
    if (!fits?.length) return []
    const [ref, time] = [plain(line.ref), timeOf(line.date)]
    let best = { at: -1, score: 0, days: 0 }
    let next = 0
    for (const [at, fit] of fits.entries()) {
      const days = Number.isFinite(time) ? Math.abs(time - fit.time) / 86_400_000 : Number.POSITIVE_INFINITY
      const score = isAgreed(ref, fit.ref) ? 3 : days <= NEAR_DAYS ? 2 : 1
      if (score > best.score || (score === best.score && days < best.days)) {
        next = best.score
        best = { at, score, days }
      } else if (score > next) next = score
    }
    if (best.score < 3 && (best.score === 1 ? next > 0 : next === best.score)) return []
    const [fit] = fits.splice(best.at, 1)
    return [{ line, entry: fit!.entry, score: best.score as Suggestion['score'] }]
  })
}
