// Messages, questions and short notes to the user. A text that isn't `Markup` is always shown as text.
import type { SweetAlertIcon, SweetAlertOptions } from 'sweetalert2'
import { escaped, html, type Markup } from '../rules/html.ts'
import { explained } from '../rules/operations.ts'
import { focusQuietly, placeToReturn } from './controls.ts'
import { the } from './dom.ts'
import { ignoreSecondClick } from './double-tap.ts'
import { addKeys, keysChanged, toFocus } from './keys.ts'
import { topModal } from './modals.ts'
import { areKeysHeld, awaitRestOfText, holdKeys, ignoreSecondPress, isAsking, withoutKeys } from './type-ahead.ts'

type Kit = typeof import('sweetalert2').default
let loaded: Promise<Kit> | undefined

/** Loads the library for message boxes, when the first one is needed. */
const kit = () =>
  (loaded ??= import('sweetalert2').then(
    ({ default: swal }) => {
      addKeys([{ key: '*', layer: 'dialog', when: () => isOpen(swal), act: (event: KeyboardEvent) => boxKey(swal, event), keeps: /./ }])
      return swal
    },
    error => {
      loaded = undefined // the next message tries again
      throw error
    },
  ))

/** Loads the library for a question, and drops keys until then: nothing typed before can answer it. */
async function asking() {
  const typeOn = holdKeys({ waits: () => true })
  try {
    return await kit()
  } finally {
    typeOn(false)
    awaitRestOfText()
  }
}

const isOpen = (swal: Kit) => swal.getPopup()?.matches(':not(.swal2-hide)') ?? false

/** True while the open question starts on "no": Enter says "no" then, also when the cursor has left the buttons. */
let isCareful = false

const typedInto = 'textarea, select, [contenteditable], input:not([type=checkbox], [type=radio], [type=button], [type=submit])'

