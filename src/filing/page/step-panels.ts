// The steps of a return on the page: the list of all, and the panel of the one that is open.
import { usable } from '../../toolkit/page/controls.ts'
import { the } from '../../toolkit/page/dom.ts'
import { focusFlow } from '../../toolkit/page/focus-flow.ts'
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import { isFree } from '../../toolkit/page/list-filter.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { html } from '../../toolkit/rules/html.ts'
import { lookOf } from '../rules/portal.ts'
import { isRefused, type Sending } from '../rules/progress.ts'
import { unlessBusy } from './portal.ts'
import type { Profile, Shown, Step, Visit } from './profile.ts'
import { byStatus } from './sent-shown.ts'

interface Options<Own> {
  /** The steps by key, in any order. */
  steps: Record<string, Step<Own>>
  flows: Profile<Own>['flows']
  /** Returns the open period. */
  now: () => Visit<Own>
  /** Draws the whole page, and calls `draw` for the steps. */
  redraw: () => void
  /** Asks the portal how far it is with a step. */
  check: (step: Sending) => Promise<unknown>
}

/** The steps that can be shown without the server's log. */
const needNoLog = ['connect', 'prepare', 'nilcheck']

const panelMarkup = <Own>([key, { results, form, boxes, acts = [], sending }]: [string, Step<Own>]) =>
  html`<div class="step-panel" data-step="${key}" hidden><div class="step-body"><div class="step-results" id="${results}"></div>${
    sending && html`<button type="button" class="new-one check-status" id="${sending.check}">Check status</button>`
  }${form}</div>${boxes}<div class="step-foot"><p></p><button type="button" class="btn btn-quiet" data-prev><span>Back</span><span class="key">ALT+←</span></button>${acts.map(
    ({ id, text }, place) => html`<button type="button" class="btn btn-quiet" id="${id}"${place === 0 && html` data-act`}>${text}</button>`,
  )}<button type="button" class="btn btn-quiet" data-next>Next<span class="key">ALT+→</span></button></div></div>`

const isFailed = <Own>({ sending }: Step<Own>, now: Visit<Own>) => sending !== undefined && isRefused(now.sent[sending.step])

/** A few words on how far a step is, for the list of steps. */
function noteOf<Own>(key: string, step: Step<Own>, now: Visit<Own>) {
  if (isFailed(step, now)) return 'Needs attention'
  if (step.isDone(now)) return key === 'file' ? 'Filed' : 'Done'
  const sent = step.sending && now.sent[step.sending.step]
  return step.note?.(now) || (sent?.ref ? (sent.status ? sent.status.label || 'Unknown' : step.sending!.unasked) : 'To do')
}

/** A row in the list of steps. */
function stepRow<Own>(key: string, number: number, step: Step<Own>, now: Visit<Own>, isCurrent: boolean): KeptRow {
  const [isDone, hasFailed] = [step.isDone(now), isFailed(step, now)]
  const look = [hasFailed ? 'failed' : isDone && 'done', isCurrent && 'current'].filter(Boolean).join(' ')
  return [
    key,
    html`<li class="${look}"><button type="button" data-go="${key}" title="${step.title}"${isCurrent && html` aria-current="step"`}><span class="step-mark">${hasFailed ? '✕' : isDone ? '✓' : number}</span><b>${step.title}</b><small>${noteOf(key, step, now)}</small></button></li>`,
  ]
}

/** What the portal has now, at the top of a panel. */
const stateRows = ({ head, look, says, more, sent }: Shown): KeptRow[] => [
  [
    'state',
    html`<div class="portal-state"><strong class="${look}">${head}</strong>${sent?.ref && html`<span class="second">Reference ID ${sent.ref} · Status <b class="${lookOf(sent.status)}">${sent.status ? sent.status.label || 'Unknown' : 'Not checked'}</b></span>`}${says && html`<p>${says}</p>`}</div>`,
  ],
  ...(more ? [['more', html`<div class="more">${more}</div>`] as const] : []),
]

