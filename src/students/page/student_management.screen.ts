// The five steps in which a school sets up its fees, each of them a page of its own.
import { usable } from '../../toolkit/page/controls.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { go } from '../../toolkit/page/go.ts'
import { keepText } from '../../toolkit/page/known.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { ScreenName } from '../../toolkit/rules/screens.ts'
import './students.css'

const LAST = 'student_mgmt_last_opened'
const steps: [key: string, title: string, text: string, icon: string, opens: ScreenName, tint: string][] = [
  ['class', 'Class Creation', 'Create and manage classes.', 'bi-mortarboard', 'class_master', '#1d5a9e'],
  ['batch', 'Batch, Academic Year & Students', 'Create batches, academic years, and enrol students.', 'bi-people', 'batch_students', '#6b3fa0'],
  ['frequency', 'Setup Fees Frequency', 'Set how often each fee item is charged.', 'bi-arrow-repeat', 'fee_frequency', '#96590a'],
  ['assign', 'Assign Fees to Class & Batch', 'Build and apply a fee schedule to a class & batch.', 'bi-diagram-3', 'fee_assign', '#1b6e43'],
  ['generate', 'Generate Temporary Fees Structure', 'Excel-style bulk fee generation for a class & batch.', 'bi-table', 'fee_sheet', '#a5303f'],
]

const last = localStorage.getItem(LAST)
show(html`<div class="page-head"><h1>Classes & Fee Set-up</h1><input type="search" id="moduleSearch" class="form-control list-search" placeholder="Search" autocomplete="off"></div>
  <ol class="school-steps">${steps.map(
    (
      [key, title, text, icon, _opens, tint],
      place,
    ) => html`<li><button type="button" class="sheet" data-key="${key}"><b class="step-dot">${place + 1}</b><i class="bi step-icon ${icon}" style="--tint: ${tint}"></i>
      <span><b>${title}</b>${key === last && html` <span class="badge-soft">LAST</span>`}<br><span class="muted">${text}</span></span><i class="bi bi-arrow-right"></i></button></li>`,
  )}</ol><p class="muted" id="noModule" hidden></p>`)

the('.school-steps').addEventListener('click', ({ target }) => {
  const key = (target as Element).closest<HTMLElement>('[data-key]')?.dataset.key
  const step = steps.find(([own]) => own === key)
  if (!step) return
  keepText(LAST, step[0])
  go(step[4])
})
const box = the<HTMLInputElement>('#moduleSearch')
box.addEventListener('input', () => {
  const typed = box.value.trim().toLowerCase()
  const cards = [...document.querySelectorAll<HTMLElement>('.school-steps li')]
  for (const [place, card] of cards.entries()) card.hidden = !`${steps[place]![1]} ${steps[place]![2]}`.toLowerCase().includes(typed)
  the('#noModule').hidden = cards.some(card => !card.hidden)
  the('#noModule').textContent = `No module matches "${box.value}".`
})
const beside = (by: 1 | -1) => (from: HTMLElement) => {
  const cards = [...document.querySelectorAll<HTMLElement>('.school-steps button')].filter(usable)
  return cards[cards.indexOf(from) + by] ?? (by < 0 ? box : from)
}
focusFlow('#page', [
  { at: '#moduleSearch', Enter: '.school-steps button', ArrowDown: '.school-steps button' },
  { at: '.school-steps button', ArrowDown: beside(1), ArrowUp: beside(-1) },
])
the('.school-steps button').focus()
