// What the page says to the user and asks of them. Texts are always text, never markup.
import type { SweetAlertIcon, SweetAlertOptions } from 'sweetalert2'
import { escaped, html, type Markup } from '../rules/html.ts'
import { explained } from '../rules/operations.ts'
import { focusQuietly } from './controls.ts'
import { the } from './dom.ts'
import { addKeys, toFocus } from './keys.ts'
import { topModal } from './modals.ts'
import { areKeysHeld, holdKeys } from './type-ahead.ts'

type Kit = typeof import('sweetalert2').default
let loaded: Promise<Kit> | undefined

/** The dialog kit loads when something is first said. */
const kit = () =>
  (loaded ??= import('sweetalert2').then(({ default: swal }) => {
    addKeys([{ key: '*', layer: 'dialog', when: () => isOpen(swal), act: (event: KeyboardEvent) => boxKey(swal, event), keeps: /./ }])
    return swal
  }))

/** For what asks: it is answered by nothing that was typed before it is there. */
async function asking() {
  const typeOn = holdKeys({ isFor: () => true })
  try {
    return await kit()
  } finally {
    typeOn(false)
  }
}

const isOpen = (swal: Kit) => swal.getPopup()?.matches(':not(.swal2-hide)') ?? false

const typedInto = 'textarea, select, [contenteditable], input:not([type=checkbox], [type=radio], [type=button], [type=submit])'

/** Enter agrees, Esc goes back, Y and N answer a question. What lies behind the box sees no key. */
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
    const chosen = focused instanceof HTMLButtonElement ? focused : confirm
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

/** The kit would read these as markup, and names stand in them. */
const labels = ['confirmButtonText', 'cancelButtonText', 'denyButtonText', 'inputLabel'] as const

async function open<T>(swal: Kit, { title, ...options }: SweetAlertOptions) {
  for (const label of labels) if (options[label]) options[label] = escaped(options[label])
  const cursor = document.activeElement
  const target = topModal() ?? document.body // a modal keeps the focus inside itself
  const answered = swal.fire<T>({ ...look, target, titleText: title, ...options } as SweetAlertOptions) // names stand in titles, too: as text
  const now = shown.size > 0 && messageOf(swal)
  for (const tell of now ? shown : []) tell(now as Message)
  const answer = await answered
  // The kit would put it back a moment later, and take it from where the screen wants it by then.
  if (cursor instanceof HTMLElement) focusQuietly(cursor)
  return answer
}

// ---- what others hear of it, who may answer in the user's place

/** Yes, the second way, or the way back. */
export type AnswerKind = 'yes' | 'other' | 'no'
export interface Message {
  title: string
  text: string
  answers: AnswerKind[]
}

const shown = new Set<(message: Message) => void>()
const buttonsOf = (swal: Kit): Record<AnswerKind, HTMLButtonElement | null> => ({
  yes: swal.getConfirmButton(),
  other: swal.getDenyButton(),
  no: swal.getCancelButton(),
})
const canPress = (button: HTMLButtonElement | null) => button !== null && !button.disabled && button.checkVisibility()

const linesIn = ({ childNodes }: Element) =>
  [...childNodes]
    .map(({ textContent }) => textContent?.trim())
    .filter(Boolean)
    .join(' ')

function messageOf(swal: Kit): Message | undefined {
  if (!isOpen(swal) || swal.isLoading()) return
  const buttons = buttonsOf(swal)
  const answers = (Object.keys(buttons) as AnswerKind[]).filter(kind => canPress(buttons[kind]))
  const [title, text] = [swal.getTitle(), swal.getHtmlContainer()].map(part => (part?.checkVisibility() ? linesIn(part) : ''))
  return answers.length > 0 ? { title: title!, text: text!, answers } : undefined // else it says what goes on
}

/** The message on show, while it waits for an answer. */
export const message = {
  now: async () => (loaded ? messageOf(await loaded) : undefined),
  /** Gives the answer; false when there is no such. */
  async answer(kind: AnswerKind) {
    const swal = loaded && (await loaded)
    if (!swal || !messageOf(swal)?.answers.includes(kind)) return false
    buttonsOf(swal)[kind]!.click()
    return true
  },
  /** Tells of each as it comes on show. The answer ends that. */
  whenShown(tell: (message: Message) => void) {
    shown.add(tell)
    return () => void shown.delete(tell)
  },
}

const say = async <T>(options: SweetAlertOptions) => open<T>(await asking(), options)

const readers: ((title: string) => void)[] = []
/** Tells of every alert that the user has read and closed. */
export const afterAlert = (told: (title: string) => void) => void readers.push(told)

async function alert(title: string, text: string | Markup = '', icon: SweetAlertIcon = 'warning') {
  await say({ title, icon, ...said(text), confirmButtonText: 'OK' })
  for (const told of readers) told(title)
}

