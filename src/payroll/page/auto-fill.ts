// Shows the state of the automatic fill, and has the server fill in wages that are due.
import { rightDay } from '../../toolkit/page/another-day.ts'
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import type { AutoState, Filled, FilledDay } from '../operations.ts'
import { bannerLines, filledDays, pillOf, savedMessage } from '../rules/auto-fill.ts'

const RETRY_MS = 20_000
const RETRIES = 3
const wait = (ms: number) => new Promise(done => setTimeout(done, ms))

/**
 * Shows on the page whether wages are filled in automatically. Call `load` when the page opens, and after wages were saved. `fillAtStart` then fills in what is
 * due. Call `drawBanner` when another day is shown.
 */
export function autoFill({
  pill,
  button,
  banner,
  day,
  filled,
}: {
  /** Gets the state: "Auto fill: every Saturday". */
  pill: HTMLButtonElement
  /** The button that opens the settings. It is hidden when the server doesn't know them. */
  button: HTMLElement
  /** Says whether the wages of the shown day were filled in automatically. */
  banner: HTMLElement
  /** Returns the shown day; '' when no wages are shown. */
  day: () => string
  /** Called after wages were filled in. */
  filled: () => unknown
}) {
  let state: AutoState | null = null
  let isRunning = false

  /** Says above the wages whether they were filled in automatically. Call this when another day is shown. */
  function drawBanner() {
    const lines = state ? bannerLines(state, day()) : []
    banner.hidden = lines.length === 0
    banner.replaceChildren(...lines.flatMap((line, place) => (place > 0 ? [document.createElement('br'), line] : [line])))
  }
  function say(text: string, isLit = false) {
    pill.textContent = text
    pill.classList.toggle('lit', isLit)
  }
  /** Reads and shows the settings and recent fills; returns null when they couldn't be read. */
  async function load() {
    state = await must('payrollAutoInfo').catch(error => {
      if (!(error instanceof Unanswered)) throw error
      pill.hidden = button.hidden = error.isUnknown
      return null
    })
    const { text, isLit } = pillOf(state)
    say(text, isLit)
    pill.disabled = state !== null
    pill.title = state ? 'Payroll auto fill status' : 'Click to try again'
    drawBanner()
    return state
  }

  const askToFill = (force: boolean) => ask('payrollAutoRun', { force, today: rightDay() })
  /** Tells the user for which days wages were filled in. Returns false when there are none. */
  function tell(answer: Filled) {
    const days = filledDays(answer)
    if (days.length === 0) return false
    ui.toast(savedMessage(days), 'success', 'It is ready in Payroll Payment.', 4500)
    return true
  }
  /** Has the server fill in what is due. Returns false when it could not be asked. */
  async function run() {
    const answer = await askToFill(true)
    if (tell(answer)) filled()
    return !answer.error
  }
  async function retry() {
    const isDone = await run()
    await load()
    return isDone
  }
  async function fillAtStart() {
    isRunning = true
    const isDone = await retry().finally(() => (isRunning = false))
    for (let tries = 0; !isDone && tries < RETRIES; tries++) {
      await wait(RETRY_MS)
      if (await retry()) return
    }
  }
  async function fillMissed() {
    if (isRunning) return load()
    isRunning = true
    say('Auto fill: filling missed dates…')
    await retry().finally(() => (isRunning = false))
  }

  pill.addEventListener('click', async () => {
    say('Auto fill: checking…')
    await retry()
    if (document.activeElement!.matches('body, :disabled')) button.focus() // the pill is disabled now, and loses the cursor
  })
  return {
    load,
    drawBanner,
    /** Has the server fill in what is due, with three more tries if it can't be reached. Call this when the page opens. */
    fillAtStart: () => void fillAtStart(),
    /** Has the server fill in missed days. Call this after the settings were saved. */
    fillMissed: () => void fillMissed(),
    /** The steps of a fill, under the names by which add-ons call them. */
    forAddOns: {
      runAutoFill: async (force = false) => filledDays(await askToFill(force)).map((date): FilledDay => ({ date })),
      notifyAutoCreated: (created: FilledDay[]) => tell({ created }),
      retryAutoFill: retry,
    },
  }
}
