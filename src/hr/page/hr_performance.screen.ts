// Shows the goals, reviews and increments of employees.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { popupForm } from '../../toolkit/page/record-popup.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { html } from '../../toolkit/rules/html.ts'
import { cycles, type Goal } from '../rules/growth.ts'
import { figure } from '../rules/number-boxes.ts'
import { entityList, entityRows } from './entity-list.ts'
import { boot, can } from './harlo.ts'
import { type At, hrScreen } from './screen.ts'
import './growth.css'
import './requests.css'

/** Forms begin with the day on which they open, not the page: it may have been open since yesterday. */
const now = () => today(new Date())
const isMine = ({ emp_id }: { emp_id: number }) => emp_id === boot.me?.emp_id

/** Draws the box for the cycle, and returns the chosen one: from the address, else the current one. */
function cycleOf({ tools, view }: At) {
  const known = cycles(now())
  const cycle = view.cycle ?? known[0]!
  const offered = known.includes(cycle) ? known : [cycle, ...known]
  tools.innerHTML = html`<select class="form-select" id="cycle" aria-label="Cycle" data-no-search="true">${offered.map(
    one => html`<option${one === cycle && html` selected`}>${one}</option>`,
  )}</select>`.text
  const box = the<HTMLSelectElement>('#cycle', tools)
  box.addEventListener('change', () => void screen.turn({ cycle: box.value }))
  return cycle
}

const update = ({ id, goal_title, achieved, self_rating }: Goal) =>
  popupForm<Pick<Goal, 'achieved' | 'self_rating'>>({
    title: 'Update my goal',
    icon: 'bi-bullseye',
    about: html`<p><b>${goal_title}</b></p>`,
    fields: [
      { name: 'achieved', label: 'Achieved so far', wide: 12, longest: 60 },
      { name: 'self_rating', label: 'Self rating (0–5)', ...figure, step: '0.5', wide: 12 },
    ],
    values: { achieved, self_rating },
    save: own => ask('harloGoalSelfUpdate', { id, ...own }),
    saved: 'Saved',
  })

function drawGoals(at: At) {
  const cycle = cycleOf(at)
  at.into.innerHTML = '<div id="goals" class="fills asked"></div>'
  const list = entityList('goal', {
    into: the('#goals', at.into),
    tools: at.tools,
    title: `Goals ${cycle}`,
    empty: `No goals for ${cycle}`,
    startValues: { cycle, status: 'active' },
    read: () => entityRows('goal', { cycle }),
    mayOpen: goal => can('hr') || !isMine(goal),
    actions: [{ name: 'update', label: 'Update', when: isMine, act: async goal => void ((await update(goal)) && (await list.show())) }],
  })
}

function drawReviews(at: At) {
  const cycle = cycleOf(at)
  at.into.innerHTML = '<div id="reviews" class="fills"></div>'
  entityList('review', {
    into: the('#reviews', at.into),
    tools: at.tools,
    title: `Reviews ${cycle}`,
    addText: 'New review',
    empty: `No reviews for ${cycle}`,
    startValues: {
      cycle,
      status: 'draft',
      recommendation: 'none',
      get review_date() {
        return now()
      },
      reviewer: boot.user.name,
    },
    read: () => entityRows('review', { cycle }),
  })
}

function drawIncrements({ into, tools }: At) {
  into.innerHTML =
    html`<div id="increments" class="fills"></div><p class="muted">An increment updates the employee's CTC (and designation for a promotion) from its effective date. Revise the salary structure too, so payroll uses the new pay.</p>`.text
  entityList('increment', {
    into: the('#increments', into),
    tools,
    addText: 'Record increment',
    empty: 'No increments recorded',
    startValues: {
      get eff_date() {
        return now()
      },
      inc_type: 'increment',
    },
    read: () => entityRows('increment'),
  })
}

const screen = hrScreen({
  tabs: {
    goals: { label: 'Goals & KPIs', icon: 'bi-bullseye', draw: drawGoals },
    reviews: { label: 'Reviews & ratings', icon: 'bi-star-half', draw: drawReviews },
    inc: { label: 'Increments', icon: 'bi-graph-up-arrow', when: () => can('view') || can('self'), draw: drawIncrements },
  },
})
