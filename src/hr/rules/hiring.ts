// The lists for hiring: job openings, candidates, interviews, and the tasks of new employees.
import type { Day } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Entity } from './entities.ts'
import { figure } from './number-boxes.ts'
import { pill, type Tone } from './tones.ts'
import { dayText, momentText } from './words.ts'

/**
 * Describes the records of hiring, from the job opening to the first tasks of a new employee, as
 * `Entity` objects with `fields` for the form and `columns` for the list. `stages` is the centre
 * for candidates: the type `Stage`, the pills, the possible moves and the form's choices all
 * derive from it. Openings, candidates and interviews are linked by ids only, and names from other
 * records come as optional extras for lists. Small helpers turn stored values into pills and
 * stars, with a fallback for values they don't know. Other code gets the entities from `hiring`.
 */
const options = (texts: Record<string, string>) => Object.entries(texts).map(([value, text]) => ({ value, text }))
/**
 * `Object.hasOwn` keeps a value such as "constructor" from finding something that every object
 * inherits. Values without a tone get 'off'.
 */
const tone = (tones: Record<string, Tone>, value: string) => (Object.hasOwn(tones, value) ? tones[value]! : 'off')

// ---- stages

export const stages = {
  applied: ['Applied', 'off'],
  screening: ['Screening', 'info'],
  interview: ['Interview', 'violet'],
  offered: ['Offered', 'warn'],
  hired: ['Hired', 'good'],
  rejected: ['Rejected', 'bad'],
} as const satisfies Record<string, readonly [label: string, tone: Tone]>
/**
 * Follows the keys of `stages`, so a stage added there also joins this type, the form's choices
 * and the result of `movesFrom`.
 */
export type Stage = keyof typeof stages
/**
 * An empty or unknown stage is shown as "Applied". `movesFrom` compares the raw text instead, so
 * such a candidate can still be moved to "applied". The cast holds because the key was checked
 * just before.
 */
const stageOf = (stage: string) => (Object.hasOwn(stages, stage) ? stages[stage as Stage] : stages.applied)
/** Returns a small coloured label with the name of a candidate's stage, such as "Interview". */
export const stagePill = (stage: string) => {
  // This `tone` is the stage's own and hides the function `tone` inside this block.
  const [label, tone] = stageOf(stage)
  return pill(label, tone)
}
/** Returns the stages that a candidate can be moved to by one press: all others but "hired", which needs a form. */
export const movesFrom = (stage: string) => (Object.keys(stages) as Stage[]).filter(other => other !== stage && other !== 'hired')

// ---- records

export interface Job {
  id: number
  job_title: string
  /**
   * 0 when no department is chosen; the same goes for `desig_id`.
   */
  dept_id: number
  desig_id: number
  openings: number
  location: string
  exp_req: string
  salary_range: string
  posted_on: Day
  close_by: Day
  status: string
  job_desc: string
  /** Only in the list of openings: the department's name, and how many have applied and were hired. */
  dept_name?: string
  /**
   * Counted for the list and absent from the form, as is `hired`.
   */
  candidates?: number
  hired?: number
}
export interface Candidate {
  id: number
  cand_name: string
  phone: string
  email: string
  /** 0 when the candidate hasn't applied for a certain opening. */
  job_id: number
  /**
   * A key of `stages`; other texts are shown as "Applied".
   */
  stage: string
  source: string
  exp_years: number
  curr_ctc: number
  exp_ctc: number
  notice_days: number
  /**
   * Whole stars from 1 to 5, or 0 for not rated.
   */
  rating: number
  offer_ctc: number
  offer_date: Day
  join_date: Day
  remarks: string
  /** Empty when there is no resume. */
  resume_file: string
}
export interface Interview {
  id: number
  /**
   * The `id` of the candidate. The form starts at 0, which stands for none chosen.
   */
  cand_id: number
  round_name: string
  /** "2026-12-24T10:30" */
  sched_at: string
  interviewer: string
  mode: string
  result: string
  feedback: string
  /**
   * The name and phone belong to the candidate and have no field in the interview's form; the list
   * shows them in one column.
   */
  cand_name?: string
  phone?: string
}
/**
 * Three flat lists. A candidate finds its opening by `job_id`, and an interview its candidate by
 * `cand_id`; a `job_id` of 0 matches no opening.
 */
export interface Board {
  jobs: Job[]
  candidates: Candidate[]
  interviews: Interview[]
}

/**
 * "closed" is left out on purpose of the fallback in `tone`, which gives it 'off'.
 */
const jobTones: Record<string, Tone> = { open: 'good', hold: 'warn' }
/**
 * "pending" and "hold" have no entry and so share 'off'.
 */
const resultTones: Record<string, Tone> = { pass: 'good', fail: 'bad' }
/**
 * The label is the stored word, such as "pass", not the form's "Pass".
 */
