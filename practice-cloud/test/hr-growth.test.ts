import { expect, test } from 'vitest'
import { addDays, today } from '../../src/toolkit/rules/calendar.ts'
import { openTill } from './till.ts'

const [owner, accounts, manager, employee] = [1, 3, 7, 8]
const now = today(new Date())
const open = async () => {
  const { cloud, ...till } = await openTill({ company: 'NIVRA2' })
  const db = cloud.books('NIVRA2')
  const id = async (name: string) => (await db.query<{ id: number }>('SELECT id FROM emp_mas WHERE emp_name = ?', name))[0]!.id
  const save = async (entity: string, row: object, as = owner) => (await till.must('harloSave_desk', { entity, row }, as)).data.id as number
  return { ...till, db, id, save }
}

test('a candidate is hired once, and begins with the tasks from the settings', async () => {
  const { ask, must, id } = await open()
  const { data: board } = await must('harloRecruitBoard_desk', {}, manager)
  expect((await ask('harloRecruitBoard_desk', {}, employee)).success).toBe(false)
  const candidate = board.candidates.find(({ stage }: { stage: string }) => stage === 'offered')
  const hired = { cand_id: candidate.id, emp_id: await id('Divya Prabhu') }
  for (let time = 0; time < 2; time++) await must('harloCandidateHired_desk', hired)
  expect(await ask('harloCandidateHired_desk', { ...hired, emp_id: await id('Asha Kotian') })).toMatchObject({ message: 'Veena Lobo is hired already' })
  expect((await must('harloOnboardInit_desk', { emp_id: hired.emp_id })).data).toEqual({ created: 0 })
  const tasks = async () => (await must('harloList_desk', { entity: 'onboard_task', filter: { emp_id: hired.emp_id } })).data
  const [first] = await tasks()
  await must('harloSave_desk', { entity: 'onboard_task', row: { id: first.id, done: 1 } })
  expect((await tasks())[0]).toMatchObject({ task_name: 'Collect Aadhaar, PAN and bank details', done: 1, done_at: expect.stringContaining(now) })
  const joiners = (await must('harloOnboardBoard_desk')).data
  expect(joiners.find(({ emp_id }: { emp_id: number }) => emp_id === hired.emp_id)).toMatchObject({ total: 4, done: 1 })

  await must('harloSave_desk', { entity: 'candidate', row: { id: hired.cand_id, stage: 'offered' } })
  await must('harloCandidateHired_desk', { ...hired, emp_id: await id('Asha Kotian') }) // the first employee was entered by mistake
})

test('an increment counts from its day on, and a correction takes back what the old one had changed', async () => {
  const { must, ask, db, id, save } = await open()
  const emp_id = await id('Asha Kotian')
  const pay = async () => (await db.query('SELECT ctc_annual, desig_id FROM emp_profile WHERE emp_id = ?', emp_id))[0]
  await db.update('emp_profile', { emp_id }, { ctc_annual: 300_000, desig_id: 6 })
  const raise = (eff_date: string, new_ctc: number, more = {}) => save('increment', { emp_id, eff_date, inc_type: 'increment', new_ctc, ...more })
  const second = await raise(addDays(now, -10), 336_000)
  expect(await pay()).toEqual({ ctc_annual: 336_000, desig_id: 6 })
  // An increment that is added later, for an earlier day, changes nothing that counts now.
  const first = await raise(addDays(now, -40), 320_000, { inc_type: 'promotion', new_desig_id: 2 })
  expect(await pay()).toEqual({ ctc_annual: 336_000, desig_id: 2 })
  const later = { emp_id, eff_date: addDays(now, 5), inc_type: 'increment', new_ctc: 400_000 }
  for (let time = 0; time < 2; time++) await must('harloSave_desk', { entity: 'increment', row: later, sent_as: 'one form' }) // its answer got lost
  expect(await db.find('harlo_increment', { emp_id, new_ctc: 400_000 })).toHaveLength(1)
  expect(await pay()).toMatchObject({ ctc_annual: 336_000 })
  await save('increment', { id: second, new_ctc: 330_000 })
  expect(await pay()).toMatchObject({ ctc_annual: 330_000 })
  await must('harloDelete_desk', { entity: 'increment', id: second })
  expect(await pay()).toEqual({ ctc_annual: 320_000, desig_id: 2 })
  await must('harloDelete_desk', { entity: 'increment', id: first })
  expect(await pay()).toEqual({ ctc_annual: 300_000, desig_id: 6 })

  const own = (await must('harloList_desk', { entity: 'increment' }, manager)).data
  expect(own).toEqual([]) // managers don't see the pay of others
  const change = (await must('harloList_desk', { entity: 'increment' }, accounts)).data.find((row: { emp_name: string }) => row.emp_name === 'Sowmya Rao')
  expect(change).toMatchObject({ pct: 8 })
  expect((await ask('harloSave_desk', { entity: 'increment', row: { emp_id, eff_date: now, new_ctc: 1 } }, manager)).success).toBe(false)
})

