// The lists for an employee's development: goals, reviews, increments and training.
import { addMonths, type Day } from '../../toolkit/rules/calendar.ts'
import type { Column } from '../../toolkit/rules/columns.ts'
import { html } from '../../toolkit/rules/html.ts'
import { wholeRupees } from '../../toolkit/rules/inr.ts'
import type { Boot } from './boot.ts'
import type { Entity } from './entities.ts'
import { figure, money } from './number-boxes.ts'
import { pill, type Tone } from './tones.ts'
import { dayText } from './words.ts'

/**
 * Describes five kinds of records of an employee's development as plain `Entity` objects: `fields`
 * for the form, a `columns` function for the list, and, for reviews and increments, a `follows`
 * function that works out values without a box of their own. The helpers at the top turn raw
 * values into pills, stars and texts, so a label in a form and in a list comes from the same
 * table. The shared field parts are spread into the entities while the module loads, so they must
 * stay above them. `columns` runs only when called, and increments alone need the `boot` data for
 * it. Other code reaches the entities through `growth`, under its keys.
 */
const options = (texts: Record<string, string>) => Object.entries(texts).map(([value, text]) => ({ value, text }))
/** Returns a pill with the label and tone of a value. A value of another system keeps its own word. */
const toned = (texts: Record<string, string>, tones: Record<string, Tone>, value: string, other: Tone) =>
  pill(Object.hasOwn(texts, value) ? texts[value]! : value, Object.hasOwn(tones, value) ? tones[value]! : other)

/** Returns the names of the periods for goals and reviews, the current financial year first: "FY2026-27", "Q1-2026", "H1-2026". */
export function cycles(today: Day) {
  // The financial year starts in April, so going three months back gives the year it began in:
  // 2027-02-10 becomes November 2026 and gives 2026, while 2027-04-01 becomes January 2027 and
  // gives 2027. Quarters and halves use this year too, so in February 2027 the list still has
  // "Q4-2026".
  const year = Number(addMonths(today, -3).slice(0, 4))
  // Only the last two digits of the second year are kept: 2026 gives "FY2026-27", and 2099 gives
  // "FY2099-00".
  const financial = (from: number) => `FY${from}-${String(from + 1).slice(2)}`
  // Gives eight names. The year before is offered only as a whole financial year, not by quarters
  // or halves.
  return [financial(year), financial(year - 1), ...[1, 2, 3, 4].map(quarter => `Q${quarter}-${year}`), ...[1, 2].map(half => `H${half}-${year}`)]
}

/** Returns the markup of a rating: five stars, some of them full, and the figure, such as "3.5". Without a rating it is "—". */
function stars(rating: number | string | null | undefined) {
  // Null, undefined, an empty text and a text that is no number all become 0 here, and 0 counts as
  // "not rated".
  const value = Number(rating) || 0
  if (!value) return '—'
  // Half a star is rounded up: 3.5 shows four full stars beside the figure 3.5. The limits keep
  // both counts for `repeat` between 0 and 5; a negative count would throw.
  const full = Math.min(Math.max(Math.round(value), 0), 5)
  // The full stars stand in `<b>` and the rest outside it, so style alone tells them apart.
  return html`<span class="stars" title="${value.toFixed(1)} of 5"><b>${'★'.repeat(full)}</b>${'★'.repeat(5 - full)} <small>${value.toFixed(1)}</small></span>`
}

/** Returns a list's column for ratings. Files have only the figure: without colours, all five stars would look full there. */
const ratingColumn = <Name extends string>(name: Name, head: string): Column<Record<Name, number>> => ({
  name,
  head,
  // Treats 0 and missing ratings as `stars` does, so the list and a file agree: 4 gives "4.0", 0
  // gives "—".
  words: row => (Number(row[name]) ? Number(row[name]).toFixed(1) : '—'),
  show: row => stars(row[name]),
})

/**
 * Spread into the form of every entity here that belongs to an employee. It starts at 0, which
 * stands for no employee chosen. `as const` keeps `kind` as the literal 'choice' instead of any
 * string, which typed fields need.
 */
const employee = { name: 'emp_id', label: 'Employee', kind: 'choice', from: 'employees', none: 'Select employee', required: true, start: 0 } as const
const name = { name: 'emp_name', head: 'Employee', party: true } as const
/**
 * `step` comes after the spread so that it wins over a step in `figure`. Goals are rated in
 * halves.
 */
const rating = { ...figure, step: '0.5' } as const
/**
 * Reviews are scored in tenths, finer than goals, so a score can fall just beside a limit in
 * `bands`, such as 3.4.
 */
const score = { ...figure, step: '0.1' } as const

// ---- goals and reviews

