// Wages that fill themselves in: the server does it, the page asks it to catch up and tells what was filled.
import { ask, must, Unanswered } from '../../toolkit/page/ask.ts'
import { ui } from '../../toolkit/page/ui.ts'
import { today } from '../../toolkit/rules/calendar.ts'
import type { AutoState } from '../operations.ts'
import { bannerOf, filledDays, pillOf, toldOf } from '../rules/auto-fill.ts'

const RETRY_MS = 20_000
const RETRIES = 3
const wait = (ms: number) => new Promise(done => setTimeout(done, ms))

/** `filled`: days have wages that had none. */
export function autoFill({
  pill,
  button,
  banner,
  day,
  filled,
}: {
  pill: HTMLButtonElement
  /** Opens the settings. Not every server keeps them. */
  button: HTMLElement
  banner: HTMLElement
  day: () => string
  filled: () => unknown
}) {
  let state: AutoState | null = null
  let isRunning = false

  function tellDay() {
    const lines = state ? bannerOf(state, day()) : []
    banner.hidden = lines.length === 0
    banner.replaceChildren(...lines.flatMap((line, place) => (place > 0 ? [document.createElement('br'), line] : [line])))
  }
  function say(text: string, isLit = false) {
    pill.textContent = text
    pill.classList.toggle('lit', isLit)
  }
  /** Reads how things stand, and shows it. */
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
    tellDay()
    return state
  }

  /** Lets the server catch up. False: it could not be asked. */
  async function run() {
    const answer = await ask('payrollAutoRun', { force: true, today: today(new Date()) })
    const days = filledDays(answer)
    if (days.length > 0) {
      ui.toast(toldOf(days), 'success', 'It is ready in Payroll Payment.', 4500)
      filled()
    }
    return !answer.error
  }
  async function retry() {
    const isDone = await run()
    await load()
    return isDone
  }
  async function begin() {
    isRunning = true
    const isDone = await retry().finally(() => (isRunning = false))
    for (let tries = 0; !isDone && tries < RETRIES; tries++) {
      await wait(RETRY_MS)
      if (await retry()) return
    }
  }
  async function catchUp() {
    if (isRunning) return load()
    isRunning = true
    say('Auto fill: filling missed dates…')
    await retry().finally(() => (isRunning = false))
  }

  pill.addEventListener('click', () => {
    say('Auto fill: checking…')
    void retry()
  })
  return {
    load,
    tellDay,
    state: () => state,
    /** Nobody waits for it. */
    begin: () => void begin(),
    catchUp: () => void catchUp(),
  }
}
