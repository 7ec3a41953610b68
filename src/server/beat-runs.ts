// Beats on single days, called runs: those that were started, and those that schedules plan. Before a beat is changed, its past runs are written down as they
// were, so that no report of the past changes with it.

import type { DayPlan, DayRun, ScheduleRow } from '../beats/operations.ts'
import { cancelledOrder, fallsOn, rejectedClaim, summaryOf, visitState } from '../beats/rules/runs.ts'
import { among, type Database } from '../books/database.ts'
import { salesPerson } from '../organisation/rules/lists.ts'
import { addDays, type Day, eachDay, indiaTime, nearest } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import type { Request, User } from './answers.ts'

/** The user types that work beats, and those that post the money collected there. */
export const fieldUsers = [1, 2, 4, salesPerson]
export const posters = [1, 2, 3, 4]

/** Returns the present time in India: "2026-06-05 09:05:00". */
export const clock = () => indiaTime(new Date())

export interface Visit {
  id: number
  run_id: number
  cus_id: number
  /** 0 not visited, 1 in progress, 2 visited, 3 not available. */
  visit_stat: number
  check_in: string
  check_out: string | null
  notes: string
  no_order_reason: string
  start_lat: number | null
  start_lng: number | null
  start_acc: number | null
  end_lat: number | null
  end_lng: number | null
  end_acc: number | null
  /** Where the salesman says that the shop is. */
  geo_lat: number | null
  geo_lng: number | null
  /** Orders and payments, without cancelled orders and rejected claims. */
  orders: number
  order_amt: number
  payments: number
  collected: number
}
interface Kept {
  id: number
  beat_id: number
  salesman_id: number
  date: Day
  scheduled: number
  /** Empty: the run was never started. */
  started_at: string
  completed_at: string | null
  plan_stat: number
  /** The customers' ids in the order of the visits. Empty as long as the beat's own list holds, and "," when there were none. */
  customers: string
}
export interface KnownRun extends DayRun {
  plan: DayPlan | null
  /** The customers' ids in the order of the visits. Those who were visited are always among them. */
  customers: number[]
  visits: Visit[]
}

/** Which runs are read. Without `salesman` or `beat` (or 0): all. */
export interface Which {
  from: Day
  to: Day
  salesman?: number
  beat?: number
}

/** Returns the id of the salesman whose runs the user sees, 0 for everybody's. A Sales Person gets his own id, any other user the one that is `asked` for. */
export const salesmanFor = ({ id, user_type }: User, asked: unknown) => (user_type === salesPerson ? id : Number(asked) || 0)

/**
 * Returns a Map from a beat's id to the ids of its customers, in the order of the visits. Beats without customers are missing. `beat`: reads only this beat.
 */
export const customersByBeat = async (db: Database, beat?: number) => {
  const rows = await db.query<{ beat_id: number; cus_id: number }>(
    `SELECT m.beat_id, m.cus_id FROM beat_cus m JOIN cus_mas c ON c.id = m.cus_id AND c.del_flag = 0
     WHERE m.del_flag = 0${beat ? ' AND m.beat_id = ?' : ''} ORDER BY m.place, m.id`,
    ...(beat ? [beat] : []),
  )
  return new Map([...groupsOf(rows, ({ beat_id }) => beat_id)].map(([id, own]) => [id, own.map(({ cus_id }) => cus_id)]))
}

/** Returns visits, each with the number and the sum of its orders and payments. `where` and `values`: a condition in SQL, such as "v.id = ?" and 5. */
export async function visitsOf(db: Database, where: string, ...values: number[]) {
  return db.query<Visit>(
    `SELECT v.*, COALESCE(o.orders, 0) AS orders, COALESCE(o.amount, 0) AS order_amt, COALESCE(p.payments, 0) AS payments, COALESCE(p.amount, 0) AS collected
     FROM beat_visit v
     LEFT JOIN (SELECT visit_id, COUNT(*) AS orders, ROUND(SUM(grand_tot_amt), 2) AS amount FROM so_mas WHERE visit_id > 0 AND del_flag <> ${cancelledOrder} GROUP BY visit_id) o ON o.visit_id = v.id
     LEFT JOIN (SELECT visit_id, COUNT(*) AS payments, ROUND(SUM(amount), 2) AS amount FROM beat_collection WHERE del_flag = 0 AND post_stat <> ${rejectedClaim} GROUP BY visit_id) p ON p.visit_id = v.id
     WHERE v.del_flag = 0 AND ${where} ORDER BY v.check_in, v.id`,
    ...values,
  )
}

