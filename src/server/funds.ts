// Reserve funds, and the amounts that are set aside in them. Nothing else in the books counts these.
import type { Database } from '../books/database.ts'
import { needChangeable, needOpenYear } from '../books/years.ts'
import type { Day } from '../toolkit/rules/calendar.ts'
import { sumOf } from '../toolkit/rules/inr.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { collection } from './collection.ts'
import { columns } from './tables.ts'

const funds = collection('reserve_fund_mas', 'fund_name')
/**
 * Trims first, so a name of spaces alone is refused like a missing one.
 */
function nameOf(typed: unknown) {
  const name = String(typed ?? '').trim()
  if (!name) throw new Refusal('Reserve Fund Name cannot be empty.')
  return name
}

interface Entry {
  id: number
  fund_date: Day
  fund_id: number
  fund_amt: number
}

/**
 * `which` becomes part of the SQL text, so it must be a constant of this code; what a request
 * sends goes into `values`, which are bound. The LEFT JOIN keeps an entry whose fund has been
 * deleted, with null as its `fund_name`.
 */
const entries = (db: Database, which = '1 = 1', ...values: (string | number)[]) =>
  db.query<Entry & Request>(
    `SELECT r.*, f.fund_name FROM reserve_fund r LEFT JOIN reserve_fund_mas f ON f.id = r.fund_id AND f.del_flag = 0
     WHERE r.del_flag = 0 AND ${which} ORDER BY r.fund_date DESC, r.id DESC`,
    ...values,
  )
async function find(db: Database, id: unknown) {
  // Text that is no number, or a missing id, becomes 0 and ends in the refusal below instead of
  // reaching the query as NaN.
  const [found] = await entries(db, 'r.id = ?', Number(id) || 0)
  if (!found) throw new Refusal('This entry no longer exists')
  await needChangeable(db, found.fund_date)
  return found
}
async function store(db: Database, id: unknown, { fund_date, fund_id, fund_amt, in_cash, in_bank, org_bank_id }: Request) {
  // When an entry is changed, `find` tests the date that it has now, and the next line tests the
  // date that it is to get. Both must pass, so an entry can't be moved out of a closed period by
  // giving it an open date.
  const saved = id ? (await find(db, id)).id : 0
  await needOpenYear(db, fund_date)
  // The test is written as "not above 0" so that NaN fails as well: 0, -5 and 'abc' are all
  // refused.
  if (!(Number(fund_amt) > 0)) throw new Refusal('Enter an amount above 0')
  if (!(await funds.find(db, fund_id))) throw new Refusal('This reserve fund no longer exists')
  const entry = { fund_date, fund_id: Number(fund_id), fund_amt: Number(fund_amt), in_cash, in_bank, org_bank_id }
  if (saved) await db.update('reserve_fund', { id: saved }, entry)
  return saved || (await db.insert('reserve_fund', entry))
}

/** A reserve as earlier programs send it, as an entry: it names its fund, which is added when it isn't there. */
async function asEntry(db: Database, { reserve_date: fund_date, reserve_name, reserve_amount: fund_amt, in_cash, in_bank, org_bank_id }: Request) {
  const fund_name = String(reserve_name ?? '').trim()
  // Names are compared without regard to case or outer spaces, so ' Repairs ' finds the fund
  // 'repairs' and no second one is added.
  const known = (await funds.list(db)).find(fund => String(fund.fund_name).toLowerCase() === fund_name.toLowerCase())
  return { fund_date, fund_amt, in_cash, in_bank, org_bank_id, fund_id: known?.id ?? (await funds.add(db, { fund_name })) }
}
/**
 * Gives an entry the field names that `asEntry` takes in. The table has no column for `in_credit`,
 * so it is 0 for each reserve.
 */
const asReserve = ({ id, fund_date: reserve_date, fund_name: reserve_name, fund_amt: reserve_amount, in_cash, in_bank, org_bank_id }: Entry & Request) => ({
  id,
  reserve_date,
  reserve_name,
  reserve_amount,
  in_cash,
  in_bank,
  in_credit: 0,
  org_bank_id,
})

export const reserveFunds: Subsystem = {
  tables: {
    reserve_fund_mas: columns({ text: 'fund_name' }),
    reserve_fund: columns({ entered: true, whole: 'fund_id org_bank_id', money: 'fund_amt in_cash in_bank', text: 'fund_date' }),
  },
  answers: {
    getReserveFundMasters_desk: async (_request, { db }) => done(await funds.list(db)),
    addReserveFundMaster_desk: async ({ fund_name }, { db }) => done({ id: await funds.add(db, { fund_name: nameOf(fund_name) }) }),
    async updateReserveFundMaster_desk({ id, fund_name }, { db }) {
      await funds.update(db, id, { fund_name: nameOf(fund_name) })
      return done()
    },
    async deleteReserveFundMaster_desk({ id }, { db }) {
      // `entries` leaves out deleted rows, so a fund whose entries have all been deleted can be
      // removed.
      if ((await entries(db, 'r.fund_id = ?', id)).length > 0) throw new Refusal('This fund has entries. Delete them first.')
      await funds.remove(db, id)
      return done()
    },
    getReserveFundTrans_desk: async (_request, { db }) => done(await entries(db)),
    addReserveFundTrans_desk: async ({ id: _none, ...entry }, { db }) => done({ id: await store(db, null, entry) }),
    async updateReserveFundTrans_desk({ id, ...entry }, { db }) {
      await store(db, id, entry)
      return done()
    },
    async deleteReserveFundTrans_desk({ id }, { db }) {
      // `find` comes first because it refuses an entry that is gone or may not be changed. The row
      // itself stays, marked by `del_flag`, and `entries` skips it from then on.
      await db.update('reserve_fund', { id: (await find(db, id)).id }, { del_flag: 1 })
      return done()
    },

    // `asEntry` has finished before `store` starts, so a fund that it adds is there when `store`
    // looks it up by its id.
    addReserveFund: async (reserve, { db }) => done({ id: await store(db, null, await asEntry(db, reserve)) }),
    async updateReserveFund({ id, ...reserve }, { db }) {
      await store(db, id, await asEntry(db, reserve))
      return done()
    },
    async deleteReserveFund({ id }, { db }) {
      await db.update('reserve_fund', { id: (await find(db, id)).id }, { del_flag: 1 })
      return done()
    },
    getReserveFundById: async ({ id }, { db }) => done((await entries(db, 'r.id = ?', id || 0)).map(asReserve)[0] ?? null),
    // Dates are compared as text, so the two defaults stand for no limit. `||` applies them to an
    // empty date, too.
    getReserveFunds: async ({ from_date, to_date }, { db }) =>
      done((await entries(db, 'r.fund_date >= ? AND r.fund_date <= ?', from_date || '0000-01-01', to_date || '9999-12-31')).map(asReserve)),
    async getReserveFundAmount(_request, { db }) {
      return done(undefined, { amount: sumOf((await entries(db)).map(({ fund_amt }) => fund_amt)) })
    },
  },
}
