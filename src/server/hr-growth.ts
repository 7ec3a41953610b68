// Goals and reviews, increments, training, and what the company hands to its people.
import type { Database } from '../books/database.ts'
import { type Allocation, afterReturn, conditions } from '../hr/rules/assets.ts'
import { type Increment, payChange } from '../hr/rules/growth.ts'
import { holds } from '../hr/rules/roles.ts'
import { isDay, today } from '../toolkit/rules/calendar.ts'
import { Refusal } from '../toolkit/rules/operations.ts'
import { done, type Request, type Subsystem } from './answers.ts'
import { employeeOf, saveProfile } from './hr-people.ts'
import type { Change } from './hr-rows.ts'
import { hrAnswers, loginsToNotify, notify, whoseDays } from './hr-who.ts'
import { columns } from './tables.ts'

// ---- goals and reviews: a manager writes them for his people, and for nobody else

/** Lets managers change only what is about their own people. HR may change everything. */
export const onlyHisPeople: Change = {
  async keeps({ is, was }, { db, who }) {
    if (holds(who.role, 'hr')) return
    const sees = await whoseDays(db, who)
    for (const id of [is, was].flatMap(row => (row ? Number(row.emp_id) : []))) {
      if (id === who.me) throw new Refusal('Your manager or HR enters this for you')
      if (!sees(id)) throw new Refusal('This employee is not in your team')
    }
  },
}

// ---- increments: each counts from its day on, and keeps what it has replaced, so that a corrected one can be taken back

/** An increment as it is stored. */
type Entered = Omit<Increment, 'emp_name' | 'pct'>
type Kept = Entered & { counts: number; was_ctc: number; was_desig_id: number }
const parts = [
  { field: 'ctc_annual', was: 'was_ctc', sets: ({ new_ctc }: Entered) => new_ctc },
  {
    field: 'desig_id',
    was: 'was_desig_id',
    sets: ({ inc_type, new_desig_id }: Entered) => (inc_type === 'promotion' && new_desig_id ? new_desig_id : undefined),
  },
] as const

const later = (a: Entered, b: Entered) => a.eff_date > b.eff_date || (a.eff_date === b.eff_date && a.id > b.id)
const profileOf = async (db: Database, emp_id: number) =>
  (await db.query<Record<'ctc_annual' | 'desig_id', number>>('SELECT ctc_annual, desig_id FROM emp_profile WHERE emp_id = ? AND del_flag = 0', emp_id))[0]

/** The employee's later increments that count already, the next one first. */
async function nextOnes(db: Database, row: Entered) {
  const others = await db.find('harlo_increment', { emp_id: row.emp_id, counts: 1, del_flag: 0 })
  return others.filter(other => other.id !== row.id && later(other, row)).sort((a, b) => (later(a, b) ? 1 : -1))
}

async function apply(db: Database, row: Kept) {
  const [next, profile] = [await nextOnes(db, row), await profileOf(db, row.emp_id)]
  const found: Request = { counts: 1 }
  for (const { field, was, sets } of parts) {
    const value = sets(row)
    if (value === undefined) continue
    const after = next.find(other => sets(other) !== undefined)
    found[was] = after ? after[was] : Number(profile?.[field]) || 0
    if (after) await db.update('harlo_increment', { id: after.id }, { [was]: value })
    else await saveProfile(db, row.emp_id, { [field]: value })
  }
  await db.update('harlo_increment', { id: row.id }, found)
}

/** Undoes an increment. What somebody has changed since then stays. */
async function takeBack(db: Database, row: Kept) {
  const [next, profile] = [await nextOnes(db, row), await profileOf(db, row.emp_id)]
  for (const { field, was, sets } of parts) {
    const value = sets(row)
    if (value === undefined) continue
    const after = next.find(other => sets(other) !== undefined)
    if (after) await db.update('harlo_increment', { id: after.id }, { ...(after[was] === value && { [was]: row[was] }) })
    else if (Number(profile?.[field]) === value) await saveProfile(db, row.emp_id, { [field]: row[was] })
  }
  await db.update('harlo_increment', { id: row.id }, { counts: 0 })
}

/** Gives employees their new pay and designation, from increments whose day has come. */
export async function applyDueIncrements(db: Database, now = today(new Date())) {
  const due = await db.query<Kept>('SELECT * FROM harlo_increment WHERE counts = 0 AND eff_date <= ? AND del_flag = 0 ORDER BY eff_date, id', now)
  for (const row of due) await apply(db, row)
}

/** Returns an employee's increments, the newest first, each with the change of his pay in percent (`pct`). */
export const incrementsOf = async (db: Database, emp_id: number) =>
  (await db.query<Entered>('SELECT * FROM harlo_increment WHERE emp_id = ? AND del_flag = 0 ORDER BY eff_date DESC, id DESC', emp_id)).map(row => ({
    ...row,
    ...payChange(row),
  }))

export const incrementChange: Change = {
  async keeps({ is }, { db }) {
    if (!is) return
    await employeeOf(db, is.emp_id)
    if (!isDay(is.eff_date)) throw new Refusal('Effective from is required')
    if (!(Number(is.new_ctc) > 0)) throw new Refusal('New annual CTC is required')
    if (!Number(is.old_ctc)) return { old_ctc: Number((await profileOf(db, is.emp_id))?.ctc_annual) || 0 }
  },
  async after({ was }, { db }) {
    if (was && Number(was.counts) === 1) await takeBack(db, was as Kept)
    await applyDueIncrements(db)
  },
}