interface Line extends ScheduleRow {
  /** Runs before this day are written down already. */
  since: Day | ''
  own_salesman: number
}
const linesOf = (db: Database, beat?: number) =>
  db.query<Line>(
    `SELECT s.*, CASE s.salesman_id WHEN 0 THEN b.salesman_id ELSE s.salesman_id END AS own_salesman
     FROM beat_schedule s JOIN beat_mas b ON b.id = s.beat_id AND b.del_flag = 0 AND b.active_stat = 1
     WHERE s.del_flag = 0${beat ? ' AND s.beat_id = ?' : ''} ORDER BY s.place, s.id`,
    ...(beat ? [beat] : []),
  )

/** The runs of a period, started or only scheduled: one a day for each beat and salesman. */
async function planned(db: Database, { from, to, beat }: Which, today: Day) {
  const kept = await db.query<Kept>(
    `SELECT * FROM beat_run WHERE del_flag = 0 AND date >= ? AND date <= ?${beat ? ' AND beat_id = ?' : ''} ORDER BY date, id`,
    from,
    to,
    ...(beat ? [beat] : []),
  )
  const lines = await linesOf(db, beat)
  const known = new Map(kept.map(run => [`${run.date} ${run.beat_id} ${run.salesman_id}`, run]))
  /** Past days whose runs are written down. */
  const told = new Set(kept.flatMap(({ date, beat_id, customers }) => (customers && date < today ? `${date} ${beat_id}` : [])))
  const runs = [...kept]
  for (const date of lines.length > 0 ? eachDay(from, to) : [])
    for (const line of lines) {
      const key = `${date} ${line.beat_id} ${line.own_salesman}`
      if (known.has(key) || told.has(`${date} ${line.beat_id}`) || date < line.since || !fallsOn(line, date)) continue
      const run = { id: 0, beat_id: line.beat_id, salesman_id: line.own_salesman, date, scheduled: 1, ...unstarted }
      known.set(key, run)
      runs.push(run)
    }
  return runs
}
const unstarted = { started_at: '', completed_at: null, plan_stat: 0, customers: '' }

const idsIn = (listed: string) => listed.split(',').filter(Boolean).map(Number)

/**
 * Returns the runs of a period, sorted by day and beat. A run is a salesman's round of a beat on one day, with its customers and visits. Scheduled runs that
 * haven't started are included.
 */
export async function runsOf(db: Database, which: Which): Promise<KnownRun[]> {
  const today = clock().slice(0, 10)
  const runs = (await planned(db, which, today)).filter(({ salesman_id }) => !which.salesman || salesman_id === which.salesman)
  const beats = new Map(
    (await db.query<{ id: number; beat_name: string; area: string }>('SELECT id, beat_name, area FROM beat_mas')).map(beat => [beat.id, beat]),
  )
  const names = await userNames(db)
  const members = await customersByBeat(db, which.beat)
  const started = runs.flatMap(({ id }) => id || [])
  const visits = groupsOf(started.length > 0 ? await visitsOf(db, `v.run_id IN ${among(started)}`) : [], ({ run_id }) => run_id)

  return runs
    .map(({ id, beat_id, salesman_id, date, scheduled, started_at, completed_at, plan_stat, customers: written }): KnownRun => {
      const { beat_name = '', area = '' } = beats.get(beat_id) ?? {}
      const own = (visits.get(id) ?? []).map(visit => ({ ...visit, visit_stat: visitState(visit.visit_stat, date, today) }))
      const customers = [...new Set([...(written ? idsIn(written) : (members.get(beat_id) ?? [])), ...own.map(({ cus_id }) => cus_id)])]
      return {
        date,
        beat_id,
        beat_name,
        area,
        salesman_id,
        salesman_name: names.get(salesman_id) ?? 'Unassigned',
        cus_count: customers.length,
        scheduled: Boolean(scheduled),
        plan: started_at ? { id, plan_stat, started_at, completed_at } : null,
        summary: summaryOf(customers.length, own),
        customers,
        visits: own,
      }
    })
    .sort((one, other) => compare(one.date, other.date) || compare(one.beat_name, other.beat_name) || one.salesman_id - other.salesman_id)
}
const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)