/** Handles keys in a message box: Enter presses the chosen button, Esc goes back, Y and N answer a question. What lies behind the box gets no key. */
function boxKey(swal: Kit, { key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent) {
  const shown = (button: HTMLButtonElement | null) => (button?.checkVisibility() ? button : undefined)
  const [confirm, cancel, deny, close] = [swal.getConfirmButton(), swal.getCancelButton(), swal.getDenyButton(), swal.getCloseButton()].map(shown)
  if (key === 'Escape') {
    const back = cancel ?? close ?? (confirm ? undefined : deny)
    if (back) back.click()
    else if (!swal.isLoading()) swal.close()
    return
  }
  const focused = swal.getPopup()!.querySelector<HTMLElement>(':focus')
  if (focused?.matches(typedInto)) return toFocus
  if (key === 'Enter' && !shiftKey) {
    const chosen = focused instanceof HTMLButtonElement ? focused : (isCareful && cancel) || (confirm ?? cancel)
    if (!chosen || chosen.disabled) return toFocus
    return chosen.click()
  }
  const answer = ctrlKey || altKey || metaKey || !cancel ? undefined : { y: confirm, n: cancel }[key.toLowerCase()]
  return answer ? answer.click() : toFocus
}

const said = (text: string | Markup): Pick<SweetAlertOptions, 'html'> => ({
  html: typeof text === 'string' ? explained(text).split('\n').map(escaped).join('<br>') : text.text,
})
const look: SweetAlertOptions = {
  buttonsStyling: false,
  returnFocus: false,
  showClass: { popup: '', backdrop: '', icon: '' }, // there at once: a press on a button that still moves would be lost
  hideClass: { popup: '', backdrop: '' }, // gone at once: one that fades in a modal that closes would never be gone
  customClass: { popup: 'say', confirmButton: 'btn btn-primary', cancelButton: 'btn btn-quiet', denyButton: 'btn btn-quiet', actions: 'say-buttons' },
}

/** The library would read these as markup, but they may contain names of parties or goods. */
const labels = ['confirmButtonText', 'cancelButtonText', 'denyButtonText', 'inputLabel'] as const

/** Where the cursor was before the message. One that takes the place of another leads back there, too. */
let cursor: Element | null = null

/** Puts the cursor into a control. While a message is open, it gets there when the message is answered. */
export const focusAfterMessage = (control: HTMLElement) => (isAsking() ? void (cursor = control) : focusQuietly(control))

async function open<T>(swal: Kit, { title, ...options }: SweetAlertOptions) {
  for (const label of labels) if (options[label]) options[label] = escaped(options[label])
  isCareful = options.focusCancel ?? false
  const here = placeToReturn()
  if (!swal.getPopup()?.contains(here)) cursor = here
  const target = topModal() ?? document.body // a modal keeps the focus inside itself
  const answered = swal.fire<T>({ ...look, target, titleText: title, ...options } as SweetAlertOptions) // names stand in titles, too: as text
  ignoreSecondClick()
  const now = shown.size > 0 && messageOf(swal)
  for (const tell of now ? shown : []) tell(now as Message)
  const answer = await answered
  ignoreSecondClick()
  keysChanged()
  // The kit would put it back a moment later, and take it from where the screen wants it by then.
  if (cursor instanceof HTMLElement && !isOpen(swal)) focusQuietly(cursor)
  return answer
}

// ---- for code that answers in the user's place

/** The answers to a message: yes, the second way, or the way back. */
export type AnswerKind = 'yes' | 'other' | 'no'
export interface Message {
  title: string
  text: string
  answers: AnswerKind[]
  /** What the button of each answer says. */
  labels: Partial<Record<AnswerKind, string>>
}

const shown = new Set<(message: Message) => void>()
const buttonsOf = (swal: Kit): Record<AnswerKind, HTMLButtonElement | null> => ({
  yes: swal.getConfirmButton(),
  other: swal.getDenyButton(),
  no: swal.getCancelButton(),
})
const canPress = (button: HTMLButtonElement | null) => button !== null && !button.disabled && button.checkVisibility()

/** The text in one line. Where a line of it ends without a point, it gets one. */
const linesIn = ({ childNodes }: Element) =>
  [...childNodes]
    .flatMap(node => (node instanceof HTMLUListElement ? [...node.children] : node))
    .map(node => (node instanceof HTMLBRElement ? '\n' : node.textContent?.trim()))
    .filter(Boolean)
    .join(' ')
    .replace(/(?<![.,:;!?…\n])(?: \n)+/g, '.')
    .replaceAll(' \n', '')

function messageOf(swal: Kit): Message | undefined {
  if (!isOpen(swal) || swal.isLoading()) return
  const buttons = buttonsOf(swal)
  const answers = (Object.keys(buttons) as AnswerKind[]).filter(kind => canPress(buttons[kind]))
  const [title, text] = [swal.getTitle(), swal.getHtmlContainer()].map(part =>
    part?.checkVisibility() && !part.querySelector('input, select, textarea, [contenteditable]') ? linesIn(part) : '',
  )
  const labels = Object.fromEntries(answers.map(kind => [kind, linesIn(buttons[kind]!)]))
  return answers.length > 0 ? { title: title!, text: text!, answers, labels } : undefined // else it says what goes on
}

/** The open message, while it waits for an answer. */
export const message = {
  /** The message; undefined when none is waiting. */
  now: async () => (loaded ? messageOf(await loaded) : undefined),
  /** Answers the message; false when it has no such answer. */
  async answer(kind: AnswerKind) {
    const swal = loaded && (await loaded)
    if (!swal || !messageOf(swal)?.answers.includes(kind)) return false
    buttonsOf(swal)[kind]!.click()
    return true
  },
  /** Calls `tell` with each message that opens. The returned function ends that. */
  whenShown(tell: (message: Message) => void) {
    shown.add(tell)
    return () => void shown.delete(tell)
  },
}

const say = async <T>(options: SweetAlertOptions) => open<T>(await asking(), options)

const readers: ((title: string) => void)[] = []
/** Calls `told` with the title of each alert that the user has read and closed. */
export const afterAlert = (told: (title: string) => void) => void readers.push(told)

/**
 * Shows a message, and resolves when the user has closed it. `lasts`: it has no button, and closes by itself after so many milliseconds. `icon` null: it has
 * no sign. HR tells what is wrong in a note, which nobody has to close.
 */
async function alert(title: string, text: string | Markup = '', icon: SweetAlertIcon | null = 'warning', lasts?: number) {
  if (icon && /error|warning/.test(icon) && document.body.matches('.hr'))
    return void toast(title, 'error', typeof text === 'string' ? explained(text) : text, 5200)
  await say({ title, icon: icon ?? undefined, ...said(text), confirmButtonText: 'OK', timer: lasts, showConfirmButton: !lasts })
  for (const told of readers) told(title)
}

/** Closes the open alert if its message is `text`. Any other message stays open. */
export const closeAlert = async (text: string) => {
  const swal = await kit()
  if (isOpen(swal) && swal.getHtmlContainer()?.textContent === explained(text)) swal.clickConfirm()
}

export interface Question {
  title: string
  /** The record that is lost, in a few words. It is shown above the text. */
  about?: string
  text?: string | Markup
  yes?: string
  /** The label of the way back. Empty: there is none. */
  no?: string
  icon?: SweetAlertIcon
  /** With "yes" something is lost: that button is red. */
  loses?: boolean
  /** "Yes" can't be taken back. */
  isFinal?: boolean
  /** The cursor starts on "no", which Enter then says: for questions that the user doesn't expect, such as about unsaved changes. Final ones always do so. */
  startsOnNo?: boolean
  /** "No" is the first button, as in questions where something is lost. */
  noFirst?: boolean
  /** True: a click beside the question doesn't mean "no", as in questions where something is lost. */
  staysOpen?: boolean
}

const yesLoses: SweetAlertOptions = { customClass: { ...(look.customClass as object), confirmButton: 'btn btn-danger' } }
const otherLoses: SweetAlertOptions = { customClass: { ...(look.customClass as object), denyButton: 'btn btn-danger' } }
const final: SweetAlertOptions = { customClass: { ...(look.customClass as object), confirmButton: 'btn btn-success' } }

/**
 * Asks a question with two ways to go on, labelled `yes` and `other`. Returns 'yes' or 'other'; undefined when the user takes neither. `loses` "other": the
 * second way loses something, and its button is red.
 */
async function choose({
  title,
  about = '',
  text = '',
  yes = 'Yes',
  other,
  no = 'No',
  loses = false,
  isFinal = false,
  startsOnNo = isFinal,
  noFirst = loses === true || isFinal,
  staysOpen = loses === true || isFinal,
  icon = loses || isFinal ? 'warning' : 'question',
}: Omit<Question, 'loses'> & { other?: string; loses?: boolean | 'other' }) {
  const swal = await asking()
  if (loses === true && !startsOnNo) ignoreSecondPress()
  const { isConfirmed, isDenied } = await open(swal, {
    ...(isFinal ? final : loses === 'other' ? otherLoses : loses ? yesLoses : {}),
    focusCancel: startsOnNo,
    allowOutsideClick: !staysOpen,
    reverseButtons: noFirst,
    title,
    icon,
    html: [about && html`<b>${about}</b>`.text, said(text).html].filter(Boolean).join('<br>'),
    showCancelButton: no !== '',
    confirmButtonText: yes,
    cancelButtonText: no,
    showDenyButton: other !== undefined,
    denyButtonText: other,
  })
  return isConfirmed ? 'yes' : isDenied ? 'other' : undefined
}

/** Asks a question; true when the user agrees. The keys Y and N answer, too. */
const ask = async (question: Question) => (await choose(question)) === 'yes'

export interface Form<T> {
  title: string
  content: Markup
  /** Reads the answer when the user agrees or presses a button in the content; false keeps the message open. */
  read: (popup: HTMLElement, pressed: HTMLButtonElement | null) => T | false | Promise<T | false>
  /** True when the user can agree to what is chosen now. */
  isReady?: (popup: HTMLElement) => boolean
  /** The label of the button that agrees. Without it only the buttons in the content answer. */
  yes?: string
  /** The label of a third button, between the two others. `read` gets it as `pressed`. */
  other?: string
  /** True: the cursor begins on the button that agrees, although the content has controls. */
  yesFirst?: boolean
  /** The answer can't be taken back: its button is red. */
  loses?: boolean
  /** The label of the way back. Empty: the content has one of its own. */
  no?: string
  /** The way back is the first button, as in messages where something is lost. */
  noFirst?: boolean
  /** Called when the content is on the page, to add its events. */
  opened?: (popup: HTMLElement) => void
  icon?: SweetAlertIcon
  /** A picture that replaces the one of `icon`, such as "bi-printer". */
  sign?: string
  /** True: a × in the corner goes back, too. */
  hasClose?: boolean
  /** True: a click beside the message doesn't go back. */
  staysOpen?: boolean
}

/**
 * Shows a message with controls of its own, and returns what `read` makes of them; undefined when the user goes back. A button with `data-stays` answers
 * nothing.
 */
async function form<T>({
  title,
  content,
  read,
  isReady = () => true,
  yes,
  other,
  yesFirst = false,
  no = 'Close',
  loses = false,
  noFirst = loses,
  icon,
  sign,
  hasClose = false,
  staysOpen = false,
  opened,
}: Form<T>) {
  const swal = await asking()
  let pressed: HTMLButtonElement | null = null
  const { value } = await open<T>(swal, {
    ...(loses && yesLoses),
    reverseButtons: noFirst,
    title,
    icon,
    iconHtml: sign && html`<i class="bi ${sign}"></i>`.text,
    showCloseButton: hasClose,
    closeButtonAriaLabel: no,
    ...said(content),
    showConfirmButton: yes !== undefined,
    confirmButtonText: yes,
    showCancelButton: no !== '',
    allowOutsideClick: no !== '' && !staysOpen,
    cancelButtonText: no,
    showDenyButton: other !== undefined,
    denyButtonText: other,
    preConfirm: () => read(swal.getPopup()!, pressed),
    preDeny: () => read(swal.getPopup()!, swal.getDenyButton() as HTMLButtonElement),
    // Keys that come with it count already.
    willOpen(popup) {
      swal.getCloseButton()!.title = no
      const own = swal.getHtmlContainer()!
      own.addEventListener('click', ({ target }) => {
        pressed = (target as Element).closest('button:not([data-format], [data-stays])')
        if (pressed) swal.clickConfirm()
      })
      own.addEventListener('dblclick', ({ target }) => void ((target as Element).closest('label')?.querySelector('[type=radio]') && swal.clickConfirm()))
      popup.addEventListener('keydown', event => {
        const options = [...own.querySelectorAll('button')]
        const by = { ArrowDown: 1, ArrowUp: -1 }[event.key]
        const place = options.indexOf(event.target as HTMLButtonElement)
        if (by && place >= 0) options.at((place + by) % options.length)!.focus()
        // The kit has moved the cursor already, but without selecting what the next box holds, as Tab does elsewhere.
        const next = document.activeElement
        if (event.key === 'Tab' && next !== event.target && next instanceof HTMLInputElement) next.select()
        if (event.key !== 'Enter' || !(event.target as Element).matches('select, input')) return
        event.preventDefault() // what it opens isn't answered by the same key
        swal.clickConfirm()
      })
    },
    didOpen(popup) {
      if (!popup.isConnected) return // it was closed as soon as it was there
      const own = swal.getHtmlContainer()!
      opened?.(popup)
      function check() {
        swal.getConfirmButton()!.disabled = !isReady(popup)
        // Tab leads to the chosen radio button, as on a page; the kit would stop at each.
        for (const radio of own.querySelectorAll<HTMLInputElement>('[type=radio]'))
          radio.tabIndex = radio.checked || !own.querySelector(`[name="${radio.name}"]:checked`) ? 0 : -1
      }
      own.addEventListener('change', check)
      check()
      const text = own.querySelector<HTMLElement>('[contenteditable]')
      const control = own.querySelector<HTMLElement>(':checked:not(option)') ?? own.querySelector<HTMLElement>('select, button, input')
      const first = yesFirst ? swal.getConfirmButton() : (text ?? control)
      if (!own.contains(document.activeElement)) first?.focus() // else the arrows have moved it already
      if (text) getSelection()!.selectAllChildren(text)
      if (text) getSelection()!.collapseToEnd()
      if (first instanceof HTMLInputElement) first.select() // what is typed takes the place of what stood there
    },
  })
  return value
}

interface Asked {
  title: string
  text?: string | Markup
  yes?: string
  /** Shown when the box is left empty. */
  missing: string
}

/** Asks for a password; undefined when the user goes back. */
const secret = ({ yes = 'Confirm', ...asked }: Asked) =>
  typed({
    ...asked,
    yes,
    input: 'password',
    inputAutoTrim: false, // blanks belong to a password
    inputPlaceholder: 'Password',
    inputAttributes: { autocapitalize: 'off', autocomplete: 'off' },
    allowOutsideClick: false,
  })

/** Asks for a name, and returns it without blanks around it; undefined when the user goes back. */
const name = ({ label, value = '', hint = '', ...asked }: Asked & { label: string; value?: string; hint?: string }) =>
  typed({
    ...asked,
    input: 'text',
    inputLabel: label,
    inputValue: value,
    inputPlaceholder: hint,
    inputAttributes: { autocomplete: 'off', maxlength: '60', 'data-no-unsaved': '' },
  })

/** Asks for a text. What the user types before the box is there goes into it, except while a save keeps the keys: these are meant for the form. */
async function typed({ title, text = '', yes = 'Save', missing, ...box }: Asked & Omit<SweetAlertOptions, 'text' | 'title'>) {
  const isBetween = areKeysHeld()
  const typeOn = holdKeys({ waits: () => true })
  const swal = await kit().catch(error => {
    typeOn(false)
    throw error
  })
  const { value } = await open<string>(swal, {
    ...box,
    title,
    ...said(text),
    didOpen(popup) {
      the<HTMLInputElement>('input.swal2-input', popup).select()
      typeOn(!isBetween)
    },
    inputValidator: (given: string) => (given ? null : missing),
    showCancelButton: true,
    confirmButtonText: yes,
  } as SweetAlertOptions)
  return value
}

const signs = { success: 'bi-check-circle-fill', info: 'bi-info-circle-fill', warning: 'bi-exclamation-triangle-fill', error: 'bi-exclamation-octagon-fill' }

/** How many milliseconds a note stays, unless its caller says otherwise. A page sets its own time in `data-notes-ms` of its body. */
function usualMs(icon: keyof typeof signs) {
  if (document.body.matches('.hr')) return icon === 'error' ? 5200 : 3200
  return Number(document.body.dataset.notesMs) || (document.body.matches('.notes-below') ? 2600 : 2200)
}

/**
 * Shows a short note for `lasts` milliseconds: in the corner, or at the bottom of pages with the class `notes-below`. It takes neither the cursor nor the
 * place of an open message. `leads`: a button that opens what the note is about.
 */
function toast(
  title: string,
  icon: keyof typeof signs = 'success',
  text: string | Markup = '',
  lasts = usualMs(icon),
  leads?: { label: string; press: () => unknown },
) {
  const corner = document.querySelector('.toasts') ?? document.body.appendChild(Object.assign(document.createElement('div'), { className: 'toasts' }))
  const word = Object.assign(document.createElement('div'), { className: `say-toast ${icon}`, role: 'status' })
  word.innerHTML =
    html`<i class="bi ${signs[icon]}"></i><b>${title}</b>${text && html`<span>${text}</span>`}${leads && html`<button type="button" class="btn btn-quiet">${leads.label}</button>`}`.text
  word.addEventListener('mousedown', event => event.preventDefault()) // the cursor stays in its box
  word.querySelector('button')?.addEventListener('click', () => {
    word.remove()
    leads!.press()
  })
  const same = [...corner.children].find(({ innerHTML }) => innerHTML === word.innerHTML)
  same?.remove() // pressed twice, said once
  corner.append(word)
  const fade = document.body.matches('.notes-below') ? 320 : 0
  if (fade) word.animate({ opacity: 0 }, { delay: lasts, duration: fade, fill: 'forwards' })
  setTimeout(() => word.remove(), lasts + fade)
  return word
}

/** Removes notes of success when the user begins the next step. Warnings stay as long as they need to be read. */
function stepOn() {
  for (const word of document.querySelectorAll('.say-toast:is(.success, .info)')) word.remove()
}

const underWay = new Set<Promise<unknown>>()
/** Returns the result of `work`, such as a save. The user can't leave the page before `work` has ended. */
export function unbroken<T>(work: Promise<T>): Promise<T> {
  const run = work.finally(() => underWay.delete(run))
  underWay.add(run)
  return run
}
/** True while a save or other work is running that must not be interrupted. */
export const isBusy = () => underWay.size > 0
/** Resolves when all saves and other work of `unbroken` have ended, even if they failed. */
export async function workEnded() {
  await Promise.allSettled(underWay)
  await new Promise(done => setTimeout(done))
}

/** Shows how far the work is. */
type Tell = (text: string) => void
/** Covers the page while `work` runs, and returns its result; nothing interrupts it. `work` may call `tell` with a text that shows how far it is. */
const busy = <T>(title: string, work: (tell: Tell) => Promise<T>) => unbroken(kit().then(swal => withoutKeys(covered(swal, title, work))))
async function covered<T>(swal: Kit, title: string, work: (tell: Tell) => Promise<T>): Promise<T> {
  let isOver = false // the kit tells a moment late that a box is open: by then another may stand there
  const didOpen = () => isOver || swal.showLoading()
  let own: HTMLElement | undefined
  const closed = open(swal, {
    title,
    allowOutsideClick: false,
    allowEscapeKey: false,
    showConfirmButton: false,
    willOpen(popup) {
      own = popup
      popup.id = 'globalLoader' // add-ons of other makers look for it, and for its text
      Object.assign(the('.swal2-title', popup), { id: 'loaderText' }).classList.add('loader-text')
      popup.setAttribute('aria-labelledby', 'loaderText')
      popup.setAttribute('data-loading', 'true') // it has no keys from the first moment on
    },
    didOpen: () => void didOpen(),
  })
  const tell: Tell = text => {
    const said = swal.getHtmlContainer()!
    said.textContent = text
    said.style.display = 'block'
  }
  try {
    return await work(tell)
  } finally {
    isOver = true
    if (swal.getPopup() === own) swal.close() // else the user reads a message that has taken its place
    await closed
  }
}

let typedAt = Number.NEGATIVE_INFINITY
addEventListener('keydown', () => void (typedAt = performance.now()), true)
/** After so many milliseconds without a key, a warning doesn't interrupt the typing. */
const REST_MS = 600
/** True while the user is typing: until 0.6 seconds after the last key. */
export const isTyping = () => performance.now() - typedAt < REST_MS
const aMoment = () => new Promise(done => setTimeout(done, 100))
/** Resolves 0.6 seconds after the last key. Resolves at once when the user isn't typing. */
export async function typingEnded() {
  while (isTyping()) await aMoment()
}
/** Call it before a message that the user doesn't expect: resolves when he isn't typing, and no other message waits for his answer. */
export async function userPaused() {
  while (isTyping() || isAsking()) await aMoment()
}

/** Adds the warning to an open message of the page that says the same already, whose title moves into its text; false when there is none. */
function joined(swal: Kit, title: string, message: string, detail: string) {
  const said = isOpen(swal) && detail ? swal.getHtmlContainer() : null
  if (!said?.textContent?.includes(detail)) return false
  const heading = swal.getTitle()!
  said.insertAdjacentHTML('afterbegin', html`${message}<br><b>${heading.textContent}</b><br>`.text)
  heading.textContent = title
  return true
}

/**
 * Shows a warning once the user has stopped typing and no other message is open. If `holds` returns false by then, shows nothing. `detail`: a text in small
 * print. An open message that contains this text gets the warning added at once. Resolves when the user has closed the warning, or nothing was shown. The
 * result is always true.
 */
export async function warn(title: string, message: string, detail = '', icon: 'warning' | 'error' = 'warning', holds = () => true) {
  const swal = await kit()
  do {
    while (isOpen(swal) || isTyping()) {
      if (joined(swal, title, message, detail)) return true
      await aMoment()
    }
    if (!holds()) break
    await alert(title, html`${message}${detail && html`<br><small>${detail}</small>`}`, icon)
  } while (isOpen(swal))
  return true
}

export const ui = { alert, ask, choose, form, secret, name, toast, stepOn, busy }