/** Takes an alert away that says nothing but this, which no longer holds. */
export const takeBack = async (text: string) => {
  const swal = await kit()
  if (isOpen(swal) && swal.getHtmlContainer()?.textContent === explained(text)) swal.clickConfirm()
}

export interface Question {
  title: string
  text?: string | Markup
  yes?: string
  /** Empty: there is no way back from what is said. */
  no?: string
  icon?: SweetAlertIcon
  /** Yes loses something: it is red, and the cursor stands on No. */
  loses?: boolean
  /** Yes can't be taken back: the cursor stands on No. */
  isFinal?: boolean
}

const careful: SweetAlertOptions = {
  customClass: { ...(look.customClass as object), confirmButton: 'btn btn-danger' },
  focusCancel: true,
  reverseButtons: true,
  allowOutsideClick: false,
}

const final: SweetAlertOptions = { ...careful, customClass: { ...(look.customClass as object), confirmButton: 'btn btn-success' } }

/** Which of two ways to go, or neither. */
async function choose({
  title,
  text = '',
  yes = 'Yes',
  other,
  no = 'No',
  loses = false,
  isFinal = false,
  icon = loses || isFinal ? 'warning' : 'question',
}: Question & { other?: string }) {
  const { isConfirmed, isDenied } = await say({
    ...(isFinal ? final : loses ? careful : {}),
    title,
    icon,
    ...said(text),
    showCancelButton: no !== '',
    confirmButtonText: yes,
    cancelButtonText: no,
    showDenyButton: other !== undefined,
    denyButtonText: other,
  })
  return isConfirmed ? 'yes' : isDenied ? 'other' : undefined
}

/** True when the user agreed. The Y and N keys answer too. */
const ask = async (question: Question) => (await choose(question)) === 'yes'

export interface Form<T> {
  title: string
  content: Markup
  /** What was chosen, when the user agrees or presses a button in the content; false keeps the message open. */
  read: (popup: HTMLElement, pressed: HTMLButtonElement | null) => T | false | Promise<T | false>
  /** Whether the user can agree to what is chosen now. */
  isReady?: (popup: HTMLElement) => boolean
  /** Without it only the buttons in the content answer. */
  yes?: string
  /** What is agreed to can't be taken back: its button is red. */
  loses?: boolean
  /** Empty: the content has its own way back. */
  no?: string
  /** Brings the controls to life. */
  opened?: (popup: HTMLElement) => void
  icon?: SweetAlertIcon
}