export interface Goal {
  id: number
  emp_id: number
  cycle: string
  goal_title: string
  kpi: string
  /**
   * Target and result are free texts, so nothing here compares them. Whether the goal was met is
   * told by `status` alone.
   */
  target: string
  achieved: string
  /**
   * In percent. The list shows 0 as "—", the same as no weight.
   */
  weight: number
  due_date: Day
  /**
   * 0 means not rated yet, for this rating and the manager's.
   */
  self_rating: number
  mgr_rating: number
  status: string
  /**
   * Has no field in the form; only the list's employee column uses it.
   */
  emp_name: string
}
/**
 * The keys are the values that records hold, and the texts are what people see. The form's choices
 * and the list's pills both come from here.
 */
const goalStates = { active: 'Active', achieved: 'Achieved', missed: 'Missed', dropped: 'Dropped' }

const goal: Entity<Goal> = {
  word: 'Goal',
  icon: 'bi-bullseye',
  table: 'harlo_goal',
  sees: 'team',
  edits: 'mgr',
  fields: [
    { ...employee, wide: 8 },
    { name: 'cycle', label: 'Cycle', required: true, wide: 4, longest: 20 },
    { name: 'goal_title', label: 'Goal', required: true, wide: 12, longest: 200 },
    { name: 'kpi', label: 'KPI / measure', wide: 12, longest: 200 },
    { name: 'target', label: 'Target', longest: 60 },
    { name: 'achieved', label: 'Achieved', longest: 60 },
    { name: 'weight', label: 'Weight %', ...figure },
    { name: 'due_date', label: 'Due', kind: 'date' },
    { name: 'self_rating', label: 'Self rating (0–5)', ...rating, wide: 4 },
    { name: 'mgr_rating', label: 'Manager rating (0–5)', ...rating, wide: 4 },
    { name: 'status', label: 'Status', kind: 'choice', options: options(goalStates), keeps: true, wide: 4 },
  ],
  columns: () => [
    name,
    { name: 'goal_title', head: 'Goal', rest: true, show: ({ goal_title }) => html`<b>${goal_title}</b>`, second: ({ kpi }) => kpi },
    { name: 'target', head: 'Target' },
    { name: 'achieved', head: 'Achieved' },
    { name: 'weight', head: 'Weight', kind: 'count', words: ({ weight }) => (weight ? `${weight}%` : '—') },
    ratingColumn('self_rating', 'Self'),
    ratingColumn('mgr_rating', 'Manager'),
    {
      name: 'status',
      head: 'Status',
      // "active" has no tone of its own and takes 'info'. So does a status that `goalStates`
      // doesn't know, which is shown in its own word.
      show: ({ status }) => toned(goalStates, { achieved: 'good', missed: 'bad', dropped: 'off' }, status, 'info'),
    },
  ],
}

export interface Review {
  id: number
  emp_id: number
  cycle: string
  review_date: Day
  reviewer: string
  /**
   * 0 means no score. `verdict` relies on this for both scores.
   */
  self_score: number
  mgr_score: number
  strengths: string
  improvements: string
  recommendation: string
  status: string
  emp_name: string
  /**
   * Worked out by `verdict` with `rating_band`; neither can be typed into the form.
   */
  final_score: number
  rating_band: string
}
/**
 * "none" is a stored value like the others, so the list has to treat it apart to show "—".
 */
const recommendations = { none: 'None', increment: 'Increment', promotion: 'Promotion', pip: 'Performance improvement plan' }
const reviewStates = { draft: 'Draft', submitted: 'Submitted', closed: 'Closed' }

/**
 * Each number is the lowest score of its band. The order must stay from high to low, because
 * `verdict` takes the first band whose limit is reached: with the lowest first, a 4.8 would be
 * "Needs improvement".
 */
const bands = [
  [4.5, 'Outstanding'],
  [3.5, 'Exceeds expectations'],
  [2.5, 'Meets expectations'],
  [1.5, 'Needs improvement'],
] as const
/**
 * Returns a review's `final_score`: the manager's score, else the employee's own, else 0. `rating_band` is the name for that score, such as "Outstanding"; ''
 * for 0.
 */
export function verdict({ mgr_score, self_score }: Pick<Review, 'mgr_score' | 'self_score'>) {
  // `||` passes over a 0, so the employee's score counts until the manager has given one. The two
  // are never averaged: 3 from the manager and 5 from the employee give 3.
  const final_score = mgr_score || self_score || 0
  // 3.5 gives "Exceeds expectations" and 3.4 "Meets expectations". Below 1.5 no band is found,
  // which gives "Unsatisfactory". The score is tested for 0 first, or a review without scores
  // would get that name too.
  const rating_band = final_score ? (bands.find(([from]) => final_score >= from)?.[1] ?? 'Unsatisfactory') : ''
  return { final_score, rating_band }
}