export const resultPill = (result: string) => pill(result, tone(resultTones, result))
/**
 * Each text is both the stored value and the label, so a changed wording no longer matches
 * candidates saved with the old one.
 */
const sources = ['Referral', 'Walk-in', 'Job portal', 'LinkedIn', 'Website', 'Consultant', 'Campus', 'Other']
/**
 * The keys are stored. The form's choices and the list's "Mode" column both take their texts from
 * here.
 */
export const modes: Record<string, string> = { 'in-person': 'In person', video: 'Video call', phone: 'Phone' }
/**
 * Limited to 0–5 because `repeat` throws on a negative count; 7 gives five stars. `repeat` drops
 * fractions, so 3.5 gives three. A 0 gives an empty text, which the candidate's form replaces with
 * "—".
 */
export const starText = (rating: number) => '★'.repeat(Math.min(Math.max(rating || 0, 0), 5))

const job: Entity<Job> = {
  word: 'Job opening',
  icon: 'bi-briefcase',
  table: 'harlo_job',
  sees: 'mgr',
  edits: 'mgr',
  fields: [
    { name: 'job_title', label: 'Job title', required: true, wide: 6, longest: 80 },
    { name: 'dept_id', label: 'Department', kind: 'choice', from: 'departments', none: '—', start: 0 },
    { name: 'desig_id', label: 'Designation', kind: 'choice', from: 'designations', none: '—', start: 0 },
    { name: 'openings', label: 'Openings', ...figure, start: 1, stored: 'whole' },
    { name: 'location', label: 'Location', longest: 60 },
    { name: 'exp_req', label: 'Experience', hint: 'e.g. 2–4 years', longest: 40 },
    { name: 'salary_range', label: 'Salary range', hint: 'e.g. ₹3–4.5 LPA', longest: 40 },
    { name: 'posted_on', label: 'Posted on', kind: 'date', wide: 4 },
    { name: 'close_by', label: 'Close by', kind: 'date', wide: 4 },
    { name: 'status', label: 'Status', kind: 'choice', options: options({ open: 'Open', hold: 'On hold', closed: 'Closed' }), keeps: true, wide: 4 },
    { name: 'job_desc', label: 'Job description', kind: 'lines', wide: 12 },
  ],
  columns: () => [
    {
      name: 'job_title',
      head: 'Job',
      rest: true,
      show: ({ job_title }) => html`<b>${job_title}</b>`,
      // Empty parts are dropped before joining, so the dot appears only between two texts: "Sales
      // · Pune", but just "Pune" without a department.
      second: ({ dept_name, location }) => [dept_name, location].filter(Boolean).join(' · '),
    },
    { name: 'openings', head: 'Openings', kind: 'count' },
    { name: 'candidates', head: 'Candidates', kind: 'count' },
    { name: 'hired', head: 'Hired', kind: 'count' },
    { name: 'exp_req', head: 'Experience', spare: true },
    { name: 'salary_range', head: 'Salary' },
    { name: 'posted_on', head: 'Posted', kind: 'date', show: ({ posted_on }) => dayText(posted_on) },
    { name: 'close_by', head: 'Close by', kind: 'date', show: ({ close_by }) => dayText(close_by) },
    { name: 'status', head: 'Status', show: ({ status }) => pill(status, tone(jobTones, status)) },
  ],
  empty: 'No job openings yet',
}

/**
 * The choices for the stage are made from `stages` by keeping the label and dropping the tone:
 * `applied: ['Applied', 'off']` becomes `applied: 'Applied'`. The choices for the rating are the
 * numbers 0 to 5 shown as stars.
 */
const candidate: Entity<Candidate> = {
  word: 'Candidate',
  icon: 'bi-person',
  table: 'harlo_candidate',
  alike: true, // two candidates may have the same name, and nothing else is known at first
  sees: 'mgr',
  edits: 'mgr',
  more: { whole: 'emp_id', text: 'resume_file' },
  fields: [
    { name: 'cand_name', label: 'Candidate name', required: true, wide: 6, longest: 100 },
    { name: 'phone', label: 'Phone', longest: 20 },
    { name: 'email', label: 'Email', longest: 100 },
    { name: 'job_id', label: 'Applied for', kind: 'choice', start: 0, wide: 6 },
    { name: 'stage', label: 'Stage', kind: 'choice', options: options(Object.fromEntries(Object.entries(stages).map(([stage, [label]]) => [stage, label]))) },
    { name: 'source', label: 'Source', kind: 'choice', options: sources.map(value => ({ value, text: value })), keeps: true },
    { name: 'exp_years', label: 'Experience (yrs)', ...figure, step: '0.1' },
    { name: 'curr_ctc', label: 'Current CTC', ...figure },
    { name: 'exp_ctc', label: 'Expected CTC', ...figure },
    { name: 'notice_days', label: 'Notice (days)', ...figure, stored: 'whole' },
    {
      name: 'rating',
      label: 'Rating (1–5)',
      kind: 'choice',
      start: 0,
      options: [0, 1, 2, 3, 4, 5].map(value => ({ value, text: starText(value) || '—' })),
    },
    { name: 'id', label: 'Offer', kind: 'section' },
    { name: 'offer_ctc', label: 'Offered CTC', ...figure, wide: 4 },
    { name: 'offer_date', label: 'Offer date', kind: 'date', wide: 4 },
    { name: 'join_date', label: 'Expected joining', kind: 'date', wide: 4 },
    { name: 'remarks', label: 'Remarks', wide: 12, longest: 300 },
  ],
  // Empty: candidates have no list columns here, only a form.
  columns: () => [],
}