/** Returns a Map from a user's id to his full name. Users who have left are included. */
export async function userNames(db: Database) {
  const users = await db.query<{ id: number; name: string }>("SELECT id, CONCAT(f_name, ' ', l_name) AS name FROM user_mas")
  return new Map(users.map(({ id, name }) => [id, name.trim()]))
}

/** Stores the customers of a beat's past runs. Call this before you change the beat's customers, salesman or schedule: else reports of the past change, too. */
export async function keepPastRuns(db: Database, beat: number) {
  const today = clock().slice(0, 10)
  const lines = await linesOf(db, beat)
  const [first] = lines.map(({ start_date, since }) => nearest(start_date, since, '')).sort()
  const [earliest] = await db.query<{ date: Day | null }>("SELECT MIN(date) AS date FROM beat_run WHERE beat_id = ? AND customers = '' AND del_flag = 0", beat)
  const from = [first, earliest?.date].flatMap(day => day || []).sort()[0]
  if (!from) return
  const customers = ((await customersByBeat(db, beat)).get(beat) ?? []).join() || ','
  for (const run of await planned(db, { from, to: addDays(today, -1), beat }, today)) {
    if (!run.id) await db.insert('beat_run', { ...run, id: undefined, customers })
    else if (!run.customers) await db.update('beat_run', { id: run.id }, { customers })
  }
  await db.update('beat_schedule', { beat_id: beat }, { since: today })
}

/** Adds a customer to a beat, as the last one to be visited. He mustn't be on the beat yet. Runs before today don't change. */
export async function addToBeat(db: Database, beat: number, cus_id: number) {
  await keepPastRuns(db, beat)
  const [last] = await db.query<{ place: number | null }>('SELECT MAX(place) AS place FROM beat_cus WHERE beat_id = ?', beat)
  await db.insert('beat_cus', { beat_id: beat, cus_id, place: (last?.place ?? -1) + 1 })
}

/** Returns the position in a request, with its accuracy `acc`. Null when the request has none. Throws a `Refusal` for coordinates that can't exist. */
export const placeIn = ({ lat, lng, acc }: Request) => {
  if (lat == null || lng == null) return null
  const point = { lat: Number(lat), lng: Number(lng), acc: acc == null ? null : Number(acc) }
  if (!(Math.abs(point.lat) <= 90 && Math.abs(point.lng) <= 180)) throw new Refusal('This is no place on earth')
  return point
}
/** Returns a position as columns of a run or a visit, for its start or its end. Without a position there are no columns. */
export const positionColumns = (moment: 'start' | 'end', point: ReturnType<typeof placeIn>) =>
  point ? { [`${moment}_lat`]: point.lat, [`${moment}_lng`]: point.lng, [`${moment}_acc`]: point.acc } : {}

/** Returns a visit with its salesman, beat and day. Throws a `Refusal` when the visit doesn't exist. A Sales Person gets only his own visits. */
export async function visitFor(db: Database, { id: me, user_type }: User, id: unknown) {
  const [visit] = await db.query<Visit & { salesman_id: number; beat_id: number; date: Day }>(
    `SELECT v.*, r.salesman_id, r.beat_id, r.date FROM beat_visit v JOIN beat_run r ON r.id = v.run_id WHERE v.id = ? AND v.del_flag = 0`,
    Number(id) || 0,
  )
  if (!visit || (user_type === salesPerson && visit.salesman_id !== me)) throw new Refusal('This visit no longer exists')
  return visit
}
/** Returns a visit to which orders, payments, photos and requests can still be added. Throws a `Refusal` when the visit is over, or the user may not see it. */
export async function openVisitFor(db: Database, user: User, id: unknown) {
  const visit = await visitFor(db, user, id)
  if (visit.visit_stat !== 1) throw new Refusal('This visit is over. Re-open it first.')
  return visit
}
