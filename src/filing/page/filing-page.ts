// The page on which a return is filed, step by step. A return is a profile: its steps, its words, and what the portal is asked for in them. The page has
// the period, the way through the steps, the login, the log, and what becomes of a step whose answer gets lost.
import { usable } from '../../toolkit/page/controls.ts'
import { show, the } from '../../toolkit/page/dom.ts'
import { type KeptRow, keptRows } from '../../toolkit/page/kept-rows.ts'
import { addKeys } from '../../toolkit/page/keys.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { once } from '../../toolkit/page/once.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { addMonths, today } from '../../toolkit/rules/calendar.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import type { Filed, LogRow, PortalReply, PortalSession, ReturnName } from '../operations.ts'
import { daysOf, endsQuarter, lookOf, monthOf, periodLabel, periodOf, type StepWords, shownDate, shownTime, statusFromCode } from '../rules/portal.ts'
import { errorRows, isRefused, isTaken, type Progress, progressOf, type Sending, type Sent, type Way } from '../rules/progress.ts'
import { filingCompany } from './company.ts'
import { type Connection, openConnection } from './connection.ts'
import { attachPdf } from './filed-pdf.ts'
import { openLog } from './log.ts'
import { busy, type Portal, portalOf, showError, showGuide } from './portal.ts'

/** A period that is open, with what is known of it. An answer belongs to the visit that it was asked for, whatever is open by then. */
export interface Visit<Own> extends Progress {
  /** MMYYYY */
  period: string
  /** "August 2026" */
  label: string
  from: string
  to: string
  isNil: boolean
  /** The month doesn't end a quarter, and the return is that of a quarter. */
  isOff: boolean
  /** The server has told what was done. Until then nothing is sent. */
  isRead: boolean
  /** A step whose answer got lost, what the log knew before it, and what follows once it is known to be done. */
  lost?: { step: string; since: number; done: (reply: Reply) => unknown }
  filed?: Filed
  isNilConfirmed: boolean
  own: Own
}

type Reply = PortalReply & { reference_id?: string; ack?: string; unanswered?: true }

/** What a step shows: what the portal has now, what there is to say of it, and what comes next. */
export interface Shown {
  head: string
  look?: 'good' | 'bad' | 'warn'
  /** Above the rest of its results. */
  says?: string | Markup | false
  more?: Markup | false
  sent?: Sent
  next?: string | Markup
  /** The button that leads on; none while something is to be entered. */
  ahead?: 'act' | 'next' | 'back' | 'none'
  /** What going back is for. */
  back?: string
}

export interface Step<Own> {
  title: string
  /** The id of the element that holds its results. */
  results: string
  /** What is long scrolls with the results. */
  form?: Markup
  /** Its boxes, below the results. */
  boxes?: Markup
  /** Its buttons; the first one does its work. */
  acts?: { id: string; text: string; act: (button: HTMLButtonElement) => Promise<unknown> }[]
  /** Brings its boxes to life. */
  wire?(panel: HTMLElement): void
  isDone(now: Visit<Own>): boolean
  note?(now: Visit<Own>): string | false | undefined
  /** What the portal works through here. */
  sending?: { step: Sending; check: string; unasked: string; works: string }
  shown(now: Visit<Own>): Shown
  /** It was opened. */
  opened?(now: Visit<Own>): void
  /** Another period is open; then its log is read. */
  renewed?(now: Visit<Own>): void
}

export interface Profile<Own> {
  name: Exclude<ReturnName, 'GSTR2B'>
  /** "GSTR-1" */
  title: string
  /** The portal's server is told which return a step is for. */
  isNamed: boolean
  way: Way
  flows: { regular: readonly string[]; nil: readonly string[] }
  isQuarterly?: true
  words: StepWords
  composition: string
  guide(): Markup
  begin(): Own
  steps(page: FilingPage<Own>): Record<string, Step<Own>>
}

