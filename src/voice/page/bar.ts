// The voice bar: what is heard, what became of it, and the open question. It lies above everything, and neither it nor its buttons take the cursor.
import { the } from '../../toolkit/page/dom.ts'
import { ignoreSecondClick } from '../../toolkit/page/double-tap.ts'
import { html, type Markup } from '../../toolkit/rules/html.ts'
import { help } from '../rules/help.ts'
import { keptRecord } from './kept.ts'
import { voice } from './state.ts'
import './bar.css'

type Tone = 'busy' | 'error' | 'paused' | 'speaking' | 'listening'
type LogKind = 'ok' | 'err' | 'chat'
const signs: Record<LogKind, string> = { ok: '✔ ', err: '⚠ ', chat: '💬 ' }
const mostLines = 5

const button = (id: string, sign: string, title: string) =>
  html`<button type="button" id="${id}" title="${title}" aria-label="${title}" tabindex="-1">${sign}</button>`

const markup = html`<section id="vbBar" aria-label="Voice billing" hidden>
  <header id="vbDrag" title="Drag to move · double-click to reset position">
    <span id="vbDot"></span><b id="vbStatus">Starting…</b><span class="vb-level"><span id="vbMeter"></span></span>
    <span id="vbMode" title="⚡ Live = words stream while you speak"></span><span id="vbSpeed" title="Time to understand the last sentence"></span>
    ${button('vbPauseBtn', '⏸', 'Pause / resume listening')}${button('vbUndoBtn', '↶', 'Undo the last voice action')}
    ${button('vbSpeakBtn', '🔉', '')}<button type="button" id="vbOfflineBtn" title="Offline voice" tabindex="-1" hidden>💻</button>${button('vbHelpBtn', '?', 'What can I say?')}
    ${button('vbCloseBtn', '✕', 'Close Voice Billing (ALT+9)')}</header>
  <p id="vbHeard"><span class="vb-hint">Say: customer Ravi Kumar, tata salt 3</span></p>
  <div id="vbAsk" hidden></div>
  <div id="vbLog" role="log"></div>
  <dl id="vbHelp" hidden>${help.map(([topic, ...examples]) => html`<dt>${topic}</dt><dd>${examples.join(' · ')}</dd>`)}</dl>
</section>`

// ---- where it lies

const titleStrip = 30
const place = keptRecord<{ left: number; top: number }>('voiceBillingPos')

/** Where the user has put it. */
let moved: { left: number; top: number } | undefined

function placeBar(element: HTMLElement, left: number, top: number) {
  moved = { left, top }
  const { offsetWidth: width, offsetHeight: height } = element
  const within = (at: number, least: number, most: number) => Math.max(least, Math.min(at, most))
  element.style.left = `${within(left, 0, innerWidth - (width || 480))}px`
  element.style.top = `${within(top, titleStrip, innerHeight - (height || 90))}px`
}

function makeMovable(element: HTMLElement) {
  const { left = -1, top = -1 } = place.read()
  if (left >= 0 && top >= titleStrip) placeBar(element, left, top)
  // A question or the help makes it higher, and the window may become smaller: all of it stays in sight.
  const keepInSight = () => moved && placeBar(element, moved.left, moved.top)
  new ResizeObserver(keepInSight).observe(element)
  addEventListener('resize', keepInSight)
  const head = the('#vbDrag')
  const isOnHead = ({ target }: Event) => !(target as Element).closest('button')
  head.addEventListener('pointerdown', event => {
    if (event.button !== 0 || !isOnHead(event)) return
    const { left, top } = element.getBoundingClientRect()
    const [x, y] = [event.clientX - left, event.clientY - top]
    const ended = new AbortController()
    let isMoved = false
    const move = ({ clientX, clientY }: PointerEvent) => {
      isMoved = true
      placeBar(element, clientX - x, clientY - y)
    }
    const end = () => {
      ended.abort()
      const { left, top } = element.getBoundingClientRect()
      if (isMoved) place.write({ left: Math.round(left), top: Math.round(top) })
    }
    addEventListener('pointermove', move, { signal: ended.signal, capture: true })
    for (const type of ['pointerup', 'pointercancel']) addEventListener(type, end, { signal: ended.signal, capture: true })
  })
  head.addEventListener('dblclick', event => {
    if (!isOnHead(event)) return
    moved = undefined
    element.style.left = element.style.top = ''
    place.write(null)
  })
}

