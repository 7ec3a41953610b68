// Shows all that is known of a candidate, and lets HR move, edit, interview and hire them.
import { ask } from '../../toolkit/page/ask.ts'
import { the } from '../../toolkit/page/dom.ts'
import { once } from '../../toolkit/page/once.ts'
import { closeModal, openModal } from '../../toolkit/page/open-modal.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { counted } from '../../toolkit/rules/counted.ts'
import { html } from '../../toolkit/rules/html.ts'
import { wholeRupees } from '../../toolkit/rules/inr.ts'
import { resumeKinds } from '../rules/files.ts'
import { type Board, type Candidate, type Interview, modes, movesFrom, resultPill, type Stage, stagePill, stages, starText } from '../rules/hiring.ts'
import { pill } from '../rules/tones.ts'
import { dayText, momentText } from '../rules/words.ts'
import { addressOf } from './cards.ts'
import { editEntity } from './entity-list.ts'
import { openFile, pickFile } from './files.ts'
import { can } from './harlo.ts'
import { hire } from './hire.ts'
import './profile.css'

/** Returns the choices for the field `job_id`: "General" and all openings. */
export const jobChoices = ({ jobs }: Board) => ({
  job_id: [{ value: 0, text: '— General —' }, ...jobs.map(({ id, job_title }) => ({ value: id, text: job_title }))],
})
/** Returns the choices for the field `cand_id`: all candidates on the board. */
export const candidateChoices = ({ candidates }: Board) => ({
  cand_id: [{ value: '', text: 'Select' }, ...candidates.map(({ id, cand_name }) => ({ value: id, text: cand_name }))],
})

const money = (amount: number) => (amount ? wholeRupees(amount) : '')
const countOrBlank = (count: number, what: string) => (count ? counted(count, what) : '')

/** Opens the pop-up about a candidate. When the pop-up has closed, resolves to true if the board must be read again. */
export async function openCandidate(candidate: Candidate, board: Board): Promise<boolean> {
  const { id, cand_name, stage, resume_file } = candidate
  const job = board.jobs.find(({ id }) => id === candidate.job_id)
  const rounds = board.interviews.filter(({ cand_id }) => cand_id === id)
  const letter = addressOf({ to: 'hr_documents', query: { tab: 'letters', cand: String(id) } })
  const details: [label: string, value: string][] = [
    ['Phone', candidate.phone],
    ['Email', candidate.email],
    ['Source', candidate.source],
    ['Experience', countOrBlank(candidate.exp_years, 'yr')],
    ['Current CTC', money(candidate.curr_ctc)],
    ['Expected CTC', money(candidate.exp_ctc)],
    ['Notice', countOrBlank(candidate.notice_days, 'day')],
    ['Offered CTC', money(candidate.offer_ctc)],
    ['Joining', dayText(candidate.join_date)],
    ['Remarks', candidate.remarks],
  ]
  const round = ({ round_name, sched_at, interviewer, mode, feedback, result }: Interview, place: number) =>
    html`<li><button type="button" data-round="${place}"><span><b>${round_name}</b> <span class="muted">${[momentText(sched_at), interviewer, modes[mode] ?? mode].filter(Boolean).join(' · ')}</span>${
      feedback && html`<br>${feedback}`
    }</span>${resultPill(result)}</button></li>`

  const popup = Object.assign(document.createElement('div'), { className: 'modal candidate', tabIndex: -1, ariaLabel: cand_name })
  popup.innerHTML = html`<div class="modal-dialog modal-lg modal-dialog-scrollable"><div class="modal-content">
    <div class="modal-header"><h2 class="modal-title"><i class="bi bi-person"></i> ${cand_name}</h2>${stagePill(stage)}${job && pill(job.job_title, 'info')}<span class="warn">${starText(candidate.rating)}</span>
      <button type="button" class="btn-close" data-bs-dismiss="modal" title="Close (Esc)"></button></div>
    <div class="modal-body"><div class="moves">${movesFrom(stage).map(to => html`<button type="button" class="btn btn-quiet" data-move="${to}">→ ${stages[to][0]}</button>`)}</div>
      <div class="columns-2"><section class="sheet"><div class="card-head"><h2>Details</h2><button type="button" class="card-link" data-does="edit">Edit</button></div>
        <dl class="pairs">${details.map(([label, value]) => html`<dt>${label}</dt><dd>${value || html`<span class="muted">—</span>`}</dd>`)}</dl></section>
      <section class="sheet"><div class="card-head"><h2>Interviews</h2><button type="button" class="card-link" data-does="schedule">Schedule</button></div>${
        rounds.length > 0 ? html`<ul class="rounds">${rounds.map(round)}</ul>` : html`<p class="none">No interviews yet</p>`
      }</section></div></div>
    <div class="modal-footer"><button type="button" class="btn btn-quiet" data-does="upload">${resume_file ? 'Replace' : 'Upload'} resume</button>${
      resume_file && html`<button type="button" class="btn btn-quiet" data-does="resume">Resume</button>`
    }${letter && html`<a class="btn btn-quiet" href="${letter}">Offer letter</a>`}${
      stage === 'hired'
        ? stagePill(stage)
        : can('hr') && html`<button type="button" class="btn btn-quiet btn-good-quiet" data-does="hire">Hire → create employee</button>`
    }</div></div></div>`.text
  document.body.append(popup)

  let hasChanged = false
  const refresh = () => {
    hasChanged = true
    closeModal(popup)
  }
  async function sent(send: () => Promise<{ success: boolean; message?: string }>, said: string) {
    const { success, message } = await ui.busy('Please wait…', send)
    if (!success) {
      hasChanged = true // without an answer it may be done all the same
      return ui.alert('Not done', message || 'Something went wrong', 'error')
    }
    ui.toast(said)
    refresh()
  }
  let next: (() => Promise<unknown>) | undefined
  /** Closes the pop-up, and then does this. */
  const then = (work: typeof next) => {
    next = work
    closeModal(popup)
  }
  const schedule = async (row: Partial<Interview>) => {
    if (await editEntity('interview', row, { choices: candidateChoices(board) })) refresh()
  }
  const does: Record<string, () => unknown> = {
    edit: () => then(() => editEntity('candidate', candidate, { choices: jobChoices(board) })),
    schedule: () => schedule({ cand_id: id, round_name: `Round ${rounds.length + 1}` }),
    async upload() {
      const file = await pickFile(resumeKinds)
      if (file) await sent(() => ask('harloCandidateResume', { id, file_b64: file.b64, file_ext: file.ext }), 'Resume uploaded')
    },
    resume: () => openFile('resume', id),
    hire: () => then(() => hire(candidate, job)),
  }
  const act = once(async (button: HTMLElement) => {
    const { move, round, does: what } = button.dataset
    if (move) await sent(() => ask('harloSave', { entity: 'candidate', row: { id, stage: move } }), `Moved to ${stages[move as Stage][0]}`)
    else if (round) await schedule(rounds[Number(round)]!)
    else await does[what!]!()
  })
  popup.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('[data-move], [data-round], [data-does]')
    if (button) void act(button)
  })
  const closed = openModal(popup)
  the('.modal-footer :is(.btn-primary, .btn)', popup).focus()
  await closed
  popup.remove()
  return Boolean(await next?.()) || hasChanged
}