export interface FilingPage<Own> {
  readonly now: Visit<Own>
  readonly gstin: string
  readonly orgName: string
  readonly session: PortalSession
  call: Portal
  /** Draws what follows from the state: the steps, and the one that is open. */
  redraw(): void
  go(step: string): void
  readLog(): Promise<void>
  /** Reads how the login and the period stand, after a step was refused: it may have ended elsewhere. */
  reread(visit: Visit<Own>): Promise<boolean>
  /** Does something here. Why it failed is told under the title. */
  work(button: HTMLButtonElement, says: string, title: string, work: () => Promise<unknown>): Promise<unknown>
  /** Asks the portal for something, of a button. A refusal is told. */
  read<R extends PortalReply>(
    button: HTMLButtonElement,
    says: string,
    title: string,
    ask: (visit: Visit<Own>) => Promise<R>,
    use: (reply: R, visit: Visit<Own>) => unknown,
  ): Promise<unknown>
  /** Does something that counts. Where no answer comes the log tells whether it was done; until it does, nothing more is sent. */
  commit(button: HTMLButtonElement, says: string, work: Commit<Own>): Promise<unknown>
  /** The same for what the portal then works through. */
  send(
    button: HTMLButtonElement,
    says: string,
    step: Sending,
    work: Omit<Commit<Own>, 'step' | 'done'> & { taken: (visit: Visit<Own>) => void },
  ): Promise<unknown>
}
interface Commit<Own> {
  /** As the log calls it. */
  step: string
  title: string
  /** What the user is asked, or told, before. */
  first(visit: Visit<Own>): Promise<unknown>
  ask(visit: Visit<Own>): Promise<Reply>
  done(reply: Reply, visit: Visit<Own>): unknown
}

const FIRST_CHECK_MS = 3000
const CHECK_MS = 5000
const CHECKS = 8

const byStatus = 'Click Check status to see where it is.'

const errorTable = (errors: unknown) => {
  const rows = errorRows(errors)
  if (!errors) return false
  if (rows.length === 0) return html`<pre tabindex="0">${JSON.stringify(errors, null, 2)}</pre>`
  return html`<table class="list error-report"><thead><tr><th>Section</th><th>Invoice / note / party</th><th>Error</th><th>Code</th></tr></thead><tbody>${rows.map(
    ({ section, item, error, code }) => html`<tr><td>${section}</td><td>${item}</td><td>${error}</td><td class="muted">${code}</td></tr>`,
  )}</tbody></table>`
}

/** What the portal says of something that it was sent. */
export function sentShown(
  sent: Sent,
  what: { taken: string; waits: string; none: string; each?: [one: string, several: string] },
  words: { taken: string; refused: string },
): Shown {
  const { status } = sent
  if (isTaken(sent)) return { head: what.taken, look: 'good', says: sent.ref ? words.taken : sent.message || words.taken, sent, ahead: 'next' }
  if (isRefused(sent)) {
    const { length } = errorRows(sent.errors)
    const [one, several] = what.each ?? ['document was', 'documents were']
    const head = length > 0 ? `${length} ${length === 1 ? one : several} refused` : what.none
    return { head, look: 'bad', says: status!.hint || words.refused, more: errorTable(sent.errors), sent, ahead: 'back', back: 'Prepare again' }
  }
  return { head: what.waits, look: 'warn', says: sent.waits ?? byStatus, sent }
}

/** GST began with it. A year that is being typed lies before. */
const firstMonth = '2017-07'