// ---- what it shows

let element: HTMLElement | undefined

function build() {
  document.body.insertAdjacentHTML('beforeend', markup.text)
  element = document.body.lastElementChild as HTMLElement
  // The cursor stays where it is, and what lies below stays open.
  for (const type of ['pointerdown', 'mousedown', 'click', 'dblclick', 'wheel']) element.addEventListener(type, event => event.stopPropagation())
  element.addEventListener('mousedown', event => event.preventDefault())
  return element
}

const write = (id: string, text: string) => void (element && (the(`#${id}`).textContent = text))

export const bar = {
  /** `press`: what each button does, by its id. */
  show(press: Record<string, () => unknown>) {
    if (!element) {
      element = build()
      for (const [id, act] of Object.entries(press)) the(`#${id}`).addEventListener('click', () => void act())
      the('#vbHelpBtn').addEventListener('click', () => bar.help())
      element.hidden = false
      makeMovable(element)
    }
    element.hidden = false
  },
  hide: () => void (element && (element.hidden = true)),
  get isShown() {
    return element?.hidden === false
  },
  status(text: string, tone?: Tone) {
    write('vbStatus', text)
    if (element) the('#vbDot').className = tone ?? ''
  },
  /** Shows the state of voice billing. While it is off the last message stays. */
  refresh() {
    if (!voice.active) return
    if (voice.paused) bar.status('Paused', 'paused')
    else if (voice.hindered) bar.status(voice.hindered, 'busy')
    else if (voice.busy > 0) bar.status('Understanding…', 'busy')
    else if (voice.speaking) bar.status('Hearing you…', 'speaking')
    else if (isAsking()) bar.status('Waiting for you…', 'listening')
    else bar.status('Listening…', 'listening')
  },
  heard(text: string) {
    write('vbHeard', `🗣 ${text}`)
    bar.putPast()
  },
  /** Lets the next lines stand above those that are there now, errors included. */
  putPast() {
    for (const line of element?.querySelectorAll('#vbLog p') ?? []) line.classList.add('past')
  },
  level: (now: number) => void (element && (the('#vbMeter').style.width = `${Math.round(Math.min(now, 1) * 100)}%`)),
  mode: (text: string) => write('vbMode', text),
  speed: (text: string) => write('vbSpeed', text),
  sign(id: 'vbPauseBtn' | 'vbSpeakBtn', sign: string, title?: string) {
    write(id, sign)
    if (element && title) Object.assign(the(`#${id}`), { title, ariaLabel: title })
  },
  offline(isOffered: boolean, isOn: boolean, title: string) {
    if (!element) return
    const button = the('#vbOfflineBtn')
    Object.assign(button, { hidden: !isOffered, title, ariaLabel: title, ariaPressed: String(isOn) })
  },
  log(text: string, kind?: LogKind) {
    if (!element) return
    const log = the('#vbLog')
    log.prepend(Object.assign(document.createElement('p'), { className: kind ?? '', textContent: `${kind ? signs[kind] : '• '}${text}` }))
    while (log.childElementCount > mostLines) log.lastElementChild!.remove()
  },
  /** Shows a question, or hides its box when there is none. `answer` gets the `data-answer` of the button that is pressed. */
  ask(question?: Markup, answer: (given: string) => unknown = () => {}) {
    if (!element) return
    const box = the('#vbAsk')
    if (question || !box.hidden) ignoreSecondClick() // a double click on an answer must not answer the next question, too
    box.innerHTML = question?.text ?? ''
    box.hidden = !question
    for (const button of box.querySelectorAll('button')) button.addEventListener('click', () => void answer(button.dataset.answer!))
  },
  /** Asks to say it again, or takes that back. What else is in the box stays below, such as the offer of a download. */
  repeat(isWanted: boolean) {
    if (!element) return
    const box = the('#vbAsk')
    box.querySelector('#vbRepeat')?.remove()
    if (isWanted) box.insertAdjacentHTML('afterbegin', html`<div id="vbRepeat"><b>🔁 Sorry, didn't catch that — please say it again</b></div>`.text)
    box.hidden = box.childElementCount === 0
  },
  help(isOpen = the('#vbHelp').hidden) {
    the('#vbHelp').hidden = !isOpen
  },
}

let isAsking = () => false
/** Sets the function that tells the bar whether a question is open. */
export const asksWhile = (tell: () => boolean) => void (isAsking = tell)
