// The card that both roads of the login page share: its steps, its one message, and one request at a time.
import { the } from '../../toolkit/page/dom.ts'
import { hook } from '../../toolkit/page/hook.ts'
import { topModal } from '../../toolkit/page/modals.ts'
import { holdKeys, isAsking, type TypeOn } from '../../toolkit/page/type-ahead.ts'
import { html } from '../../toolkit/rules/html.ts'
import type { Fault } from '../rules/login.ts'

const roads = {
  login: {
    heading: 'Desktop Login',
    subtitle: 'Secure Access',
    steps: { step1: 'Secure code', step2: 'Sign in', step3: 'Verify OTP' },
  },
  registration: {
    heading: 'Create Account',
    subtitle: 'Register your business on Nivra',
    steps: { stepReg1: 'Your details', stepReg2: 'Verify email', stepReg3: 'Done' },
  },
}
type Road = (typeof roads)[keyof typeof roads]
export type Step = keyof (typeof roads)['login']['steps'] | keyof (typeof roads)['registration']['steps']

/** The step that the user sees. A pop-up may have steps of its own. */
export const shownStep = () => [...document.querySelectorAll<HTMLElement>('.step.active')].findLast(step => step.checkVisibility()) ?? the('.step.active')

/** True while this step is shown. The user may have left it while the server was asked: then the answer is no longer wanted. */
export const isShown = (step: Step) => the(`#${step}`).classList.contains('active')

/** Shows a step of the login or the registration, and puts the cursor into its first box. Keys that were typed while the page was busy go there. */
export function showStep(step: Step) {
  const road: Road = step in roads.login.steps ? roads.login : roads.registration
  the('#heading').textContent = road.heading
  the('#subtitle').textContent = road.subtitle
  const names = Object.keys(road.steps)
  const now = names.indexOf(step)
  the('#stepper').innerHTML = html`${Object.values(road.steps).map(
    (label, place) =>
      html`<li class="${place < now ? 'done' : place === now && 'active'}"${place === now && html` aria-current="step"`}><span>${label}</span></li>`,
  )}`.text
  for (const pane of document.querySelectorAll('.step')) pane.classList.toggle('active', pane.id === step)
  enterStep()
}

/** Puts the cursor into the first box of the step that is shown. Keys that were typed while the page was busy go there. */
export function enterStep() {
  focusStep(() => true)
  typeOn()
}

/** Puts the cursor into the step's first box for which `wanted` is true: the first empty one, unless the caller says otherwise. */
function focusStep(wanted = (box: HTMLInputElement) => box.value === '') {
  const boxes = [...shownStep().querySelectorAll('input')]
  const place = boxes.find(wanted) ?? boxes[0] ?? shownStep().querySelector<HTMLElement>('.btn-primary')
  if (place && (topModal()?.contains(place) ?? true)) goTo(place) // a pop-up above would move the cursor to one of its buttons
}

/** Puts the cursor into a box, as Tab does: what is typed next replaces the box's contents. */
export function goTo(place: HTMLElement) {
  place.focus()
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.select()
}

/** Shows a message on the card in place of the last one. `isGood`: the message is no error. */
export function say(text: string, isGood = false) {
  const message = the('#message')
  message.textContent = text
  message.classList.toggle('ok', isGood)
}

/** Tells the user what is wrong in the step on show, and puts the cursor into the box to correct. `tell` shows the message; without it, the card does. */
export function sayFault({ message, box }: Fault, tell: (text: string) => void = say) {
  tell(message)
  const wrong = box && shownStep().querySelector<HTMLInputElement>(`input[id*=${box}]`)
  if (!wrong) return focusStep()
  goTo(wrong)
}

/** Makes links to other logins replace this page in the window's history. Otherwise the user could go back to this page, and that would end a newer session. */
export function linksReplacePage() {
  for (const way of document.querySelectorAll<HTMLAnchorElement>('a.link')) {
    way.addEventListener('click', event => {
      event.preventDefault()
      location.replace(way.href)
    })
  }
}

/** What the page says once a one-time password was sent. Another folder changes it where no mail can bring one. */
export const otpGiven = hook<{ said: string; hint: string }>()

/** The button whose request is under way. */
let pressed: HTMLButtonElement | undefined

/** Gives what was typed ahead to the step that is shown by now. With `false`, drops it. */
let typeOn: TypeOn = () => {}

/**
 * Runs `work` while the button is disabled, and returns the answer of `work`. While another request is under way, does nothing and returns undefined: two
 * clicks would mail two passwords. A request from a pop-up that was closed meanwhile doesn't count.
 */
export async function request<T>(button: HTMLButtonElement, work: () => Promise<T>): Promise<T | undefined> {
  if (pressed?.isConnected) return
  typeOn(false) // nobody sees the step any more for which keys may still wait
  pressed = button
  button.disabled = true
  let isTyping = false
  /** Enter before any other key is only impatient: in the next step it would send an empty one-time password. Escape closes a pop-up at once. */
  const waits = ({ key }: KeyboardEvent) => button.isConnected && key !== 'Escape' && !isAsking() && (isTyping ||= key !== 'Enter')
  const held = button.matches('.btn-primary') ? holdKeys({ waits, ignoresRepeat: true }) : undefined // it leads to the next step
  typeOn = isWanted => held?.(isWanted)
  the('#loader').hidden = false
  try {
    return await work()
  } finally {
    button.disabled = false
    setTimeout(() => held?.(false)) // no step has followed
    if (pressed === button) {
      pressed = undefined
      the('#loader').hidden = true
      if (button.isConnected && document.activeElement === document.body) focusStep() // a button that is disabled loses the cursor
    }
  }
}