export async function openFiling<Own>(profile: Profile<Own>) {
  const { name, title, way, flows, isQuarterly } = profile
  const company = await filingCompany({
    needs: `${title} filing`,
    composition: {
      title: `${title} is not filed by Composition taxpayers`,
      text: html`Your organisation is set to <b>Composition</b> in Organisation Master. ${profile.composition}`,
    },
  })
  if (!company) return
  const { gstin } = company

  const thisMonth = today(new Date()).slice(0, 7)
  const lastMonth = addMonths(`${thisMonth}-01`, -1).slice(0, 7)
  document.body.dataset.kbdNofocus = '' // the step that is open says where the cursor belongs
  show(html`<div id="gfModule" data-no-unsaved><div class="page-head"><h1>${title}</h1>
  <div class="tabs" role="radiogroup" id="retType" aria-label="Return type"><label class="tab"><input type="radio" class="visually-hidden" name="retType" value="R" checked>Regular</label><label class="tab"><input type="radio" class="visually-hidden" name="retType" value="N">Nil return</label></div>
  <div class="head-boxes"><label for="retMonth">Month</label><input type="month" class="form-control" id="retMonth" value="${lastMonth}" min="${firstMonth}" max="${thisMonth}" required>
    ${isQuarterly && html`<select class="form-select" id="retFreq" aria-label="How often" data-no-search="true"><option value="M">Monthly</option><option value="Q">Quarterly (QRMP)</option></select>`}
    <button type="button" class="btn btn-quiet" id="btnGuide">Guide</button></div></div>
<div class="return-line"><b id="orgName">${company.name}</b> · <span id="orgGstin">${gstin}</span> · <span id="retRange"></span><span id="sessPill" role="status"></span></div>
<div class="filed-banner" id="filedBanner" hidden><i class="bi bi-patch-check-fill"></i><span id="filedText"></span></div>
<section class="sheet filing"><ol class="steps" id="gfSteps"></ol><div class="panels"></div></section><section id="gfLog"></section></div>`)

  const box = <E extends HTMLElement = HTMLInputElement>(id: string) => the<E>(`#${id}`)
  const call = portalOf(gstin, profile.isNamed ? name : undefined)
  /** Until the server has told how far the return is, the page shows what needs no server. */
  let current = flows.regular[1]!
  /** The user is at work in a step already. */
  let isAtWork = false
  let connection: Connection | undefined
  let now = visitOf()
  const timers = new Map<Sending, ReturnType<typeof setTimeout>>()

  function visitOf(): Visit<Own> {
    const month = box('retMonth').value || lastMonth
    const isQuarter = isQuarterly !== undefined && box('retFreq').value === 'Q'
    const isOff = isQuarter && !endsQuarter(month)
    const period = periodOf(month)
    return {
      ...{ period, label: periodLabel(period), ...daysOf(month, isQuarter && !isOff), isOff },
      isNil: the<HTMLInputElement>('[name=retType][value=N]').checked,
      ...{ isRead: false, sent: {}, hadSummary: false, isSigned: false, isNilConfirmed: false, own: profile.begin() },
    }
  }

  const flow = () => flows[now.isNil ? 'nil' : 'regular']
  const isOpen = (visit: Visit<Own>) => visit === now

  // ---- what the server knows

  function take(visit: Visit<Own>, reply: { session?: PortalSession; history?: LogRow[]; filed?: Filed | null }) {
    connection?.become(reply.session)
    if (reply.filed) visit.filed = reply.filed
    if (isOpen(visit)) log.show(reply.history ?? (visit.isRead ? [] : undefined))
  }
  const readSession = (visit: Visit<Own>) => call('session', { ret_period: visit.isOff ? '' : visit.period })

  async function reread(visit: Visit<Own>) {
    const reply = await readSession(visit)
    if (!reply.success) return false
    take(visit, reply)
    if (!visit.isRead) Object.assign(visit, progressOf(reply.history ?? [], way, visit.isNil), { isRead: true })
    const { lost } = visit
    if (lost) {
      visit.lost = undefined
      const row = reply.history?.find(({ step, id }) => step === lost.step && id > lost.since)
      if (row?.ok) await lost.done({ success: true, reference_id: row.ref_id ?? '', ack: row.ref_id ?? '', message: row.message ?? '' })
      else
        await ui.alert(
          'No answer came',
          row?.message || `The server doesn’t know of this step for ${visit.label}: it was not done. You can do it again.`,
          'info',
        )
    }
    page.redraw()
    return true
  }
  const unknown = (visit: Visit<Own>) =>
    ui.alert(
      'No answer came',
      `It isn’t known yet what was done for ${visit.label}, so nothing more is sent. Press the button again once the connection is back: Nivra looks first.`,
    )

  async function load() {
    for (const timer of timers.values()) clearTimeout(timer)
    now = visitOf()
    const visit = now
    drawPeriod()
    for (const tick of document.querySelectorAll<HTMLInputElement>('.panels [type=checkbox]')) tick.checked = false
    box('evcOtp').value = ''
    renew()
    isAtWork = false
    openStep(current, true)
    log.show(undefined)
    const reply = await readSession(visit)
    if (!isOpen(visit)) return
    if (reply.success) Object.assign(visit, progressOf(reply.history ?? [], way, visit.isNil), { isRead: true })
    // A login that the server refuses is none; whoever is not connected sends nothing.
    visit.isRead ||= reply.message === 'Unauthorized'
    take(visit, reply)
    renew()
    isAtWork ? page.redraw() : openStep(firstOpen(), true)
    if (!visit.isRead) await showError(reply, 'Could not read the filing status')
  }

  function renew() {
    for (const step of Object.values(steps)) step.renewed?.(now)
  }

  function drawPeriod() {
    const range = box('retRange')
    range.classList.toggle('bad', now.isOff)
    range.innerHTML = (
      now.isOff
        ? html`Quarterly (QRMP) filers file GSTR-1 for the last month of the quarter — pick June, September, December or March.`
        : html`Return period <b>${now.label}</b> (${now.period}) · Nivra data from <b>${shownDate(now.from)}</b> to <b>${shownDate(now.to)}</b>${now.isNil && html` · <b>Nil return</b>`}`
    ).text
  }

  // ---- the steps

  /** The others say what the server's log knows. */
  const needNoLog = ['connect', 'prepare', 'nilcheck']
  const refuses = (key: string, visit = now) => isRefused(visit.sent[steps[key]!.sending?.step ?? 'SAVE']) && steps[key]!.sending !== undefined
  const firstOpen = () => flow().find(key => !steps[key]!.isDone(now)) ?? 'file'

  function noteOf(key: string) {
    const step = steps[key]!
    if (refuses(key)) return 'Needs attention'
    if (step.isDone(now)) return key === 'file' ? 'Filed' : 'Done'
    const sent = step.sending && now.sent[step.sending.step]
    return step.note?.(now) || (sent?.ref ? (sent.status ? sent.status.label || 'Unknown' : step.sending!.unasked) : 'To do')
  }

  function drawSteps() {
    rows.show(
      flow().map((key, place): KeptRow => {
        const [isDone, isFailed] = [steps[key]!.isDone(now), refuses(key)]
        const look = [isFailed ? 'failed' : isDone && 'done', key === current && 'current'].filter(Boolean).join(' ')
        return [
          key,
          html`<li class="${look}"><button type="button" data-go="${key}"${key === current && html` aria-current="step"`}><span class="step-mark">${isFailed ? '✕' : isDone ? '✓' : place + 1}</span><b>${steps[key]!.title}</b><small>${noteOf(key)}</small></button></li>`,
        ]
      }),
    )
  }

  const panelOf = (key: string) => the(`.step-panel[data-step=${key}]`)
  function drawPanel() {
    const step = steps[current]!
    const panel = panelOf(current)
    const isKnown = now.isRead || needNoLog.includes(current)
    const unread: Shown = { head: now.label, says: 'The server hasn’t told yet what was done for this period. Nivra looks again before it sends anything.' }
    const off: Shown = { head: `${now.label} doesn’t end a quarter`, look: 'bad', says: 'Pick June, September, December or March at the top.', ahead: 'none' }
    const shown = now.isOff && current !== 'connect' ? off : isKnown ? step.shown(now) : unread
    const { head, look, says, more, sent, next, ahead = step.isDone(now) ? 'next' : 'act', back = 'Back' }: Shown = shown
    panel.classList.toggle('filed', now.filed !== undefined)
    results
      .get(current)!
      .show([
        [
          'state',
          html`<div class="portal-state"><strong class="${look}">${head}</strong>${sent?.ref && html`<span class="second">Reference ID ${sent.ref} · Status <b class="${lookOf(sent.status)}">${sent.status ? sent.status.label || 'Unknown' : 'Not checked'}</b></span>`}${says && html`<p>${says}</p>`}</div>`,
        ],
        ...(more ? [['more', html`<div class="more">${more}</div>`] as const] : []),
      ])
    const foot = the('.step-foot p', panel)
    const toDo = now.filed ? html`${now.label} is filed: there is nothing more to do.` : typeof next === 'string' ? html`<b>Next:</b> ${next}` : next
    foot.innerHTML = toDo?.text ?? ''
    if (step.sending) {
      const button = box<HTMLButtonElement>(step.sending.check)
      button.hidden = !now.sent[step.sending.step]?.ref
      if (!button.querySelector('.spinner-border')) button.disabled = button.hidden
    }
    const [goesBack, acts, goesOn] = ['[data-prev]', '[data-act]', '[data-next]'].map(place => panel.querySelector<HTMLElement>(place))
    // One accent at most: none where there is nothing left to do.
    for (const [way, button] of Object.entries({ back: goesBack, act: acts, next: goesOn })) {
      const isAhead = way === ahead && !now.filed
      const leadsNow = isAhead && !button?.classList.contains('btn-primary')
      button?.classList.toggle('btn-primary', isAhead)
      button?.classList.toggle('btn-quiet', !isAhead)
      if (leadsNow && the('.step-foot', panel).contains(document.activeElement)) button?.focus()
    }
    if (goesBack) the('span', goesBack).textContent = back
  }

  function drawFiled() {
    const banner = box<HTMLElement>('filedBanner')
    banner.hidden = !now.filed
    if (!now.filed) return
    const { ref_id, created_at } = now.filed
    box('filedText').innerHTML = html`<b>${now.label} — filed from Nivra</b> on ${shownTime(created_at)}${ref_id && html` · ARN / Ack ${ref_id}`}`.text
    if (!banner.querySelector(`[data-period="${now.period}"]`)) attachPdf(banner, name, gstin, now.period)
  }

  function openStep(key: string, isNewPeriod = false) {
    current = flow().includes(key) ? key : flow()[0]!
    for (const panel of document.querySelectorAll<HTMLElement>('.step-panel')) panel.hidden = panel.dataset.step !== current
    box('gfModule').dataset.current = current
    steps[current]!.opened?.(now)
    page.redraw()
    const at = current
    setTimeout(() => {
      // Whoever is choosing a period, or works in the step already, keeps the cursor.
      if (at !== current || topModal() || document.querySelector(isNewPeriod ? '.page-head :focus, .step-panel :focus' : '.step-body :focus')) return
      const boxes = [...panelOf(current).querySelectorAll<HTMLElement>('input:not([type=checkbox], [type=radio]), select, textarea, .btn-primary')]
      boxes.find(usable)?.focus({ preventScroll: true })
    }, 30)
  }
  const go = (key: string) => openStep(key)
  const goNext = once(async () => {
    const next = flow()[flow().indexOf(current) + 1]
    if (!next) return
    const step = steps[current]!
    const text = `"${step.title}" is not complete yet. Move to the next step anyway?`
    if (step.isDone(now) || (await ui.ask({ title: "This step isn't finished", text, yes: 'Yes, continue', no: 'Stay here' }))) go(next)
  })
  function goBack() {
    const before = flow()[flow().indexOf(current) - 1]
    if (before) go(before)
  }

  // ---- what the portal works through

  async function check(visit: Visit<Own>, step: Sending, attempt = 0, isQuiet = false) {
    clearTimeout(timers.get(step))
    const sent = visit.sent[step]
    if (!sent?.ref) return
    const reply = await call('status', { ret_period: visit.period, ref_id: sent.ref, for_step: step })
    if (visit.sent[step] !== sent || !isOpen(visit)) return
    if (!reply.success) {
      if (isQuiet) {
        sent.waits = byStatus
        return page.redraw()
      }
      await reread(visit)
      return showError(reply, 'Could not check the status')
    }
    const status = reply.status ?? statusFromCode('')
    const isLast = attempt >= CHECKS
    const works = Object.values(steps).find(({ sending }) => sending?.step === step)!.sending!.works
    Object.assign(sent, { status, errors: reply.error_report, waits: isLast ? byStatus : `${works} Nivra checks again automatically.` })
    page.redraw()
    void page.readLog()
    if (!status.done && !isLast)
      timers.set(
        step,
        setTimeout(() => void check(visit, step, attempt + 1, true), CHECK_MS),
      )
  }

  /** A second Enter goes on, and does nothing twice. */
  async function run<T>(button: HTMLButtonElement, says: string, work: () => Promise<T>) {
    const answer = await busy(button, says, work)
    if (document.activeElement === button) panelOf(current).querySelector<HTMLElement>('.btn-primary')?.focus()
    return answer
  }

  // ---- the page

  const page: FilingPage<Own> = {
    get now() {
      return now
    },
    gstin,
    orgName: company.name,
    get session() {
      return connection?.session ?? { active: false }
    },
    call,
    go,
    reread,
    readLog: () => log.refresh(),
    redraw() {
      drawSteps()
      drawPanel()
      drawFiled()
    },
    work: (button, says, title, work) =>
      run(button, says, async () => {
        try {
          await work()
          page.redraw()
        } catch (error) {
          await showError({ message: error instanceof Error ? error.message : String(error) }, title)
        }
      }),
    read: async (button, says, title, ask, use) => {
      const visit = now
      if (visit.isOff) return
      return run(button, says, async () => {
        const reply = await ask(visit)
        if (reply.success) {
          use(reply, visit)
          page.redraw()
          return log.refresh()
        }
        await reread(visit)
        if (isOpen(visit)) await showError(reply, title)
      })
    },
    async commit(button, says, { step, title, first, ask, done }) {
      const visit = now
      if (visit.isOff) return
      if (!visit.isRead || visit.lost) {
        const wasLost = visit.lost
        const isKnown = await busy(button, 'Looking…', () => reread(visit))
        if (!isKnown) return unknown(visit)
        if (wasLost) return // the user was told what became of it
      }
      if (!(await first(visit))) return
      await run(button, says, async () => {
        const since = log.newest()
        const reply = await ask(visit)
        const finish = async (reply: Reply) => {
          await done(reply, visit)
          page.redraw()
        }
        if (reply.success) {
          await finish(reply)
          return log.refresh()
        }
        if (reply.unanswered) visit.lost = { step, since, done: finish }
        const isKnown = await reread(visit)
        if (reply.unanswered) return isKnown || unknown(visit)
        if (isOpen(visit) || step === 'FILE') await showError(reply, title)
      })
    },
    send: (button, says, step, { taken, ...work }) =>
      page.commit(button, says, {
        ...work,
        step,
        done({ reference_id: ref = '', message }, visit) {
          const isDone = !ref && (way.settles || step !== 'SAVE')
          visit.sent[step] = {
            ref,
            message: message || (step === 'SAVE' ? '' : 'Submitted.'),
            waits: 'Checking status…',
            ...(isDone && { status: statusFromCode('P') }),
          }
          taken(visit)
          clearTimeout(timers.get(step))
          if (ref && isOpen(visit))
            timers.set(
              step,
              setTimeout(() => void check(visit, step), FIRST_CHECK_MS),
            )
        },
      }),
  }
  const steps = profile.steps(page)
  the('.panels').innerHTML = html`${Object.entries(steps).map(
    ([key, { results, form, boxes, acts = [], sending }]) =>
      html`<div class="step-panel" data-step="${key}" hidden><div class="step-body"><div class="step-results" id="${results}"></div>${
        sending && html`<button type="button" class="new-one check-status" id="${sending.check}">Check status</button>`
      }${form}</div>${boxes}<div class="step-foot"><p></p><button type="button" class="btn btn-quiet" data-prev><span>Back</span><span class="key">ALT+←</span></button>${acts.map(
        ({ id, text }, place) => html`<button type="button" class="btn btn-quiet" id="${id}"${place === 0 && html` data-act`}>${text}</button>`,
      )}<button type="button" class="btn btn-quiet" data-next>Next<span class="key">ALT+→</span></button></div></div>`,
  )}`.text
  for (const edge of [`[data-step=connect] [data-prev]`, `[data-step=file] [data-next]`]) the(edge).remove()
  const results = new Map(Object.entries(steps).map(([key, step]) => [key, keptRows(box(step.results))]))
  const rows = keptRows(box('gfSteps'))

  const log = openLog(box('gfLog'), { call, gstin, period: () => now.period, name, words: profile.words })
  connection = openConnection(the('#connectBox'), {
    ...{ gstin, returnType: profile.isNamed ? name : undefined, face: profile.isNamed ? 'box' : 'panel', pill: box('sessPill') },
    onChange: () => page.redraw(),
    onStep: () => void log.refresh(),
    onLogin: isIn => (isIn ? setTimeout(() => go(firstOpen()), 300) : go('connect')),
  })

  for (const done of ['input', 'click']) the('.filing').addEventListener(done, () => void (isAtWork = true), true)
  the('.filing').addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('button')
    if (button?.dataset.go) go(button.dataset.go)
    else if (button?.matches('[data-next]')) void goNext()
    else if (button?.matches('[data-prev]')) goBack()
  })
  for (const [key, { sending, acts = [], wire }] of Object.entries(steps)) {
    const press = (id: string, act: (button: HTMLButtonElement) => Promise<unknown>) => {
      const [button, work] = [box<HTMLButtonElement>(id), once(act)]
      button.addEventListener('click', () => void work(button))
    }
    if (sending) press(sending.check, button => busy(button, 'Checking…', () => check(now, sending.step)))
    for (const { id, act } of acts) press(id, act)
    wire?.(panelOf(key))
  }
  for (const id of ['retType', ...(isQuarterly ? ['retFreq'] : [])]) box(id).addEventListener('change', () => void load())
  const month = box('retMonth')
  month.addEventListener('change', () => month.checkValidity() && void load())
  month.addEventListener('blur', () => {
    if (month.checkValidity()) return
    month.value = month.value ? monthOf(now.period) : lastMonth
    if (monthOf(now.period) !== month.value) void load()
  })
  box('btnGuide').addEventListener('click', () => void showGuide(`How ${title} filing works`, profile.guide()))
  const group = 'This return'
  addKeys([
    { key: 'Alt+1', label: 'Month', group, act: '#retMonth' },
    { key: 'Alt+ArrowLeft', label: 'Back', group, act: goBack },
    { key: 'Alt+ArrowRight', label: 'Next', group, act: () => void goNext() },
  ])
  await load()
}
