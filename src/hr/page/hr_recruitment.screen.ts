// Shows job openings, candidates by stage, and interviews.
import { must } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import { circle } from '../../toolkit/rules/columns.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { type Board, type Candidate, stages, starText } from '../rules/hiring.ts'
import { candidateChoices, jobChoices, openCandidate } from './candidate.ts'
import { editEntity, entityList } from './entity-list.ts'
import { boot } from './harlo.ts'
import { type At, hrScreen } from './screen.ts'
import './hiring.css'

const board = async () => (await must('harloRecruitBoard'))!
const jobOf = ({ jobs }: Board, { job_id }: Candidate) => jobs.find(({ id }) => id === job_id)

const card = (candidate: Candidate, now: Board) => {
  const { id, cand_name, exp_years, rating } = candidate
  const about = [jobOf(now, candidate)?.job_title ?? 'General', exp_years > 0 && counted(exp_years, 'yr')].filter(Boolean).join(' · ')
  return html`<button type="button" class="sheet" id="candidate${id}" data-candidate="${id}">${circle(cand_name)}<b title="${cand_name}">${cand_name}</b><span class="muted" title="${about}">${about}</span>${
    rating > 0 && html`<span class="warn">${starText(rating)}</span>`
  }</button>`
}

/** Moves the cursor by arrow keys from card to card, and to the next stage that has cards. */
function walk(event: KeyboardEvent) {
  const column = (event.target as Element).closest('section')
  const down = { ArrowDown: 1, ArrowUp: -1 }[event.key] ?? 0
  const right = { ArrowRight: 1, ArrowLeft: -1 }[event.key] ?? 0
  if (!column || (!down && !right)) return
  const cards = (of: Element) => [...of.querySelectorAll<HTMLElement>('[data-candidate]')]
  const columns = [...column.parentElement!.children].filter(one => cards(one).length > 0)
  const there = cards(columns[columns.indexOf(column) + right] ?? column)
  const place = cards(column).indexOf(event.target as HTMLElement) + down
  event.preventDefault()
  there[Math.min(Math.max(place, 0), there.length - 1)]?.focus()
}

async function drawPipeline({ into, tools, view, isOver }: At) {
  const now = await board()
  if (isOver()) return
  const job_id = now.jobs.some(({ id }) => String(id) === view.job) ? Number(view.job) : 0
  tools.innerHTML = html`<select class="form-select" id="job" aria-label="Job" data-no-search="true"><option value="">All jobs</option>${now.jobs.map(
    ({ id, job_title }) => html`<option value="${id}"${id === job_id && html` selected`}>${job_title}</option>`,
  )}</select><button type="button" class="btn btn-primary" id="add" data-kbd="new">Add candidate</button>`.text
  const jobs = the<HTMLSelectElement>('#job', tools)
  jobs.addEventListener('change', () => void screen.turn({ job: jobs.value }))
  the('#add', tools).addEventListener(
    'click',
    async () => void ((await editEntity('candidate', {}, { startValues: { job_id, stage: 'applied' }, choices: jobChoices(now) })) && (await screen.reload())),
  )
  const candidates = now.candidates.filter(candidate => !job_id || candidate.job_id === job_id)
  into.innerHTML = html`<div class="fills pipeline">${Object.entries(stages).map(([stage, [label]]) => {
    const here = candidates.filter(candidate => candidate.stage === stage)
    return html`<section aria-label="${label}"><h2>${label} <span class="muted">${here.length}</span></h2><div>${
      here.length > 0 ? here.map(candidate => card(candidate, now)) : html`<p class="none">—</p>`
    }</div></section>`
  })}</div>`.text
  the('.pipeline', into).addEventListener('keydown', walk)
  the('.pipeline', into).addEventListener('click', async ({ target }) => {
    const id = (target as Element).closest<HTMLElement>('[data-candidate]')?.dataset.candidate
    const candidate = now.candidates.find(candidate => String(candidate.id) === id)
    if (candidate && (await openCandidate(candidate, now))) await screen.reload()
  })
}

const department = (dept_id: number) => boot.departments.find(({ id }) => id === dept_id)?.dept_name ?? ''

function drawJobs({ into, tools }: At) {
  into.innerHTML = '<div id="jobs" class="fills"></div>'
  entityList('job', {
    into: the('#jobs', into),
    tools,
    startValues: {
      status: 'open',
      openings: 1,
      // The day when the form opens: the page may have been open since yesterday.
      get posted_on() {
        return today(new Date())
      },
    },
    async read() {
      const { jobs, candidates } = await board()
      return jobs.map(job => {
        const his = candidates.filter(({ job_id }) => job_id === job.id)
        return { ...job, dept_name: department(job.dept_id), candidates: his.length, hired: his.filter(({ stage }) => stage === 'hired').length }
      })
    },
    actions: [{ name: 'pipeline', label: 'Pipeline', act: ({ id }) => screen.turn({ tab: 'pipe', job: String(id) }) }],
  })
}

async function drawInterviews({ into, tools, isOver }: At) {
  const now = await board()
  if (isOver()) return
  into.innerHTML = '<div id="interviews" class="fills"></div>'
  const listed = ({ interviews, candidates }: Board) =>
    interviews.flatMap(interview => {
      const candidate = candidates.find(({ id }) => id === interview.cand_id)
      return candidate ? { ...interview, cand_name: candidate.cand_name, phone: candidate.phone } : []
    })
  let first: Board | undefined = now
  entityList('interview', {
    into: the('#interviews', into),
    tools,
    addText: 'Schedule interview',
    choices: candidateChoices(now),
    async read() {
      const shown = first ?? (await board())
      first = undefined
      return listed(shown)
    },
  })
}

const screen = hrScreen({
  tabs: {
    pipe: { label: 'Candidate pipeline', icon: 'bi-kanban', draw: drawPipeline },
    jobs: { label: 'Job openings', icon: 'bi-briefcase', draw: drawJobs },
    ints: { label: 'Interviews', icon: 'bi-camera-video', draw: drawInterviews },
  },
})