const review: Entity<Review> = {
  word: 'Performance review',
  icon: 'bi-star-half',
  table: 'harlo_review',
  sees: 'team',
  edits: 'mgr',
  // True for any status but "draft", including one that `reviewStates` doesn't know.
  tells: ({ status }) => status !== 'draft',
  follows: verdict,
  fields: [
    { ...employee, wide: 6 },
    { name: 'cycle', label: 'Cycle', required: true, longest: 20 },
    { name: 'review_date', label: 'Review date', kind: 'date' },
    { name: 'reviewer', label: 'Reviewer', wide: 6, longest: 100 },
    { name: 'self_score', label: 'Self score (0–5)', ...score },
    { name: 'mgr_score', label: 'Manager score (0–5)', ...score },
    { name: 'strengths', label: 'Strengths', kind: 'lines', wide: 12 },
    { name: 'improvements', label: 'Areas to improve', kind: 'lines', wide: 12 },
    { name: 'recommendation', label: 'Recommendation', kind: 'choice', options: options(recommendations), keeps: true, wide: 6 },
    { name: 'status', label: 'Status', kind: 'choice', options: options(reviewStates), keeps: true, wide: 6 },
  ],
  columns: () => [
    { ...name, rest: true },
    { name: 'review_date', head: 'Date', kind: 'date', show: ({ review_date }) => dayText(review_date) },
    { name: 'reviewer', head: 'Reviewer' },
    ratingColumn('final_score', 'Final score'),
    { name: 'rating_band', head: 'Rating', value: ({ rating_band }) => rating_band || '—' },
    {
      name: 'recommendation',
      head: 'Recommendation',
      // Both an empty recommendation and "none" show as "—". Only "pip" is marked as bad; the
      // others, and unknown words, get the good tone.
      show: ({ recommendation }) => (recommendation && recommendation !== 'none' ? toned(recommendations, { pip: 'bad' }, recommendation, 'good') : '—'),
    },
    { name: 'status', head: 'Status', show: ({ status }) => toned(reviewStates, { closed: 'good', submitted: 'info' }, status, 'off') },
  ],
}

// ---- pay

export interface Increment {
  id: number
  emp_id: number
  eff_date: Day
  inc_type: string
  /**
   * 0 when there was no pay before, which makes `pct` null instead of dividing by 0.
   */
  old_ctc: number
  new_ctc: number
  /**
   * 0 when the designation stays the same.
   */
  new_desig_id: number
  remarks: string
  emp_name: string
  /** The change of the pay in %; null when there was no pay before. */
  pct: number | null
}
/** An increment as the employee's profile lists it. */
export type OwnIncrement = Pick<Increment, 'eff_date' | 'inc_type' | 'old_ctc' | 'new_ctc' | 'pct' | 'remarks'> & { id?: number }
const incrementTypes = { increment: 'Increment', promotion: 'Promotion', correction: 'Correction' }

/** Returns as `pct` the change of the pay in percent, with one decimal. Null when there was no pay before. */
export const payChange = ({ old_ctc, new_ctc }: Pick<Increment, 'old_ctc' | 'new_ctc'>) => ({
  pct: old_ctc > 0 ? Math.round(((new_ctc - old_ctc) / old_ctc) * 1000) / 10 : null,
})
/**
 * A negative number brings its own minus, so only the plus is added; no change reads "+0%". A rise
 * from 600000 to 650000 is 83.3 thousandths, rounded to 83, and so "+8.3%".
 */
const changeText = ({ pct }: Pick<Increment, 'pct'>) => (pct === null ? '—' : `${pct < 0 ? '' : '+'}${pct}%`)