/**
 * Ordered by `sched_at` without DESC, so the earliest interview comes first.
 */
const interview: Entity<Interview> = {
  word: 'Interview',
  icon: 'bi-camera-video',
  table: 'harlo_interview',
  order: 'sched_at',
  sees: 'mgr',
  edits: 'mgr',
  fields: [
    { name: 'cand_id', label: 'Candidate', kind: 'choice', required: true, start: 0, wide: 6 },
    { name: 'round_name', label: 'Round', required: true, wide: 6, longest: 60 },
    { name: 'sched_at', label: 'Date & time', kind: 'moment', wide: 4 },
    { name: 'interviewer', label: 'Interviewer', wide: 4, longest: 100 },
    { name: 'mode', label: 'Mode', kind: 'choice', options: options(modes), keeps: true, wide: 4 },
    {
      name: 'result',
      label: 'Result',
      kind: 'choice',
      options: options({ pending: 'Pending', pass: 'Pass', fail: 'Fail', hold: 'On hold' }),
      keeps: true,
      wide: 4,
    },
    { name: 'feedback', label: 'Feedback', kind: 'lines', wide: 12 },
  ],
  columns: () => [
    {
      name: 'sched_at',
      head: 'When',
      wide: true,
      // The markup keeps date and time on one line.
      show: ({ sched_at }) => html`<b class="text-nowrap">${momentText(sched_at)}</b>`,
      // The same moment without markup, for places that take only text.
      words: ({ sched_at }) => momentText(sched_at),
    },
    { name: 'cand_name', head: 'Candidate', party: true, second: ({ phone }) => phone },
    { name: 'round_name', head: 'Round' },
    { name: 'interviewer', head: 'Interviewer' },
    { name: 'mode', head: 'Mode', value: ({ mode }) => modes[mode] ?? mode },
    { name: 'result', head: 'Result', show: ({ result }) => resultPill(result) },
    { name: 'feedback', head: 'Feedback', rest: true },
  ],
  empty: 'No interviews scheduled',
}

// ---- after joining

export interface OnboardingTask {
  id: number
  emp_id: number
  task_name: string
  category: string
  due_date: Day
  /**
   * 0 until the task is done. The form carries it as a hidden field, so it isn't changed by typing
   * there.
   */
  done: number
  /** When the task was ticked. */
  done_at: string
}
/** A new employee, with the number of tasks and how many are done. */
export interface Joiner {
  emp_id: number
  emp_name: string
  doj: Day
  /**
   * `progress` divides by this, and gives 0 for an employee without tasks instead of dividing by
   * 0. 3 of 8 tasks are 37.5, shown as 38; 199 of 200 already round to 100.
   */
  total: number
  /**
   * A count of tasks, unlike `done` in `OnboardingTask`, which is about a single one.
   */
  done: number
}
/** Returns how much of a new employee's tasks is done, in %. */
export const progress = ({ total, done }: Pick<Joiner, 'total' | 'done'>) => (total > 0 ? Math.round((done / total) * 100) : 0)

const onboardTask: Entity<OnboardingTask> = {
  word: 'Onboarding task',
  icon: 'bi-list-check',
  table: 'harlo_onboard_task',
  sees: 'hr',
  more: { text: 'done_at' },
  fields: [
    { name: 'emp_id', label: 'Employee', kind: 'choice', from: 'employees', none: 'Select employee', required: true, start: 0, wide: 6 },
    { name: 'task_name', label: 'Task', required: true, wide: 6, longest: 120 },
    { name: 'category', label: 'Category', start: 'General', wide: 6, longest: 40 },
    { name: 'due_date', label: 'Due', kind: 'date', wide: 6 },
    { name: 'done', label: 'Done', kind: 'hidden', start: 0 },
  ],
  columns: () => [],
}

/**
 * The keys match the table names without "harlo_"; `onboardTask` is therefore renamed to
 * `onboard_task`.
 */
export const hiring = { job, candidate, interview, onboard_task: onboardTask }