// ---- assets: the status is "allocated" exactly while somebody has the asset

const openOne = async (db: Database, asset_id: number) =>
  (await db.query<{ id: number }>("SELECT id FROM harlo_asset_alloc WHERE asset_id = ? AND returned_on = '' AND del_flag = 0", asset_id))[0]

export const assetChange: Change = {
  async keeps({ is, was }, { db }) {
    const isOut = was !== undefined && (await openOne(db, was.id)) !== undefined
    if (!is && isOut) throw new Refusal('This asset stays: somebody has it')
    if (is && isOut) return { status: 'allocated' }
    if (is?.status === 'allocated') return { status: 'available' }
  },
}

const dayOf = (sent: unknown) => (isDay(sent) ? sent : today(new Date()))
const condOf = (sent: unknown, other: keyof typeof conditions) => (typeof sent === 'string' && Object.hasOwn(conditions, sent) ? sent : other)

/**
 * Returns which employee was given which asset of the company, the newest first. `emp_id`: only this employee's assets, 0 for all. `open`: only assets that
 * aren't back yet.
 */
export const allocationsOf = (db: Database, { emp_id = 0, open = false } = {}) =>
  db.query<Allocation>(
    `SELECT l.id, l.asset_id, l.emp_id, e.emp_name, a.asset_name, a.asset_type, a.asset_code, a.serial_no,
       l.issued_on, l.issue_cond, l.remarks, l.returned_on, l.return_cond
     FROM harlo_asset_alloc l JOIN harlo_asset a ON a.id = l.asset_id JOIN emp_mas e ON e.id = l.emp_id
     WHERE l.del_flag = 0 ${emp_id ? `AND l.emp_id = ${Number(emp_id)}` : ''} ${open ? "AND l.returned_on = ''" : ''} ORDER BY l.issued_on DESC, l.id DESC`,
  )

export const hrGrowth: Subsystem = {
  tables: {
    harlo_asset_alloc: columns({ entered: true, whole: 'asset_id emp_id', text: 'issued_on issue_cond remarks returned_on return_cond' }),
  },
  indexes: { harlo_asset_alloc: ['asset_id'], harlo_increment: ['emp_id'], harlo_training_emp: ['training_id'] },

  answers: hrAnswers({
    async harloGoalSelfUpdate({ id, achieved, self_rating }, { db, who }) {
      const own = { id: id || 0, emp_id: who.me, del_flag: 0 }
      const [goal] = await db.find('harlo_goal', own)
      if (!goal) throw new Refusal('This goal no longer exists')
      await db.update('harlo_goal', own, { achieved: achieved ?? goal.achieved, self_rating: Number(self_rating ?? goal.self_rating) || 0 })
      return done()
    },

    async harloTrainingEnroll({ training_id, emp_ids = [] }, { db }) {
      const [training] = await db.find('harlo_training', { id: training_id || 0, del_flag: 0 })
      if (!training) throw new Refusal('This training no longer exists')
      for (const sent of emp_ids) {
        const { id: emp_id } = await employeeOf(db, sent)
        const enrolment = { training_id: training.id, emp_id }
        if ((await db.find('harlo_training_emp', { ...enrolment, del_flag: 0 })).length > 0) continue
        await db.insert('harlo_training_emp', { ...enrolment, attend_status: 'enrolled' })
        await notify(db, await loginsToNotify(db, emp_id), {
          title: `Training: ${training.title}`,
          body: 'You are enrolled.',
          ntype: 'training',
          ref_type: 'training',
        })
      }
      return done()
    },

    async harloAssetAllocList({ mine, open }, { db, who }) {
      if (Number(mine) === 1 || !holds(who.role, 'hr')) return done(who.me ? await allocationsOf(db, { emp_id: who.me }) : [])
      return done(await allocationsOf(db, { open: Number(open) === 1 }))
    },
    async harloAssetIssue({ asset_id, emp_id, issued_on, issue_cond, remarks }, { db }) {
      const [asset] = await db.find('harlo_asset', { id: asset_id || 0, del_flag: 0 })
      if (!asset) throw new Refusal('This asset no longer exists')
      const employee = await employeeOf(db, emp_id)
      const [has] = await db.find('harlo_asset_alloc', { asset_id: asset.id, returned_on: '', del_flag: 0 })
      if (has?.emp_id === employee.id) return done() // it was sent before, and its answer got lost
      if (has || asset.status !== 'available') throw new Refusal(`${asset.asset_name} is not available`)
      await db.insert('harlo_asset_alloc', {
        asset_id: asset.id,
        emp_id: employee.id,
        issued_on: dayOf(issued_on),
        issue_cond: condOf(issue_cond, 'good'),
        remarks: remarks ?? '',
      })
      await db.update('harlo_asset', { id: asset.id }, { status: 'allocated' })
      return done()
    },
    async harloAssetReturn({ alloc_id, returned_on, return_cond }, { db }) {
      const [allocation] = await db.find('harlo_asset_alloc', { id: alloc_id || 0, del_flag: 0 })
      if (!allocation) throw new Refusal('This asset was not issued')
      if (allocation.returned_on) return done()
      const [day, cond] = [dayOf(returned_on), condOf(return_cond, 'good')]
      if (day < allocation.issued_on) throw new Refusal('It can’t have come back before it was issued')
      await db.update('harlo_asset_alloc', { id: allocation.id }, { returned_on: day, return_cond: cond })
      await db.update('harlo_asset', { id: allocation.asset_id }, { status: afterReturn(cond), cond })
      return done()
    },
  }),
}