const increment: Entity<Increment> = {
  word: 'Increment',
  icon: 'bi-graph-up-arrow',
  table: 'harlo_increment',
  order: 'eff_date DESC',
  sees: 'own',
  alike: true, // the old pay is filled in by the server, so a second increment may look the same
  follows: payChange,
  more: { whole: 'counts was_desig_id', money: 'was_ctc' },
  fields: [
    { ...employee, wide: 6 },
    { name: 'eff_date', label: 'Effective from', kind: 'date', required: true },
    { name: 'inc_type', label: 'Type', kind: 'choice', options: options(incrementTypes), keeps: true },
    { name: 'old_ctc', label: 'Old annual CTC', ...money, hint: 'As it is', wide: 4 },
    { name: 'new_ctc', label: 'New annual CTC', ...money, required: true, wide: 4 },
    { name: 'new_desig_id', label: 'New designation (promotion)', kind: 'choice', from: 'designations', none: '— Same —', start: 0, wide: 4 },
    { name: 'remarks', label: 'Remarks', wide: 12, longest: 200 },
  ],
  // Takes `boot` because a row holds only the id of the new designation, not its name.
  columns: (boot: Boot) => [
    name,
    { name: 'eff_date', head: 'Effective', kind: 'date', show: ({ eff_date }) => dayText(eff_date) },
    { name: 'inc_type', head: 'Type', show: ({ inc_type }) => toned(incrementTypes, { promotion: 'violet' }, inc_type, 'info') },
    { name: 'old_ctc', head: 'Old CTC', kind: 'amount', show: ({ old_ctc }) => wholeRupees(old_ctc) },
    { name: 'new_ctc', head: 'New CTC', kind: 'amount', show: ({ new_ctc }) => html`<b>${wholeRupees(new_ctc)}</b>` },
    {
      name: 'pct',
      head: 'Change',
      kind: 'count',
      words: changeText,
      // Null is tested first: `null < 0` is false, so it would otherwise be coloured as a rise. No
      // change counts as good.
      show: row => (row.pct === null ? '—' : html`<span class="${row.pct < 0 ? 'bad' : 'good'}">${changeText(row)}</span>`),
    },
    {
      name: 'new_desig_id',
      head: 'New designation',
      // "—" for 0, and also for an id that isn't among the designations in `boot`.
      value: ({ new_desig_id }) => boot.designations.find(({ id }) => id === new_desig_id)?.desig_name ?? '—',
    },
    { name: 'remarks', head: 'Remarks', rest: true },
  ],
}

// ---- training

export interface Training {
  id: number
  title: string
  trainer: string
  mode: string
  location: string
  start_date: Day
  end_date: Day
  status: string
  descr: string
}
export interface Enrolment {
  id: number
  training_id: number
  emp_id: number
  attend_status: string
  /**
   * A text, unlike the scores of a review, so it can't be used in sums as it is.
   */
  score: string
  feedback: string
  emp_name: string
}
export const trainingModes: Record<string, string> = { classroom: 'Classroom', online: 'Online', 'on-job': 'On the job', external: 'External' }
const trainingStates = { planned: 'Planned', ongoing: 'Ongoing', completed: 'Completed', cancelled: 'Cancelled' }
/**
 * No labels are passed, so the pill shows the stored word, such as "completed", not "Completed". A
 * planned training gets 'off'.
 */
export const trainingPill = (status: string) => toned({}, { completed: 'good', ongoing: 'info', cancelled: 'bad' }, status, 'off')
/**
 * These words are both the stored values and the texts of the form's choices, in this order.
 */
export const attended = ['enrolled', 'attended', 'absent', 'certified'] as const
/**
 * "enrolled" and "absent" share the 'info' tone; only the word tells them apart.
 */
export const attendedPill = (status: string) => toned({}, { attended: 'good', certified: 'good' }, status, 'info')

const training: Entity<Training> = {
  word: 'Training',
  icon: 'bi-mortarboard',
  table: 'harlo_training',
  order: 'start_date DESC',
  fields: [
    { name: 'title', label: 'Training', required: true, wide: 12, longest: 120 },
    { name: 'trainer', label: 'Trainer', wide: 4, longest: 100 },
    { name: 'mode', label: 'Mode', kind: 'choice', options: options(trainingModes), keeps: true, wide: 4 },
    { name: 'location', label: 'Location / link', wide: 4, longest: 200 },
    { name: 'start_date', label: 'Start', kind: 'date', wide: 4 },
    { name: 'end_date', label: 'End', kind: 'date', wide: 4 },
    { name: 'status', label: 'Status', kind: 'choice', options: options(trainingStates), keeps: true, wide: 4 },
    { name: 'descr', label: 'Description', kind: 'lines', wide: 12 },
  ],
  // Empty: this entity describes no list columns, only the form.
  columns: () => [],
}
const enrolment: Entity<Enrolment> = {
  word: 'Enrolment',
  icon: 'bi-mortarboard',
  table: 'harlo_training_emp',
  sees: 'own',
  fields: [
    { name: 'training_id', label: 'Training', kind: 'choice', required: true, start: 0 },
    { ...employee },
    { name: 'attend_status', label: 'Status', kind: 'choice', options: attended.map(value => ({ value, text: value })) },
    { name: 'score', label: 'Score' },
    { name: 'feedback', label: 'Feedback' },
  ],
  columns: () => [],
}

/**
 * The keys match the table names without "harlo_", which is why enrolments stand under
 * `training_emp`.
 */
export const growth = { goal, review, increment, training, training_emp: enrolment }