test('managers write goals for their people, who update them; an employee sees a review once it is no longer a draft', async () => {
  const { ask, must, id, save } = await open()
  const deepika = await id('Deepika Poojary')
  const goal = { cycle: 'FY2026-27', goal_title: 'Open the shop alone' }
  const made = await save('goal', { ...goal, emp_id: deepika }, manager)
  await must('harloGoalSelfUpdate_desk', { id: made, achieved: 'Twice', self_rating: 4.5 }, employee)
  expect((await ask('harloGoalSelfUpdate_desk', { id: made, achieved: '', self_rating: 0 }, manager)).success).toBe(false)
  const goals = (await must('harloList_desk', { entity: 'goal' }, employee)).data
  expect(new Set(goals.map(({ emp_name }: { emp_name: string }) => emp_name))).toEqual(new Set(['Deepika Poojary']))
  expect(goals.at(-1)).toMatchObject({ achieved: 'Twice', self_rating: 4.5 })

  const review = await save('review', { emp_id: deepika, cycle: 'Q1-2026', status: 'draft', mgr_score: 3 }, manager)
  const own = async (as: number) => (await must('harloList_desk', { entity: 'review', filter: { cycle: 'Q1-2026' } }, as)).data
  expect([await own(employee), await own(manager)]).toMatchObject([[], [{ rating_band: 'Meets expectations' }]])
  await save('review', { id: review, status: 'submitted' }, manager)
  expect(await own(employee)).toHaveLength(1)
})

test('a manager can’t write his own goals and reviews, nor change those that HR has written about him', async () => {
  const { ask, db, id, save } = await open()
  const [deepika, vikram] = [await id('Deepika Poojary'), await id('Vikram Shetty')]
  const written = { goal: { cycle: 'FY2026-27', goal_title: 'Open the shop alone' }, review: { cycle: 'Q1-2026', status: 'submitted', mgr_score: 3 } }
  for (const [entity, row] of Object.entries(written)) {
    const his = await save(entity, { ...row, emp_id: vikram }, accounts)
    const hers = await save(entity, { ...row, emp_id: deepika }, manager)
    const rows = () => db.query(`SELECT * FROM harlo_${entity}`)
    const before = await rows()
    const tried = [
      { ...row, emp_id: vikram, cycle: 'Q2-2026' },
      { id: his, cycle: 'Q2-2026' },
      { id: his, emp_id: deepika },
      { id: hers, emp_id: vikram },
    ]
    for (const sent of tried)
      expect(await ask('harloSave_desk', { entity, row: sent }, manager), JSON.stringify(sent)).toMatchObject({
        message: 'Your manager or HR enters this for you',
      })
    expect(await rows()).toEqual(before)
  }
})

test('an asset is allocated exactly while somebody has it, and nobody is enrolled twice in a training', async () => {
  const { ask, must, db, id, save } = await open()
  const emp_id = await id('Asha Kotian')
  const shirt = { asset_name: 'Uniform shirt', asset_type: 'uniform', status: 'available' }
  const asset_id = await save('asset', shirt)
  expect(await save('asset', shirt)).not.toBe(asset_id) // a company may have many equal ones
  const stat = async () => (await db.query('SELECT status FROM harlo_asset WHERE id = ?', asset_id))[0]
  const issue = { asset_id, emp_id, issued_on: now, issue_cond: 'new', remarks: '' }
  for (let time = 0; time < 2; time++) await must('harloAssetIssue_desk', issue)
  expect(await ask('harloAssetIssue_desk', { ...issue, emp_id: 1 })).toMatchObject({ message: 'Uniform shirt is not available' })
  await save('asset', { ...shirt, id: asset_id, status: 'retired' })
  expect(await stat()).toEqual({ status: 'allocated' })
  expect(await ask('harloDelete_desk', { entity: 'asset', id: asset_id })).toMatchObject({ message: 'This asset stays: somebody has it' })
  const open_ = (await must('harloAssetAllocList_desk', { open: 1 })).data.filter((row: { asset_id: number }) => row.asset_id === asset_id)
  expect(open_).toHaveLength(1)
  await must('harloAssetReturn_desk', { alloc_id: open_[0].id, returned_on: now, return_cond: 'damaged' })
  expect(await stat()).toEqual({ status: 'repair' })
  expect((await must('harloAssetAllocList_desk', {}, employee)).data).toMatchObject([{ emp_name: 'Deepika Poojary', asset_code: 'PH-01' }])

  const [training] = (await must('harloList_desk', { entity: 'training' })).data
  for (let time = 0; time < 2; time++) await must('harloTrainingEnroll_desk', { training_id: training.id, emp_ids: [emp_id, 1], title: '' })
  const enrolled = (await must('harloList_desk', { entity: 'training_emp', filter: { training_id: training.id, emp_id } })).data
  expect(enrolled).toHaveLength(1)
})