/** Highlights the panel's button that leads on, or none. The cursor follows from another button of the foot, and from "Check status". */
function highlight(panel: HTMLElement, ahead: Shown['ahead']) {
  for (const [way, place] of Object.entries({ back: '[data-prev]', act: '[data-act]', next: '[data-next]' })) {
    const button = panel.querySelector<HTMLElement>(place)
    const isAhead = way === ahead
    const leadsNow = isAhead && !button?.classList.contains('btn-primary')
    button?.classList.toggle('btn-primary', isAhead)
    button?.classList.toggle('btn-quiet', !isAhead)
    if (leadsNow && document.activeElement?.closest('.step-foot, .check-status')) button?.focus()
  }
}

/**
 * Draws the list of a return's steps, and a panel for each step. For another period call `beginPeriod`. When the period's log was read, call `showProgress`.
 */
export function openStepPanels<Own>({ steps, flows, now, redraw, check }: Options<Own>) {
  the('.panels').innerHTML = html`${Object.entries(steps).map(panelMarkup)}`.text
  for (const edge of [`[data-step=connect] [data-prev]`, `[data-step=file] [data-next]`]) the(edge).remove()
  const results = new Map(Object.entries(steps).map(([key, step]) => [key, keptRows(the(`#${step.results}`))]))
  const rows = keptRows(the('#gfSteps'))
  /** The open step. Until the server has told how far the return is, it is one that needs no server. */
  let current = flows.regular[1]!
  /** The user is at work in a step already. */
  let isAtWork = false

  const flow = () => flows[now().isNil ? 'nil' : 'regular']
  const panelOf = (key: string) => the(`.step-panel[data-step=${key}]`)
  const firstUndone = () => flow().find(key => !steps[key]!.isDone(now()) || (!now().filed && steps[key]!.isMissed?.(now()))) ?? 'file'

  /** What the open step shows. Within a quarter, or before the log was read, it only says so. */
  function shown(): Shown {
    const { label, isOff, isRead, filed, sent } = now()
    if (isOff && current !== 'connect')
      return { head: `${label} doesn’t end a quarter`, look: 'bad', says: 'Pick June, September, December or March at the top.', ahead: 'none' }
    const needed = current === 'prepare' ? 'SAVE' : steps[current]!.sending?.step // a Nil return has no upload
    if (filed && needed && !sent[needed]) return { ...steps[current]!.shown(now()), head: `${label} was filed without this step`, look: undefined, says: false }
    if (isRead || needNoLog.includes(current)) return steps[current]!.shown(now())
    return { head: label, says: 'The server hasn’t told yet what was done for this period. Nivra looks again before it sends anything.' }
  }

  function drawPanel() {
    const [step, panel, { filed, label }] = [steps[current]!, panelOf(current), now()]
    const said = shown()
    const { next, ahead = step.isDone(now()) ? 'next' : 'act', back = 'Back' } = said
    panel.classList.toggle('filed', filed !== undefined)
    results.get(current)!.show(stateRows(said))
    const toDo = filed ? html`${label} is filed: there is nothing more to do.` : typeof next === 'string' ? html`<b>Next:</b> ${next}` : next
    the('.step-foot p', panel).innerHTML = toDo?.text ?? ''
    highlight(panel, filed ? 'none' : ahead)
    const goesBack = panel.querySelector('[data-prev]')
    if (goesBack) the('span', goesBack).textContent = back
  }

  /** Offers "Check status" in each step of which the portal has given a reference. */
  function drawChecks() {
    for (const { sending } of Object.values(steps)) {
      if (!sending) continue
      const button = the<HTMLButtonElement>(`#${sending.check}`)
      button.hidden = !now().sent[sending.step]?.ref
      if (!button.querySelector('.spinner-border')) button.disabled = button.hidden
    }
  }

  function open(key: string, isNewPeriod = false) {
    current = flow().includes(key) ? key : flow()[0]!
    for (const panel of document.querySelectorAll<HTMLElement>('.step-panel')) panel.hidden = panel.dataset.step !== current
    the('#gfModule').dataset.current = current
    const { sending, opened } = steps[current]!
    const sent = sending && now().sent[sending.step]
    if (sent?.waits) sent.waits = byStatus // the checks may have ended; the next one says so if they go on
    opened?.(now())
    redraw()
    const at = current
    setTimeout(() => {
      // Whoever is choosing a period, or works in the step already, keeps the cursor.
      if (at !== current || !isFree() || document.querySelector(isNewPeriod ? '.page-head :focus, .step-panel :focus' : '.step-body :focus')) return
      const places = ['input:not([type=checkbox], [type=radio]), select, .btn-primary', '.check-status', '[data-act], [data-next], [data-filed-pdf]'] // a filed return leads nowhere
      const first = places.map(place => [...panelOf(current).querySelectorAll<HTMLElement>(place)].find(usable)).find(Boolean)
      if (first === document.activeElement) return // the user types there already
      first?.focus({ preventScroll: true })
      if (first instanceof HTMLInputElement) first.select()
    }, 30)
  }
  /** Opens the step with this key. */
  const go = (key: string) => open(key)
  /** Opens the next step. If the open one isn't done, the user is asked first. */
  const goNext = once(async () => {
    const next = flow()[flow().indexOf(current) + 1]
    if (!next) return
    const step = steps[current]!
    const text = `"${step.title}" is not complete yet. Move to the next step anyway?`
    if (step.isDone(now()) || (await ui.ask({ title: "This step isn't finished", text, yes: 'Yes, continue', no: 'Stay here' }))) go(next)
  })
  function goBack() {
    const before = flow()[flow().indexOf(current) - 1]
    if (before) go(before)
  }

  /** Moves the cursor to what comes next in the open step. */
  function focusNext() {
    const panel = panelOf(current)
    const ways = ['.btn-primary', '.check-status:not([hidden])', '.declare :not(:checked)']
    const found = ways.map(way => panel.querySelector<HTMLElement>(way))
    found.find(Boolean)?.focus()
  }

  for (const done of ['input', 'click']) the('.filing').addEventListener(done, () => void (isAtWork = true), true)
  the('.filing').addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('button')
    if (button?.dataset.go) go(button.dataset.go)
    else if (button?.matches('[data-next]')) void goNext()
    else if (button?.matches('[data-prev]')) goBack()
  })
  for (const [key, { sending, acts = [], wire }] of Object.entries(steps)) {
    const press = (id: string, act: (button: HTMLButtonElement) => Promise<unknown>) => {
      const [button, work] = [the<HTMLButtonElement>(`#${id}`), once(act)]
      button.addEventListener('click', () => void work(button))
    }
    if (sending)
      press(sending.check, async button => {
        await unlessBusy(button, 'Checking…', () => check(sending.step))
        if (document.activeElement === button) focusNext()
      })
    for (const { id, act } of acts) press(id, act)
    wire?.(panelOf(key))
  }
  focusFlow('.filing', [{ at: '.declare input', Enter: tick => tick.closest('.step-panel')!.querySelector<HTMLElement>('[data-next]') ?? undefined }])

  return {
    go,
    goNext,
    goBack,
    goToFirstUndone: () => go(firstUndone()),
    /** Shows the open step for another period, of which nothing is known yet. */
    beginPeriod() {
      isAtWork = false
      open(current, true)
    },
    /** Opens the first step that isn't done, now that the log was read. Whoever works in a step already stays there. */
    showProgress: () => (isAtWork ? redraw() : open(firstUndone(), true)),
    /** Shows how far all steps are. */
    draw() {
      rows.show(flow().map((key, place) => stepRow(key, place + 1, steps[key]!, now(), key === current)))
      drawChecks()
      drawPanel()
    },
    focusNext,
  }
}
