// Hiring and HR in a company of forty people: candidates at every stage, a new joiner's list, goals, training, laptops and phones.
import type { Database } from '../../src/books/database.ts'
import { cycles } from '../../src/hr/rules/growth.ts'
import { applyDueIncrements } from '../../src/server/hr-growth.ts'
import { startOnboarding } from '../../src/server/hr-hiring.ts'
import { addDays, addMonths, today } from '../../src/toolkit/rules/calendar.ts'

/**
 * Fills the hiring and HR tables of a company whose employees are already in its books, with dates
 * counted from today. The staff is read once and then looked up by name, and small helpers insert
 * rows with usual values that their last argument can replace. Order matters where later steps
 * need earlier rows: jobs before candidates, candidates before interviews, onboarding tasks before
 * they are ticked off, and raises before they are applied.
 */
export async function seedHiring(db: Database) {
  const now = today(new Date())
  const staff = await db.query<{ id: number; emp_name: string; ctc_annual: number }>(
    'SELECT e.id, e.emp_name, p.ctc_annual FROM emp_mas e JOIN emp_profile p ON p.emp_id = e.id WHERE e.del_flag = 0 ORDER BY e.id',
  )
  // A name that is not among the staff gives undefined here, so id and raise throw on it and the
  // seed stops.
  const person = (name: string) => staff.find(({ emp_name }) => emp_name === name)!
  const id = (name: string) => person(name).id

  // more is spread last and wins over the defaults: the cashier's job has 2 openings instead of 1,
  // and the accountant's is on hold instead of open.
  const job = (job_title: string, dept_id: number, desig_id: number, more: object) =>
    db.insert('harlo_job', { job_title, dept_id, desig_id, openings: 1, location: 'Mangaluru', posted_on: addDays(now, -25), status: 'open', ...more })
  const cashier = await job('Cashier, evening counter', 3, 6, { openings: 2, exp_req: '1–2 years', salary_range: '₹2.2–2.6 LPA', close_by: addDays(now, 12) })
  const driver = await job('Delivery driver', 2, 5, { exp_req: 'LMV licence', salary_range: '₹2–2.4 LPA', close_by: addDays(now, 5) })
  await job('Assistant accountant', 4, 7, { exp_req: 'Tally, 3 years', salary_range: '₹3–3.8 LPA', status: 'hold' })

  // The second place holds the id of a job from above; the last candidate has 0 instead and
  // belongs to none of them. Columns that just some candidates need, such as the offer, go into
  // more.
  const candidates: [name: string, job: number, stage: string, source: string, years: number, rating: number, more?: object][] = [
    ['Shravya Bangera', cashier, 'applied', 'Walk-in', 0.5, 0],
    ['Naveen D’Costa', cashier, 'applied', 'Job portal', 2, 0],
    ['Ayesha Siddiqua', cashier, 'screening', 'Referral', 3, 3],
    ['Prajwal Kotekar', cashier, 'interview', 'Campus', 0, 4],
    ['Veena Lobo', cashier, 'offered', 'Referral', 4, 5, { exp_ctc: 260_000, offer_ctc: 252_000, offer_date: addDays(now, -2), join_date: addDays(now, 14) }],
    ['Ramesh Guttigar', driver, 'screening', 'Walk-in', 8, 3],
    ['Suresh Mogaveera', driver, 'interview', 'Consultant', 5, 4],
    ['Imran Ullal', driver, 'rejected', 'Walk-in', 1, 2, { remarks: 'No licence for vans' }],
    ['Anusha Hebbar', 0, 'applied', 'Website', 1.5, 0],
  ]
  // Interviews find their candidate by name through this map, so names in the list must differ.
  const applied = new Map<string, number>()
  for (const [place, [cand_name, job_id, stage, source, exp_years, rating, more]] of candidates.entries()) {
    const [first] = cand_name.toLowerCase().split(' ')
    // Steps of 41 keep the phone numbers apart: the third candidate's is 82 above the first one's.
    const contact = { phone: String(9_741_200_300 + place * 41), email: `${first}@mail.test` }
    applied.set(cand_name, await db.insert('harlo_candidate', { cand_name, job_id, stage, source, exp_years, rating, ...contact, notice_days: 15, ...more }))
  }
  // Without a result the interview counts as pending. An unknown name does not throw here, unlike
  // in id, but leaves cand_id undefined.
  const interview = (name: string, round_name: string, sched_at: string, result = 'pending', feedback = '') =>
    db.insert('harlo_interview', { cand_id: applied.get(name), round_name, sched_at, interviewer: 'Vikram Shetty', mode: 'in-person', result, feedback })
  await interview('Veena Lobo', 'Round 1', `${addDays(now, -6)}T10:30`, 'pass', 'Quick at the till, calm with people')
  await interview('Prajwal Kotekar', 'Round 1', `${addDays(now, 1)}T11:00`)
  await interview('Suresh Mogaveera', 'Driving test', `${addDays(now, 2)}T09:30`)

  // The newest employee still has tasks of her first days.
  const joiner = id('Mamatha Shetty')
  await db.update('emp_profile', { emp_id: joiner }, { doj: addDays(now, -12) })
  await startOnboarding(db, joiner)
  // Works on the rows that startOnboarding made, so it has to follow it. The papers were done two
  // days after she joined, and tasks of other categories stay as they are.
  await db.update('harlo_onboard_task', { emp_id: joiner, category: 'Documents' }, { done: 1, done_at: `${addDays(now, -10)} 11:20:00` })

  // Goals and reviews share this one cycle, the first that cycles returns for today.
  const [cycle] = cycles(now)
  // A goal weighs 50, so the two goals of one employee add up to 100.
  const goal = (name: string, goal_title: string, kpi: string, target: string, more: object = {}) =>
    db.insert('harlo_goal', { emp_id: id(name), cycle, goal_title, kpi, target, weight: 50, status: 'active', due_date: addDays(now, 60), ...more })
  await goal('Deepika Poojary', 'Know every price on the shop floor', 'Prices asked for at the counter', 'Under 5 a day', {
    achieved: '8 a day',
    self_rating: 3.5,
  })
  await goal('Deepika Poojary', 'Keep the festival shelf filled', 'Empty places at noon', 'None', { status: 'achieved', self_rating: 4, mgr_rating: 4.5 })
  await goal('Basavaraj Chikkanagoudar', 'Train two team leads', 'Leads who open the shop alone', '2', { achieved: '1' })
  await goal('Mohammed Ashraf', 'Count the godown every month', 'Difference to the books', 'Below 0.5 %', { mgr_rating: 3 })
  const review = (name: string, scores: object) =>
    db.insert('harlo_review', {
      emp_id: id(name),
      cycle,
      review_date: addDays(now, -20),
      reviewer: 'Vikram Shetty',
      recommendation: 'none',
      status: 'submitted',
      ...scores,
    })
  await review('Basavaraj Chikkanagoudar', {
    self_score: 4,
    mgr_score: 4.6,
    strengths: 'The floor runs without him',
    recommendation: 'increment',
    status: 'closed',
  })
  await review('Deepika Poojary', { self_score: 3.8 })

  // by is the new pay in percent of the old. Rounding is done on the month, so that the year
  // divides by 12: 250,000 with 112 gives 23,333 a month and 279,996 a year. The old pay comes
  // from the list read at the start, so a second raise for the same person would not build on the
  // first.
  const raise = (name: string, by: number, eff_date: string, more: object = {}) => {
    const { id: emp_id, ctc_annual: old_ctc } = person(name)
    return db.insert('harlo_increment', { emp_id, eff_date, inc_type: 'increment', old_ctc, new_ctc: Math.round((old_ctc * by) / 1200) * 12, ...more })
  }
  await raise('Basavaraj Chikkanagoudar', 112, addMonths(now, -2), { remarks: 'After his review' })
  await raise('Sowmya Rao', 108, addMonths(now, 1))
  // Runs after both raises are stored. One dates from two months ago and is due; the other starts
  // in a month.
  await applyDueIncrements(db, now)

  const training = (title: string, trainer: string, start: string, end: string, status: string, mode = 'classroom') =>
    db.insert('harlo_training', { title, trainer, mode, location: 'Meeting room', start_date: start, end_date: end, status })
  const safety = await training('Fire safety', 'Mangaluru Fire Station', addDays(now, -40), addDays(now, -40), 'completed')
  const tills = await training('The new billing counter', 'Padmavathi Srinivasan', addDays(now, 6), addDays(now, 7), 'planned', 'on-job')
  // The score is text and stays empty for those who have none yet.
  const enrol = (training_id: number, name: string, attend_status: string, score = '') =>
    db.insert('harlo_training_emp', { training_id, emp_id: id(name), attend_status, score })
  for (const name of ['Basavaraj Chikkanagoudar', 'Mohammed Ashraf']) await enrol(safety, name, 'certified', '9')
  await enrol(safety, 'Deepika Poojary', 'attended', '7')
  for (const name of ['Deepika Poojary', 'Sowmya Rao', 'Asha Kotian']) await enrol(tills, name, 'enrolled')

  // expires counts days from today, and a negative number is a paper that has run out: -6 means
  // six days ago.
  const paper = (name: string, doc_type: string, doc_no: string, expires: number) =>
    db.insert('harlo_document', { emp_id: id(name), doc_type, doc_name: doc_type, doc_no, expiry_date: addDays(now, expires) })
  await paper('Raju Poojary', 'Driving Licence', 'KA19 20070004471', 18)
  await paper('Lokesh Naik', 'Driving Licence', 'KA19 20110010203', -6)
  await paper('Ismail Beary', 'Contract', 'GV/C/12', 45)

  // A status without a holder needs undefined in the holder's place, as the desktop under repair
  // shows.
  const things: [name: string, type: string, code: string, value: number, who?: string, status?: string][] = [
    ['Lenovo ThinkPad E14', 'laptop', 'LT-01', 62_000, 'Vikram Shetty'],
    ['Lenovo ThinkPad E14', 'laptop', 'LT-02', 62_000, 'Chitra Iyer'],
    ['Samsung Galaxy A15', 'phone', 'PH-01', 15_500, 'Deepika Poojary'],
    ['Samsung Galaxy A15', 'phone', 'PH-02', 15_500],
    ['Honda Activa', 'vehicle', 'KA-19-HB-4471', 84_000, 'Raju Poojary'],
    ['Dell Vostro', 'desktop', 'PC-03', 41_000, undefined, 'repair'],
  ]
  // The default of status can use who because who is unpacked before it: an asset with a holder is
  // allocated, one without is available, and a status in the list wins over both.
  for (const [place, [asset_name, asset_type, asset_code, asset_value, who, status = who ? 'allocated' : 'available']] of things.entries()) {
    // Each asset is a month older than the one before, from 8 to 13 months, so all were bought
    // before they were handed out 6 months ago.
    const bought = { purchase_date: addMonths(now, -8 - place), cond: 'good', serial_no: `SN${48_210 + place * 731}` }
    const asset_id = await db.insert('harlo_asset', { asset_name, asset_type, asset_code, asset_value, status, ...bought })
    if (who) await db.insert('harlo_asset_alloc', { asset_id, emp_id: id(who), issued_on: addMonths(now, -6), issue_cond: 'new' })
  }
}