test('reports count correctly, and nobody gets one that his role doesn’t allow', async () => {
  const { ask, must, db, id } = await open()
  const report = async (type: string, more = {}, as = owner) => (await must('harloReport_desk', { type, ...more }, as)).data
  const allowed = async (as: number) => {
    const types = ['headcount', 'attendance', 'late', 'overtime', 'leave', 'payroll', 'turnover', 'birthdays', 'documents', 'assets']
    const replies = await Promise.all(types.map(type => ask('harloReport_desk', { type }, as)))
    return types.filter((_type, place) => replies[place]!.success)
  }
  expect(await allowed(accounts)).toHaveLength(10)
  expect(await allowed(manager)).toHaveLength(7)
  expect(await allowed(employee)).toEqual([])
  expect(await report('headcount')).toMatchObject({ total: 40, by_dept: [{ name: 'Shop floor', n: 14 }, {}, {}, {}], by_gender: [{}, {}] })

  const [asha, raju, kiran] = await Promise.all(['Asha Kotian', 'Raju Poojary', 'Kiran Rai'].map(id))
  for (const table of ['harlo_leave', 'harlo_attendance', 'harlo_holiday']) await db.update(table, {}, { del_flag: 1 })
  // Of leave that begins before the period only its days in it count: a Thursday and a Friday, and no Sunday.
  await db.insert('harlo_leave', { emp_id: asha, lt_id: 1, from_date: '2025-01-05', to_date: '2025-01-10', days: 5, status: 1 })
  await db.insert('harlo_leave', { emp_id: raju, lt_id: 2, from_date: '2025-01-09', to_date: '2025-01-09', half_day: 1, days: 0.5, status: 1 })
  const { rows } = await report('leave', { from: '2025-01-09', to: '2025-01-31' })
  expect(rows).toMatchObject([
    { emp_name: 'Asha Kotian', CL: 2, total: 2 },
    { emp_name: 'Raju Poojary', SL: 0.5, total: 0.5 },
  ])
  await db.insert('harlo_roster', { emp_id: asha, roster_date: '2025-01-09', is_off: 1 })
  expect((await report('leave', { from: '2025-01-09', to: '2025-01-31' })).rows[0]).toMatchObject({ total: 1 })

  for (const [day, clock] of [
    ['06', '09:20'],
    ['07', '09:30'],
    ['08', '09:05'],
  ])
    await db.insert('harlo_attendance', {
      emp_id: asha,
      att_date: `2025-01-${day}`,
      clock_in: `2025-01-${day} ${clock}:00`,
      clock_out: `2025-01-${day} 18:30:00`,
    })
  await db.update('harlo_leave', {}, { del_flag: 1 })
  expect(await report('late', { ym: '2025-01' })).toEqual({ rows: [{ emp_id: asha, emp_name: 'Asha Kotian', days: 2, minutes: 50, max_min: 30 }] })

  await db.update('emp_profile', {}, { doj: '2020-01-01' })
  await db.update('emp_profile', { emp_id: raju }, { doj: '2025-03-10' })
  await db.update('emp_profile', { emp_id: kiran }, { emp_stat: '3' })
  await db.insert('harlo_exit', { emp_id: kiran, lwd: '2025-04-30' })
  const { months, ...year } = await report('turnover', { year: 2025 })
  expect(year).toEqual({ year: 2025, total_joins: 1, total_exits: 1, attrition_pct: 2.6 })
  expect(months.slice(2, 4).map(({ joins, exits, headcount }: Record<string, number>) => [joins, exits, headcount])).toEqual([
    [1, 0, 40],
    [0, 1, 39],
  ])
})
