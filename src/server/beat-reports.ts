// Reports on the visits of a period. Each of them adds up the same runs.
import type { BeatSums, MissedRow, Point, SalesmanSums, VisitCard, VisitRow } from '../beats/operations.ts'
import { seenFrom } from '../beats/rules/places.ts'
import { clockOf, countsMissed, payModes, progress, totalOf } from '../beats/rules/runs.ts'
import { among, type Database } from '../books/database.ts'
import { salesPerson } from '../organisation/rules/lists.ts'
import { addDays, type Day } from '../toolkit/rules/calendar.ts'
import { groupsOf } from '../toolkit/rules/groups.ts'
import { done, type Request, refuse, type Subsystem, type User } from './answers.ts'
import { clock, type KnownRun, runsOf, salesmanFor, type Visit } from './beat-runs.ts'
import { factsOf, placesOf } from './beats.ts'

interface Known {
  cus_name: string
  cus_city: string
  cus_phone: string
}

const minutesOf = ({ check_in, check_out }: Visit) =>
  check_out ? Math.max(Math.round((Date.parse(`${check_out.replace(' ', 'T')}Z`) - Date.parse(`${check_in.replace(' ', 'T')}Z`)) / 60_000), 0) : null
const found = (lat: number | null, lng: number | null, acc: number | null) => (lat === null || lng === null ? null : { lat, lng, acc })

async function partiesOf(db: Database, ids: readonly number[]) {
  const rows = await db.query<Known & { id: number }>(`SELECT id, cus_name, cus_city, cus_phone FROM cus_mas WHERE id IN ${among(ids)}`)
  return new Map(rows.map(({ id, ...party }) => [id, party]))
}

/** Adds up runs by `keyOf`: those of a beat by one salesman, or all of a salesman. */
function grouped(runs: readonly KnownRun[], keyOf: (run: KnownRun) => string) {
  return [...groupsOf(runs, keyOf).values()].map(own => {
    const { total, visited, orders, order_amt, collected, ...more } = totalOf(own.map(({ summary }) => summary))
    return {
      own,
      first: own[0],
      sums: { salesman_name: own[0].salesman_name, runs: own.length, customers: total, visited, orders, order_amt, collected },
      more,
    }
  })
}
const missedIn = (run: KnownRun, today: Day) => (countsMissed(run.date, run.plan, today) ? run.summary.pending : 0)

const visitRow = (run: KnownRun, visit: Visit, party: Known, shop: Point | undefined): VisitRow => {
  const [start, end] = [found(visit.start_lat, visit.start_lng, visit.start_acc), found(visit.end_lat, visit.end_lng, visit.end_acc)]
  return {
    visit_date: run.date,
    ...party,
    beat_name: run.beat_name,
    salesman_name: run.salesman_name,
    visit_stat: visit.visit_stat,
    check_in: clockOf(visit.check_in),
    check_out: clockOf(visit.check_out),
    minutes: minutesOf(visit),
    start_loc: start && seenFrom(shop, start),
    end_loc: end && seenFrom(shop, end),
    order_amt: visit.order_amt,
    collected: visit.collected,
    no_order_reason: visit.no_order_reason,
  }
}

/** Returns a function that gives the rows of a visit, such as its orders, by the visit's id. `select`: columns and table in SQL. */
async function byVisit<Row extends object>(db: Database, ids: readonly number[], select: string, more = '') {
  const rows = await db.query<Row & { visit_id: number }>(`SELECT t.visit_id, ${select} WHERE t.visit_id IN ${among(ids)} ${more} ORDER BY t.id`)
  const all = groupsOf(rows, ({ visit_id }) => visit_id)
  return (id: number) => (all.get(id) ?? []).map(({ visit_id: _id, ...row }) => row as unknown as Row)
}

async function visitsIn(db: Database, runs: readonly KnownRun[], cus_id: number) {
  const all = runs.flatMap(run => run.visits.filter(visit => !cus_id || visit.cus_id === cus_id).map(visit => ({ run, visit })))
  const customers = [...new Set(all.map(({ visit }) => visit.cus_id))]
  const [parties, shops] = [await partiesOf(db, customers), await placesOf(db, customers)]
  return all.map(({ run, visit }) => {
    const at = shops.get(visit.cus_id)
    const shop = at && { lat: at.lat, lng: at.lng }
    return { visit, shop, row: visitRow(run, visit, parties.get(visit.cus_id)!, shop) }
  })
}