/** A message with controls of its own; nothing when the user left. A button with `data-stays` answers nothing. */
async function form<T>({ title, content, read, isReady = () => true, yes, no = 'Close', loses = false, icon, opened }: Form<T>) {
  const swal = await asking()
  let pressed: HTMLButtonElement | null = null
  const { value } = await open<T>(swal, {
    ...(loses && { customClass: careful.customClass }),
    title,
    icon,
    ...said(content),
    showConfirmButton: yes !== undefined,
    confirmButtonText: yes,
    showCancelButton: no !== '',
    allowOutsideClick: no !== '',
    cancelButtonText: no,
    preConfirm: () => read(swal.getPopup()!, pressed),
    // Keys that come with it count already.
    willOpen(popup) {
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
        if (event.key !== 'Enter' || !(event.target as Element).matches('select, input')) return
        event.preventDefault() // what it opens isn't answered by the same key
        swal.clickConfirm()
      })
    },
    didOpen(popup) {
      const own = swal.getHtmlContainer()!
      opened?.(popup)
      const check = () => void (swal.getConfirmButton()!.disabled = !isReady(popup))
      own.addEventListener('change', check)
      check()
      const text = own.querySelector<HTMLElement>('[contenteditable]')
      const first = text ?? own.querySelector<HTMLElement>(':checked:not(option)') ?? own.querySelector<HTMLElement>('select, button, input')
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
  /** Said when the box is left empty. */
  missing: string
}

/** Asks for a password; nothing when the user left. */
async function secret({ yes = 'Confirm', ...asked }: Asked) {
  const isBetween = areKeysHeld()
  const typeOn = holdKeys({ isFor: () => true })
  const swal = await kit().catch(error => {
    typeOn(false)
    throw error
  })
  return typed(swal, {
    ...asked,
    yes,
    didOpen: () => typeOn(!isBetween), // by then the cursor is in the box
    input: 'password',
    inputAutoTrim: false, // blanks belong to a password
    inputPlaceholder: 'Password',
    inputAttributes: { autocapitalize: 'off', autocomplete: 'off' },
    allowOutsideClick: false,
  })
}

/** Asks for a name, which comes without blanks around it; nothing when the user left. */
const name = async ({ label, value = '', hint = '', ...asked }: Asked & { label: string; value?: string; hint?: string }) =>
  typed(await asking(), {
    ...asked,
    didOpen: popup => the<HTMLInputElement>('input.swal2-input', popup).select(),
    input: 'text',
    inputLabel: label,
    inputValue: value,
    inputPlaceholder: hint,
    inputAttributes: { autocomplete: 'off', maxlength: '60', 'data-no-unsaved': '' },
  })

async function typed(swal: Kit, { title, text = '', yes = 'Save', missing, ...box }: Asked & Omit<SweetAlertOptions, 'text' | 'title'>) {
  const { value } = await open<string>(swal, {
    ...box,
    title,
    ...said(text),
    inputValidator: (given: string) => (given ? null : missing),
    showCancelButton: true,
    confirmButtonText: yes,
  } as SweetAlertOptions)
  return value
}

const signs = { success: 'bi-check-circle-fill', info: 'bi-info-circle-fill', warning: 'bi-exclamation-triangle-fill', error: 'bi-exclamation-circle-fill' }

/** A short word in the corner that goes by itself. It is no dialog: one that is open stays, and so does the cursor. `leads`: a button to what it tells of. */
function toast(title: string, icon: keyof typeof signs = 'success', text = '', lasts = 2200, leads?: { label: string; press: () => unknown }) {
  const corner = document.querySelector('.toasts') ?? document.body.appendChild(Object.assign(document.createElement('div'), { className: 'toasts' }))
  const word = Object.assign(document.createElement('div'), { className: `say-toast ${icon}`, role: 'status' })
  word.innerHTML =
    html`<i class="bi ${signs[icon]}"></i><b>${title}</b>${text && html`<span>${text}</span>`}${leads && html`<button type="button" class="btn btn-quiet">${leads.label}</button>`}`.text
  word.querySelector('button')?.addEventListener('click', () => {
    word.remove()
    leads!.press()
  })
  const same = [...corner.children].find(({ innerHTML }) => innerHTML === word.innerHTML)
  same?.remove() // pressed twice, said once
  corner.append(word)
  setTimeout(() => word.remove(), lasts)
  return word
}

/** The next step begins: good news of the last one is no news now. Warnings stay as long as they need to be read. */
function stepOn() {
  for (const word of document.querySelectorAll('.say-toast:is(.success, .info)')) word.remove()
}

const underWay = new Set<Promise<unknown>>()
/** Something that must not be interrupted: until it ends, the page isn't left. */
export function unbroken<T>(work: Promise<T>): Promise<T> {
  const run = work.finally(() => underWay.delete(run))
  underWay.add(run)
  return run
}
export const isBusy = () => underWay.size > 0
/** Ends when all of it has ended, and the page has done what follows at once. */
export async function settled() {
  await Promise.allSettled(underWay)
  await new Promise(done => setTimeout(done))
}

/** How far it has come. */
type Tell = (text: string) => void
/** Covers the page while something runs that must not be interrupted. */
const busy = <T>(title: string, work: (tell: Tell) => Promise<T>) => unbroken(covered(title, work))
async function covered<T>(title: string, work: (tell: Tell) => Promise<T>): Promise<T> {
  const swal = await kit()
  let isOver = false // the kit tells a moment late that a box is open: by then another may stand there
  const didOpen = () => isOver || swal.showLoading()
  const closed = open(swal, {
    title,
    allowOutsideClick: false,
    allowEscapeKey: false,
    showConfirmButton: false,
    willOpen: popup => popup.setAttribute('data-loading', 'true'), // it has no keys from the first moment on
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
    swal.close()
    await closed
  }
}

let typedAt = Number.NEGATIVE_INFINITY
addEventListener('keydown', () => void (typedAt = performance.now()), true)
/** Milliseconds without a key after which a warning takes nothing from what is being typed. */
const REST_MS = 600
export const isTyping = () => performance.now() - typedAt < REST_MS
const aMoment = () => new Promise(done => setTimeout(done, 100))
/** Ends when nothing is being typed. */
export async function atRest() {
  while (isTyping()) await aMoment()
}

/** Where the page itself tells the same, in its own dialog, that one says the rest too. */
function joined(swal: Kit, title: string, message: string, detail: string) {
  const said = isOpen(swal) && detail ? swal.getHtmlContainer() : null
  if (!said?.textContent?.includes(detail)) return false
  swal.getTitle()!.textContent = title
  said.insertAdjacentHTML('afterbegin', html`${message}<br>`.text)
  return true
}

/**
 * A warning that nobody asked for. It waits for an open dialog to be answered and for the hands to rest, comes again when another dialog took its
 * place, and stays away once it no longer holds.
 */
export async function warn(title: string, message: string, detail = '', holds = () => true) {
  const swal = await kit()
  do {
    while (isOpen(swal) || isTyping()) {
      if (joined(swal, title, message, detail)) return true
      await aMoment()
    }
    if (!holds()) break
    await alert(title, html`${message}${detail && html`<br><small>${detail}</small>`}`)
  } while (isOpen(swal))
  return true
}

export const ui = { alert, ask, choose, form, secret, name, toast, stepOn, busy }