type Kinds = Record<string, (db: Database, runs: readonly KnownRun[], cus_id: number) => Promise<object[]>>
const kinds: Kinds = {
  async beatSales(_db, runs) {
    return grouped(runs, ({ beat_id, salesman_id }) => `${beat_id} ${salesman_id}`).map(
      ({ first, sums }): BeatSums => ({ beat_name: first.beat_name, area: first.area, ...sums }),
    )
  },
  async salesman(_db, runs) {
    const today = clock().slice(0, 10)
    return grouped(runs, ({ salesman_id }) => String(salesman_id)).map(({ own, sums, more }): SalesmanSums => {
      const minutes = own.flatMap(({ visits }) => visits).reduce((sum, visit) => sum + (minutesOf(visit) ?? 0), 0)
      const missed = own.reduce((sum, run) => sum + missedIn(run, today), 0)
      const coverage = progress({ ...sums, ...more, total: sums.customers, payments: 0 })
      return { ...sums, not_available: more.not_available, missed, coverage, minutes }
    })
  },
  async visits(db, runs, cus_id) {
    return (await visitsIn(db, runs, cus_id)).map(({ row }) => row)
  },
  async missed(db, runs) {
    const today = clock().slice(0, 10)
    const all = runs
      .filter(run => missedIn(run, today) > 0)
      .flatMap(run => {
        const seen = new Set(run.visits.map(({ cus_id }) => cus_id))
        return run.customers.flatMap(cus_id => (seen.has(cus_id) ? [] : { run, cus_id }))
      })
    const customers = [...new Set(all.map(({ cus_id }) => cus_id))]
    const [parties, facts] = [await partiesOf(db, customers), await factsOf(db, customers, addDays(today, 1))]
    return all.map(({ run, cus_id }): MissedRow => {
      const { outstanding, last_visit } = facts(cus_id)
      return { date: run.date, beat_name: run.beat_name, salesman_name: run.salesman_name, ...parties.get(cus_id)!, outstanding, last_visit }
    })
  },
  async visitSummary(db, runs, cus_id) {
    const all = await visitsIn(db, runs, cus_id)
    const ids = all.map(({ visit }) => visit.id)
    const orders = await byVisit<VisitCard['orders'][number]>(db, ids, 't.inv_num AS so_num, t.grand_tot_amt AS amount, t.del_flag FROM so_mas t')
    const live = 'AND t.del_flag = 0'
    const collections = await byVisit<{ pay_mode: number } & VisitCard['collections'][number]>(
      db,
      ids,
      't.pay_mode, t.amount, t.ref_no, t.post_stat FROM beat_collection t',
      live,
    )
    const returns = await byVisit<VisitCard['returns'][number]>(
      db,
      ids,
      't.inv_ref, t.ret_stat, t.remarks, (SELECT COUNT(*) FROM beat_return_det d WHERE d.return_id = t.id) AS "lines" FROM beat_return t',
      live,
    )
    const photos = await byVisit<VisitCard['photos'][number]>(db, ids, 't.id, t.caption, t.at FROM beat_photo t', live)
    return all.map(
      ({ visit, shop, row }): VisitCard => ({
        ...row,
        shop_loc: shop ?? null,
        notes: visit.notes,
        orders: orders(visit.id),
        returns: returns(visit.id),
        collections: collections(visit.id).map(({ pay_mode, ...claim }) => ({ ...claim, mode: payModes[pay_mode] ?? '' })),
        photos: photos(visit.id).map(photo => ({ ...photo, at: clockOf(photo.at) })),
      }),
    )
  },
}

async function report(db: Database, user: User, { kind, from, to, salesman_id, beat_id, cus_id }: Request) {
  const isOwn = user.user_type === salesPerson
  if (!Object.hasOwn(kinds, kind) || (isOwn && kind === 'visitSummary')) return refuse('You are not allowed to see this report', 403)
  const today = clock().slice(0, 10)
  // Runs that are planned for later days would count as missed.
  const runs = await runsOf(db, { from, to: to > today ? today : to, salesman: salesmanFor(user, salesman_id), beat: Number(beat_id) || undefined })
  return done(await kinds[kind]!(db, runs, isOwn ? 0 : Number(cus_id) || 0))
}

export const beatReports: Subsystem = {
  tables: {},
  answers: { beatReport_desk: (request, { db, user }) => report(db, user, request) },
}
